// The parts of skills one by one: actions from their records, paths, emitters, what spells leave on the floor, and the
// skills that are offered.
#include <gmock/gmock.h>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_creater.h"
#include "battle/combat/buff_comp.h"
#include "battle/combat/entity_data.h"
#include "battle/level/room_instance.h"
#include "battle/skill/attack_actions.h"
#include "battle/skill/passive_cfg.h"
#include "battle/skill/passive_skill_comp.h"
#include "battle/skill/passive_spell.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_agent.h"
#include "battle/skill/skill_comp.h"
#include "battle/skill/skill_offers.h"
#include "battle/skill/skill_particle.h"
#include "battle/skill/spell_objects.h"
#include "battle/skilldata/record_json.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "config/tables.h"
#include "config/tables/skills.h"
#include "platform/engine/assets.h"
#include "platform/formats/json.h"
#include "platform/local_random.h"
#include "shell/events/views.h"
#include "support/failures.h"
#include "support/level_run.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::UnorderedElementsAre;

namespace {

template <class Record>
Ref<Record> ParseRecord(const char* json) {
  const auto record = Make<Record>();
  QVSkillEditor::ReadJson(Json::Parse(json), *record);
  return record;
}

struct SkillPartsTest : testing::Test {
  LevelRun run;
  SkillPartsTest() { run.EnterHall(); }
  Player& Hero() { return run.Hero(); }
  MonsterEntity& Dummy() { return *run.Map().GetRoomInsts()[1]->GetCurRoomMonsters()[0]; }
  static Ref<SkillAction> CreateAction(const char* json) {
    return SkillAction::CreateSkillAction(*ParseRecord<QVSkillEditor::SkillAction>(json));
  }
};

TEST(SkillFiles, LoadsTheOtherSkillsIfAFileIsDamaged) {
  const LevelRun run([] { Assets::AddFile("skillCfg/Skill_10021", "no skill"); });
  EXPECT_EQ(TakeFailures().size(), 1u);
  const auto& skills = ConfigMgr::Get().GetSkillCfg();
  EXPECT_EQ(skills.size(), 21u);
  EXPECT_THAT(skills, Not(Contains(testing::Pointee(testing::Field(&SkillCfgOne::Id, 10021)))));
}

// --- actions. Their actionType is an ActionType of skill_records.h.

TEST_F(SkillPartsTest, ChargesFasterAndFasterUpToTheWall) {
  const auto charge = CreateAction(R"({"actionType": 18, "Duration": 500, "Args": [{}, {}, {"FloatValue": 4}, {}]})");
  Hero().SetPosition(Hero().Position() + TSVector{0, 0, 2});
  const TSVector start = Hero().Position(), ahead = Hero().transform->Forward();
  charge->Simulate(Hero(), nullptr, 0);
  charge->Simulate(Hero(), nullptr, 0.25_fp);
  EXPECT_EQ(Hero().Position(), start + ahead);
  charge->Simulate(Hero(), nullptr, 0.5_fp);
  EXPECT_EQ(Hero().Position(), start + ahead * 4);
  EXPECT_TRUE(charge->IsOver());
  const auto far = CreateAction(R"({"actionType": 18, "Duration": 500, "Args": [{}, {}, {"FloatValue": 60}, {}]})");
  for (int i = 0; i < 9; ++i) far->Simulate(Hero(), nullptr, LogicFrameDeltaFP * i);
  EXPECT_TRUE(run.Map().GetRoomInsts()[1]->IsPosInRoom(Hero().Position()));
}

TEST_F(SkillPartsTest, CallsBulletsOneAfterTheOther) {
  const auto call =
      CreateAction(R"({"actionType": 23, "Duration": 1000, "Args": [{"IntValue": 3}, {"IntValue": 80001001}, {},
                               {"IntValue": 200}, {"IntValue": 30000}, {"IntValue": 5000}]})");
  call->Simulate(Hero(), nullptr, 0);
  std::vector<int> frames;
  for (int frame = 1; frame <= 10; ++frame) {
    run.Take<LMEvent_BindView>();
    run.Step();
    for (const auto& event : run.Take<LMEvent_BindView>()) {
      if (event.Entity->TypeEntity == ETypeEntity::Bullet && event.Entity->IDType == 80001001) frames.push_back(frame);
    }
  }
  EXPECT_THAT(frames, ElementsAre(1, 4, 7));
}

