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

class PhysicsTest : public testing::Test, public ContactListener {
 protected:
  ~PhysicsTest() override {
    names.clear();
    worldDeletionList.DeleteAll();
  }

  Body& AddBody(const std::string& name, bool fixed = false, int layer = 1) {
    const Ref<Body> body = Make<Body>(this, layer, fixed);
    body->SetBox(TSVector::one);
    world.Add(*body);
    names[name] = body;
    return *body;
  }
  void Remove(const std::string& name) {
    world.Remove(*names[name]);
    names.erase(name);
  }

  std::string NameOf(const Body& body) {
    for (const auto& [name, other] : names) {
      if (other.Get() == &body) return name;
    }
    return "?";
  }
  void OnContact(Body& own, Body& other, Contact contact) override {
    contactLog +=
        NameOf(own) + "+-"[contact == Contact::Exit] + (contact == Contact::Stay ? "+" : "") + NameOf(other) + ' ';
    if (hook) hook(own, other);
  }
  std::string Step() {
    contactLog.clear();
    world.Step();
    return contactLog;
  }
  std::size_t CountPairs() const {  // that touch, if all bodies are unturned boxes at the same height
    std::size_t pairs = 0;
    for (const auto& [nameA, a] : names) {
      for (const auto& [nameB, b] : names) {
        pairs += nameA < nameB && !(a->isStatic && b->isStatic) && a->BoundsMin().x <= b->BoundsMax().x &&
                 b->BoundsMin().x <= a->BoundsMax().x && a->BoundsMin().z <= b->BoundsMax().z &&
                 b->BoundsMin().z <= a->BoundsMax().z;
      }
    }
    return pairs;
  }

  Physics world;
  std::map<std::string, Ref<Body>> names;
  std::string contactLog;  // "a+b": a is told that it meets b; "a++b": that they still touch; "a-b": that they part
  std::function<void(Body&, Body&)> hook;
};

TEST_F(PhysicsTest, TellsBothBodiesOfAPairAndTheOlderOneFirst) {
  Body& c = AddBody("c");
  Body& a = AddBody("a", false, 5);
  AddBody("b", true);
  AddBody("wall", true);  // touches b, which is fixed, too: no report
  a.SetPosition({1, 0, 0});
  c.SetPosition({-1, 0, 0});
  EXPECT_EQ(Step(), "c+b b+c c+wall wall+c a+b b+a a+wall wall+a ");  // surfaces that only just meet do touch
  a.SetPosition({5, 0, 0});
  EXPECT_EQ(Step(), "c++b b++c c++wall wall++c a-b b-a a-wall wall-a ");
  c.layer = 9;  // has no effect on contacts
  EXPECT_EQ(Step(), "c++b b++c c++wall wall++c ");
}

TEST_F(PhysicsTest, AListenerMayAddMoveAndRemoveBodiesAndThrow) {
  Body& a = AddBody("a");
  AddBody("b");
  AddBody("c");
  hook = [&](Body& own, Body&) {
    if (&own != &a || names.contains("d")) return;
    Remove("b");
    AddBody("d");
    a.SetPosition({9, 0, 0});
  };
  EXPECT_EQ(Step(), "a+b a+c c+a ");
  hook = {};
  EXPECT_EQ(Step(), "a-c c-a c+d d+c ");
  hook = [](Body&, Body&) { throw std::runtime_error("broken hook"); };
  EXPECT_EQ(Step(), "c++d d++c ");  // the second one is told although the first has thrown
  EXPECT_EQ(TakeFailures().size(), 2u);
}

TEST_F(PhysicsTest, ANewShapeOrPlaceTakesEffectAtOnce) {
  Body& a = AddBody("a");
  Body& b = AddBody("b");
  b.SetPosition({3, 0, 0});
  EXPECT_EQ(Step(), "");
  a.SetBox({5, 1, 1});
  EXPECT_EQ(Step(), "a+b b+a ");
  a.SetRotation(Rotation::Euler(0, 90, 0));
  EXPECT_EQ(Step(), "a-b b-a ");
  b.SetPosition({0, 0, 3});
  b.SetCapsule(2, 0.5_fp);
  EXPECT_EQ(Step(), "a+b b+a ");
  const ContactPoint touch = a.GetContactPoint(b);
  EXPECT_LT(ToDouble((touch.point - TSVector{0, 0, 2.5_fp}).Length()), 1e-6);
  EXPECT_LT(ToDouble((touch.normal - TSVector::forward).Length()), 1e-6);
  EXPECT_EQ(world.CastRay({0, 0, 9}, {0, 0, -1}, 10, 2).front().distance, 5.5_fp);
}

