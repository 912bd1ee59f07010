// Heroes' weapons that have a class of their own. Most of them are in the sample game.
#include "battle/bullet/bombs.h"
#include "battle/entity/assist_entity.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_comp.h"
#include "battle/weapon/armed_hero.h"
#include "proto/enums.h"
#include "shell/events/reports.h"
#include "shell/events/views.h"
#include "shell/events/windows.h"
#include "support/device.h"
#include "view/controls/skill_btns.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace {

// The ids of the effects that heroes and their helpers show.
std::vector<int> ShownEffects(WorldMgr& world) {
  std::vector<int> shown;
  world.ForEachEntity([&](BaseEntity& entity) {
    const auto* const effect = dynamic_cast<EffectEntity*>(&entity);
    const bool isOfEntity =
        effect && effect->FxID != 0;  // others are only shown at a place, such as the flash of a shot
    if (isOfEntity) shown.push_back(effect->FxID);
  });
  return shown;
}

struct SpecialWeaponsTest : HeroWeaponsTest {
  SpecialWeaponsTest() { FillEnergy(); }
  std::vector<int> Effects() { return ShownEffects(run.World()); }
};

// --- guns that aim in their own way

TEST_F(SpecialWeaponsTest, EachHornetFollowsAnotherEnemy) {
  constexpr int hornetNest = 80009;
  const auto near = AddTarget({0, 0, 2}), far = AddTarget({2, 0, 3});
  Pick(hornetNest);
  Attack();
  run.Step(3);  // its three bullets leave one after another
  std::vector<Entity*> targets;
  for (const auto& bullet : Bullets()) targets.push_back(bullet->TraceTarget.Get());
  EXPECT_THAT(targets, UnorderedElementsAre(near.Get(), far.Get(), near.Get()));
}

TEST_F(SpecialWeaponsTest, TheMarksmanRifleFiresOneBulletAtEachEnemy) {
  constexpr int marksmanRifle = 83022;
  const auto ahead = AddTarget({0, 0, 3}), toTheRight = AddTarget({3, 0, 0});
  Pick(marksmanRifle);
  Attack();
  constexpr double spread = 10;  // degrees. The muzzle isn't in the middle of the hero, either
  EXPECT_THAT(Headings(), UnorderedElementsAre(testing::DoubleNear(0, spread), testing::DoubleNear(90, spread)));
  RemoveBullets();
  ahead->DisposeAll();
  toTheRight->DisposeAll();
  Attack();
  EXPECT_THAT(Headings(), ElementsAre(testing::DoubleNear(0, spread))) << "without an enemy, one straight ahead";
}

TEST_F(SpecialWeaponsTest, BulletsPassThroughEnemiesAfterALongChargeOrFromTheRightGun) {
  constexpr int piercingGun = 81002, chargedPiercingGun = 80016;
  AddToSampleGame(GunRow(piercingGun) +
                  GunRow(chargedPiercingGun, {{"iCumulate", 1}, {"iCumulateGridNum", 3}, {"iCumulateEachTime", 500}}));
  const auto passesEnemies = [&](int gun, FP chargeSeconds) {
    RemoveBullets();
    Pick(gun);
    Hero().LastCumulatedTime = chargeSeconds;
    Attack();
    return Bullets().back()->ThroughEntity;
  };
  EXPECT_FALSE(passesEnemies(chargedPiercingGun, 0.9_fp));
  EXPECT_TRUE(passesEnemies(chargedPiercingGun, 1));  // two steps of half a second. The third isn't needed
  EXPECT_TRUE(passesEnemies(piercingGun, 0));
}

