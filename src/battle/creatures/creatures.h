// Monsters, bosses, helpers, pasture animals and fighting traps, with the behaviour trees that drive them.
//
// Each source of this folder has a boss or a family of monsters. Each monster, and each skill of a boss, is one part of
// its source: the ids of its weapons, its bullets, and then its pattern, which is what a behaviour tree runs while the
// monster attacks. The tree comes last, and reads like a description of the monster. At the end of a source, a function
// registers all classes by their ids:
//   void RegisterBoss150006(const CreatureClasses& all) {
//     all.bullets.Add<ConjurerSpinningBullet>(spinningRingWeapon);
//     all.trees.Add<ConjurerTree>(150006);
//   }
// A weapon has the same id as its bullet. creatures.inc lists the sources and their monsters.
//
// The names of classes begin with the name of their monster: ConjurerShootWall is a pattern of the Conjurer. Their
// old names are numbers, and stand in a comment beside each class.
//
// Many names in these sources come from two headers. ai/trees/monster_tree.h has what trees are made of, such as
// Shoot(), Approach() and Wander(). ai/engine/pattern.h has what a pattern does with its monster, such as
// EquipWeapon(), ShootAimed() and AtEnd(). After DontShootAtClipEnd(), the clip of an attack fires no weapon, since the
// tree makes the bullets itself.
//
// Some patterns end with a co_await NextFrame() that nothing needs. This frame is part of a monster's timing.
//
// Units, where nothing else is said: seconds, metres, degrees. 0.1_fp is the fixed-point number 0.1. 0.1_fpf is the
// float 0.1f, which differs a little, so one can't replace the other.
//
// A logic frame has 66 ms, so there are about 15 in a second: MoveSpd / framesPerSecond is a bullet's way in a frame.
#pragma once

#include "battle/ai/engine/behavior_tree.h"
#include "battle/ai/engine/reusable_effect.h"
#include "battle/world/entity_classes.h"

using TreeClasses = Classes<AIBehaviorTree_entity>;

inline constexpr int framesPerSecond = 15;  // logic frames

// The size of arrivalEffect for some bosses.
inline FP ArrivalMarkSize() { return StrikeMarkSize(usualMarkBullet); }

struct CreatureClasses {
  EntityClasses& bullets;  // other ids get a plain BulletBaseEntity
  EntityClasses& parts;    // parts of bosses that can be hit on their own, such as a shield
  TreeClasses& trees;      // by the config id of the monster that they drive
};

#define CREATURES(name) void Register##name(const CreatureClasses& all);
#include "battle/creatures/creatures.inc"
#undef CREATURES