TEST_F(SkillPartsTest, LuresMonstersUntilTheyAreTooFarAwayOrTheActionEnds) {
  const auto lure =
      CreateAction(R"({"actionType": 20, "Duration": -1, "Args": [{"IntValue": 3000}, {"IntValue": 4000001}]})");
  const auto lured = [&] { return bool(Dummy().HatredEff); };
  lure->Simulate(Hero(), nullptr, 0);
  Dummy().SetPosition(Hero().Position() + TSVector{0, 0, 2});
  Dummy().SetHide(true);  // a boss has called it, and it hasn't appeared yet
  lure->Simulate(Hero(), nullptr, 1);
  EXPECT_FALSE(lured());
  Dummy().SetHide(false);
  lure->Simulate(Hero(), nullptr, 1);
  EXPECT_TRUE(lured());
  Dummy().SetPosition(Hero().Position() + TSVector{0, 0, 4});
  lure->Simulate(Hero(), nullptr, 2);
  EXPECT_FALSE(lured());
  Dummy().SetPosition(Hero().Position() + TSVector{0, 0, 2});
  lure->Simulate(Hero(), nullptr, 3);
  EXPECT_TRUE(lured());
  lure->StopAction(Hero(), nullptr, 4);
  EXPECT_FALSE(lured());
}

TEST_F(SkillPartsTest, MovesAHitWithTheHeroAndHurtsTheFirstEnemyThatItTouches) {
  const auto blow =
      CreateAction(R"({"actionType": 3, "Duration": 500, "Args": [{"StrValue": "4000001"}, {}, {}, {}, {}, {}]})");
  Dummy().DataEntity->MaxHP = Dummy().DataEntity->CurrentHP = 1'000'000;
  blow->Simulate(Hero(), nullptr, 0);
  run.Step(3);
  EXPECT_EQ(Dummy().HPValue(), 1'000'000);
  int hurts = 0;
  for (int i = 0; i < 5; ++i) {
    Hero().SetPosition(Dummy().Position());
    const int64_t before = Dummy().HPValue();
    run.Step();
    hurts += Dummy().HPValue() < before;
  }
  EXPECT_EQ(hurts, 1);
  blow->StopAction(Hero(), nullptr, 1);
}

TEST_F(SkillPartsTest, LeavesOutActionsThatItDoesNotKnow) {
  const auto record = ParseRecord<QVSkillEditor::Skill>(
      R"({"Actions": [{"actionType": 14}, {"actionType": 13}, {"actionType": 6, "Args": [{"StrValue": "5001"}]}]})");
  ErrorLog log;
  const auto actions = SkillAction::ParseSkillAction(record->Actions);
  EXPECT_EQ(actions.size(), 2u);
  EXPECT_THAT(log.Take(), ElementsAre("【不支持的技能动作类型，待添加】"));
  CreateAction(R"({"actionType": 20})");
  EXPECT_THAT(log.Take(), ElementsAre("QVSkillEditor.SkillAction skill data error"));
  CreateAction(R"({"actionType": 23, "Args": [{"IntValue": 2000000000}, {}, {}, {}, {}, {}]})")
      ->Simulate(Hero(), nullptr, 0);
  EXPECT_THAT(log.Take(), ElementsAre("QVSkillEditor.SkillAction skill data error"));
  actions[1]->Simulate(Hero(), nullptr, 0);
  EXPECT_TRUE(Hero().GetBuffByID(5001));
}

