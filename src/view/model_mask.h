// On every figure: where on it things are mounted, and the body that moves. What stands in "rotate" turns with it.
#pragma once

#include "platform/engine/animator.h"
#include "platform/engine/children.h"

class ModelMask : public Component {
 public:
  Child<ClipPlayer> AnimatorBodyObj{this, "rotate/body"};
  Child<Node> RightWeapon{this, "rotate/body/RightWeapon"}, LeftWeapon{this, "rotate/body/LeftWeapon"},
      CenterWeapon{this, "rotate/body/CenterWeapon"}, CenterWeapon1{this, "rotate/body/CenterWeapon1"},
      BehindWeapon{this, "rotate/body/BehindWeapon"};
};

void ListModels();  // the templates of figures and weapons
