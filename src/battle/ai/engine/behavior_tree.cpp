/*
 * Runs the behaviour tree of one entity: it builds the nodes once, ticks the current root in each
 * logic frame and swaps that root for a lure or a death. Every root goes through SetRoot(), which
 * puts a short rest before it. Events of the entity steer the tree from outside: a stun stops the
 * ticks, a hit provokes, and a blocked move reaches the walking leaf. Initialize() has to come
 * first, since the nodes and most methods use Entity, and ticks do nothing until _isUpdate is set.
 */
#include "battle/ai/engine/behavior_tree.h"

#include "battle/ai/engine/grid_walk.h"
#include "battle/ai/engine/turning.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/animator.h"
#include "battle/skill/area_effects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "platform/failure.h"

// --- the life of a tree

void AIBehaviorTree_entity::Initialize(::Entity& entity) {
  Entity = &entity;
  // Kept as a member, because Terminate() has to remove the same handles.
  handles = DicEntityEventNHandle();
  for (const auto& [key, handle] : handles) entity.AddEvent(key, handle);
  ownRoot = Build();
  // Without a root, FrameTick() still calls the afterTick handlers.
  if (ownRoot) SetRoot(ownRoot);
}

void AIBehaviorTree_entity::Terminate() {
  if (!Entity) return;
  Abort();
  // The lists are emptied before their loops, so a second call finds nothing to undo, and a
  // callback that adds another one doesn't disturb the loop.
  for (const auto& [key, handle] : std::exchange(handles, {})) Entity->RemoveEvent(key, handle);
  for (const auto& effect : std::exchange(RegisteredEffects, {})) effect->DisposeAll();
  for (const auto& callback : std::exchange(endCallbacks, {})) {
    try {
      callback();
    } catch (...) { ReportFailure("end of a behaviour tree"); }
  }
}

// An exception ends only what the entity does at the moment: the next tick begins at the root again.
void AIBehaviorTree_entity::FrameTick(FP deltaTime) {
  if (!_isUpdate || (Entity->IsDead() && !hasDeathRoot)) return;
  // Something in the tick may release the last other reference to this tree, and afterTick is
  // still needed below.
  const Ref<AIBehaviorTree_entity> keep(this);
  const BehaviorNode root = _root;  // the tick may replace _root
  try {
    if (root) root->Tick(deltaTime);
  } catch (...) {
    ReportFailure(("behaviour tree of " + Entity->ToString()).c_str());
    // The node that threw is still RUNNING. Without this, the next tick would go on in the middle
    // of its run.
    Abort();
  }
  afterTick();
}

void AIBehaviorTree_entity::Abort() {
  if (const BehaviorNode root = _root) root->Abort();
}

void AIBehaviorTree_entity::Deactivate() {
  SetIsUpdate(false);
  Abort();
}

// --- roots

void AIBehaviorTree_entity::SetRoot(BehaviorNode root) {
  // Monsters of a room exist before its fight begins. After 2 s, players have seen them.
  if (TimerSystem* const timers = TimerSystem::Get()) {
    constexpr FP untilSeen = 2;  // s
    // The reference is weak because the tree may be gone when the timer fires.
    timers->AddDelayToTrrgger(
        [tree = Weak<AIBehaviorTree_entity>(this)](FP) {
          if (tree) tree->isRestDue = false;
        },
        untilSeen);
  }
  // Without isRestDue, this fails at once, and the selector runs the root.
  const BehaviorNode rest = Sequence(
      {Condi([this] { return isRestDue; }), PauseMs(AIEntity::spawnPauseMs), Callback([this] { isRestDue = false; })});
  // The selector tries the rest first whenever it starts a new run. A stun during the rest aborts
  // it before its callback, so the rest then starts over, unless the timer has cleared isRestDue.
  _root = root ? Selector({rest, root}) : Selector({rest});
}

void AIBehaviorTree_entity::SetDeathRoot(BehaviorNode root) {
  // SetRoot() only overwrites _root, so a running root must be ended first, or its UndoChanges()
  // would never be called.
  Abort();
  hasDeathRoot = true;
  isRootReplaced = false;  // if the entity has died at a lure, the end of the lure changes nothing
  SetRoot(std::move(root));
}

void AIBehaviorTree_entity::ReplaceRoot(BehaviorNode newRoot) {
  Abort();
  if (newRoot) {
    isRootReplaced = true;
  } else {
    // If a lure is already running, isRootReplaced stays true, and ResumeRoot() then sets a null
    // root, which does nothing either.
    ownRoot = nullptr;
  }
  SetRoot(std::move(newRoot));
}

void AIBehaviorTree_entity::ResumeRoot() {
  // A second call must not abort the tree's own root in the middle of its run.
  if (!std::exchange(isRootReplaced, false)) return;
  Abort();
  SetRoot(ownRoot);
}

// --- the entity's events

