// Draws the passive skills that a hero is offered when he rises a level.
//
// The window shows nine skills on three wheels. When the wheels stop, the player chooses one of three.
#pragma once

#include <mutex>
#include <vector>

#include "battle/forward.h"

// The logic thread updates the list of skills, and the window draws from it on the main thread.
class CHeroSkillRandom {
 public:
  static CHeroSkillRandom& Instance();

  void Init(Player& player);
  void DeInit(const Player& player);         // does nothing if another hero has called Init() since
  void ExcludeSkillInRandList(int skillid);  // the hero has it now
  std::vector<int> GetSkill9();              // three for each wheel. Fewer than nine: he has nearly all skills

 private:
  struct CSkillRandomData {
    int SkillID, Weight;
    int NewGuideWeight;  // the weight for beginners
  };
  void InitSkillList();
  int GetNewbieWeight(const CSkillRandomData& data) const {  // the weight that counts for this hero
    return mNewbiePlayerLev < mCurPlayerLev ? data.Weight : data.NewGuideWeight;
  }
  static void ReorderSkillList(std::vector<int>& list);

  std::mutex lock;
  Ref<Player> _EntityHero;
  int mCurPlayerLev = 0;                           // the hero's level at the time of Init()
  int mNewbiePlayerLev = 0;                        // up to this level, a hero is a beginner
  std::vector<CSkillRandomData> _SkillRandomList;  // the skills that he can be offered
  int WeightAll = 0;                               // the sum of GetNewbieWeight() for the whole list
};
