// Weapons in a hero's hands and those of monsters: slots, changes, shots, swings, parts, synthesis.
//
// Waits and time limits are rounded up to whole logic frames of 66 ms: 1.95 s are 30 frames, and 1.3 s are 20.
#include "battle/weapon/weapon_comp.h"

#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/arena.h"
#include "battle/entity/animator.h"
#include "battle/level/drop_chances.h"
#include "battle/objects/pickups.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_agent.h"
#include "battle/weapon/hero_weapon.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/battle_data.h"
#include "proto/weapon.h"
#include "shell/events/battle.h"
#include "shell/events/hud.h"
#include "shell/events/views.h"
#include "support/weapon_rows.h"
#include "view/controls/skill_btns.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace {

// Weapons and heroes of the sample game
constexpr int pistol = 80001, betterPistol = 80002;  // the second one is the stronger form of the first one
constexpr int blade = 90001;
constexpr int laserBeam = 1010106;          // the bullet of lasers
constexpr int runner = 1001, guard = 1101;  // heroes who start with the pistol and with the blade

// The weapons and bullets of Rows()
constexpr int shot = 9900001, otherShot = 9900002, fireball = 9900005;
constexpr int rifle = 88001;                 // single shots
constexpr int fan = 88002;                   // four bullets side by side
constexpr int volley = 88003;                // three bullets, one after another
constexpr int charger = 88004;               // charges with each shot
constexpr int bell = 88005;                  // saves its hero's life, and is used up
constexpr int formA = 88006, formB = 88007;  // A changes into B, and has a skill
constexpr int laser = 88008;
constexpr int helper = 88009;    // brings a secondary gun
constexpr int composed = 88010;  // by synthesis
constexpr int gauge = 88011;     // stores shots
constexpr int bow = 88012;       // charges while the trigger is held
constexpr int staff = 88013;     // hits without bullets
constexpr int quiver = 88014;    // different bullets
constexpr int star = 88015;      // a ring of bullets
constexpr int storm = 88016;     // bullets from the sky
constexpr int torch = 88018;     // charges, and has a damaging area around its hero
constexpr int ray = 88019;       // a laser that charges
constexpr int amulet = 88020;    // has skills that raise the largest HP and energy
constexpr int oddity = 88021;    // a boomerang gun whose bullets don't come back
constexpr int lantern = 88022;   // brings the torch as its secondary weapon
constexpr int axe = 98001;       // a melee weapon that charges, and throws bullets

constexpr int barrel = 70901, charm = 70903;  // weapon parts: Attack + 10, HPMax + 20
constexpr int explosions = 10011;             // a passive skill that formA and the gauge bring

std::string Rows() {
  using enum WeaponRemoteAttackType;
  std::string rows;

  // These bullets are slow, so they are still there after a few frames. Monsters fire them, too.
  const TableCells slow{{"sDistance", 40}, {"sSpeed", 1}, {"sModelScale", 1}, {"sAttackSpeed", 1}};
  rows += SmallBulletRow(shot, slow);
  rows += SmallBulletRow(otherShot, slow);
  rows += BulletRow(fireball, {{"sSpeed", 1}, {"sArgs", "Att_Fire"}});

  rows += GunRow(rifle, {{"iAttackCost", 1}});
  rows += GunRow(fan, {{"iBulletNum", 4}, {"iSeparate", 1}});
  rows += GunRow(volley, {{"iBulletNum", 3}, {"iBulletInterval", 10}, {"iRandomOrder", 1}});
  rows += GunRow(bell, {{"iReviveHpVal", 50}});
  rows += GunRow(composed, {{"sBulletID", "9900001|9900002"}, {"iRandomBulletIDNum", 5}});
  rows += GunRow(oddity, {{"iAttackType", Boomerang}});
  rows += GunRow(amulet, {{"sAddSkills", "2001|2901"}});
  rows +=
      GunRow(formA, {{"iTransforSuperiorWeapon", formA}, {"iTransforNextWeapon", formB}, {"sAddSkills", explosions}});
  rows += GunRow(formB, {{"iTransforSuperiorWeapon", formA}});

  // A step of a charge takes half a second.
  const TableCell stepTime{"iCumulateEachTime", 500};
  rows += GunRow(charger, {{"iAttackType", CummulateBulletAttack},
                           {"sExtraAttackParam", "1|3|9900002"},  // the third shot is the other bullet
                           {"iCumulateGridNum", 3},
                           stepTime});
  rows += GunRow(gauge, {{"iAttackType", CumulateBulletNotAttack_OnceOne},
                         {"iCumulateGridNum", 4},
                         stepTime,
                         {"sAddSkills", explosions}});
  rows += GunRow(bow, {{"iCumulate", 1},
                       {"iCumulateGridNum", 3},
                       stepTime,
                       {"iAttackAdd", 10},  // for each step
                       {"iAttackAddMaxTime", 2000}});
  rows += MeleeRow(axe, {{"iCumulateGridNum", 3},
                         stepTime,
                         {"iAttackAdd", 10},
                         {"iAttackAddMaxTime", 2000},
                         {"sExtraBulletID", "9900001|3|10|3"}});  // each third swing throws three, 10 degrees apart

  constexpr int isLaser = 2;
  rows += GunRow(laser, {{"iBulletType", isLaser}, {"sBulletID", laserBeam}, {"iAttackCost", 5}});
  rows += GunRow(
      ray, {{"iBulletType", isLaser}, {"sBulletID", laserBeam}, {"iCumulate", 1}, {"iCumulateGridNum", 3}, stepTime});

  constexpr int spark = 9900003, raindrop = 9900004;
  rows += BulletRow(spark, {{"sMultipleTargetAttact", "3;50|1;100"}});  // for one or two targets 100 each
  rows += BulletRow(raindrop, {{"sSpeed", 8}, {"iBallistic", BulletMover::eTrackTargetPos}});
  rows += GunRow(staff, {{"iAttackType", Magic}, {"sBulletID", spark}, {"iMaxAttackNum", 2}});
  rows += GunRow(quiver, {{"iAttackType", CustomBullets}, {"iBulletNum", 4}, {"sExtraAttackParam", "9900001|9900002"}});
  rows += GunRow(star, {{"iAttackType", CenterSeparateBullet}, {"iBulletNum", 4}});
  rows += GunRow(storm, {{"iAttackType", CallBullet}, {"iBulletNum", 3}, {"sBulletID", raindrop}});

  // Weapons that bring a secondary weapon
  constexpr int helpersGun = 88017;
  rows += GunRow(helper, {{"iSecondaryWeaponID", helpersGun}});
  rows += GunRow(helpersGun, {{"sBulletID", otherShot},
                              {"iWeaponAttackAIType", WeaponAttackAIType::AttackAI_Trigger_FollowAttack}});
  rows += GunRow(lantern, {{"iSecondaryWeaponID", torch}});
  rows += GunRow(torch, {{"sBulletID", otherShot},
                         {"iCumulate", 1},
                         {"iCumulateGridNum", 3},
                         stepTime,
                         {"sXuliAttr", "Attack + 7"},  // while it charges
                         {"iWeaponAttackAIType", WeaponAttackAIType::AttackAI_Auto_Collider},
                         {"sWeaponAttackAIExtraParam", "0|0|4000001"}});

  // [Item] has weapons (iItemType 3) and their parts (2):
  // - sWeaponParts lists the parts that fit the weapon, with the chance to find each, in ten-thousandths
  // - sComPoseFormula lists the weapons of a synthesis, with their number: "0;88001;2" needs two rifles
  return rows + R"(
[Item]
iID    iItemType  sName   sWeaponParts             sValues  sComPoseFormula
70901  2          Barrel  ""                       9001     ""
70902  2          Scope   ""                       ""       ""
70903  2          Charm   ""                       9003     ""
88001  3          Rifle   "70901;4000|70902;1000"  ""       ""
88006  3          FormA   70901;10000              ""       ""
88007  3          FormB   70901;10000              ""       ""
88009  3          Helper  70903;10000              ""       ""
88010  3          Made    ""                       ""       0;88001;2|0;88002;1

[Skill_skill]
iID   iSkillID  iSkillType  sAttributes
2901  2901      1           "MPValueMax + 30"

[Buff_alone]
iID   iBuffID  iOverType  sOverTypeData  iBuffNewType  sAttributes              iTime
9001  9001     2          5|1|1|0|0      1             "(Attack + 10):*:BuffLv"  0
9003  9003     0          ""             1             "HPMax + 20"              0
)";
}

