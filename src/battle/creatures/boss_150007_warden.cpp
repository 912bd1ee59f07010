// The Warden, boss 150007. Its skills:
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

namespace {

// --- skill 01: two bullets come from far away

constexpr int farShotWeapon = 15000701;

class WardenFarShot : public BulletBaseEntity {  // old name: Bullet15000701
  bool HitWall() const override { return false; }
};

// The bullets begin at random places on a circle around the target.
struct WardenShootFromFarAway : MonsterRoutine {  // old name: AIBehavior_move15000701
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    const ::Entity* const target = Target();
    if (!target) co_return;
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
};

// --- skill 03: a strike on a marked place, and crosses of bullets from there

constexpr int strikeWeapon = 1500070301;
constexpr int crossWeapon = 1500070302;

// Hurts the heroes near it once, 0.3 s after it has appeared. The spears of skill 04 do the same.
class WardenStrike : public BulletBaseEntity {  // old name: Bullet1500070401
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    hurtTime = mWorldMgr->CurTime() + 0.3_fp;
    enableCol = false;
    radius = AoeRange(IDType);
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (hasHurt || mWorldMgr->CurTime() <= hurtTime) return;
    hasHurt = true;
    if (IsDeadOrRemoved(EntityOwn.Get())) return;
    for (Player* const player : mWorldMgr->GetPlayers()) {
      if (player->Position().DistanceTo(Position()) < radius) TrigHurt(*player);
    }
  }
  FP hurtTime;  // of the world
  FP radius;
  bool hasHurt = false;
};

// The strike comes at once if the boss is interrupted.
struct WardenStrikeMarkedPlace : MonsterRoutine {  // old name: AIBehavior_move1500070301
  WardenStrikeMarkedPlace(::Entity& entity, const TSVector& place)
      : MonsterRoutine(entity),
        place(place),
        mark(entity, strikeMarkEffect, StrikeMarkSize(strikeWeapon)),
        risingEffect(entity, "Prefab/Monster/Bullet/Boss_150007_03_01"),
        fallingEffect(entity, "Prefab/Monster/Bullet/Boss_150007_03_02") {}
  Routine Run() override {
    EquipWeapon(strikeWeapon);
    mark.Show(place);
    AtEnd("mark", [this] { mark.Hide(); });
    risingEffect.ShowForMs(750, Entity->Position(), Entity->transform->GetRotation());
    co_await For(1);
    mark.Hide();
    co_await For(0.4_fp);
    fallingEffect.ShowForMs(1000, place, Entity->transform->GetRotation());
  }
  void OnEndIfAlive() override { ShootFrom(place, Rotation::identity); }

  const TSVector& place;  // from the tree
  ReusableEffect mark;
  ReusableEffect risingEffect;   // something rises from the boss at the start
  ReusableEffect fallingEffect;  // and falls on the place at the end
};

// Makes three crosses of four bullets, one after the other, all from the struck place and in the same directions.
struct WardenShootCrosses : MonsterRoutine {  // old name: AIBehavior_move1500070302
  WardenShootCrosses(::Entity& entity, const TSVector& place) : MonsterRoutine(entity), place(place) {}
  Routine Run() override {
    const ::Entity* const target = Target();
    const FP firstAngle = target ? MathUtils::getAngle(target->Position() - Entity->Position()) : 0;
    EquipWeapon(crossWeapon);
    for (int cross = 0; cross < 3; ++cross) {
      if (cross > 0) co_await For(0.2_fp);
      for (int i = 0; i < 4; ++i) ShootFrom(place, Rotation::Euler(0, firstAngle + i * 90, 0));
    }
    co_await NextFrame();  // part of the boss's timing
  }

  const TSVector& place;  // from the tree
};

// --- skill 04: a triangle around its target, in which spears fall

constexpr int spearWeapon = 1500070401;
constexpr int triangleWeapon = 1500070402;

