// All bullets that have a class of their own: nothing is left of a bullet after its end.
#include <set>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/arena.h"
#include "battle/skill/area_effects.h"
#include "battle/world/entity_classes.h"
#include "support/weapon_rows.h"

using testing::IsEmpty;

namespace {

constexpr int knownIds[] = {  // each of these needs a class
    1010008,    1010011,    1010012,    1010013,    1010014,    1010016,    1010017,    1010018,    1010019,
    1010021,    1010022,    1010028,    1010104,    1010105,    1010106,    1010107,    1010108,    1010109,
    1010110,    1010111,    1010112,    1010113,    1010114,    1010116,    1010117,    1010118,    1010205,
    1010801,    1030119,    1090001,    1090101,    1090201,    1090301,    1090501,    2000001,    2000008,
    2000019,    2000021,    2000031,    2000033,    2000035,    2000036,    2000037,    2000038,    2000039,
    2000044,    2000045,    2000051,    2000052,    2000053,    2000211,    2000212,    2000213,    2000316,
    2000320,    2000324,    2000325,    2000327,    2000328,    2000332,    2000335,    2000336,    2000337,
    2000338,    2000339,    2000350,    2000351,    2000352,    2000353,    2000355,    2001101,    2001103,
    2001105,    2001106,    10000000,   10000001,   10210101,   10210900,   10210901,   10210902,   11000101,
    11000201,   11000601,   11000602,   11000701,   11000801,   11000901,   11001001,   11001002,   11001201,
    11001301,   11001302,   11001501,   11001601,   11001701,   11001801,   11001901,   11002001,   11002002,
    11002101,   11002201,   11002301,   11002401,   11002501,   11002801,   11002901,   11002902,   11003001,
    11003101,   12000101,   12000301,   12000401,   12000501,   12000701,   12000801,   12000901,   12001001,
    12001101,   12001201,   12001302,   12001701,   12001801,   12001902,   12002002,   12002101,   12002201,
    12002301,   12002302,   12002401,   12002501,   12002502,   12002701,   12002702,   12002801,   12002802,
    12003101,   13000101,   13000401,   13000501,   13000601,   13000602,   13000603,   13000901,   13001001,
    13001002,   13001201,   13001301,   13001501,   13001701,   13001801,   13001901,   13001902,   13002001,
    13002002,   13002401,   14000101,   14000201,   14000301,   14000401,   14000402,   14000501,   14000601,
    14000901,   14001101,   14001102,   14001201,   15000102,   15000104,   15000105,   15000201,   15000202,
    15000203,   15000204,   15000301,   15000302,   15000303,   15000305,   15000403,   15000404,   15000501,
    15000502,   15000601,   15000602,   15000605,   15000701,   15000801,   15000804,   15000805,   15000901,
    15000905,   15000906,   15001001,   15001004,   15001005,   15001104,   15001301,   16000102,   101001901,
    101002301,  101002302,  103011901,  200003401,  200020901,  200021301,  200032301,  200032302,  200032303,
    200032304,  200032305,  200032306,  200032308,  200032309,  200032401,  200032501,  200033201,  1500010202,
    1500030401, 1500030402, 1500040501, 1500050401, 1500050402, 1500050501, 1500050502, 1500050503, 1500060301,
    1500060302, 1500070301, 1500070401, 1500070402, 1500090401, 1500090402, 1500100301, 1500100302, 1500100303,
    1500110503, 1500130302, 1500130401, 1500130502};

const std::vector<int>& AllIds() {  // of all bullets with a class: knownIds, and those that were added later
  static const std::vector<int> ids = [] {
    EntityClasses classes;
    RegisterBullets(classes);
    return classes.Ids();
  }();
  return ids;
}

// All bullets get the same row: they fly 3 m, and make 2 plain bullets if their class does that. The two rings need
// members that can circle.
std::string Rows() {
  const auto shortLivedRow = [](int id, TableCells cells) {
    cells.insert(cells.end(), {{"iAttack", 5}, {"sDistance", 3}, {"iAliveTime", 500}, {"SAoeRange", 2}});
    return BulletRow(id, cells);
  };
  std::string rows = shortLivedRow(plainBullet, {});
  for (const int id : AllIds()) {
    constexpr int circlingRing = 1010019, moonRing = 2001105, ringMember = 2001106;
    const bool isRing = id == circlingRing || id == moonRing;
    rows += shortLivedRow(id, {{"iSubBulletID", isRing ? ringMember : plainBullet}, {"iSubBulletNum", 2}});
  }
  // Some bullets leave areas with these effects, or give this buff.
  return rows + R"(
[Fx_fx]
iFxID    sPath     iHurtShapeType  sHurtShapeParam
4000164  Fx/Shape  1               0|0|2000
7000003  Fx/Shape  1               0|0|2000
7000005  Fx/Shape  1               0|0|2000

[Buff_alone]
iID   iBuffID  iBuffType  iBuffNewType  iTime
9517  9517     0          2             1000
)";
}

