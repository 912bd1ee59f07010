// Hits and buffs, on a hero and on a monster that stands still 3 m in front of him.
#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/arena.h"
#include "battle/combat/buff.h"
#include "battle/entity/animator.h"
#include "battle/world/frame_time.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/goods.h"
#include "shell/events/hud.h"
#include "shell/events/windows.h"
#include "support/sample_game.h"
#include "support/weapon_rows.h"

using testing::ElementsAre;

namespace {

// Bullets
constexpr int shot = plainBullet;
constexpr int harmless = 9900002;  // hits without damage
constexpr int stunShot = 9900003;  // gives the buff `stun`

// Buffs
constexpr int bleeding = 9001;       // takes 50 HP each second, for 3.5 s
constexpr int poison = 9002;         // has 5 levels; takes 5 and 7 HP each second, and gives 10 attack
constexpr int armour = 9003;         // has 3 levels; each gives 10 defence
constexpr int fullArmour = 9004;     // follows when `armour` reaches its highest level; does nothing
constexpr int stun = 9005;           // for 1 s
constexpr int failedStun = 9006;     // with a chance of 0 %; takes 3 HP at its start
constexpr int refill = 9007;         // gives 30 % of the missing energy, divided by its argument
constexpr int cleansing = 9008;      // removes negative buffs
constexpr int killingSpree = 9009;   // for 1 s; each kill prolongs it by 0.5 s
constexpr int curse = 9010;          // takes 300 HP after 0.5 s: its formula means 100 × (2 + level)
constexpr int lightning = 9011;      // strikes the victim for 10 HP, and perhaps all of his team within 3 m for 7
constexpr int frost = 1008;          // a special id. Stuns again and again, as the attacker's mIceExtraData says
constexpr int chill = 9013;          // for 4 s
constexpr int contagion = 9014;      // gives `failedStun` to all enemies within 4 m
constexpr int shock = 9015;          // takes 4 HP, times its argument
constexpr int moreSteadfast = 9016;  // raises the talent 2110 to 90 %
constexpr int tonic = 9017;          // heals 5 HP, for 0.5 s
constexpr int burn = 9018;           // takes 12 HP by fire
constexpr int warmth = 9019;         // heals 5 HP, also by fire
constexpr int venom = 9020;          // takes HP by the attack of its source, and by its damage by touch
constexpr int slowPoison = 9022;     // begins after 2 s, and then takes 50 HP each second, three times
constexpr int sting = 9023;          // takes 7 HP each time that it is given
constexpr int fury = 9021;           // has 3 levels, and stays at level 0. Each level gives 10 attack

std::string BuffRow(int id, const TableCells& cells) {
  return TableRow("Buff_alone", {{"iID", id}, {"iBuffID", id}}, cells);
}

// What the numbers in these cells mean
constexpr int independent = 1, withLevels = 2;            // iOverType
constexpr int stunning = 1;                               // iBuffType
constexpr int positive = 1, negative = 2, permanent = 3;  // iBuffNewType

// Times are in ms, only iDelay_time is in s. "HP - 1000/50" takes 50 HP each second.
const std::string buffs =
    BuffRow(bleeding, {{"sEffects", "HP - 1000/50"}, {"iTime", 3500}, {"iBuffNewType", negative}}) +
    BuffRow(sting, {{"sEffects", "HP - 7"}, {"iTime", 3500}}) +
    BuffRow(slowPoison, {{"iDelay_time", 2}, {"sEffects", "HP - 1000/50"}, {"iTime", 3500}}) +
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
    BuffRow(tonic, {{"sAttributes", "HPRecover + 5"}, {"iTime", 500}}) +
    BuffRow(burn, {{"iOverType", independent}, {"sAttribute", "Att_Fire"}, {"sFirstEffects", "HP - 12"}}) +
    BuffRow(warmth, {{"iOverType", independent}, {"sAttribute", "Att_Fire"}, {"sFirstEffects", "HP + 5"}}) +
    BuffRow(venom, {{"iOverType", independent}, {"sFirstEffects", "Attack% - 20|AttackBase% - 20|BodyHit% - 20"}}) +
    BuffRow(fury, {{"iOverType", withLevels},
                   {"sOverTypeData", "3|1|2|0|0"},  // 3 levels, 1 more with each dose, 2 less with each hit
                   {"iBuffNewType", permanent},
                   {"sAttributes", "(Attack + 10):*:BuffLv"},
                   {"sEffects", "HP - 1000/1"}});

const std::string bullets =
    BulletRow(shot) + BulletRow(harmless, {{"iTrigHurt", 0}}) + BulletRow(stunShot, {{"iDebuffID", stun}});

constexpr int64_t always = 100 * percent + 1;  // a chance. 100 % alone are a little less than 1

struct CombatTest : ArenaTest {
  Ref<MonsterEntity> enemy;

