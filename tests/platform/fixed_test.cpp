// This file needs only the numbers and the test library, since tests/same_numbers.sh builds it with other compilers.
//
// Some results look odd, such as -1 for a division by zero. Battles are computed with them, so all devices of a team
// need exactly the same.
#include "platform/fixed.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <random>

namespace {

constexpr FP Raw(int64_t raw) { return FP::FromRaw(raw); }
// Exact as long as the raw number is within 2^53. Beyond that the double rounds, so don't use this
// to check single steps of large numbers.
double ToDouble(FP a) { return double(a.raw) * 0x1p-32; }
constexpr FP lowest = Raw(INT64_MIN), highest = Raw(INT64_MAX);

// --- numbers

// An FP counts in steps of 2^-32.
TEST(Fixed, AConstantIsTheNextStepBelowItsDecimalNumber) {
  EXPECT_EQ((0.066_fp).raw, 283467841);        // 283467841.5: the length of a logic frame, in s
  EXPECT_EQ((16.666666_fp).raw, 71582785403);  // 71582785403.2
  EXPECT_EQ((15.151515_fp).raw, 65075261409);  // 65075261409.5
  EXPECT_EQ((0.1_fp).raw, 429496729);          // 429496729.6
}

// Some rules of the game mean floats, which have fewer digits.
TEST(Fixed, AConstantWithFpfIsFirstRoundedToAFloat) {
  // 0.1f is 13421773 / 2^27, so the raw number is 13421773 * 32 = 429496736 without a rest. 0.1_fp
  // is 7 steps smaller.
  EXPECT_EQ((0.1_fpf).raw, 429496736);  // 0.1f is a little more than 0.1
  EXPECT_EQ((1.23_fpf).raw, 5282809856);
  EXPECT_EQ((-1.65_fpf).raw, -7086695936);
  EXPECT_EQ((0.77_fpf).raw, 3307124736);
  EXPECT_EQ((3.3_fpf).raw, 14173391872);
}

TEST(Fixed, ArithmeticRoundsAndWrapsLikeThis) {
  // The first two cases show why a constant and a quotient of the same value may differ: 66 / 1000
  // is 283467841.536 steps, which a division rounds up to ...842 and a constant cuts to ...841.
  // Don't replace one by the other in code that computes battles.
  const struct {
    const char* rule;
    FP result;
    // Counts steps, not whole numbers: "-1" for a division by zero is FP(-1).raw, which is -2^32,
    // and not the raw number -1.
    int64_t expectedRaw;
  } cases[] = {
      {"a quotient is rounded to the nearest number", FP(1) / 10000, 429497},
      {"66 / 1000 is a little more than 0.066_fp, the length of a logic frame", FP(66) / 1000, 283467842},
      {"20 / 100 is a little less than a fifth", FP(20) / 100, 858993459},
      {"a quotient's half is rounded away from zero", Raw(1) / 2, 1},
      {"a negative quotient's half, too", Raw(-1) / 2, -1},
      {"a number divided by zero is -1", FP(7) / 0, FP(-1).raw},
      {"zero divided by zero is -1", FP(0) / 0, FP(-1).raw},
      {"the lowest number divided by -1 wraps around", lowest / -1, INT64_MIN},
      {"a product is rounded down", Raw(1) * 0.5_fp, 0},
      {"a negative product is rounded down", Raw(-1) * 0.5_fp, -1},
      {"a product with a whole number is exact", FP(10) * 0.066_fp, 2834678410},
      {"a sum wraps around", highest + Raw(1), INT64_MIN},
      {"a difference wraps around", lowest - Raw(1), INT64_MAX},
      {"the lowest number has no positive counterpart", -lowest, INT64_MIN},
      {"a remainder has the dividend's sign: -30", FP(-30) % 360, FP(-30).raw},
      {"a remainder has the dividend's sign: 390", FP(390) % 360, FP(30).raw},
      {"a remainder by zero is 0", FP(5) % 0, 0},
      {"a remainder that the processor can't compute is 0", lowest % Raw(-1), 0},
      {"the whole number 2^31 wraps around", FP(int64_t(1) << 31), INT64_MIN},
      {"a whole number from 2^32 on loses its upper half", FP(int64_t(1) << 32), 0},
      {"swapped bounds: a number below the first one becomes the first one", Clamp(5, 7, 3), FP(7).raw},
      {"swapped bounds: another number becomes the second one", Clamp(8, 7, 3), FP(3).raw},
      {"hundredths are rounded down", FloorToHundredths(12.3456_fp), (FP(1234) / 100).raw},
      {"negative hundredths are rounded down", FloorToHundredths(-0.001_fp), (FP(-1) / 100).raw},
      {"the root of 2", Sqrt(2), 6074000999},
      {"the root of the smallest number", Sqrt(Raw(1)), 65536},
      {"the root of the largest number", Sqrt(highest), 199032864766430},
      {"the root of a negative number is 0", Sqrt(-1), 0},
  };
  for (const auto& [rule, result, expectedRaw] : cases) EXPECT_EQ(result.raw, expectedRaw) << rule;
}

TEST(Fixed, RoundsAHalfToTheEvenWholeNumber) {
  // Floor goes down and not toward zero, so -0.25 gives -1. Round looks at the neighbours only for
  // an exact half: 1.5 and 2.5 both become 2, but 2.75 becomes 3.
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
}

TEST(Fixed, ConvertsFromAndToFloats) {
  EXPECT_EQ(FP::FromFloat(0.1f), 0.1_fpf);
  // A product would be rounded down instead, which would give -5 here.
  EXPECT_EQ(FP::FromFloat(-1e-9f).raw, -4);  // -4.29, cut toward zero
  // Processors disagree about floats that don't fit. So they are 0 everywhere.
  for (const float outOfRange : {NAN, INFINITY, -INFINITY, 2147483648.0f, -1e30f}) {
    // 2^31 is the first float above the range. The whole number 2^31 wraps around to the lowest
    // number instead, as the table above shows.
    EXPECT_EQ(FP::FromFloat(outOfRange).raw, 0) << outOfRange;
  }
  EXPECT_EQ((0.1_fpf).ToFloat(), 0.1f);
  EXPECT_EQ(FP(-3).ToFloat(), -3.0f);
}

// --- angles

TEST(Fixed, SinesAndCosinesAreExactAtMultiplesOf90) {
  const FP sinesOfQuarters[] = {0, 1, 0, -1};  // of 0, 90, 180 and 270 degrees
  for (int quarters = -8; quarters <= 8; ++quarters) {
    // "& 3" gives an index from 0 to 3 for negative numbers too: -1 & 3 is 3, so -90 degrees is
    // looked up as 270. With % the index would be -1.
    EXPECT_EQ(Sin(90 * quarters), sinesOfQuarters[quarters & 3]);
    // A cosine is the sine a quarter further: for 180 degrees, (2 + 1) & 3 is 3, which gives -1.
    EXPECT_EQ(Cos(90 * quarters), sinesOfQuarters[(quarters + 1) & 3]);
  }
  EXPECT_EQ(Tan(180), 0);
  EXPECT_EQ(Atan2(0, 0), 0);
  // Atan2 returns radians, while Sin, Cos and Tan take degrees.
  EXPECT_EQ(Atan2(0, -1), pi);
}

TEST(Fixed, SineAndArcTangentAreAsGoodAsThoseOfTheStandardLibrary) {
  std::mt19937_64 random(1);
  const auto randomNumber = [&](int minShift, int maxShift) {  // the larger the shift, the smaller is the number
    const int shift = minShift + int(random() % uint64_t(maxShift - minShift + 1));
    // The shift keeps the sign. A shift by 10 leaves at most 2^53 steps, which is 2^21 as a number
    // and still exact in a double.
    return Raw(int64_t(random()) >> shift);
  };
  double largestError = 0;
  for (int i = 0; i < 100'000; ++i) {
    const FP degrees = randomNumber(10, 33);  // up to 2 million
    // The remainder is exact, so large angles are reduced to -180 to 180 degrees before the
    // inexact pi gets in.
    const double radians = std::remainder(ToDouble(degrees), 360.0) * M_PI / 180;
    largestError = std::max({largestError, std::abs(ToDouble(Sin(degrees)) - std::sin(radians)),
                             std::abs(ToDouble(Cos(degrees)) - std::cos(radians))});
    const FP y = randomNumber(1, 40), x = randomNumber(1, 40);
    // The raw numbers will do, since their common factor of 2^-32 cancels out in y / x.
    largestError = std::max(largestError, std::abs(ToDouble(Atan2(y, x)) - std::atan2(double(y.raw), double(x.raw))));
  }
  EXPECT_LE(largestError, 0x1p-30);  // 4 steps of an FP
}

TEST(Fixed, AHeadingCountsLikeACompass) {
  const struct {
    int x, z, heading;
  } directions[] = {{0, 1, 0},    {1, 1, 45},    {1, 0, 90},   {1, -1, 135},
                    {0, -1, 180}, {-1, -1, 225}, {-1, 0, 270}, {-1, 1, 315}};
  for (const auto& [x, z, heading] : directions) {
    EXPECT_EQ(HeadingOf(x, z), heading);
    // Products with whole numbers are exact, so both sides of a diagonal keep the same length and
    // the heading stays exact, too.
    EXPECT_EQ(HeadingOf(FP(x) * 0.001_fp, FP(z) * 0.001_fp), heading);  // the length doesn't count
  }
  // The same result as for due east. Code that must tell them apart has to check for a zero vector
  // first.
  EXPECT_EQ(HeadingOf(0, 0), 90);  // no direction
}

TEST(Fixed, AnObjectThatIsTurnedToItsOwnHeadingKeepsIt) {
  int changed = 0;
  for (int hundredths = 0; hundredths < 36000; ++hundredths) {
    const FP heading = FP(hundredths) / 100;
    const TSVector forward = Rotation::Euler(0, heading, 0) * TSVector::forward;
    // Compares without a tolerance, since even a tiny error could add up if an object is turned to
    // its own heading again and again. Counting the differences gives one message instead of up to
    // 36000.
    changed += HeadingOf(forward.x, forward.z) != heading;
  }
  EXPECT_EQ(changed, 0);
}

// --- rotations

double Distance(TSVector a, TSVector b) { return ToDouble((a - b).Length()); }

Rotation RandomRotation(std::mt19937& random) {
  // The pitch is from -89 to 89. At 90 degrees up or down, yaw and roll turn around the same axis,
  // and the angles are no longer unique. The remainders are used because the distributions of the
  // standard library may give other numbers with another compiler.
  const int pitch = int(random() % 179) - 89, yaw = int(random() % 360), roll = int(random() % 360);
  return Rotation::Euler(pitch, yaw, roll);
}

TEST(Fixed, RotationsTurnLeftHanded) {
  EXPECT_LT(Distance(Rotation::Euler(0, 90, 0) * TSVector::forward, TSVector::right), 1e-8);
  EXPECT_LT(Distance(Rotation::Euler(90, 0, 0) * TSVector::forward, -TSVector::up), 1e-8);
  EXPECT_LT(Distance(Rotation::Euler(0, 0, 90) * TSVector::right, TSVector::up), 1e-8);
  EXPECT_LT(Distance(Rotation::Around(TSVector::up, 90) * TSVector::forward, TSVector::right), 1e-8);
}

// A rotation that was never set has only zeros.
TEST(Fixed, ARotationOfZerosTurnsNothing) {
  // Plain multiplication by zeros would give zeros. So a rotation of zeros has to be treated as
  // "no turn", both for vectors and as the left factor of another rotation.
  EXPECT_EQ(Rotation{} * TSVector::one, TSVector::one);
  EXPECT_EQ(Rotation{} * Rotation::Euler(1, 2, 3), Rotation::Euler(1, 2, 3));
}

TEST(Fixed, EulerAnglesGiveTheSameRotationAgain) {
  std::mt19937 random(1);
  for (int i = 0; i < 1000; ++i) {
    const Rotation rotation = RandomRotation(random);
    const TSVector angles = rotation.EulerAngles();
    const Rotation sameRotation = Rotation::Euler(angles.x, angles.y, angles.z);
    // Compares where the axes end up and not the angles, because different angles can mean the
    // same rotation, such as a pitch of -90 and 270.
    for (const TSVector axis : {TSVector::right, TSVector::up, TSVector::forward}) {
      EXPECT_LT(Distance(rotation * axis, sameRotation * axis), 1e-6) << "rotation " << i;
    }
  }
}

TEST(Fixed, FacingTurnsForwardIntoTheDirection) {
  std::mt19937 random(1);
  for (int i = 0; i < 1000; ++i) {
    const TSVector direction = RandomRotation(random) * TSVector::forward;
    // Checks only where forward points. How far the rotation is rolled around that direction is
    // left open.
    EXPECT_LT(Distance(Rotation::Facing(direction) * TSVector::forward, direction), 1e-6) << "direction " << i;
  }
  const Rotation east = Rotation::Euler(0, 90, 0);
  EXPECT_EQ(Rotation::Facing(TSVector::zero, east), east);  // no direction: keeps the current rotation
  const TSVector straightUp = Rotation::Facing(TSVector::up, east).EulerAngles();
  EXPECT_LT(Distance(straightUp, {270, 90, 0}), 1e-5);  // 270: up. The yaw stays, since "up" tells none
}

// --- vectors

TEST(Fixed, ALengthIsRightAlsoIfItsSquareIsTooLarge) {
  EXPECT_EQ((TSVector{3, 4, 12}).Length(), 13);
  EXPECT_EQ((TSVector{100'000, 0, 0}).Length(), 100'000);
  // The true length is about 1.73 times the highest number and doesn't fit, so it stops at the
  // highest number instead of wrapping around.
  EXPECT_EQ((TSVector{highest, highest, highest}).Length(), highest);
  for (const TSVector vector : {TSVector{3, 4, 12}, {100'000, -7, 0.5_fp}}) {
    // IsLongerThan has to agree with Length() to the last step: one step less is exceeded, the
    // length itself is not.
    EXPECT_TRUE(vector.IsLongerThan(vector.Length() - Raw(1)));
    EXPECT_FALSE(vector.IsLongerThan(vector.Length()));
  }
}

TEST(Fixed, AVeryShortVectorHasNoDirection) {
  EXPECT_EQ((TSVector{0.001_fp, 0, 0}).Normalized(), TSVector::right);
  // 4096 steps are 2^-20. The limit is somewhere between them and the 4294967 steps of 0.001_fp,
  // which still gives a direction of exactly 1.
  EXPECT_EQ((TSVector{Raw(4096), 0, 0}).Normalized(), TSVector::zero);  // a millionth may be a rounding error
  EXPECT_EQ((TSVector2{0, -5}).Normalized(), (TSVector2{0, -1}));
}

TEST(Fixed, ComputesWithDirections) {
  EXPECT_EQ(TSVector::right.AngleTo(TSVector::up), 90);
  EXPECT_EQ(TSVector::right.AngleTo(-TSVector::right), 180);
  EXPECT_EQ(TSVector::right.Cross(TSVector::up), TSVector::forward);
  // Only the part along the normal changes its sign: y goes from -1 to 1, and x stays.
  EXPECT_EQ((TSVector{1, -1, 0}).ReflectedAt(TSVector::up), (TSVector{1, 1, 0}));
  EXPECT_EQ(TSVector::zero.Lerp({4, 8, 0}, 0.25_fp), (TSVector{1, 2, 0}));
  EXPECT_EQ(TSVector::zero.Lerp(TSVector::one, 3), TSVector::one);  // never beyond the end
}

// --- all of them

// A hash of the results of all operations. If it changes, all battles do: versions with different results can't play in
// one team, and can't go on with battles that the other one has stored. docs/device.md tells how to release a version.
TEST(Fixed, EveryDeviceComputesTheSameBits) {
  uint64_t hash = 14695981039346656037u;
  // The comma fold goes from left to right, and each step depends on the hash so far. So the order
  // of the numbers counts as well: moving, adding or removing an argument or a call below changes
  // the expected hash, even if no operation has changed.
  const auto add = [&](auto... numbers) { ((hash = (hash ^ uint64_t(numbers.raw)) * 1099511628211u), ...); };
  const auto addVector = [&](TSVector v) { add(v.x, v.y, v.z); };
  std::mt19937_64 random(20);
  const auto randomNumber = [&] {  // of any size
    // Shifts go from 0 to 62. The largest numbers make sums and products wrap around, and the
    // smallest ones are from -2 to 1 steps, so that divisions by zero occur, too.
    const int shift = int(random() % 63);
    return Raw(int64_t(random()) >> shift);
  };
  for (int i = 0; i < 100'000; ++i) {
    // Separate declarators are evaluated in this order. As arguments of one call, the random
    // numbers could be drawn in another order by another compiler.
    const FP a = randomNumber(), b = randomNumber(), c = randomNumber(), d = randomNumber();
    add(a + b, a - b, a * b, a / b, a % b, -a, Abs(a), Min(a, b), Max(a, b), Clamp(a, b, c), Sqrt(a));
    // Whole numbers are wrapped in an FP because add() reads the raw number of its arguments.
    add(FP(a.Floor()), FP(a.Ceil()), FP(a.Round()), FP::FromFloat(a.ToFloat()), FloorToHundredths(a));
    add(Sin(a), Cos(a), Tan(a), Atan(a), Atan2(a, b), HeadingOf(a, b));
    const TSVector2 flat{a, b}, flatDirection = flat.Normalized();
    add(flat.Length(), flatDirection.x, flatDirection.y);
    const TSVector v{a, b, c}, w{b, c, d};
    addVector(v.Normalized());
    addVector(v.Cross(w));
    // A sine as the factor is from -1 to 1. A random number of any size would often be beyond the
    // end, where Lerp gives just the end.
    addVector(v.Lerp(w, Sin(d)));
    addVector(v.ReflectedAt(w.Normalized()));
    add(v.Length(), v.Dot(w), v.AngleTo(w), v.DistanceTo(w), FP(v.IsLongerThan(d)));
    const Rotation rotation = Rotation::Euler(a, b, c), facing = Rotation::Facing(v, rotation);
    addVector(rotation * w);
    addVector((facing * Rotation::Around(w, d)).EulerAngles());
  }
  // The message shows the new hash in hexadecimal digits, like the expected one.
  EXPECT_EQ(hash, 0x44835af087e5d57fu) << std::hex << hash;
}

}  // namespace
