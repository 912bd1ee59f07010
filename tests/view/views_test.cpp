// The views of all kinds of entities, their pools, and the camera: what the player sees of them in a battle. The logic
// core doesn't run here: the tests add the entities, and publish their positions (`viewStates`) in its place.
#include <gmock/gmock.h>

#include "battle/bullet/lasers.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/assist_entity.h"
#include "battle/entity/player.h"
#include "battle/objects/fighting_trap.h"
#include "battle/objects/pickups.h"
#include "battle/objects/random_events.h"
#include "battle/objects/reward_box.h"
#include "battle/objects/theme_hazards.h"
#include "battle/objects/trees_and_ores.h"
#include "battle/world/entity_classes.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/events.h"
#include "config/tables/goods.h"
#include "config/tables/items.h"
#include "shell/events/views.h"
#include "support/sample_game.h"
#include "support/view_stage.h"
#include "view/animator_view.h"
#include "view/bullets/laser_views.h"
#include "view/camera/camera_targets.h"
#include "view/creatures/creature_views.h"
#include "view/hero/player_view.h"
#include "view/objects/door_views.h"
#include "view/objects/mechanism_views.h"
#include "view/objects/operable_view.h"
#include "view/objects/pickup_views.h"
#include "view/objects/tiles.h"
#include "view/objects/tree_views.h"
#include "view/view_pools.h"

using testing::ElementsAre;
using testing::FloatNear;
using testing::IsEmpty;

namespace {

// The test of unused pool objects spells the bullet's id out again in the path
// Prefab/Bullet/80001, so the two have to change together.
constexpr int door = 10500, soldier = 100101, pistolBullet = 80001;  // config ids. The bullet has the id of its weapon

struct ViewsTest : ViewTest {
  static float X(const BaseEntityView& view) { return view.GetNode().WorldTransform().position.x; }
  // Changes the position alone and keeps the rest of the entity's state. A rotation that a test
  // wrote into `viewStates` before is therefore published by the same call.
  void MoveEntity(const BaseEntity& entity, TSVector position) {
    viewStates[entity.ID].position = position;
    PublishViewStates();
  }
};

}  // namespace

TEST_F(ViewsTest, ViewsGlideToTheirEntityWithinOneLogicFrame) {
  const auto entity = AddEntity(ETypeEntity::Goods, door, {2, 0, 0});
  BaseEntityView& view = *FindView(*entity);
  EXPECT_EQ(X(view), 2);
  RunFrame(0.01);
  // Written without publishing. MoveEntity below sends it together with the position, so the view
  // turns and moves within the same logic frame.
  viewStates[entity->ID].rotation = Rotation::Euler(0, 90, 0);
  MoveEntity(*entity, {2.5_fp, 0, 0});
  std::vector<float> positions;
  for (int i = 0; i < 5; ++i) {
    RunFrame(1.0 / 60);
    positions.push_back(X(view));
  }
  // 1 / 0.066 is about 15.15 logic frames per second, so a rendered frame at 60 per second covers
  // about a quarter of the way, 0.126 m. That gives 2.126, 2.253 and 2.379. A fourth full step
  // would reach 2.505, beyond the target, so the view has to stop at exactly 2.5 and stay there in
  // the fifth frame.
  constexpr float logicFPS = 1 / 0.066f;
  constexpr float step = 0.5f * logicFPS / 60;  // of the 0.5 m, in each rendered frame
  EXPECT_THAT(positions, ElementsAre(FloatNear(2 + step, 1e-4f), FloatNear(2 + 2 * step, 1e-4f),
                                     FloatNear(2 + 3 * step, 1e-4f), 2.5f, 2.5f));
  EXPECT_NEAR(view.GetNode().WorldTransform().Forward().x, 1, 1e-5);  // it has turned by 90 degrees

  // The frame of zero seconds leaves no time for gliding, so a view that stands at 9 right
  // afterwards has jumped there through SyncView.
  MoveEntity(*entity, {9, 0, 0});
  RunFrame(0);
  view.SyncView();  // moves the view at once
  EXPECT_EQ(X(view), 9);
}

