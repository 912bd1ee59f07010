// Hits, buffs and food, on a hero and a target that stands still.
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

using testing::ElementsAre;

namespace {

constexpr int shot = 9900001, harmless = 9900002;

// Times are in ms. "HP - 1000/50" takes 50 HP each second. sOverTypeData begins with the highest level of a buff, and
// ends with the buff that follows at that level.
constexpr const char* rows = R"(
[Weapon_weapon]
iWeaponID  iAttack  sDistance  sSpeed  iTrigHurt
9900001    10       40         1       1
9900002    10       40         1       0

[Weapon_weapon]
iWeaponID  iAttack  sDistance  sSpeed  iTrigHurt  iDebuffID
9900003    10       40         1       1          9005

[Buff_alone]
iID   iBuffID  iOverType  iBuffType  iDizzyChance  iBuffNewType  sAttribute   sFirstEffects                                         sEffects  iTime  sScriptID  sArgs
9011  9011     1          0          0             2             Att_Thunder  "SelfFixedDamage - 10|OtherFixedDamage - 7|Range + 3"  ""        500    ""         ""
9012  9012     0          0          100           2             ""           ""                                                    ""        4100   Freeze     ""
9013  9013     0          0          0             2             Att_Ice      ""                                                    ""        4000   ""         ""

[Buff_alone]
iID   iBuffID  iOverType  sOverTypeData  iBuffType  iDizzyChance  iBuffNewType  sAttributes                           sFirstEffects  sEffects                   iTime  sScriptID         sArgs
9001  9001     0          ""             0          0             2             ""                                    ""             "HP - 1000/50"             3500   ""                ""
9002  9002     2          5|1|1|0|0      0          0             2             "Attack + 10"                         ""             "HP - 1000/5|HP - 1000/7"  0      ""                ""
9003  9003     2          3|1|1|0|9004   0          0             1             "(Defence + 10):*:BuffLv"             ""             ""                         0      ""                ""
9004  9004     0          ""             0          0             1             ""                                    ""             ""                         0      ""                ""
9005  9005     1          ""             1          100           2             ""                                    ""             ""                         1000   ""                ""
9006  9006     1          ""             1          0             2             ""                                    "HP - 3"       ""                         1000   ""                ""
9007  9007     0          ""             0          0             1             ""                                    ""             ""                         0      RecoverPercentMP  30
9008  9008     0          ""             0          0             3             ""                                    ""             ""                         0      RemoveBuffType    2
9009  9009     0          ""             0          0             1             ""                                    ""             ""                         1000   KillContinue      500
9010  9010     0          ""             0          0             1             ""                                    ""             "(100 * 2 + Lv):500"       700    ""                ""
9101  9101     0          ""             0          0             1             "HPRecover + 1000/5"                  ""             ""                         10000  ""                ""
9102  9102     0          ""             0          0             1             "HPRecover + 5"                       ""             ""                         500    ""                ""
9103  9103     0          ""             0          0             1             "AttackValue + 30"                    ""             ""                         5000   ""                ""

[Buff_alone]
iID   iBuffID  iOverType  iBuffType  iBuffNewType  sFirstEffects  iTime  sScriptID    sArgs      sArgsContent
9014  9014     0          0          1             "HP - 0"       1000   Range        4000|9006  ""
9015  9015     0          0          2             "HP - 4"       1000   Thunder      ""         ""
9016  9016     0          0          1             ""             1000   ModifySkill  ""         2110|2210|1|90
)";

struct CombatTest : ArenaTest {
  Ref<MonsterEntity> enemy;

  CombatTest() : ArenaTest(rows), enemy(AddTarget({0, 0, 3})) {
    ChangeAttribute(*enemy, "HPMax%",
                    -Attributes(*enemy).HPValuePercent.ValuePercent());  // takes the bonus for teams away
  }
  CAttackData MakeHit(EAttackSource kind, int value, Entity* source = nullptr) {
    return WorldMgr::GetHitStruct({.source = Ref(source), .attack_Before = value, .sourcetype = kind});
  }
  void SendHit(Entity& to, const CAttackData& hit) { to.ExeCmd(GameBattleActType::EBattle_Action_Hitted_Once, hit); }
  void GiveBuff(Entity& to, int buff, std::vector<FP> args = {}) { run.World().SendBuff(&to, nullptr, buff, args); }
};

