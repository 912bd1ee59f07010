#include "platform/physics.h"

#include <algorithm>
#include <bit>

#include "platform/failure.h"

namespace {

constexpr FP touchMargin = FP::FromRaw(1 << 16);    // bodies with a smaller gap touch, as when a wall has stopped one
constexpr FP surfaceMargin = FP::FromRaw(1 << 12);  // a ray that starts so close to a surface starts on it
constexpr FP miss = -1;                             // the distance if a ray doesn't hit

TSVector Min(TSVector a, TSVector b) { return {Min(a.x, b.x), Min(a.y, b.y), Min(a.z, b.z)}; }
TSVector Max(TSVector a, TSVector b) { return {Max(a.x, b.x), Max(a.y, b.y), Max(a.z, b.z)}; }
TSVector Abs(TSVector a) { return {Abs(a.x), Abs(a.y), Abs(a.z)}; }

// Turns a direction from the world's axes to a body's own axes, and back.
using Axes = const TSVector (&)[3];
TSVector ToLocal(Axes axes, TSVector a) { return {axes[0].Dot(a), axes[1].Dot(a), axes[2].Dot(a)}; }
TSVector ToWorld(Axes axes, TSVector a) { return axes[0] * a.x + axes[1] * a.y + axes[2] * a.z; }

// In the following functions, a box or a capsule has its middle at (0, 0, 0) and isn't rotated. `half` is half the
// size.

// The shortest way from a box to a point; zero if the point is inside.
TSVector Gap(TSVector point, TSVector half) {
  return {point.x - Clamp(point.x, -half.x, half.x), point.y - Clamp(point.y, -half.y, half.y),
          point.z - Clamp(point.z, -half.z, half.z)};
}

// True if the line from middle - arm to middle + arm comes as close as `radius` to a box. Along the line, the distance
// first falls and then rises. So a binary search finds the closest point: it goes on where the distance falls.
bool IsLineNearBox(TSVector middle, TSVector arm, TSVector half, FP radius) {
  FP position = 0;  // -1 is one end of the line, 1 the other
  for (FP step = 0.5_fp; step > surfaceMargin; step *= 0.5_fp) {
    const TSVector gap = Gap(middle + arm * position, half);
    if (gap.Dot(gap) <= radius * radius) return true;
    const FP slope = gap.Dot(arm);  // above 0: the distance rises toward middle + arm
    if (slope == 0) return false;
    position += slope > 0 ? -step : step;
  }
  return false;
}

// The separating axis test: two boxes don't touch if there is an axis on which their shadows don't overlap. Only their
// own axes have to be tried, and those that are perpendicular to an edge of each. `between` leads from the middle of
// box a to that of box b.
bool DoBoxesTouch(TSVector between, Axes a, TSVector halfA, Axes b, TSVector halfB) {
  // True if the shadows are apart on one of three axes. `halfShadows` are half the lengths of both shadows together.
  const auto isApart = [](TSVector between, TSVector halfShadows) {
    return Abs(between.x) > halfShadows.x + touchMargin || Abs(between.y) > halfShadows.y + touchMargin ||
           Abs(between.z) > halfShadows.z + touchMargin;
  };

  // The axes of a, and then those of b.
  const TSVector axesOfB[] = {Abs(ToLocal(a, b[0])), Abs(ToLocal(a, b[1])), Abs(ToLocal(a, b[2]))};  // seen from a
  const TSVector shadowOfB = axesOfB[0] * halfB.x + axesOfB[1] * halfB.y + axesOfB[2] * halfB.z;
  if (isApart(ToLocal(a, between), halfA + shadowOfB)) return false;
  const TSVector shadowOfA{axesOfB[0].Dot(halfA), axesOfB[1].Dot(halfA), axesOfB[2].Dot(halfA)};
  if (isApart(ToLocal(b, between), halfB + shadowOfA)) return false;

  // The axes that are perpendicular to an edge of each. For two upright boxes, these are the same axes again.
  if (a[1] == b[1]) return true;
  for (const TSVector edgeOfA : a) {
    for (const TSVector edgeOfB : b) {
      const TSVector axis = edgeOfA.Cross(edgeOfB);
      const FP halfShadows = Abs(ToLocal(a, axis)).Dot(halfA) + Abs(ToLocal(b, axis)).Dot(halfB);
      if (Abs(between.Dot(axis)) > halfShadows + touchMargin) return false;
    }
  }
  return true;
}

// The distance at which a ray enters a box, or `miss`.
//
// Some rays run exactly along a side of the box. If they come from farther away, they hit on the two sides with the
// lower x or z, and miss on the others. So where two boxes stand side by side, nothing gets through between them. If
// they start at the side, they miss: a hero who stands at a wall can walk along it.
FP DistanceToBox(TSVector from, TSVector direction, TSVector half, TSVector& normal) {
  const bool runsBelow = direction.y == 0 && from.y < surfaceMargin - half.y;  // or along the lower side
  if (runsBelow) return miss;

  FP enter = 0, leave = FP::FromRaw(INT64_MAX);  // the part of the ray that is inside the box
  FP depth = leave;            // of a start inside the box: the distance to the nearest side behind it
  bool runsAlongSide = false;  // along a side with the lower x or z

  // Looks at two opposite sides, and limits `enter` and `leave` to the part of the ray that is between them. False: no
  // part is. The arguments are the coordinates on the axis from one side to the other, and the normal of the latter.
  const auto limitToSides = [&](FP start, FP speed, FP halfSize, TSVector side) {
    if (speed < 0) start = -start, speed = -speed, side = -side;  // so the ray always leads toward `side`
    if (start > halfSize - surfaceMargin) return false;           // starts on `side` or behind it
    // After a turn by 90 degrees, a rounding error may be all that is left of the speed. The sides would then be so far
    // away that an FP can't hold the distance.
    const bool isParallel = speed <= FP::FromRaw((halfSize + Abs(start)).raw >> 30);
    if (isParallel) {
      runsAlongSide = runsAlongSide || start < surfaceMargin - halfSize;
      return start >= -halfSize - surfaceMargin;
    }
    const FP distance = (-halfSize - start) / speed;  // to the side through which the ray enters
    if (distance > enter)
      enter = distance, normal = -side;
    else if (enter == 0 && start + halfSize < depth)
      depth = start + halfSize, normal = -side;
    leave = Min(leave, (halfSize - start) / speed);
    return enter <= leave;
  };
  const bool hits = limitToSides(from.x, direction.x, half.x, TSVector::right) &&
                    limitToSides(from.z, direction.z, half.z, TSVector::forward) &&
                    limitToSides(from.y, direction.y, half.y, TSVector::up);
  const bool startsAtSide = runsAlongSide && enter == 0;
  return hits && !startsAtSide ? enter : miss;
}

// The distance at which a ray enters a ball, or `miss`. It is below 0 if the ray starts behind that place. If start and
// direction have y = 0, the result is that for an endless upright pillar.
FP DistanceToBall(TSVector from, TSVector direction, FP radius) {
  // Solves a * distance^2 + 2 * b * distance + c = 0.
  const FP a = direction.Dot(direction), b = from.Dot(direction);
  const FP discriminant = b * b - a * (from.Dot(from) - radius * radius);
  return a == 0 || discriminant < 0 ? miss : (-b - Sqrt(discriminant)) / a;
}

// The distance at which a ray enters an upright capsule, or `miss`. `half` is half its length without the caps.
FP DistanceToCapsule(TSVector from, TSVector direction, FP half, FP radius, TSVector& normal) {
  const TSVector halfCore{0, half, 0};  // leads from the middle to the upper cap
  const TSVector toStart = Gap(from, halfCore);
  const FP depth = radius - toStart.Length();  // below 0: the ray starts outside
  const bool leadsAway = toStart.Dot(direction) >= 0;
  if (depth < surfaceMargin && leadsAway) return miss;
  if (depth >= 0) {
    if (toStart != TSVector::zero) normal = toStart.Normalized();
    return 0;
  }

  // Does the ray enter through the straight part, or else through the upper or lower cap?
  FP enter = DistanceToBall({from.x, 0, from.z}, {direction.x, 0, direction.z}, radius);
  const FP height = enter == miss ? from.y : from.y + direction.y * enter;
  if (enter == miss || Abs(height) > half) {
    enter = DistanceToBall(from - (height < 0 ? -halfCore : halfCore), direction, radius);
  }
  normal = Gap(from + direction * enter, halfCore) / radius;
  return enter < 0 ? miss : enter;
}

}  // namespace

