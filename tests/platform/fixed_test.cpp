// Needs nothing but the numbers and the test library: tests/same_numbers.sh builds it with other compilers too.
#include "platform/fixed.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <random>

namespace {

constexpr FP Raw(int64_t raw) { return FP::FromRaw(raw); }
double ToDouble(FP a) { return double(a.raw) * 0x1p-32; }
constexpr FP lowest = Raw(INT64_MIN), highest = Raw(INT64_MAX);

TEST(Fixed, ConstantsAreCutTowardZero) {
  EXPECT_EQ((0.066_fp).raw, 283467841);
  EXPECT_EQ((16.666666_fp).raw, 71582785403);
  EXPECT_EQ((15.151515_fp).raw, 65075261409);
  EXPECT_EQ((0.1_fpf).raw, 429496736);
  EXPECT_EQ((1.23_fpf).raw, 5282809856);
  EXPECT_EQ((-1.65_fpf).raw, -7086695936);
  EXPECT_EQ((0.77_fpf).raw, 3307124736);
  EXPECT_EQ((3.3_fpf).raw, 14173391872);
}

TEST(Fixed, ArithmeticRoundsAndWrapsLikeThis) {
  const struct {
    const char* what;
    FP result;
    int64_t raw;
  } cases[] = {
      {"a quotient goes to the nearest", FP(1) / 10000, 429497},
      {"66 ms is not the frame's length", FP(66) / 1000, 283467842},
      {"20 of 100 is a little less than a fifth", FP(20) / 100, 858993459},
      {"halves of a quotient go away from zero", Raw(1) / 2, 1},
      {"and on the other side", Raw(-1) / 2, -1},
      {"by zero", FP(7) / 0, -(int64_t(1) << 32)},
      {"zero by zero", FP(0) / 0, -(int64_t(1) << 32)},
      {"the lowest number by -1 wraps", lowest / -1, INT64_MIN},
      {"a product goes down", Raw(1) * 0.5_fp, 0},
      {"below zero too", Raw(-1) * 0.5_fp, -1},
      {"ten frames are exact", FP(10) * 0.066_fp, 2834678410},
      {"sums wrap", highest + Raw(1), INT64_MIN},
      {"and differences", lowest - Raw(1), INT64_MAX},
      {"and the negative of the lowest", -lowest, INT64_MIN},
      {"a remainder has the dividend's sign", FP(-30) % 360, FP(-30).raw},
      {"", FP(390) % 360, FP(30).raw},
      {"a remainder by zero", FP(5) % 0, 0},
      {"a remainder whose division would end the process", lowest % Raw(-1), 0},
      {"large whole numbers lose their upper half", FP(int64_t(1) << 32), 0},
      {"a clamp between swapped bounds takes the lower one first", Clamp(5, 7, 3), FP(7).raw},
      {"", Clamp(8, 7, 3), FP(3).raw},
      {"hundredths are cut down", FloorToHundredths(12.3456_fp), (FP(1234) / 100).raw},
      {"away from zero when negative", FloorToHundredths(-0.001_fp), (FP(-1) / 100).raw},
      {"a root", Sqrt(2), 6074000999},
      {"of the smallest number", Sqrt(Raw(1)), 65536},
      {"of the largest", Sqrt(highest), 199032864766430},
      {"below zero", Sqrt(-1), 0},
  };
  for (const auto& [what, result, raw] : cases) EXPECT_EQ(result.raw, raw) << what;
}

TEST(Fixed, ConvertsToWholeNumbersAndFloats) {
  const struct {
    FP a;
    int floor, ceil, round;
  } cases[] = {{0.5_fp, 0, 1, 0},  {1.5_fp, 1, 2, 2},    {2.5_fp, 2, 3, 2}, {-0.5_fp, -1, 0, 0}, {-1.5_fp, -2, -1, -2},
               {2.75_fp, 2, 3, 3}, {-0.25_fp, -1, 0, 0}, {7, 7, 7, 7},      {-7, -7, -7, -7}};
  for (const auto& [a, floor, ceil, round] : cases) {
    EXPECT_EQ(a.Floor(), floor) << ToDouble(a);
    EXPECT_EQ(a.Ceil(), ceil) << ToDouble(a);
    EXPECT_EQ(a.Round(), round) << ToDouble(a);
  }
  EXPECT_EQ(FP::FromFloat(0.1f), 0.1_fpf);
  EXPECT_EQ(FP::FromFloat(-1e-9f).raw, -4);
  for (const float odd : {NAN, INFINITY, -INFINITY, 2147483648.0f, -1e30f}) EXPECT_EQ(FP::FromFloat(odd).raw, 0) << odd;
  EXPECT_EQ((0.1_fpf).ToFloat(), 0.1f);
  EXPECT_EQ(FP(-3).ToFloat(), -3.0f);
}

TEST(Fixed, SineAndArcTangentAreCloseAndExactAtMultiplesOf90) {
  const FP quarter[] = {0, 1, 0, -1};
  for (int i = -8; i <= 8; ++i) {
    EXPECT_EQ(Sin(90 * i), quarter[i & 3]);
    EXPECT_EQ(Cos(90 * i), quarter[(i + 1) & 3]);
  }
  EXPECT_EQ(Tan(180), 0);
  std::mt19937_64 random(1);
  double worst = 0;
  for (int i = 0; i < 100'000; ++i) {
    const FP degrees = Raw(int64_t(random()) >> (10 + random() % 24));
    const double radians = std::remainder(ToDouble(degrees), 360.0) * M_PI / 180;
    worst = std::max({worst, std::abs(ToDouble(Sin(degrees)) - std::sin(radians)),
                      std::abs(ToDouble(Cos(degrees)) - std::cos(radians))});
    const FP y = Raw(int64_t(random()) >> (1 + random() % 40)), x = Raw(int64_t(random()) >> (1 + random() % 40));
    worst = std::max(worst, std::abs(ToDouble(Atan2(y, x)) - std::atan2(double(y.raw), double(x.raw))));
  }
  EXPECT_LE(worst, 0x1p-30);
  EXPECT_EQ(Atan2(0, 0), 0);
  EXPECT_EQ(Atan2(0, -1), pi);
}

TEST(Fixed, AnObjectThatIsTurnedToItsOwnHeadingKeepsIt) {
  for (int i = 0; i < 8; ++i) {
    const int x = i % 4 == 0 ? 0 : i < 4 ? 1 : -1, z = i % 4 == 2 ? 0 : i < 2 || i > 6 ? 1 : -1;
    EXPECT_EQ(HeadingOf(x, z), 45 * i);
    EXPECT_EQ(HeadingOf(FP(x) * 0.001_fp, FP(z) * 0.001_fp), 45 * i);
  }
  EXPECT_EQ(HeadingOf(0, 0), 90);
  int changed = 0;
  for (int i = 0; i < 36000; ++i) {
    const FP heading = FP(i) / 100;
    const TSVector forward = Rotation::Euler(0, heading, 0) * TSVector::forward;
    changed += HeadingOf(forward.x, forward.z) != heading;
  }
  EXPECT_EQ(changed, 0);
}

double Distance(TSVector a, TSVector b) { return ToDouble((a - b).Length()); }

TEST(Fixed, RotationsTurnLeftHanded) {
  EXPECT_LT(Distance(Rotation::Euler(0, 90, 0) * TSVector::forward, TSVector::right), 1e-8);
  EXPECT_LT(Distance(Rotation::Euler(90, 0, 0) * TSVector::forward, -TSVector::up), 1e-8);
  EXPECT_LT(Distance(Rotation::Euler(0, 0, 90) * TSVector::right, TSVector::up), 1e-8);
  EXPECT_LT(Distance(Rotation::Around(TSVector::up, 90) * TSVector::forward, TSVector::right), 1e-8);
  EXPECT_EQ(Rotation{} * TSVector::one, TSVector::one);  // all zeros: no rotation
  EXPECT_EQ(Rotation{} * Rotation::Euler(1, 2, 3), Rotation::Euler(1, 2, 3));

  std::mt19937 random(1);
  for (int i = 0; i < 1000; ++i) {
    const FP pitch = int(random() % 179) - 89, yaw = int(random() % 360), roll = int(random() % 360);
    const Rotation turn = Rotation::Euler(pitch, yaw, roll);
    const TSVector back = turn.EulerAngles();
    const Rotation again = Rotation::Euler(back.x, back.y, back.z);
    for (const TSVector axis : {TSVector::right, TSVector::up, TSVector::forward}) {
      EXPECT_LT(Distance(turn * axis, again * axis), 1e-6)
          << ToDouble(pitch) << ' ' << ToDouble(yaw) << ' ' << ToDouble(roll);
    }
    const TSVector direction = turn * TSVector::forward;
    EXPECT_LT(Distance(Rotation::Facing(direction) * TSVector::forward, direction), 1e-6);
  }
  const Rotation east = Rotation::Euler(0, 90, 0);
  EXPECT_EQ(Rotation::Facing(TSVector::zero, east), east);
  const TSVector straightUp = Rotation::Facing(TSVector::up, east).EulerAngles();
  EXPECT_LT(Distance(straightUp, {270, 90, 0}), 1e-5);  // keeps where it looked
}

TEST(Fixed, VectorsOfAnySizeHaveALength) {
  EXPECT_EQ((TSVector{3, 4, 12}).Length(), 13);
  EXPECT_EQ((TSVector{100'000, 0, 0}).Length(), 100'000);  // the square would not fit
  EXPECT_EQ((TSVector{highest, highest, highest}).Length(), highest);
  const TSVector way{100'000, -7, 0.5_fp};
  EXPECT_TRUE(way.IsLongerThan(way.Length() - Raw(1)));
  EXPECT_FALSE(way.IsLongerThan(way.Length()));
  EXPECT_EQ((TSVector{0.001_fp, 0, 0}).Normalized(), TSVector::right);
  EXPECT_EQ((TSVector{Raw(4096), 0, 0}).Normalized(), TSVector::zero);
  EXPECT_EQ((TSVector2{0, -5}).Normalized(), (TSVector2{0, -1}));
  EXPECT_EQ(TSVector::right.AngleTo(TSVector::up), 90);
  EXPECT_EQ(TSVector::right.AngleTo(-TSVector::right), 180);
  EXPECT_EQ(TSVector::right.Cross(TSVector::up), TSVector::forward);
  EXPECT_EQ((TSVector{1, -1, 0}).ReflectedAt(TSVector::up), (TSVector{1, 1, 0}));
  EXPECT_EQ(TSVector::zero.Lerp(TSVector::one, 3), TSVector::one);
}

// A hash of the results of all operations. If it changes, all battles do: versions with different results can't play in
// one team, and can't go on with battles that the other one has stored.
TEST(Fixed, EveryDeviceComputesTheSameBits) {
  uint64_t hash = 14695981039346656037u;
  const auto add = [&](auto... numbers) { ((hash = (hash ^ uint64_t(numbers.raw)) * 1099511628211u), ...); };
  const auto addVector = [&](TSVector v) { add(v.x, v.y, v.z); };
  std::mt19937_64 random(20);
  const auto any = [&] {
    const int shift = int(random() % 63);
    return Raw(int64_t(random()) >> shift);
  };
  for (int i = 0; i < 100'000; ++i) {
    const FP a = any(), b = any(), c = any(), d = any();
    add(a + b, a - b, a * b, a / b, a % b, -a, Abs(a), Min(a, b), Max(a, b), Clamp(a, b, c), Sqrt(a));
    add(FP(a.Floor()), FP(a.Ceil()), FP(a.Round()), FP::FromFloat(a.ToFloat()), FloorToHundredths(a));
    add(Sin(a), Cos(a), Tan(a), Atan(a), Atan2(a, b), HeadingOf(a, b), TSVector2{a, b}.Length());
    const TSVector v{a, b, c}, w{b, c, d};
    addVector(v.Normalized());
    addVector(v.Cross(w));
    add(v.Length(), v.Dot(w), v.AngleTo(w), v.DistanceTo(w));
    const Rotation turn = Rotation::Euler(a, b, c), facing = Rotation::Facing(v, turn);
    addVector(turn * w);
    addVector((facing * Rotation::Around(w, d)).EulerAngles());
  }
  EXPECT_EQ(hash, 0x999a0bc3c1696b24u) << std::hex << hash;
}

}  // namespace