TEST_F(CombatTest, ComputesDamageFromTheAttributesOfBothSides) {
  CEntityData& own = *enemy->DataEntity;
  const auto real = [&](const CAttackData& hit) { return own.GetHurt(hit).attack_Real; };
  ChangeAttribute(*enemy, "TrapHittedReduce", 10);
  EXPECT_EQ(real(MakeHit(EAttackSource::eTrap, -3)), -1);  // each hit takes at least 1 HP
  ChangeAttribute(*enemy, "Att_Element_Resist", 20);
  ChangeAttribute(*enemy, "Att_Element_Resist%", 5000);
  EXPECT_EQ(real(MakeHit(EAttackSource::eSkill, -100)), -39);  // half of 100 - 20; 50 % is a little more than 0.5

  Player& hero = Hero();
  const CAttackData body = MakeHit(EAttackSource::eBody, -100, &hero);
  ChangeAttribute(hero, "CritRate%", -20000);
  EXPECT_EQ(real(body), -100);
  ChangeAttribute(hero, "HitToQualitySmall", 10);
  ChangeAttribute(hero, "HitToQualitySmall%", 5000);
  ChangeAttribute(hero, "HitToQualityBig", 1000);  // the target is small
  EXPECT_EQ(real(body), -165);                     // 100 + 10, and 50 % more
  ChangeAttribute(*enemy, "BodyHittedReduce", 65);
  EXPECT_EQ(real(body), -100);
  ChangeAttribute(hero, "CritSuperRate%", 10001);
  ChangeAttribute(hero, "CritSuperValue%", 10000);
  const CAttackData crit = own.GetHurt(body);
  EXPECT_EQ(crit.type, EAttackType::Crit);
  EXPECT_LT(crit.attack_Real, -200);
  ChangeAttribute(*enemy, "BlockRate%", 10001);
  const CAttackData block = own.GetHurt(body);
  EXPECT_EQ(block.type, EAttackType::Block);
  EXPECT_GT(block.attack_Real, crit.attack_Real);

  ChangeAttribute(*enemy, "MissRate%", 10000);  // one in twenty still hits
  int misses = 0;
  for (int i = 0; i < 400; ++i) misses += own.GetHurt(body).type == EAttackType::Miss;
  EXPECT_GT(misses, 350);
  EXPECT_LT(misses, 400);
}

TEST_F(CombatTest, ChangesTheDamageOfABulletByItsWayAndItsDistance) {
  ChangeAttribute(Hero(), "CritRate%", -20000);
  const auto hit = [&](int id, auto prepare) {
    Heal(*enemy);
    const auto bullet = Fire(id);
    bullet->DataMgr().RunningAtkData->SetAttack(100);
    prepare(bullet->DataMgr());
    bullet->TrigHurt(*enemy);
    bullet->DisposeAll();
    return LostHP(*enemy);
  };
  const auto nothing = [](CBulletDataMgr&) {};
  EXPECT_EQ(hit(shot, nothing), 100);
  ChangeAttribute(Hero(), "BulletEjectCeof%", 1000);  // with the -30 % that all have, 20 % less damage after each leap
  EXPECT_EQ(hit(shot, [](CBulletDataMgr& data) { data._ArrowEjectCnt = 1; }), 79);  // 20 % is a little more than 0.2
  EXPECT_EQ(hit(shot, [](CBulletDataMgr& data) { data._ArrowEjectCnt = 3; }), 51);

  ChangeAttribute(Hero(), "DistanceAttackValue%", 5000);
  ChangeAttribute(Hero(), "DistanceAttackValueDis", 6);
  EXPECT_EQ(hit(shot, nothing), 126);  // at half of this distance, half of the bonus
  ChangeAttribute(Hero(), "DistanceAttackValueDis", -3);
  EXPECT_EQ(hit(shot, nothing), 100);
  ChangeAttribute(Hero(), "DistanceAttackValueDis", -3);
  EXPECT_EQ(hit(shot, nothing), 201);  // with a distance of 0, the bonus counts twice

  const auto felt = Make<EventCount>(*enemy, EntityEvent::Hitted);
  EXPECT_EQ(hit(harmless, nothing), 0);
  EXPECT_EQ(felt->count, 1);

  ChangeAttribute(Hero(), "KillMonsterLessHP%", 10001);
  ChangeAttribute(Hero(), "KillMonsterLessHPRatio%", 10001);
  hit(shot, nothing);
  EXPECT_TRUE(enemy->IsDead());
}

