#include "platform/physics.h"

#include <algorithm>
#include <bit>

#include "platform/failure.h"

namespace {

constexpr FP touchMargin = FP::FromRaw(1 << 16);    // so close, bodies touch: as when a wall has stopped one
constexpr FP surfaceMargin = FP::FromRaw(1 << 12);  // a ray that starts so close to a surface starts on it
constexpr FP miss = -1;                             // the distance if a ray doesn't hit

// Rounding errors could make a ray miss a cell that it only grazes. So it also looks this far beside its path.
constexpr TSVector cellMargin = TSVector::one * FP::FromRaw(1 << 17);

TSVector Least(TSVector a, TSVector b) { return {Min(a.x, b.x), Min(a.y, b.y), Min(a.z, b.z)}; }
TSVector Most(TSVector a, TSVector b) { return {Max(a.x, b.x), Max(a.y, b.y), Max(a.z, b.z)}; }
TSVector Abs(TSVector a) { return {::Abs(a.x), ::Abs(a.y), ::Abs(a.z)}; }

// Turns a direction from the world's axes to a body's own axes, and back.
using Axes = const TSVector (&)[3];
TSVector ToLocal(Axes axes, TSVector a) { return {axes[0].Dot(a), axes[1].Dot(a), axes[2].Dot(a)}; }
TSVector ToWorld(Axes axes, TSVector a) { return axes[0] * a.x + axes[1] * a.y + axes[2] * a.z; }

// The shortest way from a box around (0, 0, 0) to a point; zero if the point is inside. Here and below, `half` is half
// the size of the box, in each direction.
TSVector Gap(TSVector point, TSVector half) {
  return {point.x - Clamp(point.x, -half.x, half.x), point.y - Clamp(point.y, -half.y, half.y),
          point.z - Clamp(point.z, -half.z, half.z)};
}

// True if the line from middle - arm to middle + arm comes as close as `radius` to that box. Along the line, the
// distance first falls and then rises. So a binary search finds the closest point: it goes on where the distance falls.
bool LineNearBox(TSVector middle, TSVector arm, TSVector half, FP radius) {
  FP at = 0;  // -1 is one end of the line, 1 the other
  for (FP step = 0.5_fp; step > surfaceMargin; step *= 0.5_fp) {
    const TSVector gap = Gap(middle + arm * at, half);
    if (gap.Dot(gap) <= radius * radius) return true;
    const FP slope = gap.Dot(arm);
    if (slope == 0) return false;
    at += slope > 0 ? -step : step;
  }
  return false;
}

// The separating axis test: two boxes don't touch if there is an axis on which their shadows don't overlap. Only their
// own axes have to be tried, and those that are perpendicular to an edge of each. `between` leads from the middle of
// box a to that of box b.
bool BoxesTouch(TSVector between, Axes a, TSVector halfA, Axes b, TSVector halfB) {
  const TSVector lean[] = {Abs(ToLocal(a, b[0])), Abs(ToLocal(a, b[1])), Abs(ToLocal(a, b[2]))};
  const auto apart = [](TSVector between, TSVector reach) {
    return ::Abs(between.x) > reach.x + touchMargin || ::Abs(between.y) > reach.y + touchMargin ||
           ::Abs(between.z) > reach.z + touchMargin;
  };
  if (apart(ToLocal(a, between), halfA + lean[0] * halfB.x + lean[1] * halfB.y + lean[2] * halfB.z)) return false;
  const TSVector reachA{lean[0].Dot(halfA), lean[1].Dot(halfA), lean[2].Dot(halfA)};
  if (apart(ToLocal(b, between), halfB + reachA)) return false;
  if (a[1] == b[1]) return true;  // both upright: the other axes tell nothing new
  for (TSVector edge : a) {
    for (TSVector other : b) {
      const TSVector axis = edge.Cross(other);
      const FP reach = Abs(ToLocal(a, axis)).Dot(halfA) + Abs(ToLocal(b, axis)).Dot(halfB);
      if (::Abs(between.Dot(axis)) > reach + touchMargin) return false;
    }
  }
  return true;
}

// The distance at which a ray enters a box around (0, 0, 0), or `miss`.
//
// Some rays run exactly along a side of the box. If they come from farther away, they hit on the two sides with the
// lower x or z, and miss on the others. So where two boxes stand side by side, nothing gets through between them. If
// they start at the side, they miss: a hero who stands at a wall can walk along it.
FP EnterBox(TSVector from, TSVector direction, TSVector half, TSVector& normal) {
  FP enter = 0, leave = FP::FromRaw(INT64_MAX);
  FP depth = leave;    // how far behind a start inside the box the nearest side is
  bool along = false;  // it runs along a side that it hits
  // Narrows `enter` and `leave` to the part of the ray that is between two opposite sides. False: there is none.
  const auto pass = [&](FP from, FP speed, FP half, TSVector side) {
    if (speed < 0) from = -from, speed = -speed, side = -side;
    if (from > half - surfaceMargin || (speed == 0 && from < -half - surfaceMargin)) return false;
    if (speed == 0) {
      along = along || from < surfaceMargin - half;
      return true;
    }
    const FP in = (-half - from) / speed;
    if (in > enter)
      enter = in, normal = -side;
    else if (enter == 0 && from + half < depth)
      depth = from + half, normal = -side;
    leave = Min(leave, (half - from) / speed);
    return enter <= leave;
  };
  if (direction.y == 0 && from.y < surfaceMargin - half.y) return miss;  // passes below the box
  return pass(from.x, direction.x, half.x, TSVector::right) && pass(from.z, direction.z, half.z, TSVector::forward) &&
                 pass(from.y, direction.y, half.y, TSVector::up) && !(along && enter == 0)
             ? enter
             : miss;
}

// The distance at which a ray enters a ball around (0, 0, 0), or `miss`. If start and direction have y = 0, the result
// is that for an endless upright pillar.
FP EnterRound(TSVector from, TSVector direction, FP radius) {
  const FP a = direction.Dot(direction), b = from.Dot(direction);
  const FP rest = b * b - a * (from.Dot(from) - radius * radius);
  return a == 0 || rest < 0 ? miss : (-b - Sqrt(rest)) / a;
}

// The same for an upright capsule. `half` is half its length without the caps.
FP EnterCapsule(TSVector from, TSVector direction, FP half, FP radius, TSVector& normal) {
  const TSVector line{0, half, 0}, toStart = Gap(from, line);
  const FP depth = radius - toStart.Length();
  if (depth < surfaceMargin && toStart.Dot(direction) >= 0)
    return miss;     // starts on the surface or outside, and leads away
  if (depth >= 0) {  // starts inside
    if (toStart != TSVector::zero) normal = toStart.Normalized();
    return 0;
  }
  FP enter = EnterRound({from.x, 0, from.z}, {direction.x, 0, direction.z}, radius);
  const FP height = enter == miss ? from.y : from.y + direction.y * enter;
  if (enter == miss || ::Abs(height) > half) {  // not through the straight part: perhaps through a cap
    enter = EnterRound(from - (height < 0 ? -line : line), direction, radius);
  }
  normal = Gap(from + direction * enter, line) / radius;
  return enter < 0 ? miss : enter;
}

}  // namespace

