// Special bullets of heroes' weapons, in a room of the sample level in which a fight is on.
#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/lasers.h"
#include "battle/combat/arena.h"
#include "battle/world/game_mgr.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The first three stay where they are made, and touch everything within 4 units, also through targets and walls.
constexpr const char* rows = R"(
[Weapon_weapon]
iWeaponID  iAttack  sDistance  sSpeed  iBallistic  iTrigHurt  sAttackSpeed  iHurtShapeType  sHurtShapeParam  iSpecialAttribute  iDebuffID
1090101    10       20         0       0           1          0.5           1               4000|8000|0      6                  0
1090201    0        20         0       0           1          0.5           1               4000|8000|0      6                  5003
1090301    50       20         0       0           1          0             1               4000|8000|0      6                  5003

[Weapon_weapon]
iWeaponID  iAttack  sDistance  iBallistic  iTrigHurt  iSubBulletID  iSpecialAttribute
1090001    10       5          4           1          1010105       4

[Weapon_weapon]
iWeaponID  iAttack  sDistance  sSpeed  iBallistic  iTrigHurt  iSubBulletID  iSubBulletNum  SAoeRange  iSpecialAttribute
1010016    10       999        10      1           1          0             0              9          6
2000008    10       3          10      0           1          9900001       2              0          2
2000337    10       12         10      0           1          9900001       3              0          2
16000102   10       9          10      0           1          9900001       5              0          2
9900001    10       99         0       0           1          0             0              0          2
2000021    10       99         8       1           1          0             0              0          6
2000328    10       99         8       1           1          0             0              0          6
1010018    10       99         0       0           1          0             0              4          2
10210901   10       99         3       0           1          0             0              0          2
10210902   10       99         3       0           1          0             0              0          2
1010022    10       99         3       0           1          0             0              0          2
2000336    10       99         3       0           1          9900001       1              0          2

[Weapon_Remote]
iWeaponID  iAttackType  iAttackRange  iAttackSpeed  iBulletNum  sBulletID  iRandomBulletIDNum  iAllowLongPress  iInitAttackRange  iMaxAttackRange  iDurationAttackRange
88105      0            12            1000          1           2001105    -1                  1                2000              4000             600
)";

