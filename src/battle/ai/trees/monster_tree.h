// What the trees of ordinary monsters ask and do. Most of them read
//   return AttackOrPatrol({Approach(8), Shoot(), Pause(1500), Wander(3), Pause(1000)});
// and have patterns of their own besides, as Leaf<AIBehavior_move120011>(4). Whole numbers are milliseconds in a
// Pause, all other times are seconds.
#pragma once

#include <functional>

#include "battle/ai/engine/behavior_tree.h"
#include "battle/ai/patterns/shared_moves.h"
#include "battle/entity/ai_entity.h"

class CWeaponBulletCreater;

class MonsterTree : public AIBehaviorTree_entity {
 protected:
  using Util = AIBehaviorUtility;  // patterns that it lacks are made by Leaf
  AIEntity& Self() const { return static_cast<AIEntity&>(*Entity); }
  int RowWeapon() const { return Entity->RowWeapon(); }
  FP RowAttackRange() const;  // 0 and an error record where its row does not say

  // --- conditions
  using Asks = std::function<bool()>;
  Asks Alive() {
    return [this] { return IsEntityAlive(); };
  }
  Asks TargetPresent() {
    return [this] { return HasTarget(); };
  }
  Asks Ready() {
    return [this] { return GetConditions(); };
  }
  Asks Apart() {
    return [this] { return GetCanMoveToHatred(); };
  }
  Asks Provoked() {  // it sees somebody, or was hit once
    return [this] { return ChangeToAttackState(); };
  }

  // Its target stands in another place than itself.
  bool GetCanMoveToHatred() const {
    const ::Entity* const target = Entity->AttackTarget();
    return target && target->Position().DistanceTo(Entity->Position()) > 0.5_fp;
  }

  // --- steps
  BehaviorNode Approach(FP distance) { return Leaf<AIBehavior_nearTarget>(distance); }
  BehaviorNode Turn() { return GetActionRotateToEntity(); }
  BehaviorNode Wander(FP seconds) { return Leaf<AIBehavior_randomMove>(seconds); }
  BehaviorNode Shoot() { return GetActionAttack(RowWeapon(), TurnFirst); }  // with what its row gives it
  // The clips of an attack alone, a second by speed. Only who was armed before fires with them: the first shot
  // arms, too.
  BehaviorNode ToAttack(FP prevSpeed = 1, FP endSpeed = 1);
  BehaviorNode Arm(int weapon);
  BehaviorNode ArmFromRow() { return Arm(RowWeapon()); }

  void ShowAttack(FP prevSpeed = 1, FP endSpeed = 1);

  // --- last acts, of who is about to die
  CWeaponBulletCreater* DrawWeapon(int weapon);  // none for an id without a weapon
  void LeaveFlash(const std::string& effectPath, int ms) { LeaveFlash(effectPath, ms, Entity->Position()); }
  void LeaveFlash(const std::string& effectPath, int ms, TSVector place);  // it outlives its monster

  // --- whole minds
  BehaviorNode Attack(BehaviorNodes steps) { return CondiSequence{{Provoked()}, std::move(steps)}; }
  BehaviorNode Patrol() { return Sequence({Wander(3.5_fp), Pause(1000)}); }
  BehaviorNode AttackOrPatrol(BehaviorNodes steps) { return Selector({Attack(std::move(steps)), Patrol()}); }

  // --- whom a boss has split off, he first of all jumps out of him, once:
  //   CondiSequence{{FreshSplit()}, {JumpOut(), Pause(1000)}}
  Asks FreshSplit() {
    return [this] { return Self().ActionMode == 1 && !hasJumpOut; };
  }
  BehaviorNode JumpOut();

 private:
  bool hasJumpOut = false;
};
