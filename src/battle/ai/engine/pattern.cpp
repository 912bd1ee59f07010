/*
 * Lets patterns move, turn, shoot and change their monster, and takes the changes back when a run
 * ends. Functions such as Hide() or SetClip() record with AtEnd() how to undo their change, and
 * UndoChanges() calls these functions from last to first. The number of the run rises when a run
 * begins or is cut short, so that LaterInRun() can drop actions that are out of date. Shots go
 * through BulletCreater(), which prefers the weapon noted by EquipWeapon(). MonsterRoutine builds
 * on this: Initialize() runs the coroutine up to its first wait, and FrameTick() resumes it when
 * that wait is due.
 */
#include "battle/ai/engine/pattern.h"

#include <algorithm>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_walk.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/entity/facing.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_util.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "platform/failure.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

using enum EAIBehaviorState;

MonsterPattern::MonsterPattern(::Entity& entity) : AIBehavior_entity(entity), worldMgr(WorldMgr::Get()) {
  stick.name = "MoveJoy";
  stick.action = "Run";
}

void MonsterPattern::Initialize() {
  runStartTime = Now();
  // The weapon of the last run may still be in the hand, but it no longer has precedence over a
  // weapon that is taken up later.
  weaponOfRun = nullptr;
  ++runNumber;
}

void MonsterPattern::Terminate() {
  // Landing comes first, because OnEndIfAlive() may rely on a monster that stands on the ground.
  if (Entity->ableToMoveVertical) Land();
  if (IsAlive()) OnEndIfAlive();
}

void MonsterPattern::OnEntityEvent_BeDizzy(const std::string&, int, const EventArgs& args) {
  const bool isStunned = args[0].As<bool>();
  // This also stops a walk that this pattern hasn't started.
  if (isStunned && Entity->WalkCtrl) Entity->WalkCtrl->OnMoveEnd(stick);
}

FP MonsterPattern::Now() const { return worldMgr->CurTime(); }

bool MonsterPattern::TurnTowards(::Entity* other) {
  TurnToIfStanding(other);
  // The time counts from the start of the run. If that was at 10.0 s, this returns true after 10.8
  // s, however far the body has turned.
  return TurnControl().RotateOver() || IsExpire(runStartTime, MaxTurnSeconds());
}

// --- what a run changes

void MonsterPattern::AtEnd(std::string name, std::function<void()> undo) {
  // A second call with the same name is ignored: the first function already takes the change back.
  if (std::ranges::find(changes, name, &Change::name) != changes.end()) return;
  changes.push_back({std::move(name), std::move(undo)});
}

// Works for a whole run and for one that is cut short. Each function has its own try block, so one
// that throws doesn't keep the others from being called. The list is moved out first, so a
// function that calls AtEnd() doesn't alter the list that this loop walks through.
void MonsterPattern::UndoChanges() {
  // At the end of a whole run, State() is the result already.
  const bool isCutShort = State() == RUNNING;
  // After a run that ended by itself the number stays, and its delayed actions still come.
  if (isCutShort) ++runNumber;  // for LaterInRun()
  for (auto left = std::exchange(changes, {}); !left.empty(); left.pop_back()) {
    try {
      left.back().undo();
    } catch (...) { ReportFailure(("taking back: " + left.back().name).c_str()); }
  }
}

void MonsterPattern::StartWalk() {
  Entity->WalkCtrl->AIMoveStart(stick, true);  // true: plays the clip of a run
  AtEnd("walk", [this] { StopWalk(); });
}
void MonsterPattern::StartWalkWithoutClip() {
  Entity->WalkCtrl->AIMoveStart(stick, false);
  // The same name as in StartWalk(): whichever is called first in a run records the stop, and one
  // stop is enough.
  AtEnd("walk", [this] { StopWalk(); });
}

// Sets the factor before it reads GetSpeed(), so that MoveSpd follows from the new factor. The end
// of the run sets 1, not the factor from before the run.
void MonsterPattern::SetSpeedFactor(FP factor) {
  const auto set = [this](FP value) {
    Entity->DataEntity->accelerateFactor = value;
    Entity->MoveSpd = Entity->DataEntity->GetSpeed();
  };
  set(factor);
  AtEnd("speed", [set] { set(1); });
}
// A factor of 0 becomes 0.1, so the monster still creeps forward.
void MonsterPattern::ChangeSpeed(FP factor) { SetSpeedFactor(Clamp(factor, 0.1_fp, 999)); }

