// The parts of skills one by one: actions that attack, areas, particles, and passive skills. A test calls Simulate() of
// an action in each frame, with the seconds since the start of the skill, as a skill does.
#include <gmock/gmock.h>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_creater.h"
#include "battle/combat/buff_comp.h"
#include "battle/combat/entity_data.h"
#include "battle/level/room_instance.h"
#include "battle/skill/action_records.h"
#include "battle/skill/attack_actions.h"
#include "battle/skill/passive_cfg.h"
#include "battle/skill/passive_skill_comp.h"
#include "battle/skill/passive_spell.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_agent.h"
#include "battle/skill/skill_comp.h"
#include "battle/skill/skill_particle.h"
#include "battle/skill/spell_objects.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "config/tables.h"
#include "config/tables/skills.h"
#include "platform/engine/assets.h"
#include "shell/events/views.h"
#include "support/failures.h"
#include "support/level_run.h"
#include "support/sample_game.h"
#include "support/table_rows.h"
#include "support/weapon_rows.h"

using namespace ActionRecords;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int strong = 5001, harmless = 5003, slowed = 5004;  // buffs
constexpr int smallBlast = 4000001, largeBlast = 4000002;     // effects

struct SkillPartsTest : testing::Test {
  LevelRun run;
  SkillPartsTest() { run.EnterHall(); }
  // The end of the battle needs all tables, not only those of the test.
  ~SkillPartsTest() override { LoadSampleGame(); }
  Player& Hero() { return run.Hero(); }
  CRoomInstance& Hall() { return *run.Map().GetRoomInsts()[1]; }
  MonsterEntity& Dummy() { return *Hall().GetCurRoomMonsters()[0]; }
  static constexpr int64_t manyHP = 1'000'000;  // so that the dummy survives all hits
  void StrengthenDummy() { Dummy().DataEntity->MaxHP = Dummy().DataEntity->CurrentHP = manyHP; }
  Ref<MonsterEntity> AddDummy(TSVector position) {
    return run.World().CreateEntity<MonsterEntity>(monsters::dummy, position, Rotation::identity);
  }
};

TEST(SkillFiles, LoadsTheOtherSkillsIfAFileIsDamaged) {
  const auto loadSkills = [](const std::function<void()>& prepare) {
    const LevelRun run(prepare);
    std::vector<int> ids;
    for (const auto& skill : ConfigMgr::Get().GetSkillCfg()) ids.push_back(skill->Id);
    return ids;
  };
  std::vector<int> others = loadSkills({});
  EXPECT_EQ(std::erase(others, 10021), 1u);
  EXPECT_THAT(others, testing::IsSupersetOf({10011, 10031}));
  EXPECT_EQ(loadSkills([] { Assets::AddFile("skillCfg/Skill_10021", "no skill"); }), others);
  EXPECT_EQ(TakeFailures().size(), 1u);
}

// --- actions

TEST_F(SkillPartsTest, ChargesFasterAndFaster) {
  const auto charge = Create(Charge{.duration = 500, .distance = 4});
  Hero().SetPosition(Hero().Position() + TSVector{0, 0, 2});  // so that he has 4 m ahead of him
  const TSVector start = Hero().Position(), ahead = Hero().transform->Forward();
  charge->Simulate(Hero(), 0);
  charge->Simulate(Hero(), 0.25_fp);
  EXPECT_EQ(Hero().Position(), start + ahead);  // a quarter of the way in half of the time
  charge->Simulate(Hero(), 0.5_fp);
  EXPECT_EQ(Hero().Position(), start + ahead * 4);
  EXPECT_TRUE(charge->IsOver());
}

TEST_F(SkillPartsTest, ChargesUpToTheWall) {
  const TSVector start = Hero().Position();
  constexpr int toWall = 90, toClosedDoor = 180;  // degrees
  for (const int heading : {toWall, toClosedDoor}) {
    SCOPED_TRACE(heading);
    Hero().SetPosition(start);
    Hero().transform->SetRotation(Rotation::Euler(0, heading, 0));
    const auto charge = Create(Charge{.duration = 500, .distance = 60});  // farther than the room is long
    for (int frame = 0; frame < 9; ++frame) charge->Simulate(Hero(), LogicFrameDeltaFP * frame);
    EXPECT_GT(Hero().Position().DistanceTo(start), 2);
    EXPECT_TRUE(Hall().IsInsideWalls(Hero().Position()));
  }
}

