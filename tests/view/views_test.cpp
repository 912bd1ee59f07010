#include <gmock/gmock.h>

#include "battle/bullet/lasers.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/assist_entity.h"
#include "battle/entity/player.h"
#include "battle/objects/fighting_trap.h"
#include "battle/objects/pickups.h"
#include "battle/objects/reward_box.h"
#include "battle/objects/room_events.h"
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
#include "support/view_stage.h"
#include "view/animator_view.h"
#include "view/bullets/laser_views.h"
#include "view/camera/camera_targets.h"
#include "view/creatures/creature_views.h"
#include "view/hero/player_view.h"
#include "view/objects/mechanism_views.h"
#include "view/objects/pickup_views.h"
#include "view/view_pools.h"

using testing::ElementsAre;
using testing::FloatNear;
using testing::IsEmpty;

namespace {

constexpr int door = 10500, soldier = 100101;

struct ViewsTest : ViewTest {
  static float X(const BaseEntityView& view) { return view.GetNode().WorldTransform().position.x; }
};

}  // namespace

TEST_F(ViewsTest, ViewsGlideToTheirEntityWithinOneLogicFrame) {
  const auto entity = AddEntity(ETypeEntity::Goods, door, {2, 0, 0});
  BaseEntityView& view = *FindView(*entity);
  EXPECT_EQ(X(view), 2);
  RunFrame(0.01);
  viewStates[entity->ID].position = {2.5_fp, 0, 0};
  viewStates[entity->ID].rotation = Rotation::Euler(0, 90, 0);
  PublishViewStates();
  std::vector<float> way;
  for (int i = 0; i < 5; ++i) {
    RunFrame(1.0 / 60);
    way.push_back(X(view));
  }
  constexpr float step = 0.5f * 15.151515f / 60;
  EXPECT_THAT(way, ElementsAre(FloatNear(2 + step, 1e-4f), FloatNear(2 + 2 * step, 1e-4f),
                               FloatNear(2 + 3 * step, 1e-4f), 2.5f, 2.5f));
  EXPECT_NEAR(view.GetNode().WorldTransform().Forward().x, 1, 1e-5);

  viewStates[entity->ID].position = {9, 0, 0};
  PublishViewStates();
  RunFrame(0);
  view.SyncView();
  EXPECT_EQ(X(view), 9);
}

TEST_F(ViewsTest, ViewsHaveTheClassAndTheParentOfTheirKind) {
  const auto under = [&](const BaseEntity& entity) { return FindView(entity)->GetNode().Parent()->name; };
  const auto monster = AddEntity<MonsterEntity>(ETypeEntity::Monster, soldier);
  EXPECT_TRUE(FindView<MonsterView>(*monster));
  EXPECT_EQ(under(*monster), "MonsterParent");
  const auto hero = AddOwnHero();
  EXPECT_TRUE(FindView<PlayerView>(*hero));
  EXPECT_EQ(under(*hero), "SpawnParent");
  EXPECT_EQ(views.OwnHeroView(), FindView(*hero));
  EXPECT_EQ(under(*AddEntity(ETypeEntity::Bullet, 80001)), "BulletRoot");

  ErrorLog log;
  EXPECT_FALSE(FindView(*AddEntity<MonsterEntity>(ETypeEntity::Monster, 77)));  // there is no such monster
  EXPECT_THAT(log.Take(), ElementsAre("MarlGameViewMgr BindView error:Prefab/Monster/MonsterNode77"));
}

