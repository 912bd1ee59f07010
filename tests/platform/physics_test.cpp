#include "platform/physics.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <random>
#include <set>

#include "platform/engine/space.h"
#include "support/failures.h"

using testing::ElementsAre;

namespace {

double ToDouble(FP a) { return double(a.raw) * 0x1p-32; }
Vector3 ToFloats(TSVector v) { return {v.x.ToFloat(), v.y.ToFloat(), v.z.ToFloat()}; }

constexpr int defaultLayer = 1;
constexpr uint32_t allLayers = ~0u;  // for rays

struct BodyOptions {
  bool isStatic = false;
  int layer = defaultLayer;
};

class PhysicsTest : public testing::Test, public ContactListener {
 protected:
  ~PhysicsTest() override {
    bodies.clear();
    worldDeletionList.DeleteAll();  // frees them, while this listener still exists
  }

  // A box at (0, 0, 0) with sides of length 1.
  Body& AddBody(const std::string& name, BodyOptions options = {}) {
    const Ref<Body> body = Make<Body>(this, options.layer, options.isStatic);
    body->SetBox(TSVector::one);
    world.Add(*body);
    bodies[name] = body;
    return *body;
  }
  void Remove(const std::string& name) {
    world.Remove(*bodies[name]);
    bodies.erase(name);
  }

  std::string NameOf(const Body& body) {
    for (const auto& [name, other] : bodies) {
      if (other.Get() == &body) return name;
    }
    return "?";
  }
  void OnContact(Body& own, Body& other, Contact contact) override {
    const char* const sign = contact == Contact::Enter ? "+" : contact == Contact::Stay ? "++" : "-";
    contactLog += NameOf(own) + sign + NameOf(other) + ' ';
    if (onContact) onContact(own, other);
  }
  // Returns what the listeners were told, in this order. "a+b": a begins to touch b; "a++b": a still touches b; "a-b":
  // a has parted from b.
  std::string Step() {
    contactLog.clear();
    world.Step();
    return contactLog;
  }

