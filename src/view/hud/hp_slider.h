// The bar over whoever has hit points. It stays over him until he or it goes.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class HpSlider : public Component {
 public:
  virtual void SetTarget(Node& target, bool /*isSelf*/) { Target = &target; }
  virtual void SetProcess(int cur, int max);
  virtual void Reset() { SetFillAmount(0); }
  void SetFillAmount(float share) { ImgSlider->SetFill(share); }

 protected:
  virtual Vector3 GetUpOffset() const { return {0, 2.7f, 0}; }
  void LateUpdate() override;  // when everybody has moved

  Child<Image> ImgBg{this, "ImgBg"}, ImgSlider{this, "ImgSlider"};
  Weak<Node> Target;
  int MaxHPValue = 0, CurHPValue = 0;
};

// For what follows things of the scene on the screen: over that place, inside what it stands in.
void PlaceOnScreen(Node& widget, Vector3 place);
