// Heroes' weapons that have a class of their own. Most of their rows are those of the sample game.
//
// Waits and time limits are rounded up to whole logic frames of 66 ms: 3.9 s are 60 frames, and 2.6 s are 40.
#include "battle/bullet/bombs.h"
#include "battle/combat/arena.h"
#include "battle/entity/assist_entity.h"
#include "battle/skill/area_effects.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/weapon/hero_weapon.h"
#include "support/device.h"
#include "support/weapon_rows.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace {

constexpr int pistol = 80001;
constexpr int hornetNest = 80009;          // each bullet follows an enemy of its own
constexpr int marksmanRifle = 83022;       // a bullet for each of the nearest enemies
constexpr int lightningRod = 80013;        // beams join its bullets that have stuck
constexpr int piercingGun = 81002;         // its bullets pass through enemies
constexpr int chargedPiercingGun = 80016;  // like piercingGun, but only after a long charge
constexpr int steadyRifle = 80021;         // four bullets in flight at most
constexpr int astrolabe = 80028;           // its bullets gather around the hero first
constexpr int multiBarrelGun = 80035;      // three kinds of bullets in each shot
constexpr int signalGun = 80062;           // bombs across the room, and then a rest
constexpr int lastShotGun = 80056;         // the hero throws the weapon itself
constexpr int boxBreakingGun = 81004;      // breaks a box if there is no enemy
constexpr int moonRing = 81105;            // a ring of bullets around the hero
constexpr int amulet = 80025;              // saves its hero's life, and is used up
constexpr int emberBlade = 90012;          // its charge costs energy, and hurts nearby
constexpr int infinityGlove = 90013;       // a full charge strikes the room, for HP
constexpr int spentGlove = 90014;          // what the infinity glove becomes
constexpr int banner = 90015;              // calls a helper

constexpr int crate = 13013;           // a box that the hero can break
constexpr int ringMember = 2001106;    // a bullet of the moon ring
constexpr int fullChargeFx = 4000001;  // of the charged gun

std::string Rows() {
  return BulletRow(plainBullet, {{"sDistance", 40}, {"sSpeed", 1}}) + GunRow(piercingGun) +
         GunRow(boxBreakingGun, {{"iAttackRange", 5}}) +
         GunRow(chargedPiercingGun, {{"iCumulate", 1},
                                     {"iCumulateGridNum", 3},
                                     {"iCumulateEachTime", 500},  // ms
                                     {"iAttackAddMaxTime", 1500},
                                     {"iCumulateFullFxID", fullChargeFx}}) +
         R"(
[Goods_Goods]
iGoodID  sNotes  iBlood  sDropItem
13013    Crate   3       1;0;10;10000
)";
}

struct HeroWeaponsTest : ArenaTest {
  HeroWeaponsTest() : ArenaTest(Rows()) {
    Weapons().DestroyAllWeapon();
    for (MonsterEntity* const other : run.World().GetMonsters()) other->DisposeAll();  // in the next room
  }
  CWeaponComp& Weapons() { return *Hero().WeaponComp; }
  CarriedWeapon& Pick(int id) {
    CarriedWeapon& weapon = *Weapons().OnPickWeapon(id, {.createPos = middle});
    Hero().DataEntity->CurrentMP = Hero().DataEntity->MpMax;
    return weapon;
  }
  void Attack() { Weapons().MainWeapon()->HeroWeapon->Attack(); }
  void TurnHero(FP angle) { Hero().transform->SetRotation(Rotation::Euler(0, angle, 0)); }  // 0 is +z, and 90 is +x
  void RemoveBullets() {
    for (const auto& bullet : Bullets()) bullet->DisposeAll();
  }
  void SetTrigger(bool isNewPress) {
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
        {.isInputFire = isNewPress, .isLongPress = !isNewPress, .touchState = int(InputUIEventType::PressDown)});
  }
  void HoldTrigger(Duration time) { HoldTrigger(FramesOf(time)); }
  void HoldTrigger(int frames) {  // and releases it
    for (int frame = 0; frame < frames; ++frame) {
      SetTrigger(frame == 0);
      run.Step();
    }
  }
  std::size_t CountHelpers() { return run.World().GetEntities<AssistCalledEntity>().size(); }
  std::vector<int> Effects() {  // the ids of those that heroes and their helpers show
    std::vector<int> shown;
    for (const auto* effect : run.World().GetEntities<PureEffectEntity>()) {
      if (effect->FxID != 0) shown.push_back(effect->FxID);
    }
    return shown;
  }
};

