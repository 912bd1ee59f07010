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
  if (Test_DisAble_Eff) return;
  const auto& effects = CDTMgr::Instance().DT_Fx_Fx;
  const auto row = effects.GetItemByID(fxId);
  if (!row) return Diagnostic::Error("[MarlGameViewMgr] EffPlay Error,fxId:{0}", fxId);
  EffPlayByPath(effects.GetFxPath(row), pos, {.rotation = rota, .scale = scale});
}

void Manager::EffPlayByPath(const std::string& path, Vector3 pos, EffectOptions options) {
  if (Test_DisAble_Eff) return;
  EffectCache().GetAsync(path, [=, this](Weak<PoolLease> effect) {
    if (!effect) return Diagnostic::Error("EffPlayByPath :{0}", path);
    Node& node = effect->GetNode();
    node.SetParent(mMapEffRoot.Get());
    node.SetWorldTransform({pos, options.rotation, node.WorldTransform().scale});
    Node* const beam = path.find("CreateHeroBullet_8001") != path.npos ? node.FindChild("pev") : nullptr;
    if (beam) beam->local.scale.z = options.beamLength / 12;  // the template's beam has a length of 12
    if (const float scale = options.scale; scale != 0) node.local.scale = {scale, scale, scale};
  });
}

void Manager::EntityPlayEff(const LMEvent_EntityPlayEff& how) {
  if (Test_DisAble_Eff || !how.view || !how.view->StillExists()) return;
  how.view->PlayEffect(how.fxID, {}, [how](Weak<PoolLease> effect) {
    Node& node = effect->GetNode();
    Transform world = node.WorldTransform();
    if (how.setPos) {
      const Transform body = how.view->GetNode().WorldTransform();
      world.position = how.fowardDis == 0 ? ToScene(how.pos) : body.position + body.Forward() * how.fowardDis;
    }
    if (how.setRot) world.rotation = ToScene(how.rota);
    node.SetWorldTransform(world);
    if (how.scale != 0) node.local.scale = {how.scale, how.scale, how.scale};
  });
}

void Manager::StartEffectShine(int id, float interval) {
  const auto found = mEffViewDic.find(id);
  if (found == mEffViewDic.end() || found->second.IsReleased()) return;
  Node& effect = *found->second.node;
  RenderShine* shine = effect.Get<RenderShine>();
  if (!shine) shine = &effect.Add<RenderShine>();
  shine->SetEnabled(true);
  shine->SetInterval(interval);
  shine->Reset();
}

void Manager::EndEffectShine(int id) {
  const auto found = mEffViewDic.find(id);
  if (found == mEffViewDic.end() || found->second.IsReleased()) return;
  if (auto* const shine = found->second.node->Get<RenderShine>()) shine->SetEnabled(false);
}

// Does nothing if the body dissolves already.
void Manager::BodyChangeShader(BodyShaderType shaderType, int entityID) {
  const BaseEntityView* const view = FindView(entityID);
  if (shaderType != BodyShaderType::Dissolve || !view) return;
  const auto masks = view->GetNode().GetAllBelow<ModelMask>();
  if (masks.empty() || view->GetNode().Get<DynamicDissolve>()) return;
  view->GetNode().Add<DynamicDissolve>().StartDissolve(masks[0]->BodyTexture());
}

void Manager::Earlywarning(const BaseEntityView& warning, bool opens) {
  if (auto* const clips = warning.GetNode().Get<ClipPlayer>()) clips->Play(opens ? "pevopen" : "pevoclose");
}

// --- texts. At most one appears in a rendered frame, so that those of many quick hits don't cover each other

void Manager::ShowNextText() {
  constexpr double interval = 0.008;  // s between two texts, on a host that renders very fast
  if (Time::Now() - mLastTipTime < interval) return;
  while (!mFuncList.empty()) {
    const auto show = std::move(mFuncList.front());
    mFuncList.pop_front();
    if (!show()) continue;  // its entity is gone or hidden
    mLastTipTime = Time::Now();
    return;
  }
}

template <class T>
T* Manager::MakeText(const std::string& path) {
  if (T* const known = Dequeue<T>()) return known;
  const Node* const original = ResourceMgr::LoadGameObj(path);
  return original ? &CloneToParent<T>(*original, *UIRoot_Common()) : nullptr;
}

// The node of a pooled view still exists when its entity is gone, but is inactive.
static bool IsVisible(const Weak<Node>& target) { return target && target->IsActiveInScene(); }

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
  entitiesFrame = -1;  // the hero may have been moved after the table of this frame was read
  if (CamFollow) CamFollow->DirectFocusTarget();
}
void Manager::SetSpeedFac(float factor) {
  if (CamFollow) CamFollow->MoveFac = factor;
}
void Manager::BeginZoom(float zoomVal, float zoomDuration, float timeScale, std::function<void()> onZoomFinishAct) {
  if (CamZoom) CamZoom->BeginZoom(zoomVal, zoomDuration, timeScale, std::move(onZoomFinishAct));
}
void Manager::FinishZoom(float timeScale) {
  if (CamZoom) CamZoom->FinishZoom(timeScale);
}

void Manager::PlayCameraShake(CameraShakeType type) {
  // In the order of CameraShakeType.
  const char* const clips[] = {"CamShake_Crit", "CamShake_BridgeDown", "CamShake_FirstDrop", "CamShake_EquipDrop",
                               CGameBootState::IsBattleState() ? "CamShake_Doudong" : "CamShake_Doudong_02"};
  const Node* const shaker = Node::Find("CameraMgr");
  auto* const camera = shaker ? shaker->Get<ClipPlayer>() : nullptr;
  if (camera && std::size_t(type) < std::size(clips)) camera->Play(clips[std::size_t(type)]);
}

// --- the windows that open with a battle

void Manager::CreateBattlePanel() {
  if (!CGameBootState::IsBattleState()) return;
  App_Panel& windows = App_Panel::Instance();
  windows.ShowWindow(PanelType::WindowID_Battle);
  windows.ShowWindow(PanelType::WindowID_StageTitle);
  if (IsTeam) windows.ShowWindow(PanelType::WindowID_DPS);
}