struct CatalogueTest : ArenaTest {
  CatalogueTest() : ArenaTest(Rows()) {}
  void Shoot(Entity& shooter, int id) {  // a bullet ahead and a bullet back
    const bool isHero = shooter.TypeEntity == ETypeEntity::Hero;
    for (const FP heading : {0, 180}) {
      run.World().BulletCreater().GenerateBullet(
          {.EntSelf = &shooter,
           .WeaponData = Ref<WeaponData>(isHero ? Hero().WeaponComp->GetCurWeaponData() : nullptr),
           .BulletID = id,
           .pos = shooter.Position(),
           .rota = shooter.transform->GetAngle() + heading,
           .faceTarget = false});
    }
  }
  // Lets the bullets fly, ends those that are still there, and expects that no bullet, body or view is left.
  void ExpectNoneLeft(int id) {
    run.Step(3s);                  // long enough for bullets that other bullets make
    for (int i = 0; i < 2; ++i) {  // some bullets only end with their owner, and some make others at their end
      for (const auto& left : Bullets()) left->DisposeAll();
    }
    run.Step(2);
    EXPECT_THAT(Bullets(), IsEmpty()) << id;

    std::set<int> shown;
    for (const auto& view : run.Take<LMEvent_BindView>()) {  // comes for each new bullet
      const auto* const bullet = dynamic_cast<const BulletBaseEntity*>(view.Entity.Get());
      if (!bullet || bullet->AttachedToTarget) continue;  // a sticking bullet stays until its map ends
      EXPECT_FALSE(bullet->Body() && bullet->Body()->IsInWorld()) << bullet->IDType;
      shown.insert(bullet->ID);
    }
    // A view is removed by one of these events. Those of lasers fade out before.
    for (const auto& view : run.Take<LMEvent_UnBindView>()) shown.erase(view.EntityID);
    for (const auto& view : run.Take<LMEvent_UnBindViewCustom>()) shown.erase(view.Entity->ID);
    EXPECT_THAT(shown, IsEmpty()) << id;
    run.ClearEvents();
  }
  static void ExpectNoErrors(ErrorLog& errors, int id) {  // except that some bullets need a target
    auto found = errors.Take();
    std::erase_if(found, [](const std::string& error) { return error.ends_with("=>atktarget is null"); });
    EXPECT_THAT(found, IsEmpty()) << id;
  }
};

// Without this test, nobody would notice a missing class: the bullet would fly like a plain one.
TEST(Catalogue, HasAClassForEachId) { EXPECT_THAT(AllIds(), testing::IsSupersetOf(knownIds)); }

TEST_F(CatalogueTest, LetsFiveBulletsPassShields) {
  EntityClasses classes;
  RegisterBullets(classes);
  std::vector<int> passing;
  for (const int id : knownIds) {
    const auto bullet = classes.Make(id);
    if (dynamic_cast<BulletBaseEntity&>(*bullet).PassesShields) passing.push_back(id);
  }
  EXPECT_THAT(passing, testing::ElementsAre(1090101, 1090201, 11002201, 15000502, 1500050502));
}

