#include "view/controls/input_mono.h"

#include <algorithm>

#include "battle/world/game_mgr.h"
#include "platform/engine/input.h"
#include "shell/events/battle.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "view/controls/skill_btns.h"
#include "view/marl_game_view_mgr.h"

void InputMono::Update() {
  if (GameMgr::PauseGame()) return;
  PlayerInput input;
  if (Enable)
    input.inputDir = {FP::FromFloat(Input::RawAxis("Horizontal")), FP::FromFloat(Input::RawAxis("Vertical"))};
  else
    input.inputDir = DirJoy;
  if (SkillBtns* const buttons = MarlGameViewMgr::Get().SkillButtons.Get()) {
    const int pressed = buttons->GetSkillIdx();  // -1: none
    input.isInputFire = pressed == SkillBtns::Attack;
    input.skillId = std::max(pressed, 0);
    input.isLongPress = buttons->IsLongPress();
    // In the frame that reports a new press, touchState is PressDown, even if the press is long by now, or has ended.
    // Strikes with bare hands need that.
    input.touchState = input.isInputFire ? int(InputUIEventType::PressDown) : buttons->GetTouchState();
  }
  if (firesByKey && !input.isInputFire) input.isInputFire = Input::heldKeys.contains("F");
  // The loading window covers the hero, who shouldn't walk on behind it.
  if (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) input = {};
  X2LBridge::Post(MLEvent_InputUpdate{.Input = input});

  // In a team, the view of the own hero moves before the logic does: see PlayerView.
  const bool isAlone = GameMgr::ClientMode();
  if (isAlone) return;
  const TSVector direction{input.inputDir.x, 0, input.inputDir.y};
  App_Panel::Instance().DispatchEvent(QVMonoEvent::PLAYER_INPUT_EVENT, 0, {direction});
}
