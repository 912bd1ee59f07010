#include "lobby/first_steps/select_role_scene.h"

#include "core/framework/game_updater.h"
#include "core/framework/resource_mgr.h"
#include "core/framework/ui_event_listeners.h"
#include "lobby/first_steps/battle_guide_module.h"
#include "platform/engine/engine.h"
#include "platform/fixed.h"
#include "platform/text.h"
#include "shell/app/game_boot.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "view/model_mask.h"

using Notifications = N::Mode_LoginGuide;

// --- a hero who runs

void RoleInitMoveCtrl::Init(Node& figure, Vector3 origin, Vector3 middle, bool standsInMiddle) {
  model = &figure;
  originPos = origin;
  shownPos = middle;
  posInOrigin = !standsInMiddle;
  originEuler = figure.local.rotation;
  aniSrc = &*figure.Require<ModelMask>().AnimatorBodyObj;
  Transform world = figure.WorldTransform();
  world.position = posInOrigin ? originPos : shownPos;
  figure.SetWorldTransform(world);
  aniSrc->Play("Idle");
}

void RoleInitMoveCtrl::MoveForward() {
  if (model && std::exchange(posInOrigin, false)) RunTo(shownPos);
}
void RoleInitMoveCtrl::MoveBack() {
  if (model && !std::exchange(posInOrigin, true)) RunTo(originPos);
}

void RoleInitMoveCtrl::RunTo(Vector3 target) {
  targetPos = target;
  dir = target - model->WorldTransform().position;
  const FP heading = HeadingOf(FP::FromFloat(dir.x), FP::FromFloat(dir.z));
  model->local.rotation = Quaternion::Euler(0, heading.ToFloat(), 0) * originEuler;
  isMoving = true;
  aniSrc->Play("Run");
}

void RoleInitMoveCtrl::Update() {
  if (!isMoving || !model) return;
  constexpr float near = 0.1f;
  Transform world = model->WorldTransform();
  const Vector3 step = dir * float(moveSpeed * Time::Delta());
  const float left = (targetPos - world.position).Length();
  const bool arrives = left < near || left <= step.Length();  // a slow frame may take him past it
  world.position = arrives ? targetPos : world.position + step;
  model->SetWorldTransform(world);
  if (!arrives) return;
  isMoving = false;
  model->local.rotation = originEuler;
  aniSrc->Play("Idle");
}

// --- the scene

void SelectInitRoleMgr::Build() {
  Node& root = Node::Create("RoleSelectManager");
  root.Add<VideoPlayer>();
  Node& background = Node::Create("BG", &root);
  constexpr float height = CGameMgr::DesignHeight;  // of the visible part, on each screen
  const float ratio = float(UIEventListenerMgr::ScreenWidth()) / float(UIEventListenerMgr::ScreenHeight());
  background.Add<Rectangle>().SetSize({height * ratio, height});
  background.Add<Image>();
  const auto place = [&](const char* name, Vector3 position) -> Node& {
    Node& node = Node::Create(name, &root);
    node.local.position = position;
    return node;
  };
  place("modelParent_NINI", {-2, 0, 3}).Add<RoleInitMoveCtrl>();
  place("modelParent_KAKA", {2, 0, 3}).Add<RoleInitMoveCtrl>();
  place("midPos", {0, 0, 0});
  root.Add<SelectInitRoleMgr>();
}

SelectInitRoleMgr* SelectInitRoleMgr::Find() {
  const Node* const root = Node::Find("RoleSelectManager");
  return root ? root->Get<SelectInitRoleMgr>() : nullptr;
}

void SelectInitRoleMgr::Start() {
  if (CGameBoot::Instance()->HasQueuedScene()) return;  // the new player has logged out meanwhile
  App_Panel::Instance().ShowWindow(PanelType::WindowID_RoleInit);
  CUIFrame::SendNotification(Notifications::ShowLoading);
  PlayVideo();
  LoadRole(ID_NINI);
  LoadRole(ID_KAKA);
}

// The intro. A player who has already seen it goes on at once.
void SelectInitRoleMgr::PlayVideo() {
  BattleGuide_Module& guide = BattleGuide_Module::GetModule();
  if (!guide.IsUnfinished(NewbieType::Intro)) return CUIFrame::SendNotification(Notifications::VideoPlayFinish);
  VideoPlayer& video = GetNode().Require<VideoPlayer>();
  video.onEnd = [&guide] {
    guide.SendSetNewBieStepReq(NewbieType::Intro);
    guide.SendReportNewPlayerReq(NewPlayerReport::IntroWatched);
    CUIFrame::SendNotification(Notifications::VideoPlayFinish);
  };
  video.Play();
}

void SelectInitRoleMgr::LoadRole(int hero) {
  const std::string path = Format("ModelPrefab/Hero/entity{0}", hero);
  LoadAssetSync_Control::LoadGameObj(path, [self = Weak(this), hero, path](Node* figure) {
    if (!self) return;
    if (!figure) return Diagnostic::Error("[SelectInitRoleMgr]bodystring:{0} is create failed!", path);
    RoleInitMoveCtrl& control = hero == ID_NINI ? self->Nini() : self->Kaka();
    Node& model = figure->Clone(&control.GetNode());
    model.local = {.rotation = Quaternion::Euler(12, 0, 0)};
    control.Init(model, model.WorldTransform().position, self->GetNode().Child("midPos").WorldTransform().position,
                 hero == ID_KAKA);
    if (++self->LoadedCnt == 2) CUIFrame::SendNotification(Notifications::CloseLoading);  // both heroes
  });
}

void SelectInitRoleMgr::MoveForward(int hero) {
  hero == ID_NINI ? Nini().MoveForward() : Nini().MoveBack();
  hero == ID_KAKA ? Kaka().MoveForward() : Kaka().MoveBack();
}