// A pooled view shows one entity after the other.
TEST_F(ViewsTest, ViewsKeepNothingOfTheLastEntityWhenThePoolLendsThemAgain) {
  const auto first = AddEntity<MonsterEntity>(ETypeEntity::Monster, soldier);
  const Weak<BaseEntityView> view = FindView(*first);
  view->UpdateSelf = false;
  RemoveEntity(*first);
  EXPECT_FALSE(view->GetNode().IsActive());
  EXPECT_THAT(view->GetNode().Children(), IsEmpty());
  const auto second = AddEntity<MonsterEntity>(ETypeEntity::Monster, soldier, {3, 0, 0});
  EXPECT_EQ(FindView(*second), view.Get());
  EXPECT_TRUE(view->UpdateSelf && view->GetNode().IsActive());
  EXPECT_EQ(view->GetNode().Children().size(), 1);
  auto& animator = view->GetNode().Require<MarlAnimatorView>();
  ClipPlayer& body = *FindView<EntityView>(*second)->Mask->AnimatorBodyObj;
  animator.Play("Run", 0.2f);  // waits for the new model
  EXPECT_FALSE(body.IsPlaying("Run"));
  animator.ManualSetAniObj(&body);
  EXPECT_TRUE(body.IsPlaying("Run"));
}

// --- pools

TEST_F(ViewsTest, ThePoolTakesNoObjectBackThatItHasLentAgain) {
  MapEffectCache& pool = views.EffectCache();
  const Weak<PoolLease> first = pool.Get("Effect/Spark");
  Node& node = first->GetNode();
  EXPECT_TRUE(ViewPool::ReturnToPool(node));
  EXPECT_FALSE(first);
  const Weak<PoolLease> second = pool.Get("Effect/Spark");
  EXPECT_EQ(&second->GetNode(), &node);
  pool.Cache(first);  // too late: the object was lent again
  EXPECT_TRUE(second && node.IsActive());
}

TEST_F(ViewsTest, ViewsGiveBackTheEffectsOnThemWhenTheyReturnToThePool) {
  const auto monster = AddEntity<MonsterEntity>(ETypeEntity::Monster, soldier);
  const Weak<PoolLease> spark = views.EffectCache().Get("Effect/Spark");
  const Node& node = spark->GetNode();
  spark->GetNode().SetParent(&FindView(*monster)->GetNode());
  RemoveEntity(*monster);
  EXPECT_FALSE(spark);
  EXPECT_EQ(node.Parent(), views.EffectPoolRoot());
}

TEST_F(ViewsTest, ViewsReturnToThePoolWithTheNextMapUnlessTheyMayStay) {
  const auto bullet = AddEntity(ETypeEntity::Bullet, 80001);
  views.EffectCache().AddNotCache("Effect/Halo");
  const auto spark = views.EffectCache().Get("Effect/Spark"), halo = views.EffectCache().Get("Effect/Halo");
  views.ReturnEffectsToPool();
  EXPECT_FALSE(FindView(*bullet));
  EXPECT_TRUE(!spark && halo);
  const auto other = AddEntity(ETypeEntity::Bullet, 80001);
  views.UnBindViewByID(bullet->ID);  // too late: its view shows the other bullet
  EXPECT_TRUE(FindView(*other)->GetNode().IsActive());
}

TEST_F(ViewsTest, ViewsAreDestroyedWhenThePoolHasNotLentThemForAWhile) {
  MapEffectCache& pool = views.EffectCache();
  const auto returned = [&](const char* path) {
    const Weak<PoolLease> lent = pool.Get(path);
    const Weak<Node> node = &lent->GetNode();
    pool.Cache(lent);
    return node;
  };
  pool.PreloadBullets({80001});
  RunFrame(0.1);
  RunFrame(0.1);
  const auto bullet = returned("Prefab/Bullet/80001"), spark = returned("Effect/Spark");
  RunFrame(15);
  const auto fresh = returned("Effect/Fresh");
  RunFrame(15.1);
  EXPECT_TRUE(bullet && !spark && fresh);
  pool.UnUseBullets({80001});
  RunFrame(31);
  EXPECT_FALSE(bullet || fresh);
}

TEST_F(ViewsTest, ViewsAreNotMadeWhenTheirSceneHasEndedMeanwhile) {
  const auto good = Make<BaseEntity>();
  good->ID = 99;
  good->IDType = door;
  good->TypeEntity = ETypeEntity::Goods;
  views.BindView(good);
  views.EffectCache().GetAsync("Effect/Late", [](Weak<PoolLease>) { FAIL() << "the scene has ended"; });
  views.CallDestroy();
  views.CallAwake();
  for (int i = 0; i < 3; ++i) RunFrame(0.1);
  EXPECT_FALSE(views.FindView(99));
}

