// Hits, buffs and food, on a hero and a target that stands still.
#include <gmock/gmock.h>

#include "battle/combat/buff_effect.h"
#include "battle/combat/entity_data.h"
#include "battle/combat/food_buff.h"
#include "battle/level/level_run.h"
#include "battle/level/room_instance.h"
#include "config/tables.h"

using testing::ElementsAre;

namespace {

constexpr int target = 990001;

constexpr const char* rows = R"(
[Character_Char]
iID     sName   iTypeID  iBoiType  iWeaponID  iSpeed  iAttack  iHP     iQuality  sBodyScale  sActionSpeed         iReadCollider
990001  Target  2        2         10010101   0       5        300000  1         1           1|1|1|1|1|1|1|1|1|1  0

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
)";

struct CombatTest : testing::Test {
  LevelRun run{[] { AddToSampleGame(rows); }};
  Ref<MonsterEntity> enemy;

  CombatTest() {
    run.Step(60);
    CRoomInstance& room = *run.Map().GetCurRoomInstance();
    room.SetRoomState(ERoomState::eFight);
    TSVector place = room.GetRoomCenterWorldPos();
    place.y = 0;
    enemy = run.World().CreateEntity<MonsterEntity>(target, place, Rotation::identity);
    run.Step(3);
    Set(*enemy, "HPMax%", -Of(*enemy).HPValuePercent.ValuePercent());  // without what a team adds
  }
  static CAttributeBase& Of(Entity& entity) { return *entity.DataEntity->attribute; }
  static void Set(Entity& entity, std::string_view key, int64_t value) { Of(entity).Excute(key, value); }
  static int64_t Lost(const Entity& entity) { return entity.HPMaxValue() - entity.HPValue(); }
  CAttackData Hit(EAttackSource kind, int value, Entity* source = nullptr) {
    return WorldMgr::GetHitStruct(source, value, 1, EAttackType::Normal, nullptr, kind, GameBattleElementEnum::eNone, 0,
                                  0);
  }
  void Send(Entity& to, const CAttackData& hit) { to.ExeCmd(GameBattleActType::EBattle_Action_Hitted_Once, hit); }
  void Give(Entity& to, int buff, std::vector<FP> args = {}) { run.World().SendBuff(&to, nullptr, buff, args); }
};

TEST_F(CombatTest, TheFormulasWeighWhatBothSidesHave) {
  CEntityData& own = *enemy->DataEntity;
  const auto real = [&](const CAttackData& hit) { return own.GetHurt(hit).attack_Real; };
  Set(*enemy, "TrapHittedReduce", 10);
  EXPECT_EQ(real(Hit(EAttackSource::eTrap, -3)), -1);
  Set(*enemy, "Att_Element_Resist", 20);
  Set(*enemy, "Att_Element_Resist%", 5000);
  EXPECT_EQ(real(Hit(EAttackSource::eSkill, -100)), -39);

  Player& hero = run.Hero();
  const CAttackData body = Hit(EAttackSource::eBody, -100, &hero);
  Set(hero, "CritRate%", -20000);
  EXPECT_EQ(real(body), -100);
  Set(hero, "HitToQualitySmall", 10);
  Set(hero, "HitToQualitySmall%", 5000);
  Set(hero, "HitToQualityBig", 1000);  // it is not big
  EXPECT_EQ(real(body), -165);
  Set(*enemy, "BodyHittedReduce", 65);
  EXPECT_EQ(real(body), -100);
  Set(hero, "CritSuperRate%", 10001);
  Set(hero, "CritSuperValue%", 10000);
  const CAttackData crit = own.GetHurt(body);
  EXPECT_EQ(crit.type, EAttackType::Crit);
  EXPECT_LT(crit.attack_Real, -200);
  Set(*enemy, "BlockRate%", 10001);
  const CAttackData block = own.GetHurt(body);
  EXPECT_EQ(block.type, EAttackType::Block);
  EXPECT_GT(block.attack_Real, crit.attack_Real);

  Set(*enemy, "MissRate%", 10000);  // one in twenty still hits
  int misses = 0;
  for (int i = 0; i < 400; ++i) misses += own.GetHurt(body).type == EAttackType::Miss;
  EXPECT_GT(misses, 350);
  EXPECT_LT(misses, 400);
}

