// How a boss chooses its skills by its HP.
#include "battle/ai/trees/boss_phases.h"

#include <gmock/gmock.h>

#include <map>
#include <set>

#include "battle/combat/entity_data.h"
#include "support/config.h"
#include "support/failures.h"
#include "support/monster_hall.h"

using testing::ElementsAre;

namespace {

constexpr int conjurer = 150006;  // a boss

using BossPhasesTest = MonsterHall;

// In the sample game, this boss has two phases, which begin at 100 and at 50 percent of its HP.
TEST_F(BossPhasesTest, ABossChoosesItsSkillsByItsHp) {
  constexpr int spinningRing = 15000601, scatteredShot = 15000602;                  // of the first phase
  constexpr int wallA = 1500060301, wallB = 1500060302, ringAroundHero = 15000605;  // of the second phase
  const auto boss = Add(conjurer);
  const auto countBullets = [&](int frames) {
    std::map<int, int> counts;  // by the config id
    std::set<int> seen;
    for (int i = 0; i < frames; ++i) {
      run.Step();
      run.Hero().SetHPValue(run.Hero().HPMaxValue());
      for (const auto& bullet : run.World().BulletList) {
        if (seen.insert(bullet->ID).second) ++counts[bullet->IDType];
      }
    }
    return counts;
  };
  const auto healthy = countBullets(1500);  // 100 s
  EXPECT_TRUE(healthy.contains(spinningRing) && healthy.contains(scatteredShot));
  EXPECT_FALSE(healthy.contains(wallA));
  EXPECT_EQ(healthy.at(spinningRing) % 12, 0);  // the ring has twelve bullets

  boss->SetHPValue(boss->HPMaxValue() / 4);
  run.Step(9.9s);  // the current cycle ends first
  const auto weak = countBullets(1500);
  EXPECT_TRUE(weak.contains(wallA) && weak.contains(ringAroundHero));
  // A wall has five bullets of one kind and four of the other. The last wall may not be complete.
  EXPECT_NEAR(weak.at(wallA) * 4, weak.at(wallB) * 5, 4 * 5);
}

TEST_F(BossPhasesTest, ABossPlaysOneSequenceOfItsPhaseInEachCycle) {
  struct TestBoss : CyclingBossTree {
    Skills CreateAIRoot() override {  // each skill only writes down its id
      Skills skills;
      for (const char* const id : {"15000601", "15000602", "15000603", "15000604", "15000605"}) {
        skills.emplace_back(id, Callback([this, id] { played += std::string(id) + " "; }));
      }
      return skills;
    }
    std::string PlayCycle() {  // returns the ids of its skills
      const BehaviorNode cycle = JudgeBoosSkill();
      constexpr int walkFrames = 30;  // so that the walks between the skills end soon
      while (cycle->Tick(0.066_fp) == EAIBehaviorState::RUNNING) WorldMgr::Get()->CurTick += walkFrames;
      return std::exchange(played, {});
    }
    std::string played;
  };
  const auto boss = Add(conjurer);
  const auto tree = Make<TestBoss>();
  ErrorLog log;
  tree->Initialize(*boss);
  const auto playTwentyCycles = [&] {
    std::set<std::string> cycles;
    for (int i = 0; i < 20; ++i) cycles.insert(tree->PlayCycle());
    return cycles;
  };
  // Each phase has two sequences, and a cycle draws one of them.
  EXPECT_THAT(playTwentyCycles(), ElementsAre("15000601 ", "15000602 15000604 "));
  boss->SetHPValue(1);  // less than a percent
  EXPECT_THAT(playTwentyCycles(), ElementsAre("15000601 15000602 ", "15000603 15000605 "));
  log.Take();  // each choice of a cycle is logged as an error
  tree->Terminate();
}

TEST_F(BossPhasesTest, LogsAnErrorWhenABossHasNoNodeForASkill) {
  struct Forgetful : PhasedBossTree {
    Skills CreateAIRoot() override {  // without 15000604, which the config names
      return {{"15000601", PauseMs(1)}, {"15000602", PauseMs(1)}, {"15000603", PauseMs(1)}, {"15000605", PauseMs(1)}};
    }
    using PhasedBossTree::GetBossSkill;
  };
  const auto boss = Add(conjurer);
  const auto tree = Make<Forgetful>();
  ErrorLog log;
  tree->Initialize(*boss);
  EXPECT_FALSE(tree->GetBossSkill("0"));  // ends a sequence, and is no error
  EXPECT_THAT(log.Take(), ElementsAre("boss 150006 has no skill 15000604"));
  tree->Terminate();
}

// The cell of the boss has two phases, with the skill groups 11 and 12, and three damaged entries. In group 12, two of
// the four entries are damaged. boss_phases.h explains the format.
TEST(BossPhases, LeavesOutDamagedEntriesAndLogsThem) {
  LoadConfig(R"(
[Character_Char]
iID  STRINGBossSkill
1    "100;11|60|x;12|25;12|9;99"

[Skill_monster]
iID  sSkillgroup                                     iCanWalk
11   "15000801;3!15000803;2/40|15000802;4!0;0!5;5/60"  1
12   "a/10|1;2/b|7;7/5|/3"                             0
)");
  ErrorLog log;
  const auto phases = BossPhase::Read(1);
  ASSERT_EQ(phases.size(), 2u);
  EXPECT_EQ(phases[0].thresholdPercent, 100);
  EXPECT_EQ(phases[0].iCanWalk, 1);
  ASSERT_EQ(phases[0].sequences.size(), 2u);
  EXPECT_EQ(phases[0].sequences[0].steps.size(), 2u);
  EXPECT_EQ(phases[0].sequences[1].steps, (BossPhase::Steps{{"15000802", 4}, {"0", 0}, {"5", 5}}));  // id, seconds
  ASSERT_EQ(phases[1].sequences.size(), 2u);
  EXPECT_TRUE(phases[1].sequences[1].steps.empty());
  EXPECT_EQ(log.Take().size(), 5u);
}

}  // namespace