// Compares the physics with a slow but simple method. A point is moved to the nearest place of one body, then to that
// of the other, and so on. After many rounds it shows how wide the gap between the two bodies is.
TEST_F(PhysicsTest, TurnedBoxesAndCapsulesTouchIfThereIsNoGapBetweenThem) {
  std::mt19937 random(3);
  const auto any = [&](int low, int high) { return FP(int(low + int(random() % uint32_t(high - low)))) / 100; };
  int touching = 0, apart = 0;
  Body& a = AddBody("a");
  Body& b = AddBody("b");
  for (int i = 0; i < 2000; ++i) {
    double reach = 0;
    std::vector<std::function<void(double(&)[3])>> pull;  // moves a point to the nearest one of the body's core
    for (Body* body : {&a, &b}) {
      const TSVector middle{any(-150, 150), any(-150, 150), any(-150, 150)};
      const Rotation turn = Rotation::Euler(any(0, 36000), any(0, 36000), any(0, 36000));
      TSVector half{any(0, 150), any(0, 150), any(0, 150)};
      body->SetPosition(middle), body->SetRotation(turn);
      if (random() % 2) {
        const FP radius = any(1, 100);
        body->SetCapsule(half.y * 2, radius), reach += ToDouble(radius);
        half = {0, half.y, 0};
      } else {
        body->SetBox(half * 2);
      }
      const TSVector axes[] = {turn * TSVector::right, turn * TSVector::up, turn * TSVector::forward};
      const double size[] = {ToDouble(half.x), ToDouble(half.y), ToDouble(half.z)};
      pull.push_back([=](double(&point)[3]) {
        const double from[] = {point[0] - ToDouble(middle.x), point[1] - ToDouble(middle.y),
                               point[2] - ToDouble(middle.z)};
        point[0] = ToDouble(middle.x), point[1] = ToDouble(middle.y), point[2] = ToDouble(middle.z);
        for (int k = 0; k < 3; ++k) {
          const double axis[] = {ToDouble(axes[k].x), ToDouble(axes[k].y), ToDouble(axes[k].z)};
          const double along = from[0] * axis[0] + from[1] * axis[1] + from[2] * axis[2];
          for (int n = 0; n < 3; ++n) point[n] += axis[n] * std::clamp(along, -size[k], size[k]);
        }
      });
    }
    double point[3] = {}, before[3] = {}, gap = 0;
    for (int n = 0; n < 1000; ++n) {
      pull[0](point);
      std::copy_n(point, 3, before);
      pull[1](point);
      gap = std::hypot(point[0] - before[0], point[1] - before[1], point[2] - before[2]);
    }
    if (std::abs(gap - reach) < 0.01) continue;  // too close to say
    const bool expected = gap < reach;
    (expected ? touching : apart)++;
    Step();
    EXPECT_EQ(world.TouchingPairCount(), expected ? 1u : 0u) << "case " << i << ": gap " << gap << ", reach " << reach;
  }
  EXPECT_GT(touching, 500);
  EXPECT_GT(apart, 500);
}

// Large worlds cover each cell of the grid several times.
TEST_F(PhysicsTest, FindsEachPairAndEachHitOnceInALargeWorld) {
  std::mt19937 random(5);
  const auto place = [&] {
    return TSVector{FP(int(random() % 20000) - 10000) / 80, 0, FP(int(random() % 20000)) / 80};
  };
  std::vector<Body*> bodies;
  for (int i = 0; i < 600; ++i) {
    Body& body = AddBody(std::to_string(i));
    body.SetBox({FP(int(random() % 900)) / 100, 1, FP(int(random() % 900)) / 100});
    body.SetPosition(place());
    bodies.push_back(&body);
  }
  const std::size_t pairs = CountPairs();
  Step();
  EXPECT_EQ(world.TouchingPairCount(), pairs);
  EXPECT_GT(pairs, 100u);

  std::size_t hits = 0;
  for (int i = 0; i < 2000; ++i) {
    const TSVector from = place();
    const FP heading = i % 10 ? FP(int(random() % 36000)) / 100 : FP(int(random() % 4) * 90);
    const TSVector way{Sin(heading), 0, Cos(heading)};
    const int length = i % 3 ? int(random() % 60) : 500;
    std::set<const Body*> expected, unsure, found;
    for (const Body* body : bodies) {
      double enter = 0, leave = length;
      bool along = false;
      const auto pass = [&](FP from, FP way, FP low, FP high) {
        const double a = ToDouble(low - from), b = ToDouble(high - from), speed = ToDouble(way);
        if (speed == 0) {
          along |= std::abs(std::min(-a, b)) < 1e-5;
          if (std::min(-a, b) < 0) leave = -1;
          return;
        }
        enter = std::max(enter, std::min(a / speed, b / speed)),
        leave = std::min(leave, std::max(a / speed, b / speed));
      };
      pass(from.x, way.x, body->BoundsMin().x, body->BoundsMax().x);
      pass(from.z, way.z, body->BoundsMin().z, body->BoundsMax().z);
      if (along || std::abs(leave - enter) < 1e-5)
        unsure.insert(body);
      else if (enter < leave)
        expected.insert(body);
    }
    FP last = 0;
    for (const RayHit& hit : world.CastRay(from, way, length, ~0u)) {
      EXPECT_GE(hit.distance, last);
      last = hit.distance;
      EXPECT_TRUE(found.insert(hit.body).second) << "twice";
    }
    for (const Body* body : unsure) found.erase(body);
    EXPECT_EQ(found, expected) << "ray " << i;
    hits += found.size();
  }
  EXPECT_GT(hits, 5000u);
}