TEST_F(CombatTest, AHitComesBackOnceAndHealsNeverKill) {
  Player& hero = run.Hero();
  Set(hero, "CritRate%", -20000);
  hero.DataEntity->CurrentShield = 0;
  Set(*enemy, "ReboundHit", 7);
  Set(hero, "ReboundHit", 7);
  Send(*enemy, Hit(EAttackSource::eBody, -10, &hero));
  EXPECT_EQ(Lost(*enemy), 10);
  EXPECT_EQ(Lost(hero), 7);

  hero.DataEntity->CurrentHP = 200;
  hero.DataEntity->ExcuteAttributes("HPRecover", -500);
  EXPECT_EQ(hero.HPValue(), 1);
  hero.DataEntity->ExcuteAttributes("HPRecoverFixed%", 1000);
  EXPECT_EQ(hero.HPValue(), 1 + (hero.HPMaxValue() + 9) / 10);

  enemy->DataEntity->CurrentHP = 100000;
  enemy->DataEntity->ExcuteAttributes("HPRecover%", 5000);
  EXPECT_EQ(enemy->HPValue(), 250000);

  enemy->DataEntity->UpdateInvincible(true);
  Send(*enemy, Hit(EAttackSource::eTrap, -10));
  EXPECT_EQ(enemy->HPValue(), 250000);
}

TEST_F(CombatTest, ShieldsTakeDamageFirst) {
  CEntityData& own = *run.Hero().DataEntity;
  int broken = 0;
  struct Listener : Object {
    int& count;
    explicit Listener(int& count) : count(count) {}
    void On(const std::string&, int, const EventArgs&) { ++count; }
  };
  const auto listener = Make<Listener>(broken);
  run.Hero().AddEvent(EntityEvent::ShieldBreak, {listener.Get(), &Listener::On});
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
  EXPECT_EQ(broken, 4);
}

TEST_F(CombatTest, HitPointsFollowTheirMaximum) {
  CEntityData& own = *run.Hero().DataEntity;
  own.attribute->Excute("HPMax%", 5000);
  const int64_t max = own.MaxHP;
  EXPECT_EQ(own.CurrentHP, max);
  own.attribute->Excute("HPMax", 100);
  EXPECT_EQ(own.MaxHP, max + 150);
  EXPECT_EQ(own.CurrentHP, own.MaxHP);
  own.attribute->Excute("HPMax", -100);
  EXPECT_EQ(own.CurrentHP, max);
}

TEST_F(CombatTest, BuffsHurtAgainAndAgainUntilTheirTimeIsUp) {
  Give(*enemy, 9001);
  run.Step(60);
  EXPECT_EQ(Lost(*enemy), 150);
  EXPECT_EQ(enemy->GetBuffByID(9001), nullptr);
  Give(*enemy, 9010);  // a formula: 100 × (2 + 1), once in 0.7 s
  run.Step(20);
  EXPECT_EQ(Lost(*enemy), 450);
}

// Each of its hits lowers it by a level, and the last one ends it.
TEST_F(CombatTest, ABuffWithLevelsIsUsedUpByItsHits) {
  const int64_t attack = Of(*enemy).AttackValue.Value();
  for (int i = 0; i < 3; ++i) Give(*enemy, 9002);
  EXPECT_EQ(enemy->GetBuffByID(9002)->Level(), 3);
  EXPECT_EQ(Of(*enemy).AttackValue.Value(), attack + 10);
  run.Step(17);
  EXPECT_EQ(Lost(*enemy), 12);
  ASSERT_NE(enemy->GetBuffByID(9002), nullptr);
  EXPECT_EQ(enemy->GetBuffByID(9002)->Level(), 1);
  run.Step(40);
  EXPECT_EQ(Lost(*enemy), 17);
  EXPECT_EQ(enemy->GetBuffByID(9002), nullptr);
  EXPECT_EQ(Of(*enemy).AttackValue.Value(), attack);
}

TEST_F(CombatTest, AFullBuffTurnsIntoTheNext) {
  Give(*enemy, 9003);
  Give(*enemy, 9003);
  EXPECT_EQ(Of(*enemy).DefenceValue.Value(), 20);
  Give(*enemy, 9003);
  EXPECT_EQ(Of(*enemy).DefenceValue.Value(), 0);
  EXPECT_NE(enemy->GetBuffByID(9004), nullptr);
  Give(*enemy, 9003);  // not while the next one is there
  EXPECT_EQ(enemy->GetBuffByID(9003)->Level(), 0);
}