void MonsterPattern::Hide() {
  Entity->SetHide(true);
  AtEnd("hidden", [this] {
    Entity->SetHide(false);
    CMapMgr::Get()->PutOnFreeCell(*Entity);  // a hidden monster may have walked into a rock
  });
}

void MonsterPattern::LeaveGround() {
  Entity->ableToMoveVertical = true;
  AtEnd("in the air", [this] { Land(); });
}

void MonsterPattern::Land() {
  Entity->ableToMoveVertical = false;
  // In the air it may have come over a cell that isn't free.
  CMapMgr::Get()->PutOnFreeCell(*Entity);
}

// Heroes and the rays of bullets look for monsters on the layer Monster.
void MonsterPattern::MakeHardToHit() { SetLayer(CLayerMgr::Bullet); }
void MonsterPattern::MakeEasyToHit() { SetLayer(CLayerMgr::Monster); }

void MonsterPattern::SetLayer(int layer) {
  if (!Entity->Body()) return;
  // The current layer of a monster isn't always its own: another pattern may have set it.
  const int ownLayer = Entity->IsMonster() ? int(CLayerMgr::Monster) : Entity->Body()->Layer();
  // If a run sets the layer twice, only the first call is recorded. That matters for an entity
  // that isn't a monster: on the second call, its current layer is already the changed one.
  AtEnd("layer", [this, ownLayer] { Entity->Body()->SetLayer(ownLayer); });
  Entity->Body()->SetLayer(layer);
}

void MonsterPattern::SetSize(FP factor) {
  const auto set = [this](FP value) {
    Entity->transform->SetScale(TSVector::one * value);
    // TeleportTo() sends the scale of the transform along, so the scale has to be set before.
    TeleportTo(Entity->Position());  // this tells the view the new size
  };
  set(factor);
  AtEnd("size", [set] { set(1); });
}

// Replaces the clip of a state for this run; an unknown state is ignored. The clip to return to is
// read before ChangeAni() replaces it, and a second call for the same state keeps the first
// record. The pointer to the state's name is kept until the run ends, so it has to stay valid that
// long, as a literal does.
void MonsterPattern::SetClip(const char* state, std::string clip) {
  const AniFSMState* const ani = AniMachine().GetState(state);
  if (!ani) return;
  AtEnd(std::string("clip of ") + state,
        [this, state, ownClip = ani->AniClipName] { AniMachine().ChangeAni(state, ownClip); });
  AniMachine().ChangeAni(state, std::move(clip));
}

void MonsterPattern::SetClipSpeed(const char* state, FP runsPerSecond) {
  AniMachine().SetAniSpeed(state, runsPerSecond);
  AtEnd(std::string("speed of ") + state, [this, state] {
    // Looks the state up again at the end instead of keeping a pointer to it.
    if (AniFSMState* const ani = AniMachine().GetState(state)) ani->ResetSpeedAdjust();
  });
}

void MonsterPattern::SetExtraClipSpeed(const char* state, FP extra) {
  const auto set = [this, state](FP value) {
    // Only the difference is added. With 0.2 and then 0.5, the calls add 0.2 and 0.3, and the end
    // of the run adds -0.5. The recorded function belongs to the first state, hence the limit to a
    // single state for each run.
    AniMachine().ChangeStateSpeedAdd(state, value - extraClipSpeed);  // adds to what the state has
    extraClipSpeed = value;
  };
  set(extra);
  AtEnd("extra speed", [set] { set(0); });
}

void MonsterPattern::DisableTurning() {
  TurnControl().SetCanRotate(false);
  AtEnd("turning", [this] { TurnControl().SetCanRotate(true); });
}

void MonsterPattern::DisableFlinching() {
  // The old value is captured before the next line overwrites it. It may have been false already,
  // and then it stays false after the run.
  AtEnd("flinching", [this, before = Entity->EnableHittedAni] { Entity->EnableHittedAni = before; });
  Entity->EnableHittedAni = false;
}

// --- later

void MonsterPattern::LaterIfAlive(FP delay, std::function<void()> action) {
  // The timer holds references to the node and its entity, because the action may come after the
  // tree has ended.
  TimerSystem::Get()->AddDelayToTrrgger(
      [self = Ref(this), owner = Ref<::Entity>(Entity), action = std::move(action)](FP) {
        if (self->IsAlive()) action();
      },
      delay);
}