TEST_F(SpecialWeaponsTest, ABoxBreakingGunBreaksABoxWhenThereIsNoEnemy) {
  constexpr int boxBreakingGun = 81004, crate = 13013;
  constexpr const char* tenGold = "1;0;10;10000";
  AddToSampleGame(GunRow(boxBreakingGun, {{"iAttackRange", 5}}) +
                  TableRow("Goods_Goods", {{"iGoodID", crate}, {"iBlood", 3}, {"sDropItemMid", tenGold}}));
  const auto box = run.World().CreateEntityByTypeID(crate, ETypeEntity::Goods, middle + TSVector{0, 0, 2}, {});
  const auto enemy = AddTarget({0, 0, -2});
  Pick(boxBreakingGun);
  Attack();
  run.Step(2);
  EXPECT_FALSE(box->IsDisposed());
  EXPECT_THAT(Bullets(), SizeIs(1));
  RemoveBullets();
  enemy->DisposeAll();
  Attack();
  run.Step(4);
  EXPECT_TRUE(box->IsDisposed());
  EXPECT_THAT(Bullets(), IsEmpty());
  Attack();  // nothing is left to break
  EXPECT_THAT(Bullets(), SizeIs(1));
  run.Step(3.9s);  // until the gold of the box is with the hero
  EXPECT_EQ(Hero().BattleData().GetGold(), 10);
}

// --- the lightning rod: its bullets stick to walls and enemies. Beams join them 3 s after the second bullet, and end
// them

struct LightningRodTest : SpecialWeaponsTest {
  static constexpr int lightningRod = 80013;
  static constexpr FP towardsWall = 90;
  LightningRodTest() { Pick(lightningRod); }
  Ref<BulletBaseEntity> FireTowards(FP heading) {
    TurnHero(heading);
    Attack();
    return Bullets().back();
  }
};

TEST_F(LightningRodTest, BeamsHurtTheEnemiesBetweenItsBullets) {
  const auto left = AddTarget({-2, 0, 2}), between = AddTarget({0, 0, 2}), right = AddTarget({2, 0, 2});
  FireTowards(-45);
  run.Step(1s);
  FireTowards(45);
  run.Step(2.8s);
  EXPECT_GT(LostHP(*left), 0);
  EXPECT_GT(LostHP(*right), 0);
  EXPECT_EQ(LostHP(*between), 0);
  run.Step(400ms);  // 3.2 s after the second bullet
  EXPECT_GT(LostHP(*between), 0);
}

TEST_F(LightningRodTest, BeamsJoinEnemiesWhereTheyAreByThen) {
  const auto left = AddTarget({-2, 0, 2}), right = AddTarget({2, 0, 2}), between = AddTarget({0, 0, -2});
  FireTowards(-45);
  run.Step(1s);
  FireTowards(45);
  run.Step(1s);
  left->SetPosition(middle + TSVector{-2, 0, -2});
  right->SetPosition(middle + TSVector{2, 0, -2});
  EXPECT_EQ(LostHP(*between), 0);
  run.Step(2.2s);  // 3.2 s after the second bullet
  EXPECT_GT(LostHP(*between), 0);
}

TEST_F(LightningRodTest, ABulletStaysWhereItsTargetIsKilled) {
  const auto enemy = AddTarget({0, 0, 2});
  const auto rod = FireTowards(0);
  ASSERT_TRUE(run.StepUntil([&] { return rod->AttachedToTarget; }));
  enemy->SetPosition(middle + TSVector{3, 0, 0});
  run.Kill(*enemy);
  EXPECT_EQ(rod->Position(), enemy->Position());
}

TEST_F(LightningRodTest, StuckBulletsDisappearWhenTheFightIsWon) {
  const auto inWall = FireTowards(towardsWall);
  ASSERT_TRUE(run.StepUntil([&] { return inWall->AttachedToTarget; }));
  const auto last = AddTarget({0, 0, 2});
  last->SetHPValue(1);
  const auto inEnemy = FireTowards(0);
  ASSERT_TRUE(run.StepUntil([&] { return run.Map().GetCurRoomInstance()->RoomState() == ERoomState::ePassed; }));
  run.Step();
  EXPECT_TRUE(inWall->IsDisposed());
  EXPECT_TRUE(inEnemy->IsDisposed());
}

