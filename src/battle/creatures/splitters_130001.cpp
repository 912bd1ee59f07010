// Monsters 130001 to 130006, which split into two halves. Halves are monsters with trees of their own:
// halves_111002.cpp.
#include <algorithm>
#include <array>
#include <utility>

#include "battle/ai/patterns/summons.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/bombs.h"
#include "battle/bullet/bullet_creater.h"
#include "battle/bullet/bullet_data.h"
#include "battle/bullet/strikes.h"
#include "battle/creatures/creatures.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/skill_util.h"
#include "battle/world/frame_time.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"

using enum EAIBehaviorState;

namespace {

constexpr int combineEffect = 4000166;  // the flash when a monster splits, or when two halves become one
constexpr int halfWithOneAttack = 111002, halfWithTwoAttacks = 111003, halfWithThreeAttacks = 111004;

// --- bullets

// If it ends without a hit, it explodes. The explosion hurts its owner's target if that is near, and nobody else.
class TwinsBomb : public ExplodingBullet {  // in the game: Bullet13000101
  void TrigEffect() override {
    Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
    if (target && DataMgr().hittedTime == 0 && target->Position().DistanceTo(Position()) < Radius()) TrigHurt(*target);
  }
};

// in the game: Bullet13000401
class TumblerBomb : public TwinsBomb {  // the same, and it tumbles
  void OnAwaked() override {
    TwinsBomb::OnAwaked();
    initAngles = transform->GetRotation().EulerAngles();
  }
  void OnTick() override {
    TwinsBomb::OnTick();
    initAngles.x = (initAngles.x + RotateSpd) % 360;
    transform->SetRotation(Rotation::Euler(initAngles.x, initAngles.y, initAngles.z));
  }
  TSVector initAngles;  // degrees
};

// in the game: Bullet13000602
class DuoRingBullet : public BulletBaseEntity {  // circles around the place where the ball (13000601) burst
  void OnTick() override {
    BulletBaseEntity::OnTick();
    constexpr int degreesPerFrame = 10;
    constexpr FP agePerFrame = 0.02_fpf, lifetime = 4;  // 201 frames
    if (!std::exchange(Inited, true)) InitAngle = MathUtils::getAngle(Position() - CenterPos);
    const FP radius = AoeRadius();
    SetPosition({CenterPos.x + radius * Sin(InitAngle), TargetPos.y, CenterPos.z + radius * Cos(InitAngle)});
    SetDir(MathUtils::getAngle(Position() - CenterPos) + 90);
    RefreshDir();
    InitAngle += degreesPerFrame;
    TimeMin += agePerFrame;
    if (TimeMin >= lifetime) End(BulletEnd::Time);
  }
  FP InitAngle;         // the heading from the middle to the bullet
  FP TimeMin;           // its age, in a unit of its own
  bool Inited = false;  // InitAngle is set
};

// A ball that bursts into a ring of nine bullets where it ends. If it ends because its time is up, OnTick makes
// more than this one ring.
class DuoBall : public BulletBaseEntity {  // in the game: Bullet13000601
  void OnTick() override {
    BulletBaseEntity::OnTick();
    constexpr FP agePerFrame = 0.02_fpf, lifetime = 0.8_fpf;  // about 40 frames
    TimeMin += agePerFrame;
    if (TimeMin < lifetime) return;
    CreateCubeAngle30();
    End(BulletEnd::Time);
  }
  void OnExplode() override {
    BulletBaseEntity::OnExplode();
    CreateCubeAngle30();
  }
  void CreateCubeAngle30() {  // makes the ring
    if (!EntityOwn || EntityOwn->IsDisposed()) return;
    constexpr int oneBullet = 13000602, otherBullet = 13000603;  // two by two in turn
    constexpr int degreesApart = 44;
    const TSVector center = Position();
    const FP radius = AoeRadius();
    for (int i = 0; i < 9; ++i) {
      const int angle = degreesApart * i;
      const TSVector place = center + TSVector{radius * Cos(angle), 1, radius * Sin(angle)};
      const auto member = mWorldMgr->BulletCreater().GenerateBullet({.EntSelf = EntityOwn.Get(),
                                                                     .WeaponData = WeaponData,
                                                                     .BulletID = i % 4 < 2 ? oneBullet : otherBullet,
                                                                     .pos = place});
      if (!member) continue;
      member->TargetPos = place;
      member->CenterPos = center;
    }
  }
  FP TimeMin;  // its age, in a unit of its own
};

// --- patterns: the steps that only these trees have

// in the game: AIBehavior_move130002
struct SplitterWalkAndAttack : MonsterRoutine {  // walks up to a hero in scout range, and attacks once
  explicit SplitterWalkAndAttack(::Entity& entity)
      : MonsterRoutine(entity), behavior_moveToTarget(Make<WalkUpToTarget>(entity, entity.GetAttackRange())) {}
  Routine Run() override {
    co_await WalkIntoRange();
    Entity->WeaponAttack();
  }
  Wait WalkIntoRange() {  // walks up. The routine goes on in the frame after the monster has arrived
    target = worldMgr->FindTargetThroughWalls(*Entity, Entity->GetScoutRange());
    isInAtkRange = false;
    WalkUp();
    return {[this] {
      if (isInAtkRange) return true;
      WalkUp();
      return false;
    }};
  }
  void WalkUp() { isInAtkRange = !target || behavior_moveToTarget->Tick(LogicFrameDeltaFP) == SUCCESS; }
  void AbortChildren() override { behavior_moveToTarget->Abort(); }
  const Ref<WalkUpToTarget> behavior_moveToTarget;
  Weak<::Entity> target;  // the hero who was in scout range at the start. Null: it attacks where it stands
  bool isInAtkRange = false;
};

// in the game: AIBehavior_move130004
struct SplitterWalkAndTurn : SplitterWalkAndAttack {  // walks up and turns, without an attack
  using SplitterWalkAndAttack::SplitterWalkAndAttack;
  FP maxRotateTime() const override { return 0; }  // TurnToTarget() doesn't wait until it has turned
  Routine Run() override {
    co_await WalkIntoRange();
    co_await TurnToTarget();
    TurnToIfStanding(Target());
  }
};

// in the game: AIBehavior_move130001
struct SplitterWalkAndAttackThrice : SplitterWalkAndTurn {  // walks up, turns, and attacks three times
  using SplitterWalkAndTurn::SplitterWalkAndTurn;
  Routine Run() override {
    co_await WalkIntoRange();
    co_await TurnToTarget();
    for (int attack = 0; attack < 3; ++attack) {
      if (attack > 0) co_await For(0.3_fp, [this] { TurnToIfStanding(Target()); });
      Entity->WeaponAttack();
    }
  }
};
using AIBehavior_move130003 = SplitterWalkAndAttackThrice;

// --- behaviour trees: what each monster does
// Wander(3) wanders for 3 s.

// A monster that comes with its room splits at once, before a player sees it. A monster that two halves have become
// stays whole until it is killed, and then splits for the last time.

class SplitterTree : public MonsterTree {  // in the game: AIBehaviorTree_combine
 public:
  void FrameTick(FP deltaTime) override {
    MonsterTree::FrameTick(deltaTime);
    if (!std::exchange(isGoingToDivide, false)) return;
    const bool hasSplit = OnDivideAction(Split::Temporary);
    if (!hasSplit) Entity->SetHide(false);
  }