// Stands around the boss's target. It hurts each hero who crosses its border, in either direction, and ends with the
// boss.
class WardenTriangle : public BulletBaseEntity {  // old name: Bullet1500070402
 public:
  const std::array<TSVector2, 3>& Corners() const { return corners; }  // x and z
  void Sink() { isSinking = true; }                                    // from now on, it hurts nobody

  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    enableAliveTime = enableOverDistance = false;  // time and range don't end it
    if (EntityOwn) SetPosition((EntityOwn->AttackTarget() ? EntityOwn->AttackTarget() : EntityOwn.Get())->Position());
    constexpr FP cornerDistance = 10;  // from the middle
    for (int i = 0; i < 3; ++i) {
      const int angle = 180 + 120 * i;
      corners[std::size_t(i)] = {Position().x + cornerDistance * Sin(angle),
                                 Position().z + cornerDistance * Cos(angle)};
    }
    for (Player* const player : mWorldMgr->GetPlayers()) wasInside[player->ID] = IsInside(player->Position());
  }
  void OnMove() override {}
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (IsDeadOrRemoved(EntityOwn.Get())) return RemoveFromWorld();
    constexpr FP sinkingSpeed = 3;  // m a second
    if (isSinking) return SetPosition(Position() - TSVector::up * (sinkingSpeed * LogicFrameDeltaFP));
    for (Player* const player : mWorldMgr->GetPlayers()) {
      const auto before = wasInside.find(player->ID);
      if (before == wasInside.end()) continue;  // heroes who came later are never hurt
      const bool isInside = IsInside(player->Position()), hasCrossed = isInside != before->second;
      before->second = isInside;
      if (hasCrossed) TrigHurt(*player);
    }
  }

 private:
  void OnBindPhysics(int id) override { OnBeforePhysics(id); }  // reads the row, but makes no body
  bool IsInside(TSVector position) const {                      // also on an edge
    // For each edge, the sign tells on which side of it the place lies. Inside, it is on the same side of all three.
    const TSVector2 p{position.x, position.z};
    const auto sign = [p](TSVector2 q, TSVector2 r) { return (p.x - r.x) * (q.y - r.y) - (q.x - r.x) * (p.y - r.y); };
    const FP sides[] = {sign(corners[0], corners[1]), sign(corners[1], corners[2]), sign(corners[2], corners[0])};
    const auto [least, most] = std::ranges::minmax(sides);
    return least >= 0 || most <= 0;
  }
  std::array<TSVector2, 3> corners;
  std::map<int, bool> wasInside;  // in the last frame, by a hero's ID
  bool isSinking = false;
};

// Shuts its target into a triangle. Three waves of three marked spears fall inside. Then the triangle sinks.
struct WardenShutTargetIntoTriangle : MonsterRoutine {  // old name: AIBehavior_move15000704
  explicit WardenShutTargetIntoTriangle(::Entity& entity)
      : MonsterRoutine(entity), marks(3, ReusableEffect(entity, strikeMarkEffect, StrikeMarkSize(spearWeapon))) {}
  Routine Run() override {
    startTime = Now();
    EquipWeapon(triangleWeapon);
    const auto made = DisposeAtEnd(ShootFrom({}, Rotation::identity));  // it moves to the target by itself
    triangle = dynamic_cast<WardenTriangle*>(made.Get());
    EquipWeapon(spearWeapon);
    AtEnd("marks", [this] { HideMarks(); });
    // Each wave is marked 0.95 s after the one before it has fallen, and falls 0.4 s later.
    for (int wave = 0; wave < 3; ++wave) {
      const FP waveStart = Now();
      co_await For(0.95_fp);
      const auto places = MarkPlaces();
      while (!IsExpire(waveStart, 1.35_fp)) co_await NextFrame();
      HideMarks();
      for (const TSVector place : places) ShootFrom(place, Rotation::identity);
    }
    for (;;) co_await NextFrame();  // until CanContinue() ends the skill
  }
  void EachFrame() override {
    constexpr FP secondsUntilSinking = 4.5_fp;
    if (triangle && IsExpire(startTime, secondsUntilSinking)) triangle->Sink();
  }
  bool CanContinue() override {
    constexpr FP seconds = 5.5_fp;  // of the whole skill
    return triangle && !IsExpire(startTime, seconds);
  }

