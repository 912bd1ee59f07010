// Hits, buffs and food, on a hero and on a monster that stands still 3 m in front of him.
//
// Waits and time limits are rounded up to whole logic frames of 66 ms: 3.9 s are 60 frames, and 1.3 s are 20.
#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/arena.h"
#include "battle/combat/buff.h"
#include "battle/combat/foods.h"
#include "battle/entity/animator.h"
#include "battle/world/frame_time.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/goods.h"
#include "shell/events/hud.h"
#include "shell/events/windows.h"
#include "support/weapon_rows.h"

using testing::ElementsAre;

namespace {

// Bullets
constexpr int shot = 9900001;
constexpr int harmless = 9900002;  // hits without damage
constexpr int stunShot = 9900003;  // gives the buff `stun`

// Buffs
constexpr int bleeding = 9001;       // takes 50 HP each second, for 3.5 s
constexpr int poison = 9002;         // has 5 levels; takes 5 and 7 HP each second, and gives 10 attack
constexpr int armour = 9003;         // has 3 levels; each gives 10 defence
constexpr int fullArmour = 9004;     // follows when `armour` reaches its highest level; does nothing
constexpr int stun = 9005;           // for 1 s
constexpr int failedStun = 9006;     // with a chance of 0 %; takes 3 HP at its start
constexpr int refill = 9007;         // gives 30 % of the missing energy, divided by its argument / 1000
constexpr int cleansing = 9008;      // removes negative buffs
constexpr int killingSpree = 9009;   // for 1 s; each kill prolongs it by 0.5 s
constexpr int curse = 9010;          // takes 100 × (2 + 1) HP after 0.5 s
constexpr int lightning = 9011;      // strikes the victim for 10 HP, and perhaps all of his team within 3 m for 7
constexpr int frost = 1008;          // stuns again and again, as the attacker's mIceExtraData says. Not at once
constexpr int chill = 9013;          // for 4 s
constexpr int contagion = 9014;      // gives `failedStun` to all enemies within 4 m
constexpr int shock = 9015;          // takes 4 HP, times its argument
constexpr int moreSteadfast = 9016;  // raises the talent 2110 to 90 %

// Buffs of food
constexpr int soup = 9101;    // gives 5 HP each second, for 10 s
constexpr int candy = 9102;   // gives 5 HP in each frame, for 0.5 s
constexpr int pepper = 9103;  // gives 30 attack for 5 s

// A row of the buff table. Cells that aren't given are 0 or empty.
std::string BuffRow(int id, const TableCells& cells) {
  std::string columns = "iID iBuffID", contents = std::to_string(id) + " " + std::to_string(id);
  for (const TableCell& cell : cells) {
    columns += " " + std::string(cell.column);
    contents += " \"" + cell.text + "\"";
  }
  return "[Buff_alone]\n" + columns + "\n" + contents + "\n";
}

// What the numbers in these cells mean
constexpr int independent = 1, withLevels = 2;  // iOverType
constexpr int stunning = 1;                     // iBuffType
constexpr int positive = 1, negative = 2;       // iBuffNewType

// Times are in ms: "HP - 1000/50" takes 50 HP each second.
const std::string buffs =
    BuffRow(bleeding, {{"sEffects", "HP - 1000/50"}, {"iTime", 3500}, {"iBuffNewType", negative}}) +
    BuffRow(poison, {{"iOverType", withLevels},
                     {"sOverTypeData", "5|1|1|0|0"},  // 5 levels, 1 more with each dose, 1 less with each hit
                     {"sAttributes", "Attack + 10"},
                     {"sEffects", "HP - 1000/5|HP - 1000/7"}}) +
    BuffRow(armour, {{"iOverType", withLevels},
                     {"sOverTypeData", "3|1|1|0|9004"},  // 3 levels, and then fullArmour
                     {"sAttributes", "(Defence + 10):*:BuffLv"}}) +
    BuffRow(fullArmour, {{"iBuffNewType", positive}}) +
    BuffRow(stun, {{"iOverType", independent}, {"iBuffType", stunning}, {"iDizzyChance", 100}, {"iTime", 1000}}) +
    BuffRow(failedStun, {{"iOverType", independent},
                         {"iBuffType", stunning},
                         {"iDizzyChance", 0},
                         {"sFirstEffects", "HP - 3"},
                         {"iTime", 1000}}) +
    BuffRow(refill, {{"sScriptID", "RecoverPercentMP"}, {"sArgs", 30}}) +
    BuffRow(cleansing, {{"sScriptID", "RemoveBuffType"}, {"sArgs", negative}}) +
    BuffRow(killingSpree, {{"sScriptID", "KillContinue"}, {"sArgs", 500}, {"iTime", 1000}}) +
    BuffRow(curse, {{"sEffects", "(100 * 2 + Lv):500"}, {"iTime", 700}}) +
    BuffRow(lightning, {{"iOverType", independent},
                        {"sAttribute", "Att_Thunder"},
                        {"sFirstEffects", "SelfFixedDamage - 10|OtherFixedDamage - 7|Range + 3"},
                        {"iTime", 500}}) +
    BuffRow(frost, {{"sScriptID", "Freeze"}, {"iBuffType", stunning}, {"iDizzyChance", 100}, {"iTime", 4100}}) +
    BuffRow(chill, {{"sAttribute", "Att_Ice"}, {"iTime", 4000}, {"iBuffNewType", negative}}) +
    BuffRow(contagion, {{"sScriptID", "Range"},
                        {"sArgs", "4000|9006"},  // 4 m, failedStun
                        {"sFirstEffects", "HP - 0"},
                        {"iTime", 1000}}) +
    BuffRow(shock, {{"sScriptID", "Thunder"}, {"sFirstEffects", "HP - 4"}, {"iTime", 1000}}) +
    BuffRow(moreSteadfast, {{"sScriptID", "ModifySkill"}, {"sArgsContent", "2110|2210|1|90"}, {"iTime", 1000}}) +

