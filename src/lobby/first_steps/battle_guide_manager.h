// Leads a new player through the tutorial battle. Its steps come in their order, each in sub-steps that the battle
// posts when the player has done them (LMEvent_BattleGuideStep); the guide's window shows what to do next.
#pragma once

#include <array>

#include "battle/world/battle_run.h"

class BattleGuideManager {
 public:
  static BattleGuideManager& Instance();
  bool isStart = false;
  void StartGuide();
  void GuideOver();  // the server hears that it is done
  void Forget();     // nobody hears: its player has gone
  void HandleGuideUpdate(EBattleGuideStep guide, int step, bool forceUpdate);
  EBattleGuideStep GetCurGuideStep() const;

 private:
  enum class EBattleGuideState { Doing, Finish };
  struct BattleGuideStep {
    EBattleGuideStep guideStep;
    int totalStep;
    int curStep;
  };
  EBattleGuideState UpdateState(BattleGuideStep& guide, int step, bool forceUpdate);
  void DoActionInCurStep(EBattleGuideStep guide, int step);
  void Publish() const;

  static constexpr std::array<BattleGuideStep, 4> fresh{{{EBattleGuideStep::EGuide_ControlJoyStick, 3, 0},
                                                         {EBattleGuideStep::EGuide_Aattack, 2, 0},
                                                         {EBattleGuideStep::EGuide_Skill, 2, 0},
                                                         {EBattleGuideStep::EGuide_Finish, 3, 0}}};
  std::array<BattleGuideStep, 4> battleGuides = fresh;
  std::size_t curGuideIndex = 0;
};