TEST_F(ViewsTest, ViewsHaveTheClassAndTheParentOfTheirKind) {
  // Dereferences the view that it finds, so it may be used just for entities that have one.
  const auto parentOf = [&](const BaseEntity& entity) { return FindView(entity)->GetNode().Parent()->name; };
  const auto monster = AddEntity<MonsterEntity>(ETypeEntity::Monster, soldier);
  EXPECT_TRUE(FindView<MonsterView>(*monster));
  EXPECT_EQ(parentOf(*monster), "MonsterParent");
  const auto hero = AddOwnHero();
  EXPECT_TRUE(FindView<PlayerView>(*hero));
  EXPECT_EQ(parentOf(*hero), "SpawnParent");
  EXPECT_EQ(views.OwnHeroView(), FindView(*hero));
  EXPECT_EQ(parentOf(*AddEntity(ETypeEntity::Bullet, pistolBullet)), "BulletRoot");

  // An entity whose template doesn't exist gets no view, and exactly one error that names the path
  // with its id. The log starts here, after the entities that have templates.
  ErrorLog log;
  constexpr int noSuchMonster = 77;
  EXPECT_FALSE(FindView(*AddEntity<MonsterEntity>(ETypeEntity::Monster, noSuchMonster)));
  EXPECT_THAT(log.Take(), ElementsAre("MarlGameViewMgr BindView error:Prefab/Monster/MonsterNode77"));
}

// A pooled view shows one entity after the other.
TEST_F(ViewsTest, ViewsKeepNothingOfTheirLastEntityWhenTheyAreReused) {
  const auto first = AddEntity<MonsterEntity>(ETypeEntity::Monster, soldier);
  // A weak pointer, so the test doesn't keep the view alive itself. The view is still used after
  // its entity is gone, because it goes back to the pool instead of being destroyed.
  const Weak<BaseEntityView> view = FindView(*first);
  view->UpdateSelf = false;  // it doesn't follow its entity, as while it sticks to another one
  RemoveEntity(*first);
  EXPECT_FALSE(view->GetNode().IsActive());
  EXPECT_THAT(view->GetNode().Children(), IsEmpty());
  // Of the same kind as the first one, so that the pool hands out the same view. The comparison
  // below makes sure of it, as the remaining checks would prove nothing on a fresh view.
  const auto second = AddEntity<MonsterEntity>(ETypeEntity::Monster, soldier, {3, 0, 0});
  EXPECT_EQ(FindView(*second), view.Get());
  EXPECT_TRUE(view->UpdateSelf && view->GetNode().IsActive());
  EXPECT_EQ(view->GetNode().Children().size(), 1);  // the new model
  // The animator has forgotten the old model, and so waits for the new one.
  auto& animator = view->GetNode().Require<MarlAnimatorView>();
  ClipPlayer& body = *FindView<EntityView>(*second)->Mask->AnimatorBodyObj;
  // Play comes before the animator knows a body, so it has to remember the clip. The new body
  // doesn't run yet, and starts with "Run" as soon as ManualSetAniObj hands it over. An animator
  // that still held the old model would have played the clip there.
  animator.Play("Run", 0.2f);
  EXPECT_FALSE(body.IsPlaying("Run"));
  animator.ManualSetAniObj(&body);
  EXPECT_TRUE(body.IsPlaying("Run"));
}

// --- pools

TEST_F(ViewsTest, AnOldUserCannotReturnAnObjectThatHasANewOne) {
  MapEffectCache& pool = views.EffectCache();
  const Weak<PoolLease> oldLease = pool.Get("Effect/Spark");
  Node& node = oldLease->GetNode();
  // Returning the node ends the lease but keeps the node. `oldLease` turns empty while `node`
  // stays valid, and the next Get wraps the same node in a new lease.
  EXPECT_TRUE(ViewPool::ReturnToPool(node));
  EXPECT_FALSE(oldLease);
  const Weak<PoolLease> newLease = pool.Get("Effect/Spark");
  EXPECT_EQ(&newLease->GetNode(), &node);
  // The expired lease has to be ignored. If the pool went by the node instead, it would switch off
  // the object that the new user is showing.
  pool.Cache(oldLease);  // would return the object to the pool
  EXPECT_TRUE(newLease && node.IsActive());
}

