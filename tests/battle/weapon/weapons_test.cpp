// Weapons in a hero's hands and those of monsters: slots, changes, shots, swings, parts, synthesis.
#include "battle/weapon/weapon_comp.h"

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/arena.h"
#include "battle/entity/animator.h"
#include "battle/level/drop_chances.h"
#include "battle/skill/skill_agent.h"
#include "battle/weapon/hero_weapon.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/battle_data.h"
#include "proto/weapon.h"
#include "shell/events/battle.h"
#include "shell/events/hud.h"
#include "view/controls/skill_btns.h"

using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace {

// The bullets and weapons in `rows`.
constexpr int shot = 9900001, other = 9900002, fiery = 9900005;
constexpr int rifle = 88001;                 // single shots
constexpr int fan = 88002;                   // four bullets side by side
constexpr int volley = 88003;                // three bullets, one after another
constexpr int charger = 88004;               // charges with each shot
constexpr int bell = 88005;                  // gives itself for 50 HP when its hero would die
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

// iAttackType is a WeaponRemoteAttackType. [Item] has weapons (iItemType 3) and their parts (2). A weapon's
// sWeaponParts lists the parts that fit it, with the chance of each out of 10000. sComPoseFormula lists the weapons of
// a synthesis.
constexpr const char* rows = R"(
[Weapon_weapon]
iWeaponID  iAttack  sDistance  sSpeed  iBallistic  iTrigHurt  sModelScale  sAttackSpeed  sRandomAngle  sBackRatio  iHurtShapeType  sHurtShapeParam
9900001    10       40         1       0           1          1            1             0             0           1               200|400|0
9900002    10       40         1       0           1          1            1             0             0           1               200|400|0

[Weapon_weapon]
iWeaponID  iAttack  sDistance  sSpeed  iBallistic  iTrigHurt  iSubBulletID  iSpecialAttribute  sMultipleTargetAttact  sArgs
9900003    10       15         0       0           1          0             0                  3;50|1;100             ""
9900004    10       15         8       7           1          0             0                  ""                     ""
9900005    10       15         1       0           1          0             0                  ""                     Att_Fire

[Weapon_Remote]
iWeaponID  iAttackType  iAttackRange  iAttackSpeed  iAttackCost  iBulletNum  sBulletID        iRandomBulletIDNum  iSeparate  iBulletInterval  iRandomOrder  iAllowLongPress  iBulletType  iWeaponSubType  iReviveHpVal
88001      0            12            2000          1            1           9900001          -1                  0          0                0             1                1            1               0
88002      0            12            2000          1            4           9900001          -1                  1          0                0             1                1            1               0
88003      0            12            2000          1            3           9900001          -1                  0          10               1             1                1            1               0
88005      0            12            2000          1            1           9900001          -1                  0          0                0             1                1            1               50
88008      0            12            2000          5            1           1010106          -1                  0          0                0             1                2            1               0
88010      0            12            2000          1            1           9900001|9900002  5                   0          0                0             1                1            1               0

[Weapon_Remote]
iWeaponID  iAttackType  iAttackRange  iAttackSpeed  iAttackCost  iBulletNum  sBulletID  iRandomBulletIDNum  sExtraAttackParam  iCumulateGridNum  iCumulateEachTime  iAllowLongPress  iTransforSuperiorWeapon  iTransforNextWeapon  iSecondaryWeaponID  sAddSkills
88004      4            12            2000          1            1           9900001    -1                  1|3|9900002        3                 500                1                0                        0                    0                   ""
88006      0            12            3000          1            1           9900001    -1                  ""                 0                 0                  1                88006                    88007                0                   10011
88007      0            12            1000          1            1           9900001    -1                  ""                 0                 0                  1                88006                    0                    0                   ""
88009      0            12            1000          1            1           9900001    -1                  ""                 0                 0                  1                0                        0                    88017               ""
88011      6            12            2000          1            1           9900001    -1                  ""                 4                 500                1                0                        0                    0                   10011
88020      0            12            2000          1            1           9900001    -1                  ""                 0                 0                  1                0                        0                    0                   2001|2901
88021      2            12            2000          1            1           9900001    -1                  ""                 0                 0                  1                0                        0                    0                   ""
88022      0            12            1000          1            1           9900001    -1                  ""                 0                 0                  1                0                        0                    88018               ""

[Weapon_Remote]
iWeaponID  iAttackType  iAttackRange  iAttackSpeed  iBulletNum  sBulletID  iRandomBulletIDNum  sExtraAttackParam  iMaxAttackNum  iCumulate  iCumulateEachTime  iCumulateGridNum  iAttackAddMaxTime  iAttackAdd  iAllowLongPress
88012      0            12            2000          1           9900001    -1                  ""                 0              1          500                3                 2000               10          1
88013      1            12            2000          1           9900003    -1                  ""                 2              0          0                  0                 0                  0           1
88014      5            12            2000          4           9900001    -1                  9900001|9900002    0              0          0                  0                 0                  0           1
88015      7            12            2000          4           9900001    -1                  ""                 0              0          0                  0                 0                  0           1
88016      10           12            2000          3           9900004    -1                  ""                 0              0          0                  0                 0                  0           1

[Weapon_Remote]
iWeaponID  iAttackType  iAttackRange  iAttackSpeed  iAttackCost  iBulletNum  sBulletID  iRandomBulletIDNum  iAllowLongPress  iWeaponAttackAIType
88017      0            12            1000          1            1           9900002    -1                  1                1

[Weapon_Remote]
iWeaponID  iAttackRange  iAttackSpeed  iBulletNum  sBulletID  iRandomBulletIDNum  iAllowLongPress  iBulletType  iCumulate  iCumulateEachTime  iCumulateGridNum  sXuliAttr     iWeaponAttackAIType  sWeaponAttackAIExtraParam
88018      12            2000          1           9900002    -1                  1                1            1          500                3                 "Attack + 7"  2                    0|0|4000001
88019      12            2000          1           1010106    -1                  1                2            1          500                3                 ""            0                    ""

[Weapon_Near]
iWeaponID  iAttackRange  iAttack  iAttackSpeed  iCumulate  iCumulateEachTime  iCumulateGridNum  iAttackAddMaxTime  iAttackAdd  iPhaseCnt  iFxID    iFxDuration  sExtraBulletID
98001      2             20       2500          0          500                3                 2000               10          1          4000001  300          9900001|3|10|3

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

struct WeaponsTest : ArenaTest {
  WeaponsTest() : ArenaTest(rows) { Weapons().DestroyAllWeapon(); }
  CWeaponComp& Weapons() { return *Hero().WeaponComp; }
  WeaponNormal& Pick(int id, bool onMap = false) {
    return *Weapons().OnPickWeapon(id, {.createPos = middle, .pickOnMap = onMap});
  }
  std::vector<int> CarriedIDs() {
    std::vector<int> ids;
    for (const auto& weapon : Weapons().WeaponList()) ids.push_back(weapon->ID);
    return ids;
  }
  int64_t AttackValue() { return Attributes(Hero()).AttackValue.Value(); }
  void HoldTrigger(int frames, int pressedEach = 8) {  // pressedEach: frames from one press to the next
    for (int i = 0; i < frames; ++i) {
      GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
          {.isInputFire = i % pressedEach == 0, .isLongPress = i > 0, .touchState = int(InputUIEventType::PressDown)});
      run.Step();
    }
  }
  std::vector<int> Headings() {  // tenths of degrees, to the left below 0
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
  EXPECT_TRUE(Weapons().CurData()->IsMainWeapon);
  Weapons().ChangeWeapon();
  EXPECT_EQ(Weapons().GetMainWeaponID(), rifle);
  EXPECT_EQ(Weapons().OnPickWeaponPart(barrel), WeaponPartErr::Succ);
  const auto thrown = Weapons().CurData();
  Pick(volley);
  EXPECT_THAT(CarriedIDs(), ElementsAre(fan, volley));
  EXPECT_TRUE(thrown->IsBeThrow);
  EXPECT_FALSE(thrown->IsMainWeapon);
  EXPECT_FALSE(thrown->Part->IsInstall);
  const auto weapons = Weapons().GetWeapons();
  EXPECT_EQ(weapons.size(), 2u);

  // This is how the town gives a hero his weapons.
  Weapons().DestroyAllWeapon();
  EXPECT_EQ(Weapons().CurData(), nullptr);
  EXPECT_EQ(Pick(rifle).ID, rifle);
  EXPECT_EQ(Weapons().CurIndex(), 0);
}

TEST_F(WeaponsTest, APartsBuffLastsWhileItsWeaponIsTheMainOne) {
  const int64_t bare = AttackValue();
  Pick(rifle);
  EXPECT_EQ(Weapons().OnPickWeaponPart(70999), WeaponPartErr::PartNoMatching);  // an unknown part
  EXPECT_EQ(Weapons().InstallWeaponPart(Weapons().CurData().Get(), 0), WeaponPartErr::PartNoExist);
  EXPECT_EQ(Weapons().OnPickWeaponPart(barrel), WeaponPartErr::Succ);
  EXPECT_EQ(Weapons().OnPickWeaponPart(barrel), WeaponPartErr::PartIsExist);
  EXPECT_EQ(AttackValue(), bare + 10);
  Weapons().ChangeWeapon();  // there is no other
  EXPECT_EQ(AttackValue(), bare + 10);
  Pick(formA);
  EXPECT_EQ(AttackValue(), bare);
  EXPECT_EQ(Weapons().OnPickWeaponPart(barrel), WeaponPartErr::Succ);
  Weapons().ChangeWeapon();  // both have the same part
  EXPECT_EQ(AttackValue(), bare + 10);
  Weapons().ChangeWeapon();

  Weapons().ChangeTransforWeaponNext();  // takes its part along
  EXPECT_EQ(Weapons().GetMainWeaponID(), formB);
  EXPECT_EQ(Weapons().CurData()->Part->PartId, barrel);
  EXPECT_EQ(AttackValue(), bare + 10);
  ErrorLog log;
  Weapons().ChangeTransforWeaponNext();
  EXPECT_THAT(log.Take(), ElementsAre("[CWeaponComp]切换变换武器失败 nextWeaponId <= 0"));
  EXPECT_EQ(Weapons().GetMainWeaponID(), formB);
}

TEST_F(WeaponsTest, KeepsTheBuffOfTheMainWeaponWhenAnotherOneIsReplaced) {
  const int64_t bare = AttackValue();
  const int other = Pick(formA).UID;
  Weapons().OnPickWeaponPart(barrel);
  Pick(rifle);
  Weapons().OnPickWeaponPart(barrel);
  EXPECT_TRUE(Weapons().Replace2NewWeapon(other, formB));
  EXPECT_THAT(CarriedIDs(), ElementsAre(rifle, formB));
  EXPECT_EQ(AttackValue(), bare + 10);
  Weapons().ChangeWeapon();
  EXPECT_EQ(AttackValue(), bare + 10);
  Weapons().DestroyAllWeapon();
  EXPECT_EQ(AttackValue(), bare);
}

TEST_F(WeaponsTest, TheWeaponThatIsPickedUpBecomesTheMainOne) {
  ChangeAttribute(Hero(), "WeaponSlotNum", 1);
  Pick(rifle);
  Pick(fan);
  Weapons().ChangeWeapon();
  Pick(volley);
  EXPECT_EQ(Weapons().GetMainWeaponID(), volley);

  Weapons().DestroyMainWeapon(middle);
  EXPECT_EQ(Weapons().CurData(), nullptr);
  for (const auto& left : Weapons().WeaponList()) EXPECT_NE(Weapons().GetCurWeaponData(), left);
  Pick(formA);
  EXPECT_EQ(Weapons().GetMainWeaponID(), formA);
  EXPECT_EQ(Weapons().GetCurWeaponData()->ID, formA);
}

TEST_F(WeaponsTest, TheFirstGunsHitAlongAWall) {
  Hero().SetPosition(middle + TSVector{1.1_fp, 0, 0});  // from here his steps bring him close to it
  run.stick = {1, 0};
  run.Step(30);
  run.stick = {};
  const auto ahead = AddTarget(Hero().Position() - middle + TSVector{0, 0, 3});
  for (const int gun : {80001, 80002, 80003}) {
    Pick(gun);
    Heal(*ahead);
    HoldTrigger(40);
    EXPECT_GT(LostHP(*ahead), 0) << gun;
  }
}

TEST_F(WeaponsTest, ABladeHitsAnEnemyRightInFrontOfTheHero) {
  for (const TSVector way : {TSVector{0, 0, 1.7_fp}, TSVector{-1.7_fp, 0, 0}}) {
    const auto ahead = AddTarget(way);
    Pick(90001);
    HoldTrigger(4);
    EXPECT_GT(LostHP(*ahead), 0);
    ahead->DisposeAll();
    run.Step(20);
  }
}

// The main core may read an event much later.
TEST_F(WeaponsTest, EventsKeepTheWeaponAsItWasWhenTheyWereSent) {
  Pick(rifle);
  Weapons().OnPickWeaponPart(barrel);
  const LMEvent_OnGameOver over = Hero().BuildGameOverEvent(true);
  run.Step();
  const auto parts = run.Take<LMEvent_ChangeWeaponPart>();
  Weapons().InstallWeaponPart(Weapons().CurData().Get(), 0);
  Pick(formA);
  ASSERT_THAT(parts, SizeIs(1));
  EXPECT_EQ(parts[0].weaponPrat, barrel);
  EXPECT_EQ(over.curWeapon, (WeaponViewData{.ID = rifle, .PartId = barrel, .IsMainWeapon = true}));
  EXPECT_THAT(over.weapons, ElementsAre(over.curWeapon));
}

TEST_F(WeaponsTest, SkillsAndLentWeaponsGoWithoutTakingTheHerosOwn) {
  CSkillAgent& skills = *Hero().SkillAgent;
  constexpr int skill = 10011;
  Hero().RemovePassiveSkill(skill);
  Pick(formA);
  EXPECT_NE(skills.GetSkillByID(skill), nullptr);
  Weapons().ChangeTransforWeaponNext();
  EXPECT_EQ(skills.GetSkillByID(skill), nullptr);
  Hero().AddPassiveSkill(skill);  // which he has chosen himself
  Weapons().ChangeTransforWeaponNext();
  Weapons().ChangeTransforWeaponNext();
  EXPECT_NE(skills.GetSkillByID(skill), nullptr);
  Hero().RemovePassiveSkill(skill);
  Weapons().ChangeTransforWeaponNext();
  Hero().AddPassiveSkill(skill);  // what the weapon has brought already
  Weapons().ChangeTransforWeaponNext();
  EXPECT_NE(skills.GetSkillByID(skill), nullptr);

  Pick(rifle);
  Weapons().TmpReplaceWeapon(volley);
  EXPECT_THAT(CarriedIDs(), ElementsAre(volley, formB));
  EXPECT_EQ(Weapons().GetWeapons().back()->iWeaponID, rifle);  // his own, which he takes along
  EXPECT_EQ(Weapons().OnPickWeapon(fan, {.createPos = middle, .pickOnMap = true}), nullptr);
  Weapons().TmpResumeWeapon();
  Weapons().TmpResumeWeapon();
  EXPECT_THAT(CarriedIDs(), ElementsAre(rifle, formB));
  EXPECT_EQ(Weapons().GetMainWeaponID(), rifle);
  Weapons().TmpReplaceWeapon(formA);
  Weapons().ChangeTransforWeaponNext();
  Weapons().TmpResumeWeapon();
  EXPECT_THAT(CarriedIDs(), ElementsAre(rifle, formB));
}

// The helper's secondary gun shoots, and the lantern's doesn't: it has a damaging area instead.
TEST_F(WeaponsTest, ASecondaryWeaponFiresAlongWithTheMainOne) {
  for (const auto& [brings, fires] : {std::pair(helper, true), {lantern, false}}) {
    Pick(rifle);
    Pick(brings);
    EXPECT_THAT(Weapons().SecondWeaponDatas, IsEmpty());
    Weapons().ChangeWeapon();  // the secondary weapon comes while another one is the main one
    ASSERT_THAT(Weapons().SecondWeaponDatas, SizeIs(1));
    HoldTrigger(20);
    std::set<int> shots;
    for (const auto& bullet : Bullets()) shots.insert(bullet->IDType);
    EXPECT_EQ(shots, fires ? std::set({shot, other}) : std::set({shot}));
    Weapons().DestroyAllWeapon();
    EXPECT_THAT(Weapons().SecondWeaponDatas, IsEmpty());
    for (const auto& bullet : Bullets()) bullet->DisposeAll();
  }
}

TEST_F(WeaponsTest, ChangingWeaponsGivesNeitherHpNorEnergy) {
  Pick(rifle);
  const int64_t max = Hero().HPMaxValue();
  Pick(amulet);  // "HPMax + 20" and "MPValueMax + 30"
  CEntityData& data = *Hero().DataEntity;
  Hero().SetHPValue(40), data.CurrentMP = 50;
  Weapons().ChangeWeapon();
  EXPECT_EQ(std::pair(Hero().HPValue(), Hero().HPMaxValue()), std::pair(int64_t(20), max));
  EXPECT_EQ(data.CurrentMP, 20);
  Weapons().ChangeWeapon();
  EXPECT_EQ(std::pair(Hero().HPValue(), data.CurrentMP), std::pair(int64_t(40), int64_t(50)));
  Hero().SetHPValue(5), data.CurrentMP = 5;  // less than the amulet gave: 1 HP and no energy stay
  Weapons().ChangeWeapon();
  EXPECT_EQ(std::pair(Hero().HPValue(), data.CurrentMP), std::pair(int64_t(1), int64_t(0)));

  Pick(helper);
  ASSERT_EQ(Weapons().OnPickWeaponPart(charm), WeaponPartErr::Succ);  // "HPMax + 20"
  Hero().SetHPValue(40);
  for (int i = 0; i < 4; ++i) Weapons().ChangeWeapon();
  EXPECT_EQ(std::pair(Hero().HPValue(), Hero().HPMaxValue()), std::pair(int64_t(40), max + 20));
}

TEST_F(WeaponsTest, ABoomerangGunWithOrdinaryBulletsGoesOnShooting) {
  Pick(oddity);
  HoldTrigger(20);
  EXPECT_THAT(Bullets(), testing::Not(IsEmpty()));
  EXPECT_TRUE(Hero().WeaponHolded);
}

TEST_F(WeaponsTest, AChargeAndADamagingAreaEndWithTheirWeapon) {
  const int64_t bare = AttackValue();
  Pick(torch);
  ASSERT_THAT(Weapons().CurData()->ColliderEffect, SizeIs(1));
  const auto field = Weapons().CurData()->ColliderEffect[0];
  HoldTrigger(10, 100);
  const AniFSMMachine_entity& machine = *Hero().AnimComp->AniFSMMachine;
  ASSERT_TRUE(machine.IsCumulating());
  EXPECT_EQ(AttackValue(), bare + 7);
  Weapons().DestroyMainWeapon(middle);
  EXPECT_EQ(machine.CurStateName(), "Idle");
  EXPECT_EQ(AttackValue(), bare);
  run.Step(2);
  EXPECT_TRUE(field->IsDisposed());
}

TEST_F(WeaponsTest, ADamagingAreaComesBackWhenTheHeroIsRevived) {
  Pick(torch);
  run.Kill(Hero());
  EXPECT_THAT(Weapons().CurData()->ColliderEffect, IsEmpty());
  Hero().ReviveInAlone();
  EXPECT_THAT(Weapons().CurData()->ColliderEffect, SizeIs(1));
}

TEST_F(WeaponsTest, ALongPressLightsNoBeamOfTheWeaponBefore) {
  Pick(rifle);
  const Ref before(&Pick(ray));
  GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
      {.isLongPress = true, .touchState = int(InputUIEventType::PressDown)});
  run.Step(1, SkillBtns::Weapon);  // changes weapons
  run.Step();
  EXPECT_EQ(Weapons().GetMainWeaponID(), rifle);
  EXPECT_FALSE(before->CurBullet);
}

