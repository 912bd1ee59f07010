/*
 * Holds separate helpers for the game's windows: grey images, grid lists, a layer as large as the
 * screen, drawing order, models shown in windows, a listener for presses, an input field with
 * callbacks and a display of the frame rate. They don't build on each other. The components work
 * when the engine calls them, for example in Awake() or Update(), or when other code calls their
 * public methods.
 */
#include "ui/widgets/ui_helpers.h"

#include "battle/sync/frame_sync_mgr.h"
#include "core/framework/game_common_funs.h"
#include "core/framework/game_updater.h"
#include "net/game_udp_client.h"
#include "platform/engine/engine.h"
#include "platform/engine/input.h"
#include "platform/engine/overlay.h"
#include "platform/engine/renderer.h"
#include "platform/text.h"
#include "ui/widgets/button_vok.h"

void SetImageGray(Image& image, bool gray, Ref<Material> normalMaterial) {
  // The normal material is ignored while the image is grey, so the caller has to keep it and pass
  // it again to bring the normal look back.
  image.material = gray ? CButtonVok::GrayMaterial() : std::move(normalMaterial);
}

void UseGridLayout(Node& list, int columns) {
  LayoutGroup& group = list.Require<LayoutGroup>();
  group.axis = LayoutAxis::Grid;
  constexpr int defaultColumns = 10;
  // A count of 0 or less keeps the columns that the group already has. The default applies only if
  // the group has 0 as well.
  if (columns > 0) group.columns = columns;
  if (group.columns == 0) group.columns = defaultColumns;
  list.Add<ContentSizeFitter>();
}

// --- ScreenLayer

void ScreenLayer::Awake() {
  Fit();
  CGameMgr::Instance().onResize.Add({this, &ScreenLayer::Fit});
}
void ScreenLayer::Fit() {
  constexpr float height = CGameMgr::DesignHeight;  // in units of the layout: the same on all screens
  // The ratio is height by width, so the width comes from a division: a height of 1000 and a ratio
  // of 0.5 would give 2000.
  GetNode().Require<Rectangle>().SetSize({height / CGameMgr::Instance().ScreenRatio, height});
}

// --- UISortingOrder

template <class C>
static void Remove(const Node& node) {
  if (C* const found = node.Get<C>()) found->Destroy();
}

void UISortingOrder::ResetSortingOrder() {
  Node& node = GetNode();
  // Outside the UI, the order goes to the renderers themselves, and a canvas left from an earlier
  // call with isUI is removed.
  if (!isUI) {
    Remove<Canvas>(node);
    for (Renderer* const renderer : node.GetAllBelow<Renderer>()) renderer->sortingOrder = sortingOrder;
    return;
  }
  Canvas* const own = node.Get<Canvas>();
  // An existing canvas is used again, so this method can be called after each change of the
  // fields.
  Canvas& canvas = own ? *own : node.Add<Canvas>();
  canvas.overrideSorting = true;
  canvas.sortingOrder = sortingOrder;
  canvas.sortingLayerName = CLayerMgr::names.at(std::size_t(node.layer));
  if (!Interactable)
    Remove<GraphicRaycaster>(node);
  else if (!node.Get<GraphicRaycaster>())
    node.Add<GraphicRaycaster>();
}

void UISortingOrder::CopyFrom(const Component& original) {
  const auto& other = dynamic_cast<const UISortingOrder&>(original);
  sortingOrder = other.sortingOrder;
  isUI = other.isUI;
  Interactable = other.Interactable;
}

// --- UIModelMgr

void UIModelMgr::Awake() {
  if (!_instance) _instance = this;
  GetNode().KeepAcrossScenes();
}

void UIModelMgr::SetModelParent(Node* model) {
  if (!model) return;
  GameCommonFuns::SetParentNormal(*model, *modelParent);
  GameUtility::ChangeChildLayer(*model, UIModelLayer);
}

void UIModelMgr::HideAllModels() {
  const auto models = modelParent->Children();  // a copy, in case hiding a model changes the list
  for (const auto& model : models) model->SetActive(false);
}

void UIModelMgr::DestroyAllModels() { GameCommonFuns::DestroyChildren(modelParent.Get()); }

// The window's address is only a key and is never read through. The camera stays on until each
// window that asked for it has been taken out again, so closing one of two windows doesn't blank
// the other.
void UIModelMgr::SetCameraActive(bool active, const void* window) {
  if (active)
    windowsWithModels.insert(window);
  else
    windowsWithModels.erase(window);
  camera->SetEnabled(!windowsWithModels.empty());
}

// --- MaskFiltersUI

bool MaskFiltersUI::CatchesPointer(Vector2) { return !Input::isPressOrRelease; }
void MaskFiltersUI::OnEnable() { Input::onPress.Add({this, &MaskFiltersUI::OnPress}); }
// The same pair of object and method as in OnEnable() finds the handler again, so a disabled node
// hears no presses.
void MaskFiltersUI::OnDisable() { Input::onPress.Remove({this, &MaskFiltersUI::OnPress}); }
void MaskFiltersUI::OnPress(Vector2 position) {
  if (const auto callback = CallBack) callback(position);
}

// --- CInputField_Control

bool CInputField_Control::OnPointerDown(const PointerEvent& event) {
  // The field handles the event before the callback runs, and the field's answer alone decides
  // whether the event is consumed. OnPointerClick() keeps the same order.
  const bool isConsumed = InputField::OnPointerDown(event);
  Invoke(OnPointerDownCallback);
  return isConsumed;
}

bool CInputField_Control::OnPointerClick(const PointerEvent& event) {
  const bool isConsumed = InputField::OnPointerClick(event);
  Invoke(OnPointerClickCallback);
  return isConsumed;
}

// --- ShowFPS

void ShowFPS::Start() {
  f_LastInterval = Time::RealNow();
  i_Frames = 0;
}

void ShowFPS::Update() {
  ++i_Frames;
  const double now = Time::RealNow();
  if (now > f_LastInterval + f_UpdateInterval) {
    // Divides by the time that really passed, which is a little longer than the interval: 31
    // frames in 0.5 s give 62.
    f_Fps = float(i_Frames / (now - f_LastInterval));
    i_Frames = 0;
    f_LastInterval = now;
  }
  // Stands after the counting, so the rate is up to date as soon as the display is switched on.
  if (!b_showIt) return;
  const std::string rates =
      // 逻辑: logic
      Format("FPS:{0:f1},Max:{1} / 逻辑FPS:{2:f1}", f_Fps, Engine::targetFrameRate, FrameSyncMgr::LogicFPSReal.load());
  constexpr Color red{1, 0, 0}, green{0, 1, 0};
  Overlay::labels.push_back({.text = rates, .position = {0, 10}, .fontSize = 24, .color = red});
  const std::string ping = Format("Ping:{0:f1}", GameUdpClient::GetPing());
  Overlay::labels.push_back({.text = ping, .position = {0, 40}, .fontSize = 22, .color = green});
}
