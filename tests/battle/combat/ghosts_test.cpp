// Dead heroes and hidden monsters are ghosts: attacks pass them, as if they weren't there.
#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/arena.h"
#include "battle/skill/area_effects.h"
#include "support/sample_game.h"
#include "support/weapon_rows.h"

namespace {

constexpr int ray = 9900002;  // its rays find the targets. The plain bullet finds those that its body touches
constexpr int mark = 9801;    // a buff that does nothing

struct GhostsTest : ArenaTest {
  GhostsTest()
      : ArenaTest(SmallBulletRow(plainBullet) +
                  BulletRow(ray, {{"iBallistic", BulletMover::eRaycast}, {"sSpeed", 60}}) +
                  TableRow("Buff_alone", {{"iBuffID", mark}, {"iTime", 9000}})) {}

  // The offset is added to the middle of the arena, so {} puts the friend exactly there. The three
  // frames run before the caller gets him.
  Ref<Player> AddFriend(TSVector offset) {  // from the middle
    const auto mate = run.World().CreateEntity<Player>(heroes::ranger, middle + offset, Rotation::identity);
    mate->InitWeapon();
    run.Step(3);
    return mate;
  }
  // A failed ASSERT_TRUE leaves only this helper, without the last step; the calling test goes on.
  void KillInTeam(Player& hero) {
    run.InTeam([&] { run.Kill(hero); });
    ASSERT_TRUE(hero.IsDead());
    run.Step();
  }
  // The shot can only go along the z axis: the angle is 0 when the place has the greater z,
  // otherwise 180. From a monster at z + 3 to the middle, way.z is -3, which gives 180. A
  // difference in x is ignored, so owner and place should share the same x.
  void FireAt(TSVector place, Entity& owner, int bullet) {  // from the owner, straight on
    const TSVector way = place - owner.Position();
    run.World().BulletCreater().GenerateBullet({.EntSelf = &owner,
                                                .BulletID = bullet,
                                                .pos = owner.Position(),
                                                .rota = way.z > 0 ? 0 : 180,
                                                .faceTarget = false});
  }
};

TEST_F(GhostsTest, AMonstersBulletFliesThroughADeadFriend) {
  // The friend stands halfway between the monster and the middle, so a bullet meets him first.
  const auto monster = AddTarget({0, 0, 3});
  const auto mate = AddFriend({0, 0, 1.5_fp});
  const auto hits = Make<EventCount>(Hero(), EntityEvent::Hitted);
  for (const int bullet : {plainBullet, ray}) {
    FireAt(middle, *monster, bullet);
    run.Step(1s);
    EXPECT_EQ(hits->count, 0) << bullet;  // the living friend stops it
  }
  KillInTeam(*mate);
  for (const int bullet : {plainBullet, ray}) {
    // The counter keeps adding up, so each kind of bullet has to start from 0 to be checked for
    // exactly one hit.
    hits->count = 0;
    FireAt(middle, *monster, bullet);
    run.Step(1s);
    EXPECT_EQ(hits->count, 1) << bullet;
  }
}

TEST_F(GhostsTest, AHerosBulletFliesThroughAHiddenMonster) {
  const auto hidden = AddTarget({0, 0, 1.5_fp}), behind = AddTarget({0, 0, 3});
  hidden->SetHide(true);
  for (const int bullet : {plainBullet, ray}) {
    // Lost HP adds up over several hits. Without healing, the damage of the first bullet would let
    // the check pass for the second one too.
    Heal(*behind);
    Fire(bullet);
    run.Step(1s);
    EXPECT_EQ(LostHP(*hidden), 0) << bullet;
    EXPECT_GT(LostHP(*behind), 0) << bullet;
  }
}

TEST_F(GhostsTest, AnAreaOnlyFindsVisibleMonsters) {
  // Both stand 1 away from the middle, well inside the radius of 3, so only being hidden can make
  // the difference.
  const auto hidden = AddTarget({0, 0, 1}), visible = AddTarget({1, 0, 0});
  hidden->SetHide(true);
  run.World().CreateEffect({.pos = middle,
                            .size = {0, 0, 3},  // the radius
                            .caller = &Hero(),
                            .AutoDeletLogic = 100,  // ms
                            .shapeType = ShapeType::CIRCLE,
                            .buffs = std::make_shared<std::vector<int>>(std::vector{mark}),
                            .targetMask = EffectEntity::Enemies});
  // No frame runs in between: the area has to give its buff while it is being created.
  EXPECT_FALSE(hidden->HasBuff(mark));
  EXPECT_TRUE(visible->HasBuff(mark));
}

TEST_F(GhostsTest, MinesStrikesAndTrapsHurtTheLivingHeroBesideADeadOne) {
  const auto monster = AddTarget({0, 0, 4});
  // The friend stands right in the middle, where each attack is placed below.
  const auto mate = AddFriend({});
  KillInTeam(Hero());
  const auto hits = Make<EventCount>(*mate, EntityEvent::Hitted);
  constexpr int mine = 12000501, strike = 14000501, trap = 11000801;
  for (const int bullet : {mine, strike, trap}) {
    hits->count = 0;
    const auto attack = run.World().BulletCreater().GenerateBullet(
        {.EntSelf = monster.Get(), .BulletID = bullet, .pos = middle, .faceTarget = false});
    // The attack has to stay in the middle, with the friend, for the whole 1.5 s.
    attack->EnableMoving(false);
    run.Step(1.5s);
    EXPECT_GT(hits->count, 0) << bullet;
    // An attack that is still there would go on into the next round and could add hits to the
    // count of another one.
    if (!attack->IsDisposed()) attack->DisposeAll();
  }
}

// A fire that burns a hidden monster already still hurts it, and so does a strike at the whole room.
TEST_F(GhostsTest, OnlyBulletsDoNotHurtAHiddenMonster) {
  const auto monster = AddTarget({0, 0, 2});
  monster->SetHide(true);
  run.World().TrigBulletHurt(Hero(), *monster, {});
  EXPECT_EQ(LostHP(*monster), 0);
  // A negative amount takes HP. The monster isn't healed in between, so the losses add up: 0 after
  // the bullet, 20 after the strike, 20 + 20 = 40 after the buff.
  run.World().SendHit_Skill(monster.Get(), -20);
  EXPECT_EQ(LostHP(*monster), 20);
  run.World().SendHit_Buff(monster.Get(), &Hero(), -20, GameBattleElementEnum::eNone, mark);
  EXPECT_EQ(LostHP(*monster), 40);
}

}  // namespace
