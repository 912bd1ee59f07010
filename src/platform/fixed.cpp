#include "platform/fixed.h"

#include <bit>
#include <cmath>
#include <utility>

namespace {

// "With 61 fractional bits" means that the number 1 is stored as 2^61. A product has as many fractional bits as both
// factors together, and is then shifted to the number of bits that its result needs.

constexpr FP millionth = FP::FromRaw(1 << 12);   // vectors up to this length may be nothing but rounding errors
constexpr int64_t halfPi = 3622009729038561421;  // radians with 61 fractional bits

// The square root, rounded down. It begins with an estimate in floating point, which may differ between processors. The
// two loops at the end correct it in whole numbers, so the result is the same everywhere.
uint64_t Root(UInt128 square) {
  if (square >> 126) return INT64_MAX;  // the root doesn't fit into an FP
  const double squareAsDouble = double(int64_t(square >> 63)) * 0x1p63 + double(int64_t(square & INT64_MAX));
  uint64_t root = uint64_t(std::sqrt(squareAsDouble));
  // A double has 53 bits. For a large root, one step of Newton's method brings the estimate close enough for the loops.
  if (root >> 50) root += int64_t(double(Int128(square - UInt128(root) * root)) / (2 * double(root)));
  while (UInt128(root) * root > square) --root;
  while (UInt128(root + 1) * (root + 1) <= square) ++root;
  return root;
}

UInt128 Square(FP a) { return UInt128(Int128(a.raw) * a.raw); }

// In this file, sines and cosines have 62 fractional bits, and small angles have 64. So MultiplyHigh(sine, smallAngle)
// has 62 again.
constexpr int64_t one = int64_t(1) << 62;
constexpr int64_t MultiplyHigh(int64_t a, int64_t b) { return int64_t(Int128(a) * b >> 64); }

// The sines of 256 angles, evenly spread over a full circle. The compiler fills the table: it rotates the vector
// (cosine, sine) by one step at a time, for an eighth of the circle, and mirrors the rest.
struct SineTable {
  int64_t at[256] = {};