struct WeaponsTest : ArenaTest {
  WeaponsTest() : ArenaTest(Rows()) { Weapons().DestroyAllWeapon(); }
  CWeaponComp& Weapons() { return *Hero().WeaponComp; }
  CarriedWeapon& Pick(int id) { return *Weapons().OnPickWeapon(id, {.createPos = middle}); }
  CarriedWeapon& PickFromGround(int id) {
    return *Weapons().OnPickWeapon(id, {.createPos = middle, .pickOnMap = true});
  }
  std::vector<int> CarriedIDs() {
    std::vector<int> ids;
    for (const auto& weapon : Weapons().WeaponList()) ids.push_back(weapon->ID);
    return ids;
  }
  // With the part: it becomes that of the main weapon.
  void InstallPart(int part) { ASSERT_EQ(Weapons().OnPickWeaponPart(part), WeaponPartErr::Succ); }
  int64_t AttackValue() { return Attributes(Hero()).AttackValue.Value(); }

  void SetInput(const PlayerInput& input) { GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(input); }
  // Presses the trigger in each eighth frame, and holds it in between.
  void HoldTrigger(int frames, int framesBetweenPresses = 8) {
    for (int frame = 0; frame < frames; ++frame) {
      SetInput({.isInputFire = frame % framesBetweenPresses == 0,
                .isLongPress = frame > 0,
                .touchState = int(InputUIEventType::PressDown)});
      run.Step();
    }
  }
  void HoldTrigger(Duration time) { HoldTrigger(FramesOf(time)); }
  void PressOnceAndHold(Duration time) { HoldTrigger(FramesOf(time), FramesOf(time)); }
  void RemoveBullets() {
    for (const auto& bullet : Bullets()) bullet->DisposeAll();
  }
  std::vector<int> Headings() {  // of all bullets, in tenths of degrees to the right of +z
    std::vector<int> angles;
    for (const auto& bullet : Bullets()) {
      const int angle = (bullet->transform->GetAngle() * 10).Round();
      angles.push_back(angle > 1800 ? angle - 3600 : angle);
    }
    return angles;
  }
};

TEST_F(WeaponsTest, ANewWeaponReplacesTheMainOneWhenAllSlotsAreFull) {
  Pick(rifle);
  Pick(fan);
  EXPECT_THAT(CarriedIDs(), ElementsAre(fan, rifle));
  EXPECT_EQ(Weapons().GetMainWeaponID(), fan);
  EXPECT_TRUE(Weapons().MainWeapon()->IsMainWeapon);

  Weapons().ChangeWeapon();
  EXPECT_EQ(Weapons().GetMainWeaponID(), rifle);
  InstallPart(barrel);
  const auto thrown = Weapons().MainWeapon();
  Pick(volley);  // a hero has two slots
  EXPECT_THAT(CarriedIDs(), ElementsAre(fan, volley));
  EXPECT_TRUE(thrown->IsBeThrow);
  EXPECT_FALSE(thrown->IsMainWeapon);
  EXPECT_FALSE(thrown->Part->IsInstall);
  EXPECT_EQ(Weapons().GetWeapons().size(), 2u);

  // This is how the town gives a hero his weapons.
  Weapons().DestroyAllWeapon();
  EXPECT_EQ(Weapons().MainWeapon(), nullptr);
  EXPECT_EQ(Pick(rifle).ID, rifle);
  EXPECT_EQ(Weapons().CurIndex(), 0);
}

TEST_F(WeaponsTest, APartsBuffLastsWhileItsWeaponIsTheMainOne) {
  constexpr int unknownPart = 70999;
  const int64_t withoutPart = AttackValue();
  Pick(rifle);
  EXPECT_EQ(Weapons().OnPickWeaponPart(unknownPart), WeaponPartErr::PartNoMatching);
  EXPECT_EQ(Weapons().InstallWeaponPart(Weapons().MainWeapon().Get(), noPart), WeaponPartErr::PartNoExist);
  EXPECT_EQ(Weapons().OnPickWeaponPart(barrel), WeaponPartErr::Succ);
  EXPECT_EQ(Weapons().OnPickWeaponPart(barrel), WeaponPartErr::PartIsExist);
  EXPECT_EQ(AttackValue(), withoutPart + 10);
  Weapons().ChangeWeapon();  // changes nothing: he has no other
  EXPECT_EQ(AttackValue(), withoutPart + 10);
  Pick(formA);
  EXPECT_EQ(AttackValue(), withoutPart);
  InstallPart(barrel);
  Weapons().ChangeWeapon();  // both weapons have the same part
  EXPECT_EQ(AttackValue(), withoutPart + 10);
  Weapons().ChangeWeapon();

  Weapons().ChangeTransforWeaponNext();  // the new form keeps the part
  EXPECT_EQ(Weapons().GetMainWeaponID(), formB);
  EXPECT_EQ(Weapons().MainWeapon()->Part->PartId, barrel);
  EXPECT_EQ(AttackValue(), withoutPart + 10);
  ErrorLog log;
  Weapons().ChangeTransforWeaponNext();  // formB has no next form
  EXPECT_THAT(log.Take(), ElementsAre("[CWeaponComp]切换变换武器失败 nextWeaponId <= 0"));
  EXPECT_EQ(Weapons().GetMainWeaponID(), formB);
}