TEST_F(CombatTest, GivesTheDebuffOfABulletEvenWhenItMisses) {
  ChangeAttribute(*enemy, "MissRate%", 10000);
  const auto missed = Make<EventCount>(*enemy, EntityEvent::Miss);
  Fire(9900003)->TrigHurt(*enemy);
  ASSERT_EQ(missed->count, 1);
  EXPECT_EQ(LostHP(*enemy), 0);
  EXPECT_TRUE(enemy->GetBuffByID(9005));
}

TEST_F(CombatTest, RestoresTheAttackersAttributesAfterABoostedHit) {
  CAttributeBase& own = Attributes(Hero());
  ChangeAttribute(Hero(), "CritRate%", -20000);
  ChangeAttribute(Hero(), "HitVampire%", 1000);  // AttributeTo() wouldn't restore it
  const int64_t vampire = own.HitVampireResult;
  CAttackData hit = MakeHit(EAttackSource::eBullet, -100, &Hero());
  hit.bulletdata = std::make_shared<CAttackBulletData>();
  hit.bulletdata->goodCfg =
      std::make_shared<std::vector<GoodData>>(1, CDT_Goods_Goods::GetGoodData("HitToGround + 20"));
  EXPECT_EQ(enemy->DataEntity->GetHurt(hit).attack_Real, -120);
  hit.bulletdata->goodCfg = nullptr;
  Hero().DataEntity->mTargetAttrData.Init({"2", "HitToGround + 10;HitVampire + 5"});
  std::vector<int64_t> hurts;
  for (int i = 0; i < 4; ++i) hurts.push_back(enemy->DataEntity->GetHurt(hit).attack_Real);
  EXPECT_THAT(hurts, ElementsAre(-100, -100, -110, -110));
  EXPECT_EQ(own.HitToGround.Value(), 0);
  EXPECT_EQ(own.HitVampireResult, vampire);
}

TEST_F(CombatTest, ReflectsDamageOnceAndNeverKillsByANegativeHeal) {
  Player& hero = Hero();
  ChangeAttribute(hero, "CritRate%", -20000);
  hero.DataEntity->CurrentShield = 0;
  ChangeAttribute(*enemy, "ReboundHit", 7);
  ChangeAttribute(hero, "ReboundHit", 7);
  SendHit(*enemy, MakeHit(EAttackSource::eBody, -10, &hero));
  EXPECT_EQ(LostHP(*enemy), 10);
  EXPECT_EQ(LostHP(hero), 7);

  hero.DataEntity->CurrentHP = 200;
  hero.DataEntity->ExcuteAttributes("HPRecover", -500);
  EXPECT_EQ(hero.HPValue(), 1);
  hero.DataEntity->ExcuteAttributes("HPRecoverFixed%", 1000);
  EXPECT_EQ(hero.HPValue(), 1 + (hero.HPMaxValue() + 9) / 10);

  enemy->DataEntity->CurrentHP = 100000;
  enemy->DataEntity->ExcuteAttributes("HPRecover%", 5000);
  EXPECT_EQ(enemy->HPValue(), 250000);

  enemy->DataEntity->UpdateInvincible(true);
  SendHit(*enemy, MakeHit(EAttackSource::eTrap, -10));
  EXPECT_EQ(enemy->HPValue(), 250000);
  run.World().SendRecover(enemy.Get(), 10);
  EXPECT_EQ(enemy->HPValue(), 250010);
}

TEST_F(CombatTest, TakesDamageOffTheShieldBeforeTheHp) {
  CEntityData& own = *Hero().DataEntity;
  const auto broken = Make<EventCount>(Hero(), EntityEvent::ShieldBreak);
  const auto rest = [&](int shield, int damage) {
    own.CurrentShield = shield;
    return std::pair(own.ChangeShieldValue(damage, false), own.CurrentShield);
  };
  EXPECT_EQ(rest(20, 30), std::pair(10, 0));
  EXPECT_EQ(rest(20, 20), std::pair(0, 0));
  EXPECT_EQ(rest(20, 5), std::pair(0, 15));
  EXPECT_EQ(rest(0, 5), std::pair(5, 0));
  own.attribute->Excute("ShieldBreakProtect", 1);
  EXPECT_EQ(rest(20, 30), std::pair(0, 0));
  EXPECT_EQ(broken->count, 4);
}