TEST_F(CatalogueTest, LeavesNothingBehindWhenABulletEnds) {
  const auto enemy = AddTarget({0, 0, 2});
  enemy->transform->SetRotation(Rotation::Euler(0, 180, 0));
  for (const int id : AllIds()) {
    for (Entity* const shooter : {static_cast<Entity*>(&Hero()), static_cast<Entity*>(enemy.Get())}) {
      ErrorLog errors;
      Shoot(*shooter, id);
      ExpectNoneLeft(id);
      ExpectNoErrors(errors, id);
      Heal(*enemy);
      Heal(Hero());
    }
  }
  run.Step(13s);  // nothing may appear later, either. All timers have run out by then
  EXPECT_THAT(Bullets(), IsEmpty());
  EXPECT_THAT(run.World().GetEntities<EffectEntity>(), IsEmpty());
}

TEST_F(CatalogueTest, SurvivesTheRemovalOfTheShooter) {
  for (const int id : AllIds()) {
    const auto shooter = AddTarget({0, 0, 2});
    shooter->transform->SetRotation(Rotation::Euler(0, 180, 0));
    ErrorLog errors;
    Shoot(*shooter, id);
    run.Step();
    shooter->DisposeAll();
    ExpectNoneLeft(id);
    ExpectNoErrors(errors, id);
    Heal(Hero());
  }
}

TEST_F(CatalogueTest, TurnsAWideBoxRoundWhenItIsThrownBack) {
  const auto enemy = AddTarget({0, 0, 2});
  Hero().SetPosition(middle + TSVector{0, 0, 3});  // out of the bullet's way
  for (const int id : {13002401, 15001301}) {      // two monsters fire a wide box
    constexpr int alongX = 90;
    const auto bullet = run.World().BulletCreater().GenerateBullet(
        {.EntSelf = enemy.Get(), .BulletID = id, .pos = middle, .rota = alongX, .faceTarget = false});
    run.Step(2);
    const FP before = bullet->Position().x;
    bullet->MoveReverse();
    run.Step(2);
    EXPECT_LT(bullet->Position().x, before) << id;
    bullet->DisposeAll();
  }
}

TEST_F(CatalogueTest, RemovesAllBulletsWithTheirMap) {
  // A bomb that sticks to an enemy isn't in Bullets() any more.
  constexpr int lightningRod = 1010013;
  AddToSampleGame(BulletRow(lightningRod, {{"iStayWall", 1}}));  // 1: sticks to what it hits
  AddTarget({0, 0, 2});
  const auto bomb = Fire(lightningRod);
  ASSERT_TRUE(run.StepUntil([&] { return bomb->AttachedToTarget; }, 1.5s));
  for (const int id : AllIds()) Shoot(Hero(), id);
  run.Step();
  constexpr bool atOnce = true;  // the heroes don't vanish first
  run.Map().GotoNextMap(atOnce);
  run.Step(5);
  // Only beams follow their hero.
  for (const auto& left : Bullets()) EXPECT_TRUE(left->IsLaserBeam() || left->IsLaserSegment()) << left->IDType;
  EXPECT_TRUE(bomb->IsDisposed());
}

TEST_F(CatalogueTest, RemovesAllBulletsWithTheirBattle) {
  const auto enemy = AddTarget({0, 0, 2});
  for (const int id : AllIds()) {
    Shoot(Hero(), id);
    Shoot(*enemy, id);
  }
  run.Step();
  const auto bullets = Bullets();
  ASSERT_GT(bullets.size(), AllIds().size());
  ErrorLog errors;
  GameMgr::Instance()->CallDestroy();
  EXPECT_THAT(errors.Take(), IsEmpty());
  for (const auto& bullet : bullets) EXPECT_TRUE(bullet->IsDisposed()) << bullet->IDType;
}

}  // namespace
