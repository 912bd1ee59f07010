// The part of MarlGameViewMgr that shows what has no entity: effects that are played once, rising numbers and texts,
// and the moves of the camera.
#include <algorithm>

#include "battle/world/hit.h"
#include "config/tables.h"
#include "config/tables/effects.h"
#include "core/framework/resource_mgr.h"
#include "platform/engine/animator.h"
#include "platform/engine/engine.h"
#include "shell/app/scene_state.h"
#include "shell/events/effects.h"
#include "shell/events/views.h"
#include "ui/framework/app_panel.h"
#include "view/camera/camera_targets.h"
#include "view/effects.h"
#include "view/entity_view.h"
#include "view/hud/hp_change_text.h"
#include "view/hud/text_tips.h"
#include "view/marl_game_view_mgr.h"
#include "view/materials/body_material.h"
#include "view/to_scene.h"

using Manager = MarlGameViewMgr;

// --- effects

void Manager::EffPlay(int fxId, Vector3 pos, Quaternion rota, float scale) {
  // With this switch on, even an unknown fxId goes unreported, since the table isn't read.
  if (Test_DisAble_Eff) return;
  const auto& effects = CDTMgr::Instance().DT_Fx_Fx;
  const auto row = effects.GetItemByID(fxId);
  if (!row) return Diagnostic::Error("[MarlGameViewMgr] EffPlay Error,fxId:{0}", fxId);
  // A scale of 0 passes through as "keep the effect's own scale", see EffPlayByPath().
  EffPlayByPath(effects.GetFxPath(row), pos, {.rotation = rota, .scale = scale});
}

// Fetches the effect from the cache and places it in the callback, which may run after this
// function has returned. So the callback holds its own copies of path and options. If the effect
// can't be had, it only logs the path.
void Manager::EffPlayByPath(const std::string& path, Vector3 pos, EffectOptions options) {
  if (Test_DisAble_Eff) return;
  EffectCache().GetAsync(path, [=, this](Weak<PoolLease> effect) {
    if (!effect) return Diagnostic::Error("EffPlayByPath :{0}", path);
    Node& node = effect->GetNode();
    node.SetParent(mMapEffRoot.Get());
    // Set after SetParent() and in world space, so that the place and rotation of mMapEffRoot
    // don't shift the effect. The scale is read back and stays as it was.
    node.SetWorldTransform({pos, options.rotation, node.WorldTransform().scale});
    const bool isBeam = path.find("CreateHeroBullet_8001") != path.npos;
    constexpr float templateLength = 12;  // of the beam
    // Stretches the beam along its z axis: a beamLength of 6 gives 6 / 12 = 0.5, half the
    // template's length. Other effects ignore beamLength.
    if (Node* const beam = isBeam ? node.FindChild("pev") : nullptr) {
      beam->local.scale.z = options.beamLength / templateLength;
    }
    if (const float scale = options.scale; scale != 0) node.local.scale = {scale, scale, scale};
  });
}

// Plays an effect through the entity's view, then overrides just those parts of its transform that
// the request sets. The rest stays as PlayEffect() has left it. The callback copies the request,
// because the effect may arrive after the caller's object is gone.
void Manager::EntityPlayEff(const LMEvent_EntityPlayEff& request) {
  if (Test_DisAble_Eff || !request.view || !request.view->StillExists()) return;
  request.view->PlayEffect(request.fxID, {}, [request](Weak<PoolLease> effect) {
    Node& node = effect->GetNode();
    Transform world = node.WorldTransform();
    if (request.setPos) {
      const Transform body = request.view->GetNode().WorldTransform();
      // A fowardDis other than 0 wins over pos. With the body at (2, 0, 3), facing along z, a
      // fowardDis of 1.5 puts the effect at (2, 0, 4.5). The body's transform is read when the
      // effect arrives, not when it was requested.
      const bool isInFront = request.fowardDis != 0;
      world.position = isInFront ? body.position + body.Forward() * request.fowardDis : ToScene(request.pos);
    }
    if (request.setRot) world.rotation = ToScene(request.rota);
    node.SetWorldTransform(world);
    if (request.scale != 0) node.local.scale = {request.scale, request.scale, request.scale};
  });
}