TEST(SkillShapes, ContainPointsUpToTheirRadius) {
  using enum ShapeType;
  const struct {
    ShapeType shapeType;
    TSVector point;
    bool inside;
  } cases[] = {{CIRCLE, {4, 0, 1}, true},
               {CIRCLE, {4, 0, 1.1_fp}, false},
               {SECTOR, {1, 3, 1}, true},
               {SECTOR, {1, 3, 2}, false}};
  for (const auto& c : cases) {
    const SkillShape shape{.shapeType = c.shapeType, .Radius = 3, .Angle = 30};
    EXPECT_EQ(shape.Intersect(c.point, {1, 0, 1}), c.inside) << int(c.shapeType) << " " << c.point.x.ToFloat();
  }
  EXPECT_THROW((SkillShape{.shapeType = BOX, .Width = 9, .Height = 9}.Intersect({}, {})), Failure);

  const TSVector turned = SkillShape::RotateRound({0, 0, 5}, TSVector::up, 90);
  EXPECT_LT(turned.DistanceTo(TSVector::right), 0.001_fp);
}

TEST(SkillShapes, AreMadeFromRecordsUnlessTheyAreCapsules) {
  using enum ShapeType;
  QVSkillEditor::SkillShapeNew record;
  record.Radius = 2, record.Width = 3, record.Height = 4, record.Angle = 5;
  for (const auto type : {CIRCLE, BOX, SECTOR, TRIANGLE}) {
    record.shapeType = type;
    const SkillShape shape = SkillShape::CreateSkillShape(record).value();
    EXPECT_EQ(shape.shapeType, type);
    EXPECT_EQ(std::tuple(shape.Radius, shape.Width, shape.Height, shape.Angle), std::tuple(FP(2), FP(3), FP(4), FP(5)));
  }
  for (const auto type : {NONE, Capsule}) {
    record.shapeType = type;
    EXPECT_FALSE(SkillShape::CreateSkillShape(record));
  }
}

// --- areas and bullets

TEST_F(SkillPartsTest, RemovesEnemyBulletsInAnArea) {
  const TSVector middle = Hero().Position() + TSVector{0, 0, -5};
  const auto survives = [&](Entity& shooter, TSVector place, ShapeType shapeType, TSVector size) {
    const auto bullet = run.World().BulletCreater().GenerateBullet(
        {.EntSelf = &shooter, .BulletID = 10110401, .pos = middle + place, .faceTarget = false});
    const auto area = run.World().CreateEffect(
        {.pos = middle, .size = size, .caller = &Hero(), .shapeType = shapeType, .targetMask = EffectEntity::Bullets});
    const bool alive = !bullet->IsDeleate();
    area->DisposeAll();
    bullet->DisposeAll();
    return alive;
  };
  using enum ShapeType;
  const TSVector ahead{0, 0, 1.5_fp}, behind{0, 0, -1.5_fp};
  EXPECT_FALSE(survives(Dummy(), ahead, CIRCLE, {0, 0, 2}));
  EXPECT_TRUE(survives(Dummy(), ahead, CIRCLE, {0, 0, 1}));
  EXPECT_TRUE(survives(Hero(), ahead, CIRCLE, {0, 0, 2}));
  EXPECT_FALSE(survives(Dummy(), behind, SECTOR, {2, 90, 0}));  // a sector removes the bullets behind it
  EXPECT_TRUE(survives(Dummy(), ahead, SECTOR, {2, 90, 0}));
}