    BuffRow(soup, {{"sAttributes", "HPRecover + 1000/5"}, {"iTime", 10000}}) +
    BuffRow(candy, {{"sAttributes", "HPRecover + 5"}, {"iTime", 500}}) +
    BuffRow(pepper, {{"sAttributes", "AttackValue + 30"}, {"iTime", 5000}});

const std::string bullets = R"(
[Weapon_weapon]
iWeaponID  iAttack  sDistance  sSpeed  iTrigHurt  iDebuffID
9900001    10       40         1       1          0
9900002    10       40         1       0          0
9900003    10       40         1       1          9005
)";

constexpr int64_t always = 100 * percent + 1;  // as a chance

struct CombatTest : ArenaTest {
  Ref<MonsterEntity> enemy;

  CombatTest() : ArenaTest(bullets + buffs), enemy(AddTarget({0, 0, 3})) {}
  void PreventCrits() { ChangeAttribute(Hero(), "CritRate%", -200 * percent); }
  CAttackData MakeHit(EAttackSource kind, int damage, Entity* source = nullptr) {
    return WorldMgr::GetHitStruct({.source = Ref(source), .attack_Before = -damage, .sourcetype = kind});
  }
  // What the damage formulas make of the hit, if it strikes the enemy.
  int64_t DamageOf(const CAttackData& hit) { return -enemy->DataEntity->GetHurt(hit).attack_Real; }
  void SendHit(Entity& to, const CAttackData& hit) { to.ExeCmd(GameBattleActType::EBattle_Action_Hitted_Once, hit); }
  void GiveBuff(Entity& to, int buff, std::vector<FP> args = {}) { run.World().SendBuff(&to, nullptr, buff, args); }
};