TEST_F(WeaponsTest, AStunEndsABeamThoughTheTriggerIsHeld) {
  const Ref beam(&Pick(laser));
  AddTarget({0, 0, 5});
  HoldTrigger(10);
  ASSERT_TRUE(beam->CurBullet);
  Hero().DataEntity->UpdateDizzy(1);
  EXPECT_FALSE(beam->CurBullet);
  HoldTrigger(5);
  EXPECT_FALSE(beam->CurBullet);
}

TEST_F(WeaponsTest, AWeaponHasItsSpeedEvenIfTheHeroUsesHisBareHands) {
  Pick(laser);
  Pick(rifle);
  Weapons().SetHandMode(true);
  Weapons().ChangeWeapon();
  EXPECT_EQ(Weapons().CurData()->FinalSpeed, Attributes(Hero()).AttackSpeedPercent.Value() + 2);
}

TEST_F(WeaponsTest, BareHandsReachAsFarAsTheirRowSays) {
  const auto enemy = AddTarget({0, 0, Weapons().HandWeaponData()->GetAttackRange()});
  HoldTrigger(20);
  EXPECT_GT(LostHP(*enemy), 0);
}

TEST_F(WeaponsTest, ANewHeroTakesOverTheWeaponsWithTheirParts) {
  Pick(rifle);
  Weapons().OnPickWeaponPart(barrel);
  Pick(80001);  // the old hero's own
  const auto others = Weapons().WeaponList();
  Weapons().DestroyAllWeapon();
  Pick(80002);  // the new one's
  Weapons().OnChangeHero(1, 1001, others);
  EXPECT_THAT(CarriedIDs(), ElementsAre(80002, rifle));
  const std::tuple<int, int, int> own[] = {{1001, 4, 80001}, {1001, 5, 80002}, {1101, 5, 90001}, {7, 5, -1}};
  for (const auto& [hero, level, weapon] : own) EXPECT_EQ(CWeaponComp::GetRoleInitWeaponId(hero, level), weapon);
  EXPECT_EQ(Weapons().WeaponList()[1]->Part->PartId, barrel);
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
  for (const auto& bullet : Bullets()) bullet->DisposeAll();
  run.Step();
  Weapons().CurData()->HeroWeapon->Attack();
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
  ++run.Map().CurMapIndex;
  run.Step(3);
  EXPECT_THAT(Bullets(), IsEmpty());
}

