// Bosses whose config says what they do next. The boss-skill cell divides their HP into phases and names a skill group
// for each ("100;9001|60;9002"); the group's cell lists weighted strings of skills, each with the seconds of a pause
// after it
// ("15000601;3!15000603;2/40|15000602;4/60").
#pragma once

#include <string_view>
#include <utility>
#include <vector>

#include "battle/ai/engine/behavior_tree.h"

struct BossPhase {
  struct SkillString {
    std::vector<std::pair<std::string_view, int>> steps;  // skill id and seconds
    int weight = 0;
  };
  int threshold = 0;  // percent of HP, down to the next phase's
  int iCanWalk = 0;   // in the pauses: 1 walks, 0 stares at the target, anything else has none
  std::vector<SkillString> strings;

  static std::vector<BossPhase> Read(int characterId);  // damaged entries are reported and left out
};

class AIBehaviorTree_150008 : public AIBehaviorTree_entity {
 protected:
  // By skill id. A skill is one node, however many strings name it.
  using Skills = std::vector<std::pair<std::string_view, BehaviorNode>>;
  virtual Skills CreateAIRoot() = 0;
  BehaviorNode Build() override { return CreateAIBehaviorTree(); }
  BehaviorNode CreateAIBehaviorTree();

 private:
  BehaviorNode BuildString(const BossPhase& phase, std::size_t place, const Skills& skills);
  bool InPhase(int threshold, int next) const;
  int radio = 0;  // the draw that chose the string; 0: not drawn yet
};