 protected:
  explicit SplitterTree(int half) : half(half) {}
  BehaviorNode Build() override {
    Entity->ChangeWeapon(RowWeapon());
    Entity->SetHide(true);
    return GetActionOne();
  }
  virtual BehaviorNode GetActionOne() = 0;
  EntityEventHandles DicEntityEventNHandle() override {
    auto all = MonsterTree::DicEntityEventNHandle();
    all.emplace_back(EntityEvent::Combine, EventHandle(this, &SplitterTree::OnEntityEvent_Combine));
    return all;
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {
    // The flash of the split takes the place of the dying animation.
    if (OnDivideAction(Split::ForGood)) dynamic_cast<MonsterEntity&>(*Entity).playAnimWhenDead = false;
  }

 private:
  enum class Split { Temporary, ForGood };  // temporary: the halves become one again

  void OnEntityEvent_Combine(const std::string&, int, const EventArgs&) {  // two halves have become this monster
    isGoingToDivide = false;
    Entity->SetHide(false);
    Flash();
  }
  void Flash() {
    LeaveEffectForMs(1000, CSkillUtil::EffectPath(combineEffect), Entity->Position() + TSVector{0, 0.1_fp, 0});
  }

  // Two halves take the monster's place. False: it is outside of all rooms, and stays whole.
  bool OnDivideAction(Split split) {
    const CRoomInstance* const room = CMapMgr::Get()->GetEntityRoomInstance(Entity);
    if (!room) {
      Diagnostic::Error("OnDivideAction error GetEntityRoomInstance null:{0}", Entity->IDType);
      return false;
    }
    Entity->SetIsDead(true);
    const auto [first, second] = GetDividePosition(*room);
    const Rotation rotation = Entity->transform->GetRotation();
    const bool isLastDivide = split == Split::ForGood;
    Self().DivideManager->Divide(isLastDivide, {{half, first, rotation}, {half, second, rotation}});
    Entity->RemoveFromWorld();
    Flash();
    return true;
  }
  // The halves appear 2 m aside, on the first two sides where the wall is more than 5 m away. A half without a free
  // side appears where the monster stands.
  std::array<TSVector, 2> GetDividePosition(const CRoomInstance& room) const {
    const TSVector here = Entity->Position();
    std::array places{here, here};
    if (!room.IsPosInRoom(here)) return places;
    std::size_t found = 0;
    for (const TSVector side : {-TSVector::right, TSVector::right, TSVector::forward, -TSVector::forward}) {
      const bool isFree = room.IsPosInRoom(here + side * 5);
      if (isFree && found < places.size()) places[found++] += side * 2;
    }
    return places;
  }

  const int half;               // its config id
  bool isGoingToDivide = true;  // until its first frame
};

// in the game: AIBehaviorTree_130001
struct TwinsTree : SplitterTree {  // wanders, comes near, and attacks three times
  TwinsTree() : SplitterTree(halfWithOneAttack) {}
  BehaviorNode GetActionOne() override {
    return Sequence({Wander(1.4_fp), PauseMs(200), Wander(1.4_fp), WalkUpAndAttackThreeTimes(), PauseMs(300),
                     ChangeAniState("Idle"), PauseMs(200, 400)});
  }
  BehaviorNode WalkUpAndAttackThreeTimes() { return Leaf<SplitterWalkAndAttackThrice>(); }
};

// in the game: AIBehaviorTree_130002
struct PairTree : SplitterTree {  // wanders, comes near, and attacks once
  PairTree() : SplitterTree(halfWithTwoAttacks) {}
  BehaviorNode GetActionOne() override {
    return Sequence({Wander(2), WalkUpAndAttack(), ChangeAniState("Idle"), PauseMs(600)});
  }
  BehaviorNode WalkUpAndAttack() { return Leaf<SplitterWalkAndAttack>(); }
};

// in the game: AIBehaviorTree_130003
struct MatesTree : SplitterTree {  // wanders, comes near, and attacks three times
  MatesTree() : SplitterTree(halfWithThreeAttacks) {}
  BehaviorNode GetActionOne() override {
    return Sequence({Wander(2), WalkUpAndAttackThreeTimes(), ChangeAniState("Idle"), PauseMs(600, 800)});
  }
  BehaviorNode WalkUpAndAttackThreeTimes() { return Leaf<AIBehavior_move130003>(); }
};

// in the game: AIBehaviorTree_130004
struct TumblerTree : SplitterTree {  // wanders, comes near, leaps aside, and strikes there
  TumblerTree() : SplitterTree(halfWithOneAttack) {}
  BehaviorNode GetActionOne() override {
    return Sequence(
        {Wander(2), WalkUpAndTurn(), LeapToFreePlace(), ChangeAniState("Idle"), PauseMs(1000), PauseMs(200, 300)});
  }
  BehaviorNode WalkUpAndTurn() { return Leaf<SplitterWalkAndTurn>(); }
};

// The base of 130005 and 130006, which wander and shoot. They only attack while a hero is in scout range: unlike other
// monsters, a hit doesn't provoke them.
class ShootingSplitterTree : public SplitterTree {  // in the game: AIBehaviorTree_shooter
 protected:
  using SplitterTree::SplitterTree;
  BehaviorNode WanderAndAttack(FP wanderSeconds, BehaviorNodes attack) {
    const auto isHeroNear = [this] {
      return bool(WorldMgr::Get()->FindTargetThroughWalls(*Entity, Entity->GetScoutRange()));
    };
    return Sequence({Wander(wanderSeconds), ConditionalSequence{{isHeroNear}, std::move(attack)}});
  }
};

struct ComradesTree : ShootingSplitterTree {  // in the game: AIBehaviorTree_130005
  ComradesTree() : ShootingSplitterTree(halfWithOneAttack) {}
  BehaviorNode GetActionOne() override {
    const BehaviorNode beginAnew = Condi([] { return false; });
    const BehaviorNode neverComes = PauseSecondsWithDraw(0.7_fp);
    return WanderAndAttack(2, {TurnToTarget(), ShootAhead(), PauseSecondsWithDraw(1.5_fp), beginAnew, neverComes});
  }
};

struct DuoTree : ShootingSplitterTree {  // in the game: AIBehaviorTree_130006
  DuoTree() : ShootingSplitterTree(halfWithTwoAttacks) {}
  BehaviorNode GetActionOne() override { return WanderAndAttack(3, {TurnToTarget(), ShootAhead()}); }
};

}  // namespace

void RegisterSplitters130001(const CreatureClasses& all) {
  all.bullets.Add<TwinsBomb>(13000101);
  all.bullets.Add<TumblerBomb>(13000401);
  all.bullets.Add<StrikingBomb>(13000501);
  all.bullets.Add<DuoBall>(13000601);
  all.bullets.Add<DuoRingBullet>(13000602, 13000603);
  all.trees.Add<TwinsTree>(130001);
  all.trees.Add<PairTree>(130002);
  all.trees.Add<MatesTree>(130003);
  all.trees.Add<TumblerTree>(130004);
  all.trees.Add<ComradesTree>(130005);
  all.trees.Add<DuoTree>(130006);
}