TEST_F(CombatTest, StunsEndWithTheLastOfThem) {
  CEntityData& own = *enemy->DataEntity;
  Give(*enemy, 9005);
  run.Step(8);
  Give(*enemy, 9005);
  Give(*enemy, 9006);  // its chance is none: it only hurts
  EXPECT_EQ(own.DizzyCount, 2);
  EXPECT_EQ(Lost(*enemy), 3);
  run.Step(9);
  EXPECT_EQ(own.DizzyCount, 1);
  run.Step(10);
  EXPECT_EQ(own.DizzyCount, 0);
  own.attribute->Excute("DizzyImmune", 1);
  Give(*enemy, 9005);
  EXPECT_EQ(own.DizzyCount, 0);
  own.attribute->Excute("DizzyImmune", -1);
  own.UpdateDizzy(1);  // another's
  run.Step(20);
  EXPECT_EQ(own.DizzyCount, 1);
}

TEST_F(CombatTest, ScriptsAddToBuffs) {
  Player& hero = run.Hero();
  CEntityData& own = *hero.DataEntity;
  own.CurrentMP = own.MpMax - 60;
  Give(hero, 9007);
  EXPECT_EQ(own.CurrentMP, own.MpMax - 60);
  hero.RemoveBuff(9007);
  Give(hero, 9007, {1000});
  EXPECT_EQ(own.CurrentMP, own.MpMax - 42);

  Give(hero, 9001);
  Give(hero, 9004);
  Give(hero, 9008);  // takes the bad ones
  EXPECT_EQ(hero.GetBuffByID(9001), nullptr);
  EXPECT_NE(hero.GetBuffByID(9004), nullptr);

  Give(hero, 9009);
  const FP end = hero.GetBuffByID(9009)->EndTime();
  enemy->BeHit(hero.GoLogic.Get(), 400000, enemy->Position(), 0, true, {}, false);
  EXPECT_EQ(hero.GetBuffByID(9009)->EndTime() - end, FP(1) / 2);

  ErrorLog log;
  Give(hero, 9999);
  EXPECT_THAT(log.Take(), testing::Contains(testing::HasSubstr("add buff error for buffID :9999")));
}

TEST_F(CombatTest, ExperienceOfAFightWaitsForItsEnd) {
  CEntityData& own = *run.Hero().DataEntity;
  const auto needs = [](int level) { return CDTMgr::Instance().DT_Exp_Exp.GetItemByID(level)->iExp; };
  const int level = own.Level, most = own.MaxLevel;
  run.Step();
  run.Take<LMEvent_UpdateExpAdd>();
  own.AddExp(needs(level) + needs(level + 1) + 1);
  EXPECT_EQ(own.Level, level);
  own.CanLevelUp();
  EXPECT_EQ(own.Level, level + 2);
  EXPECT_EQ(own.Exp, 1);
  EXPECT_EQ(own.MaxLevel, most + 2);
  run.Step(20);
  EXPECT_EQ(run.Take<LMEvent_UpdateExpAdd>().size(), 3u);
  const auto choices = run.Take<LMEvent_ShowChoose>();
  ASSERT_EQ(choices.size(), 2u);
  for (const auto& choice : choices) EXPECT_EQ(choice.curLevel, level + 3);  // that of now
}

TEST_F(CombatTest, FoodHealsInPortionsAndStrengthensForAWhile) {
  Player& hero = run.Hero();
  const auto eat = [&](const char* buffs, int frames) {
    hero.DataEntity->CurrentHP = 100;
    FoodBuff food;
    food.Init(30101, buffs);
    food.OnStart();
    for (int i = 0; i < frames; ++i) food.FrameTick();
    return hero.HPValue() - 100;
  };
  EXPECT_EQ(eat("9101", 200), 50);  // at once, and nine times more
  EXPECT_EQ(eat("9102", 200), 35);  // in each of its seven frames

  const int64_t attack = Of(hero).AttackValue.Value();
  eat("9103", 75);
  EXPECT_EQ(Of(hero).AttackValue.Value(), attack + 30);
  eat("9103", 76);
  EXPECT_EQ(Of(hero).AttackValue.Value(), attack + 30);  // the second one's is back
}

}  // namespace
