// Every bullet that a weapon can fire: made by its own class, and gone without a trace, however it ends.
#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/arena.h"

using testing::IsEmpty;

namespace {

constexpr int ids[] = {
    10000000,  10000001,  1010008, 1010011,   1010012,   1010013, 1010014,   1010016,   1010017,   1010018,  1010019,
    101001901, 1010021,   1010022, 101002301, 101002302, 1010028, 1010104,   1010105,   1010106,   1010107,  1010112,
    1010113,   1010114,   1010116, 1010117,   1010205,   1010801, 10210101,  10210900,  10210901,  10210902, 1030119,
    103011901, 2000001,   2000008, 2000019,   2000021,   2000031, 2000033,   200003401, 2000035,   2000036,  2000037,
    2000038,   2000039,   2000044, 2000045,   2000051,   2000052, 2000053,   200020901, 2000211,   2000212,  2000213,
    200021301, 2000316,   2000320, 200032301, 200032302, 2000324, 200032401, 2000325,   200032501, 2000327,  2000328,
    2000332,   200033201, 2000335, 2000336,   2000337,   2000338, 2000339,   2000350,   2000351,   2000352,  2000353,
    2000355,   2001101,   2001103, 2001105,   2001106,   16000102};

// Rings need members of their kind, and lasers segments.
std::string Rows() {
  std::string rows =
      "[Weapon_weapon]\n"
      "iWeaponID iAttack sDistance sSpeed iAliveTime iTrigHurt iBallistic SAoeRange iSubBulletID iSubBulletNum\n"
      "9900001 5 3 10 500 1 0 2 0 0\n";
  for (const int id : ids) {
    const bool ring = id == 1010019 || id == 2001105;
    rows += std::to_string(id) + " 5 3 10 500 1 0 2 " + (ring ? "2001106" : "9900001") + " 2\n";
  }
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
};

TEST_F(CatalogueTest, EachIsOfItsClassAndEndsWithoutATrace) {
  constexpr int plain = 1010008;
  const auto enemy = Target({0, 0, 2});
  for (const int id : ids) {
    ErrorLog errors;
    const auto bullet = Fire(id);
    EXPECT_EQ(typeid(*bullet) == typeid(BulletBaseEntity), id == plain) << id;
    run.Step(15);
    for (const auto& left : Bullets()) left->DisposeAll();  // some wait for their weapon
    run.Step(2);
    EXPECT_THAT(Bullets(), IsEmpty()) << id;
    EXPECT_THAT(errors.Take(), IsEmpty()) << id;
    Heal(*enemy);
  }
}

TEST_F(CatalogueTest, EachBearsThatItsShooterGoes) {
  for (const int id : ids) {
    const auto shooter = Target({0, 0, 2});
    ErrorLog errors;
    run.World().BulletCreater().GenerateBullet(
        {.EntSelf = shooter.Get(), .BulletID = id, .pos = shooter->Position(), .rota = 180, .faceTarget = false});
    run.Step();
    shooter->DisposeAll();
    run.Step(15);
    for (const auto& left : Bullets()) left->DisposeAll();
    run.Step(2);
    EXPECT_THAT(errors.Take(), IsEmpty()) << id;
    Heal(Hero());
  }
}

TEST_F(CatalogueTest, AllGoWithTheirMap) {
  for (const int id : ids) Fire(id);
  run.Step();
  run.Map().GotoNextMap(true);
  run.Step(5);
  for (const auto& left : Bullets()) EXPECT_TRUE(left->StaysWithOwner()) << left->IDType;
}

}  // namespace