TEST_F(WeaponsTest, ANewFormShowsItsPartAndDoesNotHeal) {
  constexpr int firstForm = 88101, secondForm = 88102;
  const TableCells takesCharm{{"iItemType", 3}, {"sWeaponParts", "70903;10000"}};
  AddToSampleGame(GunRow(firstForm, {{"iTransforSuperiorWeapon", firstForm}, {"iTransforNextWeapon", secondForm}}) +
                  GunRow(secondForm, {{"iTransforSuperiorWeapon", firstForm}}) +
                  TableRow("Item", takesCharm, {{"iID", firstForm}}) +
                  TableRow("Item", takesCharm, {{"iID", secondForm}}));
  Pick(firstForm);
  InstallPart(charm);  // "HPMax + 20"
  Hero().SetHPValue(40);
  run.Step();
  run.Take<LMEvent_ChangeWeaponView>();
  Weapons().ChangeTransforWeaponNext();
  EXPECT_EQ(Weapons().GetMainWeaponID(), secondForm);
  EXPECT_EQ(Hero().HPValue(), 40);
  run.Step();
  const auto shown = run.Take<LMEvent_ChangeWeaponView>();  // for the weapon's button
  ASSERT_THAT(shown, testing::Not(IsEmpty()));
  EXPECT_EQ(shown[0].weaponData.PartId, charm);
}

TEST_F(WeaponsTest, TheMainWeaponKeepsItsBuffWhenAnotherWeaponIsReplaced) {
  const int64_t withoutPart = AttackValue();
  const int uidOfFormA = Pick(formA).UID;
  InstallPart(barrel);
  Pick(rifle);
  InstallPart(barrel);
  EXPECT_TRUE(Weapons().Replace2NewWeapon(uidOfFormA, formB));
  EXPECT_THAT(CarriedIDs(), ElementsAre(rifle, formB));
  EXPECT_EQ(AttackValue(), withoutPart + 10);
  Weapons().ChangeWeapon();  // formB has taken over the part
  EXPECT_EQ(AttackValue(), withoutPart + 10);
  Weapons().DestroyAllWeapon();
  EXPECT_EQ(AttackValue(), withoutPart);
}

TEST_F(WeaponsTest, TheWeaponThatIsPickedUpBecomesTheMainOne) {
  ChangeAttribute(Hero(), "WeaponSlotNum", 1);  // three slots
  Pick(rifle);
  Pick(fan);
  Weapons().ChangeWeapon();
  Pick(volley);
  EXPECT_EQ(Weapons().GetMainWeaponID(), volley);

  Weapons().DestroyMainWeapon(middle);
  EXPECT_EQ(Weapons().MainWeapon(), nullptr);
  for (const auto& left : Weapons().WeaponList()) EXPECT_NE(Weapons().GetCurWeaponData(), left);
  Pick(formA);
  EXPECT_EQ(Weapons().GetMainWeaponID(), formA);
  EXPECT_EQ(Weapons().GetCurWeaponData()->ID, formA);
}

TEST_F(WeaponsTest, TheFirstGunsHitAlongAWall) {
  Hero().SetPosition(middle + TSVector{1.1_fp, 0, 0});  // from here his steps bring him close to the wall
  run.stick = {1, 0};
  run.Step(1.95s);
  run.stick = {};
  const auto ahead = AddTarget(Hero().Position() - middle + TSVector{0, 0, 3});
  constexpr int shotgun = 80003;
  for (const int gun : {pistol, betterPistol, shotgun}) {
    Pick(gun);
    Heal(*ahead);
    HoldTrigger(2.6s);
    EXPECT_GT(LostHP(*ahead), 0) << gun;
  }
}

TEST_F(WeaponsTest, ABladeHitsAnEnemyRightInFrontOfTheHero) {
  for (const TSVector offset : {TSVector{0, 0, 1.7_fp}, TSVector{-1.7_fp, 0, 0}}) {
    const auto enemy = AddTarget(offset);
    Pick(blade);
    HoldTrigger(4);
    EXPECT_GT(LostHP(*enemy), 0);
    enemy->DisposeAll();
    run.Step(1.3s);  // the strike ends
  }
}

// The main core may read an event much later.
TEST_F(WeaponsTest, EventsKeepTheWeaponAsItWasWhenTheyWereSent) {
  Pick(rifle);
  InstallPart(barrel);
  constexpr bool showOverPanel = true;
  const LMEvent_OnGameOver over = Hero().BuildGameOverEvent(showOverPanel);
  run.Step();
  const auto parts = run.Take<LMEvent_ChangeWeaponPart>();
  Weapons().InstallWeaponPart(Weapons().MainWeapon().Get(), noPart);
  Pick(formA);
  ASSERT_THAT(parts, SizeIs(1));
  EXPECT_EQ(parts[0].weaponPrat, barrel);
  EXPECT_EQ(over.curWeapon, (WeaponViewData{.ID = rifle, .PartId = barrel, .IsMainWeapon = true}));
  EXPECT_THAT(over.weapons, ElementsAre(over.curWeapon));
}

TEST_F(WeaponsTest, AWeaponTakesOnlyTheSkillsAlongThatItBrought) {
  const auto hasSkill = [this] { return Hero().SkillAgent->GetSkillByID(explosions) != nullptr; };
  const auto changeTo = [this](int weapon) { Weapons().Replace2NewWeapon(Weapons().MainWeapon()->UID, weapon); };
  Hero().RemovePassiveSkill(explosions);
  Pick(formA);  // brings the skill
  EXPECT_TRUE(hasSkill());
  changeTo(formB);
  EXPECT_FALSE(hasSkill());

  Hero().AddPassiveSkill(explosions);  // the hero has learnt it before he gets the weapon
  changeTo(formA);
  changeTo(formB);
  EXPECT_TRUE(hasSkill());

  Hero().RemovePassiveSkill(explosions);
  changeTo(formA);
  Hero().AddPassiveSkill(explosions);  // he learns it while the weapon brings it already
  changeTo(formB);
  EXPECT_TRUE(hasSkill());
}

