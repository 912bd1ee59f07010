// The passive skills that a hero is offered at a new level.
#include "battle/skill/skill_offers.h"

#include <gmock/gmock.h>

#include "battle/skill/skill_agent.h"
#include "config/tables/constants.h"
#include "config/tables/skills.h"
#include "platform/local_random.h"
#include "platform/text.h"
#include "shell/events/windows.h"
#include "support/level_run.h"
#include "support/sample_game.h"
#include "support/table_rows.h"

using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using testing::UnorderedElementsAre;

namespace {

struct SkillOffers : testing::Test {
  LevelRun run;
  CHeroSkillRandom& offers = CHeroSkillRandom::Instance();
  SkillOffers() {
    run.Step(2);
    LocalRandom::Seed(5);  // any seed, so that each run draws the same skills
  }
  ~SkillOffers() override { LoadSampleGame(); }  // the end of the battle needs all tables

  // The skill can be offered to each hero, unless the cells say something else.
  static std::string Offered(int skill, const TableCells& cells = {}) {
    return TableRow("Skill_slotin", {{"iID", skill}, {"iSkillID", skill}, {"iWeight", 1}}, cells);
  }
  void Load(const std::string& rows) {
    LoadConfig(rows);
    offers.Init(run.Hero());  // as at each new level
  }
  std::vector<int> DrawFewerThanNine() {
    ErrorLog log;
    const auto skills = offers.GetSkill9();
    EXPECT_THAT(log.Take(), Contains(testing::StartsWith("[CHeroSkillRandom] ReorderSkillList skillList cnt < 9")));
    return skills;
  }
};

// The player sees three wheels with three skills each. They stop at the places 0, 4 and 8, and he chooses one of these.
TEST_F(SkillOffers, PutsTheFirstThreeSkillsWhereTheWheelsStop) {
  std::string rows;
  for (int skill = 1; skill <= 10; ++skill) {
    constexpr int alwaysFirst = 100'000'000;
    rows += Offered(skill, {{"iWeight", skill <= 3 ? alwaysFirst : 1}});
  }
  Load(rows);
  for (int draw = 0; draw < 3; ++draw) {  // each time, all skills can be drawn again
    const auto offer = offers.GetSkill9();
    ASSERT_EQ(offer.size(), 9u);
    EXPECT_THAT((std::vector{offer[0], offer[4], offer[8]}), UnorderedElementsAre(1, 2, 3));
  }
}

TEST_F(SkillOffers, OffersNoSkillForOtherHeroes) {
  constexpr int otherHero = 9999;
  Load(Offered(1) + Offered(2, {{"iCharID", run.Hero().IDType}}) + Offered(3, {{"iCharID", otherHero}}));
  EXPECT_THAT(DrawFewerThanNine(), UnorderedElementsAre(1, 2));
}

TEST_F(SkillOffers, OffersASkillOnlyAfterTheOneBeforeIt) {
  const std::string rows =
      TableRow("Skill_skill", {{"iSkillID", 1}}) + Offered(1) + Offered(2) + Offered(3, {{"iPrevSkillID", 1}});
  Load(rows);
  EXPECT_THAT(DrawFewerThanNine(), UnorderedElementsAre(1, 2));
  run.Hero().AddPassiveSkill(1);
  EXPECT_THAT(DrawFewerThanNine(), ElementsAre(2));  // he isn't offered a skill that he has
  Load(rows);
  EXPECT_THAT(DrawFewerThanNine(), UnorderedElementsAre(2, 3));
}

TEST_F(SkillOffers, HasOtherWeightsForBeginners) {
  const auto offerIfBeginnersAreUpToLevel = [&](int level) {
    constexpr int lastBeginnerLevel = 213;  // id of a global setting
    Load(TableRow("Global", {{"iID", lastBeginnerLevel}, {"sParam1", level}}) +
         Offered(1, {{"iWeight", 0}, {"iNewbieWeight", 1}}) + Offered(2, {{"iWeight", 1}, {"iNewbieWeight", 0}}));
    return DrawFewerThanNine();
  };
  EXPECT_THAT(offerIfBeginnersAreUpToLevel(1), ElementsAre(1));  // the hero has the level 1
  EXPECT_THAT(offerIfBeginnersAreUpToLevel(0), ElementsAre(2));
}

// "1|0" is the weight 0 at level 1, which the hero has.
TEST_F(SkillOffers, UsesTheWeightForTheHerosLevel) {
  constexpr int high = 100'000'000;
  Load(Offered(1, {{"iWeight", high}, {"sSpecialWeight", "1|0"}}) +
       Offered(2, {{"iWeight", 0}, {"sSpecialWeight", Format("7|0:1|{0}", high)}}) +
       Offered(3, {{"sSpecialWeight", Format("7|{0}", high)}}));
  for (int draw = 0; draw < 3; ++draw) EXPECT_THAT(DrawFewerThanNine(), ElementsAre(2, 3));
}

// In the sample game, with two more skills. Their weight is so high that they are on offer whenever they may be.
struct OffersOfARun : testing::Test {
  static constexpr int knownSkill = 2001, nextSkill = 2098;  // the hero can learn the second one after the first one
  static constexpr int skillOfLevel4 = 2099;                 // the first level without the weights for beginners
  LevelRun run{[] {
    constexpr int high = 9'999'999;
    AddToSampleGame(
        TableRow("Skill_slotin",
                 {{"iSkillID", nextSkill}, {"iWeight", high}, {"iNewbieWeight", high}, {"iPrevSkillID", knownSkill}}) +
        TableRow("Skill_slotin", {{"iSkillID", skillOfLevel4}, {"sSpecialWeight", Format("4|{0}", high)}}));
  }};
  Player& hero = run.Hero();
  static std::vector<int> Draw() { return CHeroSkillRandom::Instance().GetSkill9(); }
  std::size_t CountChoicesAfterNewLevel(Player& player) {
    CEntityData& data = *player.DataEntity;
    data.AddExp(CDTMgr::Instance().DT_Exp_Exp.GetItemByID(data.Level)->iExp);
    run.Step(1.1s);  // the choice comes after 1 s
    return run.Take<LMEvent_ShowChoose>().size();
  }
};

TEST_F(OffersOfARun, AreMadeAnewAtEachNewLevel) {
  run.Step();
  hero.AddPassiveSkill(knownSkill);
  EXPECT_THAT(Draw(), Not(Contains(nextSkill)));
  for (const int level : {2, 3, 4, 5}) {
    EXPECT_EQ(CountChoicesAfterNewLevel(hero), 1u);
    const auto offer = Draw();
    EXPECT_THAT(offer, Contains(nextSkill));
    EXPECT_EQ(std::ranges::count(offer, skillOfLevel4), level == 4 ? 1 : 0) << level;
  }
}

// Before the first level, a hero may already have a skill, such as one that his weapon brings along. When he puts this
// weapon away, he loses the skill.
TEST_F(OffersOfARun, HaveNoSkillThatTheHeroHasEverHad) {
  for (const auto& row : DataTableMgr::Instance().GetAllSkill_slotin()) {
    if (row.iSkillID != nextSkill) hero.AddPassiveSkill(row.iSkillID);
  }
  run.Step();
  ErrorLog log;  // has an error for each offer of fewer than nine skills
  EXPECT_THAT(Draw(), ElementsAre(nextSkill));
  hero.AddPassiveSkill(nextSkill);
  for (const int skill : std::vector(hero.SkillAgent->GetSkillList())) {
    if (skill != knownSkill) hero.RemovePassiveSkill(skill);  // nextSkill is only offered with it
  }
  CountChoicesAfterNewLevel(hero);
  EXPECT_THAT(Draw(), testing::IsEmpty());
}

TEST_F(OffersOfARun, DependOnThePlayersOwnHeroAndNotOnAFriend) {
  run.Step();
  hero.AddPassiveSkill(knownSkill);
  const auto mate = run.World().CreateEntity<Player>(heroes::ranger, hero.Position(), Rotation::identity);
  for (Player* const player : {&hero, mate.Get()}) {
    CountChoicesAfterNewLevel(*player);
    EXPECT_THAT(Draw(), Contains(nextSkill));
  }
}

TEST_F(OffersOfARun, EndWithTheHero) {
  run.Step();
  const Ref<Player> keep(&hero);
  hero.RemoveFromWorld();  // as after his last death
  EXPECT_EQ(CountChoicesAfterNewLevel(hero), 0u);
  EXPECT_THAT(Draw(), testing::IsEmpty());
}

}  // namespace
