// A tool for designers: writes a curve as a cell of the game's data. The game itself doesn't use this class.
#pragma once

#include "platform/engine/curve.h"
#include "platform/engine/node.h"

class CustomCurve : public Component {
 public:
  AnimationCurve curve;
  // A key is time;value;tangent before;tangent after, and | separates the keys: "0;0;0;1.24|1;0.5;-2;0".
  std::string ToCell() const;
  static double ClampData(float value);  // rounds to two decimals

  // --- nothing here calls these
  void LogParam() const;
};