TEST_F(SkillPartsTest, GivesTheBuffsOfAnAreaInsteadOfDamage) {
  Dummy().DataEntity->MaxHP = Dummy().DataEntity->CurrentHP = 1'000'000;
  const auto lay = [&](ShapeType shapeType, TSVector size, int extraHurtMask) {
    run.World().CreateEffect({.pos = Dummy().Position() - TSVector{0, 0, 1},
                              .size = size,
                              .caller = &Hero(),
                              .AutoDeletLogic = 100,
                              .shapeType = shapeType,
                              .buffs = std::make_shared<std::vector<int>>(std::vector{5003}),
                              .targetMask = EffectEntity::Enemies,
                              .extraHurtMask = extraHurtMask});
    const bool hurt = Dummy().HPValue() < 1'000'000, buffed = Dummy().GetBuffByID(5003);
    Dummy().RemoveBuff(5003);
    return std::pair(hurt, buffed);
  };
  using enum ShapeType;
  EXPECT_EQ(lay(CIRCLE, {0, 0, 2}, 0), std::pair(false, true));
  EXPECT_EQ(lay(SECTOR, {2, 90, 0}, 0), std::pair(false, true));
  EXPECT_EQ(lay(SECTOR, {2, 90, 0}, EffectEntity::Enemies), std::pair(true, true));
}