TEST_F(CombatTest, DamageDependsOnTheAttributesOfBothSides) {
  // --- a trap and a skill: only the victim's attributes count
  ChangeAttribute(*enemy, "TrapHittedReduce", 10);
  EXPECT_EQ(DamageOf(MakeHit(EAttackSource::eTrap, 3)), 1);  // each hit takes at least 1 HP

  ChangeAttribute(*enemy, "Att_Element_Resist", 20);
  ChangeAttribute(*enemy, "Att_Element_Resist%", 50 * percent);
  EXPECT_EQ(DamageOf(MakeHit(EAttackSource::eSkill, 100)), 39);  // half of 100 - 20; 50 % is a little more than 0.5

  // --- the hero's touch: his attributes count, too
  Player& hero = Hero();
  const CAttackData touch = MakeHit(EAttackSource::eBody, 100, &hero);
  PreventCrits();
  EXPECT_EQ(DamageOf(touch), 100);
  ChangeAttribute(hero, "HitToQualitySmall", 10);
  ChangeAttribute(hero, "HitToQualitySmall%", 50 * percent);
  ChangeAttribute(hero, "HitToQualityBig", 1000);  // doesn't count: the enemy is small
  EXPECT_EQ(DamageOf(touch), 165);                 // 100 + 10, and 50 % more
  ChangeAttribute(*enemy, "BodyHittedReduce", 65);
  EXPECT_EQ(DamageOf(touch), 100);

  // --- random draws: critical hits, blocks and misses
  CEntityData& victim = *enemy->DataEntity;
  ChangeAttribute(hero, "CritSuperRate%", always);
  ChangeAttribute(hero, "CritSuperValue%", 100 * percent);  // twice the damage
  const CAttackData crit = victim.GetHurt(touch);
  EXPECT_EQ(crit.type, EAttackType::Crit);
  EXPECT_GT(-crit.attack_Real, 200);
  ChangeAttribute(*enemy, "BlockRate%", always);
  const CAttackData block = victim.GetHurt(touch);
  EXPECT_EQ(block.type, EAttackType::Block);
  EXPECT_LT(-block.attack_Real, -crit.attack_Real);

  ChangeAttribute(*enemy, "MissRate%", 100 * percent);  // but one hit of twenty still lands
  int misses = 0;
  for (int i = 0; i < 400; ++i) misses += victim.GetHurt(touch).type == EAttackType::Miss;
  EXPECT_GT(misses, 350);
  EXPECT_LT(misses, 400);
}

TEST_F(CombatTest, ABulletHurtsLessAfterLeapsAndMoreFromNearby) {
  PreventCrits();
  // Returns the HP that the enemy loses. leaps: from other enemies, before the bullet hits this one.
  const auto hitWith100Attack = [&](int bulletID, int leaps = 0) {
    Heal(*enemy);
    const auto bullet = Fire(bulletID);
    bullet->DataMgr().RunningAtkData->SetAttack(100);
    bullet->DataMgr()._ArrowEjectCnt = leaps;
    bullet->TrigHurt(*enemy);
    bullet->DisposeAll();
    return LostHP(*enemy);
  };
  EXPECT_EQ(hitWith100Attack(shot), 100);

  const int oneLeap = 1, threeLeaps = 3;
  // With the -30 % that all have, this is 20 % less damage after each leap.
  ChangeAttribute(Hero(), "BulletEjectCeof%", 10 * percent);
  EXPECT_EQ(hitWith100Attack(shot, oneLeap), 79);     // 20 % is a little more than 0.2
  EXPECT_EQ(hitWith100Attack(shot, threeLeaps), 51);  // 100 × 0.8 × 0.8 × 0.8

  // 50 % more damage at the distance 0, and less and less up to the distance DistanceAttackValueDis. The enemy is 3 m
  // away.
  ChangeAttribute(Hero(), "DistanceAttackValue%", 50 * percent);
  ChangeAttribute(Hero(), "DistanceAttackValueDis", 6);
  EXPECT_EQ(hitWith100Attack(shot), 126);                 // half of the bonus, rounded up
  ChangeAttribute(Hero(), "DistanceAttackValueDis", -3);  // now 3 m
  EXPECT_EQ(hitWith100Attack(shot), 100);
  ChangeAttribute(Hero(), "DistanceAttackValueDis", -3);  // now 0 m, and then the bonus counts twice
  EXPECT_EQ(hitWith100Attack(shot), 201);

  const auto felt = Make<EventCount>(*enemy, EntityEvent::Hitted);
  EXPECT_EQ(hitWith100Attack(harmless), 0);
  EXPECT_EQ(felt->count, 1);

  ChangeAttribute(Hero(), "KillMonsterLessHP%", always);  // with any HP
  ChangeAttribute(Hero(), "KillMonsterLessHPRatio%", always);
  hitWith100Attack(shot);
  EXPECT_TRUE(enemy->IsDead());
}

TEST_F(CombatTest, ABulletGivesItsBuffEvenWhenItMisses) {
  ChangeAttribute(*enemy, "MissRate%", 100 * percent);
  const auto missed = Make<EventCount>(*enemy, EntityEvent::Miss);
  Fire(stunShot)->TrigHurt(*enemy);
  ASSERT_EQ(missed->count, 1);
  EXPECT_EQ(LostHP(*enemy), 0);
  EXPECT_TRUE(enemy->GetBuffByID(stun));
}

