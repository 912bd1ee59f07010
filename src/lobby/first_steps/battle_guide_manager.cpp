#include "lobby/first_steps/battle_guide_manager.h"

#include <algorithm>

#include "battle/world/game_mgr.h"
#include "lobby/first_steps/battle_guide_module.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"

using enum EBattleGuideStep;

BattleGuideManager& BattleGuideManager::Instance() {
  static BattleGuideManager instance;
  return instance;
}

void BattleGuideManager::Publish() const {
  BattleContext::Publish([&](BattleContext& context) {
    // The hero takes no damage during the tutorial. This flag changes only at the tutorial's start and end, since the
    // debug tool sets the flag, too.
    const bool startsOrEnds = context.isTutorial != isStart;
    if (startsOrEnds) context.mHeroDamageReduct = isStart;
    context.isTutorial = isStart;
    context.guideStep = GetCurGuideStep();
  });
}

EBattleGuideStep BattleGuideManager::GetCurGuideStep() const {
  const std::size_t last = battleGuides.size() - 1;
  return battleGuides[std::min(curGuideIndex, last)].guideStep;
}

void BattleGuideManager::StartGuide() {
  battleGuides = initialSteps;
  curGuideIndex = 0;
  isStart = true;
  Publish();
  CUIFrame::SendNotification(N::BattleUI::BATTLEUI_HIDE_PAUSE);
}

void BattleGuideManager::GuideOver() {
  if (!isStart) return;
  Reset();
  BattleGuide_Module::GetModule().SendSetNewBieStepReq(NewbieType::TutorialBattle);
  CUIFrame::SendNotification(N::BattleUI::BATTLEUI_SHOW_PAUSE);
}

void BattleGuideManager::Reset() {
  if (!isStart) return;
  isStart = false;
  GameMgr::SetPauseGame(false, this);
  Publish();
}

void BattleGuideManager::HandleGuideUpdate(EBattleGuideStep guide, int subStep, bool forceUpdate) {
  if (!isStart) return;
  if (forceUpdate) {
    const auto found = std::ranges::find(battleGuides, guide, &BattleGuideStep::guideStep);
    if (found == battleGuides.end()) return;
    curGuideIndex = std::size_t(found - battleGuides.begin());
  }
  const bool areAllDone = curGuideIndex == battleGuides.size();
  if (areAllDone) return;
  BattleGuideStep& current = battleGuides[curGuideIndex];
  if (current.guideStep != guide) return;  // another step has to come first, or this one is done
  if (UpdateState(current, subStep, forceUpdate) == EBattleGuideState::Finish) ++curGuideIndex;
  Publish();
}

// Ignores a sub-step that isn't the next one: the battle may report sub-steps twice, or in another order.
BattleGuideManager::EBattleGuideState BattleGuideManager::UpdateState(BattleGuideStep& guide, int subStep,
                                                                      bool forceUpdate) {
  if (forceUpdate) guide.curStep = subStep - 1;
  if (subStep == guide.curStep + 1) {
    guide.curStep = subStep;
    DoActionInCurStep(guide.guideStep, subStep);
  }
  return guide.curStep == guide.totalStep ? EBattleGuideState::Finish : EBattleGuideState::Doing;
}

void BattleGuideManager::DoActionInCurStep(EBattleGuideStep guide, int subStep) {
  using Steps = N::Mode_BattleGuide;
  using enum NewPlayerReport;
  const auto report = [](NewPlayerReport event) { BattleGuide_Module::GetModule().SendReportNewPlayerReq(event); };
  // The battle pauses while the player is shown a button (sub-step 1), and goes on when he has pressed it (2).
  const auto waitForButton = [&](NewPlayerReport eventOfPress) {
    GameMgr::SetPauseGame(subStep == 1, this);
    if (subStep == 2) report(eventOfPress);
  };
  switch (guide) {
    case EGuide_ControlJoyStick:
      if (subStep == 1) App_Panel::Instance().ShowWindow(PanelType::WindowID_BattleGuide);
      if (subStep == 3) report(JoystickUsed);
      return CUIFrame::SendNotification(Steps::Step_ControlJoyStick, subStep);
    case EGuide_Aattack: waitForButton(Attacked); return CUIFrame::SendNotification(Steps::Step_Attack, subStep);
    case EGuide_Skill: waitForButton(SkillUsed); return CUIFrame::SendNotification(Steps::Step_Skill, subStep);
    case EGuide_Finish:
      if (subStep == 3) {
        GuideOver();
        report(TutorialOver);
      }
      return CUIFrame::SendNotification(Steps::Step_Finish, subStep);
    case EGuide_PickAxe: return CUIFrame::SendNotification(Steps::Step_PickAxe, subStep);
  }
}