Body::Body(ContactListener* listener, int layer, bool isStatic)
    : Object(&worldDeletionList), listener(listener), layer(layer), isStatic(isStatic) {}

Body::~Body() {
  if (world) world->Remove(*this);
}

void Body::SetBox(TSVector size) { halfCore = size * 0.5_fp, radius = 0, UpdateHalfBounds(); }
void Body::SetCapsule(FP length, FP newRadius) {
  halfCore = {0, length * 0.5_fp, 0}, radius = newRadius;
  UpdateHalfBounds();
}
void Body::SetRotation(Rotation rotation) {
  axes[0] = rotation * TSVector::right, axes[1] = rotation * TSVector::up, axes[2] = rotation * TSVector::forward;
  UpdateHalfBounds();
}
void Body::SetPosition(TSVector position) { middle = position, UpdateBounds(); }

void Body::UpdateHalfBounds() {
  const TSVector newHalfBounds =
      Abs(axes[0]) * halfCore.x + Abs(axes[1]) * halfCore.y + Abs(axes[2]) * halfCore.z + TSVector::one * radius;
  if (newHalfBounds == halfBounds) return;  // as when an upright capsule turns
  halfBounds = newHalfBounds;
  UpdateBounds();
}

void Body::UpdateBounds() {
  const Bounds newBounds(BoundsMin(), BoundsMax());
  const bool changesCells = world && !newBounds.HasSameCells(bounds);  // most moves are too short for that
  if (changesCells) world->RemoveFromCells(*this);
  bounds = newBounds;
  if (changesCells) world->AddToCells(*this);
}