  CombatTest() : ArenaTest(bullets + buffs), enemy(AddTarget({0, 0, 3})) {}
  Ref<MonsterEntity> AddBoss() { return AddTarget({0, 0, -3}, monsters::idol); }  // does nothing
  void PreventCrits() { ChangeAttribute(Hero(), "CritRate%", -200 * percent); }
  // In the record of a hit, damage is negative.
  CAttackData MakeHit(EAttackSource kind, int damage, Entity* source = nullptr) {
    return WorldMgr::GetHitStruct({.source = Ref(source), .attack_Before = -damage, .sourcetype = kind});
  }
  // What the damage formulas make of the hit, if it strikes the enemy.
  int64_t DamageOf(const CAttackData& hit) { return -enemy->DataEntity->GetHurt(hit).attack_Real; }
  void SendHit(Entity& to, const CAttackData& hit) { to.ExeCmd(GameBattleActType::EBattle_Action_Hitted_Once, hit); }
  void GiveBuff(Entity& to, int buff, std::vector<FP> args = {}) { run.World().SendBuff(&to, nullptr, buff, args); }
  float GiveBuffAndGetItsSeconds(Entity& to, int buffID) {
    GiveBuff(to, buffID);
    const CBuffEffect& buff = *to.GetBuffByID(buffID);
    return (buff.EndTime() - buff.StartTime()).ToFloat();
  }
};

TEST_F(CombatTest, OnlyTheVictimsAttributesCountForTrapsAndSkills) {
  for (const auto* const bonus : {"HitToQualitySmall", "Att_Element_Add"}) ChangeAttribute(Hero(), bonus, 1000);
  ChangeAttribute(*enemy, "TrapHittedReduce", 10);
  EXPECT_EQ(DamageOf(MakeHit(EAttackSource::eTrap, 3, &Hero())), 1);  // each hit takes at least 1 HP

  ChangeAttribute(*enemy, "Att_Element_Resist", 20);
  ChangeAttribute(*enemy, "Att_Element_Resist%", 50 * percent);
  for (const auto kind : {EAttackSource::eSkill, EAttackSource::eBuff}) {  // most buffs come from skills
    EXPECT_EQ(DamageOf(MakeHit(kind, 100, &Hero())), 39);  // half of 100 - 20; 50 % is a little more than 0.5
  }
  ChangeAttribute(*enemy, "Att_Element_Resist%", 100 * percent);  // 150 %
  for (const int damage : {10, 100}) EXPECT_EQ(DamageOf(MakeHit(EAttackSource::eSkill, damage)), 1) << damage;
}

TEST_F(CombatTest, TheAttributesOfBothSidesCountForATouch) {
  const CAttackData touch = MakeHit(EAttackSource::eBody, 100, &Hero());
  PreventCrits();
  EXPECT_EQ(DamageOf(touch), 100);
  ChangeAttribute(Hero(), "HitToQualitySmall", 10);
  ChangeAttribute(Hero(), "HitToQualitySmall%", 50 * percent);
  ChangeAttribute(Hero(), "HitToQualityBig", 1000);  // doesn't count: the enemy is small
  EXPECT_EQ(DamageOf(touch), 165);                   // 100 + 10, and 50 % more
  ChangeAttribute(*enemy, "BodyHittedReduce", 65);
  EXPECT_EQ(DamageOf(touch), 100);
}

// The enemy is wild. The boss attacks from nearby, and the archer from afar.
TEST_F(CombatTest, SomeBonusesOnlyCountAgainstOneKindOfEnemy) {
  constexpr int archerID = 990002, fromAfar = 2;
  AddToSampleGame(TableRow("Character_Char", {{"iID", archerID}, {"iHP", 9}, {"iAttackrangetype", fromAfar}}));
  PreventCrits();
  const auto archer = run.World().CreateEntity<MonsterEntity>(archerID, middle, Rotation::identity);
  const auto boss = AddBoss();
  const std::pair<const char*, Ref<MonsterEntity>> cases[] = {
      {"HitToBoiWild", enemy}, {"HitToBoss", boss}, {"HitToNear", boss}, {"HitToFar", archer}};
  for (const auto& [bonus, victim] : cases) {
    ChangeAttribute(Hero(), bonus, 10);
    for (const auto& each : {enemy, boss, archer}) {
      const CAttackData hit = each->DataEntity->GetHurt(MakeHit(EAttackSource::eBody, 100, &Hero()));
      EXPECT_EQ(-hit.attack_Real, each == victim ? 110 : 100) << bonus;
    }
    ChangeAttribute(Hero(), bonus, -10);
  }
}

TEST_F(CombatTest, ResistanceToAKindOfAttackerDependsOnTheAttacker) {  // the enemy is small and wild
  const auto damageBy = [&](MonsterEntity& attacker) {
    return -Hero().DataEntity->GetHurt(MakeHit(EAttackSource::eBody, 100, &attacker)).attack_Real;
  };
  const auto damage = [&] { return damageBy(*enemy); };
  ChangeAttribute(Hero(), "HitFromBoss%", 50 * percent);
  EXPECT_EQ(damageBy(*AddBoss()), 49);  // 50 % is a little more than 0.5
  for (const char* const other : {"HitFromQualityNormal", "HitFromBoiHuman", "HitFromBoiElement"})
    ChangeAttribute(Hero(), other, 10);
  EXPECT_EQ(damage(), 100);
  ChangeAttribute(Hero(), "HitFromQualitySmall", 30);
  ChangeAttribute(Hero(), "HitFromBoiWild", 20);
  EXPECT_EQ(damage(), 50);
}

TEST_F(CombatTest, ACriticalHitHurtsTwiceAsMuchAndABlockHalvesIt) {
  const CAttackData touch = MakeHit(EAttackSource::eBody, 100, &Hero());
  ChangeAttribute(Hero(), "CritSuperRate%", always);
  ChangeAttribute(Hero(), "CritSuperValue%", 100 * percent);  // adds the usual damage once more
  const CAttackData crit = enemy->DataEntity->GetHurt(touch);
  EXPECT_EQ(crit.type, EAttackType::Crit);
  EXPECT_EQ(-crit.attack_Real, 200);
  ChangeAttribute(*enemy, "BlockRate%", always);
  const CAttackData block = enemy->DataEntity->GetHurt(touch);
  EXPECT_EQ(block.type, EAttackType::Block);
  EXPECT_EQ(-block.attack_Real, 100);
}

// Nobody can avoid all hits.
TEST_F(CombatTest, OneHitOfTwentyLandsOnAnEnemyWhoAvoidsAllHits) {
  const CAttackData touch = MakeHit(EAttackSource::eBody, 100, &Hero());
  ChangeAttribute(*enemy, "MissRate%", 100 * percent);
  int landed = 0;
  for (int i = 0; i < 400; ++i) landed += enemy->DataEntity->GetHurt(touch).type != EAttackType::Miss;
  EXPECT_NEAR(landed, 400 / 20, 15);
}

struct ShotsTest : CombatTest {
  ShotsTest() { PreventCrits(); }
  // Returns the HP that the enemy loses. leaps: from other enemies, before the bullet hits this one.
  int64_t HitWith100Attack(int bulletID, int leaps = 0) {
    Heal(*enemy);
    const auto bullet = Fire(bulletID);
    bullet->DataMgr().RunningAtkData->SetAttack(100);
    bullet->DataMgr()._ArrowEjectCnt = leaps;
    bullet->TrigHurt(*enemy);
    bullet->DisposeAll();
    return LostHP(*enemy);
  }
};

TEST_F(ShotsTest, ABulletHurtsLessAfterEachLeap) {
  EXPECT_EQ(HitWith100Attack(shot), 100);
  const int oneLeap = 1, threeLeaps = 3;
  ChangeAttribute(Hero(), "BulletEjectCeof%", 10 * percent);  // each hero has -30 %, so this leaves -20 %
  EXPECT_EQ(HitWith100Attack(shot, oneLeap), 79);             // 20 % is a little more than 0.2
  EXPECT_EQ(HitWith100Attack(shot, threeLeaps), 51);          // 100 × 0.8 × 0.8 × 0.8
}

// 50 % more damage at the distance 0, and less and less up to the distance DistanceAttackValueDis.
TEST_F(ShotsTest, ABulletHurtsMoreFromNearby) {  // the enemy is 3 m away
  ChangeAttribute(Hero(), "DistanceAttackValue%", 50 * percent);
  ChangeAttribute(Hero(), "DistanceAttackValueDis", 6);
  EXPECT_EQ(HitWith100Attack(shot), 126);  // half of the bonus, rounded up
  ChangeAttribute(Hero(), "DistanceAttackValueDis", -3);
  EXPECT_EQ(HitWith100Attack(shot), 100);  // the bonus ends at 3 m
  ChangeAttribute(Hero(), "DistanceAttackValueDis", -3);
  EXPECT_EQ(HitWith100Attack(shot), 151);  // with 0 m, the whole bonus counts at any distance
}

TEST_F(ShotsTest, AnAttackBelowZeroHealsNobody) {
  enemy->SetHPValue(100);
  for (const char* const attack : {"Attack", "BodyHit"}) ChangeAttribute(Hero(), attack, -1000);
  Fire(shot)->TrigHurt(*enemy);
  EXPECT_EQ(enemy->HPValue(), 100);
  run.World().SendBuff(enemy.Get(), &Hero(), venom);
  EXPECT_EQ(enemy->HPValue(), 100);
}

TEST_F(ShotsTest, AHarmlessBulletIsFeltWithoutDamage) {
  const auto felt = Make<EventCount>(*enemy, EntityEvent::Hitted);
  EXPECT_EQ(HitWith100Attack(harmless), 0);
  EXPECT_EQ(felt->count, 1);
}

TEST_F(ShotsTest, ABulletCanKillAWoundedEnemyAtOnce) {
  ChangeAttribute(Hero(), "KillMonsterLessHP%", 50 * percent);  // with less than half of its HP
  ChangeAttribute(Hero(), "KillMonsterLessHPRatio%", always);   // the chance
  Fire(shot)->TrigHurt(*enemy);
  EXPECT_FALSE(enemy->IsDead());
  enemy->SetHPValue(enemy->HPMaxValue() / 3);
  Fire(shot)->TrigHurt(*enemy);
  EXPECT_TRUE(enemy->IsDead());
  const auto boss = AddBoss();
  boss->SetHPValue(boss->HPMaxValue() / 3);
  Fire(shot)->TrigHurt(*boss);
  EXPECT_FALSE(boss->IsDead());
}

// Poison also works against enemies who evade most shots.
TEST_F(ShotsTest, ABulletGivesItsBuffEvenWhenItMisses) {
  ChangeAttribute(*enemy, "MissRate%", 100 * percent);
  const auto missed = Make<EventCount>(*enemy, EntityEvent::Miss);
  for (int shots = 0; shots < 20 && missed->count == 0; ++shots) {  // one shot of twenty still hits
    Heal(*enemy);
    enemy->RemoveBuff(stun);
    Fire(stunShot)->TrigHurt(*enemy);
  }
  ASSERT_EQ(missed->count, 1);
  EXPECT_EQ(LostHP(*enemy), 0);
  EXPECT_TRUE(enemy->GetBuffByID(stun));
}

// Some hits raise attributes of their attacker, such as HitToGround, his damage to all targets. After the hit, he has
// all his old ones again, also those that can't be changed back one by one.
struct BoostsTest : CombatTest {
  CAttackData hit = MakeHit(EAttackSource::eBullet, 100, &Hero());
  int64_t lifeSteal = 0;
  BoostsTest() {
    PreventCrits();
    ChangeAttribute(Hero(), "HitVampire%", 10 * percent);
    lifeSteal = Attributes(Hero()).HitVampireResult;
    hit.bulletdata = std::make_shared<CAttackBulletData>();
  }
  ~BoostsTest() override {
    EXPECT_EQ(Attributes(Hero()).HitToGround.Value(), 0);
    EXPECT_EQ(Attributes(Hero()).HitVampireResult, lifeSteal);
  }
};

TEST_F(BoostsTest, ABulletCanBoostItsOwnHit) {
  hit.bulletdata->goodCfg =
      std::make_shared<std::vector<GoodData>>(1, CDT_Goods_Goods::GetGoodData("HitToGround + 20"));
  EXPECT_EQ(DamageOf(hit), 120);
}

TEST_F(BoostsTest, AnAttackerCanHurtMoreFromTheThirdHitOn) {
  Hero().DataEntity->mTargetAttrData.Init({"2", "HitToGround + 10;HitVampire + 5"});  // after two hits
  std::vector<int64_t> damages;
  for (int i = 0; i < 4; ++i) damages.push_back(DamageOf(hit));
  EXPECT_THAT(damages, ElementsAre(100, 100, 110, 110));
}

TEST_F(CombatTest, DamageIsReflectedOnce) {
  Player& hero = Hero();
  PreventCrits();
  hero.DataEntity->CurrentShield = 0;
  ChangeAttribute(*enemy, "ReboundHit", 7);
  ChangeAttribute(hero, "ReboundHit", 7);  // doesn't send the reflected damage back again
  SendHit(*enemy, MakeHit(EAttackSource::eBody, 10, &hero));
  EXPECT_EQ(LostHP(*enemy), 10);
  EXPECT_EQ(LostHP(hero), 7);
}

// At 10 %, a boss would die by ten of his own hits.
TEST_F(CombatTest, ReflectedDamageCanBeAShareOfTheAttackersHpUnlessHeIsABoss) {
  const auto boss = AddBoss();
  ChangeAttribute(Hero(), "ReboundTarget%", 10 * percent);
  for (const auto& attacker : {enemy, boss}) SendHit(Hero(), MakeHit(EAttackSource::eBody, 10, attacker.Get()));
  EXPECT_EQ(LostHP(*enemy), 30000);
  EXPECT_EQ(LostHP(*boss), 0);
}

TEST_F(CombatTest, ANegativeHealLeavesOneHp) {
  Hero().DataEntity->CurrentShield = 0;  // the shield would take a part
  Hero().DataEntity->CurrentHP = 200;
  Hero().DataEntity->ExcuteAttributes("HPRecover", -500);
  EXPECT_EQ(Hero().HPValue(), 1);
}

TEST_F(CombatTest, AHealCanGiveAShareOfTheMaximum) {
  Player& hero = Hero();
  hero.DataEntity->CurrentHP = 1;
  hero.DataEntity->ExcuteAttributes("HPRecoverFixed%", 10 * percent);
  EXPECT_EQ(hero.HPValue(), 1 + (hero.HPMaxValue() + 9) / 10);  // 10 % of the maximum, rounded up

  enemy->DataEntity->CurrentHP = 100000;
  enemy->DataEntity->ExcuteAttributes("HPRecover%", 50 * percent);  // bonuses for heals would add to this one
  EXPECT_EQ(enemy->HPValue(), 250000);                              // 50 % of 300000 more

  // If debuffs add up to more than the whole maximum, 1 HP is left of it, and a share of it hurts nobody.
  ChangeAttribute(hero, "HPMax%", -300 * percent);
  hero.DataEntity->CurrentShield = 0;
  hero.DataEntity->ExcuteAttributes("HPRecoverFixed%", 50 * percent);
  EXPECT_EQ(hero.HPValue(), 1);
}

TEST_F(CombatTest, BonusesForHealsScaleTheWholeHeal) {
  Player& hero = Hero();
  hero.DataEntity->CurrentShield = 0;  // it would pay a part of the price
  ChangeAttribute(hero, "HPMax", 1000 - hero.HPMaxValue());
  const auto changeBy = [&](std::string_view heal) {
    hero.SetHPValue(500);
    hero.DataEntity->ExcuteAttributes(heal);
    return hero.HPValue() - 500;
  };
  ChangeAttribute(hero, "HPAdd", 10);
  ChangeAttribute(hero, "HPAdd%", 50 * percent);
  EXPECT_EQ(changeBy("HPRecover + 50"), 90);       // 50 + 10, and 50 % more
  EXPECT_EQ(changeBy("HPRecover% + 5"), 90);       // 5 % of 1000 are 50
  EXPECT_EQ(changeBy("HPRecoverFixed + 50"), 50);  // has no bonus
  for (const auto* const price : {"HPRecover - 50", "HPRecover% - 5", "HPRecoverBase% - 5"}) {
    EXPECT_NEAR(changeBy(price), -50, 1) << price;  // has none, either. 5 % are a little more than 0.05
  }

  ChangeAttribute(hero, "HP2HPAdd%", 100 * percent);  // the half of this, since half of his HP are missing
  EXPECT_EQ(changeBy("HPRecover + 50"), 135);
  EXPECT_EQ(changeBy("HPRecoverBase% + 5"), 90);  // doesn't depend on the missing HP

  ChangeAttribute(hero, "HPAdd%", -200 * percent);  // now -150 %
  EXPECT_EQ(changeBy("HPRecover + 50"), 0);
}

TEST_F(CombatTest, AnInvincibleMonsterCanStillBeHealed) {
  enemy->DataEntity->CurrentHP = 100;
  enemy->DataEntity->UpdateInvincible(true);
  SendHit(*enemy, MakeHit(EAttackSource::eTrap, 10));
  EXPECT_EQ(enemy->HPValue(), 100);
  run.World().SendRecover(enemy.Get(), 10);
  EXPECT_EQ(enemy->HPValue(), 110);
}

TEST_F(CombatTest, AHeroWithoutSpeedStandsStillUntilHisDebuffEnds) {
  CEntityData& own = *Hero().DataEntity;
  run.stick = {1, 0};
  for (const auto& [key, debuff] : {std::pair{"MoveSpeed", -1000}, {"MoveSpeed%", -120 * percent}}) {
    own.ExcuteAttributes(key, debuff);
    const TSVector place = Hero().Position();
    run.Step(200ms);
    EXPECT_EQ(Hero().Position(), place) << key;
    own.ExcuteAttributes(key, -debuff);
    run.Step(200ms);
    EXPECT_GT(Hero().Position().x, place.x) << key;
  }
}

TEST_F(CombatTest, TheShieldTakesDamageBeforeTheHp) {
  Player& hero = Hero();
  CEntityData& own = *hero.DataEntity;
  const auto broken = Make<EventCount>(hero, EntityEvent::ShieldBreak);
  struct Left {
    int64_t lostHP;
    int shield;
    bool operator==(const Left&) const = default;
  };
  const auto hit = [&](int shield, int damage) {
    Heal(hero);
    own.CurrentShield = shield;
    SendHit(hero, MakeHit(EAttackSource::eTrap, damage));
    return Left{LostHP(hero), own.CurrentShield};
  };
  EXPECT_EQ(hit(20, 30), (Left{.lostHP = 10, .shield = 0}));
  EXPECT_EQ(hit(20, 20), (Left{.lostHP = 0, .shield = 0}));
  EXPECT_EQ(hit(20, 5), (Left{.lostHP = 0, .shield = 15}));
  EXPECT_EQ(hit(0, 5), (Left{.lostHP = 5, .shield = 0}));
  own.attribute->Excute("ShieldBreakProtect", 1);  // the shield stops the whole hit that breaks it
  EXPECT_EQ(hit(20, 30), (Left{.lostHP = 0, .shield = 0}));
  EXPECT_EQ(broken->count, 3);  // each time that a shield of 20 has become 0
}

// A shield below 0 would add to the damage of the next hit.
TEST_F(CombatTest, ARevivedHeroHasNoShieldIfDebuffsTakeAllOfIt) {
  CEntityData& own = *Hero().DataEntity;
  ChangeAttribute(Hero(), "ShieldMax", -own.GetMaxShield() - 5);
  own.ReviveShieldValeToMax();
  EXPECT_EQ(own.CurrentShield, 0);
}

TEST_F(CombatTest, HpRiseWithTheirMaximumAndAreLimitedToIt) {
  CEntityData& own = *Hero().DataEntity;
  own.attribute->Excute("HPMax%", 50 * percent);
  const int64_t max = own.MaxHP, wounds = 60;
  EXPECT_EQ(own.CurrentHP, max);
  own.CurrentHP = max - wounds;
  own.attribute->Excute("HPMax", 100);
  EXPECT_EQ(own.MaxHP, max + 150);  // the 50 % count for them, too
  EXPECT_EQ(own.CurrentHP, own.MaxHP - wounds);
  own.attribute->Excute("HPMax", -100);
  EXPECT_EQ(own.CurrentHP, max);
}

// Buffs that lower the maximum HP and energy for a while.
struct LowerMaximum : CombatTest {
  CEntityData& own = *Hero().DataEntity;
  struct Life {
    int64_t hp, max;
    bool operator==(const Life&) const = default;
  };
  Life Read() const { return {own.CurrentHP, own.MaxHP}; }
  LowerMaximum() { ChangeAttribute(Hero(), "HPMax", 800 - own.MaxHP); }
  void Begin(int buff, std::string_view change) {
    AddToSampleGame(BuffRow(buff, {{"sAttributes", change}}));
    GiveBuff(Hero(), buff);
  }
  void End(int buff) { Hero().RemoveBuff(buff); }
  static constexpr int first = 9101, second = 9102;
};

TEST_F(LowerMaximum, GivesBackWhatItHasCutOffAndNoMore) {
  const struct {
    int64_t hp;
    const char* change;
    Life during;
  } cases[] = {{800, "HPMax - 400", {400, 400}}, {500, "HPMax - 400", {400, 400}}, {100, "HPMax - 400", {100, 400}},
               {800, "HPMax - 799", {1, 1}},     {800, "HPMax - 900", {1, 1}},     {100, "HPMax% - 120", {1, 1}}};
  int buff = first;
  for (const auto& [hp, change, during] : cases) {
    SCOPED_TRACE(testing::Message() << hp << " HP, " << change);
    own.CurrentHP = hp;
    Begin(++buff, change);
    EXPECT_EQ(Read(), during);
    End(buff);
    EXPECT_EQ(Read(), (Life{hp, 800}));
  }
  own.CurrentMP = 1;
  Begin(first, "MPValueMax - 99999");
  End(first);
  EXPECT_EQ(own.CurrentMP, 1);
}

TEST_F(LowerMaximum, LeavesAHeroWithAllHisHpWhateverElseChangesHisMaximum) {
  Begin(first, "HPMax% - 50");
  ChangeAttribute(Hero(), "HPMax", 100);  // a talent
  Begin(second, "HPMax - 200");
  End(first);
  EXPECT_EQ(Read(), (Life{700, 700}));
  End(second);
  EXPECT_EQ(Read(), (Life{900, 900}));
}

TEST_F(LowerMaximum, ComesBackStepByStepWithTheLevelsOfTheBuff) {
  constexpr int levels = 9103;
  AddToSampleGame(BuffRow(levels, {{"iOverType", withLevels},
                                   {"sOverTypeData", "5|1|1|0|0"},  // 5 levels, 1 more with each dose
                                   {"sAttributes", "(HPMax - 100):*:BuffLv"}}));
  own.CurrentHP = 650;
  for (const Life expected : {Life{650, 700}, Life{600, 600}, Life{500, 500}}) {
    GiveBuff(Hero(), levels);
    EXPECT_EQ(Read(), expected);
  }
  Hero().GetBuffByID(levels)->DecreaseLevel();
  EXPECT_EQ(Read(), (Life{500, 600}));  // before the buff, he lacked 150 HP, and now 100 of them again
  End(levels);
  EXPECT_EQ(Read(), (Life{650, 800}));
}

TEST_F(CombatTest, ABuffRepeatsItsEffectsUntilItsTimeIsUp) {
  GiveBuff(*enemy, bleeding);
  run.Step(4s);
  EXPECT_EQ(LostHP(*enemy), 3 * 50);
  EXPECT_EQ(enemy->GetBuffByID(bleeding), nullptr);
}

// A quick gun gives its buff more often than the buff hurts.
TEST_F(CombatTest, ABuffAlsoHurtsWhileItIsGivenAgainAndAgain) {
  for (int i = 0; i < 4; ++i) {
    for (const int buff : {bleeding, sting}) GiveBuff(*enemy, buff);
    run.Step(530ms);  // 8 frames
  }
  EXPECT_EQ(LostHP(*enemy), 2 * 50 + 4 * 7);
}

TEST_F(CombatTest, ABuffTakesNothingForTheTimeBeforeItBegins) {
  GiveBuff(*enemy, slowPoison);
  run.Step(2.9s);
  EXPECT_EQ(LostHP(*enemy), 0);
  run.Step(200ms);
  EXPECT_EQ(LostHP(*enemy), 50);
  GiveBuff(*enemy, slowPoison);  // it begins once more, also after 2 s
  run.Step(6s);
  EXPECT_EQ(LostHP(*enemy), 50 + 3 * 50);
}

TEST_F(CombatTest, ABuffCanHurtOnceByAFormula) {
  GiveBuff(*enemy, curse);
  run.Step(1.5s);
  EXPECT_EQ(LostHP(*enemy), 300);
}

TEST_F(CombatTest, ABonusForAnElementRaisesDamageButNotHeals) {
  for (const auto* const bonus : {"Att_Fire_Add", "Att_Element_Add"}) ChangeAttribute(Hero(), bonus, 10);
  enemy->SetHPValue(100);
  run.World().SendBuff(enemy.Get(), &Hero(), warmth);
  EXPECT_EQ(enemy->HPValue(), 100 + 5);
  run.World().SendBuff(enemy.Get(), &Hero(), burn);
  EXPECT_EQ(enemy->HPValue(), 100 + 5 - (12 + 10 + 10));
}

TEST_F(CombatTest, ADebuffOfTheDamageByAnElementTurnsNoneIntoAHeal) {
  for (const auto& [bonus, value] : {std::pair{"Att_Fire_Add", -20}, {"Att_Element_Add%", -150 * percent}}) {
    ChangeAttribute(Hero(), bonus, value);
    enemy->SetHPValue(100);
    run.World().SendBuff(enemy.Get(), &Hero(), burn);
    EXPECT_EQ(enemy->HPValue(), 100) << bonus;
    ChangeAttribute(Hero(), bonus, -value);
  }
}

TEST_F(CombatTest, ResistanceToAnElementLeavesOneHpOfDamageAndAllHeals) {
  for (const auto& [resistance, value] : {std::pair{"Att_Fire_Resist", 20}, {"Att_Fire_Resist%", 150 * percent}}) {
    ChangeAttribute(*enemy, resistance, value);
    enemy->SetHPValue(100);
    GiveBuff(*enemy, burn);
    EXPECT_EQ(enemy->HPValue(), 100 - 1) << resistance;
    GiveBuff(*enemy, warmth);
    EXPECT_EQ(enemy->HPValue(), 100 - 1 + 5) << resistance;
    ChangeAttribute(*enemy, resistance, -value);
  }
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
  run.Step(2.5s);
  EXPECT_EQ(LostHP(*enemy), 5 + 7 + 5);  // the third hit ends the buff
  EXPECT_EQ(enemy->GetBuffByID(poison), nullptr);
  EXPECT_EQ(Attributes(*enemy).AttackValue.Value(), attack);
}

TEST_F(CombatTest, ABuffThatStaysAtItsLowestLevelTakesNoMoreThanItGave) {
  const int64_t attack = Attributes(*enemy).AttackValue.Value();
  GiveBuff(*enemy, fury);
  EXPECT_EQ(Attributes(*enemy).AttackValue.Value(), attack + 10);
  run.Step(2.1s);  // two hits
  EXPECT_EQ(enemy->GetBuffByID(fury)->Level(), 0);
  EXPECT_EQ(Attributes(*enemy).AttackValue.Value(), attack);
  GiveBuff(*enemy, fury);
  EXPECT_EQ(Attributes(*enemy).AttackValue.Value(), attack + 10);
}

TEST_F(CombatTest, ABuffThatKillsItsOwnerTakesTheAttackThatItGaveBackOnce) {
  const int64_t attack = Attributes(*enemy).AttackValue.Value();
  for (int i = 0; i < 3; ++i) GiveBuff(*enemy, poison);
  enemy->DataEntity->CurrentHP = 3;
  run.Step(1.1s);
  EXPECT_TRUE(enemy->IsDead());
  run.Step(4s);  // the buff would have ended by itself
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
}

TEST_F(CombatTest, ABuffThatHasNotStunnedAnImmuneMonsterEndsNoOtherStun) {
  CEntityData& own = *enemy->DataEntity;
  own.attribute->Excute("DizzyImmune", 1);
  GiveBuff(*enemy, stun);
  EXPECT_EQ(own.DizzyCount, 0);
  own.attribute->Excute("DizzyImmune", -1);
  LevelRun::Stun(*enemy);  // without a buff
  run.Step(1.5s);          // the buff has ended by then
  EXPECT_EQ(own.DizzyCount, 1);
}

TEST_F(CombatTest, TheShieldRecoversLaterAfterAHeal) {
  CEntityData& own = *Hero().DataEntity;
  constexpr int never = 0, later = 20;
  const auto framesToRecovery = [&](int frameOfSecondHeal) {
    own.CurrentShield = 0;
    run.World().SendRecover(&Hero(), 1);  // begins the wait
    for (int frame = 1; frame < 200; ++frame) {
      if (frame == frameOfSecondHeal) run.World().SendRecover(&Hero(), 1);
      run.Step();
      if (own.CurrentShield > 0) return frame;
    }
    return 0;
  };
  const int usual = framesToRecovery(never);
  EXPECT_GT(usual, later);
  EXPECT_GT(usual, own.recoveShield->cfg_OutTimeBattle / LogicFrameDelta);
  EXPECT_EQ(framesToRecovery(later), usual + later - 1);  // the wait begins again before this frame
}

TEST_F(CombatTest, AMonsterFallsWhenAStunningHitKillsIt) {
  enemy->SetHPValue(1);
  Fire(stunShot);
  ASSERT_TRUE(run.StepUntil([&] { return enemy->IsDead(); }, 2s));
  run.Step(3);
  EXPECT_EQ(enemy->AnimComp->AniFSMMachine->CurStateName(), "Dead");  // and not "Dizzy"
}

TEST_F(CombatTest, AHeroKeepsTheHpOfABuffThatHasEnded) {
  Player& hero = Hero();
  hero.SetHPValue(hero.HPMaxValue() - 50);
  const int shield = hero.DataEntity->CurrentShield;
  GiveBuff(hero, tonic);
  run.Step(600ms);
  EXPECT_EQ(hero.GetBuffByID(tonic), nullptr);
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
  EXPECT_EQ(LostHP(*enemy), 10 + 10 + 7);  // the leap also strikes the victim
  EXPECT_EQ(LostHP(*beside), 7);
  EXPECT_EQ(LostHP(*away), 0);
  EXPECT_EQ(LostHP(Hero()), 0);
}

TEST_F(CombatTest, LightningDoesNotLeapToAHiddenMonster) {
  const auto beside = AddTarget({1, 0, 2});
  ChangeAttribute(Hero(), "ThunderEffect%", 100 * percent);
  for (const bool isHidden : {true, false}) {
    beside->SetHide(isHidden);
    run.World().SendBuff(enemy.Get(), &Hero(), lightning);
    EXPECT_EQ(LostHP(*beside) == 0, isHidden);
  }
}

TEST_F(CombatTest, FrostStunsAgainAtItsInterval) {
  // Times are in ms. Each stun takes 5 HP.
  Hero().DataEntity->mIceExtraData = {.mInterval = 1500, .mDizzyTime = 500, .mFormuStr = "HP - 0/5"};
  run.World().SendBuff(enemy.Get(), &Hero(), frost);
  std::string stuns;  // '#': stunned; '.': free
  for (int frame = 0; frame < 60; ++frame) {
    run.Step();
    const char now = enemy->DataEntity->DizzyCount > 0 ? '#' : '.';
    if (stuns.empty() || stuns.back() != now) stuns += now;
  }
  EXPECT_EQ(stuns, ".#.#.");  // after 1.5 s and 3 s
  EXPECT_EQ(LostHP(*enemy), 2 * 5);
}

TEST_F(CombatTest, ResistanceShortensOnlyNegativeBuffs) {
  ChangeAttribute(*enemy, "DebuffResist%", 25 * percent);
  EXPECT_NEAR(GiveBuffAndGetItsSeconds(*enemy, chill), 4 * 0.75, 1e-5);
  EXPECT_EQ(GiveBuffAndGetItsSeconds(*enemy, killingSpree), 1);
}

TEST_F(CombatTest, IceLastsHalfAsLongOnABoss) {
  const auto boss = AddBoss();
  EXPECT_EQ(GiveBuffAndGetItsSeconds(*enemy, chill), 4);
  EXPECT_EQ(GiveBuffAndGetItsSeconds(*boss, chill), 2);
  EXPECT_EQ(GiveBuffAndGetItsSeconds(*boss, bleeding), 3.5);
}

// --- buffs with a script

TEST_F(CombatTest, ABuffRefillsAShareOfTheMissingEnergy) {
  CEntityData& own = *Hero().DataEntity;
  own.CurrentMP = own.MpMax - 60;
  GiveBuff(Hero(), refill);  // does nothing without an argument
  EXPECT_EQ(own.CurrentMP, own.MpMax - 60);
  Hero().RemoveBuff(refill);
  constexpr int divisor = 1000;  // counts in thousandths, so the buff divides by 1
  GiveBuff(Hero(), refill, {divisor});
  EXPECT_EQ(own.CurrentMP, own.MpMax - 60 + 18);  // 30 % of the missing 60
}

TEST_F(CombatTest, ABuffRemovesOnlyNegativeBuffs) {
  GiveBuff(Hero(), bleeding);
  GiveBuff(Hero(), fullArmour);
  GiveBuff(Hero(), cleansing);
  EXPECT_EQ(Hero().GetBuffByID(bleeding), nullptr);
  EXPECT_NE(Hero().GetBuffByID(fullArmour), nullptr);
}

TEST_F(CombatTest, AKillByItsOwnerProlongsABuff) {
  const auto other = AddTarget({3, 0, 0});
  GiveBuff(Hero(), killingSpree);
  const FP end = Hero().GetBuffByID(killingSpree)->EndTime();
  LevelRun::Kill(*other);  // by nobody
  EXPECT_EQ(Hero().GetBuffByID(killingSpree)->EndTime(), end);
  enemy->BeHit({.src = Hero().Body(), .num = 400000});  // kills
  EXPECT_EQ(Hero().GetBuffByID(killingSpree)->EndTime() - end, FP(1) / 2);
}

TEST_F(CombatTest, ABuffInfectsTheEnemiesNearby) {
  const auto away = AddTarget({0, 0, -5});
  GiveBuff(Hero(), contagion);
  EXPECT_NE(enemy->GetBuffByID(failedStun), nullptr);
  EXPECT_EQ(LostHP(*enemy), 3);
  EXPECT_EQ(LostHP(*away), 0);
}

TEST_F(CombatTest, ABuffMultipliesItsDamageByItsArgument) {
  GiveBuff(*enemy, shock, {2});
  EXPECT_EQ(LostHP(*enemy), 2 * 4);
}

TEST_F(CombatTest, ABuffStrengthensATalent) {
  Player& hero = Hero();
  constexpr int steadfast = 2110;  // heavy hits do 20 % less damage
  hero.AddPassiveSkill(steadfast);
  const int heavyHit = int(hero.HPMaxValue() * 8 / 10);
  const auto lostByHeavyHit = [&] {
    Heal(hero);
    hero.DataEntity->CurrentShield = 0;
    SendHit(hero, MakeHit(EAttackSource::eSkill, heavyHit, enemy.Get()));
    return double(LostHP(hero));
  };
  EXPECT_NEAR(lostByHeavyHit(), heavyHit * 0.8, 1);
  GiveBuff(hero, moreSteadfast);  // now 90 % less
  EXPECT_NEAR(lostByHeavyHit(), heavyHit * 0.1, 1);
}

TEST_F(CombatTest, UnknownBuffsAndAttributesAreLogged) {
  constexpr int unknown = 9999;
  ErrorLog log;
  GiveBuff(Hero(), unknown);
  Hero().DataEntity->ExcuteAttributes("Atack + 10");
  EXPECT_THAT(log.Take(),
              ElementsAre("add buff error for buffID :9999", "[CEntityData] nobody knows the attribute Atack"));
}

// --- experience

TEST_F(CombatTest, ADebuffTakesNoExperienceAway) {
  CEntityData& own = *Hero().DataEntity;
  own.ExcuteAttributes("ExpGet%", -120 * percent);
  own.ExcuteAttributes("Exp", 50);
  EXPECT_EQ(own.ExpAdd, 0);
}

TEST_F(CombatTest, TheExperienceOfAFightCountsWhenTheRoomIsPassed) {
  CEntityData& own = *Hero().DataEntity;
  const auto experienceFrom = [](int level) { return CDTMgr::Instance().DT_Exp_Exp.GetItemByID(level)->iExp; };
  const int level = own.Level, maxLevel = own.MaxLevel;
  run.Step();
  run.Take<LMEvent_UpdateExpAdd>();                                   // forgets those of the start
  own.AddExp(experienceFrom(level) + experienceFrom(level + 1) + 1);  // two levels, and 1 more
  EXPECT_EQ(own.Level, level);
  run.Map().GetCurRoomInstance()->SetRoomState(ERoomState::ePassed);
  run.Map().DispatchEvent(QVMapEvent::PassRoom, 0, {});
  EXPECT_EQ(own.Level, level + 2);
  EXPECT_EQ(own.Exp, 1);
  EXPECT_EQ(own.MaxLevel, maxLevel + 2);

  run.Step(1.5s);                                          // the windows for the choice of talents open after 1 s
  EXPECT_EQ(run.Take<LMEvent_UpdateExpAdd>().size(), 3u);  // two full levels, and the rest
  const auto choices = run.Take<LMEvent_ShowChoose>();
  ASSERT_EQ(choices.size(), 2u);
  // The windows show the level that the hero has when they open, and one more.
  for (const auto& choice : choices) EXPECT_EQ(choice.curLevel, level + 3);
}

// The window would cover all buttons. The hero may have run on within the second before it opens.
TEST(Experience, BringsTheChoicesOfTalentsAfterTheFight) {
  LevelRun run;
  run.Step(2);
  Player& hero = run.Hero();
  CEntityData& own = *hero.DataEntity;
  const auto gainLevel = [&] { own.AddExp(CDTMgr::Instance().DT_Exp_Exp.GetItemByID(own.Level)->iExp); };
  const auto countChoices = [&] { return run.Take<LMEvent_ShowChoose>().size(); };
  run.stick = {0, -1};
  run.StepUntil([&] { return run.Map().GetEntityRoomIndex(hero.Position()) == -1; });  // he is in the doorway
  gainLevel();
  gainLevel();
  run.EnterHall();
  run.Step(1s);
  LevelRun::Kill(hero);
  run.Step(1s);
  EXPECT_TRUE(hero.IsDead());
  hero.ReviveInAlone();
  run.Step(3s);
  gainLevel();  // counts after the fight
  EXPECT_EQ(countChoices(), 0u);

  const CRoomInstance& hall = *run.Map().GetCurRoomInstance();
  run.StepUntil([&] {
    for (const auto& monster : hall.GetCurRoomMonsters()) LevelRun::Kill(*monster);
    return hall.RoomState() == ERoomState::ePassed;
  });
  run.Step();
  EXPECT_EQ(countChoices(), 2u);
  run.Step(1s);
  EXPECT_EQ(countChoices(), 1u);
}

}  // namespace