TEST_F(WeaponsTest, TheHerosOwnWeaponComesBackAfterALentOne) {
  Pick(formB);
  Pick(rifle);
  Weapons().TmpReplaceWeapon(volley);
  EXPECT_THAT(CarriedIDs(), ElementsAre(volley, formB));
  EXPECT_EQ(Weapons().GetWeapons().back()->iWeaponID, rifle);  // the server still hears of his own
  EXPECT_EQ(Weapons().OnPickWeapon(fan, {.createPos = middle, .pickOnMap = true}), nullptr);  // not now
  Weapons().TmpResumeWeapon();
  Weapons().TmpResumeWeapon();  // a second call does nothing
  EXPECT_THAT(CarriedIDs(), ElementsAre(rifle, formB));
  EXPECT_EQ(Weapons().GetMainWeaponID(), rifle);

  Weapons().TmpReplaceWeapon(formA);
  Weapons().ChangeTransforWeaponNext();  // the lent weapon has another form now
  Weapons().TmpResumeWeapon();
  EXPECT_THAT(CarriedIDs(), ElementsAre(rifle, formB));
}

// The helper's secondary gun shoots, and the lantern's doesn't: it has a damaging area instead.
TEST_F(WeaponsTest, ASecondaryWeaponFiresAlongWithTheMainOne) {
  for (const auto& [brings, fires] : {std::pair(helper, true), {lantern, false}}) {
    Pick(rifle);
    Pick(brings);
    EXPECT_THAT(Weapons().SecondWeaponDatas, IsEmpty());
    Weapons().ChangeWeapon();  // only a weapon that he carries, but doesn't hold, brings its secondary weapon
    ASSERT_THAT(Weapons().SecondWeaponDatas, SizeIs(1));
    HoldTrigger(1.3s);
    std::set<int> shots;
    for (const auto& bullet : Bullets()) shots.insert(bullet->IDType);
    EXPECT_EQ(shots, fires ? std::set({shot, otherShot}) : std::set({shot}));
    Weapons().DestroyAllWeapon();
    EXPECT_THAT(Weapons().SecondWeaponDatas, IsEmpty());
    RemoveBullets();
  }
}

TEST_F(WeaponsTest, ASecondaryGunThatStoresShotsGlowsOnceWhenItIsFull) {
  constexpr int bringsGauge = 88101, secondaryGauge = 88102, glow = 4000214;
  AddToSampleGame(GunRow(bringsGauge, {{"iSecondaryWeaponID", secondaryGauge}}) +
                  GunRow(secondaryGauge, {{"iAttackType", WeaponRemoteAttackType::CumulateBulletNotAttack_OnceOne},
                                          {"iCumulateGridNum", 2},
                                          {"iCumulateEachTime", 500},  // ms
                                          {"sExtraParam", glow}}));
  Pick(bringsGauge);
  Pick(rifle);
  run.Step(1.3s);  // it is full
  const CarriedWeapon& gun = *Weapons().SecondWeaponDatas.at(0);
  const auto firstGlow = gun.chargeEffect;
  ASSERT_TRUE(firstGlow);
  Pick(fan);  // in place of the rifle: the secondary gun begins to store shots again
  run.Step(1.3s);
  EXPECT_TRUE(gun.chargeEffect && !gun.chargeEffect->IsDisposed());
  EXPECT_TRUE(firstGlow->IsDisposed());
}

TEST_F(WeaponsTest, ChangingWeaponsGivesNeitherHpNorEnergy) {
  CEntityData& data = *Hero().DataEntity;
  const auto set = [&](int64_t hp, int64_t energy) {
    Hero().SetHPValue(hp);
    data.CurrentMP = energy;
  };
  Pick(rifle);
  const int64_t maxHP = Hero().HPMaxValue();
  Pick(amulet);  // "HPMax + 20" and "MPValueMax + 30"
  set(40, 50);
  Weapons().ChangeWeapon();
  EXPECT_EQ(Hero().HPMaxValue(), maxHP);
  EXPECT_EQ(Hero().HPValue(), 40 - 20);
  EXPECT_EQ(data.CurrentMP, 50 - 30);
  Weapons().ChangeWeapon();
  EXPECT_EQ(Hero().HPValue(), 40);
  EXPECT_EQ(data.CurrentMP, 50);
  set(5, 5);  // less than the amulet gave
  Weapons().ChangeWeapon();
  EXPECT_EQ(Hero().HPValue(), 1);
  EXPECT_EQ(data.CurrentMP, 0);

  Pick(helper);
  InstallPart(charm);  // "HPMax + 20"
  Hero().SetHPValue(40);
  for (int i = 0; i < 4; ++i) Weapons().ChangeWeapon();  // back to the helper
  EXPECT_EQ(Hero().HPValue(), 40);
  EXPECT_EQ(Hero().HPMaxValue(), maxHP + 20);
}

TEST_F(WeaponsTest, ABoomerangGunWithOrdinaryBulletsGoesOnShooting) {
  Pick(oddity);
  HoldTrigger(1.3s);
  EXPECT_THAT(Bullets(), testing::Not(IsEmpty()));
  EXPECT_TRUE(Hero().WeaponHolded);  // it waits for no bullet
}

TEST_F(WeaponsTest, AChargeAndADamagingAreaEndWithTheirWeapon) {
  const int64_t uncharged = AttackValue();
  Pick(torch);
  ASSERT_THAT(Weapons().MainWeapon()->hurtingAreas, SizeIs(1));
  const auto area = Weapons().MainWeapon()->hurtingAreas[0];
  PressOnceAndHold(650ms);
  const AniFSMMachine_entity& machine = *Hero().AnimComp->AniFSMMachine;
  ASSERT_TRUE(machine.IsCumulating());
  EXPECT_EQ(AttackValue(), uncharged + 7);
  Weapons().DestroyMainWeapon(middle);
  EXPECT_EQ(machine.CurStateName(), "Idle");
  EXPECT_EQ(AttackValue(), uncharged);
  run.Step(2);
  EXPECT_TRUE(area->IsDisposed());
}

TEST_F(WeaponsTest, ADamagingAreaComesBackWhenTheHeroIsRevived) {
  Pick(torch);
  run.Kill(Hero());
  EXPECT_THAT(Weapons().MainWeapon()->hurtingAreas, IsEmpty());
  Hero().ReviveInAlone();
  EXPECT_THAT(Weapons().MainWeapon()->hurtingAreas, SizeIs(1));
}

TEST_F(WeaponsTest, ALongPressLightsNoBeamOfTheWeaponBefore) {
  Pick(rifle);
  const Ref before(&Pick(ray));
  SetInput({.isLongPress = true, .touchState = int(InputUIEventType::PressDown)});
  run.Step(1, SkillBtns::Weapon);  // the button that changes weapons, in the same frame
  run.Step();
  EXPECT_EQ(Weapons().GetMainWeaponID(), rifle);
  EXPECT_FALSE(before->beam);
}

