// The stick on the screen. It moves to the place that the finger touches, and the hero runs where the finger is
// dragged.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "platform/fixed.h"

class QVJoyStick : public Component {
 public:
  void SetInitPos(Vector3 pos);  // the place without a finger, in world coordinates

 private:
  void Awake() override;
  void Start() override;
  void FitArea();
  bool OnPointerDown(const PointerEvent& event) override;
  bool OnBeginDrag(const PointerEvent&) override { return eventConsumed; }
  void OnDrag(const PointerEvent& event) override;
  void OnPointerUp(const PointerEvent& event) override;
  Vector3 GetPos(Vector2 pos) const;        // from pixels on the screen to world coordinates
  void MoveBase(Vector3 pos) const;         // moves the whole stick there, in world coordinates
  TSVector2 GetJoyDir(Vector2 knob) const;  // its length: 0 to 1. knob: from the stick's middle, in units

  Child<Rectangle> myRect{this};                    // the area in which a touch moves the stick
  Child<Rectangle> offset{this, "offset"};          // the stick
  Child<Image> ImgBg{this, "offset/ImgBg"};         // its round background
  Child<Node> direction{this, "offset/direction"};  // an arrow
  Child<Image> ImgTouch{this, "offset/ImgTouch"};   // the knob under the finger
  float radius = 0;                                 // how far the finger can drag the knob, in units
  Vector2 TouchDownPos;                             // pixels
  Vector2 InitPos;                                  // the stick's place without a finger
};