struct WeaponBulletsTest : ArenaTest {
  WeaponBulletsTest() : ArenaTest(rows) { ChangeAttribute(Hero(), "CritRate%", -100'0000); }
};

// Without this test, nobody would notice a missing class: the bullet would fly like a plain one.
TEST_F(WeaponBulletsTest, HaveTheClassesOfTheirIds) {
  const auto isPlain = [&](int id) {
    const auto made =
        run.World().CreateEntityByTypeID(id, ETypeEntity::Bullet, middle, Rotation::identity, {.owner = &Hero()});
    return typeid(*made) == typeid(BulletBaseEntity);
  };
  for (const int id :
       {1010012,  1010013,  1010014,   1010021,   1010022,   1010104,  1010105,  1010106,    1010107,    1010112,
        1010113,  1010114,  1010116,   1010117,   1010118,   1010205,  1030119,  1090001,    1090101,    1090201,
        1090301,  1090501,  101002301, 101002302, 103011901, 15000601, 15000602, 1500060301, 1500060302, 15000605,
        1010801,  2000052,  2000053,   2000316,   2000355,   2001106,  1010017,  1010019,    101001901,  1010028,
        2000008,  2000021,  2000051,   2000328,   2000336,   2000337,  16000102, 2000350,    2000351,    2001105,
        11002001, 11002002, 11002101,  11002201,  13001801,  15000102, 15000201, 15000303}) {
    EXPECT_FALSE(isPlain(id)) << id;
  }
  ErrorLog errors;
  EXPECT_TRUE(isPlain(80001001));
  EXPECT_THAT(errors.Take(), IsEmpty());
}

TEST_F(WeaponBulletsTest, HurtATargetAgainWhileItStaysInside) {
  const auto enemy = AddTarget({0, 0, 3});
  Fire(1090101);
  std::vector<int> frames;
  for (int frame = 1; frame <= 20; ++frame) {
    const int64_t before = LostHP(*enemy);
    run.Step();
    if (LostHP(*enemy) != before) frames.push_back(frame);
    if (frame == 11) enemy->SetPosition(middle + TSVector{0, 0, 8});
    if (frame == 13) enemy->SetPosition(middle + TSVector{0, 0, 3});  // a target that comes back is hurt at once
  }
  EXPECT_THAT(frames, ElementsAre(1, 9, 14));  // again after 0.5 s, which are 8 frames
}

TEST_F(WeaponBulletsTest, TurnALaserOnceByItsOffsetAngle) {
  const auto ahead = AddTarget({0, 0, 2}), aside = AddTarget({2, 0, 0});
  const auto light = Fire(1090001);
  dynamic_cast<BulletLaser&>(*light).offsetAngle = 90;
  run.Step(5);
  EXPECT_EQ(LostHP(*ahead), 0);
  EXPECT_GT(LostHP(*aside), 0);
}

TEST_F(WeaponBulletsTest, WidenARingWhileTheHeroHoldsTheTrigger) {
  Hero().WeaponComp->OnPickWeapon(88105, {.createPos = middle});
  const auto ring = Fire(2001105);
  const auto members = run.World().BulletList;
  ASSERT_THAT(members, testing::SizeIs(4));
  const auto width = [&](bool held) {
    for (int i = 0; i < 60; ++i) {
      GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
          {.isLongPress = held, .touchState = held ? int(InputUIEventType::LongPress) : 0});
      run.Step();
    }
    FP widest;
    for (const auto& bullet : members) {
      const TSVector d = bullet->Position() - Hero().Position();
      if (bullet != ring) widest = Max(widest, TSVector{d.x, 0, d.z}.Length());
    }
    return widest.ToFloat();
  };
  EXPECT_NEAR(width(false), 2, 0.01);
  EXPECT_NEAR(width(true), 4, 0.01);
  EXPECT_NEAR(width(false), 2, 0.01);
  ring->OnWeaponBeThrow();
  for (const auto& bullet : members) EXPECT_TRUE(bullet->IsDisposed());
}

TEST_F(WeaponBulletsTest, FlyFromEnemyToEnemyAndEndAtTheFourth) {
  const auto one = AddTarget({0, 0, 2}), other = AddTarget({-2, 0, -1});
  const auto bullet = Fire(1010016);
  ASSERT_TRUE(run.StepUntil([&] { return LostHP(*other) > 0; }, 60));
  EXPECT_GT(LostHP(*one), 0);
  EXPECT_TRUE(run.StepUntil([&] { return bullet->IsDisposed(); }, 200));
}

TEST_F(WeaponBulletsTest, SplitAtTheirAnglesAndDistances) {
  const auto children = [&](int id) {  // their headings and how far from the start they were made
    std::vector<std::pair<int, int>> made;
    const auto parent = Fire(id);
    run.StepUntil([&] { return parent->IsDisposed(); }, 60);
    for (const auto& child : Bullets()) {
      made.emplace_back(child->transform->GetAngle().Round() % 360, (child->Position() - middle).Length().Round());
      child->DisposeAll();
    }
    return made;
  };
  using Made = std::vector<std::pair<int, int>>;
  EXPECT_EQ(children(2000008), (Made{{315, 3}, {45, 3}}));
  EXPECT_EQ(children(16000102), (Made{{0, 1}, {72, 1}, {144, 1}, {216, 1}, {288, 1}}));
  EXPECT_EQ(children(2000337), (Made{{0, 5}, {120, 5}, {240, 5}}));
}

TEST_F(WeaponBulletsTest, ComeBackToTheirOwnerThroughATarget) {
  AddTarget({0, 0, 3});  // in their way
  for (const int id : {2000021, 2000328}) {
    const auto bullet = Fire(id);
    Hero().WeaponHolded = false;  // he threw it
    FP farthest;
    ASSERT_TRUE(run.StepUntil(
        [&] {
          farthest = Max(farthest, (bullet->Position() - middle).Length());
          return bullet->IsDisposed();
        },
        80));
    EXPECT_GT(farthest, 5);
    EXPECT_LT((bullet->Position() - middle).Length(), 2);
    EXPECT_EQ(Hero().WeaponHolded, id == 2000021);
  }
}

TEST_F(WeaponBulletsTest, ReturnAThrownWeaponToItsThrower) {
  const auto enemy = AddTarget({0, 0, 3});
  for (const int id : {1010022, 2000021, 2000336}) {
    for (Entity* const hand : {static_cast<Entity*>(&Hero()), static_cast<Entity*>(enemy.Get())}) {
      hand->WeaponHolded = false;
    }
    const auto bullet = Fire(id);
    run.Step();
    bullet->EntityOwn = enemy;  // as if the enemy had thrown it back
    bullet->DisposeAll();
    EXPECT_TRUE(Hero().WeaponHolded) << id;
    EXPECT_FALSE(enemy->WeaponHolded) << id;
  }
}

TEST_F(WeaponBulletsTest, HurtEnemiesWithABosssBulletFromAHero) {
  for (const int id : {15000601, 1500060301}) {
    const bool spins = id == 15000601;  // this one turns to the right, and reaches 1.5 units
    const auto enemy = AddTarget(spins ? TSVector{2, 0, 0} : TSVector{0, 0, 3});
    Fire(id);
    EXPECT_TRUE(run.StepUntil([&] { return LostHP(*enemy) > 0; }, 60)) << id;
    enemy->DisposeAll();
  }
}

TEST_F(WeaponBulletsTest, StrikeTheFourNearestEnemiesWithLightning) {
  std::vector<Ref<MonsterEntity>> enemies;
  for (const FP way : {1_fp, 1.5_fp, 2_fp, 2.5_fp, 3_fp}) enemies.push_back(AddTarget({0, 0, way}));
  Fire(1010018);
  run.Step(2);  // the first strike hurts, and then the sixth
  const int64_t once = LostHP(*enemies[0]);
  EXPECT_GT(once, 0);
  run.Step(6);
  EXPECT_EQ(LostHP(*enemies[0]), once);
  run.Step(2);
  EXPECT_GT(LostHP(*enemies[0]), once);
  EXPECT_GT(LostHP(*enemies[3]), 0);
  EXPECT_EQ(LostHP(*enemies[4]), 0);
}

TEST_F(WeaponBulletsTest, HopTwiceAndIgnoreTheirRange) {
  const auto bullet = Fire(10210101);
  run.Step();
  bullet->MoveSpd = 0;
  const auto highest = [&](int frames) {
    FP height;
    for (int i = 0; i < frames; ++i) {
      run.Step();
      height = Max(height, bullet->Position().y);
    }
    return height.ToFloat();
  };
  EXPECT_NEAR(highest(17), 1, 0.05);
  EXPECT_NEAR(highest(2), 0, 0.001);
  bullet->CallOverDis();
  EXPECT_NEAR(highest(17), 1, 0.05);
  bullet->CallOverDis();
  EXPECT_NEAR(highest(3), 0, 0.001);
  EXPECT_FALSE(bullet->IsDeleate());
}

TEST_F(WeaponBulletsTest, CarryTwoOrbsAroundAnOrb) {
  const auto orb = Fire(10210901);
  const auto around = Bullets();
  ASSERT_EQ(around.size(), 3u);
  run.Step(52);
  const TSVector one = around[1]->Position() - orb->Position(), other = around[2]->Position() - orb->Position();
  EXPECT_NEAR(one.x.ToFloat(), Cos(7 * 51).ToFloat(), 0.001);
  EXPECT_NEAR(one.z.ToFloat(), Sin(7 * 51).ToFloat(), 0.001);
  EXPECT_NEAR((one + other).Length().ToFloat(), 0, 0.001);
}

TEST_F(WeaponBulletsTest, HurtEnemiesAfterTheirHeroHasLeft) {
  const auto enemy = AddTarget({0, 0, 3});
  const Ref<Player> mate = run.World().CreateEntity<Player>(1101, middle, Rotation::identity);
  mate->InitWeapon();
  run.Step();
  mate->DisposeAll();
  run.Step(160);  // by now, the removed player has released his weapons
  for (const int id : {1090101, 2000008, 2001105}) {
    run.World().BulletCreater().GenerateBullet({.EntSelf = mate.Get(), .BulletID = id, .pos = middle});
  }
  run.Step(5);
  EXPECT_GT(LostHP(*enemy), 0);
}

TEST_F(WeaponBulletsTest, GiveADebuffInPlaceOfDamage) {
  const auto enemy = AddTarget({0, 0, 3});
  Fire(1090201);
  run.Step(2);
  EXPECT_EQ(LostHP(*enemy), 0);
  EXPECT_TRUE(enemy->GetBuffByID(5003));
}

TEST_F(WeaponBulletsTest, HurtMoreFromNearby) {
  constexpr FP body = 0.8_fp;
  const auto lost = [&](FP distance) {
    const auto enemy = AddTarget({0, 0, distance + body});
    const auto bullet = Fire(1090301);
    run.Step(2);
    const int64_t hurt = LostHP(*enemy);
    bullet->DisposeAll();
    enemy->DisposeAll();
    return hurt;
  };
  const int64_t near = lost(0.5_fp), further = lost(1.5_fp), far = lost(2.5_fp);
  EXPECT_GT(far, 0);
  EXPECT_GT(further, far);
  EXPECT_EQ(near - further, further - far);
}

}  // namespace