// Otherwise a single bullet would end after 3 s, as if it were the second one.
TEST_F(LightningRodTest, CountsItsBulletsAnewAfterEachFightAndInEachMap) {
  const auto expectToStay = [&](const Ref<BulletBaseEntity>& single) {
    run.Step(4s);
    EXPECT_TRUE(single->AttachedToTarget);
    EXPECT_FALSE(single->IsDisposed());
  };
  FireTowards(towardsWall);
  const auto last = AddTarget({0, 0, 2});
  run.Kill(*last);
  ASSERT_TRUE(run.StepUntil([&] { return run.Map().GetCurRoomInstance()->RoomState() == ERoomState::ePassed; }));
  expectToStay(FireTowards(towardsWall));

  constexpr bool atOnce = true;  // the hero doesn't vanish first
  run.Map().GotoNextMap(atOnce);
  Hero().SetPosition(middle);
  expectToStay(FireTowards(towardsWall));
}

// --- guns that keep track of their bullets

TEST_F(SpecialWeaponsTest, TheSteadyRifleHasFourShotsInFlightAtMost) {
  constexpr int steadyRifle = 80021;
  Pick(steadyRifle);
  for (int i = 0; i < 6; ++i) Attack();
  EXPECT_THAT(Bullets(), SizeIs(4));
  Bullets()[0]->DisposeAll();
  Attack();
  EXPECT_THAT(Bullets(), SizeIs(4));
}

TEST_F(SpecialWeaponsTest, TheSteadyRifleFiresFourShotsAlsoIfATalentAddsBulletsToThem) {
  constexpr int steadyRifle = 80021;
  Pick(steadyRifle);
  ChangeAttribute(Hero(), "BulletForSide", 1);
  for (int i = 0; i < 6; ++i) Attack();
  EXPECT_THAT(Bullets(), SizeIs(4 * 2));
  Bullets()[0]->DisposeAll();  // one bullet hits, and the other one of this shot flies on
  for (int i = 0; i < 2; ++i) Attack();
  EXPECT_THAT(Bullets(), SizeIs(4 * 2 - 1 + 2));
}

TEST_F(SpecialWeaponsTest, AShotThatCannotLeaveCostsNothing) {
  constexpr int steadyRifle = 80021;  // four shots in flight at most
  CarriedWeapon& weapon = Pick(steadyRifle);
  for (int i = 0; i < 3; ++i) Attack();  // one more shot may fly
  const int64_t energy = Energy();
  // The hero's shooting state raises this event for each shot.
  const auto queueShot = [&] { Hero().DispatchEvent(EntityEvent::AttackPrevEnd, 0, {Ref<WeaponData>(&weapon)}); };
  queueShot();
  queueShot();
  for (int frame = 0; frame < 10; ++frame) {
    for (const auto& bullet : Bullets()) bullet->MoveSpd = 0;  // so that none of them ends
    run.Step();
  }
  EXPECT_THAT(Bullets(), SizeIs(4));
  EXPECT_EQ(Energy(), energy - weapon.GetMPCost());
}

// The fifth shot waits until a bullet has ended, but no longer. Otherwise the talent for faster attacks would make this
// rifle slower.
TEST_F(SpecialWeaponsTest, TheSteadyRifleIsNotSlowerWithFasterAttacks) {
  constexpr int steadyRifle = 80021;
  const CarriedWeapon& weapon = Pick(steadyRifle);
  const auto countShots = [&] {
    FillEnergy();
    const int64_t energy = Energy();
    for (int frame = 0; frame < FramesOf(8s); ++frame) {
      for (const auto& bullet : Bullets()) {  // each one flies for 2 s, so that four are in flight
        bullet->enableAliveTime = false;
        bullet->MoveSpd = 0.9_fp;
      }
      SetTrigger(frame == 0 ? Trigger::Pressed : Trigger::Held);
      run.Step();
    }
    run.Step(1s);
    return (energy - Energy()) / weapon.GetMPCost();
  };
  const int64_t usualShots = countShots();
  ChangeAttribute(Hero(), "AttackSpeed%", 90 * percent);
  EXPECT_GE(countShots(), usualShots);
}

