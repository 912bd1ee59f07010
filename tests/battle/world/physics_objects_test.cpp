#include "battle/world/physics_objects.h"

#include <gmock/gmock.h>

#include "battle/bullet/hopping_bullet.h"
#include "battle/world/math_utils.h"
#include "platform/failure.h"
#include "shell/app/layers.h"

using testing::ElementsAre;

namespace {

// An entity that notes the ids of the bodies that it touches, and with a minus those that it doesn't touch any more.
struct Thing : BaseEntity {
  void OnCustomCollisionEnter(const CustomTSCollision& col) override {
    touchedIDs.push_back(col.gameObject->ID);
    point = col.GetContactPoint().point;
    if (disposesAtOnce) DisposeLogicGo();
  }
  void OnCustomCollisionExit(const CustomTSCollision& col) override { touchedIDs.push_back(-col.gameObject->ID); }
  std::vector<int> touchedIDs;
  TSVector point;               // of the last contact
  bool disposesAtOnce = false;  // gives up its body as soon as it touches something
};

struct PhysicsObjectsTest : testing::Test {
  const Ref<CustomPhysicsWorldManager> world = Make<CustomPhysicsWorldManager>(CustomPhysicsConfig());
  std::vector<Ref<Thing>> things;

  ~PhysicsObjectsTest() override {
    things.clear();
    worldDeletionList.DeleteAll();  // frees the things, which are only listed there so far
  }
  // Each body has a layer of its own, which has the number of its id. Only rays look at the layers.
  void GiveBody(Thing& thing, int id, const Ref<CustomTSCollider>& collider) {
    thing.GoLogic = Make<LogicGo>(id);
    thing.Body()->BindEntity(thing);
    thing.Body()->AddComponent(thing.transform);
    thing.Body()->AddComponent(Make<CustomTSRigidBody>());
    thing.Body()->AddComponent(collider);
    thing.Body()->AddBody(*world);
    thing.Body()->SetLayer(id);
  }
  // Without a collider, the body is a box with edges of 1 m.
  Thing& Add(int id, TSVector position, const Ref<CustomTSCollider>& collider = Make<CustomTSBoxCollider>()) {
    const auto thing = Make<Thing>();
    GiveBody(*thing, id, collider);
    thing->SetPosition(position);
    things.push_back(thing);
    return *thing;
  }
  static constexpr uint32_t allLayers = ~0U;
  // The bodies that a ray along +z hits, which is 10 m long.
  std::vector<int> HitIDs(TSVector from, uint32_t layers = allLayers, const BaseEntity* ignore = nullptr) {
    std::vector<int> ids;
    for (const auto& hit : world->RaycastAll(from, TSVector::forward, 10, layers, ignore)) {
      ids.push_back(hit.gameObject->ID);
    }
    return ids;
  }
};

TEST_F(PhysicsObjectsTest, TellsEntitiesWhatTheyTouchAndWhenTheyPart) {
  Thing &a = Add(1, {}), &b = Add(2, {0.8_fp, 0, 0});
  world->UpdateStep();
  EXPECT_THAT(a.touchedIDs, ElementsAre(2));
  EXPECT_THAT(b.touchedIDs, ElementsAre(1));
  // Each gets the point on its own surface. The boxes overlap from 0.3 to 0.5.
  EXPECT_EQ(a.point, (TSVector{0.5_fp, 0, 0}));
  EXPECT_EQ(b.point, (TSVector{0.3_fp, 0, 0}));
  b.SetPosition({0, 0, 5});
  world->UpdateStep();
  EXPECT_THAT(a.touchedIDs, ElementsAre(2, -2));
}

TEST_F(PhysicsObjectsTest, TellsNobodyOfABodyThatWasRemovedInTheSameStep) {
  Thing &a = Add(1, {}), &b = Add(2, {0.8_fp, 0, 0}), &c = Add(3, {0, 0, 0.9_fp});  // each touches both others
  a.disposesAtOnce = true;  // at its contact with b, which is older than c and comes first
  world->UpdateStep();
  EXPECT_THAT(a.touchedIDs, ElementsAre(2));
  EXPECT_THAT(b.touchedIDs, ElementsAre(3));
  EXPECT_THAT(c.touchedIDs, ElementsAre(2));
  EXPECT_EQ(a.Position(), TSVector::zero);  // the entity has a position without a body, too
}

// Both bodies have the entity's transform, one after the other. The end of the first one must not detach it.
TEST_F(PhysicsObjectsTest, MovesTheNewBodyWhenTheOldOneHasBeenFreed) {
  Thing& thing = Add(1, {});
  GiveBody(thing, 2, Make<CustomTSBoxCollider>());
  worldDeletionList.DeleteAll();  // frees the first body
  thing.SetPosition({0, 0, 5});
  EXPECT_THAT(HitIDs({0, 0, 3}), ElementsAre(2));
}

TEST_F(PhysicsObjectsTest, CastsRaysThroughOtherLayersAndTheIgnoredBody) {
  const Thing& near = Add(1, {0, 0, 3});
  Add(2, {0, 0, 6});
  EXPECT_THAT(HitIDs({}), ElementsAre(1, 2));
  EXPECT_THAT(HitIDs({}, LayerMask(2)), ElementsAre(2));
  EXPECT_THAT(HitIDs({}, allLayers, &near), ElementsAre(2));
}

TEST_F(PhysicsObjectsTest, MovesABodyWithTheCenterOfItsCollider) {
  const auto box = Make<CustomTSBoxCollider>();
  const Thing& thing = Add(1, {0, 0, 5}, box);
  box->SetCenter({2, 0, 0});
  EXPECT_THAT(HitIDs({}), ElementsAre());
  EXPECT_THAT(HitIDs({2, 0, 0}), ElementsAre(1));
  EXPECT_EQ(thing.Position(), (TSVector{0, 0, 5}));  // the entity itself stays
}

// A character's capsule is created with its scaled size already.
TEST_F(PhysicsObjectsTest, ScalesTheCentersOfAllBodiesButOnlyTheSizesOfBoxes) {
  const auto box = Make<CustomTSBoxCollider>();
  const auto capsule = Make<CustomTSCapsuleCollider>();
  capsule->SetRadius(0.5_fp), capsule->SetLength(1);
  const Thing* const scaledThings[] = {&Add(1, {0, 0, 5}, box), &Add(2, {5, 0, 0}, capsule)};
  box->SetCenter({0, 2, 0}), capsule->SetCenter({0, 2, 0});
  for (const Thing* const thing : scaledThings) {
    thing->transform->SetScale(TSVector::one * 3);
    thing->transform->FrameTick();  // the body gets the new scale with the next frame
  }
  // Both centers are at a height of 6 now. The box has edges of 3 m.
  EXPECT_EQ(box->BoundsMin(), (TSVector{-1.5_fp, 4.5_fp, 3.5_fp}));
  // The capsule still has a radius of 0.5 m, and a height of 2 m with its round ends.
  EXPECT_EQ(capsule->BoundsMin(), (TSVector{4.5_fp, 5, -0.5_fp}));

  box->SetSize({1, 1, 2});  // is scaled to 3, 3, 6
  EXPECT_EQ(box->BoundsMax(), (TSVector{1.5_fp, 7.5_fp, 8}));
}

TEST_F(PhysicsObjectsTest, MakesConesAsHighAsTheirLength) {
  const auto cone = Make<CustomTSConeCollider>();
  cone->SetRadius(0.5_fp), cone->SetLength(3);
  Add(1, {}, cone);
  EXPECT_EQ(cone->BoundsMax(), (TSVector{0.5_fp, 1.5_fp, 0.5_fp}));
}

// Rotations are rounded a little.
bool IsClose(TSVector a, TSVector b) { return a.DistanceTo(b) < 0.000001_fp; }

TEST_F(PhysicsObjectsTest, MovesAndRotatesTransformsOnTheirOwnAxes) {
  CustomTSTransform& transform = *Add(1, {1, 0, 0}).transform;
  transform.LookAt({4, 0, 0});
  EXPECT_EQ(transform.EulerAngles(), (TSVector{0, 90, 0}));  // along +x
  transform.Translate(TSVector::forward * 2);
  EXPECT_TRUE(IsClose(transform.Position(), {3, 0, 0}));
  transform.Rotate({90, 0, 0});  // around the axis to its right. The same rotation around the world's x changes nothing
  EXPECT_TRUE(IsClose(transform.Forward(), {0, -1, 0}));
}

TEST_F(PhysicsObjectsTest, RotatesTransformsAroundAPoint) {
  CustomTSTransform& transform = *Add(1, {3, 0, 0}).transform;
  transform.RotateAround({1, 0, 0}, TSVector::up, 90);
  EXPECT_TRUE(IsClose(transform.Position(), {1, 0, -2}));
  EXPECT_EQ(transform.GetAngle(), 90);
}

TEST_F(PhysicsObjectsTest, BouncesBulletsAsIfEachWallFacedAlongX) {
  CustomTSTransform& bullet = *Add(1, {}).transform;
  bullet.LookAt({1, 0, 1});
  EXPECT_EQ(ExcuteReboundWallRedLine(bullet), -45);  // the new heading
}

// The formulas of buffs name their operators.
TEST(MathUtils, AddsIfTheOperatorIsUnknown) {
  EXPECT_EQ(MathUtils::CalcValueByStrOp(7, 2, "%"), 9);
  EXPECT_EQ(MathUtils::CalcValueByStrOp(7, 2, "/"), 3.5_fp);
}

TEST(CollisionConfig, HasAFlagForEachPairOfLayers) {
  constexpr int layers = 30;
  std::size_t position = 6;  // of the flag in the file. In front of the flags are two bools, and their number
  for (int a = 0; a < layers; ++a) {
    for (int b = a; b < layers; ++b) {
      CustomPhysicsConfig config;
      config.physics2DEnabled = false;  // otherwise no flag counts
      EXPECT_FALSE(config.GetIgnoreLayerCollision(a, b));
      config.IgnoreLayerCollision(b, a);
      const std::string file = config.ToBytes();
      EXPECT_EQ(file.find('\1', 6), position++);
      const auto read = CustomPhysicsConfig::Read(file);
      EXPECT_TRUE(read.GetIgnoreLayerCollision(a, b) && read.GetIgnoreLayerCollision(b, a));
    }
  }
}

TEST(CollisionConfig, RefusesDamagedFiles) {
  std::string file = CustomPhysicsConfig().ToBytes();
  EXPECT_EQ(file.size(), 6u + 516u);  // the file has more flags than there are pairs
  EXPECT_THROW(CustomPhysicsConfig::Read(file.substr(0, 521)), Failure);
  EXPECT_THROW(CustomPhysicsConfig::Read(""), Failure);
  file[5] = 1;  // the highest byte of the number of flags: 16 million
  EXPECT_THROW(CustomPhysicsConfig::Read(file), Failure);
}

}  // namespace
