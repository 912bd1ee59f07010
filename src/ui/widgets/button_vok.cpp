/*
 * Turns the events of a finger into the look of a button and its callbacks. Awake() prepares the
 * animation and collects the images and texts, which SetEnable() later turns grey and white or
 * back. The pointer methods keep two flags, pressed and over the button; together they decide
 * about the animations and whether a release counts as a click. The click itself comes two frames
 * later, after further checks.
 */
#include "ui/widgets/button_vok.h"

#include "config/data_table_mgr.h"
#include "core/framework/resource_mgr.h"
#include "net/qv_network.h"
#include "platform/engine/input.h"

static const char* ClipNameOf(CButtonVok::ButtonType type) {
  switch (type) {
    case CButtonVok::ButtonCtrl_Down20: return "ButtonCtrl_Down20";
    case CButtonVok::ButtonCtrl_Down15: return "ButtonCtrl_Down15";
    case CButtonVok::ButtonCtrl_Down10: return "ButtonCtrl_Down10";
    case CButtonVok::ButtonCtrl_ScaleDown20: return "ButtonCtrl_ScaleDown20";
    case CButtonVok::ButtonCtrl_ScaleDown15: return "ButtonCtrl_ScaleDown15";
    case CButtonVok::ButtonCtrl_ScaleDown10: return "ButtonCtrl_ScaleDown10";
    default: return "ButtonCtrl_Scale";
  }
}

void CButtonVok::Awake() {
  AddClip();
  _animatedImage = GetNode().Get<Image>();
  constexpr bool inactiveToo = true;
  for (Image* const image : GetNode().GetAllBelow<Image>(inactiveToo)) mImages.push_back(image);
  for (Text* const text : GetNode().GetAllBelow<Text>(inactiveToo)) _TextArr.push_back(text);
  // Must come before the disabled look, which turns the texts white: otherwise white would be
  // recorded as their normal colour.
  UpdateTextsColor();
  if (!_bEnable) SetEnabledLook(false);  // SetEnable() came before the button had its images
}

void CButtonVok::AddClip() {
  // Leaves _ButtonAni unset, so that PlayDown(), PlayUp() and EnableReset() do nothing for this
  // type.
  if (mType == ButtonCtrl_Static) return;
  Animator* const own = GetNode().Get<Animator>();
  _ButtonAni = own ? own : &GetNode().Add<Animator>();
  _ButtonAni->unscaledTime = true;
  // If the shared controller can't be loaded, the animator is left without one, even if it brought
  // its own.
  _ButtonAni->SetController(nullptr);
  const auto shared = ResourceMgr::LoadRes<AnimationController>("Animation/OperationUI/button/ButtonPlayCtrl");
  if (!shared) return;
  const std::string type = ClipNameOf(mType), clips = "Animation/OperationUI/Button/" + type;
  // The clips go into a copy, so that the loaded controller keeps its own for buttons of other
  // types.
  const Ref<AnimationController> controller = shared->CreateCopy();
  controller->path = "ButtonPlayCtrlRunTime_" + type;
  // The keys are the same for each type, only the clips differ: ButtonCtrl_Down20 puts the clip
  // "ButtonCtrl_Down20_Down" under "ButtonCtrl_Scale_Down".
  controller->clips["ButtonCtrl_Scale_Down"] = ResourceMgr::LoadRes<AnimationClip>(clips + "_Down");
  controller->clips["ButtonCtrl_Scale_Up"] = ResourceMgr::LoadRes<AnimationClip>(clips + "_Up");
  controller->clips["ButtonCtrl_Disable"] =
      ResourceMgr::LoadRes<AnimationClip>("Animation/OperationUI/button/ButtonCtrl_Disable");
  _ButtonAni->SetController(controller);
}

void CButtonVok::CopyFrom(const Component& original) {
  const auto& button = dynamic_cast<const CButtonVok&>(original);
  mType = button.mType;
  pressedColor = button.pressedColor;
}

// --- the look

void CButtonVok::SetText(ECommonText text) {
  // If no text is found, the label stays as it is.
  if (std::string found = DataTableMgr::Instance().GetCommonTextById(text); !found.empty()) {
    SetLabel(GetNode(), std::move(found));
  }
}