TEST_F(SpecialWeaponsTest, TheAstrolabeGathersBulletsBeforeItSendsThemToTheTarget) {
  const auto enemy = AddTarget({0, 0, 3});
  Pick(weapons::astrolabe);
  for (const std::size_t gathered : {2, 4}) {
    Attack();
    run.Step(1.3s);
    EXPECT_THAT(Bullets(), SizeIs(gathered));
    EXPECT_EQ(LostHP(*enemy), 0);
  }
  Hero().SetAttackTarget(enemy.Get());
  Attack();  // four are as many as there can be
  run.Step(1.3s);
  EXPECT_GT(LostHP(*enemy), 0);
}

TEST_F(SpecialWeaponsTest, AMultiBarrelGunFiresDifferentBulletsAtOnce) {
  constexpr int threeBarrels = 80035;
  Pick(threeBarrels);
  Attack();
  std::vector<int> ids;
  for (const auto& bullet : Bullets()) ids.push_back(bullet->IDType);
  EXPECT_THAT(ids, ElementsAre(80001001, 80003001, 80009001));  // as its row lists them
}

// The moon ring consists of an invisible bullet in the middle, and three bullets around it.
TEST_F(SpecialWeaponsTest, AMoonRingFiresAgainWhenNoBulletOfItsRingIsLeft) {
  constexpr int moonRing = 81105, ringMember = 2001106;
  constexpr std::size_t ring = 4;
  Pick(moonRing);  // fires at once
  EXPECT_THAT(Bullets(), SizeIs(ring));
  run.Step(5);
  Attack();  // does nothing
  run.Step(2);
  EXPECT_THAT(Bullets(), SizeIs(ring));
  for (const auto& bullet : Bullets()) {
    if (bullet->IDType == ringMember) bullet->DisposeAll();
  }
  EXPECT_THAT(Bullets(), SizeIs(1));
  Attack();  // also replaces the one in the middle
  run.Step(2);
  EXPECT_THAT(Bullets(), SizeIs(ring));
  Weapons().OnGotoNextMap();
  run.Step(2);
  EXPECT_THAT(Bullets(), IsEmpty());
}

// Otherwise, the hero would soon have no energy left for his other gun.
TEST_F(SpecialWeaponsTest, AMoonRingOnlyCostsEnergyWhenItAppears) {
  constexpr int moonRing = 81105;
  Pick(moonRing);  // the first ring is free
  const int64_t energy = Energy();
  HoldTrigger(3s);
  EXPECT_EQ(Energy(), energy);
  RemoveBullets();
  HoldTrigger(3s);
  EXPECT_EQ(Energy(), energy - MainWeapon().GetMPCost());
  EXPECT_THAT(Bullets(), Not(IsEmpty()));
}

// Without the weapon, nobody could send the bullets off any more.
TEST_F(SpecialWeaponsTest, CirclingBulletsEndWithTheirWeapon) {
  constexpr int moonRing = 81105;
  for (const int weapon : {weapons::astrolabe, moonRing}) {
    Pick(weapon);
    Attack();
    run.Step(1.3s);
    EXPECT_THAT(Bullets(), Not(IsEmpty()));
    Weapons().DestroyAllWeapon();
    run.Step(2);
    EXPECT_THAT(Bullets(), IsEmpty());
  }
  for (int heldFrames = 1; heldFrames < 15; ++heldFrames) {  // a shot may be queued when the weapon goes
    Pick(moonRing);
    HoldTrigger(heldFrames);
    Weapons().DestroyAllWeapon();
    run.Step(600ms);
    EXPECT_THAT(Bullets(), IsEmpty()) << heldFrames;
  }
}

// --- bombs

