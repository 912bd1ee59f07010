#include "battle/world/physics_objects.h"

#include <gmock/gmock.h>

#include <set>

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
  Ref<CustomPhysicsWorldManager> world = Make<CustomPhysicsWorldManager>(CustomPhysicsConfig());
  std::vector<Ref<Thing>> things;

  ~PhysicsObjectsTest() override {
    for (const auto& thing : things) thing->DisposeLogicGo();
    things.clear();
    world = nullptr;
    worldDeletionList.DeleteAll();
  }
  // A body on the layer with the number of its id. Without a collider, it is a box with edges of length 1.
  Thing& Add(int id, TSVector position, Ref<CustomTSCollider> collider = Make<CustomTSBoxCollider>()) {
    const auto thing = Make<Thing>();
    thing->GoLogic = Make<LogicGo>(id);
    thing->Body()->BindEntity(*thing);
    thing->Body()->AddComponent(thing->transform);
    thing->Body()->AddComponent(Make<CustomTSRigidBody>());
    thing->Body()->AddComponent(collider);
    thing->Body()->AddBody(*world);
    thing->Body()->SetLayer(id);
    thing->SetPosition(position);
    things.push_back(thing);
    return *thing;
  }
  static constexpr uint32_t allLayers = ~0U;
  // The bodies that a ray along +z hits, which is 10 long.
  std::vector<int> HitIDs(TSVector from, uint32_t layers = allLayers, const BaseEntity* ignore = nullptr) {
    std::vector<int> ids;
    for (const auto& hit : world->RaycastAll(from, TSVector::forward, 10, layers, ignore)) {
      ids.push_back(hit.gameObject->ID);
    }
    return ids;
  }
};

TEST_F(PhysicsObjectsTest, TellsEntitiesWhatTheyTouchUntilTheirBodyIsRemoved) {
  Thing &a = Add(1, {}), &b = Add(2, {0.8_fp, 0, 0}), &c = Add(3, {0, 0, 0.9_fp});  // each touches both others
  a.disposesAtOnce = true;  // at its contact with b, which comes first. So the others hear nothing of a
  world->UpdateStep();
  EXPECT_THAT(a.touchedIDs, ElementsAre(2));
  EXPECT_THAT(b.touchedIDs, ElementsAre(3));
  EXPECT_THAT(c.touchedIDs, ElementsAre(2));
  EXPECT_EQ(a.Position(), TSVector::zero);  // the entity has a place without a body, too
  EXPECT_GE(b.point.x, 0.3_fp);             // on the surface of b, which begins there

  c.SetPosition({0, 0, 5});
  world->UpdateStep();
  EXPECT_THAT(b.touchedIDs, ElementsAre(3, -3));  // b doesn't touch c any more
}

TEST_F(PhysicsObjectsTest, MovesTheNewBodyWhenTheOldOneHasBeenFreed) {
  Thing& thing = Add(1, {});
  thing.GoLogic = Make<LogicGo>(2);
  thing.Body()->AddComponent(thing.transform);
  thing.Body()->AddComponent(Make<CustomTSBoxCollider>());
  thing.Body()->AddBody(*world);
  worldDeletionList.DeleteAll();  // frees the first body
  thing.SetPosition({0, 0, 5});
  EXPECT_THAT(HitIDs({0, 0, 3}), ElementsAre(2));
}

TEST_F(PhysicsObjectsTest, CastsRaysThroughOtherLayersAndTheIgnoredBody) {
  const Thing& thing = Add(1, {0, 0, 5});
  EXPECT_THAT(HitIDs({}, LayerMask(1)), ElementsAre(1));
  EXPECT_THAT(HitIDs({}, LayerMask(2)), ElementsAre());
  EXPECT_THAT(HitIDs({}, LayerMask(1), &thing), ElementsAre());
}

