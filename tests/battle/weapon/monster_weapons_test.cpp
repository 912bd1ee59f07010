// The weapons of monsters that have a class of their own: fans, rings, bursts and leaps.
#include "battle/weapon/monster_weapon.h"

#include <set>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/arena.h"

using testing::DoubleNear;
using testing::Each;
using testing::IsEmpty;
using testing::Pointwise;
using testing::SizeIs;

namespace {

constexpr int ids[] = {130003,   130006,   10110207, 10110401, 10110701, 10210701, 10210901, 10610501, 11000201,
                       11000301, 11000401, 12000301, 13000201, 13000401, 13000501, 14000301, 14000401};

std::string Rows() {
  std::string rows = "[Weapon_weapon]\niWeaponID iAttack sDistance sSpeed iTrigHurt sModelScale\n";
  for (const int id : ids) rows += std::to_string(id) + " 10 40 0 1 1\n";
  return rows;
}

struct WeaponObjectsTest : ArenaTest {
  WeaponObjectsTest() : ArenaTest(Rows()) { Hero().SetPosition(middle - TSVector{3, 0, 3}); }

  Ref<MonsterEntity> AddArmedMonster(int id, FP facing, TSVector at = {}) {
    const auto monster = AddTarget(at);
    monster->transform->SetRotation(Rotation::Euler(0, facing, 0));
    monster->ChangeWeapon(id);
    monster->Weapon->SetTargEnt(&Hero());
    for (const auto& bullet : Bullets()) bullet->DisposeAll();
    return monster;
  }
  // Of the bullets in the order in which they left, in degrees to the right of the owner's heading `facing`.
  std::vector<double> Headings(int id, FP facing) {
    std::vector<double> angles;
    for (const auto& bullet : Bullets()) {
      if (bullet->IDType != id) continue;  // an orb that the monster carries
      const double angle = (bullet->transform->GetAngle() - facing).ToFloat();
      angles.push_back(angle > 180 ? angle - 360 : angle <= -179 ? angle + 360 : angle);
    }
    return angles;
  }
};

TEST_F(WeaponObjectsTest, FansAndRingsFollowTheOwnersHeading) {
  const std::vector<double> ahead{0}, wide{-45, 0, 45}, narrow{-20, 0, 20}, star{0, 72, 144, -144, -72};
  std::vector<double> ring;
  for (int i = 0; i < 16; ++i) ring.push_back(22.5 * i - (i > 9 ? 382.5 : 22.5));
  const std::pair<int, std::vector<double>> fans[] = {
      {130003, ahead},    {130006, ahead},   {10110207, wide},  {10110401, wide},   {10110701, star},
      {10210701, ahead},  {10210901, ahead}, {10610501, ahead}, {11000201, narrow}, {11000301, narrow},
      {11000401, narrow}, {12000301, ahead}, {13000201, ring},  {13000401, star},   {13000501, narrow}};
  for (const FP facing : {0, 90, 200}) {
    for (const auto& [id, headings] : fans) {
      const auto monster = AddArmedMonster(id, facing);
      monster->WeaponAttack();
      constexpr double spread = 5;  // of the sample game's Spitter
      EXPECT_THAT(Headings(id, facing), Pointwise(DoubleNear(id == 10110401 ? spread : 0.01), headings)) << id;
      monster->DisposeAll();
    }
  }
}

TEST_F(WeaponObjectsTest, RingStopsWhenItsOwnerDies) {
  std::set<int> seen;
  const auto watch = [&](const MonsterEntity& owner, int frames) {  // returns the number of new bullets
    for (const std::size_t before = seen.size();; run.Step()) {
      for (const auto& bullet : Bullets()) {
        const TSVector out = bullet->Position() - owner.Position();
        if (seen.insert(bullet->ID).second) {
          EXPECT_GT(out.Normalized().Dot(bullet->direction.Normalized()), 0.99_fp);
        }
      }
      if (frames-- == 0) return seen.size() - before;
    }
  };
  for (const FP facing : {0, 180}) {
    const auto monster = AddArmedMonster(14000301, facing);
    monster->WeaponAttack();
    EXPECT_EQ(watch(*monster, 36), 36u);
    monster->DisposeAll();
  }
  const auto monster = AddArmedMonster(14000301, 0);
  monster->Weapon->SetTargEnt(nullptr);
  monster->WeaponAttack();
  EXPECT_EQ(watch(*monster, 3), 0u) << "at nobody";
  monster->Weapon->SetTargEnt(&Hero());
  monster->WeaponAttack();
  EXPECT_GT(watch(*monster, 5), 0u);
  run.Kill(*monster);
  EXPECT_EQ(watch(*monster, 5), 0u);
}

TEST_F(WeaponObjectsTest, BurstGoesOnAfterTheOwnersDeathButNotAfterItsRemoval) {
  const auto dying = AddArmedMonster(14000401, 0);
  dying->WeaponAttack();
  run.Kill(*dying);
  run.Step(5);
  EXPECT_THAT(Headings(14000401, 0), SizeIs(4));
  EXPECT_THAT(Headings(14000401, 0), Each(DoubleNear(0, 22.5)));
  dying->DisposeAll();

  const auto gone = AddArmedMonster(14000401, 0);
  gone->WeaponAttack();
  gone->DisposeAll();
  run.Step(5);
  EXPECT_THAT(Bullets(), IsEmpty());
}

TEST_F(WeaponObjectsTest, LeapsEndInsideTheRoom) {
  for (const int id : {10110207, 10210701}) {
    const auto monster = AddArmedMonster(id, 0, {0, 0, -2});
    const auto& steps = monster->Weapon->DataMgr().ActionData;
    const auto z = [&] { return (monster->Position().z - middle.z).ToFloat(); };
    steps.Act_FightStart();
    run.Step(8);
    EXPECT_GT(monster->Position().y, 0.5_fp);
    run.Step(4);
    EXPECT_EQ(monster->Position().y, 0);
    EXPECT_NEAR(z(), 2, 0.01);

    steps.Act_FightStart();  // there are no 4 m left before the wall
    run.Step(12);
    const CRoomInstance& room = *run.Map().GetCurRoomInstance();
    EXPECT_TRUE(room.IsInsideWalls(monster->Position(), 0.75_fp));
    EXPECT_EQ(monster->Position().y, 0);

    monster->SetPosition(middle);
    steps.Act_FightStart();
    run.Step(8);
    steps.Act_FightStartEnd();  // the shot came in the air
    EXPECT_EQ(monster->Position().y, 0);

    monster->SetPosition(middle);
    steps.Act_FightStart();
    run.Step(8);
    monster->DataEntity->UpdateDizzy(1);
    EXPECT_EQ(monster->Position().y, 0);
    monster->DisposeAll();
  }
}

}  // namespace
