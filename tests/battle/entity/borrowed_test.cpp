// Weapons, parts, skills and buffs change a hero's attributes, and take their changes back when they go. In this test,
// thousands of random events give and take such things. Then the hero loses all that he has borrowed in this way, and
// has to have the same values as before.
#include <random>
#include <set>

#include "battle/combat/arena.h"
#include "battle/entity/animator.h"
#include "battle/skill/skill_agent.h"
#include "battle/skill/skill_comp.h"
#include "battle/weapon/weapon_data.h"
#include "support/weapon_rows.h"
#include "view/controls/skill_btns.h"

namespace {

constexpr int firstWeapon = 88101, weaponCount = 4;
constexpr int secondaryWeapon = 88105;  // comes with the weapon 88104
constexpr int scope = 70902;            // a part of a weapon, with the first buff
constexpr int firstBuff = 9002, buffCount = 5;
constexpr int stunningBuff = 9004;
constexpr int firstSkill = 2001, skillCount = 18;  // passive skills of the sample game
constexpr int activeSkill = 10011;

// Two weapons that charge, a laser, and a weapon that grows stronger while it fires and brings a secondary weapon. A
// buff with an iTime of 0 lasts until something removes it.
const std::string rows = BulletRow(plainBullet) +
                         GunRow(firstWeapon, {{"iCumulate", 1},
                                              {"iCumulateEachTime", 300},
                                              {"iCumulateGridNum", 3},
                                              {"iAttackAddMaxTime", 900},
                                              {"sXuliAttr", "Attack + 5"},
                                              {"sAddSkills", 2003}}) +
                         GunRow(firstWeapon + 1, {{"iCumulate", 1},
                                                  {"iPrepare", 1},
                                                  {"iCumulateEachTime", 300},
                                                  {"iCumulateGridNum", 3},
                                                  {"iAttackAddMaxTime", 900},
                                                  {"sXuliAttr", "MoveSpeed + 7"}}) +
                         GunRow(firstWeapon + 2, {{"sBulletID", 1010106},
                                                  {"iBulletType", 2},
                                                  {"sAddAttrPerSec", "Attack + 1"},
                                                  {"iAddAttrMaxTime", 2000},
                                                  {"iAddAttrInterval", 300}}) +
                         GunRow(firstWeapon + 3, {{"iAttackSpeed", 3000},
                                                  {"sAddAttrPerSec", "CritRate% + 1"},
                                                  {"iAddAttrMaxTime", 2000},
                                                  {"iAddAttrInterval", 200},
                                                  {"sAddSkills", 2007},
                                                  {"iWeaponAttackAIType", WeaponAttackAIType::AttackAI_Auto_Collider},
                                                  {"sWeaponAttackAIExtraParam", "0|0|4000001"},
                                                  {"iSecondaryWeaponID", secondaryWeapon}}) +
                         GunRow(secondaryWeapon, {{"iAttackSpeed", 1000},
                                                  {"sAddSkills", 2008},
                                                  {"iWeaponAttackAIType", WeaponAttackAIType::AttackAI_Auto_Collider},
                                                  {"sWeaponAttackAIExtraParam", "0|0|4000001"}}) +
                         R"(
[Item]
iID    iItemType  sName  sWeaponParts  sValues
70902  2          Scope  ""            9002
88101  3          Bow    70902;10000   ""
88104  3          Torch  70902;10000   ""

[Buff_alone]
iID   iBuffID  iOverType  iBuffType  iDizzyChance  iBuffNewType  sAttributes                              iTime
9002  9002     0          0          0             1             "AttackSpeed% + 20"                      0
9003  9003     1          0          0             1             "Attack% + 5|HPRecover + 5"              700
9004  9004     0          1          100           2             "MoveSpeed% - 25"                        500
9005  9005     0          0          0             1             "KillMonsterLessHP% + 10|CumulateDur_Minus% + 30"  900
9006  9006     0          0          0             1             "CumulateDur_Minus% + 40|MissRate% + 10" 0
)";

std::string Text(FP value) { return std::to_string(value.raw); }  // exact
std::string Text(int64_t value) { return std::to_string(value); }
std::string Text(const auto& attribute) { return Text(attribute.Value()); }
std::string Text(const ValueRange& value) {
  return std::to_string(value.Count()) + " " + std::to_string(value.Min()) + ".." + std::to_string(value.Max());
}

struct BorrowedTest : ArenaTest, testing::WithParamInterface<unsigned> {
  BorrowedTest() : ArenaTest(rows) {}

  // What weapons, parts, skills and buffs change, and have to take back. A new value of this kind belongs in here, too.
  std::map<std::string, std::string> GetAllValues() {
    Player& hero = Hero();
    const CEntityData& data = *hero.DataEntity;
    std::map<std::string, std::string> sheet;
#define ATTRIBUTE(type, name) sheet[#name] = Text(data.attribute->name);
#include "battle/combat/attribute_list.inc"
#undef ATTRIBUTE
    for (const char* const state : {"Idle", "Run", "AttackPrev", "FowardAttackPrev", "Skill", "Prepare"})
      sheet[std::string("speed of ") + state] = Text(hero.AnimComp->AniFSMMachine->GetState(state)->Speed());
    const std::pair<const char*, int64_t> numbers[] = {{"AllowMove", hero.AllowMove()},
                                                       {"AllowAttack", hero.AllowAttack},
                                                       {"CanSlipping", hero.CanSlipping},
                                                       {"stuns", data.DizzyCount},
                                                       {"invincible", data.InvincibleCount},
                                                       {"IsInvincible", hero.IsInvincible},
                                                       {"IsInvisible", hero.IsInvisible},
                                                       {"charging", hero.IsInCumulateState},
                                                       {"beam", hero.IsContinusAttackState},
                                                       {"WeaponHolded", hero.WeaponHolded},
                                                       {"debuffs", std::ssize(hero.GetDebuffList())},
                                                       {"skills", std::ssize(hero.SkillAgent->GetSkillList())},
                                                       {"MaxHP", data.MaxHP},
                                                       {"MpMax", data.MpMax}};
    for (const auto& [name, number] : numbers) sheet[name] = std::to_string(number);
    sheet["MoveSpd"] = Text(hero.MoveSpd);
    return sheet;
  }

