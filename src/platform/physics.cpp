#include "platform/physics.h"

#include <algorithm>
#include <bit>

#include "platform/failure.h"

namespace {

constexpr FP touch = FP::FromRaw(1 << 16);    // who was stopped at a surface touches it
constexpr FP surface = FP::FromRaw(1 << 12);  // a ray that starts so near to a surface starts on it
constexpr FP miss = -1;

constexpr TSVector margin = TSVector::one * FP::FromRaw(1 << 17);  // of the cells that a ray passes

TSVector Least(TSVector a, TSVector b) { return {Min(a.x, b.x), Min(a.y, b.y), Min(a.z, b.z)}; }
TSVector Most(TSVector a, TSVector b) { return {Max(a.x, b.x), Max(a.y, b.y), Max(a.z, b.z)}; }
TSVector Abs(TSVector a) { return {::Abs(a.x), ::Abs(a.y), ::Abs(a.z)}; }

using Axes = const TSVector (&)[3];
TSVector Into(Axes axes, TSVector a) { return {axes[0].Dot(a), axes[1].Dot(a), axes[2].Dot(a)}; }
TSVector OutOf(Axes axes, TSVector a) { return axes[0] * a.x + axes[1] * a.y + axes[2] * a.z; }

// What lies between a point and the box of these half sizes around zero.
TSVector Gap(TSVector a, TSVector half) {
  return {a.x - Clamp(a.x, -half.x, half.x), a.y - Clamp(a.y, -half.y, half.y), a.z - Clamp(a.z, -half.z, half.z)};
}

// Whether the line from middle - arm to middle + arm comes within `radius` of that box. Along the line the distance has
// a single valley, so that its slope tells in which half to go on.
bool LineNearBox(TSVector middle, TSVector arm, TSVector half, FP radius) {
  FP at = 0;
  for (FP step = 0.5_fp; step > surface; step *= 0.5_fp) {
    const TSVector between = Gap(middle + arm * at, half);
    if (between.Dot(between) <= radius * radius) return true;
    const FP slope = between.Dot(arm);
    if (slope == 0) return false;
    at += slope > 0 ? -step : step;
  }
  return false;
}

// Two boxes are apart when their shadows on some axis are: one of their own, or one across an edge of each.
bool BoxesTouch(TSVector between, Axes a, TSVector halfA, Axes b, TSVector halfB) {
  const TSVector lean[] = {Abs(Into(a, b[0])), Abs(Into(a, b[1])), Abs(Into(a, b[2]))};
  const auto apart = [](TSVector between, TSVector reach) {
    return ::Abs(between.x) > reach.x + touch || ::Abs(between.y) > reach.y + touch ||
           ::Abs(between.z) > reach.z + touch;
  };
  if (apart(Into(a, between), halfA + lean[0] * halfB.x + lean[1] * halfB.y + lean[2] * halfB.z)) return false;
  const TSVector reachA{lean[0].Dot(halfA), lean[1].Dot(halfA), lean[2].Dot(halfA)};
  if (apart(Into(b, between), halfB + reachA)) return false;
  if (a[1] == b[1]) return true;
  for (TSVector edge : a) {
    for (TSVector other : b) {
      const TSVector axis = edge.Cross(other);
      const FP reach = Abs(Into(a, axis)).Dot(halfA) + Abs(Into(b, axis)).Dot(halfB);
      if (::Abs(between.Dot(axis)) > reach + touch) return false;
    }
  }
  return true;
}

// The distance at which a ray enters the box of these half sizes around zero. One along a side wall comes in on the
// lower side only: so nothing gets through between two boxes that stand side by side, and who is at a wall can walk
// along it.
FP EnterBox(TSVector from, TSVector direction, TSVector half, TSVector& normal) {
  FP enter = 0, leave = FP::FromRaw(INT64_MAX), depth = leave;
  bool along = false;
  const auto pass = [&](FP from, FP speed, FP half, TSVector side) {
    if (speed < 0) from = -from, speed = -speed, side = -side;
    if (from > half - surface || (speed == 0 && from < -half - surface)) return false;  // leads away or along
    if (speed == 0) {
      along = along || from < surface - half;
      return true;
    }
    const FP in = (-half - from) / speed;
    if (in > enter)
      enter = in, normal = -side;
    else if (enter == 0 && from + half < depth)
      depth = from + half, normal = -side;  // inside: the nearest on the way back
    leave = Min(leave, (half - from) / speed);
    return enter <= leave;
  };
  if (direction.y == 0 && from.y < surface - half.y) return miss;
  return pass(from.x, direction.x, half.x, TSVector::right) && pass(from.z, direction.z, half.z, TSVector::forward) &&
                 pass(from.y, direction.y, half.y, TSVector::up) && !(along && enter == 0)
             ? enter
             : miss;
}

// The same for a ball around zero, or for an endless pillar when start and direction are flat.
FP EnterRound(TSVector from, TSVector direction, FP radius) {
  const FP a = direction.Dot(direction), b = from.Dot(direction);
  const FP rest = b * b - a * (from.Dot(from) - radius * radius);
  return a == 0 || rest < 0 ? miss : (-b - Sqrt(rest)) / a;
}

FP EnterCapsule(TSVector from, TSVector direction, FP half, FP radius, TSVector& normal) {
  const TSVector line{0, half, 0}, outside = Gap(from, line);
  const FP depth = radius - outside.Length();
  if (depth < surface && outside.Dot(direction) >= 0) return miss;
  if (depth >= 0) {
    if (outside != TSVector::zero) normal = outside.Normalized();
    return 0;
  }
  FP enter = EnterRound({from.x, 0, from.z}, {direction.x, 0, direction.z}, radius);
  const FP height = enter == miss ? from.y : from.y + direction.y * enter;
  if (enter == miss || ::Abs(height) > half) {  // past the pillar's part of it: a cap
    enter = EnterRound(from - (height < 0 ? -line : line), direction, radius);
  }
  normal = Gap(from + direction * enter, line) / radius;
  return enter < 0 ? miss : enter;
}

}  // namespace