Body::Body(ContactListener* listener, int layer, bool fixed)
    : Object(&worldDeletionList), listener(listener), layer(layer), isStatic(fixed) {}

Body::~Body() {
  if (world) world->Remove(*this);
}

void Body::SetBox(TSVector size) { half = size * 0.5_fp, radius = 0, UpdateReach(); }
void Body::SetCapsule(FP length, FP newRadius) { half = {0, length * 0.5_fp, 0}, radius = newRadius, UpdateReach(); }
void Body::SetRotation(Rotation rotation) {
  axes[0] = rotation * TSVector::right, axes[1] = rotation * TSVector::up, axes[2] = rotation * TSVector::forward;
  UpdateReach();
}
void Body::SetPosition(TSVector position) { middle = position, UpdateBounds(); }

void Body::UpdateReach() {
  const TSVector now = Abs(axes[0]) * half.x + Abs(axes[1]) * half.y + Abs(axes[2]) * half.z + TSVector::one * radius;
  if (now == reach) return;  // as when an upright capsule turns
  reach = now;
  UpdateBounds();
}

void Body::UpdateBounds() {
  const Bounds now(BoundsMin(), BoundsMax());
  const bool changesCells = world && !now.HasSameCells(bounds);  // most moves are too short for that
  if (changesCells) world->LeaveCells(*this);
  bounds = now;
  if (changesCells) world->EnterCells(*this);
}

bool Body::Touches(const Body& other) const {
  if (radius == 0 && other.radius == 0) return BoxesTouch(other.middle - middle, axes, half, other.axes, other.half);
  if (radius == 0) return other.Touches(*this);
  // This is a capsule. If the other one is, too, its line is a box without width.
  return LineNearBox(ToLocal(other.axes, middle - other.middle), ToLocal(other.axes, axes[1] * half.y), other.half,
                     radius + other.radius + touchMargin);
}

// The point of the core that is nearest to this one.
TSVector Body::NearestTo(TSVector point) const {
  const TSVector at = ToLocal(axes, point - middle);
  return point - ToWorld(axes, Gap(at, half));
}