  Physics world;
  std::map<std::string, Ref<Body>> bodies;  // by name
  std::string contactLog;
  std::function<void(Body&, Body&)> onContact;  // may be empty
};

// --- contacts

TEST_F(PhysicsTest, TellsBothBodiesOfAPairAndTheOlderOneFirst) {
  Body& c = AddBody("c");
  Body& a = AddBody("a");
  AddBody("b", {.isStatic = true});
  AddBody("wall", {.isStatic = true});  // in the same place as b. But two static bodies don't report a contact
  a.SetPosition({1, 0, 0});
  c.SetPosition({-1, 0, 0});
  EXPECT_EQ(Step(), "c+b b+c c+wall wall+c a+b b+a a+wall wall+a ");  // the surfaces meet, and that is a contact
  a.SetPosition({5, 0, 0});
  EXPECT_EQ(Step(), "c++b b++c c++wall wall++c a-b b-a a-wall wall-a ");
}

TEST_F(PhysicsTest, LayersHaveNoEffectOnContacts) {
  AddBody("a", {.layer = 5});
  Body& b = AddBody("b", {.layer = 6});
  EXPECT_EQ(Step(), "a+b b+a ");
  b.layer = 9;
  EXPECT_EQ(Step(), "a++b b++a ");
}

TEST_F(PhysicsTest, AGhostTouchesNothingAndNoRayHitsIt) {
  Body& a = AddBody("a");
  AddBody("b");
  const auto countHits = [&] { return world.CastRay({0, 0, -5}, TSVector::forward, 9, allLayers).size(); };
  EXPECT_EQ(Step(), "a+b b+a ");
  EXPECT_EQ(countHits(), 2u);
  a.isGhost = true;
  EXPECT_EQ(Step(), "a-b b-a ");
  EXPECT_EQ(Step(), "");
  EXPECT_EQ(countHits(), 1u);
  a.isGhost = false;
  EXPECT_EQ(Step(), "a+b b+a ");
}

// A listener that remembers its contacts has to look itself whether a body still exists.
TEST_F(PhysicsTest, AListenerMayAddMoveAndRemoveBodiesAndHearsNoMoreOfARemovedOne) {
  Body& a = AddBody("a");
  AddBody("b");
  AddBody("c");
  onContact = [&](Body& own, Body&) {
    const bool isFirstCall = !bodies.contains("d");
    if (&own != &a || !isFirstCall) return;
    Remove("b");
    AddBody("d");
    a.SetPosition({9, 0, 0});
  };
  EXPECT_EQ(Step(), "a+b a+c c+a ");      // nothing more about b, and nothing about d yet
  EXPECT_EQ(Step(), "a-c c-a c+d d+c ");  // no "a-b"
}

TEST_F(PhysicsTest, AListenerThatThrowsDoesNotKeepOthersFromTheirCalls) {
  AddBody("a"), AddBody("b");
  onContact = [](Body&, Body&) { throw std::runtime_error("broken listener"); };
  EXPECT_EQ(Step(), "a+b b+a ");
  EXPECT_THAT(TakeFailures(), ElementsAre("contact: broken listener", "contact: broken listener"));
}

TEST_F(PhysicsTest, ANewShapeOrPlaceChangesTheContactsOfTheNextStep) {
  Body& a = AddBody("a");
  Body& b = AddBody("b");
  b.SetPosition({3, 0, 0});
  EXPECT_EQ(Step(), "");
  a.SetBox({5, 1, 1});  // from x = -2.5 to 2.5, and b begins at 2.5
  EXPECT_EQ(Step(), "a+b b+a ");
  a.SetRotation(Rotation::Euler(0, 90, 0));  // now from z = -2.5 to 2.5
  EXPECT_EQ(Step(), "a-b b-a ");
  b.SetPosition({0, 0, 3});
  EXPECT_EQ(Step(), "a+b b+a ");
}

TEST_F(PhysicsTest, AContactPointIsOnTheSurfaceWithANormalThatLeadsOut) {
  Body& a = AddBody("a");
  Body& b = AddBody("b");
  b.SetPosition({0, 0, 1});
  b.SetCapsule(2, 0.5_fp);  // upright; the radius is 0.5
  const ContactPoint contact = a.GetContactPoint(b);
  EXPECT_LT(ToDouble((contact.point - TSVector{0, 0, 0.5_fp}).Length()), 1e-6);
  EXPECT_LT(ToDouble((contact.normal - TSVector::forward).Length()), 1e-6);
}

// --- contacts of turned bodies, compared with a slow but simple method

// A box or a capsule: all points within the radius around its core. The core of a box is the box, and that of a capsule
// the line in its middle.
struct Shape {
  Vector3 middle, axes[3];
  float halfCore[3];  // half the size of the core along each axis
  float radius;