TEST_F(HeroWeaponsTest, SomeGunsAimEachBulletAtAnotherEnemy) {
  const auto near = AddTarget({0, 0, 2}), far = AddTarget({2, 0, 3});
  Pick(hornetNest);
  Attack();
  run.Step(3);  // its three bullets leave one after another
  std::vector<Entity*> targets;
  for (const auto& bullet : Bullets()) targets.push_back(bullet->TraceTarget.Get());
  EXPECT_THAT(targets, UnorderedElementsAre(near.Get(), far.Get(), near.Get()));

  RemoveBullets();
  Pick(marksmanRifle);
  Attack();
  EXPECT_THAT(Bullets(), SizeIs(2));  // one for each enemy
  far->DisposeAll();
  near->DisposeAll();
  Attack();
  EXPECT_THAT(Bullets(), SizeIs(2 + 1)) << "without an enemy, one straight ahead";
}

TEST_F(HeroWeaponsTest, BeamsJoinTheBulletsThatStick) {
  const auto left = AddTarget({-2, 0, 2}), between = AddTarget({0, 0, 2}), right = AddTarget({2, 0, 2});
  Pick(lightningRod);
  for (const FP towardsTarget : {315, 45}) {  // the left one and the right one
    TurnHero(towardsTarget);
    Attack();
    run.Step(950ms);
  }
  EXPECT_GT(LostHP(*right), 0);
  EXPECT_EQ(LostHP(*between), 0);
  run.Step(2.95s);  // the beam comes 3 s after the second bullet
  EXPECT_GT(LostHP(*between), 0);
}

TEST_F(HeroWeaponsTest, StuckBulletsDisappearWhenTheFightIsWon) {
  constexpr FP towardsWall = 90;
  Pick(lightningRod);
  TurnHero(towardsWall);
  Attack();
  const auto inWall = Bullets().back();
  ASSERT_TRUE(run.StepUntil([&] { return inWall->AttachedToTarget; }));
  const auto last = AddTarget({0, 0, 2});
  last->SetHPValue(1);
  Hero().transform->SetRotation(Rotation::identity);
  Attack();  // kills the last enemy
  const auto inEnemy = Bullets().back();
  ASSERT_TRUE(run.StepUntil([&] { return run.Map().GetCurRoomInstance()->RoomState() == ERoomState::ePassed; }));
  run.Step();
  EXPECT_TRUE(inWall->IsDisposed());
  EXPECT_TRUE(inEnemy->IsDisposed());

  // The weapon counts its bullets anew. The next one sticks, and no beam comes and ends it: beams only come 3 s after a
  // second bullet.
  TurnHero(towardsWall);
  Attack();
  const auto single = Bullets().back();
  run.Step(3.9s);
  EXPECT_TRUE(single->AttachedToTarget);
  EXPECT_FALSE(single->IsDisposed());

  // In the next map, the weapon counts anew, too.
  constexpr bool atOnce = true;  // the hero doesn't vanish first
  run.Map().GotoNextMap(atOnce);
  EXPECT_TRUE(single->IsDisposed());
  Hero().SetPosition(middle);
  TurnHero(towardsWall);
  Attack();
  const auto first = Bullets().back();
  run.Step(3.9s);
  EXPECT_TRUE(first->AttachedToTarget);
  EXPECT_FALSE(first->IsDisposed());
}

TEST_F(HeroWeaponsTest, BulletsPassThroughEnemiesAfterALongChargeOrFromTheRightGun) {
  const auto passesEnemies = [&](int gun, FP chargeSeconds) {
    Pick(gun);
    Hero().LastCumulatedTime = chargeSeconds;
    Attack();
    const bool passes = Bullets().back()->ThroughEntity;
    Bullets().back()->DisposeAll();
    return passes;
  };
  EXPECT_FALSE(passesEnemies(chargedPiercingGun, 0.9_fp));
  EXPECT_TRUE(passesEnemies(chargedPiercingGun, 1));  // two steps of half a second
  EXPECT_TRUE(passesEnemies(piercingGun, 0));
}

