// Draws the passive skills that a hero is offered when he rises a level.
//
// The window shows nine skills on three wheels. When the wheels stop, the player chooses one of three.
#pragma once

#include <mutex>
#include <set>
#include <vector>

#include "battle/forward.h"

// The logic thread updates the list of skills, and the window draws from it on the main thread.
class CHeroSkillRandom {
 public:
  static CHeroSkillRandom& Instance();

  void Init(Player& player);                 // at the start, and at each new level: makes the list for this level
  void DeInit(const Player& player);         // does nothing if another hero has called Init() since
  void ExcludeSkillInRandList(int skillid);  // the hero has got it. He isn't offered it again, even if he loses it
  std::vector<int> GetSkill9();              // three for each wheel. Fewer than nine: no more are on offer

 private:
  struct Candidate {  // old name: CSkillRandomData
    int skill, weight;
  };

  std::mutex lock;
  Ref<Player> hero;
  std::vector<Candidate> candidates;  // the skills that he can be offered
  std::set<int> excluded;             // those that he has ever had
  int totalWeight = 0;                // of the candidates
};