  Vector3 NearestCorePoint(Vector3 point) const {
    Vector3 nearest = middle;
    for (int i = 0; i < 3; ++i) {
      nearest = nearest + axes[i] * std::clamp((point - middle).Dot(axes[i]), -halfCore[i], halfCore[i]);
    }
    return nearest;
  }
};

// A point moves to the nearest point of one core, then to that of the other, and so on. After many rounds, it only
// jumps over the gap between the two.
float GapBetweenCores(const Shape& a, const Shape& b) {
  Vector3 pointOfA = a.middle, pointOfB;
  for (int round = 0; round < 1000; ++round) {
    pointOfB = b.NearestCorePoint(pointOfA);
    pointOfA = a.NearestCorePoint(pointOfB);
  }
  return (pointOfA - pointOfB).Length();
}

FP RandomHundredths(std::mt19937& random, int min, int max) {  // from min / 100 to max / 100
  return FP(min + int(random() % uint32_t(max - min))) / 100;
}

// Gives the body a random shape, size, place and rotation, and returns them.
Shape ChangeAtRandom(Body& body, std::mt19937& random) {
  const auto randomVector = [&](int min, int max) {
    const FP x = RandomHundredths(random, min, max), y = RandomHundredths(random, min, max);
    return TSVector{x, y, RandomHundredths(random, min, max)};
  };
  const TSVector middle = randomVector(-150, 150), angles = randomVector(0, 36000), half = randomVector(0, 150);
  const Rotation rotation = Rotation::Euler(angles.x, angles.y, angles.z);
  body.SetPosition(middle);
  body.SetRotation(rotation);
  Shape shape{.middle = ToFloats(middle),
              .axes = {ToFloats(rotation * TSVector::right), ToFloats(rotation * TSVector::up),
                       ToFloats(rotation * TSVector::forward)},
              .halfCore = {half.x.ToFloat(), half.y.ToFloat(), half.z.ToFloat()},
              .radius = 0};
  const bool isCapsule = random() % 2;
  if (isCapsule) {
    const FP radius = RandomHundredths(random, 1, 100);
    body.SetCapsule(half.y * 2, radius);
    shape.halfCore[0] = shape.halfCore[2] = 0;
    shape.radius = radius.ToFloat();
  } else {
    body.SetBox(half * 2);
  }
  return shape;
}

TEST_F(PhysicsTest, TurnedBoxesAndCapsulesTouchIfThereIsNoGapBetweenThem) {
  std::mt19937 random(3);
  int touchingCases = 0, apartCases = 0;
  Body& a = AddBody("a");
  Body& b = AddBody("b");
  for (int i = 0; i < 2000; ++i) {
    const Shape shapeA = ChangeAtRandom(a, random), shapeB = ChangeAtRandom(b, random);
    const float gap = GapBetweenCores(shapeA, shapeB) - shapeA.radius - shapeB.radius;
    const bool isTooCloseToTell = std::abs(gap) < 0.01f;
    if (isTooCloseToTell) continue;
    const bool shouldTouch = gap < 0;
    (shouldTouch ? touchingCases : apartCases)++;
    Step();
    EXPECT_EQ(world.TouchingPairCount(), shouldTouch ? 1u : 0u) << "case " << i << ": gap " << gap;
  }
  EXPECT_GT(touchingCases, 500);
  EXPECT_GT(apartCases, 500);
}

// --- worlds with many boxes, all at the same height and not turned

class BoxWorldTest : public PhysicsTest {
 protected:
  struct Box {  // as the test has placed it. So the expected results don't depend on the physics
    Body* body;
    double x = 0, z = 0, width = 1, depth = 1;
    void Resize(FP newWidth, FP newDepth) {
      body->SetBox({newWidth, 1, newDepth});
      width = ToDouble(newWidth), depth = ToDouble(newDepth);
    }
    void MoveTo(FP newX, FP newZ) {
      body->SetPosition({newX, 0, newZ});
      x = ToDouble(newX), z = ToDouble(newZ);
    }
  };
  Box& AddBox(const std::string& name, BodyOptions options = {}) {
    return boxes[name] = {.body = &AddBody(name, options)};
  }
  std::size_t CountTouchingPairs() const {
    constexpr double roundingError = 1e-6;
    std::size_t pairs = 0;
    for (auto a = boxes.begin(); a != boxes.end(); ++a) {
      for (auto b = std::next(a); b != boxes.end(); ++b) {
        const Box &first = a->second, &second = b->second;
        if (first.body->isStatic && second.body->isStatic) continue;
        pairs += std::abs(first.x - second.x) <= (first.width + second.width) / 2 + roundingError &&
                 std::abs(first.z - second.z) <= (first.depth + second.depth) / 2 + roundingError;
      }
    }
    return pairs;
  }
  std::map<std::string, Box> boxes;  // by name
};

TEST_F(BoxWorldTest, FindsAllPairsAfterBoxesWereMovedResizedAndRemoved) {
  std::mt19937 random(9);
  // Sums of such numbers are exact, so there are boxes whose sides just meet.
  const auto random64ths = [&](int max) { return FP(int(random() % uint32_t(max))) / 64; };
  std::size_t pairs = 0;
  for (int change = 0; change < 5000; ++change) {
    const std::string name = std::to_string(random() % 100);
    if (!boxes.contains(name)) AddBox(name, {.isStatic = random() % 2 == 1});
    Box& box = boxes[name];
    switch (random() % 6) {
      case 0:
        boxes.erase(name);
        Remove(name);
        break;
      case 1: box.Resize(random64ths(600), random64ths(600)); break;
      case 2: box.MoveTo(random64ths(3000) - 20, random64ths(3000) - 20); break;
      default: {  // a short way
        const TSVector place = box.body->Position();
        box.MoveTo(place.x + random64ths(64) - 0.5_fp, place.z + random64ths(64) - 0.5_fp);
      }
    }
    if (change % 20 != 0) continue;
    Step();
    ASSERT_EQ(world.TouchingPairCount(), CountTouchingPairs()) << "after change " << change;
    pairs += world.TouchingPairCount();
  }
  EXPECT_GT(pairs, 1000u);
}

// The physics divides the world into cells, which repeat after 128 m. So in this world, boxes far apart share cells.
class LargeWorldTest : public BoxWorldTest {
 protected:
  static constexpr int halfWidth = 125;
  LargeWorldTest() {
    for (int i = 0; i < 600; ++i) {
      Box& box = AddBox(std::to_string(i));
      box.Resize(RandomHundredths(random, 0, 900), RandomHundredths(random, 0, 900));
      box.MoveTo(RandomCoordinate(), RandomCoordinate());
    }
  }
  FP RandomCoordinate() { return RandomHundredths(random, -halfWidth * 100, halfWidth * 100); }
  std::mt19937 random{5};
};

TEST_F(LargeWorldTest, FindsEachPairOnce) {
  Step();
  EXPECT_EQ(world.TouchingPairCount(), CountTouchingPairs());
  EXPECT_GT(world.TouchingPairCount(), 100u);
}

// What happens to a ray at a box, computed in floating point.
enum class RayResult { Hits, Misses, Grazes };  // Grazes: rounding decides whether it hits
template <class Box>
RayResult CastRayAt(const Box& box, TSVector from, TSVector direction, double length) {
  double enter = 0, leave = length;  // the part of the ray that is inside the box
  bool runsAlongSide = false;
  const auto limitToSides = [&](double start, double speed, double middle, double size) {  // on one axis
    const double toFirstSide = middle - size / 2 - start, toSecondSide = middle + size / 2 - start;
    if (speed == 0) {
      const double depth = std::min(-toFirstSide, toSecondSide);  // below 0: outside
      runsAlongSide |= std::abs(depth) < 1e-5;
      if (depth < 0) leave = -1;
    } else {
      enter = std::max(enter, std::min(toFirstSide / speed, toSecondSide / speed));
      leave = std::min(leave, std::max(toFirstSide / speed, toSecondSide / speed));
    }
  };
  limitToSides(ToDouble(from.x), ToDouble(direction.x), box.x, box.width);
  limitToSides(ToDouble(from.z), ToDouble(direction.z), box.z, box.depth);
  if (runsAlongSide || std::abs(leave - enter) < 1e-5) return RayResult::Grazes;
  return enter < leave ? RayResult::Hits : RayResult::Misses;
}

TEST_F(LargeWorldTest, ARayHitsEachBoxInItsWayOnceAndTheNearestFirst) {
  std::size_t hitCount = 0;
  for (int i = 0; i < 2000; ++i) {
    const TSVector from{RandomCoordinate(), 0, RandomCoordinate()};
    const bool isParallelToAxis = i % 10 == 0;
    const FP heading = isParallelToAxis ? FP(int(random() % 4) * 90) : RandomHundredths(random, 0, 36000);
    const TSVector direction{Sin(heading), 0, Cos(heading)};
    const int length = i % 3 ? int(random() % 60) : 4 * halfWidth;  // some rays are longer than the cells repeat

    std::set<const Body*> hits;
    FP lastDistance = 0;
    for (const RayHit& hit : world.CastRay(from, direction, length, allLayers)) {
      EXPECT_GE(hit.distance, lastDistance);
      lastDistance = hit.distance;
      EXPECT_TRUE(hits.insert(hit.body).second) << "twice";
    }
    for (const auto& [name, box] : boxes) {
      const RayResult expected = CastRayAt(box, from, direction, length);
      if (expected == RayResult::Grazes) continue;
      EXPECT_EQ(hits.contains(box.body), expected == RayResult::Hits) << "ray " << i << ", box " << name;
    }
    hitCount += hits.size();
  }
  EXPECT_GT(hitCount, 5000u);
}

// --- rays

TEST_F(PhysicsTest, ARaySeesANewShapeOrPlaceAtOnce) {
  Body& body = AddBody("body");
  const auto distance = [&](int z) {  // from x = -10 to the body, or -1
    const auto hits = world.CastRay({-10, 0, z}, TSVector::right, 20, allLayers);
    return hits.empty() ? -1 : ToDouble(hits[0].distance);
  };
  EXPECT_DOUBLE_EQ(distance(0), 9.5);
  body.SetBox({8, 1, 1});
  EXPECT_DOUBLE_EQ(distance(0), 6);
  body.SetRotation(Rotation::Euler(0, 90, 0));
  EXPECT_NEAR(distance(0), 9.5, 1e-8);
  body.SetPosition({5, 0, 30});
  EXPECT_EQ(distance(0), -1);
  EXPECT_NEAR(distance(30), 14.5, 1e-8);
  body.SetCapsule(2, 1);  // upright; the radius is 1
  EXPECT_NEAR(distance(30), 14, 1e-8);
  Remove("body");
  EXPECT_EQ(distance(30), -1);
}

TEST_F(PhysicsTest, ARayHitsOrMissesDependingOnItsStartLengthAndLayers) {
  constexpr int boxLayer = 1, poleLayer = 2;
  constexpr uint32_t boxes = 1 << boxLayer, poles = 1 << poleLayer;  // layers that a ray can hit

  Body& box = AddBody("box", {.isStatic = true, .layer = boxLayer});
  box.SetBox({2, 2, 2});
  box.SetPosition({5, 0, 0});  // from x = 4 to 6
  Body& pole = AddBody("pole", {.isStatic = true, .layer = poleLayer});
  pole.SetCapsule(2, 1);
  pole.SetPosition({0, 0, 5});  // from z = 4 to 6, and from y = -2 to 2 with its caps

  const TSVector right = TSVector::right, forward = TSVector::forward, up = TSVector::up;
  const TSVector slant = TSVector{3, 0, 4} / 5;  // to the right and forward
  constexpr int noHit = -1;
  const struct {
    const char* what;
    TSVector from, direction;
    FP length;
    uint32_t layers;
    FP distance;  // expected, or noHit
    TSVector normal;
  } cases[] = {
      {"to the near side", {0, 0, 0}, right, 10, boxes, 4, -right},
      {"just long enough", {0, 0, 0}, right, 4, boxes, 4, -right},
      {"a little too short", {0, 0, 0}, right, 3.999_fp, boxes, noHit, {}},
      {"longer than any world", {0, 0, 0}, right, 999'999, boxes, 4, -right},
      {"for another layer", {0, 0, 0}, right, 10, poles, noHit, {}},
      {"for no layer", {0, 0, 0}, right, 10, 0, noHit, {}},
      {"without length", {5, 0, 0}, right, 0, boxes, noHit, {}},
      {"without direction", {5, 0, 0}, {}, 9, boxes, noHit, {}},
      // From inside, it hits at once, with the normal of the nearest side through which it could have come.
      {"from inside the box", {4.1_fp, 0, 0}, slant, 10, boxes, 0, -right},
      {"from inside the box, near another side", {5, 0, -0.9_fp}, slant, 10, boxes, 0, -forward},
      {"from its near side into the box", {4, 0, 0}, slant, 10, boxes, 0, -right},
      // A hero who stands at a wall can walk away from it, and along it.
      {"from its near side away", {4, 0, 0}, -slant, 10, boxes, noHit, {}},
      {"from its near side along the side", {4, 0, 0}, forward, 10, boxes, noHit, {}},
      {"from its far side away", {6, 0, 0}, right, 10, boxes, noHit, {}},
      {"to the round side of the pole", {0, 0, 0}, forward, 10, poles, 4, -forward},
      {"from above to its cap", {0, 9, 5}, -up, 10, poles, 7, up},
      {"over its cap", {0, 2.1_fp, 0}, forward, 10, poles, noHit, {}},
      {"from inside the pole", {0.5_fp, 0, 5}, -right, 10, poles, 0, right},
      {"from its round side away", {1, 0, 5}, right, 10, poles, noHit, {}},
      {"from its round side into the pole", {1, 0, 5}, -right, 10, poles, 0, right},
  };
  for (const auto& ray : cases) {
    const auto hits = world.CastRay(ray.from, ray.direction, ray.length, ray.layers);
    ASSERT_EQ(hits.size(), ray.distance == noHit ? 0u : 1u) << ray.what;
    if (hits.empty()) continue;
    EXPECT_LT(std::abs(ToDouble(hits[0].distance - ray.distance)), 1e-8) << ray.what;
    EXPECT_LT(ToDouble((hits[0].normal - ray.normal).Length()), 1e-6) << ray.what;
    EXPECT_LT(ToDouble((hits[0].point - ray.from - ray.direction * ray.distance).Length()), 1e-6) << ray.what;
  }
}

// A turn by 90 degrees has rounding errors, so the ray isn't quite parallel to the sides of the box.
TEST_F(PhysicsTest, ARayHitsABoxThatIsTurnedByARightAngle) {
  Body& body = AddBody("body");
  body.SetBox({2, 1, 1});
  for (const int angle : {0, 90, 180, 270}) {
    body.SetRotation(Rotation::Euler(0, angle, 0));
    const bool isAcross = angle % 180 != 0;  // its longer side is along the z axis
    for (const FP aside : {-0.4_fp, 0_fp, 0.4_fp}) {
      const auto hits = world.CastRay({-10, 0, aside}, TSVector::right, 20, allLayers);
      ASSERT_EQ(hits.size(), 1u) << angle << " degrees, " << ToDouble(aside) << " m aside";
      EXPECT_NEAR(ToDouble(hits[0].distance), isAcross ? 9.5 : 9, 1e-8) << angle;
    }
  }
}

TEST_F(PhysicsTest, ARayHitsTheOlderOfTwoBodiesAtTheSameDistanceFirst) {
  Body& older = AddBody("older");
  Body& younger = AddBody("younger");
  const auto hits = world.CastRay({-5, 0, 0}, TSVector::right, 10, allLayers);
  ASSERT_EQ(hits.size(), 2u);
  EXPECT_EQ(hits[0].body, &older);
  EXPECT_EQ(hits[1].body, &younger);
}

// The body that casts the ray is the exception.
TEST_F(PhysicsTest, ARayCanLeaveOutOneBody) {
  Body& own = AddBody("own");
  Body& other = AddBody("other");
  const auto hits = world.CastRay({0, 0, 0}, TSVector::right, 10, allLayers, &own);
  ASSERT_EQ(hits.size(), 1u);
  EXPECT_EQ(hits[0].body, &other);
}

TEST_F(PhysicsTest, NoRayGetsThroughBetweenTwoBoxesThatStandSideBySide) {
  AddBody("first");  // from z = -0.5 to 0.5
  AddBody("second").SetPosition({0, 0, 1});
  EXPECT_EQ(world.CastRay({-5, 0, 0.5_fp}, TSVector::right, 10, allLayers).size(), 1u);
}

}  // namespace