TEST_F(HeroWeaponsTest, EachFullChargeIsShownOnce) {
  Pick(chargedPiercingGun);
  std::set<int> effects;  // all that were seen
  for (std::size_t charge = 1; charge <= 2; ++charge) {
    for (int frame = 0; frame < 50; ++frame) {
      run.stick = {frame / 5 % 2 ? 1 : 0, 0};  // the hero walks, stands and walks
      SetTrigger(frame == 0);
      run.Step();
      for (const auto* effect : run.World().GetEntities<PureEffectEntity>()) {
        if (effect->FxID == fullChargeFx) effects.insert(effect->ID);
      }
    }
    EXPECT_THAT(effects, SizeIs(charge));
    run.Step(2.6s);  // the effect ends after 2 s
    EXPECT_THAT(Effects(), IsEmpty());
  }
}

TEST_F(HeroWeaponsTest, SomeGunsLimitGatherOrMixTheirBullets) {
  Pick(steadyRifle);
  for (int i = 0; i < 6; ++i) Attack();
  EXPECT_THAT(Bullets(), SizeIs(4));
  Bullets()[0]->DisposeAll();
  Attack();  // there is room for one bullet again
  EXPECT_THAT(Bullets(), SizeIs(4));
  RemoveBullets();

  const auto enemy = AddTarget({0, 0, 3});
  Pick(astrolabe);
  for (int i = 0; i < 2; ++i) {  // two gather with each shot
    Attack();
    run.Step(1.3s);
    EXPECT_EQ(LostHP(*enemy), 0);
  }
  EXPECT_THAT(Bullets(), SizeIs(4));  // as many as a full charge has steps
  Hero().SetAttackTarget(enemy.Get());
  Attack();  // sends them to the target
  run.Step(1.3s);
  EXPECT_GT(LostHP(*enemy), 0);

  RemoveBullets();
  Pick(multiBarrelGun);
  Attack();
  std::vector<int> ids;
  for (const auto& bullet : Bullets()) ids.push_back(bullet->IDType);
  EXPECT_THAT(ids, ElementsAre(80001001, 80003001, 80009001));  // as its row lists them
}

TEST_F(HeroWeaponsTest, AShotThatCannotLeaveCostsNothing) {
  CarriedWeapon& weapon = Pick(steadyRifle);
  for (int i = 0; i < 3; ++i) Attack();  // one more bullet may fly
  const int64_t energy = Hero().DataEntity->CurrentMP;
  const auto queueShot = [&] { Hero().DispatchEvent(EntityEvent::AttackPrevEnd, 0, {Ref<WeaponData>(&weapon)}); };
  queueShot();
  queueShot();
  for (int frame = 0; frame < 10; ++frame) {
    for (const auto& bullet : Bullets()) bullet->MoveSpd = 0;  // so that none of them ends
    run.Step();
  }
  EXPECT_THAT(Bullets(), SizeIs(4));
  EXPECT_EQ(Hero().DataEntity->CurrentMP, energy - weapon.GetMPCost());
}

TEST_F(HeroWeaponsTest, BombsFallAcrossTheRoomAndThenTheWeaponRests) {
  Pick(signalGun);
  EXPECT_TRUE(Weapons().MainWeapon()->HeroWeapon->AttackCondition());
  const auto enemy = AddTarget({2, 0, 2});
  Attack();
  run.Step(1.1s);  // the last of three bombs begins to fall after 1 s
  std::vector<FP> places;
  for (const auto& bullet : Bullets()) places.push_back(bullet->Position().x - middle.x);
  EXPECT_THAT(places, ElementsAre(-8, 0, 8));
  run.Step(2.1s);  // all bombs have come down
  EXPECT_THAT(Bullets(), IsEmpty());
  EXPECT_GT(LostHP(*enemy), 0);
  EXPECT_FALSE(Weapons().MainWeapon()->HeroWeapon->AttackCondition());
  run.Step(2.8s);  // 6 s since the shot
  EXPECT_TRUE(Weapons().MainWeapon()->HeroWeapon->AttackCondition());
}

TEST_F(HeroWeaponsTest, AHeroLosesTheWeaponThatHeThrowsAsABomb) {
  Pick(pistol);
  Pick(lastShotGun);
  ChangeAttribute(Hero(), "BulletQuickShoot", 1);  // repeats each bullet
  Hero().SetPosition(middle + TSVector{2, 0, 2});
  const auto enemy = AddTarget({-1, 0, -1});
  Attack();
  run.Step(5);
  EXPECT_EQ(Weapons().GetMainWeaponID(), pistol);
  EXPECT_THAT(Weapons().WeaponList(), SizeIs(1));
  run.Step(5.9s);  // it climbs, and then comes down in the middle of the room
  EXPECT_GT(LostHP(*enemy), 0);
  EXPECT_THAT(Bullets(), IsEmpty());
}

