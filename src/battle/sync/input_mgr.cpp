#include "battle/sync/input_mgr.h"

#include "battle/sync/battle_messages.h"

namespace {

int Thousandths(FP value) { return (value * 1000).Floor(); }  // inputs travel as whole numbers
TSVector2 FromThousandths(int x, int y) { return {FP(x) / 1000, FP(y) / 1000}; }

}  // namespace

// Presses of buttons stay until the logic frame. Of the positions, only the newest ones count.
void InputMgr::UpdateInput(const PlayerInput& sample) {
  FrameInput.isInputFire |= sample.isInputFire;
  FrameInput.isLongPress |= sample.isLongPress;
  if (sample.skillId > 0) FrameInput.skillId = sample.skillId;
  if (sample.IsPressedDown()) FrameInput.touchState = sample.touchState;
  FrameInput.mousePos = sample.mousePos;
  FrameInput.inputDir = sample.inputDir;
  heldInput = {.mousePos = sample.mousePos, .inputDir = sample.inputDir, .isLongPress = sample.isLongPress};
  hasNewSample = true;
}

// A slow rendered frame lasts for several logic frames, and only the first of them gets a sample.
void InputMgr::RepeatHeldInput() {
  if (!hasNewSample) FrameInput = heldInput;
  hasNewSample = false;
}

Ref<TPlayerInputAction> InputMgr::GetInput() const {
  const auto action = Make<TPlayerInputAction>();
  action->mousePosX = Thousandths(FrameInput.mousePos.x);
  action->mousePosY = Thousandths(FrameInput.mousePos.y);
  action->inputDirX = Thousandths(FrameInput.inputDir.x);
  action->inputDirY = Thousandths(FrameInput.inputDir.y);
  action->isInputFire = FrameInput.isInputFire;
  action->isLongPress = FrameInput.isLongPress;
  action->skillId = uint8_t(FrameInput.skillId);
  action->touchState = uint8_t(FrameInput.touchState);
  return action;
}

void InputMgr::SetInput(const TPlayerInputAction* action, PlayerInput& input) {
  input.Reset();
  if (!action) return;  // the hero stands still, on all devices
  input.mousePos = FromThousandths(action->mousePosX, action->mousePosY);
  input.inputDir = FromThousandths(action->inputDirX, action->inputDirY);
  input.isInputFire = action->isInputFire;
  input.isLongPress = action->isLongPress;
  input.skillId = action->skillId;
  input.touchState = action->touchState;
}

// Nothing here calls this. Long presses and operations on entities aren't looked at.
bool InputMgr::IsEmptyImput(const TPlayerInputData* playerInput) {
  if (!playerInput) return true;
  const bool hasOperations =
      playerInput->oprateAttrs || playerInput->oprateBuffs || playerInput->oprateSkills || playerInput->oprateItems;
  if (hasOperations) return false;
  const auto& action = playerInput->playerInputAction;
  if (!action) return true;
  const bool hasDirection = action->inputDirX != 0 || action->inputDirY != 0;
  const bool hasMouse = action->mousePosX != 0 || action->mousePosY != 0;
  const bool hasPress = action->skillId != 0 || action->touchState != 0 || action->isInputFire;
  return !hasDirection && !hasMouse && !hasPress;
}

void InputMgr::Execute(const InputCmd& cmd, PlayerInput& result) {
  if (!cmd.content) throw Failure("a command without an input");
  Deserializer reader({reinterpret_cast<const char*>(cmd.content->data()), cmd.content->size()});
  PlayerInput input;
  input.Deserialize(reader);
  result = input;  // unchanged if the command is damaged
}
