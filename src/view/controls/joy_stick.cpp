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

// The area for touches ends 20 units left of the shortcut bar, and 250 units below the upper edge of the screen.
void QVJoyStick::Start() {
  const Node* const panel = GetNode().Parent();
  Node* const found = panel ? GameUtility::FindDeepChild(*panel, "ShortcutBar") : nullptr;
  const Rectangle* const bar = found ? found->Get<Rectangle>() : nullptr;
  if (!bar) return;
  found->LayOut();
  const float middle = found->Parent()->WorldTransform().RelativeTo(panel->WorldTransform()).position.x;
  const float UIWidth = panel->Require<Rectangle>().Size().x;
  myRect->SetOffsets(myRect->OffsetMin(), {middle - bar->Size().x / 2 - UIWidth / 2 - 20, -250});
}

void QVJoyStick::SetInitPos(Vector3 pos) {
  direction->SetActive(false);
  MoveBase(pos);
  InitPos = offset->AnchoredPosition();
}

void QVJoyStick::MoveBase(Vector3 pos) const {
  Transform place = offset->GetNode().WorldTransform();
  place.position = pos;
  offset->GetNode().SetWorldTransform(place);
}

Vector3 QVJoyStick::GetPos(Vector2 pos) const {
  const Vector3 here = GetNode().WorldTransform().position;
  const Camera* const camera = Camera::Find("UICamera");
  if (!camera) return here;
  const CGameMgr& screen = CGameMgr::Instance();
  return camera->ViewportToWorld(
      {pos.x / float(screen.ScreenWidth), pos.y / float(screen.ScreenHeight), camera->WorldToViewport(here).z});
}

TSVector2 QVJoyStick::GetJoyDir(Vector2 deltaToInit) const {
  return {FP::FromFloat(deltaToInit.x / radius), FP::FromFloat(deltaToInit.y / radius)};
}

// --- the finger

static InputMono* FindInputMono() {  // null: the next scene is being loaded
  const Node* const manager = Node::Find("GameManager");
  return manager ? manager->Get<InputMono>() : nullptr;
}

// Two steps of the tutorial wait for a touch of the stick. 3 and 2 are the sub-steps that begin with it.
static void NotifyGuide() {
  const BattleContext& run = BattleContext::Get();
  if (!run.isTutorial) return;
  if (run.guideStep == EBattleGuideStep::EGuide_ControlJoyStick) X2MBridge::Send_LMEvent_BattleGuide(run.guideStep, 3);
  if (run.guideStep == EBattleGuideStep::EGuide_PickAxe) X2MBridge::Send_LMEvent_BattleGuide(run.guideStep, 2);
}

bool QVJoyStick::OnPointerDown(const PointerEvent& event) {
  MoveBase(GetPos(TouchDownPos = event.position));
  direction->SetActive(false);
  if (InputMono* const controls = FindInputMono()) {
    controls->Enable = false;
    controls->SetJoyDir({});
  }
  NotifyGuide();
  return true;
}

void QVJoyStick::OnDrag(const PointerEvent& event) {
  Vector2 way = (event.position - TouchDownPos) * (1 / Input::pixelsPerUnit);
  const float length = std::hypot(way.x, way.y);
  if (length > radius) way = way * (radius / length);
  const TSVector2 drawn = GetJoyDir(way);
  ImgTouch->GetNode().local.position = {way.x, way.y, 0};
  direction->SetActive(true);
  direction->local.rotation = Quaternion::Euler(0, 0, -ViewUtils::getAngle(drawn));
  if (InputMono* const controls = FindInputMono()) controls->SetJoyDir(drawn);
}

void QVJoyStick::OnPointerUp(const PointerEvent&) {
  if (InputMono* const controls = FindInputMono())
    controls->Enable = true;  // from here on, the last direction is ignored
  offset->SetAnchoredPosition(InitPos);
  ImgTouch->GetNode().local.position = {};
  direction->local.rotation = {};
  direction->SetActive(false);
}
