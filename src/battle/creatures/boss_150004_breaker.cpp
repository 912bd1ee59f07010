// Boss 150004 has five skills:
//   01  it calls four monsters
//   02  ten rings of bullets, each turned a little further
//   03  marks the place where its target stands, and strikes there a second later
//   04  it leaps onto its target, and three shocks run outward from there
//   05  it charges at its target, and fires a shot
// The clips "Skill01" to "Skill05" have numbers of their own: a skill may show any of them.
#include <array>
#include <vector>

#include "battle/ai/patterns/dashes.h"
#include "battle/ai/patterns/summons.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/bullet/riding_blades.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

using enum EAIBehaviorState;

namespace {

// --- weapons. Each fires the bullet with the same id
constexpr int ringWeapon = 13000802;  // of monster 130008, too
constexpr int strikeWeapon = 15000403;
constexpr int shockWeapon = 15000404;
constexpr int chargeWeapon = 1500040501;     // hurts heroes in the way of the charge
constexpr int chargeEndWeapon = 1500040502;  // shoots where the charge ends

// --- bullets

// in the game: Bullet15000403
class BreakerStrike : public BulletBaseEntity {  // the strike of skill 03
  bool HitWall() const override { return false; }
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    constexpr FP length = 3, radius = 3;
    OnCreatePhxCapsule(id, length, radius);
    Body()->SetLayer(CLayerMgr::Bullet);
  }
};

// Skill 04: three shocks around the place of the landing, each farther out. The ground between them is safe.
class BreakerShocks : public BulletBaseEntity {  // in the game: Bullet15000404
  struct Shock {
    FP time;                // s after the landing
    FP minRange, maxRange;  // it hurts heroes between these distances
  };
  static constexpr std::array<Shock, 3> shocks{{{.time = 0.1_fp, .minRange = 0, .maxRange = 5},
                                                {.time = 0.8_fp, .minRange = 6, .maxRange = 7.1_fp},
                                                {.time = 1.4_fp, .minRange = 8.6_fp, .maxRange = 9.7_fp}}};
  bool HitWall() const override { return false; }
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    startTime = mWorldMgr->CurTime();
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (bulletCnt == shocks.size() || mWorldMgr->CurTime() <= startTime + shocks[bulletCnt].time) return;
    const Shock& shock = shocks[bulletCnt++];
    if (IsDeadOrRemoved(EntityOwn.Get())) return;
    for (Player* const player : mWorldMgr->GetPlayers()) {
      const FP distance = player->Position().DistanceTo(Position());
      if (distance > shock.minRange && distance < shock.maxRange) TrigHurt(*player);
    }
  }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  FP startTime;
  std::size_t bulletCnt = 0;  // shocks so far
};

// in the game: Bullet1500040501
class BreakerChargeBlade : public ChargeBlade {  // rides ahead of the charge of skill 05
  FP offset() const override { return 2.25_fp; }
  TSVector BodySize() const override { return {3, 0.8_fp, 0.8_fp}; }
};

// --- skills

// in the game: AIBehavior_move15000402
struct BreakerShootTurningRings : MonsterRoutine {  // skill 02: ten rings of six, each turned 16 degrees further
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(ringWeapon);
    for (int ring = 0; ring < 10; ++ring) {
      if (ring > 0) co_await For(0.1_fp);
      for (int i = 0; i < 6; ++i) Shoot({0, 0.15_fp, 0}, i * 60 + ring * 16);
    }
    co_await NextFrame();
  }
};

// Skill 03: marks the place where its target stands, and strikes there a second later.
struct BreakerStrikeMarkedPlace : MonsterRoutine {  // in the game: AIBehavior_move15000403
  explicit BreakerStrikeMarkedPlace(::Entity& entity)
      : MonsterRoutine(entity), warningEff(entity, strikeMarkEffect, 3 / strikeMarkRadius) {}
  Routine Run() override {
    EquipWeapon(strikeWeapon);
    const ::Entity* const target = Target();
    if (!target) co_return;
    const TSVector targetPos = target->Position() + TSVector::up * 0.1_fp;
    warningEff.Show(targetPos);
    AtEnd("mark", [this] { warningEff.Hide(); });
    co_await For(1);
    if (const auto bullet = Shoot()) bullet->SetPosition(targetPos);
  }