TEST_F(ViewsTest, EffectsOnAViewReturnToTheirPoolTogetherWithTheView) {
  const auto monster = AddEntity<MonsterEntity>(ETypeEntity::Monster, soldier);
  const Weak<PoolLease> spark = views.EffectCache().Get("Effect/Spark");
  const Node& node = spark->GetNode();
  // Hangs the effect below the view's node, as an effect that moves along with a monster. Without
  // its own way back, it would go into the pool with the view and show up again on the next
  // monster.
  spark->GetNode().SetParent(&FindView(*monster)->GetNode());
  RemoveEntity(*monster);
  EXPECT_FALSE(spark);
  EXPECT_EQ(node.Parent(), views.EffectPoolRoot());
}

TEST_F(ViewsTest, BulletsAndEffectsReturnToThePoolBeforeTheNextMapUnlessTheyMayStay) {
  const auto bullet = AddEntity(ETypeEntity::Bullet, pistolBullet);
  const BaseEntityView* const view = FindView(*bullet);
  // Has to come before ReturnEffectsToPool, which takes back the spark but spares paths that were
  // named here.
  views.EffectCache().AddNotCache("Effect/Halo");  // may stay
  const auto spark = views.EffectCache().Get("Effect/Spark"), halo = views.EffectCache().Get("Effect/Halo");
  views.ReturnEffectsToPool();
  EXPECT_FALSE(FindView(*bullet));
  EXPECT_TRUE(!spark && halo);

  const auto nextBullet = AddEntity(ETypeEntity::Bullet, pistolBullet);
  // An assertion, because the late call below is a real test just when both bullets share one
  // view. The old bullet's id must no longer lead to it.
  ASSERT_EQ(FindView(*nextBullet), view);
  views.UnBindViewByID(bullet->ID);  // too late: its view shows the next bullet
  EXPECT_TRUE(FindView(*nextBullet)->GetNode().IsActive());
}

// Every 30 s, the pool destroys the free objects of templates that were not used for 20 s.
TEST_F(ViewsTest, UnusedObjectsAreDestroyedUnlessTheyAreBulletsOfAWeaponInUse) {
  MapEffectCache& pool = views.EffectCache();
  // Uses an object once and gives back a weak pointer to its node. The pointer stays set while the
  // object lies in the pool, and turns empty when the pool destroys it, which is how the test sees
  // what was cleaned up.
  const auto getAndReturn = [&](const char* path) {
    const Weak<PoolLease> lease = pool.Get(path);
    const Weak<Node> node = &lease->GetNode();
    pool.Cache(lease);
    return node;
  };
  // Also marks the weapon as in use, until UnUseBullets below. That is what protects its bullets,
  // as the spark is idle for just as long and is destroyed.
  pool.PreloadBullets({pistolBullet});
  RunFrame(0.1);  // loads the bullet
  RunFrame(0.1);
  const auto bullet = getAndReturn("Prefab/Bullet/80001"), spark = getAndReturn("Effect/Spark");
  RunFrame(15);
  const auto halo = getAndReturn("Effect/Halo");
  // Brings the total to 30.3 s, just past the first cleanup. The spark has then been idle for
  // about 30 s, over the limit of 20 s, and the halo for about 15 s, under it.
  RunFrame(15.1);
  EXPECT_TRUE(bullet && !spark && halo);  // the halo was used 15 s ago
  pool.UnUseBullets({pistolBullet});
  // Long enough to contain another cleanup, at which both objects have been idle for more than 20
  // s, and the weapon no longer protects the bullet.
  RunFrame(31);
  EXPECT_FALSE(bullet || halo);
}