AIBehaviorTree_entity::EntityEventHandles AIBehaviorTree_entity::DicEntityEventNHandle() {
  return {{EntityEvent::BeDizzy, {this, &AIBehaviorTree_entity::OnEntityEvent_BeDizzy}},
          {EntityEvent::WillDead, {this, &AIBehaviorTree_entity::OnEntityEvent_WillDead}},
          {EntityEvent::Hitted, {this, &AIBehaviorTree_entity::OnEntityEvent_Hitted}},
          {EntityEvent::RegEffect, {this, &AIBehaviorTree_entity::OnEntityEvent_RegEffect}},
          {EntityEvent::MoveIsBlocked, {this, &AIBehaviorTree_entity::OnEntityEvent_MoveIsBlocked}}};
}

void AIBehaviorTree_entity::OnEntityEvent_BeDizzy(const std::string&, int, const EventArgs& args) {
  isDizzy = args[0].As<bool>();
  // Written directly, since SetIsUpdate() ignores calls while isDizzy is true.
  _isUpdate = !isDizzy;
  if (isDizzy) Abort();
}

void AIBehaviorTree_entity::OnEntityEvent_Hitted(const std::string&, int, const EventArgs&) { isProvoked = true; }

void AIBehaviorTree_entity::OnEntityEvent_RegEffect(const std::string&, int, const EventArgs& args) {
  // Drops finished effects at each registration, so that the list doesn't grow through a long
  // fight.
  std::erase_if(RegisteredEffects, [](const auto& effect) { return effect->IsDisposed(); });
  for (const EventArg& arg : args) {
    if (auto* const effect = arg.Entity<EffectEntity>()) RegisteredEffects.push_back(Ref<EffectEntity>(effect));
  }
}

// Frees a monster that got stuck on its way to its target, at most four times a second.
void AIBehaviorTree_entity::OnEntityEvent_MoveIsBlocked(const std::string&, int, const EventArgs&) {
  const FP now = WorldMgr::Get()->CurTime();
  // After a walk was freed at 10.0 s, an event at 10.2 s is ignored and one at 10.3 s counts. Only
  // a walk that was found sets the time, so events during other leaves don't delay the next one.
  if (now < lastSetBlockedTime + 0.25_fp) return;
  AIBehavior_base* node = _root.Get();
  // Finds the leaf that runs. Composites other than sequences and selectors return their first child, which may not
  // run.
  while (const auto* const composite = dynamic_cast<AIBehavior_composite*>(node)) node = composite->CurChild();
  if (auto* const walk = dynamic_cast<WalkUpToTarget*>(node)) {
    walk->SetBlockedState();
    lastSetBlockedTime = now;
  }
}

// --- conditions and nodes

bool AIBehaviorTree_entity::IsEntityAlive() const { return Entity && !Entity->IsDead(); }
bool AIBehaviorTree_entity::HasTarget() const { return Entity->AttackTarget(); }
bool AIBehaviorTree_entity::ChangeToAttackState() {
  return isProvoked || WorldMgr::Get()->FindTargetThroughWalls(*Entity, Entity->GetScoutRange());
}

AniFSMMachine_entity& AIBehaviorTree_entity::AniMachine() const { return *Entity->AnimComp->AniFSMMachine; }

BehaviorNode AIBehaviorTree_entity::GetAttackMove() {
  ++AttackCount;
  throw Failure("a behaviour tree without an attack move");
}

BehaviorNode AIBehaviorTree_entity::PlayClip(std::string clip, FP speed) {
  return Callback([this, clip = std::move(clip), speed] {
    AniMachine().PlayAni({.aniClipName = clip, .speed = speed, .canAbort = true});
  });
}

BehaviorNode AIBehaviorTree_entity::ChangeAniState(const char* state) {
  // Only the pointer is captured, so the text has to outlive the node, as a literal does.
  return Callback([this, state] { AniMachine().ChangeState(state); });
}

BehaviorNode AIBehaviorTree_entity::GetActionRotateToEntity() { return Leaf<TurnOnceToTarget>(); }
BehaviorNode AIBehaviorTree_entity::GetActionAttack(int attackId, bool rotate) {
  return Leaf<AIBehavior_attack>(attackId, rotate);
}
BehaviorNode AIBehaviorTree_entity::GetActionAttackSpecial(int attackId, bool rotate) {
  return GetActionAttack(attackId, rotate);
}
BehaviorNode AIBehaviorTree_entity::GetActionAttackWait(int attackId, int waittime, int waitmaxtime) {
  // With -1, both limits are equal: 500 becomes a draw between 0.5 and 0.5 s, while a maximum of 0
  // would skip the draw.
  return Sequence({GetActionAttack(attackId, true), PauseMs(waittime, waitmaxtime == -1 ? waittime : waitmaxtime)});
}
BehaviorNode AIBehaviorTree_entity::GetActionWaitDelegate(int time, std::function<void()> action) {
  // If the pause is aborted, the action isn't called.
  return Sequence({PauseMs(time), Callback(std::move(action))});
}
