// Boss 150007 has five skills:
//   01  two bullets fly at its target from 20 m away, through the walls
//   02  it calls four monsters
//   03  a strike on a marked place, and crosses of bullets from there
//   04  a triangle around its target. It hurts heroes who cross its border, and spears fall inside
//   05  it holds up a shield, and hits on the shield heal the boss
#include <algorithm>
#include <array>
#include <map>
#include <vector>

#include "battle/ai/patterns/summons.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/animator.h"
#include "battle/entity/boss_part.h"
#include "battle/entity/player.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/frame_time.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

using enum EAIBehaviorState;

namespace {

// --- weapons. Each fires the bullet with the same id
constexpr int farShotWeapon = 15000701;
constexpr int strikeWeapon = 1500070301;
constexpr int crossWeapon = 1500070302;
constexpr int spearWeapon = 1500070401;
constexpr int triangleWeapon = 1500070402;

constexpr int shieldPart = 15000705;
constexpr FP shieldDistance = 3;  // from the boss

// --- bullets

// in the game: Bullet15000701
class WardenFarShot : public BulletBaseEntity {  // skill 01
  bool HitWall() const override { return false; }
};

// The strike of skill 03, and a spear of skill 04: it hurts the heroes near it once, 0.3 s after it has appeared.
class WardenStrike : public BulletBaseEntity {  // in the game: Bullet1500070401
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    startTime = mWorldMgr->CurTime();
    enableCol = false;
    radius = AoeRange(IDType);
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    constexpr FP delay = 0.3_fp;
    if (isAttacked || mWorldMgr->CurTime() <= startTime + delay) return;
    isAttacked = true;
    if (IsDeadOrRemoved(EntityOwn.Get())) return;
    for (Player* const player : mWorldMgr->GetPlayers()) {
      if (player->Position().DistanceTo(Position()) < radius) TrigHurt(*player);
    }
  }
  FP startTime;  // the world time at which it appeared
  FP radius;     // it hurts heroes within this distance
  bool isAttacked = false;
};

// Skill 04: a triangle around the boss's target. It hurts each hero who crosses its border, in either direction, and
// ends with the boss.
class WardenTriangle : public BulletBaseEntity {  // in the game: Bullet1500070402
 public:
  bool isEnable = true;                                                      // false: it sinks, and hurts nobody
  const std::array<TSVector2, 3>& GetTriangles() const { return Triangle; }  // its corners

  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    enableAliveTime = enableOverDistance = false;  // time and range don't end it
    if (EntityOwn) SetPosition((EntityOwn->AttackTarget() ? EntityOwn->AttackTarget() : EntityOwn.Get())->Position());
    constexpr FP cornerDistance = 10;  // from the middle
    for (int i = 0; i < 3; ++i) {
      const int angle = 180 + 120 * i;
      Triangle[std::size_t(i)] = {Position().x + cornerDistance * Sin(angle),
                                  Position().z + cornerDistance * Cos(angle)};
    }
    for (Player* const player : mWorldMgr->GetPlayers()) {
      PlayersInTriangleDic[player->ID] = PointInTriangle(player->Position());
    }
  }
  void OnMove() override {}
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (IsDeadOrRemoved(EntityOwn.Get())) return RemoveFromWorld();
    constexpr FP sinkingSpeed = 3;  // m a second
    if (!isEnable) return SetPosition(Position() - TSVector::up * (sinkingSpeed * LogicFrameDeltaFP));
    for (Player* const player : mWorldMgr->GetPlayers()) {
      const auto wasInside = PlayersInTriangleDic.find(player->ID);
      if (wasInside == PlayersInTriangleDic.end()) continue;  // heroes who came later are never hurt
      const bool isInside = PointInTriangle(player->Position());
      if (std::exchange(wasInside->second, isInside) != isInside) TrigHurt(*player);
    }
  }

 private:
  void OnBindPhysics(int id) override { OnBeforePhysics(id); }
  bool PointInTriangle(TSVector position) const {  // also on an edge
    // For each edge, the sign tells on which side of it the place lies. Inside, it is on the same side of all three.
    const TSVector2 p{position.x, position.z};
    const auto sign = [p](TSVector2 q, TSVector2 r) { return (p.x - r.x) * (q.y - r.y) - (q.x - r.x) * (p.y - r.y); };
    const FP sides[] = {sign(Triangle[0], Triangle[1]), sign(Triangle[1], Triangle[2]), sign(Triangle[2], Triangle[0])};
    const auto [least, most] = std::ranges::minmax(sides);
    return least >= 0 || most <= 0;
  }
  std::array<TSVector2, 3> Triangle;         // x and z
  std::map<int, bool> PlayersInTriangleDic;  // by a hero's ID: he stood inside in the last frame
};

// --- skills