bool Body::Touches(const Body& other) const {
  const bool isBox = radius == 0, isOtherBox = other.radius == 0;
  if (isBox && isOtherBox) return DoBoxesTouch(other.middle - middle, axes, halfCore, other.axes, other.halfCore);
  if (isBox) return other.Touches(*this);
  // This is a capsule. If the other body is a capsule, too, its core is a box without width.
  return IsLineNearBox(ToLocal(other.axes, middle - other.middle), ToLocal(other.axes, axes[1] * halfCore.y),
                       other.halfCore, radius + other.radius + touchMargin);
}

// Returns the point of the core that is nearest to a point in the world.
TSVector Body::NearestCorePoint(TSVector point) const {
  const TSVector localPoint = ToLocal(axes, point - middle);
  return point - ToWorld(axes, Gap(localPoint, halfCore));
}

ContactPoint Body::GetContactPoint(const Body& other) const {
  // Finds the points where the two cores are closest. Each of the points moves in turn, as close as possible to the
  // other one. After 8 rounds they hardly move any more.
  TSVector otherPoint = other.middle, ownPoint;
  for (int i = 0; i < 8; ++i) {
    ownPoint = NearestCorePoint(otherPoint);
    otherPoint = other.NearestCorePoint(ownPoint);
  }
  TSVector normal = (otherPoint - ownPoint).Normalized();
  if (normal == TSVector::zero) normal = (other.middle - middle).Normalized();  // the cores overlap
  return {ownPoint + normal * radius, normal};
}

Body::Bounds::Bounds(TSVector min, TSVector max) {
  const auto toInt = [](FP a) { return int32_t(std::clamp<int64_t>(a.raw >> 16, INT32_MIN, INT32_MAX - 1)); };
  minX = toInt(min.x), minY = toInt(min.y), minZ = toInt(min.z);
  maxX = toInt(max.x) + 1, maxY = toInt(max.y) + 1, maxZ = toInt(max.z) + 1;  // rounded up
}