TEST_F(CombatTest, ChangesTheHpWithTheirMaximum) {
  CEntityData& own = *Hero().DataEntity;
  own.attribute->Excute("HPMax%", 5000);
  const int64_t max = own.MaxHP;
  EXPECT_EQ(own.CurrentHP, max);
  own.attribute->Excute("HPMax", 100);
  EXPECT_EQ(own.MaxHP, max + 150);
  EXPECT_EQ(own.CurrentHP, own.MaxHP);
  own.attribute->Excute("HPMax", -100);
  EXPECT_EQ(own.CurrentHP, max);
}

TEST_F(CombatTest, RepeatsTheEffectsOfABuffUntilItsTimeIsUp) {
  GiveBuff(*enemy, 9001);
  run.Step(60);
  EXPECT_EQ(LostHP(*enemy), 150);  // three times 50 in 3.5 s
  EXPECT_EQ(enemy->GetBuffByID(9001), nullptr);
  GiveBuff(*enemy, 9010);  // a formula: 100 × (2 + 1), once in 0.7 s
  run.Step(20);
  EXPECT_EQ(LostHP(*enemy), 450);
}

TEST_F(CombatTest, LowersABuffByALevelWithEachOfItsHits) {
  const int64_t attack = Attributes(*enemy).AttackValue.Value();
  for (int i = 0; i < 3; ++i) GiveBuff(*enemy, 9002);
  EXPECT_EQ(enemy->GetBuffByID(9002)->Level(), 3);
  EXPECT_EQ(Attributes(*enemy).AttackValue.Value(), attack + 10);
  run.Step(17);
  EXPECT_EQ(LostHP(*enemy), 12);
  ASSERT_NE(enemy->GetBuffByID(9002), nullptr);
  EXPECT_EQ(enemy->GetBuffByID(9002)->Level(), 1);
  run.Step(40);
  EXPECT_EQ(LostHP(*enemy), 17);
  EXPECT_EQ(enemy->GetBuffByID(9002), nullptr);
  EXPECT_EQ(Attributes(*enemy).AttackValue.Value(), attack);

  for (int i = 0; i < 3; ++i) GiveBuff(*enemy, 9002);
  enemy->DataEntity->CurrentHP = 3;
  run.Step(17);
  EXPECT_TRUE(enemy->IsDead());
  run.Step(60);  // the buff takes its attack back only once
  EXPECT_EQ(Attributes(*enemy).AttackValue.Value(), attack);
}

TEST_F(CombatTest, GivesTheNextBuffWhenABuffReachesItsHighestLevel) {
  GiveBuff(*enemy, 9003);
  GiveBuff(*enemy, 9003);
  EXPECT_EQ(Attributes(*enemy).DefenceValue.Value(), 20);
  GiveBuff(*enemy, 9003);
  EXPECT_EQ(Attributes(*enemy).DefenceValue.Value(), 0);
  EXPECT_NE(enemy->GetBuffByID(9004), nullptr);
  GiveBuff(*enemy, 9003);  // no new level while the enemy has the next buff
  EXPECT_EQ(enemy->GetBuffByID(9003)->Level(), 0);
}

TEST_F(CombatTest, StaysStunnedUntilTheLastStunEnds) {
  CEntityData& own = *enemy->DataEntity;
  GiveBuff(*enemy, 9005);
  run.Step(8);
  GiveBuff(*enemy, 9005);
  GiveBuff(*enemy, 9006);  // a chance of 0 %: this buff hurts, but doesn't stun
  EXPECT_EQ(own.DizzyCount, 2);
  EXPECT_EQ(LostHP(*enemy), 3);
  run.Step(9);
  EXPECT_EQ(own.DizzyCount, 1);
  run.Step(10);
  EXPECT_EQ(own.DizzyCount, 0);
  own.attribute->Excute("DizzyImmune", 1);
  GiveBuff(*enemy, 9005);
  EXPECT_EQ(own.DizzyCount, 0);
  own.attribute->Excute("DizzyImmune", -1);
  own.UpdateDizzy(1);  // a stun that no buff ends
  run.Step(20);
  EXPECT_EQ(own.DizzyCount, 1);
}

