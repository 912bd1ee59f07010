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

// The hero takes no damage during the tutorial. mHeroDamageReduct changes only at its start and end, because the debug
// tool sets this flag, too.
void BattleGuideManager::Publish() const {
  BattleContext::Publish([&](BattleContext& run) {
    if (run.isTutorial != isStart) run.mHeroDamageReduct = isStart;
    run.isTutorial = isStart;
    run.guideStep = GetCurGuideStep();
  });
}

EBattleGuideStep BattleGuideManager::GetCurGuideStep() const {
  return battleGuides[std::min(curGuideIndex, battleGuides.size() - 1)].guideStep;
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

void BattleGuideManager::HandleGuideUpdate(EBattleGuideStep guide, int step, bool forceUpdate) {
  if (!isStart) return;
  if (forceUpdate) {
    const auto forced = std::ranges::find(battleGuides, guide, &BattleGuideStep::guideStep);
    if (forced == battleGuides.end()) return;
    curGuideIndex = std::size_t(forced - battleGuides.begin());
  }
  if (curGuideIndex == battleGuides.size() || battleGuides[curGuideIndex].guideStep != guide) return;
  if (UpdateState(battleGuides[curGuideIndex], step, forceUpdate) == EBattleGuideState::Finish) ++curGuideIndex;
  Publish();
}

// Ignores a sub-step that isn't the next one: the battle may report them twice, or in another order.
BattleGuideManager::EBattleGuideState BattleGuideManager::UpdateState(BattleGuideStep& guide, int step,
                                                                      bool forceUpdate) {
  if (forceUpdate) guide.curStep = step - 1;
  if (step == guide.curStep + 1) {
    guide.curStep = step;
    DoActionInCurStep(guide.guideStep, step);
  }
  return guide.curStep == guide.totalStep ? EBattleGuideState::Finish : EBattleGuideState::Doing;
}

void BattleGuideManager::DoActionInCurStep(EBattleGuideStep guide, int step) {
  using Steps = N::Mode_BattleGuide;
  using enum NewPlayerReport;
  const auto report = [](NewPlayerReport what) { BattleGuide_Module::GetModule().SendReportNewPlayerReq(what); };
  // The battle pauses with sub-step 1, when the player is shown a button, and goes on with 2, when he has pressed it.
  const auto waitForButton = [&](NewPlayerReport pressed) {
    GameMgr::SetPauseGame(step == 1, this);
    if (step == 2) report(pressed);
  };
  switch (guide) {
    case EGuide_ControlJoyStick:
      if (step == 1) App_Panel::Instance().ShowWindow(PanelType::WindowID_BattleGuide);
      if (step == 3) report(JoystickUsed);
      return CUIFrame::SendNotification(Steps::Step_ControlJoyStick, step);
    case EGuide_Aattack: waitForButton(Attacked); return CUIFrame::SendNotification(Steps::Step_Attack, step);
    case EGuide_Skill: waitForButton(SkillUsed); return CUIFrame::SendNotification(Steps::Step_Skill, step);
    case EGuide_Finish:
      if (step == 3) GuideOver(), report(TutorialOver);
      return CUIFrame::SendNotification(Steps::Step_Finish, step);
    case EGuide_PickAxe: return CUIFrame::SendNotification(Steps::Step_PickAxe, step);
  }
}