  // Draws and marks a place in the triangle for each spear.
  std::array<TSVector, 3> MarkPlaces() {
    const auto& [a, b, c] = triangle->Corners();
    std::array<TSVector, 3> places;
    for (std::size_t i = 0; i < places.size(); ++i) {
      // Shares of the ways from one corner to the two others. If they lead beyond the third edge, the place is mirrored
      // back into the triangle.
      FP u = FP(RandomMgr::Get().Range(0, 100)) * 0.01_fp;
      FP v = FP(RandomMgr::Get().Range(0, 100)) * 0.01_fp;
      if (u + v > 1) {
        u = 1 - u;
        v = 1 - v;
      }
      places[i] = {a.x + u * (b.x - a.x) + v * (c.x - a.x), 0.1_fp, a.y + u * (b.y - a.y) + v * (c.y - a.y)};
      marks[i].Show(places[i]);
    }
    return places;
  }
  void HideMarks() {
    for (ReusableEffect& mark : marks) mark.Hide();
  }

  std::vector<ReusableEffect> marks;  // one for each spear of a wave
  Weak<WardenTriangle> triangle;
  FP startTime;  // of the world
};

// --- skill 05: holds up a shield

constexpr int shieldPart = 15000705;
constexpr FP shieldDistance = 3;  // from the boss

// The shield ahead of the boss. Bullets end on it, and each hit heals the boss. One shield lasts for the whole life of
// its boss, and is raised and lowered.
class WardenShield : public EntityComp, public IAttackable {  // old name: EntityComp15000705
 public:
  void Raise() {  // it appears 0.2 s later
    isRaised = true;
    Later([this] {
      isAheadOfBoss = true;
      EntityComp::SetActive(true);
    });
  }
  void Lower() {  // it vanishes at once, and its view moves away 0.2 s later
    isRaised = isAheadOfBoss = false;
    EntityComp::SetActive(false);
    Later([this] {
      SetPosition({100, 100, 100});  // out of sight
      SyncViewPos();
    });
  }
  void SetActive(bool isActive) override {  // for callers that only know it as an entity
    if (isActive != isRaised) isActive ? Raise() : Lower();
  }

 private:
  void Later(std::function<void()> action) {  // if the shield is still raised, or still lowered
    constexpr FP delay = 0.2_fp;
    TimerSystem::Get()->AddDelayToTrrgger(
        [self = Ref(this), wasRaised = isRaised, action = std::move(action)](FP) {
          // The view of a disposed shield may belong to another entity by now.
          if (!self->hasEnded && self->isRaised == wasRaised) action();
        },
        delay);
  }
  void SetOwner(Entity* owner) override {
    EntityComp::SetOwner(owner);
    if (!owner) return;
    healingEffect = WorldMgr::Get()->CreateEffect<PureEffectEntity>(
        {.effPath = "Prefab/Hero/Hero_Skill/HeroSkill_003_feed", .caller = owner});
    healingEffect->SetActive(false);
    owner->DispatchEvent(EntityEvent::RegEffect, 0, {healingEffect});
  }
  void OnBindPhysics(int id) override {
    constexpr TSVector size{3.5_fp, 2, 2}, center{0, 0.5_fp, 0};
    OnCreatePhxBox(id, size, center);
    Body()->SetLayer(CLayerMgr::BulletResist);
  }
  void FrameTick() override {
    EntityComp::FrameTick();
    if (!entOwner || hasEnded) return;
    if (IsDeadOrRemoved(entOwner.Get())) {
      hasEnded = true;
      Dispose();
    } else if (isAheadOfBoss) {
      const CustomTSTransform& boss = *entOwner->transform;
      SetPosition(boss.Position() + boss.Forward() * shieldDistance);
      transform->SetRotation(Rotation::Euler(0, boss.GetAngle() % 360, 0));
    } else {
      SetPosition({});
    }
  }
  void BeHit(GameBattleActType, const BattleCommand& data) override {
    const auto* const hit = std::get_if<CAttackData>(&data);
    if (!hit) return;
    X2MBridge::Post(LMEvent_WardenShieldHit{.View = BaseEntView});
    entOwner->ChangeHP(hit->attack_Before);  // below 0: heals the boss
    // Shows on the boss that it heals, but not more often than once a second.
    if (!healingEffect || mWorldMgr->CurTime() < nextHealingEffect) return;
    nextHealingEffect = mWorldMgr->CurTime() + 1;
    healingEffect->PlayEffect(entOwner->Position() + TSVector{0, 1, 0}, 1000);
  }
  void ReleaseRefs() override {
    healingEffect = nullptr;
    EntityComp::ReleaseRefs();
  }