TEST_F(CombatTest, DelaysTheShieldsRecoveryAfterAHealToo) {
  CEntityData& own = *Hero().DataEntity;
  own.CurrentShield = 0;
  const int wait = own.recoveShield->cfg_OutTimeBattle / LogicFrameDelta;  // frames
  run.Step(wait - 5);
  run.World().SendRecover(&Hero(), 1);
  run.Step(wait - 5);
  EXPECT_EQ(own.CurrentShield, 0);
  EXPECT_TRUE(run.StepUntil([&] { return own.CurrentShield > 0; }));
}

TEST_F(CombatTest, FallsWhenAStunningHitKills) {
  enemy->SetHPValue(1);
  ChangeAttribute(Hero(), "HitRate%", 10000);
  Fire(9900003);
  ASSERT_TRUE(run.StepUntil([&] { return enemy->IsDead(); }, 30));
  run.Step(3);
  EXPECT_EQ(enemy->AnimComp->AniFSMMachine->CurStateName(), "Dead");
}

TEST_F(CombatTest, KeepsTheHealedHpWhenTheBuffEnds) {
  Player& hero = Hero();
  hero.SetHPValue(hero.HPMaxValue() - 50);
  const int shield = hero.DataEntity->CurrentShield;
  GiveBuff(hero, 9102);
  run.Step(10);
  EXPECT_EQ(hero.GetBuffByID(9102), nullptr);
  EXPECT_EQ(LostHP(hero), 45);
  EXPECT_EQ(hero.DataEntity->CurrentShield, shield);
}

TEST_F(CombatTest, LeapsWithLightningOnlyToTheVictimsTeam) {
  const auto beside = AddTarget({1, 0, 2}), away = AddTarget({-3, 0, -3});
  Hero().SetPosition(middle + TSVector{0, 0, 2});
  const auto strike = [&] { run.World().SendBuff(enemy.Get(), &Hero(), 9011); };
  strike();
  EXPECT_EQ(std::pair(LostHP(*enemy), LostHP(*beside)), std::pair(int64_t(10), int64_t(0)));
  ChangeAttribute(Hero(), "ThunderEffect%", 10000);
  strike();
  EXPECT_EQ(std::pair(LostHP(*enemy), LostHP(*beside)), std::pair(int64_t(27), int64_t(7)));
  EXPECT_EQ(std::pair(LostHP(*away), LostHP(Hero())), std::pair(int64_t(0), int64_t(0)));
}

TEST_F(CombatTest, StunsAgainAndAgainByTheFreezeScript) {
  Hero().DataEntity->mIceExtraData = {.mInterval = 1500, .mDizzyTime = 500, .mFormuStr = "HP - 0/5"};
  run.World().SendBuff(enemy.Get(), &Hero(), 9012);
  std::string stuns;
  for (int i = 0; i < 60; ++i) {
    run.Step();
    const char now = enemy->DataEntity->DizzyCount > 0 ? '#' : '.';
    if (stuns.empty() || stuns.back() != now) stuns += now;
  }
  EXPECT_EQ(stuns, ".#.#.#.");  // each second: 1500 ms count as 1 s
  EXPECT_EQ(LostHP(*enemy), 15);

  ChangeAttribute(*enemy, "DebuffResist%", 2500);
  GiveBuff(*enemy, 9013);
  const CBuffEffect& chill = *enemy->GetBuffByID(9013);
  EXPECT_NEAR((chill.EndTime() - chill.StartTime()).ToFloat(), 3, 1e-5);
}

