// Behaviour trees of bosses whose skills come from the config.
//
// A cell of the boss's row divides its HP into phases, and names a skill group for each phase. With "100;9001|60;9002",
// the boss uses group 9001 above 60 % of its HP, and group 9002 from 60 % down.
//
// A cell of the group's row has sequences of skills. The boss draws a sequence by weight, plays it to its end, and
// draws the next one. "15000601;3!15000603;2/40|15000602;4!0;0/60" has two sequences, with the weights 40 and 60. The
// first one is skill 15000601, a pause of 3 s, skill 15000603, and a pause of 2 s. "0;0" ends a sequence.
#pragma once

#include <string_view>
#include <utility>
#include <vector>

#include "battle/ai/patterns/timed_move.h"
#include "battle/ai/trees/monster_tree.h"

struct BossPhase {
  using Steps = std::vector<std::pair<std::string_view, int>>;  // skill id and seconds
  struct SkillSequence {
    Steps steps;
    int weight = 0;
  };
  int thresholdPercent = 0;  // of the HP. The phase begins here, and ends at the threshold of the next phase
  // What a PhasedBossTree does in the pauses. 1: walks; 0: keeps facing its target; others: there are no pauses.
  int iCanWalk = 0;
  std::vector<SkillSequence> sequences;

  // Reads the phases from the row of a boss, or from a cell. Damaged entries are left out, with an error in the log.
  static std::vector<BossPhase> Read(int characterId);
  static std::vector<BossPhase> Read(int characterId, std::string_view cell);
};

struct BossSkillDraw {
  // Draws a sequence of the phase for these HP, in percent. The weights are percents here. If their sum is below 100,
  // the first sequence also gets the rest.
  static BossPhase::Steps DrawSequence(int64_t hp, const std::vector<BossPhase>& phases);
  static int64_t HpPercent(const ::Entity& boss);  // rounded down
};
using AIebehavior_BoosSkill = BossSkillDraw;  // old name

// The base of these trees. Most bosses have one of the two kinds below. Both kinds draw sequences, but they draw other
// random numbers, so one can't replace the other.
class BossTree : public MonsterTree {
 protected:
  // The nodes of the skills, by their ids. If a skill is in several sequences, they share its node.
  using Skills = std::vector<std::pair<std::string_view, BehaviorNode>>;
  virtual Skills CreateAIRoot() { return {}; }     // makes the nodes of all skills, and no root
  BehaviorNode GetBossSkill(std::string_view id);  // null: the boss has no such skill
  BehaviorNode Build() override;                   // makes the skills and reads the phases. Subclasses make the root
  virtual void AddStep(AIBehavior_sequence& cycle, std::string_view id, int seconds);  // see CyclingBossTree

  std::vector<BossPhase> phases;

 private:
  Skills skills;
};
using AIBehaviorTree_boss = BossTree;  // old name

// A boss with one tree for all phases. The boss plays a sequence to its end, even if its HP get into another phase
// meanwhile. What it does between the skills depends on the phase, see iCanWalk.
class PhasedBossTree : public BossTree {
 protected:
  BehaviorNode Build() override;

 private:
  bool IsHpBetween(int above, int upTo) const;                        // percent
  BehaviorNode PlaySequenceOf(const BossPhase& phase);                // draws the sequence at each start
  BehaviorNode PauseAfterSkill(const BossPhase& phase, int seconds);  // null: no pause

  static constexpr int64_t notDrawn = 0;
  int64_t drawnNumber = notDrawn;  // chooses the current sequence
};

// A boss that wanders for a moment, and then plays a sequence, again and again. Each cycle has new nodes for a new
// sequence. Here the boss walks before each skill, for the seconds of its pause. "0;0" doesn't end the sequence, but is
// a step without a skill.
class CyclingBossTree : public BossTree {
 protected:
  BehaviorNode Build() override;
  BehaviorNode JudgeBoosSkill();  // draws a sequence for the current HP, and makes a node that plays it once
  // Adds a walk and a skill. An id without a skill adds a pause of 0.5 s.
  void AddStep(AIBehavior_sequence& cycle, std::string_view id, int seconds) override;

 private:
  void ReplaceCycle();
  Ref<AIBehavior_sequence> rootSequence;  // the wander, the cycle, and ReplaceCycle()
  BehaviorNode cycle;                     // from JudgeBoosSkill()
};

// Draws a sequence into SkillList() at each start, and ends 0.3 s later. The phase depends on the boss's HP when this
// node was made. No boss uses this.
class DrawBossSkills : public ActAndWait {
 public:
  DrawBossSkills(::Entity& entity, std::string_view cell);  // cell: with phases, as in the row of a boss
  const BossPhase::Steps& SkillList() const { return steps; }

 protected:
  void Initialize() override;

 private:
  const std::vector<BossPhase> phases;
  const int64_t hp;  // percent
  BossPhase::Steps steps;
};
using AIbehavior_BoosStatus = DrawBossSkills;  // old name