TEST_F(WeaponsTest, AStunEndsABeamThoughTheTriggerIsHeld) {
  const Ref weapon(&Pick(laser));
  AddTarget({0, 0, 5});
  HoldTrigger(650ms);
  ASSERT_TRUE(weapon->beam);
  Hero().DataEntity->UpdateDizzy(1);
  EXPECT_FALSE(weapon->beam);
  HoldTrigger(5);
  EXPECT_FALSE(weapon->beam);
}

TEST_F(WeaponsTest, AWeaponHasItsSpeedEvenIfTheHeroUsesHisBareHands) {
  Pick(laser);
  Pick(rifle);
  constexpr bool usesBareHands = true;
  Weapons().SetHandMode(usesBareHands);
  Weapons().ChangeWeapon();
  constexpr int laserSpeed = 2;  // attacks in a second
  EXPECT_EQ(Weapons().MainWeapon()->FinalSpeed, laserSpeed + Attributes(Hero()).AttackSpeedPercent.Value());
}

TEST_F(WeaponsTest, BareHandsReachAsFarAsTheirRowSays) {
  const auto enemy = AddTarget({0, 0, Weapons().BareHands()->GetAttackRange()});
  HoldTrigger(1.3s);
  EXPECT_GT(LostHP(*enemy), 0);
}

TEST_F(WeaponsTest, ANewHeroTakesOverTheWeaponsWithTheirParts) {
  Pick(rifle);
  InstallPart(barrel);
  Pick(pistol);  // the old hero's own
  const auto oldWeapons = Weapons().WeaponList();
  Weapons().DestroyAllWeapon();
  Pick(betterPistol);  // the new hero's own
  constexpr int oldLevel = 1;
  Weapons().OnChangeHero(oldLevel, runner, oldWeapons);
  EXPECT_THAT(CarriedIDs(), ElementsAre(betterPistol, rifle));
  EXPECT_EQ(Weapons().WeaponList()[1]->Part->PartId, barrel);
}

TEST_F(WeaponsTest, AHeroStartsWithAStrongerWeaponFromACertainLevelOn) {
  constexpr int unknownHero = 7, noWeapon = -1;
  const struct {
    int hero, level, weapon;
  } cases[] = {{runner, 4, pistol}, {runner, 5, betterPistol}, {guard, 5, blade}, {unknownHero, 5, noWeapon}};
  for (const auto& [hero, level, weapon] : cases) {
    EXPECT_EQ(CWeaponComp::GetRoleInitWeaponId(hero, level), weapon) << hero;
  }
}

TEST_F(WeaponsTest, AWeaponGivesItselfForTheHerosLife) {
  Pick(rifle);
  Pick(bell);
  Hero().DataEntity->CurrentShield = 0;
  Hero().BeHit({.num = 99999});
  EXPECT_FALSE(Hero().IsDead());
  EXPECT_EQ(Hero().HPValue(), 50);
  EXPECT_THAT(CarriedIDs(), ElementsAre(rifle));
  EXPECT_EQ(Weapons().GetMainWeaponID(), rifle);
}

TEST_F(WeaponsTest, VolleysFanOutAroundTheHerosFront) {
  Pick(fan).HeroWeapon->Attack();
  EXPECT_THAT(Headings(), UnorderedElementsAre(-225, -75, 75, 225));  // 15 degrees apart
  ChangeAttribute(Hero(), "BulletForSide", 1);                        // one more bullet
  RemoveBullets();
  run.Step();
  Weapons().MainWeapon()->HeroWeapon->Attack();
  EXPECT_THAT(Headings(), UnorderedElementsAre(-300, -150, 0, 150, 300));
}

// The three bullets leave within one frame, in a random order.
TEST_F(WeaponsTest, DelayedBulletsLeaveEvenIfTheWeaponIsGone) {
  Pick(volley).HeroWeapon->Attack();
  Weapons().DestroyAllWeapon();
  Pick(rifle);
  EXPECT_THAT(Bullets(), IsEmpty());
  run.Step(3);
  EXPECT_THAT(Headings(), ElementsAre(0, 0, 0));
}

TEST_F(WeaponsTest, DelayedBulletsDontLeaveInAnotherMap) {
  Pick(volley).HeroWeapon->Attack();
  ++run.Map().CurMapIndex;  // as if the next map had begun
  run.Step(3);
  EXPECT_THAT(Bullets(), IsEmpty());
}

TEST_F(WeaponsTest, EachAttackTypeFiresItsOwnPattern) {
  ChangeAttribute(Hero(), "CritRate%", -200 * percent);  // no critical hits
  const auto near = AddTarget({0, 0, 3}), far = AddTarget({0, 0, 3.5_fp}), farthest = AddTarget({0, 0, -4});
  const auto attackWith = [&](int gun) {
    RemoveBullets();
    Weapons().DestroyAllWeapon();
    Pick(gun).HeroWeapon->Attack();
    return Headings();
  };
  EXPECT_THAT(attackWith(staff), IsEmpty());  // no bullets: the two nearest enemies are hurt at once
  EXPECT_EQ(LostHP(*near), 100);
  EXPECT_EQ(LostHP(*far), 100);
  EXPECT_EQ(LostHP(*farthest), 0);
  EXPECT_THAT(attackWith(quiver), ElementsAre(-225, -75));  // the first two of a fan of four: its list ends there
  EXPECT_THAT(attackWith(star), ElementsAre(0, 900, 1800, -900));
  EXPECT_THAT(attackWith(gauge), ElementsAre(0));
  EXPECT_EQ(Weapons().MainWeapon()->CumulateVal, 0);
  Weapons().MainWeapon()->HeroWeapon->Attack();  // fires nothing, since no shot is stored
  EXPECT_THAT(Bullets(), SizeIs(1));

  attackWith(storm);
  run.Step(5);  // the three bullets leave within 0.2 s
  ASSERT_THAT(Bullets(), SizeIs(3));
  for (const auto& bullet : Bullets()) {
    EXPECT_NEAR(bullet->MoveMgr().endPoint->DistanceTo(near->Position()).ToFloat(), 3, 0.001);
    EXPECT_GT(bullet->Position().y, 4);
  }
}

TEST_F(WeaponsTest, ABulletHasTheHerosBonusForItsElement) {
  ChangeAttribute(Hero(), "CritRate%", -200 * percent);
  ChangeAttribute(Hero(), "Att_Fire_Add", 20);
  ChangeAttribute(Hero(), "Att_Ice_Add", 50);
  const auto enemy = AddTarget({0, 0, 3});
  const auto hitWith100Attack = [&](int bulletID) {  // returns the HP that the enemy loses
    Heal(*enemy);
    const auto bullet = Fire(bulletID);
    bullet->DataMgr().RunningAtkData->SetAttack(100);
    bullet->TrigHurt(*enemy);
    return LostHP(*enemy);
  };
  EXPECT_EQ(hitWith100Attack(shot), 100);
  EXPECT_EQ(hitWith100Attack(fireball), 120);
}

