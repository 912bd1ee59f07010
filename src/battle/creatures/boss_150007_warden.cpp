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

// --- bullets

class Bullet15000701 : public BulletBaseEntity {  // skill 01
  bool HitWall() const override { return false; }
};

// The strike of skill 03, and a spear of skill 04: it hurts the heroes near it once, 0.3 s after it has appeared.
class Bullet1500070401 : public BulletBaseEntity {
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    startTime = mWorldMgr->CurTime();
    enableCol = false;
    radius = AoeRange(IDType);
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (isAttacked || mWorldMgr->CurTime() <= startTime + 0.3_fp) return;
    isAttacked = true;
    if (IsDeadOrRemoved(EntityOwn.Get())) return;
    for (Player* const player : mWorldMgr->GetPlayers()) {
      if (player->Position().DistanceTo(Position()) < radius) TrigHurt(*player);
    }
  }
  FP startTime, radius;  // world time at which it appeared; m in which it hurts
  bool isAttacked = false;
};

// Skill 04: a triangle around the boss's target. It hurts each hero who crosses its border, in either direction, and
// ends with the boss.
class Bullet1500070402 : public BulletBaseEntity {
 public:
  bool isEnable = true;                                                      // false: it sinks, and hurts nobody
  const std::array<TSVector2, 3>& GetTriangles() const { return Triangle; }  // its corners

  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    enableAliveTime = enableOverDistance = false;
    if (EntityOwn) SetPosition((EntityOwn->AttackTarget() ? EntityOwn->AttackTarget() : EntityOwn.Get())->Position());
    constexpr FP Distance_TriCenter2Vertex = 10;
    for (int i = 0; i < 3; ++i) {
      const int angle = 180 + 120 * i;
      Triangle[std::size_t(i)] = {Position().x + Distance_TriCenter2Vertex * Sin(angle),
                                  Position().z + Distance_TriCenter2Vertex * Cos(angle)};
    }
    for (Player* const player : mWorldMgr->GetPlayers()) {
      PlayersInTriangleDic[player->ID] = PointInTriangle(player->Position());
    }
  }
  void OnMove() override {}
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (IsDeadOrRemoved(EntityOwn.Get())) return SetIsDeleate(true);
    if (!isEnable) return SetPosition(Position() - TSVector::up * (3 * 0.066_fp));  // 3 m a second
    for (Player* const player : mWorldMgr->GetPlayers()) {
      const auto known = PlayersInTriangleDic.find(player->ID);  // heroes who came later are never hurt
      if (known == PlayersInTriangleDic.end()) continue;
      const bool inside = PointInTriangle(player->Position());
      if (std::exchange(known->second, inside) != inside) TrigHurt(*player);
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

// Skill 01: "count" bullets at its target, from random places on a circle around that.
struct AIBehavior_move15000701 : AIBehavior_move {
  AIBehavior_move15000701(::Entity& entity, int count) : AIBehavior_move(entity), attackCount(count) {}
  void Initialize() override {
    AIBehavior_move::Initialize();
    const ::Entity* const target = Target();
    if (!target) return;
    EquipWeapon(15000701);
    constexpr FP radius = 20;
    int angle = RandomMgr::Get().Range(1, 359);
    for (int i = 0; i < attackCount; ++i) {
      ShootFrom(target->Position() + TSVector{radius * Sin(angle), 0.1_fp, radius * Cos(angle)},
                Rotation::Euler(0, (angle + 180) % 360, 0));
      angle = (angle + RandomMgr::Get().Range(30, 70)) % 360;
    }
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }

  const int attackCount;
};

// Skill 03, first half: marks a place, and strikes there. The strike comes at once if the boss is interrupted.
struct AIBehavior_move1500070301 : AIBehavior_routine {
  AIBehavior_move1500070301(::Entity& entity, FP warnDura, FP launchDura)
      : AIBehavior_routine(entity),
        Warnduration(warnDura),
        Launchduration(launchDura),
        WarningEff(entity, 4000163, AoeRange(1500070301, 1.5f)),
        risingEff(entity, "Prefab/Monster/Bullet/Boss_150007_03_01"),
        fallingEff(entity, "Prefab/Monster/Bullet/Boss_150007_03_02") {}
  TSVector targetPos;  // the tree sets it before each run

  Routine Run() override {
    EquipWeapon(1500070301);
    WarningEff.Show(targetPos);
    AtEnd("mark", [this] { WarningEff.Hide(); });
    risingEff.ShowForMs(750, Entity->Position(), Entity->transform->GetRotation());
    co_await For(Warnduration);
    WarningEff.Hide();
    co_await For(Launchduration);
    fallingEff.ShowForMs(1000, targetPos, Entity->transform->GetRotation());
  }
  void OnEndIfAlive() override { ShootFrom(targetPos, Rotation::identity); }

  const FP Warnduration, Launchduration;  // s: with the mark, and from then until the strike
  ReusableEffect WarningEff, risingEff, fallingEff;
};

// Skill 03, second half: crosses of four bullets, one after the other, all from one place and in the same directions.
struct AIBehavior_move1500070302 : AIBehavior_routine {
  AIBehavior_move1500070302(::Entity& entity, int totalbulletcnt)
      : AIBehavior_routine(entity), totalBulletCnt(totalbulletcnt) {}
  TSVector targetPos;  // the tree sets it before each run

  Routine Run() override {
    const ::Entity* const target = Target();
    const FP startAngle = target ? MathUtils::getAngle(target->Position() - Entity->Position()) : 0;
    EquipWeapon(1500070302);
    for (int i = 0; i < totalBulletCnt; ++i) {
      if (i > 0) co_await For(0.2_fp);
      for (int k = 0; k < 4; ++k) ShootFrom(targetPos, Rotation::Euler(0, startAngle + k * 90, 0));
    }
    co_await NextFrame();
  }

  const int totalBulletCnt;  // crosses
};

// Skill 04: shuts its target into a triangle. Three waves of three marked spears fall inside.
struct AIBehavior_move15000704 : AIBehavior_move {
  AIBehavior_move15000704(::Entity& entity, FP dura, FP disabledura)
      : AIBehavior_move(entity),
        duration(dura),
        disableDuration(disabledura),
        WarningEffs(3, ReusableEffect(entity, 4000163, AoeRange(1500070401, 1.5f))) {}
  void Initialize() override {
    AIBehavior_move::Initialize();
    isShowWarning = false;
    startTime = createSpearTime = Now();
    curSpearCnt = 0;
    EquipWeapon(1500070402);
    mainBullet = dynamic_cast<Bullet1500070402*>(DisposeAtEnd(ShootFrom({}, Rotation::identity)).Get());
    EquipWeapon(1500070401);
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

  static constexpr FP createSpearInterval = 0.95_fp, warningInterval = 0.4_fp;  // s: to the next marks; to their spears
  static constexpr int maxSpearCnt = 3;                                         // waves
  const FP duration, disableDuration;  // s: of the skill, and until the triangle sinks
  Weak<Bullet1500070402> mainBullet;
  std::vector<ReusableEffect> WarningEffs;  // one for each spear of a wave
  std::array<TSVector, 3> spearPos;
  FP startTime, createSpearTime;  // world time: of the skill's start, and of the last wave
  int curSpearCnt = 0;            // waves so far
  bool isShowWarning = false;     // the next wave is marked
};

// Skill 05: the shield ahead of the boss. Bullets end on it, and each hit heals the boss. One shield lasts for the
// whole life of its boss, and is shown and hidden.
class EntityComp15000705 : public EntityComp, public IAttackable {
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
    OnCreatePhxBox(id, {3.5_fp, 2, 2}, {0, 0.5_fp, 0});
    GoLogic->SetLayer(CLayerMgr::BulletResist);
  }
  // The shield is shown 0.2 s after this was called. It is hidden at once, and its view moves away 0.2 s later.
  void SetActive(bool bActive) override {
    const bool changes = std::exchange(raised, bActive) != bActive;
    if (!changes || !bActive) bMovable = bActive;
    if (!changes) return;
    if (!bActive) EntityComp::SetActive(false);
    TimerSystem::Get()->AddDelayToTrrgger(
        [self = Ref(this), bActive](FP) {
          // Another call may have come since. The view of a disposed shield may belong to another entity by now.
          if (self->isDisposed || self->raised != bActive) return;
          if (bActive) {
            self->bMovable = true;
            self->EntityComp::SetActive(true);
          } else {
            self->SetPosition({100, 100, 100});  // out of sight
            self->SyncViewPos();
          }
        },
        0.2_fp);
  }
  void FrameTick() override {
    EntityComp::FrameTick();
    if (!entOwner || !IsDeadOrRemoved(entOwner.Get())) return ChangePosition();
    if (!std::exchange(isDisposed, true)) Dispose();
  }
  void ChangePosition() {
    if (!entOwner) return;
    if (!bMovable) return SetPosition({});
    const CustomTSTransform& at = *entOwner->transform;
    SetPosition(at.Position() + at.Forward() * offsetDistance);
    transform->SetRotation(Rotation::Euler(0, at.GetAngle() % 360, 0));
  }
  void BeHit(GameBattleActType, const BattleCommand& data) override {
    const auto* const record = std::get_if<CAttackData>(&data);
    if (!record) return;
    HPToRecover = -record->attack_Before;
    X2MBridge::Post(LMEvent_Boss150007Shield{.View = BaseEntView});
    RecoverBossHP();
  }
  void RecoverBossHP() {
    if (dynamic_cast<MonsterEntity*>(entOwner.Get())) entOwner->ChangeHP(-HPToRecover);
    HPToRecover = 0;
    if (!recoverEff || mWorldMgr->CurTime() < recoverEffEnds) return;
    recoverEffEnds = mWorldMgr->CurTime() + 1;
    recoverEff->PlayEffect(entOwner->Position() + TSVector{0, 1, 0}, 1000);
  }
  void ReleaseRefs() override {
    recoverEff = nullptr;
    EntityComp::ReleaseRefs();
  }

  static constexpr FP offsetDistance = 3;  // from the boss
  int64_t HPToRecover = 0;                 // what the last hit would have taken
  bool bMovable = false;                   // true: it stays ahead of the boss. false: it waits at the world's origin
  bool raised = true;                      // the last value given to SetActive
  bool isDisposed = false;
  Ref<PureEffectEntity> recoverEff;
  FP recoverEffEnds;  // world time: until then, the healing effect isn't shown again
};

// Skill 05: holds the shield up for a time, and keeps facing its target.
struct AIBehavior_move15000705 : AIBehavior_routine {
  AIBehavior_move15000705(::Entity& entity, FP dura) : AIBehavior_routine(entity), duration(dura) {
    const CustomTSTransform& at = *entity.transform;
    const auto made = worldMgr->CreateEntityByTypeID(
        15000705, ETypeEntity::EntityComp, at.Position() + at.Forward() * 3, at.GetRotation(), {.owner = &entity});
    compShield = dynamic_cast<EntityComp*>(made.Get());
    SetShieldActive(false);
  }
  Routine Run() override {
    const auto follow = [this, attackTarget = Weak<::Entity>(Target())] {
      if (attackTarget) TurnTo(attackTarget.Get());
    };
    SetShieldActive(true);
    AtEnd("shield", [this] { SetShieldActive(false); });
    AniMachine().PlayAni({.aniClipName = "Attack4Attacking", .canAbort = true});
    co_await For(duration, follow);
  }
  void OnEndIfAlive() override { AniMachine().PlayAni({.aniClipName = "Attack4End", .canAbort = true}); }
  void SetShieldActive(bool active) {
    if (compShield) compShield->SetActive(active);
  }

  const FP duration;            // s
  Weak<EntityComp> compShield;  // ends with its boss
};

struct AIBehaviorTree_150007 : AIBehaviorTree_phaseBoss {
  Skills CreateAIRoot() override {
    const auto AImove1500070301 = Leaf<AIBehavior_move1500070301>(1, 0.4_fp);
    const auto AImove1500070302 = Leaf<AIBehavior_move1500070302>(3);
    // Skill 03: both halves happen at the place where the target stands at the start; without one, at the boss's own
    // place.
    const auto aim = [this, strike = AImove1500070301.Get(), crosses = AImove1500070302.Get()] {
      const TSVector place = (Entity->AttackTarget() ? Entity->AttackTarget() : Entity)->Position();
      strike->targetPos = crosses->targetPos = {place.x, 0.1_fp, place.z};
    };
    return {{"15000701", Sequence({PlayClip("Attack2"), PauseMs(500), Leaf<AIBehavior_move15000701>(2)})},
            {"15000702", Sequence({PlayClip("Attack3"), PauseMs(700),
                                   SummonAround({.count = 4,
                                                 .secondsApart = 0.25_fp,
                                                 .kinds = {110017, 120014, 120015, 120016, 130013, 140008},
                                                 .spread = 8})})},
            {"15000703", Sequence({Callback(aim), PlayClip("Attack1"), PauseMs(150), AImove1500070301, PauseMs(300),
                                   AImove1500070302})},
            {"15000704", Sequence({PlayClip("Attack3"), PauseMs(700), Leaf<AIBehavior_move15000704>(5.5_fp, 4.5_fp)})},
            {"15000705", Sequence({PlayClip("Attack4"), PauseMs(500), Leaf<AIBehavior_move15000705>(3), PauseMs(750),
                                   ChangeAniState("Idle")})}};
  }
};

}  // namespace

void RegisterBoss150007(const CreatureClasses& all) {
  all.bullets.Add<Bullet15000701>(15000701);
  all.bullets.Add<Bullet1500070401>(1500070301);
  all.bullets.Add<Bullet1500070401>(1500070401);
  all.bullets.Add<Bullet1500070402>(1500070402);
  all.parts.Add<EntityComp15000705>(15000705);
  all.trees.Add<AIBehaviorTree_150007>(150007);
}