TEST_F(SkillPartsTest, HurtsMoreInFrontOfTheCallerIfTheEffectSaysSo) {
  AddToSampleGame("[Fx_fx]\niFxID sExtraParam\n1 1|60;300;100\n");
  Hero().DataEntity->attribute->Excute("CritRate%", -100'0000);
  Dummy().DataEntity->MaxHP = 1'000'000;
  const auto lost = [&](FP side) {
    Dummy().SetPosition(Hero().Position() + Hero().transform->Forward() * side);
    Dummy().DataEntity->CurrentHP = 1'000'000;
    run.World().CreateEffect({.pos = Hero().Position(),
                              .size = {0, 0, 3},
                              .caller = &Hero(),
                              .AutoDeletLogic = 100,
                              .shapeType = ShapeType::CIRCLE,
                              .targetMask = EffectEntity::Enemies,
                              .fxID = 1});
    return 1'000'000 - Dummy().HPValue();
  };
  const int64_t behind = lost(-1);
  EXPECT_GT(behind, 0);
  EXPECT_EQ(lost(1), 3 * behind);
  LoadSampleGame();
}

TEST_F(SkillPartsTest, TurnsBulletsBackOrRemovesThem) {
  AddToSampleGame(
      "[Weapon_weapon]\niWeaponID sDistance sSpeed iAttack iCanBeRebound iCanBeResist\n1 30 5 10 1 1\n2 30 5 10 0 1\n");
  const TSVector place = Hero().Position() + TSVector{2.5_fp, 0, 0};
  const auto meet = [&](int id) {
    const auto bullet = run.World().BulletCreater().GenerateBullet(
        {.EntSelf = &Dummy(), .BulletID = id, .pos = place, .faceTarget = false});
    const auto blow =
        run.World().CreateEffect({.pos = place, .size = TSVector::one, .caller = &Hero(), .reboundBullet = true});
    run.Step();
    blow->DisposeAll();
    return bullet;
  };
  const auto turned = meet(1);
  EXPECT_EQ(turned->EntityOwn.Get(), &Hero());
  EXPECT_FALSE(turned->IsDeleate());
  run.Step(2);
  EXPECT_LT(turned->moveDir.z, 0);
  EXPECT_TRUE(meet(2)->IsDeleate());
  LoadSampleGame();
}

// --- particles

TEST_F(SkillPartsTest, MovesTurnsAndScalesParticlesAlongTheirPath) {
  const auto move = [&](const char* json, std::initializer_list<FP> factors) {
    const auto effect = run.World().CreateEffect<PureEffectEntity>({.pos = {1, 0, 1}, .caller = &Hero()});
    SkillPath path(*ParseRecord<QVSkillEditor::SkillPath>(json));
    path.StartPath(*effect);
    std::vector<TSVector> places;
    for (const FP factor : factors) {
      path.UpdatePath(*effect, factor);
      places.push_back(effect->Position());
    }
    return std::tuple(places, effect->transform->Forward(), effect->transform->Scale());
  };
  const auto [line, heading, same] =
      move(R"({"pathType": 1, "Args": [{"Vector3Value": {}}, {"Vector3Value": {"X": 1000}}]})", {0.05_fp, 0.1_fp, 1});
  EXPECT_THAT(line, ElementsAre(TSVector{0.05_fp * 10, 0, 0}, TSVector{0.1_fp * 10, 0, 0}, TSVector{10, 0, 0}));
  EXPECT_EQ(heading, TSVector::right);
  EXPECT_EQ(same, TSVector::one);
  const auto [round, inward, size] = move(R"({"pathType": 3, "Args": [{"FloatValue": 2000}]})", {0.25_fp});
  EXPECT_EQ(round[0], (TSVector{2.5_fp, 0, 1}));  // a quarter turn, at three quarters of the radius
  const auto [still, ahead, grown] =
      move(R"({"pathType": 4, "Args": [{"FloatValue": 1000}, {"FloatValue": 3000}]})", {0.5_fp});
  EXPECT_EQ(grown, TSVector::one * 2);
  const auto [fixed, a, b] = move(R"({"pathType": 6, "Args": [{"Vector3Value": {"Z": -3000}}, {}]})", {1});
  EXPECT_EQ(fixed[0], (TSVector{0, 0, -3}));
  const auto [nowhere, c, d] = move(R"({"pathType": 5})", {1});
  EXPECT_EQ(nowhere[0], (TSVector{1, 0, 1}));
}

TEST_F(SkillPartsTest, ReleasesTheParticlesThatAreDueTheLastOneFirst) {
  const auto emitter = Make<SkillParticleEmitter>(ParseRecord<QVSkillEditor::SkillParticleEmitter>(
      R"({"Duration": -1, "Particles": [{"Duration": 100, "Effect": "4000001", "Path": {}},
          {"StartTime": 100, "Duration": 100, "Effect": "4000002", "Path": {}},
          {"StartTime": 300, "Duration": 100, "Effect": "4000001", "Path": {}}]})"));
  Skill& skill = *Hero().SkillComp->SkillList[0];
  const auto shown = [&](int frame) {
    run.Take<LMEvent_BindEffView>();
    emitter->Simulate(Hero(), &skill, LogicFrameDeltaFP * frame);
    run.Step();
    std::vector<int> ids;
    for (const auto& event : run.Take<LMEvent_BindEffView>()) ids.push_back(event.Entity->FxID);
    return ids;
  };
  EXPECT_THAT(shown(1), IsEmpty());
  EXPECT_THAT(shown(2), ElementsAre(4000002, 4000001));
  EXPECT_THAT(shown(3), IsEmpty());
  run.Step();
  EXPECT_THAT(shown(6), ElementsAre(4000001));
  EXPECT_TRUE(emitter->IsOver());
  run.Step(5);
  EXPECT_TRUE(run.World().GetEntities<EffectEntity>().empty());
}

TEST_F(SkillPartsTest, RemovesParticlesThatHaveNotStartedWhenTheHeroDies) {
  const auto emitter = Make<SkillParticleEmitter>(ParseRecord<QVSkillEditor::SkillParticleEmitter>(
      R"({"Duration": -1, "Particles": [{"Duration": 100, "Effect": "4000001", "Path": {}}]})"));
  for (int frame = 1; frame < 3; ++frame) {
    emitter->Simulate(Hero(), Hero().SkillComp->SkillList[0].Get(), LogicFrameDeltaFP * frame);
  }
  ASSERT_TRUE(run.World().GetSystem<SkillParticle>());
  LevelRun::Kill(Hero());
  run.Step();
  EXPECT_FALSE(run.World().GetSystem<SkillParticle>());
}

// --- passive skills