TEST_F(WeaponsTest, ALongerChargeMakesTheShotStronger) {
  Pick(bow);
  const auto attackAfterCharge = [&](Duration time) {  // of the bullet
    RemoveBullets();
    PressOnceAndHold(time);
    EXPECT_THAT(Bullets(), IsEmpty());
    run.Step(600ms);  // the trigger is free: the shot leaves
    return Bullets().at(0)->DataMgr().RunningAtkData->GetAttack();
  };
  const int64_t uncharged = attackAfterCharge(100ms);
  EXPECT_NEAR(double(attackAfterCharge(2.6s) - uncharged), 30, 3);  // three steps of ten
}

TEST_F(WeaponsTest, AFullChargeFiresASpecialBullet) {
  CarriedWeapon& weapon = Pick(charger);
  EXPECT_EQ(weapon.CumulateVal, 1);
  std::vector<int> charges;
  for (int i = 0; i < 3; ++i) {
    weapon.HeroWeapon->Attack();
    charges.push_back(weapon.CumulateVal);
  }
  EXPECT_THAT(charges, ElementsAre(2, 3, 1));
  ASSERT_THAT(Bullets(), SizeIs(1));  // those of ordinary shots leave in the next frame
  EXPECT_EQ(Bullets()[0]->IDType, otherShot);
}

TEST_F(WeaponsTest, ASkillChargesInTheChargeTimeOfTheWeapon) {
  const auto full = Make<EventCount>(Hero(), EntityEvent::CumulateFull);
  constexpr bool charges = true;
  Weapons().SetSpellCharge(Pick(charger), charges);  // three steps of half a second
  run.Step(1.4s);                                    // a little less than 1.5 s
  EXPECT_EQ(full->count, 0);
  run.Step(3);
  EXPECT_EQ(full->count, 1);
}

TEST_F(WeaponsTest, AGaugeFromTheGroundBeginsFull) {
  run.Take<LMEvent_CumulateStateChange>();
  Hero().RemovePassiveSkill(explosions);
  PickFromGround(gauge);
  EXPECT_NE(Hero().SkillAgent->GetSkillByID(explosions), nullptr);
  run.Step();
  const auto shown = run.Take<LMEvent_CumulateStateChange>();
  ASSERT_THAT(shown, testing::Not(IsEmpty()));
  EXPECT_EQ(shown[0].CurGridNum, 4);  // all of its steps
}

TEST_F(WeaponsTest, AChargeGivesAttackForEachStepUntilItIsFull) {
  const CarriedWeapon& weapon = Pick(axe);  // three steps of half a second, with 10 attack for each
  EXPECT_EQ(weapon.GetAttackAddByTime(1.2_fpf), 24);
  EXPECT_EQ(weapon.GetAttackAddByTime(3), 30);
  EXPECT_EQ(weapon.GetAttackAddByTime(-1), 0);
  ChangeAttribute(Hero(), "CumulateDur_Minus%", 80 * percent);  // charges become shorter by half at most
  EXPECT_EQ(weapon.GetCumulateEachTime(), FP(1) / 4);
}

TEST_F(WeaponsTest, ReadsBulletsAndVectorsFromTheRows) {
  const CarriedWeapon& weapon = Pick(axe);
  EXPECT_EQ(weapon.GetBulletID(5), 0);                   // it has no bullets
  EXPECT_EQ(weapon.GetCumulateClipLen("AttackEnd"), 0);  // only guns have this clip
  EXPECT_THAT(Make<CarriedWeapon>(composed, Hero())->GetBulletIDs(),
              UnorderedElementsAre(9900001, 9900002));  // its row wants five, but has only two
  EXPECT_EQ(PhaseData::ParseVector("100|0|-250"), (TSVector{FP(1) / 10, 0, -FP(1) / 4}));
  EXPECT_EQ(PhaseData::ParseVector("100|0"), TSVector());
  constexpr const char* damages = "3;50|1;100";  // for three targets or more, and for one or two
  EXPECT_EQ(GetMulTargetHurt(damages, 2), 100);
  EXPECT_EQ(GetMulTargetHurt(damages, 4), 50);
  EXPECT_EQ(GetMulTargetHurt(damages, 0), 0);
}

TEST(WeaponDataTest, TheIdTellsTheKindOfAWeapon) {
  const std::pair<int, WeaponType> kinds[] = {{80000, WeaponType::None},  {80001, WeaponType::Gun},
                                              {89999, WeaponType::Gun},   {90000, WeaponType::None},
                                              {90001, WeaponType::Sword}, {100000, WeaponType::None}};
  for (const auto& [id, kind] : kinds) EXPECT_EQ(WeaponData::GetTypeByID(id), kind) << id;
}

TEST_F(WeaponsTest, EachThirdSwingThrowsBullets) {
  CarriedWeapon& weapon = Pick(axe);
  std::vector<std::size_t> flying;
  for (int i = 0; i < 3; ++i) {
    constexpr bool ignoreCooldown = true;
    EXPECT_TRUE(Weapons().AttackSword(&weapon, ignoreCooldown));
    flying.push_back(Bullets().size());
  }
  EXPECT_THAT(flying, ElementsAre(0, 0, 3));
  EXPECT_THAT(Headings(), UnorderedElementsAre(-100, 0, 100));
}

TEST_F(WeaponsTest, ShotsCoolDownAndCostEnergy) {
  CarriedWeapon& weapon = Pick(rifle);
  const FP cooldown = Weapons().GetCD(&weapon);
  constexpr int rifleSpeed = 2;  // shots in a second
  EXPECT_EQ(cooldown, 1 / (rifleSpeed + Attributes(Hero()).AttackSpeedPercent.Value()));
  const auto releaseShot = [&] {  // as the hero's shooting state does it
    Hero().DispatchEvent(EntityEvent::AttackPrevEnd, 0, {Ref<WeaponData>(&weapon)});
  };
  releaseShot();
  releaseShot();
  const int64_t energy = Hero().DataEntity->CurrentMP;
  run.Step();
  EXPECT_THAT(Bullets(), SizeIs(1));
  run.Step((cooldown / LogicFrameDeltaFP).Floor());
  EXPECT_THAT(Bullets(), SizeIs(1));
  run.Step();
  EXPECT_THAT(Bullets(), SizeIs(2));
  EXPECT_EQ(Hero().DataEntity->CurrentMP, energy - 2);  // each shot costs 1

  releaseShot();
  Hero().DataEntity->CurrentMP = 0;
  run.Step(600ms);
  EXPECT_THAT(Bullets(), SizeIs(2));
  EXPECT_THAT(Weapons().ShootFuncList, IsEmpty());  // a shot without energy is forgotten
}