TEST_F(WeaponsTest, EachAttackTypeFiresItsOwnPattern) {
  ChangeAttribute(Hero(), "CritRate%", -20000);  // no critical hits
  const auto near = AddTarget({0, 0, 3}), far = AddTarget({0, 0, 3.5_fp}), farthest = AddTarget({0, 0, -4});
  const auto attack = [&](int gun) {
    for (const auto& bullet : Bullets()) bullet->DisposeAll();
    Weapons().DestroyAllWeapon();
    Pick(gun).HeroWeapon->Attack();
    return Headings();
  };
  EXPECT_THAT(attack(staff), IsEmpty());  // no bullets: two targets are hurt at once
  EXPECT_EQ(std::tuple(LostHP(*near), LostHP(*far), LostHP(*farthest)), std::tuple(100, 100, 0));
  EXPECT_THAT(attack(quiver), ElementsAre(-225, -75));  // as far as its list goes
  EXPECT_THAT(attack(star), ElementsAre(0, 900, 1800, -900));
  EXPECT_THAT(attack(gauge), ElementsAre(0));
  EXPECT_EQ(Weapons().CurData()->CumulateVal, 0);
  Weapons().CurData()->HeroWeapon->Attack();  // nothing is stored
  EXPECT_THAT(Bullets(), SizeIs(1));

  attack(storm);
  run.Step(5);
  ASSERT_THAT(Bullets(), SizeIs(3));
  for (const auto& bullet : Bullets()) {
    EXPECT_NEAR(bullet->EndPos.DistanceTo(near->Position()).ToFloat(), 3, 0.001);
    EXPECT_GT(bullet->Position().y, 4);
  }
}