void MonsterPattern::LaterInRun(FP delay, std::function<void()> action) {
  TimerSystem::Get()->AddDelayToTrrgger(
      [self = Ref(this), owner = Ref<::Entity>(Entity), inRun = runNumber, action = std::move(action)](FP) {
        // Asks only whether the entity is disposed, not whether it is alive, so a shot that was
        // already under way still comes after the monster's death.
        if (inRun == self->runNumber && !owner->IsDisposed()) action();
      },
      delay);
}

// --- walks and places

void MonsterPattern::SetHeading(TSVector direction) {
  // The stick keeps the direction with its length, which is the factor of the speed, while the
  // angle only tells where the body turns.
  stick.angle = MathUtils::getAngle(direction);
  stick.direction = direction;
  TurnTo(stick.angle);
}

void MonsterPattern::Walk() { Entity->WalkCtrl->AIMoving(stick, true); }  // true: it also turns to stick.angle
void MonsterPattern::StopWalk() { Entity->WalkCtrl->AIMoveEnd(stick); }

// Casts one ray from the monster's position along its heading, to 1 m beyond its radius: 1.5 m for
// a radius of 0.5. The mask has a single bit, so only bodies on the same layer count; for layer 3
// it is 8. All hits are searched, so another body in front doesn't hide this one.
bool MonsterPattern::IsAhead(const LogicGo& body) const {
  const auto hits = worldMgr->PhysicsMgr().RaycastAll(Entity->Position(), stick.direction.Normalized(),
                                                      Entity->GetRadius() + 1, 1u << body.Layer(), Entity);
  return std::ranges::any_of(hits, [&](const auto& hit) { return hit.gameObject.Get() == &body; });
}

void MonsterPattern::TeleportTo(TSVector position) {
  Entity->SetPosition(position);
  X2MBridge::Post(LMEvent_ForceToUpdateViewTransform{.View = Entity->BaseEntView,
                                                     .position = position,
                                                     .rotation = Entity->transform->GetRotation(),
                                                     .localScale = Entity->transform->Scale()});
}

// --- effects and attacks

Ref<PureEffectEntity> MonsterPattern::LoadEffect(int effectId) {
  const auto effect =
      worldMgr->CreateEffect<PureEffectEntity>({.effPath = CSkillUtil::EffectPath(effectId), .caller = Entity});
  // Hidden at once, so that the caller can place it before it is seen.
  effect->SetActive(false);
  Entity->DispatchEvent(EntityEvent::RegEffect, 0, {effect});
  return effect;
}

void MonsterPattern::ShowEffect(int effectId) {
  const auto effect = LoadEffect(effectId);
  effect->SetPosition(Entity->Position());
  effect->SetScale(TSVector::one);
  effect->SetActive(true);
}

// The speeds aren't recorded with AtEnd(): the Initialize() of AIBehavior_attack resets them for
// both states.
void MonsterPattern::PlayAttackAnimation(AttackClipSpeeds speeds) {
  Entity->playAttackWhenAniEnd = false;  // the end of the clip fires nothing
  AniMachine().SetAniSpeed("AttackPrev", speeds.windUpSpeed);
  AniMachine().SetAniSpeed("AttackEnd", speeds.endSpeed);
  AniMachine().ChangeState("AttackPrev");
}

void MonsterPattern::PlayState(const char* state) {
  // The clip is assigned first, so that the forced state begins with it.
  AniMachine().ChangeAni(state, state);
  AniMachine().ForceState(state);
}

void MonsterPattern::EquipWeapon(int id) {
  Entity->ChangeWeapon(id);
  // Read back after the change, so it is the weapon that is now in the hand.
  weaponOfRun = Entity->Weapon;
}

// Chooses the weapon in this order: the one equipped in this run, the one in the hand, the one of
// the monster's row. The last is put into the hand first, and if there is still none, the result
// is null and the Shoot functions return null too.
MonsterVolleys* MonsterPattern::BulletCreater() {
  if (!weaponOfRun && !Entity->Weapon) Entity->ChangeWeapon(Entity->RowWeapon());
  MonsterWeapon* const weapon = weaponOfRun ? weaponOfRun.Get() : Entity->Weapon.Get();
  return weapon ? &weapon->BulletCreater() : nullptr;
}