TEST_F(SkillPartsTest, GivesTheBuffsOfATrailToEnemiesOnIt) {
  LoadConfig(R"(
[Skill_alone]
iID  iSkillID  sDebuffs   sArgs
1    1         5003|5004  x|99

[Skill_skill]
iID  iSkillID  sArgs
1    1         x|0.5
)");
  const auto row = CDTMgr::Instance().DT_Skill_Alone.GetItemByID(1);
  const auto skill = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(1);
  LoadSampleGame();
  const auto spell = CPassiveSpell::CreateSpell("");
  spell->Load(Hero(), skill, row);
  const auto lay = [&](bool showEff) {
    const auto made = run.World().CreateEntityByTypeID(1, ETypeEntity::SkillGoods, Dummy().Position(),
                                                       Rotation::identity, {.owner = &Hero(), .showEff = showEff});
    const Ref<SkillGoodBase> good(dynamic_cast<SkillGoodBase*>(made.Get()));
    good->Init(Hero(), *spell);
    return good;
  };
  const auto fading = lay(false), another = lay(false), lasting = lay(true);
  Hero().SetPosition(Dummy().Position());
  run.Step(3);
  for (const int buff : {5003, 5004}) {
    EXPECT_TRUE(Dummy().GetBuffByID(buff));
    EXPECT_FALSE(Hero().GetBuffByID(buff));
  }
  run.StepUntil([&] { return fading->IsDisposed(); }, 8);
  EXPECT_TRUE(fading->IsDisposed());
  EXPECT_TRUE(another->IsDisposed());
  EXPECT_FALSE(lasting->IsDisposed());
  lasting->DisposeAll();
}

// A skill that extends another one can only be added after it. But it stays when the other one is removed.
TEST_F(SkillPartsTest, AddsASkillThatExtendsAnotherOnlyOnce) {
  LoadConfig(R"(
[Skill_skill]
iID  iSkillID  iMainSkillID  sAttributes
1    1         0             "Attack + 5"
2    2         1             "Attack + 7"
)");
  CSkillAgent& skills = *Hero().SkillAgent;
  const auto attack = [&] { return Hero().DataEntity->attribute->AttackValue.Value(); };
  const auto before = attack();
  Hero().AddPassiveSkill(2);
  EXPECT_EQ(attack(), before);
  for (const int id : {1, 2}) Hero().AddPassiveSkill(id);
  EXPECT_EQ(attack(), before + 12);
  Hero().RemovePassiveSkill(1);
  EXPECT_THAT(skills.GetSkillList(), IsEmpty());
  EXPECT_EQ(attack(), before + 7);
  for (const int id : {1, 2}) Hero().AddPassiveSkill(id);
  EXPECT_EQ(attack(), before + 12);
  skills.UnLoadAllSkills();
  EXPECT_EQ(attack(), before);
  LoadSampleGame();
}

TEST_F(SkillPartsTest, UsesTheRestOfADamagedCell) {
  LoadConfig(R"(
[Skill_skill]
iID  iSkillID  sAttributes          sBuffs
1    1         "Attack + 5|Attack"  5003|x
)");
  const auto attack = [&] { return Hero().DataEntity->attribute->AttackValue.Value(); };
  const auto before = attack();
  ErrorLog log;
  Hero().AddPassiveSkill(1);
  EXPECT_EQ(attack(), before + 5);
  EXPECT_THAT(log.Take(), ElementsAre("error get goods:Attack", "x is no whole number in the cell 5003|x"));
  Hero().RemovePassiveSkill(1);
  EXPECT_EQ(attack(), before);
  LoadSampleGame();
}

// --- the offer after a level