TEST_F(WeaponsTest, ABulletHasTheHerosBonusForItsElement) {
  ChangeAttribute(Hero(), "CritRate%", -20000);
  ChangeAttribute(Hero(), "Att_Fire_Add", 20);
  ChangeAttribute(Hero(), "Att_Ice_Add", 50);
  const auto enemy = AddTarget({0, 0, 3});
  const auto hurt = [&](int id) {
    Heal(*enemy);
    const auto bullet = Fire(id);
    bullet->DataMgr().RunningAtkData->SetAttack(100);
    bullet->TrigHurt(*enemy);
    return LostHP(*enemy);
  };
  EXPECT_EQ(hurt(shot), 100);
  EXPECT_EQ(hurt(fiery), 120);
}

TEST_F(WeaponsTest, ALongerChargeMakesTheShotStronger) {
  Pick(bow);
  const auto shoot = [&](int frames) {
    for (const auto& bullet : Bullets()) bullet->DisposeAll();
    HoldTrigger(frames, 99);
    EXPECT_THAT(Bullets(), IsEmpty());
    run.Step(10);
    return Bullets().at(0)->DataMgr().RunningAtkData->GetAttack();
  };
  const int64_t quick = shoot(2);
  EXPECT_NEAR(double(shoot(40) - quick), 30, 3);  // three steps of ten
}

