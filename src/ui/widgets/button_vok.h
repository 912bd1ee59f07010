// The button of the game's windows. It dips under the finger and clicks two frames after it was let go over it; a
// disabled one is grey.
#pragma once

#include "platform/engine/animator.h"
#include "platform/engine/widgets.h"

enum class ECommonText : int32_t;

class CButtonVok : public Component {
 public:
  // Names its animations.
  enum ButtonType {
    ButtonCtrl_Scale,
    ButtonCtrl_Down20 = 11,
    ButtonCtrl_Down15,
    ButtonCtrl_Down10,
    ButtonCtrl_ScaleDown20 = 51,
    ButtonCtrl_ScaleDown15,
    ButtonCtrl_ScaleDown10,
    ButtonCtrl_Static = 100  // has none, and never tells that it is disabled
  };

  std::function<void()> onClick, onDown, onDisable;  // the last one when it is pressed although it is disabled
  ButtonType mType = ButtonCtrl_Scale;               // for templates, like the next one
  Color pressedColor{220 / 255.f, 220 / 255.f, 220 / 255.f};

  void SetText(ECommonText text);  // what a player reads on it, where the data have it
  virtual void SetEnable(bool enable);
  void SetGray(bool normal);  // the look alone: a grey one may go on clicking
  void SetImageMaterial(const Ref<Material>& material);
  void SetTextsColor(bool normal);
  void UpdateTextsColor();  // those of now are the normal ones
  void DoColorTransition(Color color);
  void PlayDown();
  void PlayUp();
  static Ref<Material> GrayMaterial();

  // --- nothing here calls these
  void SetDepondNet(bool waitNet) { _bWaitNet = waitNet; }  // clicks are lost while the lobby is not connected

 protected:
  void Awake() override;
  void OnEnable() override { EnableReset(); }
  virtual void EnableReset();
  bool OnPointerDown(const PointerEvent&) override;
  void OnPointerUp(const PointerEvent& event) override;
  void OnPointerEnter(const PointerEvent&) override;
  void OnPointerExit(const PointerEvent&) override;
  bool OnPointerClick(const PointerEvent&) override { return true; }  // what it stands in is not clicked
  void CopyFrom(const Component& original) override;

  bool _bPressDown = false, _bPressEnter = false, _bEnable = true;

 private:
  void AddClip();
  Routine StartClick(std::function<void()> click);

  bool _bWaitNet = false;
  Weak<Animator> _ButtonAni;
  Weak<Image> _animatedImage;
  std::vector<Weak<Image>> mImages;
  std::vector<Weak<Text>> _TextArr;
  std::vector<Color> _TextsColorArr;
};
