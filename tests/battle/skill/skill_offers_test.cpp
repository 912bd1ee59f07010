// The passive skills that a hero is offered at a new level.
#include "battle/skill/skill_offers.h"

#include <gmock/gmock.h>

#include "config/tables/skills.h"
#include "platform/local_random.h"
#include "support/level_run.h"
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

// "1|5" is the weight 5 at level 1, which the hero has. An old rule, kept on purpose: if this weight is below 1, the
// skill isn't offered. Otherwise the draw uses the usual weight.
TEST_F(SkillOffers, UsesWeightsForALevelOnlyToLeaveSkillsOut) {
  Load(Offered(1, {{"sSpecialWeight", "1|999999"}}) + Offered(2, {{"sSpecialWeight", "1|5"}}) +
       Offered(3, {{"sSpecialWeight", "1|-5"}}) + Offered(4, {{"sSpecialWeight", "7|0"}}));
  int firstDraws = 0;  // of the skill 2
  for (int draw = 0; draw < 150; ++draw) {
    const auto offer = DrawFewerThanNine();
    EXPECT_THAT(offer, UnorderedElementsAre(1, 2, 4));
    firstDraws += offer[0] == 2;
  }
  EXPECT_NEAR(firstDraws, 50, 20);  // a third, as with the same weight for each skill
}

// Before the first level, a hero may already have a skill, such as one that his weapon brings along.
TEST(FirstSkillOffer, KnowsTheSkillsThatTheHeroHasFromTheStart) {
  constexpr int knownSkill = 2001, nextSkill = 2099, alwaysOffered = 9'999'999;
  LevelRun run([] {
    AddToSampleGame(TableRow("Skill_slotin", {{"iSkillID", nextSkill},
                                              {"iWeight", alwaysOffered},
                                              {"iNewbieWeight", alwaysOffered},
                                              {"iPrevSkillID", knownSkill}}));
  });
  run.Hero().AddPassiveSkill(knownSkill);
  run.Step();
  const auto offer = CHeroSkillRandom::Instance().GetSkill9();
  EXPECT_THAT(offer, Contains(nextSkill));
  EXPECT_THAT(offer, Not(Contains(knownSkill)));
}

}  // namespace