TEST_F(CombatTest, BoostsForASingleHitEndWithIt) {
  CAttributeBase& attacker = Attributes(Hero());
  PreventCrits();
  ChangeAttribute(Hero(), "HitVampire%", 10 * percent);  // AttributeTo() wouldn't restore this attribute
  const int64_t lifeSteal = attacker.HitVampireResult;

  CAttackData hit = MakeHit(EAttackSource::eBullet, 100, &Hero());
  hit.bulletdata = std::make_shared<CAttackBulletData>();
  hit.bulletdata->goodCfg =
      std::make_shared<std::vector<GoodData>>(1, CDT_Goods_Goods::GetGoodData("HitToGround + 20"));
  EXPECT_EQ(DamageOf(hit), 120);

  hit.bulletdata->goodCfg = nullptr;
  Hero().DataEntity->mTargetAttrData.Init({"2", "HitToGround + 10;HitVampire + 5"});  // after two hits
  std::vector<int64_t> damages;
  for (int i = 0; i < 4; ++i) damages.push_back(DamageOf(hit));
  EXPECT_THAT(damages, ElementsAre(100, 100, 110, 110));

  EXPECT_EQ(attacker.HitToGround.Value(), 0);
  EXPECT_EQ(attacker.HitVampireResult, lifeSteal);
}

TEST_F(CombatTest, DamageIsReflectedOnceAndANegativeHealNeverKills) {
  Player& hero = Hero();
  PreventCrits();
  hero.DataEntity->CurrentShield = 0;
  ChangeAttribute(*enemy, "ReboundHit", 7);
  ChangeAttribute(hero, "ReboundHit", 7);  // doesn't send the reflected damage back again
  SendHit(*enemy, MakeHit(EAttackSource::eBody, 10, &hero));
  EXPECT_EQ(LostHP(*enemy), 10);
  EXPECT_EQ(LostHP(hero), 7);

  hero.DataEntity->CurrentHP = 200;
  hero.DataEntity->ExcuteAttributes("HPRecover", -500);
  EXPECT_EQ(hero.HPValue(), 1);
  hero.DataEntity->ExcuteAttributes("HPRecoverFixed%", 10 * percent);
  EXPECT_EQ(hero.HPValue(), 1 + (hero.HPMaxValue() + 9) / 10);  // 10 % of the maximum, rounded up

  enemy->DataEntity->CurrentHP = 100000;
  enemy->DataEntity->ExcuteAttributes("HPRecover%", 50 * percent);
  EXPECT_EQ(enemy->HPValue(), 250000);  // 50 % of 300000 more

  enemy->DataEntity->UpdateInvincible(true);
  SendHit(*enemy, MakeHit(EAttackSource::eTrap, 10));
  EXPECT_EQ(enemy->HPValue(), 250000);
  run.World().SendRecover(enemy.Get(), 10);
  EXPECT_EQ(enemy->HPValue(), 250010);
}

TEST_F(CombatTest, TheShieldTakesDamageBeforeTheHp) {
  CEntityData& own = *Hero().DataEntity;
  const auto shieldHit = Make<EventCount>(Hero(), EntityEvent::ShieldBreak);
  struct Left {
    int damage, shield;
    bool operator==(const Left&) const = default;
  };
  const auto hitShield = [&](int shield, int damage) {
    own.CurrentShield = shield;
    const int damageLeft = own.ChangeShieldValue(damage);
    return Left{damageLeft, own.CurrentShield};
  };
  EXPECT_EQ(hitShield(20, 30), (Left{.damage = 10, .shield = 0}));
  EXPECT_EQ(hitShield(20, 20), (Left{.damage = 0, .shield = 0}));
  EXPECT_EQ(hitShield(20, 5), (Left{.damage = 0, .shield = 15}));
  EXPECT_EQ(hitShield(0, 5), (Left{.damage = 5, .shield = 0}));
  own.attribute->Excute("ShieldBreakProtect", 1);
  EXPECT_EQ(hitShield(20, 30), (Left{.damage = 0, .shield = 0}));
  EXPECT_EQ(shieldHit->count, 4);  // not without a shield
}

TEST_F(CombatTest, HpChangeWithTheirMaximum) {
  CEntityData& own = *Hero().DataEntity;
  own.attribute->Excute("HPMax%", 50 * percent);
  const int64_t max = own.MaxHP;
  EXPECT_EQ(own.CurrentHP, max);
  own.attribute->Excute("HPMax", 100);
  EXPECT_EQ(own.MaxHP, max + 150);  // the 50 % count for them, too
  EXPECT_EQ(own.CurrentHP, own.MaxHP);
  own.attribute->Excute("HPMax", -100);
  EXPECT_EQ(own.CurrentHP, max);
}

