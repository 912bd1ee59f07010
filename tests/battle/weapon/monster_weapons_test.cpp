// The weapons of monsters. Most of them have a class of their own: fans, rings, bursts and leaps. A monster's weapon
// and its bullets have the same id.
#include "battle/weapon/monster_weapon.h"

#include <set>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/arena.h"
#include "support/weapon_rows.h"

using testing::DoubleNear;
using testing::Each;
using testing::IsEmpty;
using testing::Pointwise;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace {

// The ids are those of special_monster_weapons.cpp.
constexpr int singleShots[] = {130003, 130006, 10210701, 10210901, 10610501, 12000301};
constexpr int wideFans[] = {10110207, 10110401}, narrowFans[] = {11000201, 11000301, 11000401, 13000501};
constexpr int stars[] = {10110701, 13000401}, ring = 13000201;
constexpr int leapingWeapons[] = {10110207, 10210701};
constexpr int spiral = 14000301, burst = 14000401;
constexpr int plainWeapon = 9900001, flyingShot = 9900003;

constexpr int rock = 10200;  // 1 m wide

// Bullets that stay where they begin, so that their places don't depend on the time.
std::string Rows() {
  std::string rows;
  const auto add = [&](int id) { rows += BulletRow(id, {{"sSpeed", 0}, {"sDistance", 40}, {"sModelScale", 1}}); };
  for (const int id : singleShots) add(id);
  for (const int id : wideFans) add(id);
  for (const int id : narrowFans) add(id);
  for (const int id : stars) add(id);
  for (const int id : {ring, spiral, burst, plainWeapon}) add(id);
  return rows + BulletRow(flyingShot, {{"sSpeed", 10}, {"sDistance", 40}, {"sModelScale", 1}});
}

struct MonsterWeaponsTest : ArenaTest {
  MonsterWeaponsTest() : ArenaTest(Rows()) { Hero().SetPosition(middle - TSVector{3, 0, 3}); }

  // heading: 0 is +z, and 90 is +x. offset: from the middle of the room.
  Ref<MonsterEntity> AddArmedMonster(int weapon, FP heading = 0, TSVector offset = {}) {
    const auto monster = AddTarget(offset);
    monster->transform->SetRotation(Rotation::Euler(0, heading, 0));
    monster->ChangeWeapon(weapon);
    monster->Weapon->SetTargEnt(&Hero());
    for (const auto& bullet : Bullets()) bullet->DisposeAll();  // so that tests see only later ones
    return monster;
  }
  // Of the weapon's bullets, in the order in which they left, in degrees to the right of their owner's heading.
  std::vector<double> Headings(int weapon, FP ownersHeading = 0) {
    std::vector<double> angles;
    for (const auto& bullet : Bullets()) {
      if (bullet->IDType != weapon) continue;  // some monsters carry an orb, which is a bullet, too
      const double angle = (bullet->transform->GetAngle() - ownersHeading).ToFloat();
      // Straight back is 180, even if it came out as -180 or a little more.
      angles.push_back(angle > 180 ? angle - 360 : angle <= -179 ? angle + 360 : angle);
    }
    return angles;
  }
};

// --- volleys

TEST_F(MonsterWeaponsTest, FansAndRingsFollowTheOwnersHeading) {
  std::map<int, std::vector<double>> volleys;  // by the weapon
  for (const int id : singleShots) volleys[id] = {0};
  for (const int id : wideFans) volleys[id] = {-45, 0, 45};
  for (const int id : narrowFans) volleys[id] = {-20, 0, 20};
  for (const int id : stars) volleys[id] = {0, 72, 144, -144, -72};
  for (int i = 0; i < 16; ++i) {  // -22.5, 0, 22.5, … 180, and then from -157.5 on
    volleys[ring].push_back(22.5 * (i - 1) - (i > 9 ? 360 : 0));
  }
  // The bullets of this weapon have their row from the sample game, which gives them a random spread.
  constexpr int spittersWeapon = 10110401;
  for (const FP heading : {0, 90, 200}) {
    for (const auto& [weapon, headings] : volleys) {
      const auto monster = AddArmedMonster(weapon, heading);
      monster->WeaponAttack();
      const double tolerance = weapon == spittersWeapon ? 5 : 0.01;
      EXPECT_THAT(Headings(weapon, heading), Pointwise(DoubleNear(tolerance), headings)) << weapon;
      monster->DisposeAll();
    }
  }
}

TEST_F(MonsterWeaponsTest, APlainWeaponFiresMoreBulletsByTheOwnersAttributes) {
  const auto monster = AddArmedMonster(plainWeapon);
  for (const char* const oneMore : {"BulletForward", "BulletBackward", "BulletForSide", "BulletSide"}) {
    ChangeAttribute(*monster, oneMore, 1);
  }
  monster->WeaponAttack();
  // Two ahead, one backward, a fan of one to each side, and one to each side.
  EXPECT_THAT(Headings(plainWeapon), UnorderedElementsAre(0, 0, 180, -45, 45, 90, -90));
  std::vector<FP> toTheRight;  // of the monster: where the two bullets ahead begin
  for (const auto& bullet : Bullets()) {
    if (bullet->transform->GetAngle() == 0) toTheRight.push_back(bullet->Position().x - monster->Position().x);
  }
  EXPECT_THAT(toTheRight, UnorderedElementsAre(-0.25_fp, 0.25_fp));  // two bullets are half a metre apart
}

// The bullets are a metre wide, so they would touch the wall or the rock at once.
TEST_F(MonsterWeaponsTest, AMonsterBesideAWallOrARockHitsTheHero) {
  const auto isHit = [&](TSVector monsterPlace, TSVector heroPlace) {  // from the middle
    Hero().SetPosition(middle + heroPlace);
    Hero().DataEntity->CurrentShield = 0;
    Heal(Hero());
    const auto monster = AddArmedMonster(flyingShot, 0, monsterPlace);
    monster->transform->LookAt(Hero().Position());
    monster->WeaponAttack();
    run.Step(1s);
    monster->DisposeAll();
    return LostHP(Hero()) > 0;
  };
  // The walls are 3.5 m from the middle.
  EXPECT_TRUE(isHit({-3, 0, -1}, {-3, 0, 2})) << "along the wall";
  EXPECT_TRUE(isHit({-3.4_fp, 0, -1}, {-3, 0, 2})) << "pressed to the wall";
  EXPECT_TRUE(isHit({-3.2_fp, 0, 0}, {0, 0, 0})) << "straight away from the wall";
  EXPECT_TRUE(isHit({-3, 0, -3}, {0, 0, 0})) << "out of a corner";
  const auto addRock = [&](TSVector place) {
    run.World().CreateEntityByTypeID(rock, ETypeEntity::Goods, middle + place, Rotation::identity);
  };
  addRock({1, 0, 0});
  EXPECT_TRUE(isHit({0, 0, 0}, {0, 0, 3})) << "past a rock";
  EXPECT_FALSE(isHit({0, 0, 0}, {3, 0, 0})) << "the rock is cover";
}

TEST_F(MonsterWeaponsTest, ABulletThatStartsBehindARockEndsThere) {
  Hero().SetPosition(middle + TSVector{0, 0, 3});
  Heal(Hero());
  const auto monster = AddArmedMonster(flyingShot, 0, {0, 0, -1.5_fp});
  run.World().CreateEntityByTypeID(rock, ETypeEntity::Goods, middle, Rotation::identity);
  const TSVector behindRock{0, 0, 2.3_fp};  // from the monster. The rock is 0.3 m away
  monster->Weapon->BulletCreater().CreateBulletOne(behindRock);
  run.Step(1s);
  EXPECT_EQ(LostHP(Hero()), 0);
}

TEST_F(MonsterWeaponsTest, ABulletBesideAWallStartsInItsPlaceIfItIsAStrikeOrHasNoRoom) {
  const TSVector besideWall = middle + TSVector{-3.2_fp, 0, 0};
  const auto startOf = [&](int weapon) {
    const auto monster = AddArmedMonster(weapon);
    return monster->Weapon->BulletCreater().CreateBulletOneToWorldTs(besideWall, Rotation::identity)->Position();
  };
  EXPECT_EQ(startOf(plainWeapon), besideWall) << "a strike, which has a mark on the floor";
  EXPECT_NE(startOf(flyingShot), besideWall);
  run.World().CreateEntityByTypeID(rock, ETypeEntity::Goods, middle + TSVector{-2.1_fp, 0, 0}, Rotation::identity);
  EXPECT_EQ(startOf(flyingShot), besideWall) << "there is a rock on the other side";
}

// A spiral is 36 bullets around the owner, one in each frame.
struct SpiralTest : MonsterWeaponsTest {
  std::set<int> seen;  // the run-time IDs of bullets
  std::size_t CountNewBullets(const MonsterEntity& owner, int frames) {
    const std::size_t before = seen.size();
    for (; frames > 0; --frames) {
      run.Step();
      for (const auto& bullet : Bullets()) {
        const bool isNew = seen.insert(bullet->ID).second;
        const TSVector away = bullet->Position() - owner.Position();
        if (isNew) EXPECT_GT(away.Normalized().Dot(bullet->direction.Normalized()), 0.99_fp);
      }
    }
    return seen.size() - before;
  }
};

TEST_F(SpiralTest, Has36BulletsThatFlyAwayFromTheOwner) {
  for (const FP heading : {0, 180}) {
    const auto monster = AddArmedMonster(spiral, heading);
    monster->WeaponAttack();
    EXPECT_EQ(CountNewBullets(*monster, 40), 36u);
    monster->DisposeAll();
  }
}

TEST_F(SpiralTest, StopsWhenTheOwnerDies) {
  const auto monster = AddArmedMonster(spiral);
  monster->WeaponAttack();
  EXPECT_GT(CountNewBullets(*monster, 5), 0u);
  run.Kill(*monster);
  EXPECT_EQ(CountNewBullets(*monster, 5), 0u);
}

TEST_F(SpiralTest, NeedsATarget) {
  const auto monster = AddArmedMonster(spiral);
  monster->Weapon->SetTargEnt(nullptr);
  monster->WeaponAttack();
  EXPECT_EQ(CountNewBullets(*monster, 3), 0u);
}

// A burst is four bullets, one in each frame. Unlike a spiral, it doesn't stop when its owner dies.
TEST_F(MonsterWeaponsTest, ABurstGoesOnAfterTheOwnersDeath) {
  const auto monster = AddArmedMonster(burst);
  monster->WeaponAttack();
  run.Kill(*monster);
  run.Step(5);
  const auto headings = Headings(burst);
  EXPECT_THAT(headings, SizeIs(4));
  EXPECT_THAT(headings, Each(DoubleNear(0, 22.5)));
  EXPECT_THAT(std::set(headings.begin(), headings.end()), SizeIs(4)) << "the directions are random";
}

TEST_F(MonsterWeaponsTest, ABurstEndsWhenTheOwnerIsRemoved) {
  const auto monster = AddArmedMonster(burst);
  monster->WeaponAttack();
  monster->DisposeAll();
  run.Step(5);
  EXPECT_THAT(Bullets(), IsEmpty());
}

// --- dashes and leaps: the monster moves ahead during the wind-up of its attack

struct LeapsTest : MonsterWeaponsTest {
  static void BeginWindUp(MonsterEntity& monster) { monster.Weapon->DataMgr().ActionData.Act_FightStart(); }
  static void EndWindUp(MonsterEntity& monster) { monster.Weapon->DataMgr().ActionData.Act_FightStartEnd(); }
  // A leap lasts from 0.4 to 0.6 s after the beginning of the wind-up.
  void LeapHalfway(MonsterEntity& monster) {
    monster.SetPosition(middle - TSVector{0, 0, 2});
    BeginWindUp(monster);
    run.Step(500ms);
    ASSERT_GT(monster.Position().y, 0.5_fp);
  }
};

TEST_F(LeapsTest, ALeapIs4MetresLongAndEndsOnTheGround) {
  for (const int weapon : leapingWeapons) {
    const auto monster = AddArmedMonster(weapon);
    LeapHalfway(*monster);
    run.Step(4);
    EXPECT_EQ(monster->Position().y, 0);
    EXPECT_NEAR((monster->Position().z - middle.z).ToFloat(), -2 + 4, 0.01);
    monster->DisposeAll();
  }
}

TEST_F(LeapsTest, ALeapEndsBeforeTheWall) {
  for (const int weapon : leapingWeapons) {
    constexpr FP towardsWall = 0;
    const auto monster = AddArmedMonster(weapon, towardsWall, {0, 0, 2});  // the wall is less than 4 m away
    BeginWindUp(*monster);
    run.Step(750ms);
    constexpr FP distance = 0.75_fp;
    EXPECT_TRUE(run.Map().GetCurRoomInstance()->IsInsideWalls(monster->Position(), distance));
    EXPECT_EQ(monster->Position().y, 0);
    monster->DisposeAll();
  }
}

TEST_F(LeapsTest, TheEndOfTheWindUpAndAStunPutTheMonsterBackOnTheGround) {
  const auto stun = [](MonsterEntity& monster) { monster.DataEntity->UpdateDizzy(1); };
  for (const int weapon : leapingWeapons) {
    for (const std::function<void(MonsterEntity&)>& interrupt : {&LeapsTest::EndWindUp, +stun}) {
      const auto monster = AddArmedMonster(weapon);
      LeapHalfway(*monster);
      interrupt(*monster);
      EXPECT_EQ(monster->Position().y, 0);
      monster->DisposeAll();
    }
  }
}

// A stunned monster drops its weapon, and takes it again before its next attack.
TEST_F(LeapsTest, ADashIs2MetresLongUnlessTheMonsterWasStunned) {
  constexpr int dashingWeapon = 10610501;
  const auto monster = AddArmedMonster(dashingWeapon);
  const auto distanceAfter = [&](int frames) {  // of a wind-up
    monster->SetPosition(middle);
    BeginWindUp(*monster);
    run.Step(frames);
    return monster->Position().DistanceTo(middle).ToFloat();
  };
  EXPECT_EQ(distanceAfter(6), 0);  // the dash begins after 0.4 s
  EXPECT_NEAR(distanceAfter(10), 2, 0.001);
  for (const int change : {1, -1}) monster->DataEntity->UpdateDizzy(change);  // a stun begins and ends
  EXPECT_EQ(distanceAfter(10), 0);
  monster->ChangeWeapon(dashingWeapon);
  EXPECT_NEAR(distanceAfter(10), 2, 0.001);
}

}  // namespace
