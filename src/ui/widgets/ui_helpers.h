// Small functions and components for the nodes of windows.
#pragma once

#include <set>

#include "platform/engine/camera.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "shell/app/layers.h"

void SetImageGray(Image& image, bool gray, Ref<Material> normalMaterial);  // gray false: sets the normal material
// Puts the children of a list side by side, in rows that are centred as a whole. columns 0: as many as the template
// has, or 10 if it has none; 10 fit on each screen.
void UseGridLayout(Node& list, int columns = 0);

// Keeps its node as large as the screen: a layer of windows and labels, or a background.
class ScreenLayer : public Component {
  void Awake() override;
  void Fit();
};

// Draws its node over or under the widgets around it.
class UISortingOrder : public Component {
 public:
  int sortingOrder = 0;
  bool isUI = false;          // true: a widget; false: an effect, which has renderers
  bool Interactable = false;  // true: the player can press the widget
  void ResetSortingOrder();

 private:
  void Start() override { ResetSortingOrder(); }
  void CopyFrom(const Component& original) override;
};

// The place for the 3D figures that windows show, such as heroes. It has a camera of its own, which is on while a
// window needs it.
class UIModelMgr : public Component {
 public:
  static UIModelMgr* Instance() { return _instance.Get(); }
  static constexpr int UIModelLayer = CLayerMgr::Player;
  void SetModelParent(Node* model);
  void HideAllModels();
  void SetCameraActive(bool active, const void* window);  // stays on while another window needs it

  // --- nothing here calls these
  void DestroyAllModels();

 private:
  void Awake() override;
  static inline Weak<UIModelMgr> _instance;
  Child<Node> modelParent{this, "modelParent"};
  Child<Camera> camera{this, "camera"};
  std::set<const void*> windowsWithModels;  // the windows with figures
};

// Reports where a press begins, anywhere on the screen. The press also reaches the button behind the mask. The mask
// catches everything else that the pointer does, such as a move.
class MaskFiltersUI : public Component {
 public:
  std::function<void(Vector2)> CallBack;  // also for a press on something in front of the mask
  bool CatchesPointer(Vector2 position) override;

 private:
  void OnEnable() override;
  void OnDisable() override;
  void OnPress(Vector2 position);
};

// An invisible area that catches each touch, so that nothing behind it can be pressed. When it is shown, it moves in
// front of its siblings.
class RaycastImage : public Graphic<GraphicState> {
  void OnEnable() override { this->GetNode().SetSiblingIndex(std::size_t(-1)); }
  bool CatchesPointer(Vector2) override { return true; }
};

// A field for text that calls back after a touch, and when it is selected or left.
class CInputField_Control : public InputField {
 public:
  std::function<void()> OnSelectCallback, OnDeselectCallback, OnPointerClickCallback, OnPointerDownCallback;
  int LastCaretPosition = 0;  // nothing uses this

 private:
  void OnSelect() override { Invoke(OnSelectCallback); }
  void OnDeselect() override { Invoke(OnDeselectCallback); }
  bool OnPointerDown(const PointerEvent& event) override;
  bool OnPointerClick(const PointerEvent& event) override;
  static void Invoke(const std::function<void()> callback) {  // a copy, since the callback may replace itself
    if (callback) callback();
  }
};

// Shows the frame rates, and the time that a message to the battle's server takes.
class ShowFPS : public Component {
 public:
  bool b_showIt = false;

 private:
  void Start() override;
  void Update() override;
  static constexpr double f_UpdateInterval = 0.5;  // s
  double f_LastInterval = 0;                       // s, by Time::RealNow(): the last measurement
  int i_Frames = 0;                                // since then
  float f_Fps = 0;
};