TEST_F(WeaponsTest, ASynthesisUsesUpTheWeaponOnTheGround) {
  // The recipe needs two rifles and a fan. The hero has one of each, and walks to the second rifle.
  Pick(rifle);
  Pick(fan);
  const auto drop = BattleDropObject::CreateDropObj(PropType::eWeapon, rifle);
  const auto dropped = run.World().PlaceGoods(middle + TSVector{0, 0, 1}, {drop});
  ASSERT_THAT(dropped, SizeIs(1));
  run.Step(1.3s);
  run.stick = {0, 1};
  run.StepUntil([&] { return Weapons().OfferedFormula != nullptr; }, 1.95s);
  run.stick = {};
  ASSERT_NE(Weapons().OfferedFormula, nullptr);
  const auto formula = Weapons().OfferedFormula;

  Weapons().ChangeWeapon();
  Pick(volley);  // in place of the rifle: now a rifle is missing
  Weapons().OfferedFormula = formula;
  Weapons().OnSythesisWeapon();
  EXPECT_THAT(CarriedIDs(), ElementsAre(fan, volley));
  Pick(rifle);
  Weapons().OfferedFormula = formula;
  Weapons().OnSythesisWeapon();
  EXPECT_THAT(CarriedIDs(), ElementsAre(composed));
  EXPECT_EQ(Weapons().GetMainWeaponID(), composed);
  EXPECT_TRUE(dropped[0]->IsRemoved());

  Pick(rifle);
  Weapons().ChangeWeapon();
  Pick(fan);
  Weapons().OfferedFormula = formula;
  Weapons().OnSythesisWeapon();  // the rifle on the ground is used up
  EXPECT_THAT(CarriedIDs(), UnorderedElementsAre(rifle, fan));
  run.Step(2);
  EXPECT_EQ(Weapons().OfferedFormula, nullptr);
}

TEST_F(WeaponsTest, ASynthesisDropsThePartsOfTheWeaponsThatItUses) {
  AddToSampleGame(TableRow("Item", {{"iID", fan}, {"iItemType", 3}, {"sWeaponParts", "70903;10000"}}));
  Pick(rifle);
  InstallPart(barrel);
  Pick(fan);
  InstallPart(charm);
  const auto drop = BattleDropObject::CreateDropObj(PropType::eWeapon, rifle);
  run.World().PlaceGoods(middle + TSVector{0, 0, 1}, {drop});
  run.Step(1.3s);
  run.stick = {0, 1};
  run.StepUntil([&] { return Weapons().OfferedFormula != nullptr; }, 1.95s);
  run.stick = {};
  Weapons().OnSythesisWeapon();
  EXPECT_THAT(CarriedIDs(), ElementsAre(composed));
  run.Step(5);  // the parts fly out
  std::vector<int> dropped;
  run.World().ForEachEntity([&](BaseEntity& entity) {
    const auto* const item = dynamic_cast<ItemPickup*>(&entity);
    if (item && !item->IsRemoved()) dropped.push_back(item->dropData->ItemId);
  });
  EXPECT_THAT(dropped, UnorderedElementsAre(barrel, charm));
}

TEST_F(WeaponsTest, EachWeaponOfTheSampleGameKills) {
  for (const int id : {80001, 80002, 80003, 80004, 80005, 90001}) {
    SCOPED_TRACE(id);
    run.Map().GetCurRoomInstance()->SetRoomState(ERoomState::eFight);  // the death of the last enemy ended the fight
    Hero().DataEntity->CurrentMP = Hero().DataEntity->MpMax;
    Weapons().DestroyAllWeapon();
    CarriedWeapon& weapon = Pick(id);
    const auto enemy = AddTarget({0, 0, weapon.WpType == WeaponType::Gun ? 3 : 1});
    enemy->DataEntity->CurrentHP = 50;
    for (int i = 0; i < 20 && !enemy->IsDead(); ++i) {
      PressOnceAndHold(1.3s);
      run.Step(5);
    }
    EXPECT_TRUE(enemy->IsDead());
  }
}

TEST_F(WeaponsTest, AnUnknownWeaponIsLoggedAndFiresNothing) {
  constexpr int unknown = 88999;
  ErrorLog log;
  Pick(unknown);
  HoldTrigger(1.95s);
  EXPECT_THAT(log.Take(), ElementsAre("CDT_Weapon_Remote GetItemByID Error 88999"));
  EXPECT_THAT(Bullets(), IsEmpty());
}

TEST_F(WeaponsTest, AHeroShootsFromAfarAndStrikesNearbyEnemies) {
  const auto enemy = AddTarget({0, 0, 3});
  CarriedWeapon& gun = Pick(pistol);  // each shot costs 1 energy
  const int64_t energy = Hero().DataEntity->CurrentMP;
  constexpr int frames = 60;
  HoldTrigger(frames);
  run.Step(1.3s);
  const int64_t shots = energy - Hero().DataEntity->CurrentMP;
  const FP mostShots = frames * LogicFrameDeltaFP / Weapons().GetCD(&gun);
  EXPECT_GE(shots, (mostShots / 2).Floor());
  EXPECT_LE(shots, mostShots.Ceil());
  EXPECT_GE(LostHP(*enemy), shots);

  Hero().SetPosition(middle + TSVector{0, 0, 2});
  const int64_t before = LostHP(*enemy);
  HoldTrigger(1.95s);
  EXPECT_EQ(energy - Hero().DataEntity->CurrentMP, shots);  // blows cost nothing
  EXPECT_GT(LostHP(*enemy), before);
}

// The finger may lie on the screen's button for long before the first frame of the battle.
TEST_F(WeaponsTest, ALaserLightsItsBeamWhenThePressIsLongFromTheStart) {
  const Ref weapon(&Pick(laser));
  for (const bool isFirstFrame : {true, false, false}) {
    SetInput({.isInputFire = isFirstFrame, .isLongPress = true});
    run.Step();
  }
  EXPECT_TRUE(weapon->beam);
  run.Step(2);
  EXPECT_FALSE(weapon->beam);
}