TEST_F(CombatTest, ABuffRepeatsItsEffectsUntilItsTimeIsUp) {
  GiveBuff(*enemy, bleeding);
  run.Step(3.9s);
  EXPECT_EQ(LostHP(*enemy), 3 * 50);
  EXPECT_EQ(enemy->GetBuffByID(bleeding), nullptr);

  GiveBuff(*enemy, curse);
  run.Step(1.3s);
  EXPECT_EQ(LostHP(*enemy), 3 * 50 + 300);
}

TEST_F(CombatTest, EachHitOfABuffLowersItsLevel) {
  const int64_t attack = Attributes(*enemy).AttackValue.Value();
  for (int i = 0; i < 3; ++i) GiveBuff(*enemy, poison);
  EXPECT_EQ(enemy->GetBuffByID(poison)->Level(), 3);
  EXPECT_EQ(Attributes(*enemy).AttackValue.Value(), attack + 10);  // the same at each level
  run.Step(1.1s);                                                  // both of its effects have hit once
  EXPECT_EQ(LostHP(*enemy), 5 + 7);
  ASSERT_NE(enemy->GetBuffByID(poison), nullptr);
  EXPECT_EQ(enemy->GetBuffByID(poison)->Level(), 1);
  run.Step(2.6s);
  EXPECT_EQ(LostHP(*enemy), 5 + 7 + 5);  // the third hit ends the buff
  EXPECT_EQ(enemy->GetBuffByID(poison), nullptr);
  EXPECT_EQ(Attributes(*enemy).AttackValue.Value(), attack);

  // A buff that kills its owner takes its attack back only once.
  for (int i = 0; i < 3; ++i) GiveBuff(*enemy, poison);
  enemy->DataEntity->CurrentHP = 3;
  run.Step(1.1s);
  EXPECT_TRUE(enemy->IsDead());
  run.Step(3.9s);
  EXPECT_EQ(Attributes(*enemy).AttackValue.Value(), attack);
}

TEST_F(CombatTest, ABuffAtItsHighestLevelGivesTheNextOne) {
  GiveBuff(*enemy, armour);
  GiveBuff(*enemy, armour);
  EXPECT_EQ(Attributes(*enemy).DefenceValue.Value(), 2 * 10);
  GiveBuff(*enemy, armour);  // its third level is the highest one, and it begins at 0 again
  EXPECT_EQ(Attributes(*enemy).DefenceValue.Value(), 0);
  EXPECT_NE(enemy->GetBuffByID(fullArmour), nullptr);
  GiveBuff(*enemy, armour);  // doesn't rise while the enemy has the next buff
  EXPECT_EQ(enemy->GetBuffByID(armour)->Level(), 0);
}

TEST_F(CombatTest, AMonsterStaysStunnedUntilTheLastStunEnds) {
  CEntityData& own = *enemy->DataEntity;
  GiveBuff(*enemy, stun);
  run.Step(500ms);
  GiveBuff(*enemy, stun);
  GiveBuff(*enemy, failedStun);
  EXPECT_EQ(own.DizzyCount, 2);
  EXPECT_EQ(LostHP(*enemy), 3);  // the failed one hurts nevertheless
  run.Step(550ms);
  EXPECT_EQ(own.DizzyCount, 1);
  run.Step(600ms);
  EXPECT_EQ(own.DizzyCount, 0);

  own.attribute->Excute("DizzyImmune", 1);
  GiveBuff(*enemy, stun);
  EXPECT_EQ(own.DizzyCount, 0);
  own.attribute->Excute("DizzyImmune", -1);
  own.UpdateDizzy(1);  // a stun without a buff, which nothing ends: not even the buff that couldn't stun
  run.Step(1.3s);
  EXPECT_EQ(own.DizzyCount, 1);
}

TEST_F(CombatTest, AHealAlsoDelaysTheRecoveryOfTheShield) {
  CEntityData& own = *Hero().DataEntity;
  own.CurrentShield = 0;
  const int framesToRecovery = own.recoveShield->cfg_OutTimeBattle / LogicFrameDelta;
  run.Step(framesToRecovery - 5);
  run.World().SendRecover(&Hero(), 1);
  run.Step(framesToRecovery - 5);
  EXPECT_EQ(own.CurrentShield, 0);
  EXPECT_TRUE(run.StepUntil([&] { return own.CurrentShield > 0; }));
}

