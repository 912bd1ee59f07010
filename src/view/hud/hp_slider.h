// A bar above an entity that shows its hit points. It follows the entity's view, and ends with it.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class HpSlider : public Component {
 public:
  virtual void SetTarget(Node& target, bool /*isSelf*/) { Target = &target; }
  virtual void SetProcess(int cur, int max);  // "progress": the present and the maximum hit points
  virtual void Reset() { SetFillAmount(0); }
  void SetFillAmount(float share) { ImgSlider->SetFill(share); }  // 0 to 1

 protected:
  virtual Vector3 GetUpOffset() const { return {0, 2.7f, 0}; }  // from the target to the bar
  void LateUpdate() override;                                   // after the views have moved in this frame

  Child<Image> ImgBg{this, "ImgBg"}, ImgSlider{this, "ImgSlider"};
  Weak<Node> Target;
  int MaxHPValue = 0, CurHPValue = 0;
};

// Moves a widget to where the screen shows this position of the scene.
void PlaceOnScreen(Node& widget, Vector3 scenePosition);