void Manager::StartEffectShine(int id, float interval) {
  const auto found = mEffViewDic.find(id);
  // An entry can still be in the map when its effect has been released, so finding the id isn't
  // enough to use the node.
  if (found == mEffViewDic.end() || found->second.IsReleased()) return;
  const Weak<Node>& effect = found->second.node;
  RenderShine* shine = effect->Get<RenderShine>();
  // The component stays on the pooled object once added. EndEffectShine() and
  // EffectView::OnCache() merely disable it, so it is enabled again below.
  if (!shine) shine = &effect->Add<RenderShine>();
  shine->SetEnabled(true);
  shine->SetInterval(interval);
  shine->Reset();
}

void Manager::EndEffectShine(int id) {
  const auto found = mEffViewDic.find(id);
  if (found == mEffViewDic.end() || found->second.IsReleased()) return;
  if (auto* const shine = found->second.node->Get<RenderShine>()) shine->SetEnabled(false);
}

// Handles Dissolve alone and ignores the other shader types. The DynamicDissolve component also
// serves as the mark that the body is dissolving: a second request must not start it over. The
// texture comes from the first model below the view.
void Manager::BodyChangeShader(BodyShaderType shaderType, int entityID) {
  const BaseEntityView* const view = FindView(entityID);
  if (shaderType != BodyShaderType::Dissolve || !view) return;
  const auto models = view->GetNode().GetAllBelow<ModelMask>();
  const bool isDissolving = view->GetNode().Get<DynamicDissolve>();
  if (models.empty() || isDissolving) return;
  view->GetNode().Add<DynamicDissolve>().StartDissolve(models[0]->BodyTexture());
}

void Manager::Earlywarning(const BaseEntityView& warning, bool opens) {
  if (auto* const clips = warning.GetNode().Get<ClipPlayer>()) clips->Play(opens ? "pevopen" : "pevoclose");
}

// --- texts. At most one appears in a rendered frame, so that those of many quick hits don't cover each other

void Manager::ShowNextText() {
  constexpr double interval = 0.008;  // s between two texts. Only matters to hosts that render faster than this
  if (Time::Now() - mLastTipTime < interval) return;
  bool isShown = false;
  while (!isShown && !mFuncList.empty()) {
    // Taken off the queue before it runs, so each text gets one try, whether it appears or not. If
    // the first of three targets is gone and the second is visible, the first text is dropped, the
    // second appears and the third waits for a later call.
    const auto show = std::move(mFuncList.front());
    mFuncList.pop_front();
    isShown = show();  // false: the entity is gone or hidden, so the next text appears instead
  }
  // Dropped texts don't count, so they don't delay the next one.
  if (isShown) mLastTipTime = Time::Now();
}

template <class T>
T* Manager::MakeText(const std::string& path) {
  // A used text is preferred to a new clone. Null means that the prefab couldn't be loaded; the
  // callers then return false, and ShowNextText() goes on with the next text.
  if (T* const used = Dequeue<T>()) return used;
  const Node* const original = ResourceMgr::LoadGameObj(path);
  return original ? &CloneToParent<T>(*original, *UIRoot_Common()) : nullptr;
}

// When an entity is gone, the node of its view may still exist: inactive, in a pool.
static bool IsVisible(const Weak<Node>& target) { return target && target->IsActiveInScene(); }

// Only queues the text; ShowNextText() creates it later. The target may disappear in between, so
// the queue holds a weak reference, and visibility is checked when the text's turn comes.
void Manager::ShowObjTextTips(Node& target, int num, Color color, std::string sPrev, EAttackType atkType) {
  mFuncList.push_back([=, this, target = Weak<Node>(&target)] {
    auto* const text = IsVisible(target) ? MakeText<HpChangeText>("Prefab/UI/HpChangeText") : nullptr;
    if (text) text->SetTarget(*target, num, color, sPrev, atkType);
    return bool(text);
  });
}

