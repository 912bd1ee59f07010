// Curves over a time from 0 to 1, sampled in fixed point: the same motion on every device.
#pragma once

#include <string>
#include <vector>

#include "platform/fixed.h"

class CurveGroup {
 public:
  static constexpr FP maxSlope = 1000;  // from here on a key makes a step

  struct Curve {
    struct Point {
      FP time, value, slope;
    };
    std::string name;
    std::vector<Point> points;  // by time

    int AddPoint(FP time, FP value, FP slope, bool addDirectly);  // directly: at the end, whatever its time
    FP LocatePoint(FP time) const;  // the key before it, and the share of the way to the next
    FP Sample(FP time) const;
  };

  explicit CurveGroup(std::string name) { AddCurve(std::move(name)); }
  explicit CurveGroup(const std::vector<std::string>& names) {
    for (const auto& name : names) AddCurve(name);
  }
  void AddCurve(std::string name) { curves.push_back({std::move(name), {}}); }
  std::vector<Curve>& Curves() { return curves; }

  FP SampleFP(FP time) const { return At(0, time); }

  // --- nothing here calls these
  std::vector<FP> SampleCurves(FP time) const;
  TSVector2 SampleVector2(FP time) const { return {At(0, time), At(1, time)}; }
  TSVector SampleVector3(FP time) const { return {At(0, time), At(1, time), At(2, time)}; }
  Rotation SampleEulerAngle(FP time) const { return Rotation::Euler(At(0, time), At(1, time), At(2, time)); }

 private:
  FP At(std::size_t curve, FP time) const { return curve < curves.size() ? curves[curve].Sample(time) : FP(); }
  std::vector<Curve> curves;
};