void CButtonVok::EnableReset() {
  constexpr double atItsEnd = 1;  // the button is up at once, without a movement
  if (_ButtonAni && _bEnable) _ButtonAni->Play("ButtonCtrl_Up", atItsEnd);
}

void CButtonVok::SetEnable(bool enable) {
  // Acts only on a change. Before Awake() the lists are still empty, so then only the flag has an
  // effect.
  if (std::exchange(_bEnable, enable) != enable) SetEnabledLook(enable);
}

void CButtonVok::SetEnabledLook(bool enabled) {
  SetImageMaterial(enabled ? nullptr : GrayMaterial());
  SetTextsColor(enabled);
}

Ref<Material> CButtonVok::GrayMaterial() { return ResourceMgr::LoadRes<Material>("Materials/DefaultGrayMaterial"); }

void CButtonVok::SetImageMaterial(const Ref<Material>& material) {
  for (const auto& image : mImages) {
    if (image) image->material = material;
  }
}

void CButtonVok::UpdateTextsColor() {
  _TextsColorArr.clear();
  // A text that is gone still gets an entry, since SetTextsColor() pairs the two lists by index.
  // Call this only while the texts have their normal colours.
  for (const auto& text : _TextArr) _TextsColorArr.push_back(text ? text->color : Color());
}

void CButtonVok::SetTextsColor(bool normal) {
  constexpr Color white;
  for (std::size_t i = 0; i < _TextsColorArr.size(); ++i) {
    if (_TextArr[i]) _TextArr[i]->color = normal ? _TextsColorArr[i] : white;
  }
}

void CButtonVok::DoColorTransition(Color color) {
  constexpr double seconds = 0.1;
  if (_animatedImage) _animatedImage->CrossFadeColor(color, seconds);
}

void CButtonVok::PlayDown() {
  if (!_ButtonAni) return;
  // A disabled button reports the press instead of moving. OnPointerEnter() comes here too, so
  // onDisable is called again when the pressed finger returns to the button.
  if (_bEnable)
    _ButtonAni->Play("ButtonCtrl_Down");
  else if (const auto callback = onDisable)
    callback();
}

void CButtonVok::PlayUp() {
  if (_ButtonAni && _bEnable) _ButtonAni->Play("ButtonCtrl_Up");
}

// --- the finger. Callbacks are copied before the call, since they may replace themselves.

bool CButtonVok::OnPointerDown(const PointerEvent&) {
  _bPressDown = true;
  // Called for a disabled button too. It runs before PlayDown(), which therefore already follows a
  // SetEnable() made in the callback.
  if (const auto callback = onDown) callback();
  PlayDown();
  DoColorTransition(pressedColor);
  return eventConsumed;
}

void CButtonVok::OnPointerEnter(const PointerEvent&) {
  _bPressEnter = true;
  if (_bPressDown) PlayDown();
}

void CButtonVok::OnPointerExit(const PointerEvent&) {
  _bPressEnter = false;
  if (_bPressDown) PlayUp();
}

void CButtonVok::OnPointerUp(const PointerEvent& event) {
  // Pressing, leaving and releasing outside gives no click; coming back before the release does.
  const bool isOverButton = _bPressEnter && _bPressDown;
  if (isOverButton) PlayUp();
  if (isOverButton && _bEnable && !event.isDragging && onClick) {
    // Callback and position are copied, because the click runs after this event is over. A new
    // onClick set in the meantime doesn't affect it.
    Run(StartClick([this, click = onClick, position = event.position] {
      if (!Input::IsCovered(GetNode(), position)) click();  // something may have opened over the button
    }));
  }
  constexpr Color normalColor;  // white, which leaves the image as it is
  DoColorTransition(normalColor);
  // Cleared wherever the finger is released, so that a later OnPointerEnter() without a press
  // doesn't play the animation.
  _bPressDown = false;
}

// The routine ends if the button is hidden meanwhile. Then there is no click.
Routine CButtonVok::StartClick(std::function<void()> click) {
  // The callback is a parameter by value, so the routine owns it across these waits.
  co_await NextFrame();
  co_await NextFrame();
  // The connection is checked after the wait, and only if _bWaitNet is set. Without one, the click
  // is dropped, not put off.
  if (!_bWaitNet || NetWorkMgr::IsConnected()) click();
}
