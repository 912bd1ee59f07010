// How a boss chooses its skills by its HP.
#include "battle/ai/trees/boss_phases.h"

#include <gmock/gmock.h>

#include <map>
#include <set>

#include "battle/combat/entity_data.h"
#include "support/config.h"
#include "support/failures.h"
#include "support/monster_hall.h"
#include "support/sample_game.h"

using monsters::conjurer;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using BossPhasesTest = MonsterHall;

// In the sample game, this boss has two phases, which begin at 100 and at 50 percent of its HP.
TEST_F(BossPhasesTest, ABossChoosesItsSkillsByItsHp) {
  constexpr int spinningRing = 15000601, scatteredShot = 15000602;                  // of both phases
  constexpr int wallA = 1500060301, wallB = 1500060302, ringAroundHero = 15000605;  // only of the second phase
  const auto boss = Add(conjurer);
  const auto countBullets = [&](Duration time) {
    std::map<int, int> counts;  // by the config id
    std::set<int> seen;
    for (int frames = FramesOf(time); frames > 0; --frames) {
      HealAndStep();
      for (const auto& bullet : run.World().BulletList) {
        if (seen.insert(bullet->ID).second) ++counts[bullet->IDType];
      }
    }
    return counts;
  };
  boss->SetHPValue(boss->HPMaxValue() * 51 / 100);
  const auto inFirstPhase = countBullets(100s);
  EXPECT_TRUE(inFirstPhase.contains(spinningRing) && inFirstPhase.contains(scatteredShot));
  EXPECT_FALSE(inFirstPhase.contains(wallA) || inFirstPhase.contains(ringAroundHero));
  EXPECT_EQ(inFirstPhase.at(spinningRing) % 12, 0);  // the ring has twelve bullets, which come together

  boss->SetHPValue(boss->HPMaxValue() / 2);
  HealAndStep(10s);  // the current cycle ends first
  const auto inSecondPhase = countBullets(100s);
  EXPECT_TRUE(inSecondPhase.contains(wallA) && inSecondPhase.contains(ringAroundHero));
  // A wall has five bullets of one kind and four of the other.
  EXPECT_EQ(inSecondPhase.at(wallA) * 4, inSecondPhase.at(wallB) * 5);
}

// Some bosses have a CyclingBossTree, which draws a sequence for each cycle. Others, such as the conjurer, have a
// PhasedBossTree with all sequences. Both read the same data.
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
  EXPECT_THAT(log.Take(), IsEmpty());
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
  EXPECT_FALSE(tree->GetBossSkill("0"));  // marks the end of a sequence, and is no error
  EXPECT_THAT(log.Take(), ElementsAre("boss 150006 has no skill 15000604"));
  tree->Terminate();
}

// The boss has two phases, "100;11" and "25;12": an HP threshold and a skill group. The three other entries are
// damaged: "60" has no group, "x" is no number, and there is no group 99. In group 12, "a/10" and "1;2/b" are damaged,
// since "a" has no pause, and "b" is no weight. A group has sequences of skills between "|": "7;5!8;2/40" is skill 7, a
// pause of 5 s, skill 8, a pause of 2 s, and the weight 40 for the draw. Blanks don't matter.
TEST(BossPhases, LeavesOutDamagedEntriesAndLogsThem) {
  LoadConfig(R"(
[Character_Char]
iID  STRINGBossSkill
1    "100;11|60|x;12|25;12|9;99"

[Skill_monster]
iID  sSkillgroup                                     iCanWalk
11   "15000801;3!15000803;2/40| 15000802;4! 0;0!5;5/60"  1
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
  EXPECT_EQ(phases[1].thresholdPercent, 25);
  EXPECT_EQ(phases[1].iCanWalk, 0);
  ASSERT_EQ(phases[1].sequences.size(), 2u);
  EXPECT_TRUE(phases[1].sequences[1].steps.empty());  // "/3" is allowed: the boss does nothing then
  EXPECT_EQ(log.Take().size(), 5u);
}

}  // namespace