TEST_F(WeaponsTest, AFullChargeFiresASpecialBullet) {
  WeaponNormal& weapon = Pick(charger);
  EXPECT_EQ(weapon.CumulateVal, 1);
  std::vector<int> charges;
  for (int i = 0; i < 3; ++i) {
    weapon.HeroWeapon->Attack();
    charges.push_back(weapon.CumulateVal);
  }
  EXPECT_THAT(charges, ElementsAre(2, 3, 1));
  ASSERT_THAT(Bullets(), SizeIs(1));
  EXPECT_EQ(Bullets()[0]->IDType, other);
  const auto full = Make<EventCount>(Hero(), EntityEvent::CumulateFull);
  Weapons().SetSpellCharge(weapon, true);  // three grids of half a second
  run.Step(22);
  EXPECT_EQ(full->count, 0);
  run.Step(3);
  EXPECT_EQ(full->count, 1);

  run.Take<LMEvent_CumulateStateChange>();
  Hero().RemovePassiveSkill(10011);
  Pick(gauge, true);  // found, its grids are full
  EXPECT_NE(Hero().SkillAgent->GetSkillByID(10011), nullptr);
  run.Step();
  const auto shown = run.Take<LMEvent_CumulateStateChange>();
  ASSERT_THAT(shown, testing::Not(IsEmpty()));
  EXPECT_EQ(shown[0].CurGridNum, 4);
}