// Skill 01: two bullets fly at its target, from random places on a circle around the target.
struct WardenShootFromFarAway : MonsterPattern {  // in the game: AIBehavior_move15000701
  using MonsterPattern::MonsterPattern;
  void Initialize() override {
    MonsterPattern::Initialize();
    const ::Entity* const target = Target();
    if (!target) return;
    EquipWeapon(farShotWeapon);
    constexpr FP radius = 20;
    int angle = RandomMgr::Get().Range(1, 359);
    for (int i = 0; i < 2; ++i) {
      const TSVector start = target->Position() + TSVector{radius * Sin(angle), 0.1_fp, radius * Cos(angle)};
      const int towardsTarget = (angle + 180) % 360;
      ShootFrom(start, Rotation::Euler(0, towardsTarget, 0));
      angle = (angle + RandomMgr::Get().Range(30, 70)) % 360;
    }
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
};

// Skill 03, first half: marks a place, and strikes there. The strike comes at once if the boss is interrupted.
struct WardenStrikeMarkedPlace : MonsterRoutine {  // in the game: AIBehavior_move1500070301
  explicit WardenStrikeMarkedPlace(::Entity& entity)
      : MonsterRoutine(entity),
        WarningEff(entity, strikeMarkEffect, StrikeMarkSize(strikeWeapon)),
        risingEff(entity, "Prefab/Monster/Bullet/Boss_150007_03_01"),
        fallingEff(entity, "Prefab/Monster/Bullet/Boss_150007_03_02") {}
  TSVector targetPos;  // the tree sets it before each run

  Routine Run() override {
    EquipWeapon(strikeWeapon);
    WarningEff.Show(targetPos);
    AtEnd("mark", [this] { WarningEff.Hide(); });
    risingEff.ShowForMs(750, Entity->Position(), Entity->transform->GetRotation());
    co_await For(1);
    WarningEff.Hide();
    co_await For(0.4_fp);
    fallingEff.ShowForMs(1000, targetPos, Entity->transform->GetRotation());
  }
  void OnEndIfAlive() override { ShootFrom(targetPos, Rotation::identity); }

  ReusableEffect WarningEff;  // the mark
  ReusableEffect risingEff;   // something rises from the boss at the start
  ReusableEffect fallingEff;  // and falls on the place at the end
};

// Skill 03, second half: three crosses of four bullets, one after the other, all from one place and in the same
// directions.
struct WardenShootCrosses : MonsterRoutine {  // in the game: AIBehavior_move1500070302
  using MonsterRoutine::MonsterRoutine;
  TSVector targetPos;  // the tree sets it before each run

  Routine Run() override {
    const ::Entity* const target = Target();
    const FP startAngle = target ? MathUtils::getAngle(target->Position() - Entity->Position()) : 0;
    EquipWeapon(crossWeapon);
    for (int cross = 0; cross < 3; ++cross) {
      if (cross > 0) co_await For(0.2_fp);
      for (int i = 0; i < 4; ++i) ShootFrom(targetPos, Rotation::Euler(0, startAngle + i * 90, 0));
    }
    co_await NextFrame();
  }
};

// Skill 04: shuts its target into a triangle. Three waves of three marked spears fall inside.
struct WardenShutTargetIntoTriangle : MonsterPattern {  // in the game: AIBehavior_move15000704
  explicit WardenShutTargetIntoTriangle(::Entity& entity)
      : MonsterPattern(entity), WarningEffs(3, ReusableEffect(entity, strikeMarkEffect, StrikeMarkSize(spearWeapon))) {}
  void Initialize() override {
    MonsterPattern::Initialize();
    isShowWarning = false;
    startTime = createSpearTime = Now();
    curSpearCnt = 0;
    EquipWeapon(triangleWeapon);
    const auto triangle = DisposeAtEnd(ShootFrom({}, Rotation::identity));  // it moves to the target by itself
    mainBullet = dynamic_cast<WardenTriangle*>(triangle.Get());
    EquipWeapon(spearWeapon);
    AtEnd("marks", [this] { HideMarks(); });
  }
  EAIBehaviorState FrameTick(FP) override {
    if (!mainBullet || IsExpire(startTime, duration)) return SUCCESS;
    if (IsExpire(startTime, disableDuration)) mainBullet->isEnable = false;
    if (curSpearCnt == maxSpearCnt) return RUNNING;
    if (!isShowWarning && IsExpire(createSpearTime, createSpearInterval)) RandomSpearPos();
    if (isShowWarning && IsExpire(createSpearTime, createSpearInterval + warningInterval)) CreateBullets();
    return RUNNING;
  }

