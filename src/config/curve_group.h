// Curves over a time from 0 to 1, in fixed point, so that all devices compute the same motion.
#pragma once

#include <string>
#include <vector>

#include "platform/fixed.h"

// One curve, or several that belong together, such as x, y and z.
class CurveGroup {
 public:
  static constexpr FP maxSlope = 1000;  // beside a key with this slope, the curve is a step

  struct Curve {
    struct Point {  // a key
      FP time, value, slope;
    };
    std::string name;
    std::vector<Point> points;  // by time

    // Adds a key where its time belongs, and returns its index. addDirectly: adds it at the end, and returns 0.
    int AddPoint(FP time, FP value, FP slope, bool addDirectly);
    // The place between two keys: 1.25 is a quarter of the way from key 1 to key 2. Below 0: before the first key.
    FP LocatePoint(FP time) const;
    // The value at this time. Before the first key and after the last one, it is the value of that key. But before a
    // first key at 0 and after a last key at 1, the formula of the nearest two keys goes on.
    FP Sample(FP time) const;
  };

  explicit CurveGroup(std::string name) { AddCurve(std::move(name)); }
  explicit CurveGroup(const std::vector<std::string>& names) {
    for (const auto& name : names) AddCurve(name);
  }
  void AddCurve(std::string name) { curves.push_back({std::move(name), {}}); }
  std::vector<Curve>& Curves() { return curves; }

  FP SampleFP(FP time) const { return At(0, time); }  // of the first curve

  // --- nothing here calls these
  std::vector<FP> SampleCurves(FP time) const;
  TSVector2 SampleVector2(FP time) const { return {At(0, time), At(1, time)}; }
  TSVector SampleVector3(FP time) const { return {At(0, time), At(1, time), At(2, time)}; }
  Rotation SampleEulerAngle(FP time) const { return Rotation::Euler(At(0, time), At(1, time), At(2, time)); }

 private:
  FP At(std::size_t curve, FP time) const { return curve < curves.size() ? curves[curve].Sample(time) : FP(); }
  std::vector<Curve> curves;
};