TEST_F(SpecialWeaponsTest, TheSignalGunDropsThreeBombsAndRestsFor6Seconds) {
  Pick(weapons::signalGun);
  const auto isReady = [&] { return MainWeapon().HeroWeapon->AttackCondition(); };
  EXPECT_TRUE(isReady());
  const auto enemy = AddTarget({2, 0, 2});
  Attack();
  run.Step(1.1s);  // the last bomb begins to fall after 1 s
  std::vector<FP> places;
  for (const auto& bullet : Bullets()) places.push_back(bullet->Position().x - middle.x);
  EXPECT_THAT(places, ElementsAre(-8, 0, 8));  // in this small room, two of them fall behind the walls
  run.Step(2.1s);
  EXPECT_THAT(Bullets(), IsEmpty());
  EXPECT_GT(LostHP(*enemy), 0);
  run.Step(2.6s);  // 5.8 s since the shot
  EXPECT_FALSE(isReady());
  run.Step(200ms);
  EXPECT_TRUE(isReady());
}

TEST_F(SpecialWeaponsTest, AHeroLosesTheWeaponThatHeThrowsAsABomb) {
  Pick(weapons::pistol);
  const Ref lastShot(&Pick(weapons::lastShot));
  Hero().SetPosition(middle + TSVector{2, 0, 2});
  const auto enemy = AddTarget({-1, 0, -1});
  for (int i = 0; i < 2; ++i) lastShot->HeroWeapon->Attack();  // a repeated shot must not take the pistol
  run.Step(5);
  EXPECT_THAT(CarriedIDs(), ElementsAre(weapons::pistol));
  EXPECT_EQ(Weapons().GetMainWeaponID(), weapons::pistol);
  run.Step(6s);  // it climbs, and then comes down in the middle of the room
  EXPECT_GT(LostHP(*enemy), 0);
  EXPECT_THAT(Bullets(), IsEmpty());
}

// --- weapons that help their hero

TEST_F(SpecialWeaponsTest, AnAmuletDisappearsWhenItSavesTheHerosLife) {
  constexpr int amulet = 80025, carriedFx = 4000302, savedFx = 4000214, speedBuff = 9527;
  Pick(amulet);
  EXPECT_THAT(Effects(), ElementsAre(carriedFx));
  Attack();  // does nothing
  EXPECT_THAT(Bullets(), IsEmpty());
  run.Kill(Hero());
  EXPECT_FALSE(Hero().IsDead());
  EXPECT_TRUE(Hero().GetBuffByID(speedBuff));
  EXPECT_THAT(Weapons().WeaponList(), IsEmpty());
  run.Step();
  EXPECT_THAT(Effects(), ElementsAre(savedFx));
  run.Step(2.1s);
  EXPECT_THAT(Effects(), IsEmpty());
}

// The ranger's skill puts a shotgun into his hand for a moment, and takes it back when it ends.
TEST_F(SpecialWeaponsTest, AnAmuletSavesTheHeroWhileHisSkillLendsHimAnotherWeapon) {
  constexpr int amulet = 80025, onslaught = 10021;
  Pick(amulet);
  Hero().SkillComp->ChangeActiveSkill(onslaught);
  run.Step(1, int(SkillBtns::ActiveSkill));
  run.Step(500ms);
  ASSERT_EQ(Weapons().GetMainWeaponID(), weapons::shotgun);
  run.Kill(Hero());
  EXPECT_FALSE(Hero().IsDead());
  run.Step(1s);  // the skill ends, and has no weapon to take back any more
  EXPECT_THAT(CarriedIDs(), IsEmpty());
}

struct BannerTest : SpecialWeaponsTest {
  BannerTest() { Pick(weapons::banner); }
  void CallHelper() {
    HoldTrigger(100ms);
    FillEnergy();  // for the next call
  }
  std::size_t CountHelpers() { return run.World().GetEntities<AssistCalledEntity>().size(); }
};

TEST_F(BannerTest, CallsAHelperWhoStaysFor17Seconds) {
  CallHelper();
  EXPECT_EQ(CountHelpers(), 1u);
  run.Step(17.3s);  // he needs 0.8 s to leave
  EXPECT_EQ(CountHelpers(), 1u);
  run.Step(700ms);
  EXPECT_EQ(CountHelpers(), 0u);
}

