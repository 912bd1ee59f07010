// Bosses whose config says what they do next. The boss-skill cell divides their HP into phases and names a skill group
// for each ("100;9001|60;9002"); the group's cell lists weighted strings of skills, each skill with the seconds of a
// pause ("15000601;3!15000603;2/40|15000602;4!0;0/60").
#pragma once

#include <string_view>
#include <utility>
#include <vector>

#include "battle/ai/engine/behavior_tree.h"
#include "battle/ai/patterns/timed_move.h"

struct BossPhase {
  using Steps = std::vector<std::pair<std::string_view, int>>;  // skill id and seconds
  struct SkillString {
    Steps steps;
    int weight = 0;
  };
  int threshold = 0;  // percent of HP, down to the next phase's
  int iCanWalk = 0;   // in the pauses: 1 walks, 0 stares at the target, anything else has none
  std::vector<SkillString> strings;

  static std::vector<BossPhase> Read(int characterId);  // damaged entries are reported and left out
  static std::vector<BossPhase> Read(int characterId, std::string_view cell);
};

struct AIebehavior_BoosSkill {
  // One string of the phase of these HP. Its weights are percents, and the first string gets what they lack.
  static BossPhase::Steps BoosSkillStatus(int64_t hp, const std::vector<BossPhase>& phases);
  static int64_t Percent(const ::Entity& boss);  // of his HP
};

// Chooses a string by the HP that its boss had when it was made, and takes a moment for it. No boss has it.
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

// A tree chooses in one of two ways, which draw different numbers.
class AIBehaviorTree_boss : public AIBehaviorTree_entity {
 protected:
  // A skill is one node, however many strings name it.
  using Skills = std::vector<std::pair<std::string_view, BehaviorNode>>;
  virtual Skills CreateAIRoot() { return {}; }
  virtual BehaviorNode GetBossSkill(std::string_view id);  // none for an id without a skill
  BehaviorNode Build() override;  // makes the skills and reads the cells. The root is a subclass's business

  // All phases, built once. Each cycle chooses the phase and the string anew; HP that change meanwhile do not interrupt
  // it.
  BehaviorNode CreateBossAIBehaviorTree();
  virtual BehaviorNode PauseAfterSkill(const BossPhase& phase, int seconds);

  // One cycle, for the HP of this moment. It walks before each skill.
  BehaviorNode JudgeBoosSkill();
  virtual void AddStep(AIBehavior_sequence& cycle, std::string_view id, int seconds);

 private:
  BehaviorNode BuildGroup(const BossPhase& phase);
  bool InPhase(int threshold, int next) const;
  Skills behaviorsDict;
  std::vector<BossPhase> phases;
  int64_t radio = 0;  // the draw that chose the string; 0: not drawn yet
};

// A boss who goes through his skills, and walks or stares at his target between them.
class AIBehaviorTree_skilledBoss : public AIBehaviorTree_boss {
 protected:
  BehaviorNode Build() override;
  BehaviorNode PauseAfterSkill(const BossPhase& phase, int seconds) override;
};

// A boss who wanders for a moment and then goes through one cycle, which is judged anew each time.
class AIBehaviorTree_judgedBoss : public AIBehaviorTree_boss {
 protected:
  BehaviorNode Build() override;
  void AddStep(AIBehavior_sequence& cycle, std::string_view id, int seconds) override;  // only pauses for unknown ids

 private:
  void JudgeAgain();
  Ref<AIBehavior_sequence> passes;
  BehaviorNode sequence;  // the cycle
};
