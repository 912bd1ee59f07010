#include "view/controls/joy_stick.h"

#include <cmath>

#include "battle/world/battle_context.h"
#include "core/framework/game_common_funs.h"
#include "core/framework/game_updater.h"
#include "core/framework/view_utils.h"
#include "platform/engine/camera.h"
#include "platform/engine/input.h"
#include "shell/post.h"
#include "ui/widgets/screen_adapter.h"
#include "view/controls/input_mono.h"

void QVJoyStick::Awake() {
  TransformExtension::AnchorToCorners(*myRect);
  offset->anchorMin = offset->anchorMax = {};  // counts from the lower left corner, like points on the screen
  radius = ImgBg->GetNode().Require<Rectangle>().Size().x / 2;
}

void QVJoyStick::Start() {
  FitArea();
  // The area depends on the size of the stick's window. The window has registered earlier, so it is resized first.
  CGameMgr::Instance().onResize.Add({this, &QVJoyStick::FitArea});
}

// The area for touches ends left of the shortcut bar, and below the upper edge of the screen.
void QVJoyStick::FitArea() {
  constexpr float gapToBar = 20, gapToUpperEdge = 250;  // units
  const Node* const panel = GetNode().Parent();
  Node* const barNode = panel ? GameUtility::FindDeepChild(*panel, "ShortcutBar") : nullptr;
  const Rectangle* const bar = barNode ? barNode->Get<Rectangle>() : nullptr;
  if (!bar) return;
  barNode->LayOut();
  const float middleOfBar = barNode->Parent()->WorldTransform().RelativeTo(panel->WorldTransform()).position.x;
  const float leftEdgeOfBar = middleOfBar - bar->Size().x / 2;  // from the panel's middle
  const float UIWidth = panel->Require<Rectangle>().Size().x;
  // The second offset counts from the panel's upper right corner.
  myRect->SetOffsets(myRect->OffsetMin(), {leftEdgeOfBar - UIWidth / 2 - gapToBar, -gapToUpperEdge});
}

void QVJoyStick::SetInitPos(Vector3 pos) {
  direction->SetActive(false);
  MoveBase(pos);
  InitPos = offset->AnchoredPosition();
}

void QVJoyStick::MoveBase(Vector3 pos) const {
  Transform world = offset->GetNode().WorldTransform();
  world.position = pos;
  offset->GetNode().SetWorldTransform(world);
}

Vector3 QVJoyStick::GetPos(Vector2 pos) const {
  const Vector3 here = GetNode().WorldTransform().position;
  const Camera* const camera = Camera::Find("UICamera");
  if (!camera) return here;
  const CGameMgr& screen = CGameMgr::Instance();
  return camera->ViewportToWorld(
      {pos.x / float(screen.ScreenWidth), pos.y / float(screen.ScreenHeight), camera->WorldToViewport(here).z});
}

TSVector2 QVJoyStick::GetJoyDir(Vector2 knob) const {
  return {FP::FromFloat(knob.x / radius), FP::FromFloat(knob.y / radius)};
}

// --- the finger

static InputMono* FindInputMono() {  // null: the next scene is being loaded
  const Node* const manager = Node::Find("GameManager");
  return manager ? manager->Get<InputMono>() : nullptr;
}

// Two steps of the tutorial wait for a touch of the stick, with which their next sub-step begins.
static void NotifyGuide() {
  using enum EBattleGuideStep;
  constexpr int nextWhenWalking = 3, nextWhenPickingAxe = 2;
  const BattleContext& run = BattleContext::Get();
  if (!run.isTutorial) return;
  if (run.guideStep == EGuide_ControlJoyStick) X2MBridge::Send_LMEvent_BattleGuide(run.guideStep, nextWhenWalking);
  if (run.guideStep == EGuide_PickAxe) X2MBridge::Send_LMEvent_BattleGuide(run.guideStep, nextWhenPickingAxe);
}

bool QVJoyStick::OnPointerDown(const PointerEvent& event) {
  TouchDownPos = event.position;
  MoveBase(GetPos(TouchDownPos));
  direction->SetActive(false);
  if (InputMono* const controls = FindInputMono()) {
    controls->Enable = false;
    controls->SetJoyDir({});
  }
  NotifyGuide();
  return eventConsumed;
}

void QVJoyStick::OnDrag(const PointerEvent& event) {
  Vector2 knob = (event.position - TouchDownPos) * (1 / Input::pixelsPerUnit);  // from the stick's middle, in units
  const float distance = std::hypot(knob.x, knob.y);
  if (distance > radius) knob = knob * (radius / distance);
  ImgTouch->GetNode().local.position = {knob.x, knob.y, 0};
  const TSVector2 joyDir = GetJoyDir(knob);
  direction->SetActive(true);
  direction->local.rotation = Quaternion::Euler(0, 0, -ViewUtils::getAngle(joyDir));
  if (InputMono* const controls = FindInputMono()) controls->SetJoyDir(joyDir);
}

void QVJoyStick::OnPointerUp(const PointerEvent&) {
  if (InputMono* const controls = FindInputMono()) controls->Enable = true;  // the stick's last direction is ignored
  offset->SetAnchoredPosition(InitPos);
  ImgTouch->GetNode().local.position = {};
  direction->local.rotation = {};
  direction->SetActive(false);
}
