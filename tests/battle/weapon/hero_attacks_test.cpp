// When a hero's weapons attack while the player uses the trigger: cooldowns, energy, bare hands and beams.
#include "battle/entity/animator.h"
#include "battle/skill/skill_comp.h"
#include "battle/weapon/armed_hero.h"
#include "config/data_table_mgr.h"
#include "config/tables/weapons.h"
#include "view/controls/skill_btns.h"

using testing::IsEmpty;
using testing::SizeIs;

namespace {

// A gun that charges while the trigger is held, and shoots when it is released: three steps of 500 ms.
const TableCells chargingCells{{"iCumulate", 1}, {"iCumulateGridNum", 3}, {"iCumulateEachTime", 500}};
constexpr int isLaser = 2, beamOfLasers = 1010106;
const TableCells laserCells{{"iBulletType", isLaser}, {"sBulletID", beamOfLasers}, {"iAttackCost", 5}};
// The beam of this laser burns while it charges.
const TableCells chargingLaserCells{{"iBulletType", isLaser},
                                    {"sBulletID", beamOfLasers},
                                    {"iCumulate", 1},
                                    {"iCumulateGridNum", 3},
                                    {"iCumulateEachTime", 500}};

struct HeroAttacksTest : HeroWeaponsTest {
  // Goes on holding the trigger, without a new press.
  void KeepHolding(Duration time) {
    for (int frames = FramesOf(time); frames > 0; --frames) {
      SetTrigger(Trigger::Held);
      run.Step();
    }
  }
  void PressTriggerOften(Duration time) {  // bare hands strike once for each press
    for (int frame = 0; frame < FramesOf(time); ++frame) {
      SetTrigger(frame % 8 == 0 ? Trigger::Pressed : Trigger::Held);
      run.Step();
    }
  }
  // In the game, the clip in which the hero shoots raises this event.
  void QueueShot() { Hero().DispatchEvent(EntityEvent::AttackPrevEnd, 0, {Ref<WeaponData>(&MainWeapon())}); }
};

// --- guns

// The ranger's bonus adds half a shot in a second, whatever the weapon. So a shot follows after 0.4 s.
const TableCells twoShotsPerSecond{{"iAttackSpeed", 2000}};

TEST_F(HeroAttacksTest, AShotWaitsUntilTheGunHasCooledDown) {
  Pick(AddGun(twoShotsPerSecond));
  const int64_t energy = Energy();
  for (int i = 0; i < 2; ++i) QueueShot();
  run.Step();
  EXPECT_THAT(Bullets(), SizeIs(1));
  run.Step(6);  // 0.396 s
  EXPECT_THAT(Bullets(), SizeIs(1));
  run.Step();
  EXPECT_THAT(Bullets(), SizeIs(2));
  EXPECT_EQ(Energy(), energy - 2);  // each shot costs 1
}

TEST_F(HeroAttacksTest, TheFirstShotNeverWaits) {  // the battle has begun 4 s ago
  Hero().DataEntity->ExcuteAttributes("AttackSpeed%", -1000 * percent);
  Pick(AddGun({{"iAttackSpeed", 1000}}));  // with a tenth of its speed, it cools down for 10 s
  HoldTrigger(200ms);
  EXPECT_THAT(Bullets(), SizeIs(1));
}

TEST_F(HeroAttacksTest, ALargeDebuffLeavesATenthOfTheWeaponsSpeed) {
  Pick(AddGun(twoShotsPerSecond));
  const int64_t energy = Energy();
  QueueShot();
  run.Step();
  Hero().DataEntity->ExcuteAttributes("AttackSpeed%", -1000 * percent);
  HoldTrigger(4.8s);                // a tenth of two shots per second is one each 5 s
  EXPECT_EQ(Energy(), energy - 1);  // each shot costs 1
  KeepHolding(300ms);
  EXPECT_EQ(Energy(), energy - 2);

  const auto enemy = AddTarget({0, 0, 0.8_fp});
  Pick(weapons::blade);
  HoldTrigger(1s);
  const int64_t oneStrike = LostHP(*enemy);
  EXPECT_GT(oneStrike, 0);
  KeepHolding(2s);
  EXPECT_EQ(LostHP(*enemy), oneStrike);
}

TEST_F(HeroAttacksTest, AQueuedShotIsDroppedWhenTheEnergyIsUsedUp) {
  Pick(AddGun(twoShotsPerSecond));
  for (int i = 0; i < 2; ++i) QueueShot();
  run.Step();  // only the first shot leaves
  SetEnergy(0);
  run.Step(600ms);
  EXPECT_THAT(Bullets(), SizeIs(1));
  EXPECT_EQ(MainWeapon().queuedShots, 0);
}

TEST_F(HeroAttacksTest, TheLastEnergyIsEnoughForAShot) {
  Pick(AddGun({{"iAttackCost", 5}}));
  SetEnergy(5);
  HoldTrigger(1s);
  EXPECT_THAT(Bullets(), SizeIs(1));
  EXPECT_EQ(Energy(), 0);
}

TEST_F(HeroAttacksTest, AShotLeavesEvenIfTheHeroStopsWalkingAtOnce) {
  Pick(AddGun());
  for (const int framesAfterPress : {0, 1, 2}) {
    Hero().SetPosition(middle);
    run.stick = {1, 0};
    run.Step(5);
    RemoveBullets();
    SetTrigger(Trigger::Pressed);  // a tap, which lasts for the next frame
    run.Step(framesAfterPress);
    run.stick = {};
    run.Step(500ms);
    EXPECT_THAT(Bullets(), SizeIs(1)) << framesAfterPress;
  }
}

// He would run on the spot if he waited for the next shot.
TEST_F(HeroAttacksTest, AHeroWhoShootsStandsAsSoonAsThePlayerReleasesTheStick) {
  Pick(AddGun());
  for (const int framesOfWalk : {5, 6, 7, 8, 9, 10, 11}) {  // a shot leaves in each 7th frame
    Hero().SetPosition(middle);
    run.stick = {1, 0};
    HoldTrigger(framesOfWalk);
    run.stick = {};
    KeepHolding(2 * logicFrame);
    EXPECT_THAT(Hero().AnimComp->AniFSMMachine->CurStateName(), testing::AnyOf("Idle", "AttackPrev"));
  }
}

TEST_F(HeroAttacksTest, AShotFliesToTheTargetEvenIfTheHeroStopsWalkingAtOnce) {
  const auto enemy = AddTarget({0, 0, 3});
  Pick(AddGun());
  for (const int framesOfWalk : {2, 3, 4}) {  // a hero who shoots looks for his target in each third frame
    for (const int heading : {0, 180}) {      // the last shot flew the other way
      Hero().SetPosition(middle);
      enemy->SetPosition(middle + TSVector{0, 0, heading == 0 ? 3 : -3});
      run.stick = {1, 0};
      run.Step(framesOfWalk);
      SetTrigger(Trigger::Pressed);
      run.Step();
      run.stick = {};
      run.Step(2);
      ASSERT_THAT(Bullets(), SizeIs(1));
      constexpr int aside = 40;  // degrees: he has walked up to 1.7 m
      EXPECT_NEAR(std::abs(Headings()[0]), heading, aside);
      RemoveBullets();
      run.Step(500ms);  // the gun cools down
    }
  }
}

TEST_F(HeroAttacksTest, AHeldTriggerShootsAsOftenAsTheGunCan) {
  Pick(AddGun(twoShotsPerSecond));
  const int64_t energy = Energy();
  HoldTrigger(4s);
  const int64_t shots = energy - Energy();
  EXPECT_GE(shots, 9);  // one fewer than 4 s * 2.5, since the first one needs its clip
  EXPECT_LE(shots, 10);
}

TEST_F(HeroAttacksTest, SomeGunsNeedANewPressForEachShot) {
  Pick(AddGun({{"iAllowLongPress", 0}}));
  for (int press = 0; press < 2; ++press) {
    HoldTrigger(2s);
    EXPECT_THAT(Bullets(), SizeIs(1));
    RemoveBullets();
  }
}

TEST_F(HeroAttacksTest, AHeroStrikesAnEnemyWhoIsTooNearToShootAt) {
  const auto enemy = AddTarget({0, 0, 0.8_fp});
  Pick(AddGun());
  const int64_t energy = Energy();
  PressTriggerOften(2s);
  EXPECT_GT(LostHP(*enemy), 0);
  EXPECT_EQ(Energy(), energy);  // blows cost nothing
  EXPECT_THAT(Bullets(), IsEmpty());
}

// Otherwise, a gun for a single strong shot would be the best club of the game.
TEST_F(HeroAttacksTest, BlowsHurtAsTheHerosRowSaysWhateverGunHeHas) {
  const auto enemy = AddTarget({0, 0, 0.8_fp});
  Pick(AddGun({{"iAttack", 400}}));
  HoldTrigger(logicFrame);
  run.Step(300ms);                // the blow lands
  EXPECT_EQ(LostHP(*enemy), 20);  // his iAttackNoneWeapon
}

// A hero without energy fights with his bare hands. The enemy is out of their reach.
TEST_F(HeroAttacksTest, AHeroTakesHisGunAgainWhenHeHasEnergyAndNobodyIsNear) {
  AddTarget({0, 0, 3});
  Pick(AddGun());
  SetEnergy(0);
  PressTriggerOften(1s);
  EXPECT_TRUE(Weapons().IsInHandMode());
  EXPECT_THAT(Bullets(), IsEmpty());
  FillEnergy();
  PressTriggerOften(1s);
  EXPECT_FALSE(Weapons().IsInHandMode());
  EXPECT_THAT(Bullets(), testing::Not(IsEmpty()));
}

TEST_F(HeroAttacksTest, BareHandsReachAMetre) {
  const auto enemy = AddTarget({0, 0, 1});
  PressTriggerOften(1s);
  EXPECT_GT(LostHP(*enemy), 0);
  Heal(*enemy);
  enemy->SetPosition(middle + TSVector{0, 0, 2});
  PressTriggerOften(1s);
  EXPECT_EQ(LostHP(*enemy), 0);
}

TEST_F(HeroAttacksTest, EachPressIsABlowHoweverFastThePlayerTaps) {
  const auto enemy = AddTarget({0, 0, 0.8_fp});
  for (const int framesBetweenPresses : {3, 2, 1}) {
    Heal(*enemy);
    for (int i = 0; i < 10; ++i) {
      SetTrigger(Trigger::Pressed);
      run.Step(framesBetweenPresses);
      enemy->SetPosition(middle + TSVector{0, 0, 0.8_fp});  // blows push him away
    }
    run.Step(1s);
    EXPECT_EQ(LostHP(*enemy), 10 * 20);  // the hero's iAttackNoneWeapon
  }
}

// A hero uses his bare hands while he has no energy. A new weapon must not take over their speed.
TEST_F(HeroAttacksTest, AWeaponHasItsSpeedEvenIfTheHeroUsesHisBareHands) {
  const int fast = AddGun({{"iAttackSpeed", 5000}}), slow = AddGun({{"iAttackSpeed", 1000}});
  Pick(fast);
  Pick(slow);
  constexpr bool usesBareHands = true;
  Weapons().SetHandMode(usesBareHands);
  Weapons().ChangeWeapon();
  EXPECT_NEAR(MainWeapon().FinalSpeed.ToFloat(), 5 + 0.5, 0.001);  // with the ranger's bonus
}

// The muzzle of a gun is beside the hero, and could be in the wall.
TEST_F(HeroAttacksTest, GunsHitAnEnemyAlongAWall) {
  run.stick = {1, 0};
  run.Step(3s);
  const TSVector place = Hero().Position();
  run.Step(500ms);
  run.stick = {};
  ASSERT_LT(Hero().Position().DistanceTo(place), 0.1_fp) << "the wall stops him";
  const auto ahead = AddTarget(place - middle + TSVector{0, 0, 3});
  for (const int gun : {weapons::pistol, weapons::rifle, weapons::shotgun}) {
    Pick(gun);
    Heal(*ahead);
    HoldTrigger(2s);
    EXPECT_GT(LostHP(*ahead), 0) << gun;
  }
}

// A hero who runs along a wall with the stick a little towards it comes nearer than his bullets are wide.
TEST_F(HeroAttacksTest, GunsHitAnEnemyAlongAWallBesideWhichTheHeroHasRun) {
  Hero().SetPosition(middle + TSVector{3.2_fp, 0, -3});
  run.stick = {0.15_fp, 1};
  run.Step(500ms);
  run.stick = {};
  const TSVector place = Hero().Position();
  const CRoomInstance& room = *run.Map().GetCurRoomInstance();
  constexpr FP radiusOfBullets = 0.2_fp;
  ASSERT_FALSE(room.IsFree(place + TSVector{radiusOfBullets, 0, 0})) << "the wall is beside him";
  const auto ahead = AddTarget(place - middle + TSVector{0, 0, 2});
  for (const int gun : {weapons::pistol, weapons::rifle, weapons::shotgun}) {
    Pick(gun);
    Heal(*ahead);
    HoldTrigger(2s);
    EXPECT_GT(LostHP(*ahead), 0) << gun;
  }
}

// The gun's type only makes it wait for bullets that come back.
TEST_F(HeroAttacksTest, ABoomerangGunWithOrdinaryBulletsGoesOnShooting) {
  Pick(AddGun({{"iAttackType", WeaponRemoteAttackType::Boomerang}}));
  HoldTrigger(2s);
  EXPECT_THAT(Bullets(), SizeIs(5));  // one in each 0.4 s
}

TEST_F(HeroAttacksTest, ABladeHitsAnEnemyToWhomTheHeroHasToTurn) {
  for (const TSVector offset : {TSVector{0, 0, 1.7_fp}, TSVector{-1.7_fp, 0, 0}}) {
    TurnHero(0);
    const auto enemy = AddTarget(offset);
    Pick(weapons::blade);
    HoldTrigger(250ms);
    EXPECT_GT(LostHP(*enemy), 0);
    enemy->DisposeAll();
    run.Step(1s);  // the strike ends
  }
}

// The critical damage of weapons with an element needs a talent.
TEST_F(HeroAttacksTest, ACriticalHitDoesMoreDamageUnlessEachHitGivesADebuff) {
  constexpr int stun = 5002, axe = 98801, poisonousAxe = 98802;
  AddToSampleGame(MeleeRow(axe, {{"iCritDamage", 1500}, {"iCritDebuffID", stun}}) +
                  MeleeRow(poisonousAxe, {{"iCritDamage", 1500}, {"iDebuffID", stun}}));
  const struct {
    int weapon;
    double factor;
  } cases[] = {{weapons::blade, 1.5},
               {axe, 1.5},
               {poisonousAxe, 1},
               {AddGun({{"iCritDamage", 1500}, {"sCritDebuffID", stun}}), 1.5},
               {AddGun({{"iCritDamage", 1500}, {"iDebuffID", stun}}), 1}};
  const auto enemy = AddTarget({0, 0, 1.5_fp});
  for (const auto& [weapon, factor] : cases) {
    Weapons().DestroyAllWeapon();
    Pick(weapon);
    const auto damageOfHit = [&](int64_t critRate) {
      ChangeAttribute(Hero(), "CritRate%", critRate);
      Heal(*enemy);
      HoldTrigger(1);
      run.Step(3s);  // until the bullet has come
      ChangeAttribute(Hero(), "CritRate%", -critRate);
      return double(LostHP(*enemy));
    };
    const double usual = damageOfHit(-200 * percent);
    EXPECT_GT(usual, 0) << weapon;
    EXPECT_NEAR(damageOfHit(200 * percent) / usual, factor, 0.05) << weapon;
  }
}

TEST_F(HeroAttacksTest, EachWeaponOfTheSampleGameKills) {
  std::vector<int> ids;
  for (const auto& row : DataTableMgr::Instance().GetAllWeapon_Remote()) ids.push_back(row.iWeaponID);
  for (const auto& row : DataTableMgr::Instance().GetAllWeapon_Near()) ids.push_back(row.iWeaponID);
  for (const int id : ids) {
    constexpr int amulet = 80025;                         // never fires
    const bool hitsElsewhere = id == weapons::signalGun;  // in the middle of the room, where the hero stands now
    if (id == amulet || hitsElsewhere) continue;
    SCOPED_TRACE(id);
    run.Map().GetCurRoomInstance()->SetRoomState(ERoomState::eFight);  // the death of the last enemy ended the fight
    FillEnergy();
    Weapons().DestroyAllWeapon();
    const bool isGun = Pick(id).WpType == WeaponType::Gun;
    const auto enemy = AddTarget({0, 0, isGun ? 3 : 1});
    enemy->DataEntity->CurrentHP = 50;
    for (int i = 0; i < 20 && !enemy->IsDead(); ++i) {
      HoldTrigger(1.3s);
      run.Step(5);
    }
    EXPECT_TRUE(enemy->IsDead());
    if (!enemy->IsDead()) enemy->DisposeAll();
  }
}

// --- a trigger that is held while something else happens

// The player changes weapons by the button, and his finger stays on the trigger. He walks to and fro, since a hero who
// walks attacks in other states than one who stands.
TEST_F(HeroAttacksTest, AHeldTriggerAlsoFiresTheNextWeapon) {
  constexpr int axe = 98001;
  AddToSampleGame(MeleeRow(axe));
  const int gun = AddGun(), laser = AddGun(laserCells), bow = AddGun(chargingCells);
  for (const int next : {axe, laser, bow}) {
    const auto enemy = AddTarget({0, 0, 1.5_fp});
    Weapons().DestroyAllWeapon();
    Pick(next);
    Pick(gun);
    for (int frame = 0; frame < 60; ++frame) {
      run.stick = {frame / 4 % 2 == 0 ? 1 : -1, 0};
      SetTrigger(frame == 0 ? Trigger::Pressed : Trigger::Held);
      const bool changesWeapon = frame == 10;
      run.Step(1, changesWeapon ? int(SkillBtns::Weapon) : 0);
      if (frame == 40) Heal(*enemy);  // the gun's last bullets have hit by now
    }
    run.stick = {};
    EXPECT_EQ(Weapons().GetMainWeaponID(), next);
    const bool onlyCharges = next == bow;  // until the trigger is released
    EXPECT_EQ(Hero().AnimComp->AniFSMMachine->IsCumulating(), onlyCharges);
    EXPECT_EQ(LostHP(*enemy) == 0, onlyCharges) << next;
    enemy->RemoveFromWorld();
  }
}

// The skill's clip ends after 150 ms, and the skill itself after 1 s.
TEST_F(HeroAttacksTest, AChargeGoesOnWhenASkillEnds) {
  const int bow = AddGun(chargingCells);
  for (const int weapon : {bow, weapons::emberBlade}) {
    for (const Duration pause : {0ms, 500ms}) {  // between the skill's button and the trigger
      run.stick = {pause == 0ms ? 0 : 1, 0};     // he stands, or walks
      Hero().SetPosition(middle);
      Pick(weapon);
      const Skill& skill = *Hero().SkillComp->SkillList[0];
      run.Step(1, int(SkillBtns::ActiveSkill));
      ASSERT_EQ(skill.state, SkillState::STARTED);
      run.Step(pause);
      HoldTrigger(1.1s);
      ASSERT_EQ(skill.state, SkillState::STOPED);
      EXPECT_GT(Hero().CumulatedTime, 1);
      run.Step(8s);  // the skill cools down
    }
  }
}

// With some weapons, the hero stands still while a charged shot leaves.
TEST_F(HeroAttacksTest, AHeroCanWalkWhenHeChangesWeaponsDuringAChargedShot) {
  const int gun = AddGun({{"iAttackCanMove", 1}}), bow = AddGun(chargingCells);
  Pick(gun);
  Pick(bow);
  HoldTrigger(1s);
  run.Step();  // the trigger is released
  EXPECT_FALSE(Hero().AllowMove());
  Weapons().ChangeWeapon();
  run.stick = {1, 0};
  run.Step(1s);
  run.stick = {};
  EXPECT_GT(Hero().Position().DistanceTo(middle), 2);
}

// A teammate may use the portal while the hero fires.
TEST_F(HeroAttacksTest, WeaponsRestWhileTheHeroIsInThePortal) {
  for (const int weapon : {AddGun(laserCells), AddGun()}) {
    Pick(weapon);
    HoldTrigger(1s);
    const int64_t energy = Energy();
    run.Map().GotoNextMap();
    KeepHolding(500ms);
    EXPECT_FALSE(Hero().IsContinusAttackState);
    EXPECT_EQ(Energy(), energy);
    KeepHolding(5s);  // the hero has arrived
    EXPECT_LT(Energy(), energy);
  }
}

// --- lasers: a beam burns as long as the trigger is held

TEST_F(HeroAttacksTest, ABeamEndsWithTheTrigger) {
  const auto enemy = AddTarget({0, 0, 3});
  Pick(AddGun(laserCells));
  HoldTrigger(1s);
  EXPECT_TRUE(Hero().IsContinusAttackState);
  EXPECT_GT(LostHP(*enemy), 0);
  run.Step(2);  // the trigger is released
  EXPECT_FALSE(Hero().IsContinusAttackState);
  EXPECT_THAT(Bullets(), IsEmpty());
}

TEST_F(HeroAttacksTest, ABeamEndsWithItsWeapon) {
  const int gun = AddGun();
  Pick(AddGun(laserCells));
  HoldTrigger(600ms);
  const auto beam = MainWeapon().beam;
  ASSERT_TRUE(beam);
  Pick(gun);
  run.Step(2);
  EXPECT_TRUE(beam->IsDisposed());
}

TEST_F(HeroAttacksTest, ABeamEndsWhenTheHeroHasNoEnergyForIt) {
  Pick(AddGun(laserCells));
  SetEnergy(6);  // the beam costs 5 in each 0.4 s
  HoldTrigger(500ms);
  EXPECT_TRUE(Hero().IsContinusAttackState);
  KeepHolding(1s);
  EXPECT_FALSE(Hero().IsContinusAttackState);
  EXPECT_EQ(Energy(), 1);
}

// A player who taps gets many short beams. Together, they have to cost as much as a long one.
TEST_F(HeroAttacksTest, ShortBeamsCostEnergyToo) {
  Pick(AddGun(laserCells));
  const int64_t energy = Energy();
  int framesWithBeam = 0;
  for (int frame = 0; frame < 150; ++frame) {
    if (frame % 8 == 0) SetTrigger(Trigger::Pressed);  // a tap, which lasts for this frame
    run.Step();
    if (MainWeapon().beam) ++framesWithBeam;
  }
  EXPECT_GT(framesWithBeam, 15);
  const int payments = int(framesWithBeam * logicFrame / 400ms);  // the beam costs 5 in each 0.4 s
  EXPECT_EQ(energy - Energy(), payments * 5);
}

TEST_F(HeroAttacksTest, AStunEndsABeamThoughTheTriggerIsHeld) {
  const Ref weapon(&Pick(AddGun(laserCells)));
  HoldTrigger(600ms);
  ASSERT_TRUE(weapon->beam);
  Hero().DataEntity->UpdateDizzy(1);
  EXPECT_FALSE(weapon->beam);
  KeepHolding(300ms);
  EXPECT_FALSE(weapon->beam);
}

// The finger may lie on the screen's button for long before the first frame of the battle.
TEST_F(HeroAttacksTest, ALaserLightsItsBeamWhenThePressIsLongFromTheStart) {
  const Ref weapon(&Pick(AddGun(laserCells)));
  GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.isInputFire = true, .isLongPress = true});
  run.Step();
  KeepHolding(100ms);
  EXPECT_TRUE(weapon->beam);
  run.Step(2);
  EXPECT_FALSE(weapon->beam);
}

