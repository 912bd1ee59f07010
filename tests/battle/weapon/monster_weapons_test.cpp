// The weapons of monsters that have a class of their own: fans, rings, bursts and leaps.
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

namespace {

// The weapons with a class of their own. A weapon's id is also that of its bullets.
constexpr int weapons[] = {130003,   130006,   10110207, 10110401, 10110701, 10210701, 10210901, 10610501, 11000201,
                           11000301, 11000401, 12000301, 13000201, 13000401, 13000501, 14000301, 14000401};
constexpr int leapAndFan = 10110207, leapAndVolley = 10210701;
constexpr int ringWeapon = 14000301;   // 36 bullets, one in each frame
constexpr int burstWeapon = 14000401;  // four bullets, one in each frame

std::string Rows() {
  std::string rows;
  for (const int id : weapons) rows += BulletRow(id, {{"sSpeed", 0}, {"sDistance", 40}, {"sModelScale", 1}});
  return rows;
}

struct WeaponObjectsTest : ArenaTest {
  WeaponObjectsTest() : ArenaTest(Rows()) { Hero().SetPosition(middle - TSVector{3, 0, 3}); }

  // heading: 0 is +z, and 90 is +x. offset: from the middle of the room.
  Ref<MonsterEntity> AddArmedMonster(int weapon, FP heading, TSVector offset = {}) {
    const auto monster = AddTarget(offset);
    monster->transform->SetRotation(Rotation::Euler(0, heading, 0));
    monster->ChangeWeapon(weapon);
    monster->Weapon->SetTargEnt(&Hero());
    for (const auto& bullet : Bullets()) bullet->DisposeAll();  // so that tests see only later ones
    return monster;
  }
  // Of the weapon's bullets, in the order in which they left, in degrees to the right of their owner's heading.
  std::vector<double> Headings(int weapon, FP ownersHeading) {
    std::vector<double> angles;
    for (const auto& bullet : Bullets()) {
      if (bullet->IDType != weapon) continue;  // an orb that the monster carries
      const double angle = (bullet->transform->GetAngle() - ownersHeading).ToFloat();
      // Straight back is 180, even if it came out as -180 or a little more.
      angles.push_back(angle > 180 ? angle - 360 : angle <= -179 ? angle + 360 : angle);
    }
    return angles;
  }
};

TEST_F(WeaponObjectsTest, FansAndRingsFollowTheOwnersHeading) {
  const std::vector<double> ahead{0}, wide{-45, 0, 45}, narrow{-20, 0, 20}, star{0, 72, 144, -144, -72};
  std::vector<double> ring;  // -22.5, 0, 22.5, … 180, and then from -157.5 on
  for (int i = 0; i < 16; ++i) ring.push_back(22.5 * (i - 1) - (i > 9 ? 360 : 0));
  const std::pair<int, std::vector<double>> fans[] = {
      {130003, ahead},    {130006, ahead},   {10110207, wide},  {10110401, wide},   {10110701, star},
      {10210701, ahead},  {10210901, ahead}, {10610501, ahead}, {11000201, narrow}, {11000301, narrow},
      {11000401, narrow}, {12000301, ahead}, {13000201, ring},  {13000401, star},   {13000501, narrow}};
  // The sample game has this weapon, too, and its bullets have a random spread there.
  constexpr int spittersWeapon = 10110401;
  for (const FP heading : {0, 90, 200}) {
    for (const auto& [weapon, headings] : fans) {
      const auto monster = AddArmedMonster(weapon, heading);
      monster->WeaponAttack();
      const double tolerance = weapon == spittersWeapon ? 5 : 0.01;
      EXPECT_THAT(Headings(weapon, heading), Pointwise(DoubleNear(tolerance), headings)) << weapon;
      monster->DisposeAll();
    }
  }
}

TEST_F(WeaponObjectsTest, ARingStopsWhenItsOwnerDies) {
  std::set<int> seen;  // the IDs of bullets
  const auto countNewBullets = [&](const MonsterEntity& owner, int frames) {
    for (const std::size_t before = seen.size();; run.Step()) {
      for (const auto& bullet : Bullets()) {
        const TSVector away = bullet->Position() - owner.Position();
        const bool isNew = seen.insert(bullet->ID).second;
        if (!isNew) continue;
        EXPECT_GT(away.Normalized().Dot(bullet->direction.Normalized()), 0.99_fp);  // flies away from the owner
      }
      if (frames-- == 0) return seen.size() - before;
    }
  };
  for (const FP heading : {0, 180}) {
    const auto monster = AddArmedMonster(ringWeapon, heading);
    monster->WeaponAttack();
    EXPECT_EQ(countNewBullets(*monster, 36), 36u);
    monster->DisposeAll();
  }

  const auto monster = AddArmedMonster(ringWeapon, 0);
  monster->Weapon->SetTargEnt(nullptr);
  monster->WeaponAttack();
  EXPECT_EQ(countNewBullets(*monster, 3), 0u) << "without a target";
  monster->Weapon->SetTargEnt(&Hero());
  monster->WeaponAttack();
  EXPECT_GT(countNewBullets(*monster, 5), 0u);
  run.Kill(*monster);
  EXPECT_EQ(countNewBullets(*monster, 5), 0u);
}

TEST_F(WeaponObjectsTest, ABurstGoesOnAfterTheOwnersDeathButNotAfterItsRemoval) {
  const auto dying = AddArmedMonster(burstWeapon, 0);
  dying->WeaponAttack();
  run.Kill(*dying);
  run.Step(5);
  EXPECT_THAT(Headings(burstWeapon, 0), SizeIs(4));
  EXPECT_THAT(Headings(burstWeapon, 0), Each(DoubleNear(0, 22.5)));  // random directions
  dying->DisposeAll();

  const auto removed = AddArmedMonster(burstWeapon, 0);
  removed->WeaponAttack();
  removed->DisposeAll();
  run.Step(5);
  EXPECT_THAT(Bullets(), IsEmpty());
}

TEST_F(WeaponObjectsTest, LeapsEndOnTheGroundInsideTheRoom) {
  for (const int weapon : {leapAndFan, leapAndVolley}) {
    const auto monster = AddArmedMonster(weapon, 0, {0, 0, -2});
    const auto& attack = monster->Weapon->DataMgr().ActionData;
    const auto leapForHalfASecond = [&] {
      attack.Act_FightStart();
      run.Step(500ms);  // 0.5 s: the leap lasts from 0.4 to 0.6 s
    };
    leapForHalfASecond();
    EXPECT_GT(monster->Position().y, 0.5_fp);
    run.Step(4);
    EXPECT_EQ(monster->Position().y, 0);
    EXPECT_NEAR((monster->Position().z - middle.z).ToFloat(), -2 + 4, 0.01);  // a leap of 4 m

    attack.Act_FightStart();  // less than 4 m are left before the wall
    run.Step(750ms);
    const CRoomInstance& room = *run.Map().GetCurRoomInstance();
    EXPECT_TRUE(room.IsInsideWalls(monster->Position(), 0.75_fp));
    EXPECT_EQ(monster->Position().y, 0);

    // The end of the wind-up and a stun both put the monster back on the ground.
    monster->SetPosition(middle);
    leapForHalfASecond();
    attack.Act_FightStartEnd();
    EXPECT_EQ(monster->Position().y, 0);
    monster->SetPosition(middle);
    leapForHalfASecond();
    monster->DataEntity->UpdateDizzy(1);
    EXPECT_EQ(monster->Position().y, 0);
    monster->DisposeAll();
  }
}

}  // namespace