TEST_F(BannerTest, RestsFor5SecondsWhenTheHelperLeaves) {
  CallHelper();
  run.Step(21.5s);  // 17 s + 5 s, less half a second
  CallHelper();
  EXPECT_EQ(CountHelpers(), 0u);
  run.Step(1s);
  CallHelper();
  EXPECT_EQ(CountHelpers(), 1u);
}

TEST_F(BannerTest, StrikesIfTheHeroHasTooLittleEnergyForAHelper) {
  const auto enemy = AddTarget({0, 0, 1.5_fp});
  SetEnergy(MainWeapon().GetShowMpCost() - 1);
  HoldTrigger(1s);
  EXPECT_GT(LostHP(*enemy), 0);
  EXPECT_EQ(CountHelpers(), 0u);
}

TEST_F(BannerTest, TheHelperLeavesWithTheWeaponAndWithTheHero) {
  const int gun = AddGun();
  const std::function<void()> endings[] = {[&] { Weapons().DestroyAllWeapon(); },
                                           [&] { Weapons().TmpResumeWeapon(); },  // a skill takes the banner back
                                           [hero = Ref(&Hero())] { hero->DisposeAll(); }};
  for (const auto& end : endings) {
    Weapons().DestroyAllWeapon();
    Pick(gun);
    Weapons().TmpReplaceWeapon(weapons::banner);
    CallHelper();
    EXPECT_EQ(CountHelpers(), 1u);
    end();
    run.Step(1s);
    EXPECT_EQ(CountHelpers(), 0u);
    EXPECT_THAT(Effects(), IsEmpty());
  }
}

// The next map revives a dead hero, but it ends the effects that he had.
TEST(BannerInATeamTest, GlowsAgainWhenItsHeroIsRevivedByTheNextMap) {
  constexpr int readyFx = 4000302;
  Device device(0);
  Player& hero = device.Hero(0);
  int tick = 0;
  const auto runFrames = [&](int frames) {
    for (; frames > 0; --frames) device.RunFrame(tick++, {});
  };
  hero.WeaponComp->OnPickWeapon(weapons::banner);
  runFrames(3);
  EXPECT_THAT(ShownEffects(device.run.World()), Contains(readyFx));
  device.run.Kill(hero);
  device.run.Map().GotoNextMap();
  while (hero.IsDead() && tick < 100) runFrames(1);
  ASSERT_FALSE(hero.IsDead());
  runFrames(3);
  EXPECT_THAT(ShownEffects(device.run.World()), Contains(readyFx));
}

// --- charges

// The blade itself strikes only when the trigger is released.
TEST_F(SpecialWeaponsTest, TheEmberBladesChargeCostsEnergyAndBurnsTheEnemiesNearbyInEachSecond) {
  const auto first = AddTarget({4, 0, 4}), second = AddTarget({-4, 0, 4});
  ChangeAttribute(Hero(), "CritRate%", -200 * percent);  // each hit takes the same HP
  Pick(weapons::emberBlade);
  const int64_t energy = Energy();
  HoldTrigger(500ms);  // the charge has begun
  const auto burn = [&](Entity& enemy, Duration time) {
    const TSVector before = enemy.Position();
    enemy.SetPosition(middle + TSVector{0, 0, 1});
    for (int frame = 0; frame < FramesOf(time); ++frame) {
      SetTrigger(Trigger::Held);
      run.Step();
    }
    enemy.SetPosition(before);
    return LostHP(enemy);
  };
  const int64_t shortBurn = burn(*first, 200ms);
  EXPECT_GT(shortBurn, 0);
  EXPECT_EQ(burn(*second, 3s), 4 * shortBurn);  // at once, and then in each second
  EXPECT_EQ(Energy(), energy - 3 * 3);          // 3 in each second
  run.Step(1s);                                 // the trigger is released
  second->SetPosition(middle + TSVector{0, 0, 1});
  run.Step(2s);
  EXPECT_EQ(LostHP(*second), 4 * shortBurn);
}