  bool isRaised = false;       // Raise() was called last, and not Lower()
  bool isAheadOfBoss = false;  // false: it waits at the world's origin
  bool hasEnded = false;       // with its boss
  Ref<PureEffectEntity> healingEffect;
  FP nextHealingEffect;  // the world time from which the effect may be shown again
};

// Holds the shield up for three seconds, and keeps facing its target.
struct WardenHoldUpShield : MonsterRoutine {  // old name: AIBehavior_move15000705
  explicit WardenHoldUpShield(::Entity& entity) : MonsterRoutine(entity) {
    const CustomTSTransform& self = *entity.transform;
    const TSVector place = self.Position() + self.Forward() * shieldDistance;
    const auto part = worldMgr->CreateEntityByTypeID(shieldPart, ETypeEntity::EntityComp, place, self.GetRotation(),
                                                     {.owner = &entity});
    shield = Ref(&dynamic_cast<WardenShield&>(*part));
    shield->Lower();
  }
  Routine Run() override {
    const auto follow = [this, target = Weak<::Entity>(Target())] {
      if (target) TurnTo(target.Get());
    };
    shield->Raise();
    AtEnd("shield", [this] { shield->Lower(); });
    AniMachine().PlayAni({.aniClipName = "Attack4Attacking", .canAbort = true});
    co_await For(3, follow);
  }
  void OnEndIfAlive() override { AniMachine().PlayAni({.aniClipName = "Attack4End", .canAbort = true}); }

  Ref<WardenShield> shield;
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct WardenTree : PhasedBossTree {  // old name: AIBehaviorTree_150007
  Skills CreateAIRoot() override {
    return {
        {"15000701", Sequence({PlayClip("Attack2"), PauseMs(500), Leaf<WardenShootFromFarAway>()})},
        {"15000702",
         Sequence(
             {PlayClip("Attack3"), PauseMs(700),
              SummonAround({.count = 4, .secondsApart = 0.25_fp, .kinds = {110017, 120014, 120015}, .metres = 8})})},
        // Both leaves keep a reference to strikePlace, so they see what ChooseStrikePlace() has set.
        {"15000703",
         Sequence({Callback([this] { ChooseStrikePlace(); }), PlayClip("Attack1"), PauseMs(150),
                   Leaf<WardenStrikeMarkedPlace>(strikePlace), PauseMs(300), Leaf<WardenShootCrosses>(strikePlace)})},
        {"15000704", Sequence({PlayClip("Attack3"), PauseMs(700), Leaf<WardenShutTargetIntoTriangle>()})},
        {"15000705", Sequence({PlayClip("Attack4"), PauseMs(500), Leaf<WardenHoldUpShield>(), PauseMs(750),
                               ChangeAniState("Idle")})}};
  }
  void ChooseStrikePlace() {  // where the target stands. Without a target, the boss's own place
    const TSVector place = (Entity->AttackTarget() ? Entity->AttackTarget() : Entity)->Position();
    strikePlace = {place.x, 0.1_fp, place.z};
  }
  TSVector strikePlace;  // of skill 03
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