TEST_F(ViewsTest, ViewsAreNotMadeWhenTheirSceneEndsBeforeTheTemplateIsLoaded) {
  const auto entity = Make<BaseEntity>();
  entity->ID = 99;
  entity->IDType = door;
  entity->TypeEntity = ETypeEntity::Goods;
  // Both this call and GetAsync wait for a template that is loaded in a later frame. The same
  // `views` object then serves the next scene, so it has to tell that these requests belong to the
  // one before.
  views.BindView(entity);
  views.EffectCache().GetAsync("Effect/Late", [](Weak<PoolLease>) { FAIL() << "the scene has ended"; });
  views.CallDestroy();  // the scene ends, and the next one begins
  views.CallAwake();
  // Gives the loading time to finish. A callback that came through would fail the test by itself.
  for (int i = 0; i < 3; ++i) RunFrame(0.1);
  EXPECT_FALSE(FindView(*entity));
}

// --- the camera

struct CameraTest : ViewsTest {
  CameraTest() {
    // The offset from the origin, where the hero stands. The tests below derive the positions they
    // expect from these numbers.
    camera.local.position = {0, 10, -5};
    camera.Add<CamFollowTarget>();
    camera.Add<CamZoomTarget>();
    views.CallDestroy();  // `views` has to find these components
    views.CallAwake();
  }
  Vector3 CameraPosition() const { return camera.WorldTransform().position; }
  // Set before the body of the constructor runs, so the camera node must already exist once the
  // base fixture is built.
  Node& camera = *Node::Find("MainCamera");
};

TEST_F(CameraTest, TheCameraFollowsAView) {
  AddOwnHero();
  const auto boss = AddEntity<MonsterEntity>(ETypeEntity::Boss, monsters::conjurer, {10, 0, 0});
  views.SetSpeedFac(0.5f);  // half as fast as usual
  views.SetCamFollowTarget(FindView(*boss));
  RunFrame(0.01);
  // The boss is 10 m away, and 5 % of that is 0.5 m. The later frames cover 5 % of what is left,
  // so after 101 frames about 0.06 m remain, within the tolerance of 0.1. The height stays at 10,
  // because the camera keeps its offset.
  EXPECT_NEAR(CameraPosition().x, 0.5, 1e-4);  // half of 10 % of the way, in each rendered frame
  for (int i = 0; i < 100; ++i) RunFrame(0.01);
  EXPECT_NEAR(CameraPosition().x, 10, 0.1);
  EXPECT_NEAR(CameraPosition().y, 10, 1e-4);
}

TEST_F(CameraTest, TheCameraStaysCloseUntilItsZoomIsFinished) {
  AddOwnHero();
  constexpr float distance = 4, seconds = 1, slowMotion = 0.5f, normalSpeed = 1;
  bool isFinished = false;
  views.BeginZoom(distance, seconds, slowMotion, [&] { isFinished = true; });
  // Three seconds outlast the zoom of one second, even if slow motion halves them. The camera must
  // then still be close, at -5 + 4 = -1, as the zoom holds until FinishZoom.
  for (int i = 0; i < 30; ++i) RunFrame(0.1);
  EXPECT_EQ(Time::scale, slowMotion);
  EXPECT_NEAR(CameraPosition().z, -5 + distance, 0.1);  // it looks along z
  views.FinishZoom(normalSpeed);
  // No frame runs in between, so the callback must have been called by the time FinishZoom
  // returns. The way back of the camera takes further frames.
  EXPECT_TRUE(isFinished);
  for (int i = 0; i < 100; ++i) RunFrame(0.01);
  EXPECT_NEAR(CameraPosition().z, -5, 0.1);
  EXPECT_EQ(Time::scale, normalSpeed);
}

TEST_F(CameraTest, TheCameraMovesAtOnceToAHeroWhoWasPutElsewhereInThisFrame) {
  const auto hero = AddOwnHero();
  RunFrame(0.01);
  MoveEntity(*hero, {30, 0, 0});  // behind a portal
  // No frame runs after the move, so gliding can't have brought the camera here. It has to stand
  // at the hero's new place plus its usual offset, exactly.
  views.CamDirectFocusTarget();
  EXPECT_EQ(CameraPosition(), (Vector3{30, 10, -5}));
}

// --- dissolving, and all templates