  // Draws and marks three places in the triangle. u and v are shares of the ways from one corner to the two others. If
  // they lead beyond the third edge, the place is mirrored back into the triangle.
  void RandomSpearPos() {
    const auto& [a, b, c] = mainBullet->GetTriangles();
    for (std::size_t i = 0; i < spearPos.size(); ++i) {
      FP u = FP(RandomMgr::Get().Range(0, 100)) * 0.01_fp;
      FP v = FP(RandomMgr::Get().Range(0, 100)) * 0.01_fp;
      if (u + v > 1) {
        u = 1 - u;
        v = 1 - v;
      }
      spearPos[i] = {a.x + u * (b.x - a.x) + v * (c.x - a.x), 0.1_fp, a.y + u * (b.y - a.y) + v * (c.y - a.y)};
      WarningEffs[i].Show(spearPos[i]);
    }
    isShowWarning = true;
  }
  void HideMarks() {
    for (ReusableEffect& mark : WarningEffs) mark.Hide();
  }
  void CreateBullets() {
    createSpearTime = Now();
    isShowWarning = false;
    HideMarks();
    for (const TSVector place : spearPos) ShootFrom(place, Rotation::identity);
    ++curSpearCnt;
  }

  static constexpr FP duration = 5.5_fp;              // s of the skill
  static constexpr FP disableDuration = 4.5_fp;       // s from its start until the triangle sinks
  static constexpr FP createSpearInterval = 0.95_fp;  // s from a wave to the next marks
  static constexpr FP warningInterval = 0.4_fp;       // s from the marks to their spears
  static constexpr int maxSpearCnt = 3;               // waves
  Weak<WardenTriangle> mainBullet;                    // the triangle
  std::vector<ReusableEffect> WarningEffs;            // one for each spear of a wave
  std::array<TSVector, 3> spearPos;
  FP startTime, createSpearTime;  // world time: of the skill's start, and of the last wave
  int curSpearCnt = 0;            // waves so far
  bool isShowWarning = false;     // the next wave is marked
};

// Skill 05: the shield ahead of the boss. Bullets end on it, and each hit heals the boss. One shield lasts for the
// whole life of its boss, and is shown and hidden.
class WardenShield : public EntityComp, public IAttackable {  // in the game: EntityComp15000705
  void CallAwake() override {
    EntityComp::CallAwake();
    HPToRecover = 0;
    bMovable = false;
  }
  void SetOwner(Entity* owner) override {
    EntityComp::SetOwner(owner);
    if (!owner) return;
    recoverEff = WorldMgr::Get()->CreateEffect<PureEffectEntity>(
        {.effPath = "Prefab/Hero/Hero_Skill/HeroSkill_003_feed", .caller = owner});
    recoverEff->SetActive(false);
    owner->DispatchEvent(EntityEvent::RegEffect, 0, {recoverEff});
  }
  void OnBindPhysics(int id) override {
    constexpr TSVector size{3.5_fp, 2, 2}, center{0, 0.5_fp, 0};
    OnCreatePhxBox(id, size, center);
    Body()->SetLayer(CLayerMgr::BulletResist);
  }
  // The shield is shown 0.2 s after SetActive(true). It is hidden at once, and its view moves away 0.2 s later.
  void SetActive(bool bActive) override {
    const bool isRepeated = std::exchange(raised, bActive) == bActive;
    if (isRepeated) {
      bMovable = bActive;
    } else if (bActive) {
      ChangeLater([this] {
        bMovable = true;
        EntityComp::SetActive(true);
      });
    } else {
      bMovable = false;
      EntityComp::SetActive(false);
      ChangeLater([this] {
        SetPosition({100, 100, 100});  // out of sight
        SyncViewPos();
      });
    }
  }
  void ChangeLater(std::function<void()> change) {
    constexpr FP delay = 0.2_fp;
    TimerSystem::Get()->AddDelayToTrrgger(
        [self = Ref(this), wanted = raised, change = std::move(change)](FP) {
          // Another call may have come since. The view of a disposed shield may belong to another entity by now.
          if (!self->isDisposed && self->raised == wanted) change();
        },
        delay);
  }
  void FrameTick() override {
    EntityComp::FrameTick();
    const bool isBossGone = entOwner && IsDeadOrRemoved(entOwner.Get());
    if (!isBossGone) return ChangePosition();
    if (!std::exchange(isDisposed, true)) Dispose();
  }
  void ChangePosition() {
    if (!entOwner) return;
    if (!bMovable) return SetPosition({});
    const CustomTSTransform& boss = *entOwner->transform;
    SetPosition(boss.Position() + boss.Forward() * shieldDistance);
    transform->SetRotation(Rotation::Euler(0, boss.GetAngle() % 360, 0));
  }
  void BeHit(GameBattleActType, const BattleCommand& data) override {
    const auto* const record = std::get_if<CAttackData>(&data);
    if (!record) return;
    HPToRecover = -record->attack_Before;
    X2MBridge::Post(LMEvent_WardenShieldHit{.View = BaseEntView});
    RecoverBossHP();
  }
  void RecoverBossHP() {
    if (dynamic_cast<MonsterEntity*>(entOwner.Get())) entOwner->ChangeHP(-HPToRecover);  // below 0: it heals
    HPToRecover = 0;
    // Shows on the boss that it heals, but not more often than once a second.
    if (!recoverEff || mWorldMgr->CurTime() < recoverEffEnds) return;
    recoverEffEnds = mWorldMgr->CurTime() + 1;
    recoverEff->PlayEffect(entOwner->Position() + TSVector{0, 1, 0}, 1000);
  }
  void ReleaseRefs() override {
    recoverEff = nullptr;
    EntityComp::ReleaseRefs();
  }

