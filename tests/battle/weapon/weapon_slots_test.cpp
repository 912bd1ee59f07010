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
  ChangeAttribute(Hero(), "HPAdd", 10);  // more HP from heals doesn't count here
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

TEST_F(WeaponSlotsTest, ASecondaryGunDoesNotChangeWhenTheMainOneShoots) {
  const int secondary = AddGun({{"sBulletID", otherShot},
                                {"iAttackSpeed", 5000},
                                {"iWeaponAttackAIType", WeaponAttackAIType::AttackAI_Trigger_FollowAttack}});
  const int bringer = AddGun({{"iSecondaryWeaponID", secondary}}), plain = AddGun();
  const int slow = AddGun({{"iAttackSpeed", 500}, {"iAllowLongPress", 0}});  // each press is a shot
  const int charging = AddGun({{"iAttackSpeed", 500}, {"iCumulate", 1}, {"iCumulateEachTime", 300}});
  for (const int main : {slow, charging}) {
    const auto shotFrames = [&](int carried) {
      Weapons().DestroyAllWeapon();
      Pick(carried);
      Pick(main);
      std::vector<int> frames;
      for (int frame = 0; frame < 200; ++frame) {
        if (frame % 4 == 0) SetTrigger(Trigger::Pressed);  // a tap, which lasts for a frame
        run.Step();
        FillEnergy();
        for (const auto& bullet : Bullets()) {
          if (bullet->IDType == shot) frames.push_back(frame);
        }
        RemoveBullets();
      }
      return frames;
    };
    const auto alone = shotFrames(plain);
    EXPECT_GE(alone.size(), 9u);  // about one shot a second, in 13 s
    EXPECT_EQ(shotFrames(bringer), alone);
  }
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
std::string PassiveSkillRow(std::string_view attributes, int id = passiveSkill) {
  return TableRow("Skill_skill", {{"iID", id}, {"iSkillID", id}, {"iSkillType", 1}, {"sAttributes", attributes}});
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

TEST_F(WandTest, BringsItsSkillEvenIfItsSecondaryWeaponHasTheSameSkill) {
  const int secondary = AddGun({{"sAddSkills", passiveSkill}});
  Weapons().DestroyAllWeapon();
  Pick(AddGun({{"sAddSkills", passiveSkill}, {"iSecondaryWeaponID", secondary}}));
  Pick(AddGun());
  for (int change = 0; change < 4; ++change) {
    EXPECT_TRUE(HasSkill()) << change;
    Weapons().ChangeWeapon();
  }
  Weapons().DestroyAllWeapon();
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

TEST_F(WandTest, BringsASkillOnceIfItKillsTheHeroAndAnotherWeaponSavesHim) {
  constexpr int deadlyBuff = 9101, deadlySkill = 2902;
  AddToSampleGame(
      TableRow("Buff_alone", {{"iID", deadlyBuff}, {"iBuffID", deadlyBuff}, {"sFirstEffects", "HP - 99999"}}) +
      TableRow("Skill_skill",
               {{"iID", deadlySkill}, {"iSkillID", deadlySkill}, {"iSkillType", 1}, {"sBuffs", deadlyBuff}}));
  Weapons().DestroyAllWeapon();
  const int wand = AddGun({{"sAddSkills", deadlySkill}});
  Pick(AddGun({{"iReviveHpVal", 50}}));
  Pick(wand);
  EXPECT_FALSE(Hero().IsDead());
  EXPECT_THAT(CarriedIDs(), ElementsAre(wand));  // the other one was used up
  EXPECT_THAT(Hero().SkillAgent->GetSkillList(), ElementsAre(deadlySkill));
  Weapons().DestroyAllWeapon();
  EXPECT_THAT(Hero().SkillAgent->GetSkillList(), IsEmpty());
}

// --- weapons that raise the hero's limits. He keeps his share of them. If he also got as much as is added, two presses
// of the weapon button would heal him, again and again

struct LimitsTest : HeroWeaponsTest {
  using Values = std::array<int64_t, 3>;  // HP, energy, shield
  Values Read() { return {Hero().HPValue(), Energy(), Hero().DataEntity->CurrentShield}; }
  void Set(const Values& values) {
    const auto [hp, energy, shield] = values;
    Hero().SetHPValue(hp);
    SetEnergy(energy);
    Hero().DataEntity->CurrentShield = int(shield);
  }
  void SetLimits(const Values& limits) {
    const auto [hp, energy, shield] = limits;
    const CEntityData& data = *Hero().DataEntity;
    ChangeAttribute(Hero(), "HPMax", hp - data.MaxHP);
    ChangeAttribute(Hero(), "MPValueMax", energy - data.MpMax);
    ChangeAttribute(Hero(), "ShieldMax", shield - data.GetMaxShield());
  }
  // A gun whose skill changes the hero's attributes while it is in use.
  int AddAmulet(std::string_view attributes, TableCells cells = {}) {
    const int skill = nextSkill++;
    AddToSampleGame(PassiveSkillRow(attributes, skill));
    cells.emplace_back("sAddSkills", skill);
    return AddGun(cells);
  }

 private:
  int nextSkill = passiveSkill;
};

TEST_F(LimitsTest, AHeroKeepsHisShareWhenHeChangesWeapons) {
  SetLimits({100, 200, 10});
  Pick(AddAmulet("HPMax + 50|MPValueMax + 100|ShieldMax + 5"));
  Pick(AddGun());
  const struct {
    Values withGun, withAmulet;
  } cases[] = {{{100, 200, 10}, {150, 300, 15}},
               {{40, 100, 4}, {60, 150, 6}},
               {{1, 1, 1}, {2, 2, 2}},  // 1.5 are rounded up
               {{0, 0, 0}, {0, 0, 0}}};
  for (const auto& [withGun, withAmulet] : cases) {
    SCOPED_TRACE(withGun[0]);
    Set(withGun);
    Weapons().ChangeWeapon();
    EXPECT_EQ(Read(), withAmulet);
    Weapons().ChangeWeapon();
    EXPECT_EQ(Read(), withGun);
  }
}

TEST_F(LimitsTest, AHeroSurvivesAWeaponThatLowersHisHp) {
  SetLimits({100, 200, 10});
  Pick(AddGun());
  Pick(AddAmulet("HPMax + 50|MPValueMax + 100|ShieldMax + 5"));
  Set({1, 1, 1});
  Weapons().ChangeWeapon();
  EXPECT_EQ(Read(), (Values{1, 0, 0}));  // two thirds, rounded down, but at least 1 HP
  Weapons().ChangeWeapon();
  EXPECT_EQ(Read(), (Values{1, 1, 1}));  // as before, since nothing but weapons has changed it
}

// He also has so much HP that the product of two such numbers doesn't fit into an FP.
TEST_F(LimitsTest, AHeroWithoutEnergyOrShieldHasNoShareOfThem) {
  SetLimits({500'000, 0, 0});
  Pick(AddGun());
  Pick(AddAmulet("HPMax + 500000|MPValueMax + 100|ShieldMax + 5"));
  EXPECT_EQ(Read(), (Values{1'000'000, 0, 0}));
  Set({750'000, 100, 5});
  Weapons().ChangeWeapon();
  EXPECT_EQ(Read(), (Values{375'000, 0, 0}));
  Weapons().ChangeWeapon();
  EXPECT_EQ(Read(), (Values{750'000, 0, 0}));
}

// The skill of a weapon may give the hero a buff that ends before he lays the weapon down.
TEST_F(LimitsTest, ABuffOfAWeaponDoesNotHealIfItEndsByItself) {
  constexpr int buff = 9101;
  SetLimits({100, 200, 10});
  AddToSampleGame(
      TableRow("Buff_alone", {{"iID", buff}, {"iBuffID", buff}, {"sAttributes", "HPMax + 50"}, {"iTime", 500}}) +
      TableRow("Skill_skill",
               {{"iID", passiveSkill}, {"iSkillID", passiveSkill}, {"iSkillType", 1}, {"sBuffs", buff}}));
  Pick(AddGun({{"sAddSkills", passiveSkill}}));
  Pick(AddGun());
  Set({40, 100, 5});
  for (int i = 0; i < 3; ++i) {
    Weapons().ChangeWeapon();
    EXPECT_EQ(Read(), (Values{60, 100, 5}));
    run.Step(600ms);
    EXPECT_EQ(Read(), (Values{40, 100, 5}));
    Weapons().ChangeWeapon();
  }
}

// Each of the two weapons has a skill, and also brings a secondary weapon with one. At each press, the skills of the
// weapons are exchanged first, and then those of the secondary weapons. So the bonuses end in another order than they
// began. If each change rounded anew, the hero would lose all in this test.
TEST_F(LimitsTest, AnyNumberOfChangesLeavesTheHeroWhatHeHad) {
  SetLimits({57, 57, 57});
  const auto addBringer = [&](std::string_view own, std::string_view ofSecondary) {
    return AddAmulet(own, {{"iSecondaryWeaponID", AddAmulet(ofSecondary)}});
  };
  Pick(addBringer("HPMax + 55|MPValueMax + 55|ShieldMax + 55", "HPMax% + 30|MPValueMax + 80|ShieldMax + 80"));
  Pick(addBringer("HPMax% + 10|MPValueMax + 7|ShieldMax + 7", "HPMax + 57|MPValueMax + 57|ShieldMax + 57"));
  for (const int slot : {0, 1}) {
    Weapons().ChangeWeapon(slot);
    for (const Values& values : {Values{1, 1, 1}, Values{37, 38, 39}}) {
      Set(values);
      for (int press = 0; press < 1000; ++press) Weapons().ChangeWeapon();
      EXPECT_EQ(Read(), values) << slot;
    }
  }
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