TEST_F(SkillPartsTest, CallsBulletsOneAfterTheOther) {
  constexpr int bulletID = 80001001;
  const auto call = Create(CallBullets{
      .duration = 1000, .count = 3, .bulletID = bulletID, .interval = 200, .searchRange = 30000, .defaultRange = 5000});
  call->Simulate(Hero(), 0);  // sets a timer for each bullet
  std::vector<int> framesWithBullet;
  for (int frame = 1; frame <= 10; ++frame) {
    run.Take<LMEvent_BindView>();
    run.Step();
    for (const auto& event : run.Take<LMEvent_BindView>()) {
      const BaseEntity& entity = *event.Entity;
      if (entity.TypeEntity == ETypeEntity::Bullet && entity.IDType == bulletID) framesWithBullet.push_back(frame);
    }
  }
  EXPECT_THAT(framesWithBullet, ElementsAre(1, 4, 7));  // the first frames after 0, 200 and 400 ms
}

struct LureTest : SkillPartsTest {
  const Ref<SkillAction> lure = Create(Lure{.duration = -1, .radius = 3000, .effectID = smallBlast});
  const TSVector inRange = Hero().Position() + TSVector{0, 0, 2}, outOfRange = Hero().Position() + TSVector{0, 0, 4};
  LureTest() { lure->Simulate(Hero(), 0); }
  bool IsDummyLured() {  // after the next second of the action
    lure->Simulate(Hero(), ++seconds);
    return bool(Dummy().HatredEff);
  }
  int seconds = 0;
};

TEST_F(LureTest, MonstersAreLuredUntilTheyAreTooFarAwayOrTheActionEnds) {
  Dummy().SetPosition(inRange);
  EXPECT_TRUE(IsDummyLured());
  Dummy().SetPosition(outOfRange);
  EXPECT_FALSE(IsDummyLured());
  Dummy().SetPosition(inRange);
  EXPECT_TRUE(IsDummyLured());
  lure->StopAction(Hero());
  EXPECT_FALSE(Dummy().HatredEff);
}

TEST_F(LureTest, StillLuresAMonsterWhenAFriendsLureHasEnded) {
  const auto ofFriend = Create(Lure{.duration = -1, .radius = 3000, .effectID = smallBlast});
  Dummy().SetPosition(inRange);
  EXPECT_TRUE(IsDummyLured());
  for (const int second : {0, 1}) ofFriend->Simulate(Hero(), second);
  ofFriend->StopAction(Hero());
  EXPECT_FALSE(Dummy().HatredEff);
  EXPECT_TRUE(IsDummyLured());
}

TEST_F(LureTest, AHiddenMonsterIsNotLured) {  // a boss has called it, and it has to appear first
  Dummy().SetPosition(inRange);
  Dummy().SetHide(true);
  EXPECT_FALSE(IsDummyLured());
  Dummy().SetHide(false);
  EXPECT_TRUE(IsDummyLured());
}

TEST_F(LureTest, ABossIsNotLured) {
  Dummy().SetPosition(inRange);
  Dummy().TypeEntity = ETypeEntity::Boss;
  EXPECT_FALSE(IsDummyLured());
  Dummy().TypeEntity = ETypeEntity::Monster;
  EXPECT_TRUE(IsDummyLured());
}

TEST_F(SkillPartsTest, MovesAHitWithTheHeroAndHurtsTheFirstEnemyThatItTouches) {
  const auto hit = Create(Hit{.duration = 500, .effectID = smallBlast});
  const auto touchedFirst = AddDummy({2, 0, -14}), touchedLater = AddDummy({7, 0, -14});
  run.Step(2);
  hit->Simulate(Hero(), 0);
  run.Step(3);
  EXPECT_EQ(touchedFirst->HPValue(), touchedFirst->HPMaxValue());  // the hero is still too far away
  int framesWithDamage = 0;                                        // to the enemy that he touches first
  for (const auto& enemy : {touchedFirst, touchedLater}) {
    for (int frame = 0; frame < 3; ++frame) {
      Hero().SetPosition(enemy->Position());
      const int64_t before = touchedFirst->HPValue();
      run.Step();
      framesWithDamage += touchedFirst->HPValue() < before;
    }
  }
  EXPECT_EQ(framesWithDamage, 1);
  EXPECT_EQ(touchedLater->HPValue(), touchedLater->HPMaxValue());
  hit->StopAction(Hero());
}

