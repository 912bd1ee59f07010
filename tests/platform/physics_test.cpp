#include "platform/physics.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <random>
#include <set>

#include "support/failures.h"

namespace {

double ToDouble(FP a) { return double(a.raw) * 0x1p-32; }

constexpr int defaultLayer = 1;

struct BodyOptions {
  bool isStatic = false;
  int layer = defaultLayer;
};

class PhysicsTest : public testing::Test, public ContactListener {
 protected:
  ~PhysicsTest() override {
    bodies.clear();
    worldDeletionList.DeleteAll();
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
  // The number of pairs that touch, if all bodies are boxes at the same height and not rotated.
  std::size_t CountPairs() const {
    std::size_t pairs = 0;
    for (const auto& [nameA, a] : bodies) {
      for (const auto& [nameB, b] : bodies) {
        pairs += nameA < nameB && !(a->isStatic && b->isStatic) && a->BoundsMin().x <= b->BoundsMax().x &&
                 b->BoundsMin().x <= a->BoundsMax().x && a->BoundsMin().z <= b->BoundsMax().z &&
                 b->BoundsMin().z <= a->BoundsMax().z;
      }
    }
    return pairs;
  }

  Physics world;
  std::map<std::string, Ref<Body>> bodies;  // by name
  std::string contactLog;
  std::function<void(Body&, Body&)> onContact;  // may be empty
};

TEST_F(PhysicsTest, TellsBothBodiesOfAPairAndTheOlderOneFirst) {
  Body& c = AddBody("c");
  Body& a = AddBody("a", {.layer = 5});
  AddBody("b", {.isStatic = true});
  AddBody("wall", {.isStatic = true});  // in the same place as b. But two static bodies don't report a contact
  a.SetPosition({1, 0, 0});
  c.SetPosition({-1, 0, 0});
  EXPECT_EQ(Step(), "c+b b+c c+wall wall+c a+b b+a a+wall wall+a ");  // the surfaces meet, and that is a contact
  a.SetPosition({5, 0, 0});
  EXPECT_EQ(Step(), "c++b b++c c++wall wall++c a-b b-a a-wall wall-a ");
  c.layer = 9;  // has no effect on contacts
  EXPECT_EQ(Step(), "c++b b++c c++wall wall++c ");
}

TEST_F(PhysicsTest, AListenerMayAddMoveAndRemoveBodiesAndThrow) {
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
  EXPECT_EQ(Step(), "a+b a+c c+a ");  // nothing more about b, and nothing about d yet
  onContact = {};
  EXPECT_EQ(Step(), "a-c c-a c+d d+c ");
  onContact = [](Body&, Body&) { throw std::runtime_error("broken listener"); };
  EXPECT_EQ(Step(), "c++d d++c ");  // d is told although the call for c has thrown
  EXPECT_EQ(TakeFailures().size(), 2u);
}

TEST_F(PhysicsTest, ANewShapeOrPlaceTakesEffectAtOnce) {
  Body& a = AddBody("a");
  Body& b = AddBody("b");
  b.SetPosition({3, 0, 0});
  EXPECT_EQ(Step(), "");
  a.SetBox({5, 1, 1});  // from x = -2.5 to 2.5, and b begins at 2.5
  EXPECT_EQ(Step(), "a+b b+a ");
  a.SetRotation(Rotation::Euler(0, 90, 0));  // now from z = -2.5 to 2.5
  EXPECT_EQ(Step(), "a-b b-a ");
  b.SetPosition({0, 0, 3});
  b.SetCapsule(2, 0.5_fp);
  EXPECT_EQ(Step(), "a+b b+a ");
  const ContactPoint contact = a.GetContactPoint(b);
  EXPECT_LT(ToDouble((contact.point - TSVector{0, 0, 2.5_fp}).Length()), 1e-6);
  EXPECT_LT(ToDouble((contact.normal - TSVector::forward).Length()), 1e-6);
  // From z = 9 to the far side of b at z = 3.5.
  EXPECT_EQ(world.CastRay({0, 0, 9}, {0, 0, -1}, 10, 1 << defaultLayer).front().distance, 5.5_fp);
}

// Compares the physics with a slow but simple method. A point is moved to the nearest point of one body's core, then to
// that of the other, and so on. After many rounds it shows how wide the gap between the two cores is. The bodies touch
// if their radii bridge the gap. (The core of a box is the box, and that of a capsule the line in its middle.)
TEST_F(PhysicsTest, TurnedBoxesAndCapsulesTouchIfThereIsNoGapBetweenThem) {
  std::mt19937 random(3);
  const auto randomHundredths = [&](int min, int max) {
    return FP(int(min + int(random() % uint32_t(max - min)))) / 100;
  };
  int touchingCases = 0, apartCases = 0;
  Body& a = AddBody("a");
  Body& b = AddBody("b");
  for (int i = 0; i < 2000; ++i) {
    double sumOfRadii = 0;
    std::vector<std::function<void(double(&)[3])>> moveToCore;  // for each body
    for (Body* body : {&a, &b}) {
      const TSVector middle{randomHundredths(-150, 150), randomHundredths(-150, 150), randomHundredths(-150, 150)};
      const Rotation rotation =
          Rotation::Euler(randomHundredths(0, 36000), randomHundredths(0, 36000), randomHundredths(0, 36000));
      TSVector half{randomHundredths(0, 150), randomHundredths(0, 150), randomHundredths(0, 150)};
      body->SetPosition(middle), body->SetRotation(rotation);
      const bool isCapsule = random() % 2;
      if (isCapsule) {
        const FP radius = randomHundredths(1, 100);
        body->SetCapsule(half.y * 2, radius), sumOfRadii += ToDouble(radius);
        half = {0, half.y, 0};
      } else {
        body->SetBox(half * 2);
      }
      const TSVector axes[] = {rotation * TSVector::right, rotation * TSVector::up, rotation * TSVector::forward};
      const double halfSize[] = {ToDouble(half.x), ToDouble(half.y), ToDouble(half.z)};
      moveToCore.push_back([=](double(&point)[3]) {
        const double fromMiddle[] = {point[0] - ToDouble(middle.x), point[1] - ToDouble(middle.y),
                                     point[2] - ToDouble(middle.z)};
        point[0] = ToDouble(middle.x), point[1] = ToDouble(middle.y), point[2] = ToDouble(middle.z);
        for (int k = 0; k < 3; ++k) {
          const double axis[] = {ToDouble(axes[k].x), ToDouble(axes[k].y), ToDouble(axes[k].z)};
          const double alongAxis = fromMiddle[0] * axis[0] + fromMiddle[1] * axis[1] + fromMiddle[2] * axis[2];
          for (int n = 0; n < 3; ++n) point[n] += axis[n] * std::clamp(alongAxis, -halfSize[k], halfSize[k]);
        }
      });
    }
    double point[3] = {}, pointOfA[3] = {}, gap = 0;
    for (int n = 0; n < 1000; ++n) {
      moveToCore[0](point);
      std::copy_n(point, 3, pointOfA);
      moveToCore[1](point);
      gap = std::hypot(point[0] - pointOfA[0], point[1] - pointOfA[1], point[2] - pointOfA[2]);
    }
    const bool isTooCloseToTell = std::abs(gap - sumOfRadii) < 0.01;
    if (isTooCloseToTell) continue;
    const bool shouldTouch = gap < sumOfRadii;
    (shouldTouch ? touchingCases : apartCases)++;
    Step();
    EXPECT_EQ(world.TouchingPairCount(), shouldTouch ? 1u : 0u)
        << "case " << i << ": gap " << gap << ", sum of radii " << sumOfRadii;
  }
  EXPECT_GT(touchingCases, 500);
  EXPECT_GT(apartCases, 500);
}

// The grid of the physics repeats after 128 units. This world is 250 units wide, so bodies far apart share cells.
TEST_F(PhysicsTest, FindsEachPairAndEachHitOnceInALargeWorld) {
  std::mt19937 random(5);
  const auto randomPlace = [&] {
    return TSVector{FP(int(random() % 20000) - 10000) / 80, 0, FP(int(random() % 20000)) / 80};
  };
  std::vector<Body*> boxes;
  for (int i = 0; i < 600; ++i) {
    Body& box = AddBody(std::to_string(i));
    box.SetBox({FP(int(random() % 900)) / 100, 1, FP(int(random() % 900)) / 100});
    box.SetPosition(randomPlace());
    boxes.push_back(&box);
  }
  const std::size_t pairs = CountPairs();
  Step();
  EXPECT_EQ(world.TouchingPairCount(), pairs);
  EXPECT_GT(pairs, 100u);

  std::size_t hitCount = 0;
  for (int i = 0; i < 2000; ++i) {
    const TSVector from = randomPlace();
    const bool isParallelToAxis = i % 10 == 0;
    const FP heading = isParallelToAxis ? FP(int(random() % 4) * 90) : FP(int(random() % 36000)) / 100;
    const TSVector direction{Sin(heading), 0, Cos(heading)};
    const int length = i % 3 ? int(random() % 60) : 500;  // 500: longer than the grid

    // Computes in floating point which boxes the ray hits. Where it only grazes a box, rounding decides.
    std::set<const Body*> expected, grazed;
    for (const Body* box : boxes) {
      double enter = 0, leave = length;  // the part of the ray that is inside the box
      bool runsAlongSide = false;
      const auto limitToSides = [&](FP from, FP direction, FP min, FP max) {
        const double toMin = ToDouble(min - from), toMax = ToDouble(max - from), speed = ToDouble(direction);
        if (speed == 0) {
          const double depth = std::min(-toMin, toMax);  // below 0: outside
          runsAlongSide |= std::abs(depth) < 1e-5;
          if (depth < 0) leave = -1;
          return;
        }
        enter = std::max(enter, std::min(toMin / speed, toMax / speed));
        leave = std::min(leave, std::max(toMin / speed, toMax / speed));
      };
      limitToSides(from.x, direction.x, box->BoundsMin().x, box->BoundsMax().x);
      limitToSides(from.z, direction.z, box->BoundsMin().z, box->BoundsMax().z);
      if (runsAlongSide || std::abs(leave - enter) < 1e-5)
        grazed.insert(box);
      else if (enter < leave)
        expected.insert(box);
    }

    std::set<const Body*> hits;
    FP lastDistance = 0;
    for (const RayHit& hit : world.CastRay(from, direction, length, ~0u)) {
      EXPECT_GE(hit.distance, lastDistance);
      lastDistance = hit.distance;
      EXPECT_TRUE(hits.insert(hit.body).second) << "twice";
    }
    for (const Body* box : grazed) hits.erase(box);
    EXPECT_EQ(hits, expected) << "ray " << i;
    hitCount += hits.size();
  }
  EXPECT_GT(hitCount, 5000u);
}

TEST_F(PhysicsTest, FindsAllPairsAfterBodiesWereMovedResizedAndRemoved) {
  std::mt19937 random(9);
  const auto random64ths = [&](int max) { return FP(int(random() % uint32_t(max))) / 64; };
  std::size_t pairs = 0;
  for (int change = 0; change < 5000; ++change) {
    const std::string name = std::to_string(random() % 100);
    if (!bodies.contains(name)) AddBody(name, {.isStatic = random() % 2 == 1});
    Body& body = *bodies[name];
    switch (random() % 6) {
      case 0: Remove(name); break;
      case 1: body.SetBox({random64ths(600), 1, random64ths(600)}); break;
      case 2: body.SetPosition({random64ths(3000) - 20, 0, random64ths(3000) - 20}); break;
      default: body.SetPosition(body.Position() + TSVector{random64ths(64) - 0.5_fp, 0, random64ths(64) - 0.5_fp});
    }
    if (change % 20 != 0) continue;
    Step();
    ASSERT_EQ(world.TouchingPairCount(), CountPairs()) << "after change " << change;
    pairs += world.TouchingPairCount();
  }
  EXPECT_GT(pairs, 1000u);
}

TEST_F(PhysicsTest, ARayHitsOrMissesDependingOnItsStartLengthAndLayers) {
  constexpr int boxLayer = 1, poleLayer = 2, neighbourLayer = 3;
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
      {"for another layer", {0, 0, 0}, right, 10, poles, noHit, {}},
      {"for no layer", {0, 0, 0}, right, 10, 0, noHit, {}},
      {"without length", {5, 0, 0}, right, 0, boxes, noHit, {}},
      {"without direction", {5, 0, 0}, {}, 9, boxes, noHit, {}},
      {"from inside the box", {4.1_fp, 0, 0}, slant, 10, boxes, 0, -right},
      {"from its near side into the box", {4, 0, 0}, slant, 10, boxes, 0, -right},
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

  // A second box begins at x = 4, too. At the same distance, the older body comes first.
  AddBody("second", {.isStatic = true, .layer = boxLayer}).SetPosition({4.5_fp, 0, 0});
  const auto both = world.CastRay({0, 0, 0}, right, 10, boxes);
  ASSERT_EQ(both.size(), 2u);
  EXPECT_EQ(both[0].body, &box);
  EXPECT_EQ(world.CastRay({0, 0, 0}, right, 10, boxes, &box).size(), 1u);
  EXPECT_EQ(world.CastRay({0, 0, 0}, right, 999'999, boxes).size(), 2u);

  // A ray exactly between two boxes that stand side by side hits one of them.
  AddBody("neighbour", {.isStatic = true, .layer = neighbourLayer}).SetPosition({5, 0, 1.5_fp});
  EXPECT_EQ(world.CastRay({0, 0, 1}, right, 10, boxes | 1 << neighbourLayer).size(), 1u);
}

}  // namespace
