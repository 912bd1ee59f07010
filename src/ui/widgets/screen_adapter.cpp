/*
 * Finds out which kind of screen the device has and moves the edges of nodes to suit it. The type
 * is kept in a static member, and the margins come from a table that initConfig() has to fill
 * first, since a type without an entry gets margins of 0. Awake() of an adapter, or
 * SetScreenType() for the active scene, hands both to ProcessSpecialScreen(). One adapter then
 * pulls its node in, and the other pushes it out.
 */
#include "ui/widgets/screen_adapter.h"

#include "platform/device.h"

void TransformExtension::AnchorToCorners(Rectangle& transform) {
  // A root has nothing to stretch to and is left as it is.
  if (!transform.GetNode().Parent()) return;
  transform.GetNode().local.scale = {1, 1, 1};
  transform.GetNode().local.position = {};
  transform.anchorMin = {0, 0};
  transform.anchorMax = {1, 1};
  constexpr Vector2 noMargin;
  transform.SetOffsets(noMargin, noMargin);
}

SpecialScreenAdapter::SpecialScreenType SpecialScreenAdapter::GetScreenTypeOf(std::string_view deviceModel) {
  const auto isModel = [&](const char* model) { return deviceModel.find(model) != deviceModel.npos; };
  return isModel("iPhone10,3") || isModel("iPhone10,6") ? iPhone_X : Normal;
}

SpecialScreenAdapter::SpecialScreenType SpecialScreenAdapter::GetScreenTypeFromSystem() {
  return GetScreenTypeOf(DeviceInfo::Read().model);
}

SpecialScreenAdapter::SpecialScreenType SpecialScreenAdapter::GetScreenType() {
  if (_screenType == Unknow) _screenType = GetScreenTypeFromSystem();
  return _screenType;
}

SpecialScreenAdapter::SafeArea SpecialScreenAdapter::GetScreenSafeArea() {
  const auto found = config.find(_screenType);
  return found == config.end() ? SafeArea() : found->second;
}

void SpecialScreenAdapter::SetScreenType(SpecialScreenType type) {
  // The new type is stored before the loop, because GetScreenSafeArea() looks up the margins by
  // it. Setting the same type again does nothing.
  if (std::exchange(_screenType, type) == type) return;
  for (const auto& root : Node::Roots()) {
    if (!root->IsActive()) continue;
    for (auto* const adapter : root->GetAllBelow<SpecialScreenAdapter>()) {
      adapter->ProcessSpecialScreen(type, GetScreenSafeArea());
    }
  }
}

void SafeAreaRootAdapter::ProcessSpecialScreen(SpecialScreenType type, SafeArea area) {
  // The canvas around this node fits the layout to the screen's height while the phone has a notch.
  CanvasScaler* scaler = nullptr;
  // Starts at the node itself and takes the nearest scaler on the way up. Without one, only the
  // offsets below are set.
  for (const Node* node = &GetNode(); node && !scaler; node = node->Parent()) scaler = node->Get<CanvasScaler>();
  constexpr float byHeight = 1;
  const bool wasSetUp = std::exchange(isSetUp, type != Normal);
  if (scaler && isSetUp && !wasSetUp) _matchWidthOrHeight = std::exchange(scaler->matchWidthOrHeight, byHeight);
  if (scaler && !isSetUp && wasSetUp) scaler->matchWidthOrHeight = _matchWidthOrHeight;

  Rectangle& place = GetNode().Require<Rectangle>();
  const SafeArea margins = isSetUp ? area : SafeArea();
  // A negative offset moves the right edge inwards: margins of 61 and 61 make the node 122
  // narrower than the span of its anchors.
  place.SetOffsets({float(margins.left), 0}, {-float(margins.right), 0});
}

void ScreenBgScaler::ProcessSpecialScreen(SpecialScreenType type, SafeArea area) {
  Rectangle& place = GetNode().Require<Rectangle>();
  place.anchorMin = {0, 0};
  place.anchorMax = {1, 1};
  const bool wasSetUp = std::exchange(isSetUp, type != Normal);
  // The offsets are saved only on the change to a notch. Saving them at each call would stretch
  // the stretched node again.
  if (isSetUp && !wasSetUp) {
    offsetMin_old = place.OffsetMin();
    offsetMax_old = place.OffsetMax();
  }
  const Vector2 left{isSetUp ? float(area.left) : 0, 0}, right{isSetUp ? float(area.right) : 0, 0};
  // The signs are the reverse of those in SafeAreaRootAdapter: old offsets of 0 and margins of 61
  // put the edges at -61 and 61, outside the anchors.
  place.SetOffsets(offsetMin_old - left, offsetMax_old + right);
}