TEST_F(WeaponsTest, ReadsChargesBulletsAndVectorsFromTheRows) {
  const WeaponNormal& weapon = Pick(axe);
  EXPECT_EQ(weapon.GetAttackAddByTime(1.2_fpf), 24);
  EXPECT_EQ(weapon.GetAttackAddByTime(3), 30);
  EXPECT_EQ(weapon.GetAttackAddByTime(-1), 0);
  ChangeAttribute(Hero(), "CumulateDur_Minus%", 8000);  // half of the time stays
  EXPECT_EQ(weapon.GetCumulateEachTime(), FP(1) / 4);
  EXPECT_EQ(weapon.GetBulletID(5), 0);
  EXPECT_EQ(weapon.GetCumulateClipLen("AttackEnd"), 0);
  EXPECT_THAT(Make<WeaponNormal>(composed, Hero())->GetBulletIDs(),
              UnorderedElementsAre(9900001, 9900002));  // not five
  const std::pair<int, WeaponType> kinds[] = {{80000, WeaponType::None},  {80001, WeaponType::Gun},
                                              {89999, WeaponType::Gun},   {90000, WeaponType::None},
                                              {90001, WeaponType::Sword}, {100000, WeaponType::None}};
  for (const auto& [id, kind] : kinds) EXPECT_EQ(WeaponData::GetTypeByID(id), kind) << id;
  EXPECT_EQ(PhaseData::ParseVector("100|0|-250"), (TSVector{FP(1) / 10, 0, -FP(1) / 4}));
  EXPECT_EQ(PhaseData::ParseVector("100|0"), TSVector());
  EXPECT_EQ(GetMulTargetHurt("3;50|1;100", 2), 100);
  EXPECT_EQ(GetMulTargetHurt("3;50|1;100", 4), 50);
  EXPECT_EQ(GetMulTargetHurt("3;50|1;100", 0), 0);
}

TEST_F(WeaponsTest, EachThirdSwingThrowsBullets) {
  WeaponNormal& weapon = Pick(axe);
  std::vector<std::size_t> flying;
  for (int i = 0; i < 3; ++i) {
    EXPECT_TRUE(Weapons().AttackSword(&weapon, true));
    flying.push_back(Bullets().size());
  }
  EXPECT_THAT(flying, ElementsAre(0, 0, 3));
  EXPECT_THAT(Headings(), UnorderedElementsAre(-100, 0, 100));
}

TEST_F(WeaponsTest, ShotsCoolDownAndCostEnergy) {
  WeaponNormal& weapon = Pick(rifle);
  const FP bonus = Attributes(Hero()).AttackSpeedPercent.Value();
  EXPECT_EQ(Weapons().GetCD(&weapon), 1 / (2 + bonus));
  Hero().DispatchEvent(EntityEvent::AttackPrevEnd, 0, {Ref<WeaponData>(&weapon)});
  Hero().DispatchEvent(EntityEvent::AttackPrevEnd, 0, {Ref<WeaponData>(&weapon)});
  const int64_t energy = Hero().DataEntity->CurrentMP;
  run.Step();
  EXPECT_THAT(Bullets(), SizeIs(1));
  run.Step((Weapons().GetCD(&weapon) / LogicFrameDeltaFP).Floor());
  EXPECT_THAT(Bullets(), SizeIs(1));
  run.Step();
  EXPECT_THAT(Bullets(), SizeIs(2));
  EXPECT_EQ(Hero().DataEntity->CurrentMP, energy - 2);

  Hero().DispatchEvent(EntityEvent::AttackPrevEnd, 0, {Ref<WeaponData>(&weapon)});
  Hero().DataEntity->CurrentMP = 0;
  run.Step(10);
  EXPECT_THAT(Bullets(), SizeIs(2));
  EXPECT_THAT(Weapons().ShootFuncList, IsEmpty());
}