  int RandomBelow(int count) { return int(chance() % unsigned(count)); }

  // For 20 frames, the player holds the fire button. For the next 40, he keeps a finger on it and taps with another
  // one. Then he only taps it for 20 frames, and begins again.
  void PressRandomButtons() {
    const int phase = frame / 20 % 4;
    const bool holdsFire = phase == 0, tapsWhileHolding = phase == 1 || phase == 2;
    const bool presses = holdsFire ? frame % 20 == 0 : RandomBelow(4) == 0;
    const int touchState = holdsFire || tapsWhileHolding ? int(InputUIEventType::PressDown) : 0;
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
        {.isInputFire = presses, .isLongPress = holdsFire, .touchState = touchState});
    run.stick = RandomBelow(3) ? TSVector2() : TSVector2{RandomBelow(3) - 1, RandomBelow(3) - 1};
    const int button = RandomBelow(12) == 0 ? SkillBtns::ActiveSkill : RandomBelow(9) == 0 ? SkillBtns::Weapon : 0;
    run.Step(1, button);
    run.ClearEvents();
  }

  void ApplyRandomChange(Player& hero) {
    CWeaponComp& arms = *hero.WeaponComp;
    switch (RandomBelow(14)) {
      case 0:
        if (!hero.IsDead()) arms.OnPickWeapon(firstWeapon + RandomBelow(weaponCount), {.createPos = middle});
        return;
      case 1: return void(arms.OnPickWeaponPart(scope));
      case 2: return hero.AddPassiveSkill(firstSkill + RandomBelow(skillCount));
      case 3: return hero.RemovePassiveSkill(firstSkill + RandomBelow(skillCount));
      case 4: return run.World().SendBuff(&hero, &hero, firstBuff + RandomBelow(buffCount));
      case 5: return run.World().SendBuff(&hero, &hero, stunningBuff);
      case 6: return hero.BeHit({.num = RandomBelow(60)});
      case 7:
        if (RandomBelow(4) == 0) run.Kill(hero);
        return;
      case 8: return hero.OnRevive();  // changes nothing if he lives
      case 9: {
        using enum CWeaponComp::AfterLoss;
        return RandomBelow(2) ? arms.DestroyMainWeapon(middle, RandomBelow(2) ? NextWeapon : EmptyHand)
                              : arms.TmpReplaceWeapon(firstWeapon + RandomBelow(weaponCount));
      }
      case 10: return arms.TmpResumeWeapon();
      case 11:
        if (RandomBelow(4)) return;
        hero.DataEntity->ExcuteAttributes("HPAdd + 1");  // he keeps this until the end
        ++keptHpAdd;
        return;
      case 12: return hero.SetHPValue(hero.HPMaxValue());
      default: hero.DataEntity->CurrentMP = hero.DataEntity->MpMax;
    }
  }

  void UndoAllChanges(Player& hero) {
    hero.OnRevive();
    run.stick = {};
    hero.SkillComp->ChangeActiveSkill(activeSkill);
    hero.WeaponComp->TmpResumeWeapon();
    hero.WeaponComp->DestroyAllWeapon();
    for (const int skill : std::vector(hero.SkillAgent->GetSkillList())) hero.RemovePassiveSkill(skill);
    run.Step(4s);                                 // some buffs end by themselves
    for (int buff = 5001; buff < 9010; ++buff) {  // removes the others: all buffs have such ids
      while (hero.RemoveBuffByID(buff)) {}
    }
    run.Step(2);
  }

  std::mt19937 chance{GetParam()};
  int frame = 0;
  int keptHpAdd = 0;  // what he keeps of the attribute HPAdd
};

TEST_P(BorrowedTest, AHeroWhoLosesAllThatHeGotIsAsBefore) {
  const Ref<Player> hero(&Hero());
  const auto target = AddTarget({0, 0, 4});
  UndoAllChanges(*hero);  // he has begun with a weapon
  auto expected = GetAllValues();
  std::set<std::string> changed;  // the values that were different in between
  const int64_t hpAddBefore = Attributes(*hero).HPAdd.Value();
  for (frame = 0; frame < 3000; ++frame) {
    PressRandomButtons();
    ApplyRandomChange(*hero);
    Heal(*target);
    if (frame % 50 != 0) continue;
    hero->SetPosition(middle);
    for (const auto& [name, value] : GetAllValues()) {
      if (value != expected[name]) changed.insert(name);
    }
  }
  EXPECT_GT(changed.size(), 20u);
  UndoAllChanges(*hero);
  expected["HPAdd"] = std::to_string(hpAddBefore + keptHpAdd);
  for (const auto& [name, value] : GetAllValues()) EXPECT_EQ(value, expected[name]) << name;
}
INSTANTIATE_TEST_SUITE_P(Seeds, BorrowedTest, testing::Range(1u, 7u));

}  // namespace
