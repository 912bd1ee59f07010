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
  void GuideOver();  // ends the tutorial, and reports to the server that the player has finished it
  void Reset();      // ends it without a report, since the player has logged out
  // The battle has reached this sub-step (from 1 on) of a step. forceUpdate: the tutorial goes on there, even if the
  // player hasn't done the steps before.
  void HandleGuideUpdate(EBattleGuideStep guide, int subStep, bool forceUpdate);
  EBattleGuideStep GetCurGuideStep() const;  // after the tutorial: its last step

 private:
  enum class EBattleGuideState { Doing, Finish };
  struct BattleGuideStep {
    EBattleGuideStep guideStep;
    int totalStep;  // the number of its sub-steps
    int curStep;    // the sub-step that was reached last; 0: none yet
  };
  EBattleGuideState UpdateState(BattleGuideStep& guide, int subStep, bool forceUpdate);
  void DoActionInCurStep(EBattleGuideStep guide, int subStep);
  void Publish() const;  // tells the battle whether the tutorial runs, and its step

  // The game also has a step in which the player picks up an axe (EGuide_PickAxe). It isn't part of the tutorial now.
  static constexpr std::array<BattleGuideStep, 4> initialSteps{
      {{.guideStep = EBattleGuideStep::EGuide_ControlJoyStick, .totalStep = 3, .curStep = 0},
       {.guideStep = EBattleGuideStep::EGuide_Aattack, .totalStep = 2, .curStep = 0},
       {.guideStep = EBattleGuideStep::EGuide_Skill, .totalStep = 2, .curStep = 0},
       {.guideStep = EBattleGuideStep::EGuide_Finish, .totalStep = 3, .curStep = 0}}};
  std::array<BattleGuideStep, 4> battleGuides = initialSteps;
  std::size_t curGuideIndex = 0;  // of the current step; battleGuides.size(): all are done
};