  ReusableEffect warningEff;
};

// Skill 04, first half: leaps onto the place where its target stood when the skill began. A mark shows the place. The
// landing hits each hero within 5 m.
struct BreakerLeapOntoTarget : MonsterRoutine {  // in the game: AIBehavior_move15000404_Rising
  explicit BreakerLeapOntoTarget(::Entity& entity)
      : MonsterRoutine(entity), warningEff(entity, strikeMarkEffect, hitRadius / strikeMarkRadius) {}
  Routine Run() override {
    const ::Entity* const target = Target();
    if (!target) co_return;
    TurnTo(target);
    targetPos = LandingPlace(target->Position());
    while (!HasTurned()) co_await NextFrame();
    if (!Target()) co_return;

    // Shows the mark, and takes off.
    const FP distance = GroundDistance();
    AniMachine().ChangeState("Skill01");
    warningEff.Show(targetPos + TSVector::up * 0.1_fp);
    AtEnd("mark", [this] { warningEff.Hide(); });
    LaterInRun(0.25_fp, [this] { TakeOff(); });
    const auto inTheAir = [this] { return Entity->ableToMoveVertical; };
    co_await Until(inTheAir);

    // Rises until it is 3 m before the middle of its way.
    for (Walk(); GroundDistance() > distance / 2 + 3; Walk()) co_await NextFrame();

    // Flies straight down to the place, until it is there or has passed it.
    for (FP lastWay = targetPos.DistanceTo(Entity->Position()) + 1;;) {
      co_await NextFrame();
      const TSVector way = targetPos - Entity->Position();
      if (way.Length() <= 0.6_fp || way.Length() >= std::exchange(lastWay, way.Length())) break;
      Aim(way);
      Walk();
    }
    Entity->SetPosition(targetPos);  // also when it was too fast, or something held it

    for (Player* const player : worldMgr->GetPlayers()) {
      if (player->Position().DistanceTo(targetPos) <= hitRadius) player->BeHit({.num = 3});
    }
  }

  // If a target is less than 3 m from a wall, the boss only leaps four fifths of the way.
  TSVector LandingPlace(TSVector target) const {
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room) return target;
    return room->NearestFree(room->IsPosInRoom(target, {3, 0, 3}) ? target : Entity->Position().Lerp(target, 0.8_fp));
  }
  void TakeOff() {
    LeaveGround();
    MakeHardToHit();
    SetSpeedFactor(7);
    Aim((targetPos - Entity->Position()).Normalized() + TSVector::up);
    StartWalkWithoutClip();
  }
  void Aim(TSVector way) {
    SetHeading(way.Normalized());
    m_MoveData._moveDirection = m_MoveData.direction;  // it also moves up and down
  }
  FP GroundDistance() const {
    const TSVector way = targetPos - Entity->Position();
    return TSVector{way.x, 0, way.z}.Length();
  }

  static constexpr FP hitRadius = 5;
  ReusableEffect warningEff;
  TSVector targetPos;  // where it lands
};

