// For designers: writes a curve as a cell of the game's data has it. Nothing in the game makes one.
#pragma once

#include "platform/engine/curve.h"
#include "platform/engine/node.h"

class CustomCurve : public Component {
 public:
  AnimationCurve curve;
  std::string Param() const;             // time;value;tangent before it;tangent after it|...
  static double ClampData(float value);  // to two decimals

  // --- nothing here calls these
  void LogParam() const;
};