TEST_F(SpecialWeaponsTest, TheEmberBladeBurnsOnlyForItsPriceExceptAtTheBeginningOfACharge) {
  constexpr int price = 3;
  const auto enemy = AddTarget({0, 0, 1});
  const auto hits = Make<EventCount>(*enemy, EntityEvent::Hitted);
  Pick(weapons::emberBlade);
  const auto charge = [&](Duration time) {  // goes on with the charge, or begins one
    hits->count = 0;
    for (int frame = 0; frame < FramesOf(time); ++frame) {
      SetTrigger(Hero().CumulatedTime > 0 ? Trigger::Held : Trigger::Pressed);
      run.Step();
    }
    return hits->count;
  };
  SetEnergy(price + 1);
  EXPECT_EQ(charge(4s), 2);  // the first burn is free, and the second one has its price
  EXPECT_EQ(Energy(), 1);    // this isn't enough for another one
  for (const int direction : {1, -1, 0}) {
    run.stick = {direction, 0};
    EXPECT_EQ(charge(200ms), 0);  // he begins no new charge when he begins or stops to walk
  }
  SetEnergy(price);
  EXPECT_EQ(charge(2s), 1);
  EXPECT_EQ(Energy(), 0);

  enemy->SetPosition(middle + TSVector{0, 0, 6});  // away from the strike that ends the charge
  run.Step(2s);
  enemy->SetPosition(Hero().Position() + TSVector{0, 0, 1});
  EXPECT_EQ(charge(2s), 1);
}

// A hero has a state for a charge while he stands, and others for one while he walks.
TEST_F(SpecialWeaponsTest, AFullChargeIsShownOnceEvenIfTheHeroBeginsToWalk) {
  constexpr int slash = 4000001;  // here, it shows that the charge is full. It ends after 2 s
  const int bow = AddGun({{"iCumulate", 1},
                          {"iCumulateGridNum", 3},
                          {"iCumulateEachTime", 500},  // ms
                          {"iAttackAddMaxTime", 1500},
                          {"iCumulateFullFxID", slash}});
  Pick(bow);
  std::set<int> effects;  // all that were seen, by their run-time ids
  for (const std::size_t charge : {1, 2}) {
    int framesShown = 0;
    for (int frame = 0; frame < FramesOf(5s); ++frame) {
      run.stick = {frame / 5 % 2, 0};
      SetTrigger(frame == 0 ? Trigger::Pressed : Trigger::Held);
      run.Step();
      for (const auto* const effect : run.World().GetEntities<PureEffectEntity>()) {
        if (effect->FxID != slash) continue;
        effects.insert(effect->ID);
        ++framesShown;
      }
    }
    run.stick = {};
    EXPECT_THAT(effects, SizeIs(charge));
    EXPECT_EQ(framesShown, FramesOf(2s));
    run.Step(1s);  // the shot leaves
  }
}

TEST(ChargeInATeamTest, ItsEffectEndsWhenTheHeroLeaves) {
  constexpr int ownHero = 0, teammate = 1, infinityGlove = 90013;
  for (const int weapon : {weapons::emberBlade, infinityGlove}) {
    Device device(ownHero);
    device.Hero(teammate).WeaponComp->OnPickWeapon(weapon, {.createPos = device.Hero(teammate).Position()});
    int tick = 0;
    const auto holdTrigger = [&](int frames) {
      for (; frames > 0; --frames) {
        Inputs inputs;
        for (auto& input : inputs) input = Make<TPlayerInputData>();
        const auto& action = inputs[teammate]->playerInputAction = Make<TPlayerInputAction>();
        action->touchState = uint8_t(InputUIEventType::PressDown);
        action->isInputFire = tick == 0;
        action->isLongPress = tick > 0;
        device.RunFrame(tick++, inputs);
      }
    };
    holdTrigger(60);
    EXPECT_THAT(ShownEffects(device.run.World()), Not(IsEmpty())) << weapon;
    const auto notice = Make<TNotifyPVPKickOff>();
    notice->MemPos = teammate + 1;  // the server counts from 1
    device.run.World().OnKickOffPlayer(*notice);
    holdTrigger(2);
    EXPECT_THAT(ShownEffects(device.run.World()), IsEmpty()) << weapon;
  }
}