  constexpr SineTable() {
    constexpr Int128 stepSine = 113176440454146016, stepCosine = 4610297064819661174;  // of 360 / 256 degrees
    int64_t sine = 0, cosine = one;
    for (int i = 0; i <= 32; ++i) {
      at[i] = at[128 - i] = sine;
      at[64 - i] = at[64 + i] = cosine;
      const int64_t next = int64_t((sine * stepCosine + cosine * stepSine) >> 62);
      cosine = int64_t((cosine * stepCosine - sine * stepSine) >> 62);
      sine = next;
    }
    for (int i = 0; i < 128; ++i) at[128 + i] = -at[i];
  }
};
constexpr SineTable sines;

constexpr int quarterCircle = 64;  // steps of the table

// The sine of the angle plus `offset` steps of the table. With a quarter of the circle, that is the cosine.
FP SineWithOffset(FP degrees, int offset) {
  constexpr int64_t step = (int64_t(360) << 32) / 256;       // degrees with 32 fractional bits, like FP::raw
  constexpr int64_t stepsPerDegree = 6558842337318951686;    // with 63 fractional bits
  constexpr int64_t radiansPerDegree = 1287825681435932950;  // with 66 fractional bits

  // The sine and cosine of the nearest step, from the table.
  const int64_t steps = (MultiplyHigh(degrees.raw, stepsPerDegree) + (1 << 30)) >> 31;  // rounded
  const int64_t stepSine = sines.at[(steps + offset) & 255];
  const int64_t stepCosine = sines.at[(steps + offset + quarterCircle) & 255];

  // Those of the rest of the angle. It is so small that three terms of the Taylor series are enough.
  const int64_t rest = MultiplyHigh((degrees.raw - steps * step) << 30, radiansPerDegree);
  const int64_t square = MultiplyHigh(rest, rest);
  const int64_t restSine =
      (rest >> 2) - MultiplyHigh(rest, MultiplyHigh(square, one / 6 - MultiplyHigh(square, one / 120)));
  const int64_t restCosine = one - MultiplyHigh(square, one / 2 - MultiplyHigh(square, one / 24));

  // The sine of the sum of both angles. It has 62 + 62 fractional bits, and an FP has 32. So 92 go, rounded.
  const Int128 sine = Int128(stepSine) * restCosine + Int128(stepCosine) * restSine;
  return FP::FromRaw(int64_t((sine + (Int128(1) << 91)) >> 92));
}

// The angle whose tangent is y / x, for 0 <= y <= x, in radians with 61 fractional bits. The table has the angles of
// the tangents 0/8 to 8/8. The angle between the nearest of them and the result is small, and comes from the series.
int64_t ArcTangent(uint64_t y, uint64_t x) {
  constexpr int64_t tableAngles[] = {0,
                                     286743094836456889,
                                     564882337777596249,
                                     827268841954310215,
                                     1069098597953152948,
                                     1288042326236509171,
                                     1483812533132255525,
                                     1657509129440605134,
                                     1811004864519280711};
  const uint64_t eighths = (8 * y + x / 2) / x;  // the nearest tangent in the table
  // The tangent of the small angle that is left.
  const Int128 slope = Int128(int64_t(8 * y - eighths * x)) * (int64_t(1) << 61) / int64_t(8 * x + eighths * y);
  const int64_t square = int64_t(slope * slope >> 61);
  // The Taylor series: slope * (1 - square / 3 + square^2 / 5 - square^3 / 7 + square^4 / 9).
  int64_t sum = 0;
  for (int divisor = 9; divisor > 0; divisor -= 2) {
    sum = (int64_t(1) << 61) / divisor - int64_t(Int128(square) * sum >> 61);
  }
  return tableAngles[eighths] + int64_t(slope * sum >> 61);
}

// The angle from the x axis to (x, y), in radians with 61 fractional bits.
int64_t AngleOf(FP y, FP x) {
  uint64_t height = Magnitude(y.raw), width = Magnitude(x.raw);
  if (height == 0 && width == 0) return 0;
  const bool isSteep = height > width;
  if (isSteep) std::swap(height, width);
  // Only the ratio counts. So both are made as large as possible, to be exact. Five bits stay free: ArcTangent
  // multiplies them by up to 16, and needs a sign.
  const int shift = std::countl_zero(width) - 5;
  height = shift < 0 ? height >> -shift : height << shift;
  width = shift < 0 ? width >> -shift : width << shift;
  int64_t angle = ArcTangent(height, width);
  if (isSteep) angle = halfPi - angle;
  if (x.raw < 0) angle = 2 * halfPi - angle;
  return y.raw < 0 ? -angle : angle;
}
FP DegreesOf(FP y, FP x) {                                           // the same angle in degrees
  constexpr int64_t degreesPerRadian = 8257192040480628450;          // with 57 fractional bits
  const Int128 degrees = Int128(AngleOf(y, x)) * degreesPerRadian;   // with 61 + 57: 86 more than an FP
  return FP::FromRaw(int64_t((degrees + (Int128(1) << 85)) >> 86));  // rounded
}

}  // namespace

FP FP::FromFloat(float value) { return std::abs(value) < 0x1p31f ? FromRaw(int64_t(double(value) * 0x1p32)) : FP(); }

float FP::ToFloat() const { return float(raw) * 0x1p-32f; }

FP Sqrt(FP a) { return a.raw <= 0 ? FP() : FP::FromRaw(int64_t(Root(UInt128(a.raw) << 32))); }

FP Sin(FP degrees) { return SineWithOffset(degrees, 0); }
FP Cos(FP degrees) { return SineWithOffset(degrees, quarterCircle); }
FP Tan(FP degrees) { return Sin(degrees) / Cos(degrees); }
FP Atan(FP slope) { return Atan2(slope, 1); }

FP Atan2(FP y, FP x) { return FP::FromRaw((AngleOf(y, x) + (1 << 28)) >> 29); }  // 61 to 32 fractional bits, rounded

FP FloorToHundredths(FP a) { return FP((a * 100).Floor()) / 100; }