TEST_F(CombatTest, RunsTheScriptsOfBuffsOnTheirOwner) {
  Player& hero = Hero();
  CEntityData& own = *hero.DataEntity;
  own.CurrentMP = own.MpMax - 60;
  GiveBuff(hero, 9007);
  EXPECT_EQ(own.CurrentMP, own.MpMax - 60);
  hero.RemoveBuff(9007);
  GiveBuff(hero, 9007, {1000});
  EXPECT_EQ(own.CurrentMP, own.MpMax - 42);

  GiveBuff(hero, 9001);
  GiveBuff(hero, 9004);
  GiveBuff(hero, 9008);  // removes negative buffs
  EXPECT_EQ(hero.GetBuffByID(9001), nullptr);
  EXPECT_NE(hero.GetBuffByID(9004), nullptr);

  GiveBuff(hero, 9009);
  const FP end = hero.GetBuffByID(9009)->EndTime();
  enemy->BeHit({.src = hero.GoLogic.Get(), .num = 400000});
  EXPECT_EQ(hero.GetBuffByID(9009)->EndTime() - end, FP(1) / 2);

  ErrorLog log;
  GiveBuff(hero, 9999);
  hero.DataEntity->ExcuteAttributes("Atack + 10");
  EXPECT_THAT(log.Take(),
              ElementsAre("add buff error for buffID :9999", "[CEntityData] nobody knows the attribute Atack"));
}

TEST_F(CombatTest, RunsTheScriptsOfBuffsOnEnemiesAndSkills) {
  Player& hero = Hero();
  const auto away = AddTarget({0, 0, -5});
  GiveBuff(hero, 9014);  // gives all enemies around him the buff 9006
  EXPECT_EQ(std::pair(LostHP(*enemy), LostHP(*away)), std::pair(int64_t(3), int64_t(0)));
  EXPECT_NE(enemy->GetBuffByID(9006), nullptr);

  GiveBuff(*enemy, 9015, {2});
  EXPECT_EQ(LostHP(*enemy), 3 + 8);

  constexpr int steadfast = 2110;  // a talent against heavy hits
  hero.AddPassiveSkill(steadfast);
  const auto blow = [&] {
    Heal(hero);
    SendHit(hero, MakeHit(EAttackSource::eSkill, int(-hero.HPMaxValue() * 8 / 10), enemy.Get()));
    return LostHP(hero);
  };
  const int64_t before = blow();
  GiveBuff(hero, 9016);
  EXPECT_LT(blow(), before / 3);  // the buff raises the talent to 90 %
}

TEST_F(CombatTest, CountsTheExperienceOfAFightWhenTheRoomIsPassed) {
  CEntityData& own = *Hero().DataEntity;
  const auto needs = [](int level) { return CDTMgr::Instance().DT_Exp_Exp.GetItemByID(level)->iExp; };
  const int level = own.Level, most = own.MaxLevel;
  run.Step();
  run.Take<LMEvent_UpdateExpAdd>();
  own.AddExp(needs(level) + needs(level + 1) + 1);
  EXPECT_EQ(own.Level, level);
  run.Map().DispatchEvent(QVMapEvent::PassRoom, 0, {});
  EXPECT_EQ(own.Level, level + 2);
  EXPECT_EQ(own.Exp, 1);
  EXPECT_EQ(own.MaxLevel, most + 2);
  run.Step(20);
  EXPECT_EQ(run.Take<LMEvent_UpdateExpAdd>().size(), 3u);
  const auto choices = run.Take<LMEvent_ShowChoose>();
  ASSERT_EQ(choices.size(), 2u);
  for (const auto& choice : choices) EXPECT_EQ(choice.curLevel, level + 3);  // the level when the window opens
}

TEST_F(CombatTest, HealsByFoodAtIntervalsAndRaisesAttributesForAWhile) {
  Player& hero = Hero();
  const auto eat = [&](const char* buffs, int frames) {
    hero.DataEntity->CurrentHP = 100;
    FoodBuff food;
    food.Init(30101, buffs);
    food.OnStart();
    for (int i = 0; i < frames; ++i) food.FrameTick();
    return hero.HPValue() - 100;
  };
  EXPECT_EQ(eat("9101", 200), 50);  // ten times 5 HP
  EXPECT_EQ(eat("9102", 200), 35);  // in each of its seven frames

  const int64_t attack = Attributes(hero).AttackValue.Value();
  eat("9103", 75);
  EXPECT_EQ(Attributes(hero).AttackValue.Value(), attack + 30);
  eat("9103", 76);
  EXPECT_EQ(Attributes(hero).AttackValue.Value(), attack + 30);  // only the second bonus has ended
}

}  // namespace
