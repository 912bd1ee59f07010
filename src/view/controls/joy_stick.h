// The stick on the screen: it jumps under the finger, and as far as that is drawn the hero runs.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "platform/fixed.h"

class QVJoyStick : public Component {
 public:
  void SetInitPos(Vector3 pos);  // where it rests, in the scene

 private:
  void Awake() override;
  void Start() override;
  bool OnPointerDown(const PointerEvent& event) override;
  bool OnBeginDrag(const PointerEvent&) override { return true; }
  void OnDrag(const PointerEvent& event) override;
  void OnPointerUp(const PointerEvent& event) override;
  Vector3 GetPos(Vector2 pos) const;  // in the scene, of a point on the screen
  void MoveBase(Vector3 pos) const;
  TSVector2 GetJoyDir(Vector2 deltaToInit) const;

  Child<Rectangle> myRect{this, ""};  // can be touched
  Child<Rectangle> offset{this, "offset"};
  Child<Image> ImgBg{this, "offset/ImgBg"};
  Child<Node> direction{this, "offset/direction"};  // an arrow
  Child<Image> ImgTouch{this, "offset/ImgTouch"};
  float radius = 0;      // that the finger can draw it
  Vector2 TouchDownPos;  // pixels
  Vector2 InitPos;
};