FP HeadingOf(FP x, FP z) {
  // DegreesOf() counts from +x toward +z, and a compass from +z toward +x: it shows 90 minus that angle. 360 more keep
  // the number above 0. The result for exactly 45 degrees may be a tiny bit smaller, and would be cut to 44.99. So a
  // millionth is added.
  return FloorToHundredths((450 - DegreesOf(z, x) + millionth) % 360);
}

FP TSVector2::Length() const { return FP::FromRaw(int64_t(Root(Square(x) + Square(y)))); }
FP TSVector::Length() const { return FP::FromRaw(int64_t(Root(Square(x) + Square(y) + Square(z)))); }

bool TSVector::IsLongerThan(FP length) const {
  const FP nextLength = length + FP::FromRaw(1);  // the smallest one that is longer
  return length < 0 || Square(x) + Square(y) + Square(z) >= Square(nextLength);
}

TSVector2 TSVector2::Normalized() const {
  const FP size = Length();
  return size <= millionth ? TSVector2{} : TSVector2{x / size, y / size};
}
TSVector TSVector::Normalized() const {
  const FP size = Length();
  return size <= millionth ? zero : *this / size;
}

FP TSVector::AngleTo(TSVector other) const {
  const TSVector a = Normalized(), b = other.Normalized();
  return DegreesOf(a.Cross(b).Length(), a.Dot(b));
}

TSVector TSVector::Lerp(TSVector to, FP share) const { return *this + (to - *this) * Clamp(share, 0, 1); }

Rotation Rotation::Around(TSVector axis, FP degrees) {
  const FP half = degrees * 0.5_fp;
  const TSVector vector = axis.Normalized() * Sin(half);
  return {vector.x, vector.y, vector.z, Cos(half)};
}

Rotation Rotation::Euler(FP pitch, FP yaw, FP roll) {
  pitch *= 0.5_fp, yaw *= 0.5_fp, roll *= 0.5_fp;
  return Rotation{0, Sin(yaw), 0, Cos(yaw)} * Rotation{Sin(pitch), 0, 0, Cos(pitch)} *
         Rotation{0, 0, Sin(roll), Cos(roll)};
}

Rotation Rotation::Facing(TSVector direction, Rotation current) {
  const TSVector forward = direction.Normalized();
  if (forward == TSVector::zero) return current;
  const FP horizontal = TSVector2{forward.x, forward.z}.Length();
  const bool isVertical = horizontal <= millionth;  // straight up or down: any yaw would do
  const FP yaw = isVertical ? current.EulerAngles().y : DegreesOf(forward.x, forward.z);
  return Euler(-DegreesOf(forward.y, horizontal), yaw, 0);
}

TSVector Rotation::EulerAngles() const {
  const TSVector right = *this * TSVector::right, up = *this * TSVector::up, forward = *this * TSVector::forward;
  const FP horizontal = TSVector2{forward.x, forward.z}.Length();
  const auto from0To360 = [](FP degrees) { return (degrees + 360) % 360; };
  const FP pitch = from0To360(-DegreesOf(forward.y, horizontal));
  // If it looks straight up or down, yaw and roll are the same turn. All of it counts as yaw.
  if (horizontal <= millionth) return {pitch, from0To360(-DegreesOf(right.z, right.x)), 0};
  return {pitch, from0To360(DegreesOf(forward.x, forward.z)), from0To360(DegreesOf(right.y, up.y))};
}

Rotation Rotation::operator*(Rotation b) const {  // the product of two quaternions
  if (*this == Rotation{}) return b;
  if (b == Rotation{}) return *this;
  return {w * b.x + x * b.w + y * b.z - z * b.y, w * b.y - x * b.z + y * b.w + z * b.x,
          w * b.z + x * b.y - y * b.x + z * b.w, w * b.w - x * b.x - y * b.y - z * b.z};
}

// This formula also works for the empty rotation, and for one whose length isn't exactly 1 after some products.
TSVector Rotation::operator*(TSVector v) const {
  const TSVector axis{x, y, z}, side = axis.Cross(v) * 2;
  return v + side * w + axis.Cross(side);
}
