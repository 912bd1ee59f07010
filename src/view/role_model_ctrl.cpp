/*
 * Shows one model of a role at a time, with its weapon, animations, rotation and movement. Load()
 * takes a hidden model from _poolModels or loads one that arrives later. Both ways run
 * SetRoleModel(), the weapon, the caller's callback and then OnLoadedModelRole(), which sets scale
 * and rotation and plays an animation requested in the meantime. A replaced model is hidden and
 * kept under its name, which is also its key in the pool. requestNumber tells a late arrival
 * whether it is still wanted.
 */
#include "view/role_model_ctrl.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "battle/weapon/weapon_data.h"
#include "core/framework/game_common_funs.h"
#include "core/framework/resource_mgr.h"
#include "platform/engine/engine.h"
#include "ui/widgets/ui_helpers.h"

// --- the model

void RoleModelCtrl::Load(const std::string& modelpath, std::optional<int> weapon, Callback callback) {
  // A running queue plays on the old model, so it ends before that model is replaced.
  StopQueue();
  // Must be read before OnLoadedModelRole() points roleRotation to the new model. The default
  // rotation means that there is nothing to keep.
  prevRotation = roleRotation ? roleRotation->local.rotation : Quaternion();
  hasInit = true;
  const int thisRequest = ++requestNumber;
  isLoading = false;
  const std::string key = modelpath + "0";  // the number of the skin: each model has only one

  // If this model was shown before, the old one is used again.
  auto& hiddenModels = _poolModels[key];
  while (!hiddenModels.empty() && !hiddenModels.front()) hiddenModels.pop_front();  // destroyed ones
  if (!hiddenModels.empty()) {
    Node& model = *hiddenModels.front();
    // Taken out before SetRoleModel(), which may put the old model into this same list.
    hiddenModels.pop_front();
    // SetModelMoveDelta() may have moved the model when it was shown last.
    model.local.position = modelLocalPos;
    model.SetActive(true);
    SetRoleModel(model);
    if (weapon) SetModelWeapon(*weapon);
    if (callback) callback(model);
    return OnLoadedModelRole(model);
  }

  isLoading = true;
  // The component can be gone when the callback comes, so the callback holds it weakly.
  const Weak<RoleModelCtrl> self(this);
  // Despite the name "Sync", the callback comes in the next frame.
  LoadAssetSync_Control::LoadGameObj(modelpath, [=](Node* original) {
    const bool isWanted = self && self->requestNumber == thisRequest;
    // An outdated arrival leaves the flag alone, because it belongs to the newer request by then.
    if (isWanted) self->isLoading = false;
    if (!original) return Diagnostic::Error("[RoleModelCtrl]bodystring:{0} is create failed!", modelpath);
    if (isWanted) self->OnLoaded(key, original, weapon, callback);
  });
}

void RoleModelCtrl::OnLoaded(const std::string& key, Node* original, std::optional<int> weapon,
                             const Callback& callback) {
  Node& model = original->Clone(parentRoleModel.Get());
  SetRoleModel(model);
  UIModelMgr* const stage = viewType == ModelViewType::ShowByRenderTexture ? UIModelMgr::Instance() : nullptr;
  if (stage)
    stage->SetModelParent(&model);
  else
    GameUtility::ChangeChildLayer(model, CLayerMgr::UI);
  // Set after the stage may have given the model another parent, since the values are relative to
  // the parent.
  model.local = {.position = modelLocalPos};
  // ReturnToPool() finds the list by this name, so it must equal the key that Load() builds.
  model.name = key;
  model.SetActive(true);
  if (weapon) SetModelWeapon(*weapon);
  if (callback) callback(model);
  OnLoadedModelRole(model);
}

void RoleModelCtrl::OnLoadedModelRole(Node& model) {
  if (m_roleModel.Get() != &model) return;  // the callback has requested another model
  model.local.scale = modelLocalScale;
  roleRotation = model.FindChild("rotate");
  if (roleRotation) {
    // The new model faces where the last one did, unless bResetModelEuler is set or there was no
    // earlier rotation.
    const bool keepsRotation = !bResetModelEuler && prevRotation != Quaternion();
    const Vector3 angles = modelEulerAngle;
    roleRotation->local.rotation = keepsRotation ? prevRotation : Quaternion::Euler(angles.x, angles.y, angles.z);
  }
  // The callback is cleared before it runs, so it plays once and may store a new one. isLoading is
  // false by now, otherwise GetClipPlayer() would still return null.
  if (const auto play = std::exchange(loadAnimationCallback, {})) play();
}