TEST_F(ViewsTest, ViewsDissolveOnceAndAreWholeForTheNextEntity) {
  const auto monster = AddEntity<MonsterEntity>(ETypeEntity::Monster, soldier);
  const Node& node = FindView(*monster)->GetNode();
  views.BodyChangeShader(BodyShaderType::Dissolve, monster->ID);
  // A second component on the same node would drive the dissolving twice, hence the count of one
  // below.
  views.BodyChangeShader(BodyShaderType::Dissolve, monster->ID);  // changes nothing
  RunFrame(0.02);
  EXPECT_EQ(node.GetAll<DynamicDissolve>().size(), 1);
  const auto& body = FindView<EntityView>(*monster)->Mask->Body->Require<SkinnedMeshRenderer>();
  const float progress = std::get<float>(body.sharedMaterial->properties.at("_DissolveProgress"));
  EXPECT_FLOAT_EQ(progress, 0.2f);  // after 0.02 s of 0.1 s
  RemoveEntity(*monster);
  // Takes the pooled view again, so `node` now belongs to the new monster. A leftover component
  // would dissolve it as well.
  AddEntity<MonsterEntity>(ETypeEntity::Monster, soldier);
  RunFrame(0.02);
  EXPECT_THAT(node.GetAll<DynamicDissolve>(), IsEmpty());
}

// Gives an entity the data that the logic sets before the entity gets its view.
static void FillWithData(BaseEntity& entity) {
  constexpr int anyBox = 1, wheel = 2, anyOre = 10304, anySkill = 2001;  // rows of the tables
  const auto& tables = CDTMgr::Instance();
  // The cast gives null for other classes, so an entity gets just the data that fits it, and one
  // without a matching class passes through unchanged.
  if (auto* const gift = dynamic_cast<RewardBox*>(&entity)) gift->boxItem = tables.DT_BoxItem.GetItemByID(anyBox);
  if (auto* const event = dynamic_cast<RandomEvent*>(&entity)) {
    event->event_Custom_Turn = tables.DT_Event_Custom_Turn.GetItemByID(wheel);
  }
  if (auto* const ore = dynamic_cast<MineableOre*>(&entity)) {
    ore->good_cfg = tables.DT_Goods_Goods.GetItemByID(anyOre);
  }
  const auto item = Make<DropItemData>();
  item->ItemId = weapons::pistol;
  const auto skill = Make<DropSkillData>();
  skill->SkillID = anySkill;
  const auto box = Make<DropBoxData>();
  box->BoxID = anyBox;
  if (auto* const pickup = dynamic_cast<ItemPickup*>(&entity)) pickup->SetData(item);
  if (auto* const pickup = dynamic_cast<SkillPickup*>(&entity)) pickup->SetData(skill);
  if (auto* const pickup = dynamic_cast<BoxPickup*>(&entity)) pickup->SetData(box);
}

// Also true for classes derived from View. A check against a base such as PickupBaseView therefore
// accepts its special forms too.
template <class View>
bool IsView(const BaseEntityView& view) {
  return dynamic_cast<const View*>(&view);
}

template <class... Views>
bool IsAnyView(const BaseEntityView& view) {
  return (IsView<Views>(view) || ...);
}