constexpr std::string_view twelveSkills = R"(
[Global]
iID  sParam1
213  {0}
[Skill_skill]
iID  iSkillID
1    1
[Skill_slotin]
iID  iCharID  iSkillID  iWeight    iNewbieWeight  sSpecialWeight  iPrevSkillID
1    0        1         100000000  1              ""              0
2    {1}      2         100000000  1              7|0:x           0
3    0        3         100000000  0              ""              0
4    0        4         1          1              ""              0
5    0        5         1          1              ""              0
6    0        6         1          1              ""              0
7    0        7         1          1              ""              0
8    0        8         1          1              ""              0
9    0        9         1          0              ""              0
10   0        10        1          0              ""              0
11   9999     11        100000000  100000000      ""              0
12   0        12        100000000  100000000      ""              1
13   0        13        0          1              ""              0
)";

TEST_F(SkillPartsTest, OffersNineSkillsWithTheFirstThreeOnDifferentWheels) {
  CHeroSkillRandom& draw = CHeroSkillRandom::Instance();
  LocalRandom::Seed(5);
  LoadConfig(Format(twelveSkills, 0, Hero().IDType));
  draw.Init(Hero());
  for (int i = 0; i < 3; ++i) {  // the skills stay in the list
    const auto offer = draw.GetSkill9();
    ASSERT_EQ(offer.size(), 9u);
    EXPECT_THAT((std::vector{offer[0], offer[4], offer[8]}), UnorderedElementsAre(1, 2, 3));
    for (const int other : {11, 12, 13}) EXPECT_THAT(offer, Not(Contains(other)));
  }
  Hero().AddPassiveSkill(1);  // one of the ten that he could be offered
  EXPECT_THAT(draw.GetSkill9(), UnorderedElementsAre(2, 3, 4, 5, 6, 7, 8, 9, 10));
  draw.Init(Hero());
  EXPECT_THAT(draw.GetSkill9(), Not(Contains(1)));
  EXPECT_THAT(draw.GetSkill9(), Contains(12));  // which needs skill 1

  LoadConfig(Format(twelveSkills, 99, Hero().IDType));  // new players get other weights
  Hero().RemovePassiveSkill(1);
  draw.Init(Hero());
  ErrorLog log;
  EXPECT_THAT(draw.GetSkill9(), UnorderedElementsAre(1, 2, 4, 5, 6, 7, 8, 13));
  EXPECT_THAT(log.Take(), ElementsAre("[CHeroSkillRandom] ReorderSkillList skillList cnt < 9, cnt = 8"));

  // Weights of a level that are lower than usual: the draw goes on until their sum is passed.
  LoadConfig("[Skill_slotin]\niID iSkillID iWeight sSpecialWeight\n1 1 10 1|5\n2 2 10 1|5\n3 3 10 1|-5\n");
  draw.Init(Hero());
  EXPECT_THAT(draw.GetSkill9(), UnorderedElementsAre(1, 2));
  // Nor does a higher one make it miss.
  LoadConfig("[Skill_slotin]\niID iSkillID iWeight sSpecialWeight\n1 1 10 1|999999\n2 2 10 1|999999\n3 3 10 \"\"\n");
  draw.Init(Hero());
  EXPECT_THAT(draw.GetSkill9(), UnorderedElementsAre(1, 2, 3));
  LoadSampleGame();
}

// A hero may get skills before the first level, from his strength or his weapons.
TEST(SkillOffer, KnowsTheSkillsThatTheHeroHasFromTheStart) {
  LevelRun run([] {
    AddToSampleGame("[Skill_slotin]\niID iSkillID iWeight iNewbieWeight iPrevSkillID\n99 2099 9999999 9999999 2001\n");
  });
  run.Hero().AddPassiveSkill(2001);
  run.Step();
  const auto offer = CHeroSkillRandom::Instance().GetSkill9();
  EXPECT_THAT(offer, Contains(2099));
  EXPECT_THAT(offer, Not(Contains(2001)));
}

// --- skills and effects that are configured in code

