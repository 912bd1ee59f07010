// Two listeners for a finger that stays. They count scaled time, so no press becomes long while the game is paused.
#pragma once

#include "platform/handler.h"
#include "shell/events/player_input.h"
#include "ui/widgets/button_vok.h"

// Reports a press and its end. After LongPressTime, it also reports the long press in each rendered frame.
class LongPressListener : public Component {
 public:
  HandlerList<InputUIEventType> OnLongPress;
  float LongPressTime = 0.01f;  // s
  void ResetAcceptor();         // forgets the press, without PressUp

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

// A button that also reports a long press: once when longPressTime is over, and once when the finger is lifted after
// that. The end of a long press is a click, too, so a window that wants only long presses sets no onClick.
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
  double pressDownTime = 0;  // s, by Time::Now
  double timer = 0;          // s that the press has lasted
  bool isDispatch = false;   // onLongPressing was called for this press
};
