// What can change a weapon: a part, such as a scope, its forms, and the synthesis of a new one from several.
#include "battle/level/drop_chances.h"
#include "battle/objects/pickups.h"
#include "battle/weapon/armed_hero.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "proto/weapon.h"
#include "shell/events/battle.h"
#include "shell/events/hud.h"
#include "shell/events/reports.h"
#include "shell/events/views.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace {

constexpr int barrel = 70901;  // gives 10 more attack
constexpr int charm = 70903;   // gives 20 more HP
constexpr int spring = 70904;  // gives 10 more attack, too

// A hero who gets the buff of the barrel or of the spring twice has 20 more attack: one rises by a level, and the other
// one is added once more.
constexpr const char* partRows = R"(
[Item]
iID    iItemType  sValues
70901  2          9001
70903  2          9003
70904  2          9004

[Buff_alone]
iID   iBuffID  iOverType  sOverTypeData  iBuffNewType  sAttributes              iTime
9001  9001     2          5|1|1|0|0      1             "(Attack + 10):*:BuffLv"  0
9003  9003     0          ""             1             "HPMax + 20"              0
9004  9004     1          ""             3             "Attack + 10"             0
)";

struct WeaponPartsTest : HeroWeaponsTest {
  WeaponPartsTest() { AddToSampleGame(partRows); }
  // A gun for which both parts fit.
  int AddGunWithPartSlot() {
    const int id = AddGun();
    AddToSampleGame(ItemRow(id));
    return id;
  }
  static std::string ItemRow(int gun, const TableCells& cells = {}) {
    constexpr int isWeapon = 3;
    const std::string parts =
        Format("{0};10000|{1};10000|{2};10000", barrel, charm, spring);  // part;chance that a new gun has it
    return TableRow("Item", {{"iID", gun}, {"iItemType", isWeapon}, {"sWeaponParts", parts}}, cells);
  }
  void InstallPart(int part) { ASSERT_EQ(Weapons().OnPickWeaponPart(part), WeaponPartErr::Succ); }
  std::vector<int> ItemsOnGround() {
    std::vector<int> ids;
    run.World().ForEachEntity([&](BaseEntity& entity) {
      const auto* const item = dynamic_cast<ItemPickup*>(&entity);
      if (item && !item->IsRemoved()) ids.push_back(item->dropData->ItemId);
    });
    return ids;
  }
};

TEST_F(WeaponPartsTest, AWeaponTakesOnePartThatFits) {
  constexpr int unknownPart = 70999;
  Pick(AddGunWithPartSlot());
  EXPECT_EQ(Weapons().OnPickWeaponPart(unknownPart), WeaponPartErr::PartNoMatching);
  EXPECT_EQ(Weapons().OnPickWeaponPart(noPart), WeaponPartErr::PartNoExist);  // there is none to remove
  EXPECT_EQ(Weapons().OnPickWeaponPart(barrel), WeaponPartErr::Succ);
  EXPECT_EQ(Weapons().OnPickWeaponPart(charm), WeaponPartErr::PartIsExist);
  EXPECT_EQ(Weapons().OnPickWeaponPart(noPart), WeaponPartErr::Succ);
  EXPECT_EQ(Weapons().OnPickWeaponPart(charm), WeaponPartErr::Succ);
}

TEST_F(WeaponPartsTest, APartWorksWhileItsWeaponIsTheMainOne) {
  const int64_t withoutPart = AttackValue();
  const int first = AddGunWithPartSlot(), second = AddGunWithPartSlot();
  for (const int part : {barrel, spring}) {
    SCOPED_TRACE(part);
    Pick(first);
    InstallPart(part);
    EXPECT_EQ(AttackValue(), withoutPart + 10);
    Weapons().ChangeWeapon();  // changes nothing: he has no other
    EXPECT_EQ(AttackValue(), withoutPart + 10);
    Pick(second);
    EXPECT_EQ(AttackValue(), withoutPart);
    InstallPart(part);
    Weapons().ChangeWeapon();  // both weapons have the same part
    EXPECT_EQ(AttackValue(), withoutPart + 10);
    Weapons().DestroyAllWeapon();
    EXPECT_EQ(AttackValue(), withoutPart);
  }
}