// The heroes stand still while their boss enters, and the finger may stay where it is.
TEST_F(HeroAttacksTest, ABeamGoesOnAfterAPause) {
  for (const auto& cells : {laserCells, chargingLaserCells}) {
    const Ref weapon(&Pick(AddGun(cells)));
    HoldTrigger(300ms);
    EXPECT_TRUE(weapon->beam);
    run.World().Pause(PauseReason::BossEntrance);
    Hero().AnimComp->ForceState("Idle");  // the entrance of a boss does this, too
    KeepHolding(600ms);
    EXPECT_FALSE(weapon->beam);
    run.World().Resume(PauseReason::BossEntrance);
    KeepHolding(600ms);
    EXPECT_TRUE(weapon->beam);
  }
}

TEST_F(HeroAttacksTest, ALongPressLightsNoBeamOfTheWeaponBefore) {
  const int gun = AddGun(), chargingLaser = AddGun(chargingLaserCells);
  for (const bool changesWeapon : {false, true}) {  // by the button, in the same frame
    Weapons().DestroyAllWeapon();
    Pick(gun);
    const Ref laser(&Pick(chargingLaser));
    SetTrigger(Trigger::Held);
    run.Step(1, changesWeapon ? int(SkillBtns::Weapon) : 0);
    EXPECT_EQ(Weapons().GetMainWeaponID(), changesWeapon ? gun : chargingLaser);
    EXPECT_EQ(bool(laser->beam), !changesWeapon);
  }
}

}  // namespace
