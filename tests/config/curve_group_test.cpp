#include "config/curve_group.h"

#include <gtest/gtest.h>

namespace {

// A curve from its keys. Each has a time, a value, and the slope of the curve at this time.
CurveGroup::Curve MakeCurve(std::initializer_list<CurveGroup::Curve::Point> points) { return {"curve", points}; }

TEST(CurveGroup, BlendsTheTangentsOfTwoKeys) {
  const auto hop = MakeCurve({{0, 0, 0}, {0.5_fp, 1, 0}, {1, 0, 0}});
  // Times below 0 and above 1 continue the formula of the first and the last segment.
  const std::pair<FP, FP> samples[] = {{0, 0}, {0.25_fp, 0.5_fp}, {0.5_fp, 1}, {1, 0}, {-0.5_fp, 5}, {1.5_fp, 5}};
  for (const auto& [time, value] : samples) EXPECT_EQ(hop.Sample(time), value) << time.ToFloat();

  const auto straight = MakeCurve({{0, 1, 2}, {1, 3, 2}});
  EXPECT_NEAR(straight.Sample(0.3_fp).ToFloat(), 1.6f, 1e-6f);
  // Halfway, the tangents of the keys are at 0.825 and 1, and the two lines between them at 0.575 and 0.75. The outer
  // ones count for an eighth each, and the inner ones for three eighths.
  const auto slowsDown = MakeCurve({{0, 0, 3.3_fp}, {0.5_fp, 1, 0}});
  EXPECT_NEAR(slowsDown.Sample(0.25_fp).ToFloat(), 0.725f, 1e-6f);
}

TEST(CurveGroup, LocatesATimeBetweenItsKeys) {
  const auto curve = MakeCurve({{0, 0, 0}, {0.5_fp, 1, 0}, {1, 0, 0}});
  EXPECT_EQ(curve.LocatePoint(0.25_fp), 0.5_fp) << "halfway from key 0 to key 1";
  EXPECT_EQ(curve.LocatePoint(0.75_fp), 1.5_fp);
  EXPECT_EQ(curve.LocatePoint(1), 1) << "the end belongs to the segment from key 1 to key 2";
}

// From time 0 to 1, a curve holds its value before the first key, and after the last one.
TEST(CurveGroup, HoldsItsValueOutsideOfItsKeysAndOnSteps) {
  EXPECT_EQ(MakeCurve({}).Sample(0.5_fp), 0);
  for (const FP time : {FP(0), 0.3_fp, FP(1)}) EXPECT_EQ(MakeCurve({{0.3_fp, 7, 1}}).Sample(time), 7);
  const auto late = MakeCurve({{0.2_fp, 3, 1}, {0.6_fp, 4, 1}});
  EXPECT_EQ(late.Sample(0.1_fp), 3);
  EXPECT_EQ(late.Sample(0.9_fp), 4);
  // Beside a key with the highest slope, also a negative one, the value stays until the next key.
  const auto step = MakeCurve({{0, 1, 0}, {0.5_fp, 2, -CurveGroup::maxSlope}, {1, 3, 0}});
  EXPECT_EQ(step.Sample(0.4_fp), 1);
  EXPECT_EQ(step.Sample(0.9_fp), 2);
}

TEST(CurveGroup, InsertsAKeyByItsTime) {
  for (const auto& [time, index] : {std::pair(0.1_fp, 0), {0.4_fp, 1}, {0.9_fp, 2}}) {
    auto curve = MakeCurve({{0.2_fp, 0, 0}, {0.6_fp, 0, 0}});
    EXPECT_EQ(curve.AddPoint(time, 5, 0, /*addDirectly=*/false), index);
    EXPECT_EQ(curve.points[std::size_t(index)].value, 5);
  }
  auto curve = MakeCurve({{0.2_fp, 0, 0}, {0.6_fp, 0, 0}});
  // For callers that add the keys in their order. It always returns 0.
  EXPECT_EQ(curve.AddPoint(0, 5, 0, /*addDirectly=*/true), 0);
  EXPECT_EQ(curve.points.back().value, 5);
}

TEST(CurveGroup, SamplesOneValueForEachCurve) {
  CurveGroup group({"x", "y", "z"});
  for (int i = 0; i < 3; ++i) group.Curves()[std::size_t(i)].AddPoint(0, i * 90, 0, /*addDirectly=*/true);
  EXPECT_EQ(group.SampleVector3(0.5_fp), (TSVector{0, 90, 180}));
  EXPECT_EQ(group.SampleEulerAngle(0.5_fp), Rotation::Euler(0, 90, 180));
}

}  // namespace