TEST_F(WeaponsTest, ASynthesisUsesUpTheWeaponOnTheGround) {
  Pick(rifle);
  Pick(fan);
  const auto drop = BattleDropObject::CreateDropObj(PropType::eWeapon, rifle);
  const auto dropped = run.World().PlaceGoods(middle + TSVector{0, 0, 1}, {drop});
  ASSERT_THAT(dropped, SizeIs(1));
  run.Step(20);
  run.stick = {0, 1};
  run.StepUntil([&] { return Weapons().OfferedFormula != nullptr; }, 30);
  run.stick = {};
  ASSERT_NE(Weapons().OfferedFormula, nullptr);
  const auto formula = Weapons().OfferedFormula;

  Weapons().ChangeWeapon();
  Pick(volley);  // in place of the rifle: no longer enough
  Weapons().OfferedFormula = formula;
  Weapons().OnSythesisWeapon();
  EXPECT_THAT(CarriedIDs(), ElementsAre(fan, volley));
  Pick(rifle);
  Weapons().OfferedFormula = formula;
  Weapons().OnSythesisWeapon();
  EXPECT_THAT(CarriedIDs(), ElementsAre(composed));
  EXPECT_EQ(Weapons().GetMainWeaponID(), composed);
  EXPECT_TRUE(dropped[0]->IsDeleate());

  Pick(rifle);
  Weapons().ChangeWeapon();
  Pick(fan);
  Weapons().OfferedFormula = formula;
  Weapons().OnSythesisWeapon();  // what lay there is used up
  EXPECT_THAT(CarriedIDs(), UnorderedElementsAre(rifle, fan));
  run.Step(2);
  EXPECT_EQ(Weapons().OfferedFormula, nullptr);
}

TEST_F(WeaponsTest, EachWeaponOfTheSampleGameKills) {
  for (const int id : {80001, 80002, 80003, 80004, 80005, 90001}) {
    SCOPED_TRACE(id);
    run.Map().GetCurRoomInstance()->SetRoomState(ERoomState::eFight);  // the last death ended it
    Hero().DataEntity->CurrentMP = Hero().DataEntity->MpMax;
    Weapons().DestroyAllWeapon();
    WeaponNormal& weapon = Pick(id);
    const auto enemy = AddTarget({0, 0, weapon.WpType == WeaponType::Gun ? 3 : 1});
    enemy->DataEntity->CurrentHP = 50;
    for (int i = 0; i < 20 && !enemy->IsDead(); ++i) {
      HoldTrigger(20, 20);
      run.Step(5);
    }
    EXPECT_TRUE(enemy->IsDead());
  }
}

TEST_F(WeaponsTest, AnUnknownWeaponIsLoggedAndFiresNothing) {
  ErrorLog log;
  Pick(88999);
  HoldTrigger(30);
  EXPECT_THAT(log.Take(), ElementsAre("CDT_Weapon_Remote GetItemByID Error 88999"));
  EXPECT_THAT(Bullets(), IsEmpty());
}

TEST_F(WeaponsTest, AHeroShootsFromAfarAndStrikesNearbyEnemies) {
  const auto enemy = AddTarget({0, 0, 3});
  WeaponNormal& gun = Pick(80001);
  const int64_t energy = Hero().DataEntity->CurrentMP;
  HoldTrigger(60);
  run.Step(20);
  const int64_t shots = energy - Hero().DataEntity->CurrentMP;
  const FP most = 60 * LogicFrameDeltaFP / Weapons().GetCD(&gun);
  EXPECT_GE(shots, (most / 2).Floor());
  EXPECT_LE(shots, most.Ceil());
  EXPECT_GE(LostHP(*enemy), shots);

  Hero().SetPosition(middle + TSVector{0, 0, 2});
  const int64_t before = LostHP(*enemy);
  HoldTrigger(30);
  EXPECT_EQ(energy - Hero().DataEntity->CurrentMP, shots);
  EXPECT_GT(LostHP(*enemy), before);
}

// The finger may lie on the screen's button for long before the first frame of the battle.
TEST_F(WeaponsTest, ALaserLightsItsBeamWhenThePressIsLongFromTheStart) {
  const Ref beam(&Pick(laser));
  for (const bool begins : {true, false, false}) {
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.isInputFire = begins, .isLongPress = true});
    run.Step();
  }
  EXPECT_TRUE(beam->CurBullet);
  run.Step(2);
  EXPECT_FALSE(beam->CurBullet);
}

// The heroes stand still while their boss enters, and the finger may stay where it is.
TEST_F(WeaponsTest, ABeamGoesOnAfterAPause) {
  for (const int weapon : {laser, ray}) {
    const Ref beam(&Pick(weapon));
    HoldTrigger(5);
    EXPECT_TRUE(beam->CurBullet);
    run.World().Pause(PauseReason::BossEntrance);
    Hero().AnimComp->ForceState("Idle");
    const auto hold = [this] {
      for (int frame = 0; frame < 10; ++frame) {
        GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.isLongPress = true});
        run.Step();
      }
    };
    hold();
    EXPECT_FALSE(beam->CurBullet);
    run.World().Resume(PauseReason::BossEntrance);
    hold();
    EXPECT_TRUE(beam->CurBullet) << weapon;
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
      run.stick = {frame / 4 % 2 ? -1 : 1, 0};
      GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.isInputFire = frame == 0, .isLongPress = true});
      run.Step(1, frame == 10 ? int(SkillBtns::Weapon) : 0);
      if (frame == 40) Heal(*enemy);  // the rifle's last bullets have hit by now
    }
    EXPECT_EQ(Weapons().GetMainWeaponID(), next);
    // The bow only charges, until the trigger is released.
    EXPECT_EQ(Hero().AnimComp->AniFSMMachine->IsCumulating(), next == bow);
    EXPECT_EQ(LostHP(*enemy) > 0, next != bow) << next;
    enemy->SetIsDeleate(true);
  }
}