TEST_F(SkillPartsTest, LeavesOutActionsThatItDoesNotKnow) {
  ErrorLog log;
  // The client has no action for CAMERA_SHAKE. Those of the next three types do nothing, but the skill waits for them.
  const auto actions = SkillAction::ParseSkillAction(
      {MakeRecord(Type::CAMERA_SHAKE, 0, {}), MakeRecord(Type::EMIT_PARTICLE, 0, {}),
       MakeRecord(Type::MAKE_SKILL, 0, {Unused()}), MakeRecord(Type::PLAY_SOUND, 0, {Unused(), Unused()}),
       AddBuff{.buffID = strong}.Record()});
  EXPECT_EQ(actions.size(), 4u);
  EXPECT_THAT(log.Take(), ElementsAre("【不支持的技能动作类型，待添加】"));  // "unsupported type of action"
  actions.back()->Simulate(Hero(), 0);
  EXPECT_TRUE(Hero().GetBuffByID(strong));
}

// Intersect() treats a sector as a whole circle, whatever its angle is. Nothing in the game calls it.
TEST(SkillShapes, ContainPointsUpToTheirRadius) {
  using enum ShapeType;
  const TSVector center{1, 0, 1};
  for (const auto type : {CIRCLE, SECTOR}) {
    const SkillShape shape{.shapeType = type, .Radius = 3, .Angle = 30};
    EXPECT_TRUE(shape.Intersect({4, 0, 1}, center)) << int(type);
    EXPECT_TRUE(shape.Intersect({1, 0, -2}, center)) << int(type);
    EXPECT_FALSE(shape.Intersect({4, 0, 1.1_fp}, center)) << int(type);
  }
  EXPECT_THROW((SkillShape{.shapeType = BOX, .Width = 9, .Height = 9}.Intersect({}, {})), Failure);  // unsupported
}

TEST(SkillShapes, TurnADirectionAroundAnAxis) {
  const TSVector turned = SkillShape::RotateRound({0, 0, 5}, TSVector::up, 90);
  EXPECT_LT(turned.DistanceTo(TSVector::right), 0.001_fp);  // its length becomes 1
}

