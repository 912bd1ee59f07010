/*
 * Gathers the stick or axes and the buttons into one PlayerInput per Update() and posts it to the
 * logic; outside ClientMode() the direction also goes to the panel as an event. While PauseGame()
 * holds, nothing is read, so a triggered button stays triggered until later.
 */
#include "battle/sync/input_mono.h"

#include <algorithm>

#include "battle/world/game_mgr.h"
#include "core/config/build.h"
#include "platform/engine/input.h"
#include "shell/events/battle.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"

void InputMono::Update() {
  if (GameMgr::PauseGame()) return;
  PlayerInput input;
  input.inputDir = DirJoy;
  if (Enable) {
    input.inputDir = {FP::FromFloat(Input::RawAxis("Horizontal")), FP::FromFloat(Input::RawAxis("Vertical"))};
  }
  auto& buttons = Skills.buttons;
  // Takes one press per frame, the lowest index first; others wait. Index 2 gives skillId 2.
  const auto pressed = std::ranges::find(buttons, true, &SkillBtns::Button::triggered);
  if (pressed != buttons.end()) {
    pressed->triggered = false;
    input.isInputFire = pressed == buttons.begin();
    input.skillId = int(pressed - buttons.begin());
  }
  if (Build::IsEditor && !input.isInputFire) input.isInputFire = Input::keys.contains("F");
  input.isLongPress = buttons.front().longPress;
  input.touchState = buttons.front().touchState;
  X2LBridge::Post(MLEvent_InputUpdate{.Input = input});
  if (GameMgr::ClientMode()) return;
  // In a team the own hero's view runs ahead by it.
  const TSVector direction{input.inputDir.x, 0, input.inputDir.y};
  App_Panel::Instance().DispatchEvent(QVMonoEvent::PLAYER_INPUT_EVENT, 0, {direction});
}
