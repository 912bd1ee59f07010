// Which weapons a hero carries, which one is in his hand, and what he has from them.
#include "battle/skill/skill_agent.h"
#include "battle/weapon/armed_hero.h"
#include "proto/weapon.h"
#include "shell/events/views.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

struct WeaponSlotsTest : HeroWeaponsTest {};

TEST_F(WeaponSlotsTest, ANewWeaponReplacesTheMainOneWhenAllSlotsAreFull) {
  const int first = AddGun(), second = AddGun(), third = AddGun();
  Pick(first);
  Pick(second);
  EXPECT_THAT(CarriedIDs(), ElementsAre(second, first));
  EXPECT_EQ(Weapons().GetMainWeaponID(), second);
  Weapons().ChangeWeapon();
  EXPECT_EQ(Weapons().GetMainWeaponID(), first);
  Pick(third);  // a hero has two slots
  EXPECT_THAT(CarriedIDs(), ElementsAre(second, third));
  EXPECT_THAT(Weapons().GetWeapons(), SizeIs(2));
  EXPECT_EQ(Weapons().GetMainWeaponID(), third);
}

TEST_F(WeaponSlotsTest, ANewWeaponIsTheMainOneEvenIfASlotIsFree) {
  ChangeAttribute(Hero(), "WeaponSlotNum", 1);  // one more: three
  const int first = AddGun(), second = AddGun(), third = AddGun();
  Pick(first);
  Pick(second);
  Weapons().ChangeWeapon();
  Pick(third);
  EXPECT_THAT(CarriedIDs(), testing::UnorderedElementsAre(first, second, third));
  EXPECT_EQ(Weapons().GetMainWeaponID(), third);
}

// A person in a room may take the weapon out of his hand, in exchange for something else.
TEST_F(WeaponSlotsTest, AHeroWhoGivesHisMainWeaponAwayHasAnEmptyHand) {
  const int first = AddGun(), second = AddGun(), next = AddGun();
  Pick(first);
  Pick(second);
  Weapons().DestroyMainWeapon(middle);
  EXPECT_THAT(CarriedIDs(), ElementsAre(first));
  EXPECT_EQ(Weapons().MainWeapon(), nullptr);
  EXPECT_EQ(Weapons().GetCurWeaponData(), nullptr);
  Pick(next);
  EXPECT_EQ(Weapons().GetMainWeaponID(), next);
  EXPECT_EQ(Weapons().GetCurWeaponData()->ID, next);
}

// The town does this when the server sends the hero's weapons.
TEST_F(WeaponSlotsTest, AHeroWhoLosesAllWeaponsStartsWithTheFirstSlotAgain) {
  const int first = AddGun(), second = AddGun();
  Pick(first);
  Pick(second);
  Weapons().ChangeWeapon();
  ASSERT_EQ(Weapons().CurIndex(), 1);
  Weapons().DestroyAllWeapon();
  EXPECT_EQ(Weapons().MainWeapon(), nullptr);
  Pick(first);
  EXPECT_EQ(Weapons().CurIndex(), 0);
}

TEST_F(WeaponSlotsTest, SomeWeaponsAreUsedUpToSaveTheirHerosLife) {
  const int gun = AddGun(), lifeSaver = AddGun({{"iReviveHpVal", 50}});
  Pick(gun);
  Pick(lifeSaver);
  run.Kill(Hero());
  EXPECT_FALSE(Hero().IsDead());
  EXPECT_EQ(Hero().HPValue(), 50);
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun));
  EXPECT_EQ(Weapons().GetMainWeaponID(), gun);
}

// --- lent weapons

TEST_F(WeaponSlotsTest, TheHerosOwnWeaponComesBackAfterALentOne) {
  const int carried = AddGun(), own = AddGun(), lent = AddGun(), onGround = AddGun();
  Pick(carried);
  Pick(own);
  Weapons().TmpReplaceWeapon(lent);
  EXPECT_THAT(CarriedIDs(), ElementsAre(lent, carried));
  EXPECT_EQ(Weapons().GetWeapons().back()->iWeaponID, own);  // the server doesn't hear of the lent one
  EXPECT_EQ(Weapons().OnPickWeapon(onGround), nullptr);      // it would take the slot of his own weapon
  Weapons().TmpResumeWeapon();
  EXPECT_THAT(CarriedIDs(), ElementsAre(own, carried));
  EXPECT_EQ(Weapons().GetMainWeaponID(), own);
  Weapons().TmpResumeWeapon();  // nothing is lent any more
  EXPECT_THAT(CarriedIDs(), ElementsAre(own, carried));
}

