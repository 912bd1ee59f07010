// A number that rises from an entity when its hit points, energy, experience or gold change. It disappears after 2/3 s.
#pragma once

#include <string>

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "ui/texts/text_mesh.h"

enum class EAttackType;

inline constexpr Color red{1, 0, 0}, blue{0, 0, 1}, yellow{1, 0.92156863f, 0.015686275f}, white{1, 1, 1};

class HpChangeText : public Component {
 public:
  // Shows a text such as "HP-5", whose beginning is sPreText. atkType: a critical hit is named, too.
  void SetTarget(Node& target, int changeNum, Color color, const std::string& sPreText, EAttackType atkType);
  void Dispose();  // returns the text to its pool

  Vector3 UpOffset{0, 3, 0};  // above the target
  Vector2 EndOffset{0, 50};   // how far the text rises on the screen
  float Speed = 1.5f;         // the share of EndOffset in a second

 private:
  void Update() override;
  Child<Text> NumAdd{this, "NumAdd"};
  Child<GradientText3Colors> GradientText3{this, "NumAdd"};
  Weak<Node> Target;
  Vector3 EndPos;  // where the text disappears
};