// Shows each entity that the client has a class for, and each character of the sample game. Does it twice, and expects
// no error, and no label that stays.
TEST_F(ViewsTest, ViewsExistForEachEntityOfTheGameAndLeaveNothingBehind) {
  // Has to exist before the first entity is shown, since the check at the end covers the whole
  // run.
  ErrorLog log;
  // make: makes the entity. isExpected: whether its view has the right class.
  const auto showTwice = [&](ETypeEntity type, int id, auto make, auto isExpected) {
    // The second round can get the pooled view of the first, so anything that the first entity
    // left behind would show up here.
    for (int time = 0; time < 2; ++time) {
      const std::size_t labels = views.UIRoot_Common()->Children().size();
      const Ref<BaseEntity> entity = make();
      // Comes before AddEntity, which creates the view, because the view may read this data as
      // soon as it is bound.
      FillWithData(*entity);
      AddEntity(entity, type, id);
      // Leaves just this lambda when it fails, so the test goes on with the next id. The id in the
      // message tells which one failed.
      ASSERT_TRUE(FindView(*entity)) << id;
      EXPECT_TRUE(isExpected(*FindView(*entity))) << id;
      RunFrame(0.01);
      RemoveEntity(*entity);
      EXPECT_EQ(views.UIRoot_Common()->Children().size(), labels) << id;
    }
  };

  constexpr struct {
    ETypeEntity type;
    void (*registerClasses)(EntityClasses&);
    bool (*isExpected)(const BaseEntityView&);
  } kinds[] = {
      {ETypeEntity::Goods, RegisterRoomObjects,
       IsAnyView<WallBlockView, RockObstacleView, BreakableBoxView, LiquidCellView, SalesBoothView, TrapOrnamentView,
                 MudPatchView, FloorSpikesView, RoomDoorView, TreeOrOreView, UsableObjectView>},
      {ETypeEntity::Foods, RegisterPickups, IsView<PickupBaseView>},
      {ETypeEntity::EntityComp, RegisterBossParts, IsView<EntityCompView>},
      {ETypeEntity::Bullet, RegisterBullets, [](const BaseEntityView& view) {
         // The view has to be a laser view exactly when the entity is a laser segment: a laser
         // with a plain bullet view fails, and so does the reverse.
         const bool isBeam = dynamic_cast<const LaserSegment*>(view.BaseEntSelf.Get());
         return IsView<LaserSegmentView>(view) == isBeam &&
                (IsView<BulletBaseView>(view) || IsView<OrbSatelliteView>(view));
       }}};
  for (const auto& [type, registerClasses, isExpected] : kinds) {
    // A new registry for each kind, so that Ids() lists just the classes of this one function and
    // they are checked against the right views.
    EntityClasses classes;
    registerClasses(classes);
    // Without any ids, the loop below would pass without having shown anything.
    ASSERT_FALSE(classes.Ids().empty());
    for (const int id : classes.Ids()) {
      const auto make = [&] { return classes.Make(id); };
      showTwice(type, id, make, isExpected);
    }
  }

  std::size_t characters = 0;
  for (const auto& row : DataTableMgr::Instance().GetAllCharacter_Char()) {
    ++characters;
    // The order gives the numbers that iTypeID is compared with: Helper is 0, Hero 1, Monster 2,
    // Boss 3 and Trap 4.
    enum { Helper, Hero, Monster, Boss, Trap };   // iTypeID
    // Checked after heroes and traps but before bosses and monsters, so a row with a model id
    // becomes an assistant even if its type says Boss. A helper without one is shown as a monster.
    const bool isAssist = !row.sModelID.empty();  // only the row of an assistant names its model
    if (row.iTypeID == Hero)
      showTwice(ETypeEntity::Hero, row.iID, Make<Player>, IsView<PlayerView>);
    else if (row.iTypeID == Trap)
      showTwice(ETypeEntity::NeutralTrap, row.iID, Make<NeutralTrapEntity>, IsView<NeutralTrapView>);
    else if (isAssist)
      showTwice(ETypeEntity::Assist, row.iID, Make<AssistEntity>, IsView<AssistView>);
    else if (row.iTypeID == Boss)
      showTwice(ETypeEntity::Boss, row.iID, Make<MonsterEntity>, IsView<MonsterView>);
    else
      showTwice(ETypeEntity::Monster, row.iID, Make<MonsterEntity>, IsView<MonsterView>);
  }
  // Guards against a table that is empty or cut short, with which the loop would pass without
  // testing much.
  EXPECT_GT(characters, 100u);
  for (const auto type : {HazardTheme::EHill, HazardTheme::EDesert, HazardTheme::EEarthCore, HazardTheme::EIce,
                          HazardTheme::EOcean, HazardTheme::EBiohazard}) {
    // These entities have no config id here; the number of the theme serves as their id.
    showTwice(ETypeEntity::Mechanism, int(type), Make<ThemeHazard>, IsView<ThemeHazardView>);
  }
  EXPECT_THAT(log.Take(), IsEmpty());
}