// For sWeaponAttackAIExtraParam of weapons that hurt all enemies nearby. The third number is the effect that hurts.
constexpr const char* damagingArea = "0|0|4000001";

// --- secondary weapons: a weapon brings one while it is put away, so that the player still has something from it

TEST_F(WeaponSlotsTest, ASecondaryGunFiresAlongWithTheMainOne) {
  const int secondary =
      AddGun({{"sBulletID", otherShot}, {"iWeaponAttackAIType", WeaponAttackAIType::AttackAI_Trigger_FollowAttack}});
  const int bringer = AddGun({{"iSecondaryWeaponID", secondary}}), main = AddGun();
  const auto firedBullets = [&] {
    RemoveBullets();
    HoldTrigger(1s);
    std::set<int> ids;
    for (const auto& bullet : Bullets()) ids.insert(bullet->IDType);
    return ids;
  };
  Pick(main);
  Pick(bringer);
  EXPECT_THAT(firedBullets(), ElementsAre(shot));
  Weapons().ChangeWeapon();
  EXPECT_THAT(firedBullets(), ElementsAre(shot, otherShot));
  Weapons().DestroyAllWeapon();
  EXPECT_THAT(Weapons().SecondWeaponDatas, IsEmpty());
}

TEST_F(WeaponSlotsTest, ASecondaryWeaponCanHurtEnemiesNearbyInsteadOfShooting) {
  const int secondary = AddGun({{"sBulletID", otherShot},
                                {"iWeaponAttackAIType", WeaponAttackAIType::AttackAI_Auto_Collider},
                                {"sWeaponAttackAIExtraParam", damagingArea}});
  const int bringer = AddGun({{"iSecondaryWeaponID", secondary}}), main = AddGun();
  Pick(bringer);
  const auto enemy = AddTarget({0, 0, 1});
  run.Step(1s);
  EXPECT_EQ(LostHP(*enemy), 0);
  Pick(main);
  run.Step(1s);
  EXPECT_GT(LostHP(*enemy), 0);
  HoldTrigger(1s);
  for (const auto& bullet : Bullets()) EXPECT_EQ(bullet->IDType, shot);
}

TEST_F(WeaponSlotsTest, ADamagingAreaComesBackWhenTheHeroIsRevived) {
  const TableCells hasArea = {{"iWeaponAttackAIType", WeaponAttackAIType::AttackAI_Auto_Collider},
                              {"sWeaponAttackAIExtraParam", damagingArea}};
  Pick(AddGun({{"iSecondaryWeaponID", AddGun(hasArea)}}));
  Pick(AddGun(hasArea));
  const CarriedWeapon &main = MainWeapon(), &secondary = *Weapons().SecondWeaponDatas.at(0);
  const auto areaCounts = [&] { return std::array{main.hurtingAreas.size(), secondary.hurtingAreas.size()}; };
  EXPECT_THAT(areaCounts(), ElementsAre(1, 1));
  run.Kill(Hero());
  EXPECT_THAT(areaCounts(), ElementsAre(0, 0));
  Hero().ReviveInAlone();
  EXPECT_THAT(areaCounts(), ElementsAre(1, 1));
}

// --- what the hero has from a weapon

constexpr int passiveSkill = 2901;
std::string PassiveSkillRow(std::string_view attributes) {
  return TableRow("Skill_skill",
                  {{"iID", passiveSkill}, {"iSkillID", passiveSkill}, {"iSkillType", 1}, {"sAttributes", attributes}});
}

// A hero with a gun in his hand. His other weapon is a wand that brings a skill.
struct WandTest : HeroWeaponsTest {
  WandTest() {
    AddToSampleGame(PassiveSkillRow("MPValueMax + 30"));
    Pick(AddGun({{"sAddSkills", passiveSkill}}));
    Pick(AddGun());
  }
  bool HasSkill() { return Hero().SkillAgent->GetSkillByID(passiveSkill) != nullptr; }
};