Body::Body(ContactListener* listener, int layer, bool fixed)
    : Object(&worldLeftovers), listener(listener), layer(layer), fixed(fixed) {}

Body::~Body() {
  if (world) world->Remove(*this);
}

void Body::SetBox(TSVector size) { half = size * 0.5_fp, radius = 0, Update(); }
void Body::SetCapsule(FP length, FP newRadius) { half = {0, length * 0.5_fp, 0}, radius = newRadius, Update(); }
void Body::TurnTo(Rotation rotation) {
  axes[0] = rotation * TSVector::right, axes[1] = rotation * TSVector::up, axes[2] = rotation * TSVector::forward;
  Update();
}
void Body::MoveTo(TSVector position) { middle = position, Place(); }

void Body::Update() {
  const TSVector now = Abs(axes[0]) * half.x + Abs(axes[1]) * half.y + Abs(axes[2]) * half.z + TSVector::one * radius;
  if (now == reach) return;  // upright capsules turn without it
  reach = now;
  Place();
}

void Body::Place() {
  const Bounds now(Low(), High());
  const bool moves = world && !now.InCellsOf(bounds);  // most steps end in the cells where they began
  if (moves) world->Leave(*this);
  bounds = now;
  if (moves) world->Enter(*this);
}

bool Body::Touches(const Body& other) const {
  if (radius == 0 && other.radius == 0) return BoxesTouch(other.middle - middle, axes, half, other.axes, other.half);
  if (radius == 0) return other.Touches(*this);
  return LineNearBox(Into(other.axes, middle - other.middle), Into(other.axes, axes[1] * half.y), other.half,
                     radius + other.radius + touch);
}