TEST_F(CombatTest, AMonsterFallsWhenAStunningHitKillsIt) {
  enemy->SetHPValue(1);
  ChangeAttribute(Hero(), "HitRate%", 100 * percent);
  Fire(stunShot);
  ASSERT_TRUE(run.StepUntil([&] { return enemy->IsDead(); }, 1.95s));
  run.Step(3);
  EXPECT_EQ(enemy->AnimComp->AniFSMMachine->CurStateName(), "Dead");  // and not "Dizzy"
}

TEST_F(CombatTest, AHeroKeepsTheHpOfABuffThatHasEnded) {
  Player& hero = Hero();
  hero.SetHPValue(hero.HPMaxValue() - 50);
  const int shield = hero.DataEntity->CurrentShield;
  GiveBuff(hero, candy);  // as a buff and not as food, it heals only once
  run.Step(600ms);
  EXPECT_EQ(hero.GetBuffByID(candy), nullptr);
  EXPECT_EQ(LostHP(hero), 50 - 5);
  EXPECT_EQ(hero.DataEntity->CurrentShield, shield);
}

TEST_F(CombatTest, LightningLeapsOnlyToTheVictimsTeam) {
  const auto beside = AddTarget({1, 0, 2}), away = AddTarget({-3, 0, -3});
  Hero().SetPosition(middle + TSVector{0, 0, 2});
  const auto strike = [&] { run.World().SendBuff(enemy.Get(), &Hero(), lightning); };
  strike();
  EXPECT_EQ(LostHP(*enemy), 10);
  EXPECT_EQ(LostHP(*beside), 0);  // without the attribute, it never leaps

  ChangeAttribute(Hero(), "ThunderEffect%", 100 * percent);
  strike();
  EXPECT_EQ(LostHP(*enemy), 10 + 10 + 7);  // the victim is struck twice
  EXPECT_EQ(LostHP(*beside), 7);
  EXPECT_EQ(LostHP(*away), 0);
  EXPECT_EQ(LostHP(Hero()), 0);
}

TEST_F(CombatTest, FrostStunsAgainAndAgain) {
  Hero().DataEntity->mIceExtraData = {.mInterval = 1500, .mDizzyTime = 500, .mFormuStr = "HP - 0/5"};
  run.World().SendBuff(enemy.Get(), &Hero(), frost);
  std::string stuns;  // '#': stunned; '.': free
  for (int frame = 0; frame < 60; ++frame) {
    run.Step();
    const char now = enemy->DataEntity->DizzyCount > 0 ? '#' : '.';
    if (stuns.empty() || stuns.back() != now) stuns += now;
  }
  EXPECT_EQ(stuns, ".#.#.#.");  // each second, since 1500 ms count as 1 s
  EXPECT_EQ(LostHP(*enemy), 3 * 5);
}

TEST_F(CombatTest, ResistanceShortensNegativeBuffs) {
  ChangeAttribute(*enemy, "DebuffResist%", 25 * percent);
  GiveBuff(*enemy, chill);
  const CBuffEffect& buff = *enemy->GetBuffByID(chill);
  EXPECT_NEAR((buff.EndTime() - buff.StartTime()).ToFloat(), 3, 1e-5);  // 25 % less than 4 s
}

TEST_F(CombatTest, ScriptsOfBuffsChangeTheirOwner) {
  Player& hero = Hero();
  CEntityData& own = *hero.DataEntity;
  own.CurrentMP = own.MpMax - 60;
  GiveBuff(hero, refill);  // does nothing without an argument
  EXPECT_EQ(own.CurrentMP, own.MpMax - 60);
  hero.RemoveBuff(refill);
  GiveBuff(hero, refill, {1000});
  EXPECT_EQ(own.CurrentMP, own.MpMax - 60 + 18);  // 30 % of the missing 60

  GiveBuff(hero, bleeding);
  GiveBuff(hero, fullArmour);
  GiveBuff(hero, cleansing);
  EXPECT_EQ(hero.GetBuffByID(bleeding), nullptr);
  EXPECT_NE(hero.GetBuffByID(fullArmour), nullptr);

  GiveBuff(hero, killingSpree);
  const FP end = hero.GetBuffByID(killingSpree)->EndTime();
  enemy->BeHit({.src = hero.Body(), .num = 400000});  // kills
  EXPECT_EQ(hero.GetBuffByID(killingSpree)->EndTime() - end, FP(1) / 2);
}

