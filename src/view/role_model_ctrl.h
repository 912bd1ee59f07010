// Shows a figure in a window, with its weapon. Figures that were shown wait to be shown again, and go with the window.
#pragma once

#include <deque>
#include <map>
#include <optional>

#include "platform/engine/children.h"
#include "platform/engine/input.h"
#include "platform/handler.h"
#include "view/model_mask.h"

enum class ModelViewType {
  Default,             // among the widgets
  ShowByRenderTexture  // before the camera of UIModelMgr
};

class RoleModelCtrl : public Component {
 public:
  using Callback = std::function<void(Node& model)>;

  // For templates.
  Vector3 modelEulerAngle, modelLocalPos, modelLocalScale{1, 1, 1};  // the angles in degrees
  ModelViewType viewType = ModelViewType::Default;
  bool bResetModelEuler = true;  // else the next figure is turned like the last one

  // The newest request counts: what comes late for an older one, or after a Reset, is not shown.
  void Initialize(const std::string& modelpath, Callback callback = {}) {  // without a weapon
    Load(modelpath, {}, std::move(callback));
  }
  void Initialize(const std::string& modelpath, int weaponid, Callback callback = {}) {
    Load(modelpath, weaponid, std::move(callback));
  }
  void Reset();
  ModelMask* ModelMaskRole() const { return m_roleModel ? m_roleModel->Get<ModelMask>() : nullptr; }
  void SetModelWeapon(int weaponId);

  // Without a figure it waits for the next one.
  void SetRoleAnimation(const std::string& clip);
  void SetRoleAnimationQueue(std::vector<std::string> clips);  // two at least

  void RotateModel(float degrees);  // further
  void SetRotation(float degrees);
  void SetModelMoveDelta(Vector3 offset, float seconds, std::function<void()> onEnd = {});

  // --- nothing here calls these
  void SetRoleAnimation(const std::string& clip, WrapMode wrapMode);
  void Show(bool show);
  bool HasInit() const { return hasInit; }
  Node* roleModel() const { return m_roleModel.Get(); }

 private:
  void Update() override;
  void OnDestroy() override;
  void CopyFrom(const Component& original) override;
  void Load(const std::string& modelpath, std::optional<int> weapon, Callback callback);
  void OnLoaded(const std::string& key, Node* model, std::optional<int> weapon, const Callback& callback);
  void OnLoadedModelRole(Node& model);
  void SetRoleModel(Node& model);
  void GiveBack(Node& model);
  void StopQueue();
  Routine PlayQueue(std::vector<std::string> clips);
  ClipPlayer* Player() const;

  Child<Node> parentRoleModel{this, "parentRoleModel"};
  Weak<Node> m_roleModel, roleRotation;  // the second turns with the finger
  Quaternion prevRotation;
  std::map<std::string, std::deque<Weak<Node>>> _poolModels;
  std::function<void()> loadAnimationCallback, mMoveEndCb;
  Ref<RunningRoutine> animQueueCor;
  Vector3 mMoveDir;  // a second
  double MoveTotalTime = 0, MovePastTime = 0;
  int request = 0;         // the newest one
  bool isLoading = false;  // the figure shown is the last one still
  bool hasInit = false, m_bChildShow = true, mStartMove = false;
};

// Lies over a figure, and tells how it is dragged.
class RoleRotation : public Component {
 public:
  HandlerList<const PointerEvent&> DragCallback;

 private:
  bool OnBeginDrag(const PointerEvent&) override { return true; }
  void OnDrag(const PointerEvent& event) override { DragCallback(event); }
};
