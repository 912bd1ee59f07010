// Guides a new player through the tutorial battle: he moves, attacks, uses a skill, and leaves the map. Each of these
// steps has sub-steps. The battle reports them with LMEvent_BattleGuideStep, and the guide's window shows what to do
// next.
#pragma once

#include <array>

#include "battle/world/battle_context.h"

class BattleGuideManager {
 public:
  static BattleGuideManager& Instance();
  bool isStart = false;  // the tutorial is on
  void StartGuide();
  void GuideOver();  // the player has finished the tutorial: reports it to the server
  void Reset();      // the same without a report: the player has logged out
  // guide, step: a step and its sub-step, from 1 on. forceUpdate: continues there, even if earlier steps aren't done.
  void HandleGuideUpdate(EBattleGuideStep guide, int step, bool forceUpdate);
  EBattleGuideStep GetCurGuideStep() const;  // after the tutorial: its last step

 private:
  enum class EBattleGuideState { Doing, Finish };
  struct BattleGuideStep {
    EBattleGuideStep guideStep;
    int totalStep;  // number of sub-steps
    int curStep;    // the last sub-step that was reached; 0: none yet
  };
  EBattleGuideState UpdateState(BattleGuideStep& guide, int step, bool forceUpdate);
  void DoActionInCurStep(EBattleGuideStep guide, int step);
  void Publish() const;  // for the battle, which runs on another core

  static constexpr std::array<BattleGuideStep, 4> initialSteps{{{EBattleGuideStep::EGuide_ControlJoyStick, 3, 0},
                                                                {EBattleGuideStep::EGuide_Aattack, 2, 0},
                                                                {EBattleGuideStep::EGuide_Skill, 2, 0},
                                                                {EBattleGuideStep::EGuide_Finish, 3, 0}}};
  std::array<BattleGuideStep, 4> battleGuides = initialSteps;
  std::size_t curGuideIndex = 0;
};