bool Body::Bounds::Overlaps(const Bounds& other) const {  // & instead of && avoids branches, which is faster
  return (minX <= other.maxX) & (maxX >= other.minX) & (minZ <= other.maxZ) & (maxZ >= other.minZ) &
         (minY <= other.maxY) & (maxY >= other.minY);
}

static constexpr int cellShift = 17;  // from a coordinate of Bounds to the number of its cell

// Two bodies that overlap may share several cells. This is true only in the first cell, so that the pair counts once.
bool Body::Bounds::OverlapsFirstIn(int x, int z, const Bounds& other) const {
  return Overlaps(other) && Physics::GridIndex(std::max(minX, other.minX) >> cellShift) == x &&
         Physics::GridIndex(std::max(minZ, other.minZ) >> cellShift) == z;
}

bool Body::Bounds::HasSameCells(const Bounds& other) const {
  const int32_t changedBits = (minX ^ other.minX) | (maxX ^ other.maxX) | (minZ ^ other.minZ) | (maxZ ^ other.maxZ);
  return changedBits >> cellShift == 0;
}

template <class Visit>
void Body::Bounds::VisitCells(Visit visit) const {
  const int firstX = minX >> cellShift, firstZ = minZ >> cellShift;
  // A body that is larger than the grid covers each cell. It is listed there only once.
  const int lastX = std::min(maxX >> cellShift, firstX + Physics::gridSize - 1);
  const int lastZ = std::min(maxZ >> cellShift, firstZ + Physics::gridSize - 1);
  for (int z = firstZ; z <= lastZ; ++z) {
    for (int x = firstX; x <= lastX; ++x) visit(Physics::GridIndex(x), Physics::GridIndex(z));
  }
}

void Physics::UpdateBusyCells(int x, int z) {
  const Cell& cell = grid[z][x];
  const uint64_t bit = uint64_t(1) << x;
  const bool isBusy = cell.movableCount > 0 && cell.bodies.size() > 1;
  busyCells[z] = isBusy ? busyCells[z] | bit : busyCells[z] & ~bit;
}

void Physics::AddToCells(Body& body) {
  body.bounds.VisitCells([&](int x, int z) {
    Cell& cell = grid[z][x];
    cell.bodies.push_back(&body);
    cell.movableCount += !body.isStatic;
    UpdateBusyCells(x, z);
  });
}

void Physics::RemoveFromCells(Body& body) {
  body.bounds.VisitCells([&](int x, int z) {
    Cell& cell = grid[z][x];
    *std::ranges::find(cell.bodies, &body) = cell.bodies.back();
    cell.bodies.pop_back();
    cell.movableCount -= !body.isStatic;
    UpdateBusyCells(x, z);
  });
}

Physics::~Physics() {
  for (Body* body : bodies) body->world = nullptr;  // they may live longer, and would call Remove()
}

void Physics::Add(Body& body) {
  if (body.world) return;
  body.world = this;
  body.number = ++lastNumber;
  bodies.push_back(&body);
  AddToCells(body);
}

void Physics::Remove(Body& body) {
  if (body.world != this) return;
  RemoveFromCells(body);
  bodies.erase(std::ranges::lower_bound(bodies, body.number, {}, &Body::number));
  body.world = nullptr;
}

Body* Physics::Find(uint32_t number) const {
  const auto body = std::ranges::lower_bound(bodies, number, {}, &Body::number);
  return body != bodies.end() && (*body)->number == number ? *body : nullptr;
}

std::vector<Physics::Pair> Physics::FindPairs() const {
  std::vector<Pair> pairs;
  for (int z = 0; z < gridSize; ++z) {
    for (uint64_t cells = busyCells[z]; cells != 0; cells &= cells - 1) {  // clears the lowest bit
      const int x = std::countr_zero(cells);
      const auto& cellBodies = grid[z][x].bodies;
      for (std::size_t i = 1; i < cellBodies.size(); ++i) {
        for (std::size_t j = 0; j < i; ++j) {
          Body *const a = cellBodies[i], *const b = cellBodies[j];
          if (!a->bounds.OverlapsFirstIn(x, z, b->bounds)) continue;
          if ((a->isStatic && b->isStatic) || a->isGhost || b->isGhost || !a->Touches(*b)) continue;
          Body *const older = a->number < b->number ? a : b, *const younger = older == a ? b : a;
          pairs.push_back({uint64_t(older->number) << 32 | younger->number, older, younger});
        }
      }
    }
  }
  std::ranges::sort(pairs, {}, &Pair::numbers);
  return pairs;
}

