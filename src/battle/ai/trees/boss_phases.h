// Behaviour trees of bosses whose skills come from the config.
//
// A cell of the boss's row divides its HP into phases, and names a skill group for each: "100;9001|60;9002" is group
// 9001 above 60 % of the HP, and 9002 from 60 % down.
//
// A cell of the group's row has strings of skills, and the boss plays one string at a time. In
// "15000601;3!15000603;2/40|15000602;4!0;0/60", the first string has the weight 40. It is skill 15000601, a pause of 3
// s, skill 15000603, and a pause of 2 s. "0;0" ends a string. JudgeBoosSkill() takes it for a step without a skill.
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
  int thresholdPercent = 0;  // percent of the HP at which the phase begins. It ends at the threshold of the next one
  // What an AIBehaviorTree_phaseBoss does in the pauses. 1: he walks; 0: he turns to his target; others: no pauses.
  int iCanWalk = 0;
  std::vector<SkillSequence> sequences;

  // Reads the phases from the row of a boss, or from a cell. Damaged entries are left out, with an error in the log.
  static std::vector<BossPhase> Read(int characterId);
  static std::vector<BossPhase> Read(int characterId, std::string_view cell);
};

struct AIebehavior_BoosSkill {  // Boos, in names: a boss
  // Draws a string of the phase for these HP, in percent. The weights count as percents here. If their sum is below
  // 100, the first string also gets the rest.
  static BossPhase::Steps BoosSkillStatus(int64_t hp, const std::vector<BossPhase>& phases);
  static int64_t Percent(const ::Entity& boss);  // of the boss's HP, rounded down
};

// Draws a string into SkillList() at each start, and ends 0.3 s later. The phase is that of the boss's HP when this
// node was made. No boss uses it.
class AIbehavior_BoosStatus : public TimedMove {
 public:
  AIbehavior_BoosStatus(::Entity& entity, std::string_view boosSkill);
  const BossPhase::Steps& SkillList() const { return _SkillList; }

 protected:
  void Initialize() override;

 private:
  const std::vector<BossPhase> phases;
  const int64_t hp;
  BossPhase::Steps _SkillList;
};

// The base of these trees. A subclass chooses the skills in one of two ways, CreateBossAIBehaviorTree() or
// JudgeBoosSkill(). They can't replace each other, since they draw other random numbers.
class AIBehaviorTree_boss : public MonsterTree {
 protected:
  // The nodes of the skills, by their ids. If several strings have the same skill, they share its node.
  using Skills = std::vector<std::pair<std::string_view, BehaviorNode>>;
  virtual Skills CreateAIRoot() { return {}; }             // makes the nodes of all skills. It makes no root
  virtual BehaviorNode GetBossSkill(std::string_view id);  // null: the boss has no such skill
  BehaviorNode Build() override;  // makes the skills and reads the cells. Returns null: subclasses make the root

  // Builds one tree for all phases. In each cycle it chooses the phase by the HP, draws a string, and plays it to its
  // end, even if the HP get into another phase meanwhile.
  BehaviorNode CreateBossAIBehaviorTree();
  virtual BehaviorNode PauseAfterSkill(const BossPhase& phase, int seconds);  // null: no pause

  // Draws a string for the current HP, and builds a sequence for this one cycle. Here the boss walks before each skill,
  // for the seconds of its pause.
  BehaviorNode JudgeBoosSkill();
  virtual void AddStep(AIBehavior_sequence& cycle, std::string_view id, int seconds);  // a skill with its walk

 private:
  BehaviorNode BuildGroup(const BossPhase& phase);
  bool IsInPhase(int threshold, int next) const;  // percent of the HP: from above next up to threshold
  Skills behaviorsDict;
  std::vector<BossPhase> phases;
  int64_t radio = 0;  // the random number that chooses the string of this cycle; 0: not drawn yet
};

// A boss with one tree for all phases. Between the skills he walks, turns to his target, or doesn't pause, as the phase
// says.
class AIBehaviorTree_phaseBoss : public AIBehaviorTree_boss {
 protected:
  BehaviorNode Build() override;
  BehaviorNode PauseAfterSkill(const BossPhase& phase, int seconds) override;
};

// A boss who wanders for a moment, plays a cycle of JudgeBoosSkill(), and then gets another cycle.
class AIBehaviorTree_cycleBoss : public AIBehaviorTree_boss {
 protected:
  BehaviorNode Build() override;
  // For an id without a skill, the step is a pause of 0.5 s.
  void AddStep(AIBehavior_sequence& steps, std::string_view id, int seconds) override;

 private:
  void RebuildCycle();                    // replaces the cycle
  Ref<AIBehavior_sequence> rootSequence;  // the wander, the cycle, and RebuildCycle()
  BehaviorNode cycle;
};