ContactPoint Body::GetContactPoint(const Body& other) const {
  // The nearest points of the two cores: each time, one of them moves to the point that is nearest to the other.
  TSVector onOther = other.middle, own;
  for (int i = 0; i < 8; ++i) own = NearestTo(onOther), onOther = other.NearestTo(own);
  TSVector normal = (onOther - own).Normalized();
  if (normal == TSVector::zero) normal = (other.middle - middle).Normalized();
  return {own + normal * radius, normal};
}

Body::Bounds::Bounds(TSVector low, TSVector high) {
  const auto whole = [](FP a) { return int32_t(std::clamp<int64_t>(a.raw >> 16, INT32_MIN, INT32_MAX - 1)); };
  x0 = whole(low.x), y0 = whole(low.y), z0 = whole(low.z);
  x1 = whole(high.x) + 1, y1 = whole(high.y) + 1, z1 = whole(high.z) + 1;  // rounded up
}

bool Body::Bounds::Overlaps(const Bounds& other) const {  // & instead of &&: without branches it is faster
  return (x0 <= other.x1) & (x1 >= other.x0) & (z0 <= other.z1) & (z1 >= other.z0) & (y0 <= other.y1) &
         (y1 >= other.y0);
}

// Two bodies that meet may share several cells. This is true in the first one only, so that the pair counts once.
bool Body::Bounds::OverlapsFirstIn(int x, int z, const Bounds& other) const {
  return Overlaps(other) && ((std::max(x0, other.x0) >> 17) & 63) == x && ((std::max(z0, other.z0) >> 17) & 63) == z;
}

bool Body::Bounds::HasSameCells(const Bounds& other) const {  // exactly the same cells
  return (((x0 ^ other.x0) | (x1 ^ other.x1) | (z0 ^ other.z0) | (z1 ^ other.z1)) >> 17) == 0;
}

template <class Visit>
void Body::Bounds::EachCell(Visit visit) const {
  const int left = x0 >> 17, near = z0 >> 17;  // the grid repeats after 64 cells: more would be visited twice
  for (int z = near; z <= std::min(z1 >> 17, near + 63); ++z) {
    for (int x = left; x <= std::min(x1 >> 17, left + 63); ++x) visit(x & 63, z & 63);
  }
}

void Physics::UpdateBusy(int x, int z) {
  const Cell& cell = grid[z][x];
  const uint64_t bit = uint64_t(1) << x;
  busy[z] = cell.movableCount > 0 && cell.bodies.size() > 1 ? busy[z] | bit : busy[z] & ~bit;
}

void Physics::EnterCells(Body& body) {
  body.bounds.EachCell([&](int x, int z) {
    Cell& cell = grid[z][x];
    cell.bodies.push_back(&body);
    cell.movableCount += !body.isStatic;
    UpdateBusy(x, z);
  });
}

void Physics::LeaveCells(Body& body) {
  body.bounds.EachCell([&](int x, int z) {
    Cell& cell = grid[z][x];
    *std::ranges::find(cell.bodies, &body) = cell.bodies.back();
    cell.bodies.pop_back();
    cell.movableCount -= !body.isStatic;
    UpdateBusy(x, z);
  });
}

Physics::~Physics() {
  for (Body* body : bodies) body->world = nullptr;  // a Ref may keep them longer
}

void Physics::Add(Body& body) {
  if (body.world) return;
  body.world = this;
  body.number = ++lastNumber;
  bodies.push_back(&body);
  EnterCells(body);
}

void Physics::Remove(Body& body) {
  if (body.world != this) return;
  LeaveCells(body);
  bodies.erase(std::ranges::lower_bound(bodies, body.number, {}, &Body::number));
  body.world = nullptr;
}

Body* Physics::Find(uint32_t number) const {
  const auto body = std::ranges::lower_bound(bodies, number, {}, &Body::number);
  return body != bodies.end() && (*body)->number == number ? *body : nullptr;
}