TEST_F(WeaponsTest, AHeroCanWalkAfterChangingFromAChargedWeapon) {
  Pick(rifle);
  Pick(ray);
  HoldTrigger(20);
  run.Step(5);
  Weapons().ChangeWeapon();
  HoldTrigger(5);
  run.stick = {1, 0};
  HoldTrigger(20);
  EXPECT_GT(Hero().Position().DistanceTo(middle), 2);
}

TEST_F(WeaponsTest, ALaserBurnsWhileTheTriggerIsHeldAndThereIsEnergy) {
  const auto enemy = AddTarget({0, 0, 3});
  Pick(laser);
  HoldTrigger(20);
  EXPECT_TRUE(Hero().IsContinusAttackState);
  const int64_t burnt = LostHP(*enemy);
  EXPECT_GT(burnt, 0);
  run.Step(2);
  EXPECT_FALSE(Hero().IsContinusAttackState);
  EXPECT_THAT(Bullets(), IsEmpty());
  HoldTrigger(10);
  Pick(rifle);  // the beam goes with its weapon
  run.Step(2);
  for (const auto& bullet : Bullets()) EXPECT_EQ(bullet->IDType, shot);
  Weapons().ChangeWeapon();
  Hero().DataEntity->CurrentMP = 6;
  HoldTrigger(30);
  EXPECT_FALSE(Hero().IsContinusAttackState);
}

// A teammate may use the portal while the hero fires.
TEST_F(WeaponsTest, WeaponsRestWhileTheHeroIsInThePortal) {
  const auto hold = [this](int frames, bool begins) {
    for (; frames > 0; --frames) {
      GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
          {.isInputFire = std::exchange(begins, false), .isLongPress = true});
      run.Step();
    }
  };
  for (const int weapon : {laser, rifle}) {
    Pick(weapon);
    hold(20, true);
    const FP energy = Hero().DataEntity->CurrentMP;
    run.Map().GotoNextMap(false);
    hold(8, false);
    EXPECT_FALSE(Hero().IsContinusAttackState);
    EXPECT_EQ(Hero().DataEntity->CurrentMP, energy);
    hold(80, false);  // the hero has arrived
    EXPECT_LT(Hero().DataEntity->CurrentMP, energy);
  }
}

TEST_F(WeaponsTest, MonstersDashDuringTheWindUpUnlessTheyWereStunned) {
  const auto enemy = AddTarget({0, 0, -2});
  const auto weapon = Make<WpObj_SprintBase>();
  weapon->Initialize(*enemy, shot);
  const auto dash = [&](int frames) {
    enemy->SetPosition(middle);
    enemy->transform->SetRotation(Rotation::identity);
    weapon->DataMgr().ActionData.Act_FightStart();
    run.Step(frames);
    return (enemy->Position().z - middle.z).ToFloat();
  };
  EXPECT_EQ(dash(6), 0);  // 0.4 s
  EXPECT_NEAR(dash(10), 2, 0.001);
  enemy->DataEntity->UpdateDizzy(1);
  enemy->DataEntity->UpdateDizzy(-1);
  EXPECT_FALSE(weapon->DataMgr().IsInit);
  EXPECT_EQ(dash(10), 0);
}

TEST_F(WeaponsTest, MonstersFireRowsAndFansByTheirAttributes) {
  const auto enemy = AddTarget({});
  for (const auto& bullet : Bullets()) bullet->DisposeAll();
  enemy->transform->SetRotation(Rotation::identity);
  const std::pair<const char*, int> more[] = {
      {"BulletForward", 1}, {"BulletBackward", 1}, {"BulletForSide", 1}, {"BulletSide", 1}};
  for (const auto& [key, count] : more) ChangeAttribute(*enemy, key, count);
  enemy->ChangeWeapon(shot);
  enemy->Weapon->Attack();
  EXPECT_THAT(Headings(), UnorderedElementsAre(0, 0, 1800, -450, 450, 900, -900));
  std::vector<FP> across;
  for (const auto& bullet : Bullets()) {
    if (bullet->transform->GetAngle() == 0) across.push_back(bullet->Position().x - enemy->Position().x);
  }
  EXPECT_THAT(across, UnorderedElementsAre(-FP(1) / 4, FP(1) / 4));

  // Monsters change weapons before each skill. Neither that nor stuns change the speed of their attacks in the end.
  const auto speed = [&] { return enemy->AnimComp->AniFSMMachine->GetState("AttackPrev")->Speed(); };
  const FP before = speed();
  for (int i = 0; i < 3; ++i) enemy->ChangeWeapon(9900002);
  enemy->DataEntity->UpdateDizzy(1);
  enemy->DataEntity->UpdateDizzy(-1);
  EXPECT_EQ(speed(), before);
}

}  // namespace