Ref<BulletBaseEntity> MonsterPattern::Shoot(TSVector offset, FP angle) {
  auto* const weapon = BulletCreater();
  return weapon ? weapon->CreateBulletOne(offset, angle) : nullptr;
}
Ref<BulletBaseEntity> MonsterPattern::ShootAimed(TSVector offset, FP angle) {
  auto* const weapon = BulletCreater();
  return weapon ? weapon->CreateBulletOneInternal(offset, angle) : nullptr;
}
Ref<BulletBaseEntity> MonsterPattern::ShootFrom(TSVector position, Rotation rotation) {
  auto* const weapon = BulletCreater();
  return weapon ? weapon->CreateBulletOneToWorldTs(position, rotation) : nullptr;
}

// --- bullets that wait

void MonsterPattern::HoldBullet(const Ref<BulletBaseEntity>& bullet, HoldOptions options) {
  if (!bullet) return;
  bullet->EnableMoving(false);
  if (!options.visible) bullet->SetActive(false);
  heldBullets.push_back(bullet);
  // After an early ReleaseBullets() the list is empty, and this function finds nothing to do.
  AtEnd("held bullets", [this] {
    if (IsAlive()) {
      ReleaseBullets();
    } else {
      for (const auto& held : std::exchange(heldBullets, {})) held->DisposeAll();
    }
  });
}

void MonsterPattern::ReleaseBullets() {
  for (const auto& bullet : std::exchange(heldBullets, {})) {
    // A held bullet can end before its release. It must not be shown again.
    if (IsDeadOrRemoved(bullet.Get())) continue;
    bullet->EnableMoving(true);
    bullet->SetActive(true);
  }
}

Ref<BulletBaseEntity> MonsterPattern::DisposeAtEnd(Ref<BulletBaseEntity> bullet) {
  // The function holds a reference to the bullet until the run ends. Null passes through, so the
  // call can wrap a shot: DisposeAtEnd(Shoot()).
  if (bullet) AtEnd("bullet " + std::to_string(bullet->ID), [bullet] { bullet->DisposeAll(); });
  return bullet;
}

// --- patterns that are routines

Wait MonsterRoutine::For(FP seconds, std::function<void()> meanwhile) const {
  // The end is fixed when the wait is created. With 0.4 s from 10.0 s, the routine goes on in the
  // first frame later than 10.4 s, not at 10.4 s itself. The function is called before the time is
  // tested, so it also runs in that last frame.
  const FP end = Now() + seconds;
  if (meanwhile) meanwhile();
  return {[this, end, meanwhile = std::move(meanwhile)] {
    if (meanwhile) meanwhile();
    return Now() > end;
  }};
}
Wait MonsterRoutine::ForActingTime(FP seconds) const {
  // Counts the frame times that FrameTick() has added up. From 1.0 with 0.5 to wait, it is due as
  // soon as the sum reaches 1.5.
  return {[this, end = actingTime + seconds] { return actingTime >= end; }};
}

Wait MonsterRoutine::TurnToTarget() {
  // The first turn happens right here, as the wait is created. When a later test completes the
  // turn, it still returns false, and the next test returns true: this is the extra frame.
  return {[this, hasTurned = TurnTowardsTarget()]() mutable {
    if (hasTurned) return true;
    hasTurned = TurnTowardsTarget();
    return false;
  }};
}

void MonsterRoutine::Initialize() {
  // Must come before the routine starts, since its first steps may already turn, shoot or call
  // LaterInRun(), which use the start time, weapon and number of this run.
  MonsterPattern::Initialize();
  actingTime = 0;
  routine.emplace(Run());
  ResumeRoutine();
}

EAIBehaviorState MonsterRoutine::FrameTick(FP deltaTime) {
  // Added before the wait is tested, so that ForActingTime() already counts this frame.
  actingTime += deltaTime;
  if (!routine) return SUCCESS;  // the Initialize of a subclass threw before it called the one above
  EachFrame();
  if (!CanContinue()) return SUCCESS;
  const bool isNewFrame = Now() > lastResumeTime;  // false in the frame in which Initialize() has begun the routine
  // IsDue() also calls the function "meanwhile" of For(), which may abort this pattern.
  if (isNewFrame && routine->IsDue() && State() == RUNNING) ResumeRoutine();
  // Asked after the resumption, so the pattern succeeds in the same frame in which its routine
  // ends.
  return routine->IsOver() ? SUCCESS : RUNNING;
}

void MonsterRoutine::ResumeRoutine() {
  // Noted before the routine goes on, so the time is set even if its code throws.
  lastResumeTime = Now();
  routine->Resume();
}