TSVector Body::NearestTo(TSVector point) const {
  const TSVector at = Into(axes, point - middle);
  return point - OutOf(axes, Gap(at, half));
}

TouchPoint Body::TouchWith(const Body& other) const {
  TSVector on = other.middle, own;
  for (int i = 0; i < 8; ++i) own = NearestTo(on), on = other.NearestTo(own);  // back and forth they come together
  TSVector normal = (on - own).Normalized();
  if (normal == TSVector::zero) normal = (other.middle - middle).Normalized();
  return {own + normal * radius, normal};
}

Body::Bounds::Bounds(TSVector low, TSVector high) {
  const auto place = [](FP a) { return int32_t(std::clamp<int64_t>(a.raw >> 16, INT32_MIN, INT32_MAX - 1)); };
  x0 = place(low.x), y0 = place(low.y), z0 = place(low.z);
  x1 = place(high.x) + 1, y1 = place(high.y) + 1, z1 = place(high.z) + 1;
}

bool Body::Bounds::Meets(const Bounds& other) const {
  return (x0 <= other.x1) & (x1 >= other.x0) & (z0 <= other.z1) & (z1 >= other.z0) & (y0 <= other.y1) &
         (y1 >= other.y0);
}

// Two that meet can share several cells. They count in the first.
bool Body::Bounds::MeetsFirstIn(int x, int z, const Bounds& other) const {
  return Meets(other) && ((std::max(x0, other.x0) >> 17) & 63) == x && ((std::max(z0, other.z0) >> 17) & 63) == z;
}

bool Body::Bounds::InCellsOf(const Bounds& other) const {
  return (((x0 ^ other.x0) | (x1 ^ other.x1) | (z0 ^ other.z0) | (z1 ^ other.z1)) >> 17) == 0;
}

template <class Visit>
void Body::Bounds::EachCell(Visit visit) const {
  const int left = x0 >> 17, near = z0 >> 17;
  for (int z = near; z <= std::min(z1 >> 17, near + 63); ++z) {
    for (int x = left; x <= std::min(x1 >> 17, left + 63); ++x) visit(x & 63, z & 63);
  }
}

void Physics::NoteBusy(int x, int z) {
  const Cell& cell = grid[z][x];
  const uint64_t bit = uint64_t(1) << x;
  busy[z] = cell.moving > 0 && cell.bodies.size() > 1 ? busy[z] | bit : busy[z] & ~bit;
}

void Physics::Enter(Body& body) {
  body.bounds.EachCell([&](int x, int z) {
    Cell& cell = grid[z][x];
    cell.bodies.push_back(&body);
    cell.moving += !body.fixed;
    NoteBusy(x, z);
  });
}

void Physics::Leave(Body& body) {
  body.bounds.EachCell([&](int x, int z) {
    Cell& cell = grid[z][x];
    *std::ranges::find(cell.bodies, &body) = cell.bodies.back();
    cell.bodies.pop_back();
    cell.moving -= !body.fixed;
    NoteBusy(x, z);
  });
}

Physics::~Physics() {
  for (Body* body : bodies) body->world = nullptr;
}

void Physics::Add(Body& body) {
  if (body.world) return;
  body.world = this;
  body.number = ++lastNumber;
  bodies.push_back(&body);
  Enter(body);
}

void Physics::Remove(Body& body) {
  if (body.world != this) return;
  Leave(body);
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
    for (uint64_t cells = busy[z]; cells != 0; cells &= cells - 1) {
      const int x = std::countr_zero(cells);
      const auto& cell = grid[z][x].bodies;
      for (size_t i = 1; i < cell.size(); ++i) {
        for (size_t j = 0; j < i; ++j) {
          Body *older = cell[i], *younger = cell[j];
          if (!older->bounds.MeetsFirstIn(x, z, younger->bounds)) continue;
          if ((older->fixed && younger->fixed) || !older->Touches(*younger)) continue;
          if (older->number > younger->number) std::swap(older, younger);
          pairs.push_back({uint64_t(older->number) << 32 | younger->number, older, younger});
        }
      }
    }
  }
  std::ranges::sort(pairs, {}, &Pair::ages);
  return pairs;
}