TEST(SkillShapes, AreMadeFromRecordsUnlessTheyAreCapsules) {
  using enum ShapeType;
  QVSkillEditor::SkillShapeNew record;
  record.Radius = 2;
  record.Width = 3;
  record.Height = 4;
  record.Angle = 5;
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

TSVector CircleSize(FP radius) { return {0, 0, radius}; }
TSVector SectorSize(FP radius, FP degrees) { return {radius, degrees, 0}; }

TEST_F(SkillPartsTest, RemovesEnemyBulletsInAnArea) {
  const TSVector place = Hero().Position() + TSVector{0, 0, -5};
  const auto survives = [&](Entity& shooter, TSVector offset, ShapeType shapeType, TSVector size) {
    constexpr int monsterBullet = 10110401;
    const auto bullet = run.World().BulletCreater().GenerateBullet(
        {.EntSelf = &shooter, .BulletID = monsterBullet, .pos = place + offset, .faceTarget = false});
    const auto area = run.World().CreateEffect(
        {.pos = place, .size = size, .caller = &Hero(), .shapeType = shapeType, .targetMask = EffectEntity::Bullets});
    const bool isAlive = !bullet->IsRemoved();
    area->DisposeAll();
    bullet->DisposeAll();
    return isAlive;
  };
  using enum ShapeType;
  const TSVector ahead{0, 0, 1.5_fp}, behind{0, 0, -1.5_fp};
  EXPECT_FALSE(survives(Dummy(), ahead, CIRCLE, CircleSize(2)));
  EXPECT_TRUE(survives(Dummy(), ahead, CIRCLE, CircleSize(1)));
  EXPECT_TRUE(survives(Hero(), ahead, CIRCLE, CircleSize(2)));
  EXPECT_FALSE(survives(Dummy(), ahead, SECTOR, SectorSize(2, 90)));
  EXPECT_TRUE(survives(Dummy(), behind, SECTOR, SectorSize(2, 90)));
}

// An area with buffs gives them to its targets, and doesn't hurt them. Only a sector can do both: extraHurtMask says
// whom it also hurts.
TEST_F(SkillPartsTest, GivesTheBuffsOfAnAreaInsteadOfDamage) {
  StrengthenDummy();
  struct Outcome {
    bool isHurt, hasBuff;
    bool operator==(const Outcome&) const = default;
  };
  const auto create = [&](ShapeType shapeType, TSVector size, int extraHurtMask) {
    run.World().CreateEffect({.pos = Dummy().Position() - TSVector{0, 0, 1},
                              .size = size,
                              .caller = &Hero(),
                              .AutoDeletLogic = 100,  // ms
                              .shapeType = shapeType,
                              .buffs = std::make_shared<std::vector<int>>(std::vector{harmless}),
                              .targetMask = EffectEntity::Enemies,
                              .extraHurtMask = extraHurtMask});
    const Outcome outcome{.isHurt = Dummy().HPValue() < manyHP, .hasBuff = Dummy().HasBuff(harmless)};
    Dummy().RemoveBuff(harmless);
    return outcome;
  };
  using enum ShapeType;
  const Outcome onlyBuff{.isHurt = false, .hasBuff = true}, both{.isHurt = true, .hasBuff = true};
  constexpr int nobody = 0;
  EXPECT_EQ(create(CIRCLE, CircleSize(2), nobody), onlyBuff);
  EXPECT_EQ(create(SECTOR, SectorSize(2, 90), nobody), onlyBuff);
  EXPECT_EQ(create(SECTOR, SectorSize(2, 90), EffectEntity::Enemies), both);
}

// An area that lasts 3 s can give energy three times, a third each time. Its other buffs always do the same.
TEST_F(SkillPartsTest, TheTimeOfAnAreaOnlyCountsForBuffsThatGiveEnergy) {
  constexpr int lightning = 9001, refill = 9002;
  AddToSampleGame(TableRow("Buff_alone", {{"iBuffID", lightning},
                                          {"sAttribute", "Att_Thunder"},
                                          {"sFirstEffects", "SelfFixedDamage - 2"},
                                          {"iTime", 100}}) +
                  TableRow("Buff_alone", {{"iBuffID", refill}, {"sScriptID", "RecoverPercentMP"}, {"sArgs", 50}}));
  StrengthenDummy();
  CEntityData& own = *Hero().DataEntity;
  own.CurrentMP = own.MpMax - 60;
  const auto giveByArea = [&](int buff, int targetMask) {
    run.World().CreateEffect({.pos = Dummy().Position(),
                              .size = CircleSize(1),
                              .caller = &Hero(),
                              .AutoDeletLogic = 3000,  // ms
                              .shapeType = ShapeType::CIRCLE,
                              .buffs = std::make_shared<std::vector<int>>(std::vector{buff}),
                              .targetMask = targetMask});
  };
  giveByArea(lightning, EffectEntity::Enemies);
  EXPECT_EQ(manyHP - Dummy().HPValue(), 2);
  giveByArea(refill, EffectEntity::OnlyCaller);
  EXPECT_EQ(own.CurrentMP, own.MpMax - 60 + 10);  // 50 % of the missing 60, divided by 3
}

TEST_F(SkillPartsTest, HurtsMoreInFrontOfTheCallerIfTheEffectSaysSo) {
  // 300 % damage up to 60 degrees from the direction in which the caller looks, and 100 % elsewhere.
  AddToSampleGame(R"(
[Fx_fx]
iFxID  sExtraParam
1      1|60;300;100
)");
  Hero().DataEntity->attribute->Excute("CritRate%", -10000 * percent);  // no hit is critical
  StrengthenDummy();
  const auto damageAt = [&](int degrees) {  // from the direction in which the hero looks
    Dummy().SetPosition(Hero().Position() + Rotation::Euler(0, degrees, 0) * Hero().transform->Forward());
    Dummy().DataEntity->CurrentHP = manyHP;
    run.World().CreateEffect({.pos = Hero().Position(),
                              .size = CircleSize(3),
                              .caller = &Hero(),
                              .AutoDeletLogic = 100,  // ms
                              .shapeType = ShapeType::CIRCLE,
                              .targetMask = EffectEntity::Enemies,
                              .fxID = 1});
    return manyHP - Dummy().HPValue();
  };
  const int64_t damageBehind = damageAt(180);
  EXPECT_GT(damageBehind, 0);
  for (const int degrees : {0, 59}) EXPECT_EQ(damageAt(degrees), 3 * damageBehind);
  EXPECT_EQ(damageAt(61), damageBehind);
}

TEST_F(SkillPartsTest, ABlowTurnsBulletsBackOrRemovesThem) {
  constexpr int turnsBack = 1, isRemoved = 2;
  AddToSampleGame(BulletRow(turnsBack, {{"iCanBeRebound", 1}, {"iCanBeResist", 1}}) +
                  BulletRow(isRemoved, {{"iCanBeRebound", 0}, {"iCanBeResist", 1}}));
  const TSVector place = Hero().Position() + TSVector{2.5_fp, 0, 0};
  const auto hitBullet = [&](int bulletID) {
    const auto bullet = run.World().BulletCreater().GenerateBullet(
        {.EntSelf = &Dummy(), .BulletID = bulletID, .pos = place, .faceTarget = false});
    const auto blow =
        run.World().CreateEffect({.pos = place, .size = TSVector::one, .caller = &Hero(), .reboundBullet = true});
    run.Step();
    blow->DisposeAll();
    return bullet;
  };
  const auto bullet = hitBullet(turnsBack);
  EXPECT_EQ(bullet->EntityOwn.Get(), &Hero());  // so it hurts monsters
  EXPECT_FALSE(bullet->IsRemoved());
  run.Step(2);
  EXPECT_LT(bullet->moveDir.z, 0);  // it flew along +z
  EXPECT_TRUE(hitBullet(isRemoved)->IsRemoved());
}

// --- particles

struct ParticlePaths : SkillPartsTest {
  using PathType = QVSkillEditor::SkillPath::PathType;
  const TSVector start{1, 0, 1};
  const Ref<EffectEntity> particle = run.World().CreateEffect<PureEffectEntity>({.pos = start, .caller = &run.Hero()});
  // Returns where the particle is after each of these shares of its time.
  std::vector<TSVector> Move(PathType type, std::vector<Ref<ContentValue>> args, std::initializer_list<FP> shares) {
    const auto record = Make<QVSkillEditor::SkillPath>();
    record->pathType = type;
    record->Args = std::move(args);
    SkillPath path(*record);
    path.StartPath(*particle);
    std::vector<TSVector> places;
    for (const FP share : shares) {
      path.UpdatePath(*particle, share);
      places.push_back(particle->Position());
    }
    return places;
  }
};

// A particle flies ten times as far as its line is long. The skills' files are made for this speed.
TEST_F(ParticlePaths, ALineReachesItsEndAfterATenthOfTheTimeAndGoesOn) {
  const auto from = Position(0, 0, 0), to = Position(1000, 0, 0);  // 1 m
  EXPECT_THAT(Move(PathType::LINE, {from, to}, {0.1_fp, 1}),
              ElementsAre(TSVector{0.1_fp * 10, 0, 0}, TSVector{10, 0, 0}));
  EXPECT_EQ(particle->transform->Forward(), TSVector::right);  // it looks where it flies
}

TEST_F(ParticlePaths, AHelixGoesOnceAroundTheStartAndComesNearer) {
  constexpr int radius = 2;
  const auto places = Move(PathType::HELIX, {Decimal(radius * 1000)}, {0.25_fp});
  // After a quarter of the time, it has gone a quarter of the circle, and lost a quarter of its distance.
  EXPECT_EQ(places[0], start + TSVector::right * radius * 3 / 4);
}

TEST_F(ParticlePaths, AScaleChangesTheSize) {
  Move(PathType::SCALE, {Decimal(1000), Decimal(3000)}, {0.5_fp});
  EXPECT_EQ(particle->transform->Scale(), TSVector::one * 2);  // halfway from 1 to 3
}

TEST_F(ParticlePaths, AParticleWithAnUnsupportedPathStaysAtTheStart) {
  EXPECT_THAT(Move(PathType::PARABOLA, {}, {1}), ElementsAre(start));
}

TEST_F(ParticlePaths, AFixedPositionIsWhereTheParticleStays) {
  EXPECT_THAT(Move(PathType::FIXED_POSITION, {Position(0, 0, -3000), Unused()}, {1}), ElementsAre(TSVector{0, 0, -3}));
}

struct TimedEffect {
  int startTime;  // ms
  int effectID;
};
// The emitter's particles last 100 ms, and don't move.
Ref<SkillParticleEmitter> CreateEmitter(std::initializer_list<TimedEffect> effects) {
  const auto emitter = Make<QVSkillEditor::SkillParticleEmitter>();
  emitter->Duration = -1;  // it has no end by time
  for (const auto& [startTime, effectID] : effects) {
    const auto particle = Make<QVSkillEditor::SkillParticle>();
    particle->StartTime = startTime;
    particle->Duration = 100;
    particle->Effect = std::to_string(effectID);
    particle->Path = Make<QVSkillEditor::SkillPath>();
    emitter->Particles.push_back(particle);
  }
  return Make<SkillParticleEmitter>(emitter, EffectEntity::Enemies);
}

// The particles hurt in this order, so it has to be the same on all devices.
TEST_F(SkillPartsTest, ReleasesTheParticlesThatAreDueTheLastOneFirst) {
  const auto emitter = CreateEmitter({{0, smallBlast}, {100, largeBlast}, {300, smallBlast}});
  const auto effectsInFrame = [&](int frame) {
    run.Take<LMEvent_BindEffView>();
    emitter->Simulate(Hero(), LogicFrameDeltaFP * frame);
    run.Step();
    std::vector<int> ids;
    for (const auto& event : run.Take<LMEvent_BindEffView>()) ids.push_back(event.Entity->FxID);
    return ids;
  };
  EXPECT_THAT(effectsInFrame(1), IsEmpty());                            // the emitter only starts
  EXPECT_THAT(effectsInFrame(2), ElementsAre(largeBlast, smallBlast));  // 132 ms
  EXPECT_THAT(effectsInFrame(3), IsEmpty());
  run.Step();  // both particles end in this frame. A particle that was released now would start a frame later
  EXPECT_THAT(effectsInFrame(6), ElementsAre(smallBlast));  // 396 ms
  EXPECT_TRUE(emitter->IsOver());
  run.Step(5);  // until the last particle is over
  EXPECT_TRUE(run.World().GetEntities<EffectEntity>().empty());
}

// An emitter releases a particle in one frame, and the particle starts in the next one.
TEST_F(SkillPartsTest, RemovesParticlesThatHaveNotStartedWhenTheHeroDies) {
  // The world has a particle among its systems until the particle is over.
  const auto hasParticle = [&] { return bool(run.World().GetSystem<SkillParticle>()); };
  const auto hasParticleAfterNextFrame = [&](bool heroDies) {
    const auto emitter = CreateEmitter({{0, smallBlast}});
    for (int frame = 1; frame < 3; ++frame) emitter->Simulate(Hero(), LogicFrameDeltaFP * frame);
    EXPECT_TRUE(hasParticle());
    if (heroDies) LevelRun::Kill(Hero());
    run.Step();
    return hasParticle();
  };
  constexpr bool lives = false, dies = true;
  EXPECT_TRUE(hasParticleAfterNextFrame(lives));
  run.Step(600ms);  // until this particle is over
  EXPECT_FALSE(hasParticleAfterNextFrame(dies));
}

// --- passive skills

// A hero leaves a trail of pieces. Their buffs are in the spell's row. How long they last is in the skill's row: its
// second argument, 0.5 s. The 99 in the spell's row doesn't count.
TEST_F(SkillPartsTest, GivesTheBuffsOfATrailToEnemiesOnIt) {
  constexpr int id = 2901;
  AddToSampleGame(TableRow("Skill_alone", {{"iSkillID", id}, {"sDebuffs", "5003|5004"}, {"sArgs", "x|99"}}) +
                  TableRow("Skill_skill", {{"iSkillID", id}, {"sArgs", "x|0.5"}}));
  const auto spellRow = CDTMgr::Instance().DT_Skill_Alone.GetItemByID(id);
  const auto skillRow = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(id);
  const auto spell = CPassiveSpell::CreateSpell("");
  spell->Load(Hero(), skillRow, spellRow);
  constexpr bool visible = true, invisible = false;
  constexpr int anyID = 1;
  const auto layPiece = [&](bool showEff) {
    const auto entity = run.World().CreateEntityByTypeID(anyID, ETypeEntity::SkillGoods, Dummy().Position(),
                                                         Rotation::identity, {.owner = &Hero(), .showEff = showEff});
    const Ref<SkillGoodBase> piece(dynamic_cast<SkillGoodBase*>(entity.Get()));
    piece->Init(Hero(), *spell);
    return piece;
  };
  // The head of the trail is visible, and stays until the spell ends. The pieces behind it are invisible.
  const auto tail = layPiece(invisible), otherTail = layPiece(invisible), head = layPiece(visible);
  Hero().SetPosition(Dummy().Position());
  run.Step(3);
  for (const int buff : {harmless, slowed}) {
    EXPECT_TRUE(Dummy().HasBuff(buff));
    EXPECT_FALSE(Hero().HasBuff(buff));
  }
  run.Step(250ms);
  EXPECT_FALSE(tail->IsDisposed());
  run.Step(250ms);
  EXPECT_TRUE(tail->IsDisposed());
  EXPECT_TRUE(otherTail->IsDisposed());
  EXPECT_FALSE(head->IsDisposed());
  head->DisposeAll();
}

// A sub-skill improves its main skill. A weapon may have brought the main skill, and takes it away again.
TEST_F(SkillPartsTest, KeepsASubSkillWhenItsMainSkillIsRemoved) {
  LoadConfig(R"(
[Skill_skill]
iID  iSkillID  iMainSkillID  sAttributes
1    1         0             "Attack + 5"
2    2         1             "Attack + 7"
)");
  constexpr int mainSkill = 1, subSkill = 2;
  const auto& skills = Hero().SkillAgent->GetSkillList();
  const auto attack = [&] { return Hero().DataEntity->attribute->AttackValue.Value(); };
  const auto before = attack();
  Hero().AddPassiveSkill(subSkill);  // is refused without its main skill
  EXPECT_EQ(attack(), before);
  for (const int id : {mainSkill, subSkill}) Hero().AddPassiveSkill(id);
  EXPECT_EQ(attack(), before + 5 + 7);
  Hero().RemovePassiveSkill(mainSkill);
  EXPECT_THAT(skills, ElementsAre(subSkill));
  EXPECT_EQ(attack(), before + 7);
  for (const int id : {mainSkill, subSkill}) Hero().AddPassiveSkill(id);
  EXPECT_EQ(attack(), before + 5 + 7);  // the sub-skill doesn't count twice
  for (const int id : {mainSkill, subSkill}) Hero().RemovePassiveSkill(id);
  EXPECT_THAT(skills, IsEmpty());
  EXPECT_EQ(attack(), before);
}

// Each readable attribute of a cell counts. In a cell of buffs, a single damaged id makes all of them invalid.
TEST_F(SkillPartsTest, UsesTheAttributesThatADamagedCellStillHas) {
  constexpr int skill = 2901;
  AddToSampleGame(
      TableRow("Skill_skill", {{"iSkillID", skill}, {"sAttributes", "Attack + 5|Attack"}, {"sBuffs", "5003|x"}}));
  const auto attack = [&] { return Hero().DataEntity->attribute->AttackValue.Value(); };
  const auto before = attack();
  ErrorLog log;
  Hero().AddPassiveSkill(skill);
  EXPECT_EQ(attack(), before + 5);
  EXPECT_FALSE(Hero().HasBuff(harmless));
  EXPECT_THAT(log.Take(), ElementsAre("error get goods:Attack", "x is no whole number in the cell 5003|x"));
  Hero().RemovePassiveSkill(skill);
  EXPECT_EQ(attack(), before);
}

// --- passive skills and buffs that are configured in code. Nothing in the game uses them

TEST_F(SkillPartsTest, AChancePassesAsOftenAsItsPercentageSays) {
  const auto countPassesOf200 = [&](int percent) {
    PassivePreConditionCfg_Random chance;
    chance.mValue = percent;
    int count = 0;
    for (int i = 0; i < 200; ++i) count += chance.IsValid();
    return count;
  };
  EXPECT_EQ(countPassesOf200(100), 200);
  EXPECT_NEAR(countPassesOf200(50), 100, 40);
  EXPECT_EQ(countPassesOf200(0), 0);
}

TEST_F(SkillPartsTest, TheFilterForHPPercentAcceptsAllThatLive) {
  const PassiveTargetFilter_HpPercent hasHP;
  EXPECT_TRUE(hasHP.IsValid(Dummy()));
  Dummy().DataEntity->CurrentHP = 0;
  EXPECT_FALSE(hasHP.IsValid(Dummy()));
}

TEST_F(SkillPartsTest, ReadsPassiveRecordsOrLogsAnErrorIfPartsAreMissing) {
  constexpr int plus = 1;
  LayerRecoverData recover;
  recover.Init({"4", "Attack% + 5"});  // 4: a boss. 5 % more attack
  EXPECT_EQ(std::tuple(recover.mCheckType, recover.mAttrStr, recover.mSymbol, recover.mValue),
            std::tuple(LayerRecoverCheckType::Boss, "Attack%", plus, 0.05f));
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

// A buff without effect.
std::string BuffRow(int id) { return TableRow("Buff_alone", {{"iBuffID", id}, {"iTime", 60'000}}); }

// These skills have their ids in ConfigMgr::GetPassiveSkillCfgByID(), and are in the hero's PassiveSkillComp. The
// skills that he learns are in his SkillAgent.
TEST_F(SkillPartsTest, ASkillThatIsConfiguredInCodeAddsItsAttackOnce) {
  constexpr int addsAttack = 2;
  const auto attack = [&] { return Hero().DataEntity->attribute->AttackValue.Value(); };
  const auto before = attack();
  for (int i = 0; i < 2; ++i) Hero().PassiveSkillComp->AddSkill(addsAttack);
  EXPECT_EQ(attack(), before + 5);
  Hero().PassiveSkillComp->RemoveSkill(addsAttack);
  EXPECT_EQ(attack(), before);
}

TEST_F(SkillPartsTest, ASkillThatIsConfiguredInCodeBuffsMonstersAtAnEvent) {
  constexpr int buffsMonsters = 1, buffOfMonsters = 1;  // the skill, and its buff in the table of buffs
  AddToSampleGame(BuffRow(buffOfMonsters));
  Hero().PassiveSkillComp->AddSkill(buffsMonsters);
  const auto areMonstersBuffedByEvent = [&] {
    GameMgr::DispatchEvent("EnterMonsRoom", 0);
    return Dummy().HasBuff(buffOfMonsters);
  };
  EXPECT_TRUE(areMonstersBuffedByEvent());
  Dummy().RemoveBuff(buffOfMonsters);
  Hero().PassiveSkillComp->RemoveSkill(buffsMonsters);
  EXPECT_FALSE(areMonstersBuffedByEvent());
}

// CreateBuff() gets the kind of the buff, and the id of its configuration in ConfigMgr::GetBuffCfgByID().
TEST_F(SkillPartsTest, AddsAndEndsBuffsThatAreConfiguredInCode) {
  constexpr int stun = 1, protection = 3;
  BuffComp& buffs = *Hero().BuffComp;
  const int protections = Hero().DataEntity->InvincibleCount;
  buffs.CreateBuff("Invincible", protection);
  EXPECT_EQ(Hero().DataEntity->InvincibleCount, protections + 1);
  run.Step(2.95s);  // 2.97 s of 3 s
  EXPECT_TRUE(buffs.GetBuffByID(protection));
  run.Step(3);
  EXPECT_FALSE(buffs.GetBuffByID(protection));
  EXPECT_EQ(Hero().DataEntity->InvincibleCount, protections);

  buffs.CreateBuff("Dizzy", stun);
  EXPECT_EQ(Hero().DataEntity->DizzyCount, 1);
  buffs.RemoveBuff(stun);
  EXPECT_EQ(Hero().DataEntity->DizzyCount, 0);
  EXPECT_FALSE(buffs.CreateBuff("Nothing", protection));  // there is no such kind
}

TEST_F(SkillPartsTest, ABuffThatIsConfiguredInCodeAddsAnotherOneAtIntervals) {
  constexpr int addsBuff = 2;  // id in GetBuffCfgByID()
  constexpr int added = 3;     // in the table of buffs
  AddToSampleGame(BuffRow(added));
  Hero().BuffComp->CreateBuff("IntervalAddBuff", addsBuff);  // each 5 s
  for (int i = 0; i < 2; ++i) {
    run.Step(4.7s);
    EXPECT_FALSE(Hero().HasBuff(added));
    run.Step(400ms);
    EXPECT_TRUE(Hero().HasBuff(added));
    Hero().RemoveBuff(added);
  }
  Hero().BuffComp->RemoveBuff(addsBuff);
  EXPECT_FALSE(Hero().BuffComp->GetBuffByID(addsBuff));
}

}  // namespace