// in the game: AIBehavior_move15000404_Attack
struct BreakerSendOutShocks : MonsterPattern {  // skill 04, second half: the shocks
  using MonsterPattern::MonsterPattern;
  void Initialize() override {
    MonsterPattern::Initialize();
    EquipWeapon(shockWeapon);
    Shoot();
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
};

// Skill 05, first half: turns to its target, and charges that way. It goes up to 2 m farther than the target was
// away before the turn.
struct BreakerChargeAtTarget : RushAhead {        // in the game: AIBehavior_move15000405_Impact
  static constexpr int chargeSpeedPercent = 500;  // of its own speed
  explicit BreakerChargeAtTarget(::Entity& entity) : RushAhead(entity, chargeSpeedPercent) {
    isStartMoveFirst = false;  // it turns before it sets out
  }
  void Initialize() override {
    target = Target();
    originPos = Entity->Position();
    if (target) targetDis = target->Position().DistanceTo(originPos) + 2;
    RushAhead::Initialize();
    if (!target) return;
    EquipWeapon(chargeWeapon);
    DisposeAtEnd(Shoot());
    SetClipSpeed("Skill02", 1);
    AniMachine().ChangeState("Skill02");
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    if (isRotateFinish) return RushAhead::FrameTick(deltaTime);
    if (!target) return SUCCESS;
    Rotate(target.Get());
    if (!isRotateFinish) return RUNNING;
    rushDir = Entity->transform->Forward();
    StartRush();  // once more: Initialize() leaves it out if the boss faces a wall
    AIMoveStart();
    return RUNNING;
  }
  FP rushDuration() const override { return 1.6_fp; }
  bool playRunAnim() const override { return false; }
  bool CheckEnd() override {
    return Entity->Position().DistanceTo(originPos) > targetDis || ReachBound() || Now() > endTime;
  }
  void OnEndIfAlive() override { AniMachine().ChangeState("Idle"); }

  bool ReachBound() const {  // a wall or rock is near
    constexpr FP lookAhead = 2;
    constexpr uint32_t walls = LayerMask(CLayerMgr::Stone, CLayerMgr::MapOutWall);
    const auto ahead = rushDir.Normalized();
    return !worldMgr->PhysicsMgr().RaycastAll(Entity->Position(), ahead, lookAhead, walls, Entity).empty();
  }

  Weak<::Entity> target;
  TSVector originPos;  // where the charge began
  FP targetDis;        // the charge ends at this distance from there
};

// Skill 05, second half: a shot. The skill ends at once, and the shot comes 0.4 s later.
struct BreakerShootAhead : MonsterPattern {  // in the game: AIBehavior_move15000405_Attack
  using MonsterPattern::MonsterPattern;
  void Initialize() override {
    MonsterPattern::Initialize();
    EquipWeapon(chargeEndWeapon);
    AniMachine().ChangeState("Skill03");
    LaterIfAlive(0.4_fp, [this] { Shoot({0, 0, 2}); });
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct BreakerTree : CyclingBossTree {  // in the game: AIBehaviorTree_150004
  Skills CreateAIRoot() override {
    return {{"15000401", SummonAround({.count = 4,
                                       .secondsApart = 0.2_fp,
                                       .delaySeconds = 1,
                                       .kinds = {110007, 110008, 120006, 120007, 130008}})},
            {"15000402", Sequence({ChangeAniState("Skill01"), PauseMs(1000), ShootTurningRings()})},
            {"15000403", Sequence({ChangeAniState("Skill04"), MarkAndStrikeTarget()})},
            {"15000404", Sequence({LeapOntoTarget(), SendOutShocks(), PauseMs(1000)})},
            {"15000405", Sequence({TurnToTarget(), PauseMs(250), ChargeAtTarget(), ShootAhead()})}};
  }
  BehaviorNode ShootTurningRings() { return Leaf<BreakerShootTurningRings>(); }
  BehaviorNode MarkAndStrikeTarget() { return Leaf<BreakerStrikeMarkedPlace>(); }
  BehaviorNode LeapOntoTarget() { return Leaf<BreakerLeapOntoTarget>(); }
  BehaviorNode SendOutShocks() { return Leaf<BreakerSendOutShocks>(); }
  BehaviorNode ChargeAtTarget() { return Leaf<BreakerChargeAtTarget>(); }
  BehaviorNode ShootAhead() { return Leaf<BreakerShootAhead>(); }

  // Where the config names an unknown skill, this boss wanders for the seconds given there. Others stand for half a
  // second.
  void AddStep(AIBehavior_sequence& cycle, std::string_view id, int seconds) override {
    BossTree::AddStep(cycle, id, seconds);
  }
};

}  // namespace

void RegisterBoss150004(const CreatureClasses& all) {
  all.bullets.Add<BreakerStrike>(strikeWeapon);
  all.bullets.Add<BreakerShocks>(shockWeapon);
  all.bullets.Add<BreakerChargeBlade>(chargeWeapon);
  all.trees.Add<BreakerTree>(150004);
}
