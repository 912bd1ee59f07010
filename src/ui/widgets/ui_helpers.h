// Small things that windows put on their objects.
#pragma once

#include <set>

#include "platform/engine/camera.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "shell/app/layers.h"

void SetImageGray(Image& image, bool gray, Ref<Material> otherwise);
// Its lines side by side, around its middle, however many there are. 0: as many columns as art gives it, or ten, which
// have room on each screen.
void StandInRows(Node& list, int columns = 0);

// Draws an object over or under the widgets around it.
class UISortingOrder : public Component {
 public:
  int sortingOrder = 0;
  bool isUI = false;          // else an effect, which has renderers
  bool Interactable = false;  // a widget that one can touch
  void ResetSortingOrder();

 private:
  void Start() override { ResetSortingOrder(); }
  void CopyFrom(const Component& original) override;
};

// Where windows put the figures that they show: before a camera of their own, which is on as long as a window needs it.
class UIModelMgr : public Component {
 public:
  static UIModelMgr* Instance() { return _instance.Get(); }
  static constexpr int UIModelLayer = CLayerMgr::Player;
  void SetModelParent(Node* model);
  void HideAllModels();
  void SetCameraActive(bool active, const void* window);  // it stays on while another one needs it

  // --- nothing here calls these
  void DestroyAllModels();

 private:
  void Awake() override;
  static inline Weak<UIModelMgr> _instance;
  Child<Node> modelParent{this, "modelParent"};
  Child<Camera> camera{this, "camera"};
  std::set<const void*> showing;  // the windows with figures
};

// Catches the pointer all over the screen, but for the beginning of a press: that is told, also of one on what lies in
// front, and goes through.
class MaskFiltersUI : public Component {
 public:
  std::function<void(Vector2)> CallBack;
  bool CatchesPointer(Vector2 position) override;

 private:
  void OnEnable() override;
  void OnDisable() override;
  void OnPress(Vector2 position);
};

// Shows nothing, and catches every touch of what lies behind it. Enabled, it steps in front of its siblings.
class RaycastImage : public Graphic<GraphicState> {
  void OnEnable() override { this->GetNode().SetIndex(std::size_t(-1)); }
  bool CatchesPointer(Vector2) override { return true; }
};

// Tells when it has dealt with a touch, or with a change of the selection.
class CInputField_Control : public InputField {
 public:
  std::function<void()> OnSelectCallback, OnDeselectCallback, OnPointerClickCallback, OnPointerDownCallback;
  int LastCaretPosition = 0;  // for its owner

 private:
  void OnSelect() override { Tell(OnSelectCallback); }
  void OnDeselect() override { Tell(OnDeselectCallback); }
  bool OnPointerDown(const PointerEvent& event) override;
  bool OnPointerClick(const PointerEvent& event) override;
  static void Tell(const std::function<void()> callback) {  // a copy: it may set another one
    if (callback) callback();
  }
};

// How fast the game runs, and how far away the battle's server is.
class ShowFPS : public Component {
 public:
  bool b_showIt = false;

 private:
  void Start() override;
  void Update() override;
  static constexpr double f_UpdateInterval = 0.5;  // s
  double f_LastInterval = 0;                       // when it last measured, in real seconds
  int i_Frames = 0;                                // since then
  float f_Fps = 0;
};