std::vector<Physics::Pair> Physics::FindPairs() const {
  std::vector<Pair> pairs;
  for (int z = 0; z < 64; ++z) {
    for (uint64_t cells = busy[z]; cells != 0; cells &= cells - 1) {  // clears the lowest bit
      const int x = std::countr_zero(cells);
      const auto& cell = grid[z][x].bodies;
      for (size_t i = 1; i < cell.size(); ++i) {
        for (size_t j = 0; j < i; ++j) {
          Body *older = cell[i], *younger = cell[j];
          if (!older->bounds.OverlapsFirstIn(x, z, younger->bounds)) continue;
          if ((older->isStatic && younger->isStatic) || !older->Touches(*younger)) continue;
          if (older->number > younger->number) std::swap(older, younger);  // the lists of cells aren't sorted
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

  // Walks through the pairs of the last step (`touched`) and of this one at the same time. Both lists are sorted. A
  // pair that is only in the first one has parted, and a pair that is only in the second one has met.
  auto before = touched.begin();
  const auto partUpTo = [&](uint64_t numbers) {
    for (; before != touched.end() && *before < numbers; ++before) {
      events.push_back({Find(uint32_t(*before >> 32)), Find(uint32_t(*before)), Contact::Exit});
    }
  };
  std::vector<uint64_t> touching;
  for (const Pair& pair : FindPairs()) {
    partUpTo(pair.numbers);
    const bool stays = before != touched.end() && *before == pair.numbers;
    if (stays) ++before;
    events.push_back({pair.older, pair.younger, stays ? Contact::Stay : Contact::Enter});
    touching.push_back(pair.numbers);
  }
  partUpTo(UINT64_MAX);
  touched = std::move(touching);

  for (const auto& [older, younger, contact] : events) {
    NotifyListener(older, younger, contact);
    NotifyListener(younger, older, contact);
  }
}

void Physics::NotifyListener(Body* own, Body* other, Contact contact) {
  // Bodies that were removed before this step are null here. Another listener may have removed one since.
  if (!own || !other || own->world != this || other->world != this || !own->listener) return;
  try {
    own->listener->OnContact(*own, *other, contact);
  } catch (...) { ReportFailure("contact"); }
}

std::vector<RayHit> Physics::CastRay(TSVector from, TSVector direction, FP length, uint32_t layers,
                                     const Body* except) const {
  std::vector<RayHit> hits;
  if (length <= 0 || layers == 0 || direction == TSVector::zero) return hits;
  const auto test = [&](Body& body) {
    if (!(layers >> (body.layer & 31) & 1) || &body == except) return;
    // A quick test first, seen from above: can the ray hit the bounding box at all?
    const TSVector to = body.middle - from;
    const FP aside = ::Abs(to.x * direction.z - to.z * direction.x);
    if (aside > body.reach.x * ::Abs(direction.z) + body.reach.z * ::Abs(direction.x) + surfaceMargin) return;
    // The exact test, in the body's own axes.
    const TSVector start = -ToLocal(body.axes, to), way = ToLocal(body.axes, direction);
    TSVector normal = -way;
    const FP distance = body.radius > 0 ? EnterCapsule(start, way, body.half.y, body.radius, normal)
                                        : EnterBox(start, way, body.half, normal);
    if (distance == miss || distance > length) return;
    hits.push_back({&body, distance, from + direction * distance, ToWorld(body.axes, normal)});
  };
  const TSVector end = from + direction * length;
  const Body::Bounds bounds(Least(from, end) - cellMargin, Most(from, end) + cellMargin);
  const auto testCell = [&](const Cell& cell) {
    for (Body* const body : cell.bodies) {
      if (body->bounds.Overlaps(bounds)) test(*body);
    }
  };

  // Tests the bodies cell by cell. A step is one row of cells on the axis on which the ray goes farther (x or z). In
  // each row, `a` and `b` are where the ray enters and leaves it on the other axis. A shift by 33 bits divides by 2.
  const bool alongX = ::Abs(direction.x) >= ::Abs(direction.z);
  const FP start = alongX ? from.x : from.z, startAside = alongX ? from.z : from.x;
  const FP slope = alongX ? direction.z / direction.x : direction.x / direction.z;
  const FP low = Min(start, alongX ? end.x : end.z) - cellMargin.x,
           high = Max(start, alongX ? end.x : end.z) + cellMargin.x;
  if (high - low >= 128) {  // longer than the grid
    for (const auto& row : grid) std::ranges::for_each(row, testCell);
  } else {
    for (int64_t step = low.raw >> 33; step <= high.raw >> 33; ++step) {
      const FP a = startAside + (Max(low, step * 2) - start) * slope;
      const FP b = startAside + (Min(high, step * 2 + 2) - start) * slope;
      const int64_t last = (Max(a, b) + cellMargin.x).raw >> 33;
      for (int64_t aside = (Min(a, b) - cellMargin.x).raw >> 33; aside <= last; ++aside) {
        testCell(alongX ? grid[aside & 63][step & 63] : grid[step & 63][aside & 63]);
      }
    }
  }
  std::ranges::sort(hits, [](const RayHit& a, const RayHit& b) {
    return a.distance != b.distance ? a.distance < b.distance : a.body->number < b.body->number;
  });
  // A body that covers several cells was tested, and hit, several times.
  const auto isSame = [](const RayHit& a, const RayHit& b) { return a.body == b.body; };
  hits.erase(std::unique(hits.begin(), hits.end(), isSame), hits.end());
  return hits;
}