TEST_F(CombatTest, UnknownBuffsAndAttributesAreLogged) {
  constexpr int unknown = 9999;
  ErrorLog log;
  GiveBuff(Hero(), unknown);
  Hero().DataEntity->ExcuteAttributes("Atack + 10");
  EXPECT_THAT(log.Take(),
              ElementsAre("add buff error for buffID :9999", "[CEntityData] nobody knows the attribute Atack"));
}

TEST_F(CombatTest, ScriptsOfBuffsChangeEnemiesAndSkills) {
  Player& hero = Hero();
  const auto away = AddTarget({0, 0, -5});
  GiveBuff(hero, contagion);
  EXPECT_NE(enemy->GetBuffByID(failedStun), nullptr);
  EXPECT_EQ(LostHP(*enemy), 3);
  EXPECT_EQ(LostHP(*away), 0);

  GiveBuff(*enemy, shock, {2});
  EXPECT_EQ(LostHP(*enemy), 3 + 2 * 4);

  constexpr int steadfast = 2110;  // a talent: heavy hits do less damage
  hero.AddPassiveSkill(steadfast);
  const auto loseHPByHeavyHit = [&] {
    Heal(hero);
    SendHit(hero, MakeHit(EAttackSource::eSkill, int(hero.HPMaxValue() * 8 / 10), enemy.Get()));
    return LostHP(hero);
  };
  const int64_t before = loseHPByHeavyHit();
  GiveBuff(hero, moreSteadfast);  // 90 % less damage
  EXPECT_LT(loseHPByHeavyHit(), before / 3);
}

TEST_F(CombatTest, TheExperienceOfAFightCountsWhenTheRoomIsPassed) {
  CEntityData& own = *Hero().DataEntity;
  const auto experienceFrom = [](int level) { return CDTMgr::Instance().DT_Exp_Exp.GetItemByID(level)->iExp; };
  const int level = own.Level, maxLevel = own.MaxLevel;
  run.Step();
  run.Take<LMEvent_UpdateExpAdd>();
  own.AddExp(experienceFrom(level) + experienceFrom(level + 1) + 1);  // two levels, and 1 more
  EXPECT_EQ(own.Level, level);
  run.Map().DispatchEvent(QVMapEvent::PassRoom, 0, {});
  EXPECT_EQ(own.Level, level + 2);
  EXPECT_EQ(own.Exp, 1);
  EXPECT_EQ(own.MaxLevel, maxLevel + 2);

  run.Step(1.3s);  // the windows for the choice of talents open after 1 s
  EXPECT_EQ(run.Take<LMEvent_UpdateExpAdd>().size(), 3u);
  const auto choices = run.Take<LMEvent_ShowChoose>();
  ASSERT_EQ(choices.size(), 2u);
  // By now, the hero has level + 2. curLevel is always one higher than his level.
  for (const auto& choice : choices) EXPECT_EQ(choice.curLevel, level + 3);
}

TEST_F(CombatTest, FoodHealsAtIntervalsAndRaisesAttributesForAWhile) {
  Player& hero = Hero();
  const auto eat = [&](int buff, Duration timeAfterwards) {  // returns the HP that the hero gets
    constexpr int anyFood = 30101;
    hero.DataEntity->CurrentHP = 100;
    FoodBuff food;
    food.Init(anyFood, std::to_string(buff));
    food.OnStart();
    for (int frames = FramesOf(timeAfterwards); frames > 0; --frames) food.FrameTick();
    return hero.HPValue() - 100;
  };
  EXPECT_EQ(eat(soup, 13.2s), 10 * 5);
  EXPECT_EQ(eat(candy, 13.2s), 7 * 5);  // 0.5 s end in the eighth frame, which heals no more

  const int64_t attack = Attributes(hero).AttackValue.Value();
  eat(pepper, 4.95s);  // its bonus lasts for 5 s
  EXPECT_EQ(Attributes(hero).AttackValue.Value(), attack + 30);
  eat(pepper, 5.01s);
  EXPECT_EQ(Attributes(hero).AttackValue.Value(), attack + 30);  // only the second bonus has ended
}

}  // namespace