TEST_F(SkillPartsTest, ReadsAndTestsTheValuesOfPassiveRecords) {
  PassivePreConditionCfg_Random chance;
  const auto passes = [&](int percent) {
    int count = 0;
    chance.mValue = percent;
    for (int i = 0; i < 200; ++i) count += chance.IsValid();
    return count;
  };
  EXPECT_EQ(passes(100), 200);
  EXPECT_NEAR(passes(50), 100, 40);
  EXPECT_LT(passes(0), 20);
  const PassiveTargetFilter_HpPercent alive;
  EXPECT_TRUE(alive.IsValid(Dummy()));
  Dummy().DataEntity->CurrentHP = 0;
  EXPECT_FALSE(alive.IsValid(Dummy()));

  LayerRecoverData recover;
  recover.Init({"4", "Attack% + 5"});
  EXPECT_EQ(std::tuple(recover.mCheckType, recover.mAttrStr, recover.mSymbol, recover.mValue),
            std::tuple(LayerRecoverCheckType::Boss, "Attack%", 1, 0.05f));
  SkillExtraAttrModifier modifier;
  modifier.Init({"5003", "a;b"});
  EXPECT_EQ(modifier.mTargetBuffID, 5003);
  EXPECT_THAT(modifier.mAttrValueList, ElementsAre("a", "b"));
  IceElemExtraData ice;
  ice.Init({"2000", "500", "x", "3000"});
  EXPECT_EQ(std::tuple(ice.mInterval, ice.mDizzyTime, ice.mFormuStr, ice.mCD), std::tuple(2000, 500, "x", 3000));
  ErrorLog log;
  ice.Init({"1", "2", "3"});
  recover.Init({"1"});
  modifier.Init({"1"});
  EXPECT_EQ(log.Take().size(), 3u);
  EXPECT_EQ(ice.mInterval, 2000);
}

TEST_F(SkillPartsTest, InstallsAndRemovesSkillsAndBuffsThatAreConfiguredInCode) {
  ErrorLog log;
  const auto attack = [&] { return Hero().DataEntity->attribute->AttackValue.Value(); };
  const auto before = attack();
  PassiveSkillComp& skills = *Hero().PassiveSkillComp;
  for (const int id : {1, 2, 2}) skills.AddSkill(id);
  EXPECT_EQ(attack(), before + 5);
  skills.RemoveSkill(2);
  EXPECT_EQ(attack(), before);
  GameMgr::DispatchEvent("EnterMonsRoom", 0);
  EXPECT_THAT(log.Take(), Contains("[PassiveSkill] OnRecvInterestedEvents eventType==>> EnterMonsRoom"));
  skills.RemoveSkill(1);
  GameMgr::DispatchEvent("EnterMonsRoom", 0);
  EXPECT_THAT(log.Take(), IsEmpty());

  BuffComp& buffs = *Hero().BuffComp;
  const int invincible = Hero().DataEntity->InvincibleCount;
  buffs.CreateBuff("Invincible", 3);
  buffs.CreateBuff("IntervalAddBuff", 2);
  EXPECT_EQ(Hero().DataEntity->InvincibleCount, invincible + 1);
  run.Step(45);
  EXPECT_TRUE(buffs.GetBuffByID(3));
  run.Step(3);
  EXPECT_FALSE(buffs.GetBuffByID(3));
  EXPECT_EQ(Hero().DataEntity->InvincibleCount, invincible);
  buffs.CreateBuff("Dizzy", 1);
  EXPECT_EQ(Hero().DataEntity->DizzyCount, 1);
  buffs.RemoveBuff(1);
  EXPECT_EQ(Hero().DataEntity->DizzyCount, 0);
  log.Take();
  run.Step(30);
  EXPECT_THAT(log.Take(), Contains("add buff error for buffID :3"));  // the sample game has no such buff
  EXPECT_TRUE(buffs.GetBuffByID(2));
  buffs.RemoveBuff(2);
  EXPECT_FALSE(buffs.GetBuffByID(2));
  EXPECT_FALSE(buffs.CreateBuff("Nothing", 3));
}

}  // namespace