// --- the camera, dissolving, and all templates

TEST_F(ViewsTest, ViewsAreFollowedByTheCameraUnlessItZooms) {
  Node& camera = *Node::Find("MainCamera");
  camera.local.position = {0, 10, -5};
  camera.Add<CamFollowTarget>();
  camera.Add<CamZoomTarget>();
  views.CallDestroy();
  views.CallAwake();
  const auto at = [&] { return camera.WorldTransform().position; };
  AddOwnHero();
  const auto boss = AddEntity<MonsterEntity>(ETypeEntity::Boss, 150006, {10, 0, 0});
  views.SetSpeedFac(0.5f);
  views.SetCamFollowTarget(FindView(*boss));
  RunFrame(0.01);
  EXPECT_NEAR(at().x, 0.5, 1e-4);
  for (int i = 0; i < 100; ++i) RunFrame(0.01);
  EXPECT_NEAR(at().x, 10, 0.1);
  EXPECT_NEAR(at().y, 10, 1e-4);

  // After BeginZoom(), the camera stays close until FinishZoom().
  bool isOver = false;
  views.BeginZoom(4, 1, 0.5f, [&] { isOver = true; });
  for (int i = 0; i < 30; ++i) RunFrame(0.1);
  EXPECT_NEAR(at().z, -1, 0.1);
  views.FinishZoom(1);
  EXPECT_TRUE(isOver);
  for (int i = 0; i < 100; ++i) RunFrame(0.01);
  EXPECT_NEAR(at().z, -5, 0.1);
  EXPECT_EQ(Time::scale, 1);
}

TEST_F(ViewsTest, ViewsMoveTheCameraAtOnceToAHeroWhoWasPutElsewhereInThisFrame) {
  Node& camera = *Node::Find("MainCamera");
  camera.local.position = {0, 10, -5};
  camera.Add<CamFollowTarget>();
  views.CallDestroy();
  views.CallAwake();
  const auto hero = AddOwnHero();
  RunFrame(0.01);
  viewStates[hero->ID].position = {30, 0, 0};  // behind a portal
  PublishViewStates();
  views.CamDirectFocusTarget();
  EXPECT_EQ(camera.WorldTransform().position, (Vector3{30, 10, -5}));
}

TEST_F(ViewsTest, ViewsDissolveOnceAndAreWholeForTheNextEntity) {
  const auto monster = AddEntity<MonsterEntity>(ETypeEntity::Monster, soldier);
  const Node& node = FindView(*monster)->GetNode();
  views.BodyChangeShader(BodyShaderType::Dissolve, monster->ID);
  views.BodyChangeShader(BodyShaderType::Dissolve, monster->ID);
  RunFrame(0.02);
  EXPECT_EQ(node.GetAll<DynamicDissolve>().size(), 1);
  const auto& body = FindView<EntityView>(*monster)->Mask->Body->Require<SkinnedMeshRenderer>();
  EXPECT_FLOAT_EQ(std::get<float>(body.sharedMaterial->properties.at("_DissolveProgress")), 0.2f);
  RemoveEntity(*monster);
  AddEntity<MonsterEntity>(ETypeEntity::Monster, soldier);
  EXPECT_THAT(node.GetAll<DynamicDissolve>(), IsEmpty());
  RunFrame(0.02);
}

// Gives an entity the data that the logic sets before the entity gets its view.
static void FillWithData(BaseEntity& entity) {
  const auto& tables = CDTMgr::Instance();
  if (auto* const box = dynamic_cast<CRoomObjGoodEntity10800*>(&entity))
    box->boxItem = tables.DT_BoxItem.GetItemByID(1);
  if (auto* const event = dynamic_cast<CRoomObjGoodEntity10703*>(&entity)) {
    event->event_Custom_Turn = tables.DT_Event_Custom_Turn.GetItemByID(2);
  }
  if (auto* const ore = dynamic_cast<CRoomObjGoodEntity10304*>(&entity)) {
    ore->good_cfg = tables.DT_Goods_Goods.GetItemByID(10304);
  }
  const auto item = Make<DropItemData>();
  item->ItemId = 80001;
  const auto skill = Make<DropSkillData>();
  skill->SkillID = 2001;
  const auto box = Make<DropBoxData>();
  box->BoxID = 1;
  if (auto* const pickup = dynamic_cast<CGameObjFoodEntity4001*>(&entity)) pickup->SetData(item);
  if (auto* const pickup = dynamic_cast<CGameObjFoodEntity6001*>(&entity)) pickup->SetData(skill);
  if (auto* const pickup = dynamic_cast<CGameObjFoodEntity7001*>(&entity)) pickup->SetData(box);
}

