// The button of the game's windows. It dips under the finger, and clicks two rendered frames after the finger was
// lifted from it. A disabled button is grey.
#pragma once

#include "platform/engine/animator.h"
#include "platform/engine/widgets.h"

enum class ECommonText : int32_t;

class CButtonVok : public Component {
 public:
  // The animation of a press. The values are named like its clips.
  enum ButtonType {
    ButtonCtrl_Scale,
    ButtonCtrl_Down20 = 11,
    ButtonCtrl_Down15,
    ButtonCtrl_Down10,
    ButtonCtrl_ScaleDown20 = 51,
    ButtonCtrl_ScaleDown15,
    ButtonCtrl_ScaleDown10,
    ButtonCtrl_Static = 100  // none; such a button doesn't call onDisable either
  };

  std::function<void()> onClick, onDown;
  std::function<void()> onDisable;      // a press on the disabled button
  ButtonType mType = ButtonCtrl_Scale;  // templates set this and pressedColor
  Color pressedColor{220 / 255.f, 220 / 255.f, 220 / 255.f};

  void SetText(ECommonText text);  // keeps the old text if the data don't have this one
  virtual void SetEnable(bool enable);
  void SetEnabledLook(bool enabled);  // false: grey, but a button that is enabled still clicks
  void SetImageMaterial(const Ref<Material>& material);
  void SetTextsColor(bool normal);  // false: white
  void UpdateTextsColor();          // keeps the present colours as the normal ones
  void DoColorTransition(Color color);
  void PlayDown();  // calls onDisable instead if the button is disabled
  void PlayUp();
  static Ref<Material> GrayMaterial();

  // --- nothing here calls these
  void SetGray(bool normal) { SetEnabledLook(normal); }     // true: not grey
  void SetDepondNet(bool waitNet) { _bWaitNet = waitNet; }  // clicks are lost while the lobby is not connected

 protected:
  void Awake() override;
  void OnEnable() override { EnableReset(); }
  virtual void EnableReset();
  bool OnPointerDown(const PointerEvent&) override;
  void OnPointerUp(const PointerEvent& event) override;
  void OnPointerEnter(const PointerEvent&) override;
  void OnPointerExit(const PointerEvent&) override;
  bool OnPointerClick(const PointerEvent&) override { return eventConsumed; }
  void CopyFrom(const Component& original) override;

  bool _bPressDown = false;   // the finger was put on the button, and hasn't been lifted yet
  bool _bPressEnter = false;  // the finger is over the button now
  bool _bEnable = true;

 private:
  void AddClip();                                   // loads the animation for mType
  Routine StartClick(std::function<void()> click);  // calls it after two rendered frames

  bool _bWaitNet = false;
  Weak<Animator> _ButtonAni;
  Weak<Image> _animatedImage;
  std::vector<Weak<Image>> mImages;  // on and below the button, like the texts
  std::vector<Weak<Text>> _TextArr;
  std::vector<Color> _TextsColorArr;  // the normal colour of each text
};
