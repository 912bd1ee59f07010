// Leaves that act on the entity of their tree: their base class, attacks and clips.
//
// A target can be gone in the next frame. Then the leaves that need a target succeed, so that the tree goes on.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "battle/ai/engine/behavior.h"
#include "battle/world/event_mgr.h"

enum class EntityTargetType {
  AttackTarget,  // the enemy that the entity fights
  CallerTarget   // the entity that has summoned it
};

class AIBehavior_entity : public AIBehavior_base {
 public:
  explicit AIBehavior_entity(::Entity& entity);
  ~AIBehavior_entity() override;

 protected:
  using EntityEventHandles = std::vector<std::pair<const char*, EventHandle>>;
  // The events of the entity that this node listens to, also while it doesn't run, until the tree or the node ends.
  virtual EntityEventHandles DicEntityEventNHandle();
  // args[0] is a bool. True: the entity is stunned; false: it no longer is.
  virtual void OnEntityEvent_BeDizzy(const std::string&, int, const EventArgs&) {}
  void OnCreated() override;

  ::Entity* const Entity;  // owns the tree
  bool IsAlive() const;    // neither dead nor dying nor removed
  AniFSMMachine_entity& AniMachine() const;
  virtual ::Entity* Target() const;  // null: there is none. Call it once a step: it may search the world
  EntityTargetType targetType = EntityTargetType::AttackTarget;

  // --- turning. The body follows in the next frame, but without a target it doesn't turn while the entity stands
  void TurnTo(const ::Entity* other) const;  // null: changes nothing
  void TurnTo(TSVector place) const;
  void TurnTo(FP heading) const;                 // degrees: 0 to +z, 90 to +x
  void TurnToIfStanding(::Entity* other) const;  // does nothing while the entity walks
  bool HasTurned() const;                        // also true without a target
  AttackControl& TurnControl() const;

 private:
  void StopListening();
  Weak<::Entity> eventSource;  // the same as Entity. But this node may outlive the entity, and then this is empty
  EntityEventHandles handles;
};

// Attacks once with a weapon, and runs until the attack's animation is over.
class AIBehavior_attack : public AIBehavior_entity {
 public:
  AIBehavior_attack(::Entity& entity, int idWeapon, bool needRotate)  // needRotate: turns to the target first
      : AIBehavior_entity(entity), _idWeapon(idWeapon), _needRotate(needRotate) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const int _idWeapon;
  const bool _needRotate;
  bool _isAttacking = false;  // false: it still turns
};

// Plays a clip. After the clip, the animation returns to its state from before. The node doesn't wait for that: it
// succeeds after a share of the clip, or when something interrupts the clip.
class PlayOneClip : public AIBehavior_entity {
 public:
  // percent: the share of the clip, from 0 (the node succeeds as the clip begins) to 1 (at its end)
  PlayOneClip(::Entity& entity, std::string aniClipName, FP percent = 0);

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const std::string _aniClipName;
  const FP _percent;
  bool _shouldSuccess = false;
};
using AIBehavior_ani = PlayOneClip;  // its name in the game
