/*
 * Sets up the scene, and moves the heroes in it. Start() opens the window, plays or skips the
 * intro, and loads both models. Each model that has loaded is cloned below its hero's place and
 * handed to the runner there by Init(); after the second one, the window may end its loading view.
 * Later, a pick in the window sends one hero forward and the other back, and Update() carries out
 * these runs frame by frame.
 */
#include "lobby/first_steps/select_role_scene.h"

#include "core/framework/resource_mgr.h"
#include "lobby/first_steps/battle_guide_module.h"
#include "platform/engine/engine.h"
#include "platform/fixed.h"
#include "platform/text.h"
#include "shell/app/game_boot.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/widgets/ui_helpers.h"
#include "view/model_mask.h"

using Notifications = N::Mode_LoginGuide;

// --- a hero who runs

void FirstHeroRunner::Init(Node& newModel, Vector3 newOriginPos, Vector3 newShownPos, bool startsInMiddle) {
  model = &newModel;
  originPos = newOriginPos;
  shownPos = newShownPos;
  posInOrigin = !startsInMiddle;
  originEuler = model->local.rotation;
  aniSrc = &*model->Require<ModelMask>().AnimatorBodyObj;
  Transform world = model->WorldTransform();
  world.position = posInOrigin ? originPos : shownPos;
  model->SetWorldTransform(world);
  aniSrc->Play("Idle");
}

// posInOrigin changes when a run starts, not when it ends. So a second call during the run does
// nothing, while MoveBack() would turn him round on the way.
void FirstHeroRunner::MoveForward() {
  if (!model || !posInOrigin) return;
  posInOrigin = false;
  RunTo(shownPos);
}

void FirstHeroRunner::MoveBack() {
  if (!model || posInOrigin) return;
  posInOrigin = true;
  RunTo(originPos);
}

void FirstHeroRunner::RunTo(Vector3 target) {
  targetPos = target;
  dir = target - model->WorldTransform().position;
  const FP heading = HeadingOf(FP::FromFloat(dir.x), FP::FromFloat(dir.z));
  // Starts from the standing rotation, not the current one, so that turns don't add up from run to
  // run.
  model->local.rotation = Quaternion::Euler(0, heading.ToFloat(), 0) * originEuler;
  isMoving = true;
  aniSrc->Play("Run");
}

void FirstHeroRunner::Update() {
  if (!isMoving || !model) return;
  Transform world = model->WorldTransform();
  // dir is as long as the whole way. So each way takes the same time, however long it is.
  const Vector3 step = dir * float(moveSpeed * Time::Delta());
  const float distanceLeft = (targetPos - world.position).Length();
  // The last step ends exactly at the target. In a slow frame, the step may be longer than the way that is left.
  constexpr float near = 0.1f;
  // dir isn't aimed anew during a run, so a hero who stepped past the target could run on without
  // end. Example: a frame of 0.5 s makes a step of 0.75 of the way. After the first one 0.25 is
  // left, so the second one is the last.
  const bool isLastStep = distanceLeft < near || distanceLeft <= step.Length();
  world.position = isLastStep ? targetPos : world.position + step;
  model->SetWorldTransform(world);
  if (!isLastStep) return;
  isMoving = false;
  model->local.rotation = originEuler;
  aniSrc->Play("Idle");
}

// --- the scene

void FirstHeroScene::Build() {
  Node& root = Node::Create("RoleSelectManager");
  root.Add<VideoPlayer>();
  Node& background = Node::Create("BG", &root);
  background.Add<Rectangle>();
  background.Add<Image>();
  background.Add<ScreenLayer>();
  const auto addPlace = [&](const char* name, Vector3 position) -> Node& {
    Node& node = Node::Create(name, &root);
    node.local.position = position;
    return node;
  };
  addPlace("modelParent_NINI", {-2, 0, 3}).Add<FirstHeroRunner>();
  addPlace("modelParent_KAKA", {2, 0, 3}).Add<FirstHeroRunner>();
  addPlace("midPos", {0, 0, 0});
  // Comes last, when the nodes that the scene looks up by name exist.
  root.Add<FirstHeroScene>();
}

FirstHeroScene* FirstHeroScene::Find() {
  const Node* const root = Node::Find("RoleSelectManager");
  return root ? root->Get<FirstHeroScene>() : nullptr;
}

void FirstHeroScene::Start() {
  if (CGameBoot::Instance()->HasQueuedScene()) return;  // the new player has logged out meanwhile
  App_Panel::Instance().ShowWindow(PanelType::WindowID_RoleInit);
  // Must precede PlayVideo(), which may send VideoPlayFinish at once. The window hides its main
  // panel on ShowLoading and shows it on VideoPlayFinish; in the other order it would stay hidden.
  CUIFrame::SendNotification(Notifications::ShowLoading);
  PlayVideo();
  LoadRole(ID_NINI);
  LoadRole(ID_KAKA);
}

// The intro. A player who has already seen it goes on at once.
void FirstHeroScene::PlayVideo() {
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

void FirstHeroScene::LoadRole(int hero) {
  const std::string path = Format("ModelPrefab/Hero/entity{0}", hero);
  LoadAssetSync_Control::LoadGameObj(path, [self = Weak(this), hero, path](Node* modelTemplate) {
    // The scene may be gone by the time the model arrives.
    if (!self) return;
    if (!modelTemplate) return Diagnostic::Error("[SelectInitRoleMgr]bodystring:{0} is create failed!", path);
    FirstHeroRunner& control = hero == ID_NINI ? self->Nini() : self->Kaka();
    Node& model = modelTemplate->Clone(&control.GetNode());
    constexpr float tilt = 12;  // degrees
    model.local = {.rotation = Quaternion::Euler(tilt, 0, 0)};
    const Vector3 middle = self->GetNode().Child("midPos").WorldTransform().position;
    // Matches the window, which opens with Kaka as the picked hero.
    const bool startsInMiddle = hero == ID_KAKA;
    control.Init(model, model.WorldTransform().position, middle, startsInMiddle);
    const bool areBothLoaded = ++self->LoadedCnt == 2;
    if (areBothLoaded) CUIFrame::SendNotification(Notifications::CloseLoading);
  });
}

// Any id but ID_NINI means Kaka. If the hero is already in the middle, both runners ignore the
// call.
void FirstHeroScene::MoveForward(int hero) {
  if (hero == ID_NINI) {
    Nini().MoveForward();
    Kaka().MoveBack();
  } else {
    Nini().MoveBack();
    Kaka().MoveForward();
  }
}
