// A finger that stays. Both count scaled time: while the game stands still, no press grows long.
#pragma once

#include "platform/handler.h"
#include "shell/events/player_input.h"
#include "ui/widgets/button_vok.h"

// Tells of a press and its end, and of a long one in every frame that it lasts.
class LongPressListener : public Component {
 public:
  HandlerList<InputUIEventType> OnLongPress;
  float LongPressTime = 0.01f;  // s
  void ResetAcceptor();         // without a word

  // --- nothing here calls these
  bool IsPress() const { return isPress; }

 private:
  void OnEnable() override { ResetAcceptor(); }
  void Update() override;
  bool OnPointerDown(const PointerEvent&) override;
  void OnPointerUp(const PointerEvent&) override;
  void CopyFrom(const Component& original) override;
  double m_Timer = 0;
  bool isPress = false;
};

// A button that also tells once when it has been held that long, and when it is let go after that. It clicks all the
// same: who wants only these leaves onClick alone.
class CLongPressBtn : public CButtonVok {
 public:
  std::function<void()> onLongPressing, onLongPressUp;
  float longPressTime = 0.1f;  // s
  void ResetPress();

 private:
  void EnableReset() override;
  void Update() override;
  bool OnPointerDown(const PointerEvent& event) override;
  void OnPointerUp(const PointerEvent& event) override;
  void CopyFrom(const Component& original) override;
  double pressDownTime = 0, timer = 0;
  bool isDispatch = false;  // it has told of this press
};