void RoleModelCtrl::SetRoleModel(Node& model) {
  const Weak<Node> old = std::exchange(m_roleModel, Weak<Node>(&model));
  // After Reset(), the model taken from the pool can be the one that m_roleModel still holds. It
  // must not be hidden again then.
  if (old && old != m_roleModel) ReturnToPool(*old);
}

void RoleModelCtrl::ReturnToPool(Node& model) {
  model.SetActive(false);
  auto& hiddenModels = _poolModels[model.name];
  // After Reset(), the current model is in the pool already, and the next Load() of another one
  // returns it again. Listed twice, it could be handed out twice.
  const bool isHidden = std::ranges::find(hiddenModels, Weak<Node>(&model)) != hiddenModels.end();
  if (!isHidden) hiddenModels.push_back(&model);
}

// The new request number makes a load that is under way count as unwanted. m_roleModel stays set
// although its model is hidden, and hasInit keeps a second call from returning it again.
void RoleModelCtrl::Reset() {
  StopQueue();
  ++requestNumber;
  isLoading = false;
  const bool wasRequested = std::exchange(hasInit, false);
  if (wasRequested && m_roleModel) ReturnToPool(*m_roleModel);
  MovePastTime = 0;
  mStartMove = false;
  mMoveEndCb = {};
}

void RoleModelCtrl::Show(bool show) {
  const bool wasShown = std::exchange(m_bChildShow, show);
  if (show != wasShown) parentRoleModel->SetActive(show);
}

// Destroys all models, because some are not below this component's node: UIModelMgr has them.
void RoleModelCtrl::OnDestroy() {
  if (m_roleModel) m_roleModel->Destroy();
  for (const auto& [key, models] : std::exchange(_poolModels, {})) {
    for (const auto& model : models) {
      if (model) model->Destroy();
    }
  }
}

// Only the settings are copied. The copy has no model, pool or request of the original.
void RoleModelCtrl::CopyFrom(const Component& original) {
  const auto& other = dynamic_cast<const RoleModelCtrl&>(original);
  modelEulerAngle = other.modelEulerAngle;
  modelLocalPos = other.modelLocalPos;
  modelLocalScale = other.modelLocalScale;
  viewType = other.viewType;
  bResetModelEuler = other.bResetModelEuler;
}

// --- its weapon

void RoleModelCtrl::SetModelWeapon(int weaponId) {
  const ModelMask* const mask = ModelMaskRole();
  if (!mask) return Diagnostic::Error("[RoleModelCtrl] SetModelWeapon parent == null");
  const Child<Node>* const mounts[] = {&mask->RightWeapon, &mask->LeftWeapon, &mask->CenterWeapon,
                                       &mask->CenterWeapon1};
  // All mounts are emptied first, so a weapon without models leaves the hands empty.
  for (const Child<Node>* const mount : mounts) GameCommonFuns::DestroyChildren(mount->Get());  // the last weapon
  const std::vector<std::string> paths = WeaponData::GetModelPath(weaponId);
  for (std::size_t i = 0; i < paths.size(); ++i) {
    // An empty path still counts: with an empty first path, the second model goes to the left
    // hand.
    if (paths[i].empty()) continue;
    const Node* const original = ResourceMgr::LoadGameObj(paths[i]);
    if (!original) {
      Diagnostic::Error("找不到武器模型路径：{0}", paths[i]);  // "no model of the weapon"
      continue;
    }
    // A model for the back is shown in the middle, and takes the place of another one there.
    Node& mount = **mounts[std::min(i, std::size(mounts) - 1)];
    // Matters from the fifth path on: indexes 3, 4 and 5 all end at the last mount, where the
    // newest model stays.
    GameCommonFuns::DestroyChildren(&mount);
    Node& weapon = original->Clone(&mount);
    GameCommonFuns::SetParentNormal(weapon, mount);
    const bool isOnStage = viewType == ModelViewType::ShowByRenderTexture;
    GameUtility::ChangeChildLayer(weapon, isOnStage ? UIModelMgr::UIModelLayer : CLayerMgr::UI);
  }
}

// --- animations

ClipPlayer* RoleModelCtrl::GetClipPlayer() const {
  // The old model is still there during a load, but its player is withheld so that requests wait
  // for the new model.
  const ModelMask* const mask = isLoading ? nullptr : ModelMaskRole();
  return mask ? mask->AnimatorBodyObj.Get() : nullptr;
}