TEST_F(WeaponPartsTest, ChangingWeaponsDoesNotHealByAPart) {
  const int first = AddGunWithPartSlot(), second = AddGunWithPartSlot();
  const int64_t maxHP = Hero().HPMaxValue();
  Pick(first);
  Pick(second);
  InstallPart(charm);
  Hero().SetHPValue(40);
  for (int i = 0; i < 4; ++i) Weapons().ChangeWeapon();  // the last change is back to the second gun
  EXPECT_EQ(Hero().HPValue(), 40);
  EXPECT_EQ(Hero().HPMaxValue(), maxHP + 20);
}

// The hero puts a weapon down, and its part falls beside it. Then he takes both again.
TEST_F(WeaponPartsTest, TakingAWeaponAndItsPartAgainDoesNotHeal) {
  const int gun = AddGunWithPartSlot(), other = AddGun();
  Pick(AddGun());
  Pick(gun);
  InstallPart(charm);
  Hero().SetHPValue(40);
  for (int i = 0; i < 4; ++i) {
    Pick(other);
    Pick(gun);
    InstallPart(charm);
  }
  EXPECT_EQ(Hero().HPValue(), 40);
}

TEST_F(WeaponPartsTest, AWeaponThatIsReplacedDropsItsPart) {
  const int first = AddGunWithPartSlot(), second = AddGun(), third = AddGun();
  Pick(second);
  Pick(first);
  InstallPart(barrel);
  const Ref replaced(&MainWeapon());
  Pick(third);  // a hero has two slots
  EXPECT_TRUE(replaced->IsBeThrow);
  EXPECT_FALSE(replaced->Part->IsInstall);
  EXPECT_THAT(ItemsOnGround(), UnorderedElementsAre(first, barrel));
}

// The main core reads an event in its next frame, or much later.
TEST_F(WeaponPartsTest, EventsKeepTheWeaponAsItWasWhenTheyWereSent) {
  const int gun = AddGunWithPartSlot(), next = AddGun();
  Pick(gun);
  InstallPart(barrel);
  constexpr bool showOverPanel = true;
  const LMEvent_OnGameOver over = Hero().BuildGameOverEvent(showOverPanel);
  run.Step();
  const auto parts = run.Take<LMEvent_ChangeWeaponPart>();
  Weapons().OnPickWeaponPart(noPart);  // removes the part
  Pick(next);
  ASSERT_THAT(parts, SizeIs(1));
  EXPECT_EQ(parts[0].weaponPrat, barrel);
  EXPECT_EQ(over.curWeapon, (WeaponViewData{.ID = gun, .PartId = barrel, .IsMainWeapon = true}));
  EXPECT_THAT(over.weapons, ElementsAre(over.curWeapon));
}

// The player has chosen another hero in the town. A hero's first weapon stays with him: here the ranger's pistol, in
// place of which the new hero has a rifle.
TEST_F(WeaponPartsTest, ANewHeroTakesOverTheWeaponsWithTheirParts) {
  const int found = AddGunWithPartSlot();
  Pick(found);
  InstallPart(barrel);
  Pick(weapons::pistol);
  const auto weaponsOfRanger = Weapons().WeaponList();
  Weapons().DestroyAllWeapon();
  Pick(weapons::rifle);
  constexpr int rangersLevel = 1;
  Weapons().OnChangeHero(rangersLevel, heroes::ranger, weaponsOfRanger);
  EXPECT_THAT(CarriedIDs(), ElementsAre(weapons::rifle, found));
  EXPECT_EQ(Weapons().WeaponList()[1]->Part->PartId, barrel);
}

// The next run begins with the weapons that the town's hero has reported last.
TEST_F(WeaponPartsTest, ANewHeroTakesThePartIntoTheNextRun) {
  Pick(AddGunWithPartSlot());
  InstallPart(barrel);
  const auto weaponsOfRanger = Weapons().WeaponList();
  Weapons().DestroyAllWeapon();
  Pick(weapons::rifle);
  constexpr int rangersLevel = 1;
  Weapons().OnChangeHero(rangersLevel, heroes::ranger, weaponsOfRanger);
  run.Step();
  const auto reports = run.Take<LMEvent_WeaponsChanged>();
  ASSERT_THAT(reports, testing::Not(IsEmpty()));
  ASSERT_THAT(reports.back().weapons, SizeIs(1));
  EXPECT_EQ(reports.back().weapons[0]->iAccesoryID, barrel);
}