TEST_F(PhysicsObjectsTest, MovesAndScalesBoxesButOnlyMovesCapsules) {
  const auto box = Make<CustomTSBoxCollider>();
  const auto capsule = Make<CustomTSCapsuleCollider>();
  capsule->SetRadius(0.5_fp), capsule->SetLength(1);
  Thing &boxed = Add(1, {0, 0, 5}, box), &round = Add(2, {5, 0, 0}, capsule);

  box->SetCenter({2, 0, 0});  // moves the body, but not the entity
  EXPECT_THAT(HitIDs({}), ElementsAre());
  EXPECT_THAT(HitIDs({2, 0, 0}), ElementsAre(1));
  EXPECT_EQ(boxed.Position(), (TSVector{0, 0, 5}));

  for (Thing* const thing : {&boxed, &round}) {
    thing->transform->SetScale(TSVector::one * 3);
    thing->transform->FrameTick();
  }
  // The box has edges of length 3 now. Its center is scaled, too: from 2 to 6.
  EXPECT_EQ(box->BoundsMin(), (TSVector{4.5_fp, -1.5_fp, 3.5_fp}));
  // The capsule still has a radius of 0.5, and a height of 2 with its round ends.
  EXPECT_EQ(capsule->BoundsMin(), (TSVector{4.5_fp, -1, -0.5_fp}));

  box->SetSize({1, 1, 2});  // is scaled to 3, 3, 6
  EXPECT_EQ(box->BoundsMax(), (TSVector{7.5_fp, 1.5_fp, 8}));
}

TEST_F(PhysicsObjectsTest, MakesConesAsHighAsTheirLength) {
  const auto cone = Make<CustomTSConeCollider>();
  cone->SetRadius(0.5_fp), cone->SetLength(3);
  Add(1, {}, cone);
  EXPECT_EQ(cone->BoundsMax(), (TSVector{0.5_fp, 1.5_fp, 0.5_fp}));
}

TEST_F(PhysicsObjectsTest, TurnsAndMovesTransformsOnTheirOwnAxes) {
  CustomTSTransform& transform = *Add(1, {1, 0, 0}).transform;
  const auto isAt = [&](TSVector place) { return transform.Position().DistanceTo(place) < 0.000001_fp; };
  transform.LookAt({4, 0, 0});
  EXPECT_EQ(transform.EulerAngles(), (TSVector{0, 90, 0}));  // along +x
  transform.Translate(TSVector::forward * 2);
  EXPECT_TRUE(isAt({3, 0, 0}));
  transform.Rotate({0, 45, 0});
  EXPECT_EQ(transform.GetAngle(), 135);
  transform.RotateAround({}, TSVector::up, 90);
  EXPECT_TRUE(isAt({0, 0, -3}));
  EXPECT_EQ(transform.GetAngle(), 225);
  EXPECT_EQ(ExcuteReboundWallRedLine(transform), -225);  // a bullet that flies like this bounces off a wall
}

TEST(MathUtils, AddsIfTheOperatorIsUnknown) {
  EXPECT_EQ(MathUtils::CalcValueByStrOp(7, 2, "%"), 9);
  EXPECT_EQ(MathUtils::CalcValueByStrOp(7, 2, "/"), 3.5_fp);
}

TEST(CollisionConfig, HasAFlagForEachPairOfLayers) {
  constexpr int layers = 30;
  std::set<std::string> files;
  for (int a = 0; a < layers; ++a) {
    for (int b = a; b < layers; ++b) {
      CustomPhysicsConfig config;
      config.physics2DEnabled = false;  // otherwise no flag counts
      config.IgnoreLayerCollision(b, a);
      files.insert(config.ToBytes());
      const auto read = CustomPhysicsConfig::Read(config.ToBytes());
      EXPECT_TRUE(read.GetIgnoreLayerCollision(a, b) && read.GetIgnoreLayerCollision(b, a));
    }
  }
  EXPECT_EQ(files.size(), 465u);           // 30 + 29 + 28 … pairs, and each has its own file
  EXPECT_EQ(files.begin()->size(), 522u);  // 516 flags, and 6 bytes before them
  const std::string onlyOnes(521, 1);      // claims to have 16 million flags
  EXPECT_THROW(CustomPhysicsConfig::Read(onlyOnes), Failure);
  EXPECT_THROW(CustomPhysicsConfig::Read(""), Failure);
}

}  // namespace