void Physics::Step() {
  struct Event {
    Body *older, *younger;
    Contact contact;
  };
  std::vector<Event> events;

  // Both lists are in order: a pair that stands in one of them only has just met or parted.
  auto before = touched.begin();
  const auto partUpTo = [&](uint64_t ages) {
    for (; before != touched.end() && *before < ages; ++before) {
      events.push_back({Find(uint32_t(*before >> 32)), Find(uint32_t(*before)), Contact::Exit});
    }
  };
  std::vector<uint64_t> touching;
  for (const Pair& pair : FindPairs()) {
    partUpTo(pair.ages);
    const bool stays = before != touched.end() && *before == pair.ages;
    if (stays) ++before;
    events.push_back({pair.older, pair.younger, stays ? Contact::Stay : Contact::Enter});
    touching.push_back(pair.ages);
  }
  partUpTo(UINT64_MAX);
  touched = std::move(touching);

  for (const auto& [older, younger, contact] : events) {
    Tell(older, younger, contact);
    Tell(younger, older, contact);
  }
}

void Physics::Tell(Body* own, Body* other, Contact contact) {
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
    const TSVector to = body.middle - from;
    const FP aside = ::Abs(to.x * direction.z - to.z * direction.x);
    if (aside > body.reach.x * ::Abs(direction.z) + body.reach.z * ::Abs(direction.x) + surface) return;
    const TSVector start = -Into(body.axes, to), way = Into(body.axes, direction);
    TSVector normal = -way;
    const FP distance = body.radius > 0 ? EnterCapsule(start, way, body.half.y, body.radius, normal)
                                        : EnterBox(start, way, body.half, normal);
    if (distance == miss || distance > length) return;
    hits.push_back({&body, distance, from + direction * distance, OutOf(body.axes, normal)});
  };
  const TSVector end = from + direction * length;
  const Body::Bounds bounds(Least(from, end) - margin, Most(from, end) + margin);
  const auto testCell = [&](const Cell& cell) {
    for (Body* const body : cell.bodies) {
      if (body->bounds.Meets(bounds)) test(*body);
    }
  };

  // Cell by cell along the ray, in steps on the axis on which it goes farther.
  const bool alongX = ::Abs(direction.x) >= ::Abs(direction.z);
  const FP start = alongX ? from.x : from.z, startAside = alongX ? from.z : from.x;
  const FP slope = alongX ? direction.z / direction.x : direction.x / direction.z;
  const FP low = Min(start, alongX ? end.x : end.z) - margin.x, high = Max(start, alongX ? end.x : end.z) + margin.x;
  if (high - low >= 128) {  // all of the grid, and more
    for (const auto& row : grid) std::ranges::for_each(row, testCell);
  } else {
    for (int64_t step = low.raw >> 33; step <= high.raw >> 33; ++step) {
      const FP a = startAside + (Max(low, step * 2) - start) * slope;
      const FP b = startAside + (Min(high, step * 2 + 2) - start) * slope;
      const int64_t last = (Max(a, b) + margin.x).raw >> 33;
      for (int64_t aside = (Min(a, b) - margin.x).raw >> 33; aside <= last; ++aside) {
        testCell(alongX ? grid[aside & 63][step & 63] : grid[step & 63][aside & 63]);
      }
    }
  }
  std::ranges::sort(hits, [](const RayHit& a, const RayHit& b) {
    return a.distance != b.distance ? a.distance < b.distance : a.body->number < b.body->number;
  });
  const auto same = [](const RayHit& a, const RayHit& b) { return a.body == b.body; };  // who stands in several cells
  hits.erase(std::unique(hits.begin(), hits.end(), same), hits.end());
  return hits;
}