TEST_F(HeroWeaponsTest, ABoxBreakingGunBreaksABoxWhenThereIsNoEnemy) {
  const auto box = run.World().CreateEntityByTypeID(crate, ETypeEntity::Goods, middle + TSVector{0, 0, 2}, {});
  run.Step();
  Pick(boxBreakingGun);
  Attack();
  run.Step(2);
  EXPECT_TRUE(box->IsDisposed());
  EXPECT_THAT(Bullets(), IsEmpty());
  Attack();  // nothing is left to break
  EXPECT_THAT(Bullets(), SizeIs(1));
}

TEST_F(HeroWeaponsTest, AMoonRingFiresAgainWhenNoBulletOfItsRingIsLeft) {
  constexpr std::size_t ring = 4;  // the middle of the ring, and three bullets around it
  Pick(moonRing);                  // fires at once
  EXPECT_THAT(Bullets(), SizeIs(ring));
  run.Step(5);
  Attack();  // does nothing
  run.Step(2);
  EXPECT_THAT(Bullets(), SizeIs(ring));
  for (const auto& bullet : Bullets()) {
    if (bullet->IDType == ringMember) bullet->DisposeAll();
  }
  Attack();
  run.Step(2);
  EXPECT_THAT(Bullets(), SizeIs(ring));

  Hero().WeaponComp->OnGotoNextMap();
  run.Step(2);
  EXPECT_THAT(Bullets(), IsEmpty());
  Attack();
  Weapons().DestroyAllWeapon();
  run.Step(2);
  EXPECT_THAT(Bullets(), IsEmpty());
}

TEST_F(HeroWeaponsTest, CirclingBulletsEndWithTheirWeapon) {
  Pick(astrolabe);
  Attack();
  run.Step(1.3s);
  EXPECT_THAT(Bullets(), SizeIs(2));
  Weapons().DestroyAllWeapon();
  run.Step(2);
  EXPECT_THAT(Bullets(), IsEmpty());
  for (int heldFrames = 1; heldFrames < 15; ++heldFrames) {  // a shot may be queued when the weapon goes
    Pick(moonRing);
    HoldTrigger(heldFrames);
    Weapons().DestroyAllWeapon();
    run.Step(600ms);
    EXPECT_THAT(Bullets(), IsEmpty()) << heldFrames;
  }
}

TEST_F(HeroWeaponsTest, AnAmuletDisappearsWhenItSavesTheHerosLife) {
  constexpr int speedBuff = 9527;
  Pick(amulet);
  Attack();  // does nothing
  EXPECT_THAT(Bullets(), IsEmpty());
  run.Kill(Hero());
  EXPECT_FALSE(Hero().IsDead());
  EXPECT_TRUE(Hero().GetBuffByID(speedBuff));
  EXPECT_THAT(Weapons().WeaponList(), IsEmpty());
  run.Step(2.6s);  // the last effect ends after 2 s
  EXPECT_THAT(Effects(), IsEmpty());
}

TEST_F(HeroWeaponsTest, AChargeCostsEnergyAndHurtsEnemiesNearby) {
  Pick(emberBlade);
  const auto enemy = AddTarget({0, 0, 1});
  const int before = Hero().DataEntity->GetCurrentMPValue();
  HoldTrigger(2.6s);
  EXPECT_LT(Hero().DataEntity->GetCurrentMPValue(), before);
  EXPECT_GT(LostHP(*enemy), 0);
}

TEST(TeammatesChargeTest, TheEffectOfAChargeEndsWhenItsHeroLeaves) {
  constexpr int ownHero = 0, teammate = 1;
  for (const int weapon : {emberBlade, infinityGlove}) {
    Device device(ownHero);
    device.Hero(teammate).WeaponComp->OnPickWeapon(weapon, {.createPos = device.Hero(teammate).Position()});
    int tick = 0;
    const auto holdTriggerAndCountEffects = [&](int frames) {
      for (; frames > 0; --frames) {
        Inputs inputs;
        for (auto& input : inputs) input = Make<TPlayerInputData>();
        const auto& action = inputs[teammate]->playerInputAction = Make<TPlayerInputAction>();
        action->touchState = uint8_t(InputUIEventType::PressDown);
        action->isInputFire = tick == 0;
        action->isLongPress = tick > 0;
        device.RunFrame(tick++, inputs);
      }
      int count = 0;
      device.run.World().ForEachEntity([&](BaseEntity& entity) {
        const auto* const effect = dynamic_cast<EffectEntity*>(&entity);
        count += effect && effect->FxID != 0;
      });
      return count;
    };
    EXPECT_GT(holdTriggerAndCountEffects(60), 0) << weapon;
    const auto notice = Make<TNotifyPVPKickOff>();
    notice->MemPos = teammate + 1;  // the server counts from 1
    device.run.World().OnKickOffPlayer(*notice);
    EXPECT_EQ(holdTriggerAndCountEffects(2), 0) << weapon;
  }
}