// The infinity glove strikes each monster of the room, if the player releases a charge of 5 s. For the rest of the
// run, the hero's maximum HP is lower by the HP that he had, less 1: a healthy hero is left with 1 HP. The glove
// becomes a plain one.
struct InfinityGloveTest : SpecialWeaponsTest {
  static constexpr int infinityGlove = 90013, spentGlove = 90014;
  const Ref<MonsterEntity> enemy = AddTarget({3, 0, 3});
  InfinityGloveTest() {
    Pick(weapons::pistol);
    Pick(infinityGlove);
  }
};

TEST_F(InfinityGloveTest, StrikesTheRoomWhenAFullChargeIsReleased) {
  HoldTrigger(5.5s);
  EXPECT_EQ(LostHP(*enemy), 0);
  run.Step(5);  // the trigger is released
  EXPECT_GE(LostHP(*enemy), 9999);
  EXPECT_EQ(Hero().HPMaxValue(), 1);
  EXPECT_EQ(Weapons().GetMainWeaponID(), spentGlove);
}

TEST_F(InfinityGloveTest, ItsKillsCountForTheTasksAndAchievementsOfThePlayer) {
  enemy->SetHPValue(1);
  HoldTrigger(5.5s);
  run.Step(5);
  EXPECT_TRUE(enemy->IsDead());
  EXPECT_THAT(run.Take<LMEvent_ReportKill>(), SizeIs(1));
  const auto achievements = run.Take<LMEvent_AppearAchievement>();
  EXPECT_EQ(std::ranges::count(achievements, EN_ACHI_TYPE_KILL_NUM, &LMEvent_AppearAchievement::Type), 1);
}

TEST_F(InfinityGloveTest, ItsDamageCountsForThePlayerInTheRanking) {
  HoldTrigger(5.5s);
  run.Take<LMEvent_EnityBeHit>();
  run.Step(5);
  const auto hits = run.Take<LMEvent_EnityBeHit>();
  ASSERT_THAT(hits, SizeIs(1));
  EXPECT_LE(hits[0].Num, -9999);
  EXPECT_EQ(hits[0].PlayerUin, Hero().PlayerUinID);
}

TEST_F(InfinityGloveTest, StrikesEarlierWithShorterChargesAlsoIfTheHeroGetsThemLater) {
  ChangeAttribute(Hero(), "CumulateDur_Minus%", 20 * percent);
  HoldTrigger(4.2s);
  run.Step(5);
  EXPECT_GE(LostHP(*enemy), 9999);
}

TEST_F(InfinityGloveTest, DoesNotStrikeAfterAShortCharge) {
  HoldTrigger(4.8s);
  run.Step(5);
  EXPECT_EQ(LostHP(*enemy), 0);
  EXPECT_EQ(Weapons().GetMainWeaponID(), infinityGlove);
}

// Otherwise, the hero would lose his life for nothing if a friend ends the fight during the charge.
TEST_F(InfinityGloveTest, KeepsItsStrikeWhenTheLastEnemyHasDiedDuringTheCharge) {
  const int64_t maxHP = Hero().HPMaxValue();
  HoldTrigger(5.5s);
  run.Kill(*enemy);
  run.Step(5);  // the trigger is released
  EXPECT_EQ(Hero().HPMaxValue(), maxHP);
  EXPECT_EQ(Weapons().GetMainWeaponID(), infinityGlove);

  const auto nextEnemy = AddTarget({3, 0, 3});
  run.Map().GetCurRoomInstance()->SetRoomState(ERoomState::eFight);
  HoldTrigger(5.5s);
  run.Step(5);
  EXPECT_GE(LostHP(*nextEnemy), 9999);
}

TEST_F(InfinityGloveTest, DoesNotStrikeIfThePlayerChangesWeaponsInstead) {
  HoldTrigger(5.5s);
  Weapons().ChangeWeapon();
  run.Step(5);
  EXPECT_EQ(LostHP(*enemy), 0);
}

}  // namespace