void Manager::ShowHpFloatText(Node& target, int changeNum, EAttackType atkType) {
  ShowObjTextTips(target, changeNum, red, "HP", atkType);
}
void Manager::ShowExpFloatText(Node& target, int changeNum) {
  ShowObjTextTips(target, changeNum, yellow, "EXP", EAttackType::Normal);
}
void Manager::ShowMpFloatText(Node& target, int changeNum) {
  ShowObjTextTips(target, changeNum, blue, "MP", EAttackType::Normal);
}
void Manager::ShowGoldFloatText(Node& target, int changeNum) {
  ShowObjTextTips(target, changeNum, yellow, "G", EAttackType::Normal);
}

void Manager::ShowTextTips(Node& target, std::string text) {
  mFuncList.push_back([=, this, target = Weak<Node>(&target)] {
    auto* const tip = IsVisible(target) ? MakeText<TextTips>("Prefab/UI/TextTips") : nullptr;
    if (tip) tip->SetText(target, text);
    return bool(tip);
  });
}

void Manager::ShowTaskFinishTextTips(std::string text) {
  // This text has no target, so it is dropped only if MakeText() fails.
  mFuncList.push_back([=, this] {
    auto* const tip = MakeText<TaskFinishTextTips>("Prefab/UI/TaskFinishTextTips");
    if (tip) tip->SetText(text);
    return bool(tip);
  });
}

// --- the camera

void Manager::SetCamFollowTarget(BaseEntityView* view) {
  if (CamFollow) CamFollow->SetTarget(view);
}
void Manager::CamDirectFocusTarget() {
  entitiesFrame = -1;  // reads the table of entities again: the hero may have been moved in this frame
  if (CamFollow) CamFollow->DirectFocusTarget();
}
void Manager::SetSpeedFac(float factor) {
  if (CamFollow) CamFollow->MoveFac = factor;
}
void Manager::BeginZoom(float zoomVal, float zoomDuration, float timeScale, std::function<void()> onZoomFinishAct) {
  // Without CamZoom, onZoomFinishAct is discarded and doesn't run.
  if (CamZoom) CamZoom->BeginZoom(zoomVal, zoomDuration, timeScale, std::move(onZoomFinishAct));
}
void Manager::FinishZoom(float timeScale) {
  if (CamZoom) CamZoom->FinishZoom(timeScale);
}

static const char* ClipOf(CameraShakeType type) {
  using enum CameraShakeType;
  switch (type) {
    case Crit: return "CamShake_Crit";
    case BridgeDown: return "CamShake_BridgeDown";
    case FirstDrop: return "CamShake_FirstDrop";
    case EquipDrop: return "CamShake_EquipDrop";
    case Doudong:  // pinyin: to shake
      // The same shake has one clip for battles and another for all other states, chosen at the
      // moment of the call.
      return CGameBootState::IsBattleState() ? "CamShake_Doudong" : "CamShake_Doudong_02";
  }
  // Reached by a value that has no case above. PlayCameraShake() then plays nothing.
  return nullptr;
}

void Manager::PlayCameraShake(CameraShakeType type) {
  const char* const clip = ClipOf(type);
  // Looked up by name at each call, so no pointer has to be kept valid when the scene changes.
  // Without this node or its ClipPlayer, the shake is skipped.
  const Node* const shaker = Node::Find("CameraMgr");
  auto* const clips = shaker ? shaker->Get<ClipPlayer>() : nullptr;
  if (clips && clip) clips->Play(clip);
}

// --- the windows that open with a battle

void Manager::CreateBattlePanel() {
  if (!CGameBootState::IsBattleState()) return;
  App_Panel& windows = App_Panel::Instance();
  windows.ShowWindow(PanelType::WindowID_Battle);
  windows.ShowWindow(PanelType::WindowID_StageTitle);
  if (IsTeam) windows.ShowWindow(PanelType::WindowID_DPS);
}
