// The Breaker, boss 150004. Its skills:
//   01  it calls four monsters
//   02  ten rings of bullets, each turned a little further
//   03  marks the place where its target stands, and strikes there a second later
//   04  it leaps onto its target, and three shocks run outward from there
//   05  it charges at its target, and fires a shot
// The clips "Skill01" to "Skill05" don't belong to the skills with these numbers: a skill may show any of them.
#include <array>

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

// --- skill 02: rings of bullets

constexpr int ringWeapon = 13000802;  // monster 130008 has it, too

struct BreakerShootTurningRings : MonsterRoutine {  // old name: AIBehavior_move15000402
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(ringWeapon);
    for (int ring = 0; ring < 10; ++ring) {
      if (ring > 0) co_await For(0.1_fp);
      const int turn = ring * 16;  // degrees
      for (int i = 0; i < 6; ++i) Shoot({0, 0.15_fp, 0}, i * 60 + turn);
    }
    co_await NextFrame();  // part of the boss's timing
  }
};

// --- skill 03: strikes the place where its target stands

constexpr int strikeWeapon = 15000403;
constexpr FP strikeRadius = 3;

class BreakerStrike : public BulletBaseEntity {  // old name: Bullet15000403
  bool HitWall() const override { return false; }
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    constexpr FP length = 3;
    OnCreatePhxCapsule(id, length, strikeRadius);
    Body()->SetLayer(CLayerMgr::Bullet);
  }
};

struct BreakerStrikeMarkedPlace : MonsterRoutine {  // old name: AIBehavior_move15000403
  explicit BreakerStrikeMarkedPlace(::Entity& entity)
      : MonsterRoutine(entity), mark(entity, strikeMarkEffect, strikeRadius / strikeMarkRadius) {}
  Routine Run() override {
    EquipWeapon(strikeWeapon);
    const ::Entity* const target = Target();
    if (!target) co_return;
    const TSVector place = target->Position() + TSVector::up * 0.1_fp;
    mark.Show(place);
    AtEnd("mark", [this] { mark.Hide(); });
    co_await For(1);
    if (const auto bullet = Shoot()) bullet->SetPosition(place);
  }

  ReusableEffect mark;
};

// --- skill 04: leaps onto its target, and sends out shocks

constexpr int shockWeapon = 15000404;  // old name of the attack: AIBehavior_move15000404_Attack

// Three shocks around the place of the landing, each farther out. The ground between them is safe.
class BreakerShocks : public BulletBaseEntity {  // old name: Bullet15000404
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
    landingTime = mWorldMgr->CurTime();
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (shocksDone == shocks.size() || mWorldMgr->CurTime() <= landingTime + shocks[shocksDone].time) return;
    const Shock& shock = shocks[shocksDone++];
    if (IsDeadOrRemoved(EntityOwn.Get())) return;
    for (Player* const player : mWorldMgr->GetPlayers()) {
      const FP distance = player->Position().DistanceTo(Position());
      if (distance > shock.minRange && distance < shock.maxRange) TrigHurt(*player);
    }
  }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}  // only the shocks hurt

  FP landingTime;  // of the world
  std::size_t shocksDone = 0;
};