TEST_F(PhysicsTest, FindsAllPairsAfterBodiesWereMovedResizedAndRemoved) {
  std::mt19937 random(9);
  const auto any = [&](int most) { return FP(int(random() % uint32_t(most))) / 64; };
  std::size_t pairs = 0;
  for (int change = 0; change < 5000; ++change) {
    const std::string name = std::to_string(random() % 100);
    if (!names.contains(name)) AddBody(name, random() % 2);
    switch (random() % 6) {
      case 0: Remove(name); break;
      case 1: names[name]->SetBox({any(600), 1, any(600)}); break;
      case 2: names[name]->SetPosition({any(3000) - 20, 0, any(3000) - 20}); break;
      default: names[name]->SetPosition(names[name]->Position() + TSVector{any(64) - 0.5_fp, 0, any(64) - 0.5_fp});
    }
    if (change % 20 != 0) continue;
    Step();
    ASSERT_EQ(world.TouchingPairCount(), CountPairs()) << "after change " << change;
    pairs += world.TouchingPairCount();
  }
  EXPECT_GT(pairs, 1000u);
}

TEST_F(PhysicsTest, ARayHitsOrMissesDependingOnItsStartLengthAndLayers) {
  Body& box = AddBody("box", true);
  box.SetBox({2, 2, 2});
  box.SetPosition({5, 0, 0});
  Body& pole = AddBody("pole", true, 2);
  pole.SetCapsule(2, 1);
  pole.SetPosition({0, 0, 5});
  const TSVector right = TSVector::right, forward = TSVector::forward, slant = TSVector{3, 0, 4} / 5;
  const struct {
    const char* what;
    TSVector from, direction;
    FP length;
    uint32_t layers;
    FP distance;  // -1 for no hit
    TSVector normal;
  } cases[] = {
      {"the near side", {0, 0, 0}, right, 10, 2, 4, -right},
      {"the length's very end", {0, 0, 0}, right, 4, 2, 4, -right},
      {"a little short", {0, 0, 0}, right, 3.999_fp, 2, -1, {}},
      {"another layer", {0, 0, 0}, right, 10, 4, -1, {}},
      {"no layer", {0, 0, 0}, right, 10, 0, -1, {}},
      {"no length", {5, 0, 0}, right, 0, 2, -1, {}},
      {"no direction", {5, 0, 0}, {}, 9, 2, -1, {}},
      {"from inside, the side that it heads against", {4.1_fp, 0, 0}, slant, 10, 2, 0, -right},
      {"from a surface inwards", {4, 0, 0}, slant, 10, 2, 0, -right},
      {"from a surface away", {4, 0, 0}, -slant, 10, 2, -1, {}},
      {"from a surface along it", {4, 0, 0}, forward, 10, 2, -1, {}},
      {"from the far surface out", {6, 0, 0}, right, 10, 2, -1, {}},
      {"the round side", {0, 0, 0}, forward, 10, 4, 4, -forward},
      {"a cap", {0, 9, 5}, -TSVector::up, 10, 4, 7, TSVector::up},
      {"over the cap", {0, 2.1_fp, 0}, forward, 10, 4, -1, {}},
      {"from inside a round body", {0.5_fp, 0, 5}, -right, 10, 4, 0, right},
      {"from its surface away", {1, 0, 5}, right, 10, 4, -1, {}},
      {"from its surface inwards", {1, 0, 5}, -right, 10, 4, 0, right},
  };
  for (const auto& c : cases) {
    const auto hits = world.CastRay(c.from, c.direction, c.length, c.layers);
    ASSERT_EQ(hits.size(), c.distance == -1 ? 0u : 1u) << c.what;
    if (hits.empty()) continue;
    EXPECT_LT(std::abs(ToDouble(hits[0].distance - c.distance)), 1e-8) << c.what;
    EXPECT_LT(ToDouble((hits[0].normal - c.normal).Length()), 1e-6) << c.what;
    EXPECT_LT(ToDouble((hits[0].point - c.from - c.direction * c.distance).Length()), 1e-6) << c.what;
  }
  AddBody("second", true).SetPosition({4.5_fp, 0, 0});  // the same surface: the older one comes first
  const auto both = world.CastRay({0, 0, 0}, right, 10, 2);
  ASSERT_EQ(both.size(), 2u);
  EXPECT_EQ(both[0].body, &box);
  EXPECT_EQ(world.CastRay({0, 0, 0}, right, 10, 2, &box).size(), 1u);
  EXPECT_EQ(world.CastRay({0, 0, 0}, right, 999'999, 2).size(), 2u);
  AddBody("next to the box", true, 3).SetPosition({5, 0, 1.5_fp});
  EXPECT_EQ(world.CastRay({0, 0, 1}, right, 10, 1 << 1 | 1 << 3).size(), 1u);  // along the seam
}

}  // namespace