// The heroes stand still while their boss enters, and the finger may stay where it is.
TEST_F(WeaponsTest, ABeamGoesOnAfterAPause) {
  const auto keepHolding = [this] {
    for (int frame = 0; frame < 10; ++frame) {
      SetInput({.isLongPress = true});
      run.Step();
    }
  };
  for (const int id : {laser, ray}) {
    const Ref weapon(&Pick(id));
    HoldTrigger(5);
    EXPECT_TRUE(weapon->beam);
    run.World().Pause(PauseReason::BossEntrance);
    Hero().AnimComp->ForceState("Idle");
    keepHolding();
    EXPECT_FALSE(weapon->beam);
    run.World().Resume(PauseReason::BossEntrance);
    keepHolding();
    EXPECT_TRUE(weapon->beam) << id;
  }
}

// The trigger is pressed once, and held while the player changes weapons.
TEST_F(WeaponsTest, AHeldTriggerAlsoFiresTheNextWeapon) {
  for (const int next : {axe, laser, bow}) {
    const auto enemy = AddTarget({0, 0, 1.5_fp});
    Weapons().DestroyAllWeapon();
    Pick(next);
    Pick(rifle);
    for (int frame = 0; frame < 60; ++frame) {
      run.stick = {frame / 4 % 2 ? -1 : 1, 0};  // the hero walks to and fro
      SetInput({.isInputFire = frame == 0, .isLongPress = true});
      const bool changesWeapon = frame == 10;
      run.Step(1, changesWeapon ? int(SkillBtns::Weapon) : 0);
      if (frame == 40) Heal(*enemy);  // the rifle's last bullets have hit by now
    }
    EXPECT_EQ(Weapons().GetMainWeaponID(), next);
    // The bow only charges, until the trigger is released.
    EXPECT_EQ(Hero().AnimComp->AniFSMMachine->IsCumulating(), next == bow);
    EXPECT_EQ(LostHP(*enemy) > 0, next != bow) << next;
    enemy->RemoveFromWorld();
  }
}

TEST_F(WeaponsTest, AHeroCanWalkAfterChangingFromAChargedWeapon) {
  Pick(rifle);
  Pick(ray);
  HoldTrigger(1.3s);
  run.Step(5);
  Weapons().ChangeWeapon();
  HoldTrigger(5);
  run.stick = {1, 0};
  HoldTrigger(1.3s);
  EXPECT_GT(Hero().Position().DistanceTo(middle), 2);
}

TEST_F(WeaponsTest, ALaserBurnsWhileTheTriggerIsHeldAndThereIsEnergy) {
  const auto enemy = AddTarget({0, 0, 3});
  Pick(laser);
  HoldTrigger(1.3s);
  EXPECT_TRUE(Hero().IsContinusAttackState);
  EXPECT_GT(LostHP(*enemy), 0);
  run.Step(2);  // the trigger is free
  EXPECT_FALSE(Hero().IsContinusAttackState);
  EXPECT_THAT(Bullets(), IsEmpty());

  HoldTrigger(650ms);
  Pick(rifle);  // the beam goes with its weapon
  run.Step(2);
  for (const auto& bullet : Bullets()) EXPECT_EQ(bullet->IDType, shot);

  Weapons().ChangeWeapon();
  Hero().DataEntity->CurrentMP = 6;  // the beam costs 5 each time
  HoldTrigger(1.95s);
  EXPECT_FALSE(Hero().IsContinusAttackState);
}

// A teammate may use the portal while the hero fires.
TEST_F(WeaponsTest, WeaponsRestWhileTheHeroIsInThePortal) {
  const auto hold = [this](int frames) {
    for (; frames > 0; --frames) {
      SetInput({.isLongPress = true});
      run.Step();
    }
  };
  for (const int weapon : {laser, rifle}) {
    Pick(weapon);
    SetInput({.isInputFire = true, .isLongPress = true});  // the press
    run.Step();
    hold(19);
    const FP energy = Hero().DataEntity->CurrentMP;
    run.Map().GotoNextMap();
    hold(8);
    EXPECT_FALSE(Hero().IsContinusAttackState);
    EXPECT_EQ(Hero().DataEntity->CurrentMP, energy);
    hold(80);  // 5 s: the hero has arrived
    EXPECT_LT(Hero().DataEntity->CurrentMP, energy);
  }
}

TEST_F(WeaponsTest, MonstersDashDuringTheWindUpUnlessTheyWereStunned) {
  const auto enemy = AddTarget({0, 0, -2});
  const auto weapon = Make<DashingWeapon>();
  weapon->Initialize(*enemy, shot);
  const auto distanceAfter = [&](int frames) {  // of a wind-up
    enemy->SetPosition(middle);
    enemy->transform->SetRotation(Rotation::identity);
    weapon->DataMgr().ActionData.Act_FightStart();
    run.Step(frames);
    return (enemy->Position().z - middle.z).ToFloat();
  };
  EXPECT_EQ(distanceAfter(6), 0);            // the dash begins after 0.4 s
  EXPECT_NEAR(distanceAfter(10), 2, 0.001);  // DashingWeapon::distance
  enemy->DataEntity->UpdateDizzy(1);
  enemy->DataEntity->UpdateDizzy(-1);
  EXPECT_FALSE(weapon->DataMgr().IsInit);
  EXPECT_EQ(distanceAfter(10), 0);
}

TEST_F(WeaponsTest, MonstersFireRowsAndFansByTheirAttributes) {
  const auto enemy = AddTarget({});
  RemoveBullets();
  enemy->transform->SetRotation(Rotation::identity);
  for (const char* oneMore : {"BulletForward", "BulletBackward", "BulletForSide", "BulletSide"}) {
    ChangeAttribute(*enemy, oneMore, 1);
  }
  enemy->ChangeWeapon(shot);
  enemy->Weapon->Attack();
  // Two ahead, one backward, a fan of one to each side, and one to each side.
  EXPECT_THAT(Headings(), UnorderedElementsAre(0, 0, 1800, -450, 450, 900, -900));
  std::vector<FP> toTheRight;  // of the monster: where the two bullets ahead begin
  for (const auto& bullet : Bullets()) {
    if (bullet->transform->GetAngle() == 0) toTheRight.push_back(bullet->Position().x - enemy->Position().x);
  }
  EXPECT_THAT(toTheRight, UnorderedElementsAre(-FP(1) / 4, FP(1) / 4));
}

// They change weapons before each skill.
TEST_F(WeaponsTest, NeitherChangesOfWeaponsNorStunsChangeTheSpeedOfMonsters) {
  const auto enemy = AddTarget({});
  enemy->ChangeWeapon(shot);
  const auto attackSpeed = [&] { return enemy->AnimComp->AniFSMMachine->GetState("AttackPrev")->Speed(); };
  const FP before = attackSpeed();
  for (int i = 0; i < 3; ++i) enemy->ChangeWeapon(otherShot);
  enemy->DataEntity->UpdateDizzy(1);
  enemy->DataEntity->UpdateDizzy(-1);
  EXPECT_EQ(attackSpeed(), before);
}

}  // namespace