// The next map revives a dead hero, but it ends the effects that he had.
TEST(BannerInATeamTest, GlowsAgainWhenItsHeroIsRevivedByTheNextMap) {
  Device device(0);
  Player& hero = device.Hero(0);
  int tick = 0;
  const auto countGlows = [&] {
    for (int frame = 0; frame < 3; ++frame) device.RunFrame(tick++, {});
    constexpr int readyFx = 4000302;
    const auto effects = device.run.World().GetEntities<PureEffectEntity>();
    return std::ranges::count(effects, readyFx, &PureEffectEntity::FxID);
  };
  hero.WeaponComp->OnPickWeapon(banner);
  EXPECT_EQ(countGlows(), 1);
  device.run.Kill(hero);
  device.run.Map().GotoNextMap();
  while (hero.IsDead() && tick < 100) device.RunFrame(tick++, {});
  ASSERT_FALSE(hero.IsDead());
  EXPECT_EQ(countGlows(), 1);
}

TEST_F(HeroWeaponsTest, AFullChargeStrikesTheRoomWhenItIsReleased) {
  const auto enemy = AddTarget({3, 0, 3});
  Pick(pistol);
  Pick(infinityGlove);
  HoldTrigger(2.6s);
  run.Step(5);
  EXPECT_EQ(LostHP(*enemy), 0) << "the charge was too short";

  HoldTrigger(5.9s);
  Weapons().ChangeWeapon();  // the charge ends without a release
  EXPECT_EQ(LostHP(*enemy), 0);
  Weapons().ChangeWeapon();
  run.Step(5);

  HoldTrigger(5.9s);
  EXPECT_EQ(LostHP(*enemy), 0);
  run.Step(5);  // the trigger is released
  EXPECT_GE(LostHP(*enemy), 9999);
  EXPECT_EQ(Weapons().GetMainWeaponID(), spentGlove);
  EXPECT_EQ(Hero().HPMaxValue(), 1);
}

TEST_F(HeroWeaponsTest, AHelperLeavesAfter17SecondsAndTheWeaponRests) {
  Pick(banner);
  HoldTrigger(650ms);
  EXPECT_EQ(CountHelpers(), 1u);
  run.Step(15.15s);
  EXPECT_EQ(CountHelpers(), 1u);
  run.Step(3.9s);  // 19 s. To leave takes the helper 0.8 s
  EXPECT_EQ(CountHelpers(), 0u);
  HoldTrigger(650ms);
  EXPECT_EQ(CountHelpers(), 0u) << "the weapon rests for 5 s";
  run.Step(3.3s);
  HoldTrigger(650ms);
  EXPECT_EQ(CountHelpers(), 1u);
  Weapons().DestroyAllWeapon();
  run.Step(950ms);
  EXPECT_EQ(CountHelpers(), 0u);
  EXPECT_THAT(Effects(), IsEmpty());
}

TEST_F(HeroWeaponsTest, AHelperLeavesWithALentWeaponAndWithTheHero) {
  const Ref<Player> hero(&Hero());
  const auto returnWeapon = [&] { Weapons().TmpResumeWeapon(); };
  const auto removeHero = [&] { hero->DisposeAll(); };
  const std::function<void()> endings[] = {returnWeapon, removeHero};
  for (const auto& end : endings) {
    Pick(pistol);
    Weapons().TmpReplaceWeapon(banner);
    HoldTrigger(650ms);
    EXPECT_EQ(CountHelpers(), 1u);
    end();
    run.Step(950ms);
    EXPECT_EQ(CountHelpers(), 0u);
    EXPECT_THAT(Effects(), IsEmpty());
  }
}

}  // namespace
