// The base class for the behaviour trees of monsters and bosses. It has the conditions and nodes that many of them
// need. A typical tree is
//   return AttackOrPatrol({Approach(8), Shoot(), PauseMs(1500), Wander(3), PauseMs(1000)});
// Patterns that a single monster has are written as Leaf<ShootCirclingSquare>(4). Times are seconds, unless a name
// says "Ms", distances are metres, and weapons are ids.
#pragma once

#include <functional>

#include "battle/ai/engine/behavior_tree.h"
#include "battle/ai/engine/grid_walk.h"
#include "battle/ai/engine/turning.h"
#include "battle/ai/patterns/chases.h"
#include "battle/ai/patterns/dashes.h"
#include "battle/ai/patterns/leaps.h"
#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/summons.h"
#include "battle/ai/patterns/timed_move.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/patterns/wandering.h"
#include "battle/ai/patterns/warnings.h"
#include "battle/entity/ai_entity.h"

class MonsterVolleys;

class MonsterTree : public AIBehaviorTree_entity {
 protected:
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
    return [this] { return IsEntityAlive() && HasTarget(); };
  }
  Condition AwayFromTarget() {  // it has a target, more than half a metre away
    return [this] { return IsAwayFromTarget(); };
  }
  Condition Provoked() {  // a target is in scout range, or the monster was hit once
    return [this] { return ChangeToAttackState(); };
  }

  bool IsAwayFromTarget() const {  // tests AwayFromTarget() at once. Old name: GetCanMoveToHatred
    const ::Entity* const target = Entity->AttackTarget();
    return target && target->Position().DistanceTo(Entity->Position()) > 0.5_fp;
  }

  // --- nodes: turning and walking
  BehaviorNode TurnToTarget() { return Leaf<TurnOnceToTarget>(); }  // to where the target stands at the start
  BehaviorNode KeepFacingTarget(FP seconds) { return Leaf<KeepTurnedToTarget>(seconds); }
  // The same, but its time stands still while all monsters have to, as when a boss is introduced.
  BehaviorNode TakeAim(FP seconds) { return Leaf<AimAtTarget>(seconds); }
  BehaviorNode Approach(FP distance) { return Leaf<WalkUpToTarget>(distance); }  // walks up to its target
  BehaviorNode Wander(FP seconds) { return Leaf<WanderAboutRoom>(seconds); }
  // In one random direction.
  BehaviorNode WanderStraightMs(int min, int max) { return Leaf<WalkInRandomDirection>(min, max); }
  // If the monster stands near the edge of the room, it walks towards the middle.
  BehaviorNode LeaveRoomEdge(EdgeDistances distances) { return Leaf<WalkAwayFromEdge>(distances); }

  // --- nodes: runs, dashes and leaps at its target
  BehaviorNode Chase() { return ChaseMs(0, 0); }  // for ever
  BehaviorNode ChaseMs(int min, int max) { return Leaf<ChaseForTime>(min, max); }
  BehaviorNode ChaseFasterAndFaster(FastChase chase) { return Leaf<ChaseEverFaster>(chase); }
  BehaviorNode RunStraightMs(int min, int max) { return Race({PauseMs(min, max), Leaf<RunStraightAtTarget>()}); }
  BehaviorNode WalkAndSprintBriefly() { return Leaf<LongWalkThenSprint>(); }   // for 1.5 s, and for 0.5 s
  BehaviorNode WalkBrieflyAndSprint() { return Leaf<ShortWalkThenSprint>(); }  // for 0.5 s, and for 2.5 s
  // Rushes the way it faces for 1.2 s. It stops earlier at a wall, at a rock, near the edge of the room, or without its
  // target. 100 percent: as fast as it walks.
  BehaviorNode RushAheadAtPercent(int speed) { return Leaf<RushAhead>(speed); }
  // Dashes past its target and then at it, and nobody sees it on the way. Fails without a target.
  BehaviorNode DashUnseen(const ThreePointDash& dash);
  // Leaps onto its target, and strikes there. If the target is farther away, the monster leaps to a free place.
  BehaviorNode LeapOntoTargetWithin(FP distance) { return Leaf<LeapAndStrike>(distance); }
  BehaviorNode LeapSlowlyOntoTargetWithin(FP distance) { return Leaf<LeapSlowlyAndStrike>(distance); }
  BehaviorNode LeapToFreePlace() { return Leaf<LeapToFreeCell>(); }                     // and strikes there
  BehaviorNode JumpOntoTarget(JumpToTarget jump) { return Leaf<JumpAndStrike>(jump); }  // and strikes there

  // --- nodes: shots. Those in the first group turn to the target before they shoot
  BehaviorNode Shoot() { return GetActionAttack(RowWeapon(), TurnFirst); }           // with the weapon of its row
  BehaviorNode TurnAndShoot(int weapon) { return Leaf<TurnAndShootLater>(weapon); }  // shoots 0.3 s after its end
  BehaviorNode WindUpAndStrike(WindUpStrike strike) { return Leaf<WindUpThenStrike>(strike); }
  BehaviorNode ShootFan(int bullets) { return Leaf<FireFanAtTarget>(bullets); }  // with the weapon in its hand
  BehaviorNode ShootThreeWayFan(ThreeWayFan fan) { return Leaf<FireThreeWayFan>(fan); }
  BehaviorNode ShootRing(BulletRing ring) { return Leaf<TurnAndFireRing>(std::move(ring)); }
  BehaviorNode ShootSplittingBullet(SplittingBullet bullet) { return Leaf<FireBulletThatSplits>(bullet); }

  BehaviorNode ShootAhead() { return GetActionAttack(RowWeapon(), WithoutTurn); }  // like Shoot()
  BehaviorNode ShootOnce(SingleShot shot) { return Leaf<ShootWithoutTurning>(shot); }
  BehaviorNode ShootFormation(int weapon) { return Leaf<FireFormation>(weapon); }   // a polygon of bullets
  BehaviorNode ShootArrowhead() { return Leaf<FireArrowhead>(); }                   // of seven bullets
  BehaviorNode ShootHalfCircle() { return Leaf<FireHalfCircle>(); }                 // of seven bullets
  BehaviorNode ShootLineAcross(FP length) { return Leaf<FireLineAcross>(length); }  // of five bullets
  BehaviorNode ShootBeamAndBurnFloor() { return Leaf<FireBeamAndBurnFloor>(); }

  // --- nodes: warnings, clips and weapons
  // Marks a strip on the floor in front of the monster, where it is about to strike.
  BehaviorNode MarkStrip(StripMark mark) { return Leaf<MarkStripAhead>(mark); }
  // After this clip, the history state follows: "Run" if the monster walks, else "Idle". The node ends when this share
  // of the clip is over; 0: as the clip begins.
  BehaviorNode PlayClipOnce(std::string clip, FP share = 0) { return Leaf<PlayOneClip>(std::move(clip), share); }
  // Plays the clips of an attack. At the end of the wind-up, the weapon in the monster's hand fires, if EquipWeapon()
  // or an earlier Shoot() has given it one. It doesn't fire after DontShootAtClipEnd(), or once a pattern has made
  // bullets itself.
  BehaviorNode PlayAttackClips(AttackClipSpeeds speeds = {});
  void PlayAttackClipsNow(AttackClipSpeeds speeds = {});  // does at once what the node of PlayAttackClips() does
  BehaviorNode ShowAttackForASecond() { return Leaf<ShowAttackOnly>(); }  // the same clips, without a shot
  BehaviorNode EquipWeapon(int weapon);                                   // takes a weapon into its hand
  BehaviorNode EquipRowWeapon() { return EquipWeapon(RowWeapon()); }
  // For Build(): the clips of attacks don't fire the weapon, since the steps of the tree make the bullets.
  void DontShootAtClipEnd() { Entity->playAttackWhenAniEnd = false; }

  // A pause of a fixed length that makes a random draw, as if its length varied. Without these draws, all later random
  // numbers of the battle would be others.
  static BehaviorNode PauseSecondsWithDraw(FP seconds) { return PauseSeconds(seconds, seconds); }

  // --- nodes: other monsters come. Nobody comes while the room is full
  BehaviorNode SummonAround(const SummonsAround& summons) { return Leaf<SummonAroundBoss>(summons); }
  BehaviorNode SummonAlongWalls(SummonsAlongWalls summons) { return Leaf<SummonBesideWalls>(std::move(summons)); }

  // --- for the last act of a monster that is about to die
  MonsterVolleys* EquipWeaponNow(int weapon);  // takes the weapon, and returns what fires it. Null: the id is 0
  // The effect stays when the monster is gone.
  void LeaveEffectForMs(int ms, const std::string& path) { LeaveEffectForMs(ms, path, Entity->Position()); }
  void LeaveEffectForMs(int ms, const std::string& path, TSVector place);

  // --- whole trees
  BehaviorNode Attack(BehaviorNodes steps) { return ConditionalSequence{{Provoked()}, std::move(steps)}; }
  BehaviorNode Patrol() { return Sequence({Wander(3.5_fp), PauseMs(1000)}); }
  BehaviorNode AttackOrPatrol(BehaviorNodes steps) { return Selector({Attack(std::move(steps)), Patrol()}); }
  // The same with a rest before the attack and behind it. The attack begins with Approach(). It is a node of its own,
  // so that a push against a rock during the rest doesn't count as one on the way to the target.
  BehaviorNode RestAndAttackOrPatrol(BehaviorNodes attack) {
    return AttackOrPatrol({PauseMs(1000), Sequence(std::move(attack)), PauseMs(1000), Wander(2)});
  }

  // --- for monsters that a boss has split off. Such a monster begins with a jump out of the boss
  Condition JustSplitOff() {  // it was split off, and hasn't jumped yet
    return [this] { return Self().ActionMode == 1 && !hasJumpedOut; };
  }
  BehaviorNode JumpOut();
  // The first child of the root's selector. No boss splits off the monsters that have it, but a boss could.
  BehaviorNode JumpOutIfSplitOff() { return ConditionalSequence{{JustSplitOff()}, {JumpOut(), PauseMs(1000)}}; }

 private:
  bool hasJumpedOut = false;
};