template <class View>
bool IsView(const BaseEntityView& view) {
  return dynamic_cast<const View*>(&view);
}

// Shows each entity of the game twice, and expects no error, and no label that stays.
TEST_F(ViewsTest, ViewsExistForEachEntityOfTheGameAndLeaveNothingBehind) {
  ErrorLog log;
  const auto visit = [&](ETypeEntity type, int id, auto make, auto fits) {
    for (int time = 0; time < 2; ++time) {
      const std::size_t labels = views.UIRoot_Common()->Children().size();
      const Ref<BaseEntity> entity = make();
      FillWithData(*entity);
      AddEntity(entity, type, id);
      ASSERT_TRUE(FindView(*entity)) << id;
      EXPECT_TRUE(fits(*FindView(*entity))) << id;
      RunFrame(0.01);
      RemoveEntity(*entity);
      EXPECT_EQ(views.UIRoot_Common()->Children().size(), labels) << id;
    }
  };

  constexpr struct {
    ETypeEntity type;
    void (*list)(EntityClasses&);
    bool (*isExpected)(const BaseEntityView&);
  } kinds[] = {{ETypeEntity::Goods, RegisterRoomObjects,
                [](const BaseEntityView& view) { return ClassName(typeid(view)).starts_with("CRoomObjGoodView"); }},
               {ETypeEntity::Foods, RegisterPickups, IsView<CGameObjFoodBaseView>},
               {ETypeEntity::EntityComp, RegisterBossParts, IsView<EntityCompView>},
               {ETypeEntity::Bullet, RegisterBullets, [](const BaseEntityView& view) {
                  const bool isBeam = dynamic_cast<const BulletSubLaser*>(view.BaseEntSelf.Get());
                  return IsView<BulletSubLaserView>(view) == isBeam &&
                         (IsView<BulletBaseView>(view) || IsView<BulletSplitView>(view));
                }}};
  for (const auto& [type, list, fits] : kinds) {
    EntityClasses classes;
    list(classes);
    for (const int id : classes.Ids())
      visit(
          type, id, [&] { return classes.Make(id); }, fits);
  }

  for (const auto& row : DataTableMgr::Instance().GetAllCharacter_Char()) {
    enum { Helper, Hero, Monster, Boss, Trap };
    const auto appear = [&](ETypeEntity type, auto make, auto fits) { visit(type, row.iID, make, fits); };
    if (row.iTypeID == Hero)
      appear(ETypeEntity::Hero, Make<Player>, IsView<PlayerView>);
    else if (row.iTypeID == Trap)
      appear(ETypeEntity::NeutralTrap, Make<NeutralTrapEntity>, IsView<NeutralTrapView>);
    else if (!row.sModelID.empty())
      appear(ETypeEntity::Assist, Make<AssistEntity>, IsView<AssistView>);
    else
      appear(row.iTypeID == Boss ? ETypeEntity::Boss : ETypeEntity::Monster, Make<MonsterEntity>, IsView<MonsterView>);
  }
  for (const auto type : {EMechanismType::EHill, EMechanismType::EDesert, EMechanismType::EEarthCore,
                          EMechanismType::EIce, EMechanismType::EOcean, EMechanismType::EBiohazard}) {
    visit(ETypeEntity::Mechanism, int(type), Make<MechanismEntity>, IsView<MechanismEntityView>);
  }
  EXPECT_THAT(log.Take(), IsEmpty());
}