void RoleModelCtrl::SetRoleAnimation(const std::string& clip) {
  ClipPlayer* const player = GetClipPlayer();
  if (!player) {
    // There is room for one request, so of several made during a load, the last one wins.
    loadAnimationCallback = [this, clip] {
      if (ClipPlayer* const newPlayer = GetClipPlayer()) newPlayer->Play(clip);
    };
    return;
  }
  if (ClipPlayer::ClipState* const state = player->Find(clip)) state->speed = 1;
  if (!player->Play(clip)) Diagnostic::Error("[RoleModelCtrl] no clip {0}", clip);
}

// The wrap mode is set for all clips of the player, not just for this one. The player is looked up
// when the function runs, so a delayed call reaches the new model.
void RoleModelCtrl::SetRoleAnimation(const std::string& clip, WrapMode wrapMode) {
  const auto play = [this, clip, wrapMode] {
    ClipPlayer* const player = GetClipPlayer();
    if (!player || !player->Play(clip)) return;
    for (const std::string& name : player->ClipNames()) player->Find(name)->wrapMode = wrapMode;
  };
  if (GetClipPlayer())
    play();
  else
    loadAnimationCallback = play;
}

void RoleModelCtrl::StopQueue() {
  if (const auto running = std::exchange(animQueueCor, nullptr)) running->Stop();
}

void RoleModelCtrl::SetRoleAnimationQueue(std::vector<std::string> clips) {
  StopQueue();
  const bool isVisible = GetNode().IsActiveInScene();  // false: the model came after its window was closed
  // A list with fewer than two clips starts nothing, though a queue that was running has been
  // stopped.
  if (isVisible && clips.size() > 1 && GetClipPlayer()) animQueueCor = Run(PlayQueue(std::move(clips)));
}

// The clips are taken by value, because the routine outlives the call that started it.
Routine RoleModelCtrl::PlayQueue(std::vector<std::string> clips) {
  const Weak<ClipPlayer> player = GetClipPlayer();
  for (const std::string& clip : clips) {
    player->Play(clip);
    const ClipPlayer::ClipState* const state = player->Find(clip);
    // A clip that the player lacks takes no time. With lengths of 1.5 and 2 s, the second clip
    // starts after 1.5 s and the queue ends after 3.5 s.
    const double length = state ? state->Length() : 0;
    co_await Seconds(length);
  }
  animQueueCor = nullptr;
}

// --- rotation and movement

static float YawOf(Quaternion rotation) {  // in degrees
  // The yaw is taken from where the rotated z axis points: (1, 0, 0) gives 90. The result lies
  // between -180 and 180.
  const Vector3 ahead = rotation * Vector3{0, 0, 1};
  return std::atan2(ahead.x, ahead.z) * 180 / std::numbers::pi_v<float>;
}

void RoleModelCtrl::RotateModel(float degrees) {
  if (roleRotation) {
    Quaternion& rotation = roleRotation->local.rotation;
    // The rotation is built anew from the yaw, so no tilt adds up. 170 turned by 30 gives 200,
    // which the next call reads as -160.
    rotation = Quaternion::Euler(0, YawOf(rotation) + degrees, 0);
  } else if (const ModelMask* const mask = ModelMaskRole()) {
    Quaternion& rotation = mask->GetNode().local.rotation;
    // Without a "rotate" node, the mask's node is turned and keeps the configured tilt.
    rotation = Quaternion::Euler(modelEulerAngle.x, YawOf(rotation) + degrees, modelEulerAngle.z);
  }
}

void RoleModelCtrl::SetRotation(float degrees) {
  // This sets the angle of the model's root, while RotateModel() adds to that of the "rotate"
  // node, so the two turns combine.
  if (m_roleModel) m_roleModel->local.rotation = Quaternion::Euler(0, degrees, 0);
}

void RoleModelCtrl::SetModelMoveDelta(Vector3 offset, float seconds, std::function<void()> onEnd) {
  // An offset of 2 in 0.5 s becomes a speed of 4 a second. With 0 seconds there is no division,
  // and the next Update() ends the move.
  mMoveDir = seconds > 0 ? offset * (1 / seconds) : Vector3();
  MoveTotalTime = seconds;
  MovePastTime = 0;
  // The callback of a move that is still running is replaced without being called.
  mMoveEndCb = std::move(onEnd);
  mStartMove = true;
}

void RoleModelCtrl::Update() {
  if (!mStartMove) return;
  MovePastTime += Time::Delta();
  if (MovePastTime >= MoveTotalTime) {
    mStartMove = false;
    // The flag and the callback are cleared before the call, so onEnd may start the next move.
    if (const auto onEnd = std::exchange(mMoveEndCb, {})) onEnd();
  } else if (m_roleModel) {
    m_roleModel->local.position = m_roleModel->local.position + mMoveDir * float(Time::Delta());
  }
}