TEST_F(WeaponPartsTest, TheButtonShowsThePartThatAHeroTakesIntoARun) {
  const auto gun = Make<TWeapon>();
  gun->iWeaponID = AddGunWithPartSlot();
  gun->iAccesoryID = barrel;
  BattleContext::Publish([&](BattleContext& context) { context.weapons = {gun}; });
  BattleContext::Begin();  // a new run
  run.Step();
  run.Take<LMEvent_ChangeWeaponView>();  // forgets the events of the hero's first weapon
  const int64_t withoutPart = AttackValue();
  Hero().InitWeapon();  // as at the start of a run
  EXPECT_EQ(AttackValue(), withoutPart + 10);
  run.Step();
  const auto shown = run.Take<LMEvent_ChangeWeaponView>();
  ASSERT_THAT(shown, testing::Not(IsEmpty()));
  EXPECT_EQ(shown[0].weaponData.PartId, barrel);
}

// --- weapons with several forms. A form is a weapon of its own, and a button turns the main weapon into its next form

struct WeaponFormsTest : WeaponPartsTest {
  static constexpr int firstForm = 88101, secondForm = 88102;
  WeaponFormsTest() {
    AddToSampleGame(GunRow(firstForm, {{"iTransforSuperiorWeapon", firstForm}, {"iTransforNextWeapon", secondForm}}) +
                    GunRow(secondForm, {{"iTransforSuperiorWeapon", firstForm}}) + ItemRow(firstForm) +
                    ItemRow(secondForm));
  }
};

TEST_F(WeaponFormsTest, ANewFormKeepsThePart) {
  const int64_t withoutPart = AttackValue();
  Pick(firstForm);
  InstallPart(barrel);
  run.Step();
  run.Take<LMEvent_ChangeWeaponView>();  // forgets the events of the first form
  Weapons().ChangeTransforWeaponNext();
  EXPECT_EQ(Weapons().GetMainWeaponID(), secondForm);
  EXPECT_EQ(MainWeapon().Part->PartId, barrel);
  EXPECT_EQ(AttackValue(), withoutPart + 10);
  run.Step();
  const auto shown = run.Take<LMEvent_ChangeWeaponView>();  // on the weapon's button
  ASSERT_THAT(shown, testing::Not(IsEmpty()));
  EXPECT_EQ(shown[0].weaponData.PartId, barrel);
}

TEST_F(WeaponFormsTest, ANewFormDoesNotHealByItsPart) {
  Pick(firstForm);
  InstallPart(charm);
  Hero().SetHPValue(40);
  Weapons().ChangeTransforWeaponNext();
  EXPECT_EQ(Hero().HPValue(), 40);
}

TEST_F(WeaponFormsTest, AWeaponWithoutANextFormStaysAsItIs) {
  Pick(secondForm);
  ErrorLog log;
  Weapons().ChangeTransforWeaponNext();
  EXPECT_THAT(log.Take(), ElementsAre("[CWeaponComp]切换变换武器失败 nextWeaponId <= 0"));
  EXPECT_EQ(Weapons().GetMainWeaponID(), secondForm);
}

TEST_F(WeaponFormsTest, ALentWeaponIsGivenBackInAnyForm) {
  const int own = AddGun();
  Pick(own);
  Weapons().TmpReplaceWeapon(firstForm);
  Weapons().ChangeTransforWeaponNext();
  ASSERT_EQ(Weapons().GetMainWeaponID(), secondForm);
  Weapons().TmpResumeWeapon();
  EXPECT_THAT(CarriedIDs(), ElementsAre(own));
}

TEST_F(WeaponFormsTest, TheMainWeaponsPartGoesOnWorkingWhenAnotherWeaponIsReplaced) {
  const int64_t withoutPart = AttackValue();
  const int main = AddGunWithPartSlot();
  const int uid = Pick(firstForm).UID;
  InstallPart(barrel);
  Pick(main);
  InstallPart(barrel);
  EXPECT_TRUE(Weapons().Replace2NewWeapon(uid, secondForm));
  EXPECT_THAT(CarriedIDs(), ElementsAre(main, secondForm));
  EXPECT_EQ(AttackValue(), withoutPart + 10);
  Weapons().ChangeWeapon();  // the new form has taken over the part
  EXPECT_EQ(AttackValue(), withoutPart + 10);
}