TEST_F(WandTest, BringsItsSkillWhileItIsTheMainWeapon) {
  EXPECT_FALSE(HasSkill());
  Weapons().ChangeWeapon();
  EXPECT_TRUE(HasSkill());
  Weapons().ChangeWeapon();
  EXPECT_FALSE(HasSkill());
}

TEST_F(WandTest, LeavesTheSkillToAHeroWhoHasLearntIt) {
  for (const bool learnsBefore : {true, false}) {  // before he takes the wand, or while he has it
    if (learnsBefore) Hero().AddPassiveSkill(passiveSkill);
    Weapons().ChangeWeapon();
    if (!learnsBefore) Hero().AddPassiveSkill(passiveSkill);
    Weapons().ChangeWeapon();
    EXPECT_TRUE(HasSkill());
    Hero().RemovePassiveSkill(passiveSkill);
  }
}

// A hero who gets larger limits for HP and energy gets as much HP and energy. If he kept them, each change of weapons
// would heal him.
TEST_F(WeaponSlotsTest, ChangingWeaponsGivesNeitherHpNorEnergy) {
  AddToSampleGame(PassiveSkillRow("HPMax + 20|MPValueMax + 30"));
  const int gun = AddGun(), amulet = AddGun({{"sAddSkills", passiveSkill}});
  Pick(gun);
  const int64_t maxHP = Hero().HPMaxValue();
  Pick(amulet);
  Hero().SetHPValue(40);
  SetEnergy(50);
  Weapons().ChangeWeapon();
  EXPECT_EQ(Hero().HPMaxValue(), maxHP);
  EXPECT_EQ(Hero().HPValue(), 40 - 20);
  EXPECT_EQ(Energy(), 50 - 30);
  Weapons().ChangeWeapon();
  EXPECT_EQ(Hero().HPValue(), 40);
  EXPECT_EQ(Energy(), 50);
}

TEST_F(WeaponSlotsTest, AHeroSurvivesTheLossOfAWeaponThatGaveHimMoreHpThanHeHas) {
  AddToSampleGame(PassiveSkillRow("HPMax + 20|MPValueMax + 30"));
  const int gun = AddGun(), amulet = AddGun({{"sAddSkills", passiveSkill}});
  Pick(gun);
  Pick(amulet);
  Hero().SetHPValue(5);
  SetEnergy(5);
  Weapons().ChangeWeapon();
  EXPECT_EQ(Hero().HPValue(), 1);
  EXPECT_EQ(Energy(), 0);
}

// --- the weapons at the start

TEST(StartWeaponTest, IsAStrongerOneFromACertainLevelOn) {
  LoadSampleGame();
  constexpr int unknownHero = 7, noWeapon = -1;
  const struct {
    int hero, level, weapon;
  } cases[] = {{heroes::ranger, 4, weapons::pistol},
               {heroes::ranger, 5, weapons::rifle},
               {heroes::warden, 5, weapons::blade},  // there is no stronger blade
               {unknownHero, 5, noWeapon}};
  for (const auto& [hero, level, weapon] : cases) {
    EXPECT_EQ(CWeaponComp::GetRoleInitWeaponId(hero, level), weapon) << hero << ", level " << level;
  }
}

// --- ids

TEST(WeaponDataTest, TheIdTellsTheKindOfAWeapon) {
  const std::pair<int, WeaponType> kinds[] = {{80000, WeaponType::None},  {80001, WeaponType::Gun},
                                              {89999, WeaponType::Gun},   {90000, WeaponType::None},
                                              {90001, WeaponType::Sword}, {100000, WeaponType::None}};
  for (const auto& [id, kind] : kinds) EXPECT_EQ(WeaponData::GetTypeByID(id), kind) << id;
}

TEST_F(WeaponSlotsTest, AnUnknownWeaponIsLoggedAndFiresNothing) {
  constexpr int unknown = 88999;
  ErrorLog log;
  Pick(unknown);
  HoldTrigger(2s);
  EXPECT_THAT(log.Take(), ElementsAre("CDT_Weapon_Remote GetItemByID Error 88999"));
  EXPECT_THAT(Bullets(), IsEmpty());
}

}  // namespace
