// The skills that a hero is offered when he rises a level: nine of those that he may have, drawn by weight.
#pragma once

#include <mutex>
#include <vector>

#include "battle/forward.h"

// The logic fills it, and the window draws from it on the main thread.
class CHeroSkillRandom {
 public:
  static CHeroSkillRandom& Instance();

  void Init(Player& player);
  void DeInit(const Player& player);  // nothing when another hero has it by now
  void ExcludeSkillInRandList(int skillid);
  std::vector<int> GetSkill9();  // three columns of three; fewer when there are no more

 private:
  struct CSkillRandomData {
    int SkillID, Weight, NewGuideWeight, PrevSkillID;
  };
  void InitSkillList();
  int GetNewbieWeight(const CSkillRandomData& data) const {
    return mNewbiePlayerLev < mCurPlayerLev ? data.Weight : data.NewGuideWeight;
  }
  static void ReorderSkillList(std::vector<int>& list);

  std::mutex lock;
  Ref<Player> _EntityHero;
  int mCurPlayerLev = 0, mNewbiePlayerLev = 0;
  std::vector<CSkillRandomData> _SkillRandomList;
  int WeightAll = 0;
};