// Leaps onto the place where its target stood when the skill began. A mark shows the place. The landing hits each hero
// within 5 m.
struct BreakerLeapOntoTarget : MonsterRoutine {  // old name: AIBehavior_move15000404_Rising
  explicit BreakerLeapOntoTarget(::Entity& entity)
      : MonsterRoutine(entity), mark(entity, strikeMarkEffect, hitRadius / strikeMarkRadius) {}
  Routine Run() override {
    const ::Entity* const target = Target();
    if (!target) co_return;
    TurnTo(target);
    landing = LandingPlace(target->Position());
    while (!IsTurnOver()) co_await NextFrame();
    if (!Target()) co_return;

    // Shows the mark, and takes off.
    const FP distance = GroundDistance();
    AniMachine().ChangeState("Skill01");
    mark.Show(landing + TSVector::up * 0.1_fp);
    AtEnd("mark", [this] { mark.Hide(); });
    LaterInRun(0.25_fp, [this] { TakeOff(); });
    const auto inTheAir = [this] { return Entity->ableToMoveVertical; };
    co_await Until(inTheAir);

    // Rises until it is 3 m before the middle of its way.
    for (Walk(); GroundDistance() > distance / 2 + 3; Walk()) co_await NextFrame();

    // Flies straight to the place, until it is there or has passed it.
    for (FP lastDistance = landing.DistanceTo(Entity->Position()) + 1;;) {
      co_await NextFrame();
      const TSVector way = landing - Entity->Position();
      const bool isThere = way.Length() <= 0.6_fp, hasPassed = way.Length() >= lastDistance;
      if (isThere || hasPassed) break;
      lastDistance = way.Length();
      Aim(way);
      Walk();
    }
    Entity->SetPosition(landing);  // also when it was too fast, or something held it

    for (Player* const player : worldMgr->GetPlayers()) {
      if (player->Position().DistanceTo(landing) <= hitRadius) player->BeHit({.num = 3});  // HP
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
    Aim((landing - Entity->Position()).Normalized() + TSVector::up);
    StartWalkWithoutClip();
  }
  void Aim(TSVector way) {
    SetHeading(way.Normalized());
    stick._moveDirection = stick.direction;  // it also moves up and down
  }
  FP GroundDistance() const {
    const TSVector way = landing - Entity->Position();
    return TSVector{way.x, 0, way.z}.Length();
  }

  static constexpr FP hitRadius = 5;
  ReusableEffect mark;
  TSVector landing;  // the place
};

// --- skill 05: charges at its target, and fires a shot

constexpr int chargeWeapon = 1500040501;
constexpr int chargeEndWeapon = 1500040502;

// Hurts heroes in the way of the charge.
class BreakerChargeBlade : public ChargeBlade {  // old name: Bullet1500040501
  FP offset() const override { return 2.25_fp; }
  TSVector BodySize() const override { return {3, 0.8_fp, 0.8_fp}; }
};

// Turns to its target, and charges that way. The charge goes up to 2 m farther than the target was away before the
// turn.
struct BreakerChargeAtTarget : RushAhead {  // old name: AIBehavior_move15000405_Impact
  static constexpr int percentOfItsSpeed = 500;
  explicit BreakerChargeAtTarget(::Entity& entity) : RushAhead(entity, percentOfItsSpeed) {
    setsOutAtOnce = false;  // it turns before it sets out
  }
  void Initialize() override {
    hasTurned = false;
    target = Target();
    start = Entity->Position();
    if (target) maxDistance = target->Position().DistanceTo(start) + 2;
    RushAhead::Initialize();
    if (!target) return;
    EquipWeapon(chargeWeapon);
    DisposeAtEnd(Shoot());
    SetClipSpeed("Skill02", 1);
    AniMachine().ChangeState("Skill02");
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    if (hasTurned) return RushAhead::FrameTick(deltaTime);
    if (!target) return SUCCESS;
    hasTurned = TurnTowards(target.Get());
    if (!hasTurned) return RUNNING;
    rushDir = Entity->transform->Forward();
    StartRush();  // again, since Initialize() leaves it out if the boss faces a wall
    SetOut();
    return RUNNING;
  }
  FP rushDuration() const override { return 1.6_fp; }
  bool PlaysRunClip() const override { return false; }
  bool CheckEnd() override {
    return Entity->Position().DistanceTo(start) > maxDistance || IsWallNear() || Now() > endTime;
  }
  void OnEndIfAlive() override { AniMachine().ChangeState("Idle"); }

  bool IsWallNear() const {  // or a rock
    constexpr FP lookAhead = 2;
    constexpr uint32_t walls = LayerMask(CLayerMgr::Stone, CLayerMgr::MapOutWall);
    const auto ahead = rushDir.Normalized();
    return !worldMgr->PhysicsMgr().RaycastAll(Entity->Position(), ahead, lookAhead, walls, Entity).empty();
  }

  bool hasTurned = false;  // to its target
  Weak<::Entity> target;
  TSVector start;
  FP maxDistance;  // the charge ends at this distance from the start
};

struct BreakerShootAhead : MonsterRoutine {  // old name: AIBehavior_move15000405_Attack
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(chargeEndWeapon);
    AniMachine().ChangeState("Skill03");
    LaterIfAlive(0.4_fp, [this] { Shoot(Ahead(2)); });  // the skill doesn't wait for this
    co_return;
  }
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct BreakerTree : CyclingBossTree {  // old name: AIBehaviorTree_150004
  Skills CreateAIRoot() override {
    return {{"15000401",
             SummonAround({.count = 4, .secondsApart = 0.2_fp, .delaySeconds = 1, .kinds = {110007, 110008, 120006}})},
            {"15000402", Sequence({ChangeAniState("Skill01"), PauseMs(1000), Leaf<BreakerShootTurningRings>()})},
            {"15000403", Sequence({ChangeAniState("Skill04"), Leaf<BreakerStrikeMarkedPlace>()})},
            {"15000404", Sequence({Leaf<BreakerLeapOntoTarget>(), ShootOnce({.weapon = shockWeapon}), PauseMs(1000)})},
            {"15000405",
             Sequence({TurnToTarget(), PauseMs(250), Leaf<BreakerChargeAtTarget>(), Leaf<BreakerShootAhead>()})}};
  }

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
