// The base class for the behaviour trees of ordinary monsters. It has the conditions and nodes that many of them need.
// A typical tree is
//   return AttackOrPatrol({Approach(8), Shoot(), PauseMs(1500), Wander(3), PauseMs(1000)});
// Patterns that only a few monsters have are written as Leaf<AIBehavior_move120011>(4). Times are seconds, except for
// whole numbers in a Pause, and where the comment of a function says ms.
#pragma once

#include <functional>

#include "battle/ai/engine/behavior_tree.h"
#include "battle/ai/patterns/shared_moves.h"
#include "battle/entity/ai_entity.h"

class CWeaponBulletCreater;

class MonsterTree : public AIBehaviorTree_entity {
 protected:
  using Util = AIBehaviorUtility;
  AIEntity& Self() const { return static_cast<AIEntity&>(*Entity); }  // only an AIEntity has a tree
  int RowWeapon() const { return Entity->RowWeapon(); }               // 0: its row has none
  FP RowAttackRange() const;                                          // 0, and an error in the log: its row has none

  // --- conditions, which the tree tests later
  using Condition = std::function<bool()>;
  Condition Alive() {
    return [this] { return IsEntityAlive(); };
  }
  Condition TargetPresent() {
    return [this] { return HasTarget(); };
  }
  Condition AliveWithTarget() {  // it lives and has a target
    return [this] { return GetConditions(); };
  }
  Condition AwayFromTarget() {  // its target isn't right where it stands itself
    return [this] { return GetCanMoveToHatred(); };
  }
  Condition Provoked() {  // a target is in scout range, or the monster was hit once
    return [this] { return ChangeToAttackState(); };
  }

  // There is a target, more than half a unit away.
  bool GetCanMoveToHatred() const {
    const ::Entity* const target = Entity->AttackTarget();
    return target && target->Position().DistanceTo(Entity->Position()) > 0.5_fp;
  }

  // --- nodes
  BehaviorNode Approach(FP distance) { return Leaf<AIBehavior_nearTarget>(distance); }  // walks up to its target
  BehaviorNode TurnToTarget() { return GetActionRotateToEntity(); }
  BehaviorNode Wander(FP seconds) { return Leaf<AIBehavior_randomMove>(seconds); }
  BehaviorNode Shoot() { return GetActionAttack(RowWeapon(), TurnFirst); }  // with the weapon of its row
  // Plays the clips of an attack. The speeds are runs a second. At the end of the first clip, the weapon in the
  // monster's hand fires, if EquipWeapon() or an earlier Shoot() has given it one. It doesn't fire for monsters with
  // patterns that make the bullets themselves (playAttackWhenAniEnd).
  BehaviorNode PlayAttackClips(FP prevSpeed = 1, FP endSpeed = 1);
  BehaviorNode EquipWeapon(int weapon);  // takes a weapon into its hand
  BehaviorNode EquipRowWeapon() { return EquipWeapon(RowWeapon()); }

  void PlayAttackClipsNow(FP prevSpeed = 1, FP endSpeed = 1);  // does at once what the node of PlayAttackClips() does

  // --- for the last act of a monster that is about to die
  CWeaponBulletCreater* EquipWeaponNow(int weapon);  // takes the weapon, and returns what fires it. Null: the id is 0
  void LeaveEffect(const std::string& effectPath, int ms) { LeaveEffect(effectPath, ms, Entity->Position()); }
  void LeaveEffect(const std::string& effectPath, int ms, TSVector place);  // stays when the monster is gone

  // --- whole trees
  BehaviorNode Attack(BehaviorNodes steps) { return CondiSequence{{Provoked()}, std::move(steps)}; }
  BehaviorNode Patrol() { return Sequence({Wander(3.5_fp), PauseMs(1000)}); }
  BehaviorNode AttackOrPatrol(BehaviorNodes steps) { return Selector({Attack(std::move(steps)), Patrol()}); }

  // --- for monsters that a boss has split off. Such a monster begins with a jump out of the boss:
  //   CondiSequence{{JustSplitOff()}, {JumpOut(), PauseMs(1000)}}
  Condition JustSplitOff() {  // it was split off, and hasn't jumped yet
    return [this] { return Self().ActionMode == 1 && !hasJumpOut; };
  }
  BehaviorNode JumpOut();

 private:
  bool hasJumpOut = false;
};
