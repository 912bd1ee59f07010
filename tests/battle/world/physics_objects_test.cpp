#include "battle/world/physics_objects.h"

#include <gmock/gmock.h>

#include <set>

#include "battle/bullet/hopping_bullet.h"
#include "battle/world/math_utils.h"
#include "platform/failure.h"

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
  TSVector point;
  bool disposesAtOnce = false;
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
  Thing& Add(int id, TSVector position, Ref<CustomTSCollider> collider = Make<CustomTSBoxCollider>()) {
    const auto thing = Make<Thing>();
    thing->GoLogic = Make<LogicGo>(id);
    thing->GoLogic->BindEntity(*thing);
    thing->GoLogic->AddComponent(thing->transform);
    thing->GoLogic->AddComponent(Make<CustomTSRigidBody>());
    thing->GoLogic->AddComponent(collider);
    thing->GoLogic->AddBody(*world);
    thing->GoLogic->SetLayer(id);
    thing->SetPosition(position);
    things.push_back(thing);
    return *thing;
  }
  std::vector<int> HitIDs(TSVector from, TSVector direction, uint32_t layers, const BaseEntity* ignore = nullptr) {
    std::vector<int> ids;
    for (const auto& hit : world->RaycastAll(from, direction, 10, layers, ignore)) ids.push_back(hit.gameObject->ID);
    return ids;
  }
};

TEST_F(PhysicsObjectsTest, TellsEntitiesWhatTheyTouchUntilTheirBodyIsRemoved) {
  Thing &a = Add(1, {}), &b = Add(2, {0.8_fp, 0, 0}), &c = Add(3, {0, 0, 0.9_fp});
  a.disposesAtOnce = true;  // a loses its body while it is told of b, so c hears nothing of a
  world->UpdateStep();
  EXPECT_THAT(a.touchedIDs, ElementsAre(2));
  EXPECT_THAT(b.touchedIDs, ElementsAre(3));
  EXPECT_THAT(c.touchedIDs, ElementsAre(2));
  EXPECT_EQ(a.Position(), TSVector::zero);  // the entity has a place without a body, too
  c.SetPosition({0, 0, 5});
  world->UpdateStep();
  EXPECT_THAT(b.touchedIDs, ElementsAre(3, -3));
  EXPECT_GE(b.point.x, 0.3_fp);
}

TEST_F(PhysicsObjectsTest, MovesTheNewBodyWhenTheOldOneHasBeenFreed) {
  Thing& thing = Add(1, {});
  thing.GoLogic = Make<LogicGo>(2);
  thing.GoLogic->AddComponent(thing.transform);
  thing.GoLogic->AddComponent(Make<CustomTSBoxCollider>());
  thing.GoLogic->AddBody(*world);
  worldDeletionList.DeleteAll();
  thing.SetPosition({0, 0, 5});
  EXPECT_THAT(HitIDs({0, 0, 3}, TSVector::forward, ~0U), ElementsAre(2));
}

TEST_F(PhysicsObjectsTest, MovesAndScalesBoxesButOnlyMovesCapsules) {
  const auto box = Make<CustomTSBoxCollider>();
  const auto capsule = Make<CustomTSCapsuleCollider>();
  const auto cone = Make<CustomTSConeCollider>();
  capsule->SetRadius(0.5_fp), capsule->SetLength(1);
  cone->SetRadius(0.5_fp), cone->SetLength(3);
  Thing &boxed = Add(1, {0, 0, 5}, box), &round = Add(2, {5, 0, 0}, capsule);
  EXPECT_THAT(HitIDs({}, TSVector::forward, 2), ElementsAre(1));
  EXPECT_THAT(HitIDs({}, TSVector::forward, 4), ElementsAre());
  EXPECT_THAT(HitIDs({}, TSVector::forward, 2, &boxed), ElementsAre());

  box->SetCenter({2, 0, 0});
  EXPECT_THAT(HitIDs({}, TSVector::forward, 2), ElementsAre());
  EXPECT_THAT(HitIDs({2, 0, 0}, TSVector::forward, 2), ElementsAre(1));
  EXPECT_EQ(boxed.Position(), (TSVector{0, 0, 5}));
  for (Thing* const thing : {&boxed, &round}) {
    thing->transform->SetScale(TSVector::one * 3);
    thing->transform->FrameTick();
  }
  EXPECT_EQ(box->BoundsMin(), (TSVector{4.5_fp, -1.5_fp, 3.5_fp}));  // its centre is scaled, too
  EXPECT_EQ(capsule->BoundsMin(), (TSVector{4.5_fp, -1, -0.5_fp}));  // a capsule keeps its size
  box->SetSize({1, 1, 2});
  EXPECT_EQ(box->BoundsMax(), (TSVector{7.5_fp, 1.5_fp, 8}));
  Add(3, {}, cone);
  EXPECT_EQ(cone->BoundsMax(), (TSVector{0.5_fp, 1.5_fp, 0.5_fp}));  // its whole height is 3
}

TEST_F(PhysicsObjectsTest, TurnsAndMovesTransformsOnTheirOwnAxes) {
  Thing& thing = Add(1, {1, 0, 0});
  CustomTSTransform& transform = *thing.transform;
  transform.LookAt({4, 0, 0});
  EXPECT_EQ(transform.EulerAngles(), (TSVector{0, 90, 0}));
  transform.Translate(TSVector::forward * 2);
  EXPECT_LT((transform.Position() - TSVector{3, 0, 0}).Length(), 0.000001_fp);
  transform.Rotate({0, 45, 0});
  EXPECT_EQ(transform.GetAngle(), 135);
  transform.RotateAround({}, TSVector::up, 90);
  EXPECT_LT((transform.Position() - TSVector{0, 0, -3}).Length(), 0.000001_fp);
  EXPECT_EQ(transform.GetAngle(), 225);
  EXPECT_EQ(ExcuteReboundWallRedLine(transform), -225);
  EXPECT_EQ(MathUtils::CalcValueByStrOp(7, 2, "%"), 9);  // an unknown operator adds
  EXPECT_EQ(MathUtils::CalcValueByStrOp(7, 2, "/"), 3.5_fp);
}

TEST(CollisionConfig, HasAFlagForEachPairOfLayers) {
  std::set<std::string> files;
  for (int a = 0; a < 30; ++a) {
    for (int b = a; b < 30; ++b) {
      CustomPhysicsConfig config;
      config.physics2DEnabled = false;
      config.IgnoreLayerCollision(b, a);
      files.insert(config.ToBytes());
      const auto read = CustomPhysicsConfig::Read(config.ToBytes());
      EXPECT_TRUE(read.GetIgnoreLayerCollision(a, b) && read.GetIgnoreLayerCollision(b, a));
    }
  }
  EXPECT_EQ(files.size(), 465u);           // pairs of 30 layers
  EXPECT_EQ(files.begin()->size(), 522u);  // 516 flags, and 6 bytes before them
  EXPECT_THROW(CustomPhysicsConfig::Read(std::string(521, 1)), Failure);
  EXPECT_THROW(CustomPhysicsConfig::Read(""), Failure);
}

}  // namespace