void Physics::Step() {
  struct Event {
    Body *older, *younger;
    Contact contact;
  };
  std::vector<Event> events;

  // Walks through the pairs of the last step (`touchingPairs`) and of this one at the same time. Both lists are sorted.
  // A pair that is only in the old list has parted, and a pair that is only in the new one has met.
  auto old = touchingPairs.begin();
  const auto addPartedPairsBefore = [&](uint64_t numbers) {
    for (; old != touchingPairs.end() && *old < numbers; ++old) {
      events.push_back({Find(uint32_t(*old >> 32)), Find(uint32_t(*old)), Contact::Exit});
    }
  };
  std::vector<uint64_t> newPairs;
  for (const Pair& pair : FindPairs()) {
    addPartedPairsBefore(pair.numbers);
    const bool touchedBefore = old != touchingPairs.end() && *old == pair.numbers;
    if (touchedBefore) ++old;
    events.push_back({pair.older, pair.younger, touchedBefore ? Contact::Stay : Contact::Enter});
    newPairs.push_back(pair.numbers);
  }
  addPartedPairsBefore(UINT64_MAX);
  touchingPairs = std::move(newPairs);

  for (const auto& [older, younger, contact] : events) {
    NotifyListener(older, younger, contact);
    NotifyListener(younger, older, contact);
  }
}

void Physics::NotifyListener(Body* own, Body* other, Contact contact) {
  // A body is null if it was removed before this step. Another listener may also have removed it since.
  if (!own || !other || own->world != this || other->world != this || !own->listener) return;
  try {
    own->listener->OnContact(*own, *other, contact);
  } catch (...) { ReportFailure("contact"); }
}

std::vector<Body*> Physics::FindNearLine(TSVector from, TSVector to, uint32_t layers) const {
  std::vector<Body*> found;
  const Body::Bounds bounds(Min(from, to), Max(from, to));
  bounds.VisitCells([&](int x, int z) {
    for (Body* const body : grid[z][x].bodies) {
      const bool isInLayers = layers >> (body->layer & 31) & 1;
      if (isInLayers && bounds.OverlapsFirstIn(x, z, body->bounds)) found.push_back(body);
    }
  });
  return found;
}

std::vector<RayHit> Physics::CastRay(TSVector from, TSVector direction, FP length, uint32_t layers,
                                     const Body* except) const {
  std::vector<RayHit> hits;
  if (length <= 0 || direction == TSVector::zero) return hits;
  for (Body* const body : FindNearLine(from, from + direction * length, layers)) {
    if (body->isGhost || body == except) continue;

    // A quick test, seen from above: does the ray pass too far beside the bounding box?
    const TSVector toBody = body->middle - from;
    const FP distanceAside = Abs(toBody.x * direction.z - toBody.z * direction.x);
    const FP halfWidth = body->halfBounds.x * Abs(direction.z) + body->halfBounds.z * Abs(direction.x);
    if (distanceAside > halfWidth + surfaceMargin) continue;

    // The exact test, in the body's own axes.
    const TSVector localStart = -ToLocal(body->axes, toBody), localDirection = ToLocal(body->axes, direction);
    TSVector normal = -localDirection;
    const FP distance = body->radius > 0
                            ? DistanceToCapsule(localStart, localDirection, body->halfCore.y, body->radius, normal)
                            : DistanceToBox(localStart, localDirection, body->halfCore, normal);
    if (distance == miss || distance > length) continue;
    hits.push_back({body, distance, from + direction * distance, ToWorld(body->axes, normal)});
  }
  std::ranges::sort(hits, [](const RayHit& a, const RayHit& b) {
    return a.distance != b.distance ? a.distance < b.distance : a.body->number < b.body->number;
  });
  return hits;
}