// --- synthesis: a hero who stands before a weapon can make a new one of it and those that he carries

struct WeaponSynthesisTest : WeaponPartsTest {
  const int rifle = AddGunWithPartSlot(), bow = AddGunWithPartSlot(), other = AddGun(), made = AddGun();
  Ref<BaseEntity> onGround;  // a rifle

  WeaponSynthesisTest() {
    const std::string formula = Format("0;{0};2|0;{1};1", rifle, bow);  // two rifles and a bow
    AddToSampleGame(ItemRow(made, {{"sComPoseFormula", formula}}));
  }
  // Puts a rifle before the hero, and lets him walk to it.
  void WalkToRifle(int price = 0) {
    Hero().SetPosition(middle);
    const auto goods = BattleDropObject::CreateItem(rifle, {.price = price});
    onGround = run.World().PlaceGoods(middle + TSVector{0, 0, 1}, {goods}).at(0);
    run.stick = {0, 1};
    run.Step(500ms);
    run.stick = {};
  }
  bool IsOffered() { return Weapons().OfferedFormula != nullptr; }
};

TEST_F(WeaponSynthesisTest, UsesUpTheWeaponsOfItsFormula) {
  Pick(rifle);
  Pick(bow);
  WalkToRifle();
  ASSERT_TRUE(IsOffered());
  Weapons().OnSythesisWeapon();
  EXPECT_THAT(CarriedIDs(), ElementsAre(made));
  EXPECT_EQ(Weapons().GetMainWeaponID(), made);
  EXPECT_TRUE(onGround->IsRemoved());
  run.Step(2);
  EXPECT_FALSE(IsOffered());
}

TEST_F(WeaponSynthesisTest, IsNotOfferedIfAWeaponIsMissing) {
  Pick(other);
  for (const int carried : {bow, rifle}) {  // so a rifle is missing, and then the bow
    SCOPED_TRACE(carried);
    Pick(carried);
    WalkToRifle();
    EXPECT_FALSE(IsOffered());
  }
}

TEST_F(WeaponSynthesisTest, IsNotOfferedForAWeaponWithAPrice) {
  Pick(rifle);
  Pick(bow);
  constexpr int price = 30;
  WalkToRifle(price);
  ASSERT_EQ(Hero().OptTarget, onGround);
  EXPECT_FALSE(IsOffered());
}

// The offer may be older than the last change of weapons: it is only renewed when the hero walks.
TEST_F(WeaponSynthesisTest, DoesNothingIfAWeaponIsMissingByThen) {
  Pick(rifle);
  Pick(bow);
  WalkToRifle();
  Weapons().ChangeWeapon();
  Pick(other);  // in place of his rifle
  ASSERT_TRUE(IsOffered());
  Weapons().OnSythesisWeapon();
  EXPECT_THAT(CarriedIDs(), UnorderedElementsAre(bow, other));
  EXPECT_FALSE(onGround->IsRemoved());
}

TEST_F(WeaponSynthesisTest, DoesNothingIfATeammateHasTakenTheWeaponOnTheGround) {
  Pick(rifle);
  Pick(bow);
  WalkToRifle();
  onGround->RemoveFromWorld();
  ASSERT_TRUE(IsOffered());
  Weapons().OnSythesisWeapon();
  EXPECT_THAT(CarriedIDs(), UnorderedElementsAre(rifle, bow));
}

TEST_F(WeaponSynthesisTest, DropsThePartsOfTheUsedWeapons) {
  Pick(rifle);
  InstallPart(barrel);
  Pick(bow);
  InstallPart(charm);
  WalkToRifle();
  Weapons().OnSythesisWeapon();
  EXPECT_THAT(CarriedIDs(), ElementsAre(made));
  run.Step(5);  // the parts fly out
  EXPECT_THAT(ItemsOnGround(), UnorderedElementsAre(barrel, charm));
}

}  // namespace