  int64_t HPToRecover = 0;  // what the last hit would have taken
  bool bMovable = false;    // true: it stays ahead of the boss. false: it waits at the world's origin
  bool raised = true;       // the last value given to SetActive
  bool isDisposed = false;
  Ref<PureEffectEntity> recoverEff;
  FP recoverEffEnds;  // the world time at which the healing effect may be shown again
};

// Skill 05: holds the shield up for three seconds, and keeps facing its target.
struct WardenHoldUpShield : MonsterRoutine {  // in the game: AIBehavior_move15000705
  explicit WardenHoldUpShield(::Entity& entity) : MonsterRoutine(entity) {
    const CustomTSTransform& self = *entity.transform;
    const TSVector place = self.Position() + self.Forward() * shieldDistance;
    const auto part = worldMgr->CreateEntityByTypeID(shieldPart, ETypeEntity::EntityComp, place, self.GetRotation(),
                                                     {.owner = &entity});
    compShield = dynamic_cast<EntityComp*>(part.Get());
    SetShieldActive(false);
  }
  Routine Run() override {
    const auto follow = [this, attackTarget = Weak<::Entity>(Target())] {
      if (attackTarget) TurnTo(attackTarget.Get());
    };
    SetShieldActive(true);
    AtEnd("shield", [this] { SetShieldActive(false); });
    AniMachine().PlayAni({.aniClipName = "Attack4Attacking", .canAbort = true});
    co_await For(3, follow);
  }
  void OnEndIfAlive() override { AniMachine().PlayAni({.aniClipName = "Attack4End", .canAbort = true}); }
  void SetShieldActive(bool active) {
    if (compShield) compShield->SetActive(active);
  }

  Weak<EntityComp> compShield;  // ends with its boss
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct WardenTree : PhasedBossTree {  // in the game: AIBehaviorTree_150007
  Skills CreateAIRoot() override {
    const auto strike = Leaf<WardenStrikeMarkedPlace>();
    const auto crosses = Leaf<WardenShootCrosses>();
    // Both happen where the target stands at the start of the skill. Without a target, at the boss's own place.
    const auto choosePlace = [this, strike = strike.Get(), crosses = crosses.Get()] {
      const TSVector place = (Entity->AttackTarget() ? Entity->AttackTarget() : Entity)->Position();
      strike->targetPos = crosses->targetPos = {place.x, 0.1_fp, place.z};
    };
    return {{"15000701", Sequence({PlayClip("Attack2"), PauseMs(500), ShootFromOutside()})},
            {"15000702", Sequence({PlayClip("Attack3"), PauseMs(700),
                                   SummonAround({.count = 4,
                                                 .secondsApart = 0.25_fp,
                                                 .kinds = {110017, 120014, 120015, 120016, 130013, 140008},
                                                 .spread = 8})})},
            {"15000703",
             Sequence({Callback(choosePlace), PlayClip("Attack1"), PauseMs(150), strike, PauseMs(300), crosses})},
            {"15000704", Sequence({PlayClip("Attack3"), PauseMs(700), ShutTargetIntoTriangle()})},
            {"15000705",
             Sequence({PlayClip("Attack4"), PauseMs(500), HoldUpShield(), PauseMs(750), ChangeAniState("Idle")})}};
  }
  BehaviorNode ShootFromOutside() { return Leaf<WardenShootFromFarAway>(); }
  BehaviorNode ShutTargetIntoTriangle() { return Leaf<WardenShutTargetIntoTriangle>(); }
  BehaviorNode HoldUpShield() { return Leaf<WardenHoldUpShield>(); }
};

}  // namespace

void RegisterBoss150007(const CreatureClasses& all) {
  all.bullets.Add<WardenFarShot>(farShotWeapon);
  all.bullets.Add<WardenStrike>(strikeWeapon);
  all.bullets.Add<WardenStrike>(spearWeapon);
  all.bullets.Add<WardenTriangle>(triangleWeapon);
  all.parts.Add<WardenShield>(shieldPart);
  all.trees.Add<WardenTree>(150007);
}
