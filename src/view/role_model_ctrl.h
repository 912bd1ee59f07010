// Shows a model in a window, such as a hero with his weapon. Models that were shown before are kept for the next time,
// and are destroyed with the window.
#pragma once

#include <deque>
#include <map>
#include <optional>

#include "platform/engine/children.h"
#include "platform/engine/input.h"
#include "platform/handler.h"
#include "view/model_mask.h"

enum class ModelViewType {
  Default,             // directly in the window
  ShowByRenderTexture  // filmed by the camera of UIModelMgr, which draws it into a picture
};

class RoleModelCtrl : public Component {
 public:
  using Callback = std::function<void(Node& model)>;

  // --- settings, for the template or the window
  Vector3 modelEulerAngle, modelLocalPos, modelLocalScale{1, 1, 1};  // the angles in degrees
  ModelViewType viewType = ModelViewType::Default;
  bool bResetModelEuler = true;  // false: the next model gets the rotation that the player gave the last one

  // Loads a model and shows it. If another one is requested meanwhile, or Reset() is called, this model is not shown.
  void Initialize(const std::string& modelpath, Callback callback = {}) {  // without a weapon
    Load(modelpath, {}, std::move(callback));
  }
  void Initialize(const std::string& modelpath, int weaponid, Callback callback = {}) {
    Load(modelpath, weaponid, std::move(callback));
  }
  void Reset();  // hides the model, and ends its animations
  ModelMask* ModelMaskRole() const { return m_roleModel ? m_roleModel->Get<ModelMask>() : nullptr; }
  void SetModelWeapon(int weaponId);

  void SetRoleAnimation(const std::string& clip);  // while no model is there, the clip waits for the next one
  void SetRoleAnimationQueue(std::vector<std::string> clips);  // one after the other. Ignores fewer than two

  void RotateModel(float degrees);  // turns the model's part "rotate" further, as the player drags it
  void SetRotation(float degrees);  // turns the whole model to this angle
  void SetModelMoveDelta(Vector3 offset, float seconds, std::function<void()> onEnd = {});  // glides by `offset`

  // --- nothing here calls these
  void SetRoleAnimation(const std::string& clip, WrapMode wrapMode);  // wrapMode: for all clips of the model
  void Show(bool show);
  bool HasInit() const { return hasInit; }
  Node* roleModel() const { return m_roleModel.Get(); }

 private:
  void Update() override;
  void OnDestroy() override;
  void CopyFrom(const Component& original) override;
  void Load(const std::string& modelpath, std::optional<int> weapon, Callback callback);
  void OnLoaded(const std::string& key, Node* original, std::optional<int> weapon, const Callback& callback);
  void OnLoadedModelRole(Node& model);
  void SetRoleModel(Node& model);
  void ReturnToPool(Node& model);
  void StopQueue();
  Routine PlayQueue(std::vector<std::string> clips);
  ClipPlayer* GetClipPlayer() const;

  Child<Node> parentRoleModel{this, "parentRoleModel"};
  Weak<Node> m_roleModel;                                     // the model
  Weak<Node> roleRotation;                                    // its part "rotate". Null: it has none
  Quaternion prevRotation;                                    // of this part in the last model
  std::map<std::string, std::deque<Weak<Node>>> _poolModels;  // hidden models, by the path and "0"
  int requestNumber = 0;     // counts requests and resets, to recognize a model that comes too late
  bool isLoading = false;    // the newest model is being loaded, and the last one is still visible
  bool hasInit = false;      // a model was requested since the last Reset()
  bool m_bChildShow = true;  // see Show()

  std::function<void()> loadAnimationCallback;  // plays the clip that waits for a model
  Ref<RunningRoutine> animQueueCor;             // plays the clips of SetRoleAnimationQueue()

  // --- SetModelMoveDelta()
  bool mStartMove = false;                     // the model is moving
  Vector3 mMoveDir;                            // m a second
  double MoveTotalTime = 0, MovePastTime = 0;  // s
  std::function<void()> mMoveEndCb;
};

// An area over a model that reports how the player drags it. Windows then call RotateModel().
class RoleRotation : public Component {
 public:
  HandlerList<const PointerEvent&> DragCallback;

 private:
  bool OnBeginDrag(const PointerEvent&) override { return eventConsumed; }
  void OnDrag(const PointerEvent& event) override { DragCallback(event); }
};
