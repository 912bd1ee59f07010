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

  ::Entity* const Entity;  // owns the tree. This name hides the class, so subclasses write ::Entity for that
  AIEntity& Self() const;  // the same entity. Only an AIEntity has a tree
  bool IsAlive() const;    // neither dead nor dying nor removed
  AniFSMMachine_entity& AniMachine() const;
  virtual ::Entity* Target() const;  // null: there is none. Keep the result: a call may search the world
  EntityTargetType targetType = EntityTargetType::AttackTarget;

  // --- turning. The body follows in the next frame, but without a target it doesn't turn while the entity stands
  void TurnTo(const ::Entity* other) const;  // null: changes nothing
  void TurnTo(TSVector place) const;
  void TurnTo(FP heading) const;                 // degrees: 0 to +z, 90 to +x
  void TurnToIfStanding(::Entity* other) const;  // does nothing while the entity walks
  // The body faces the wanted way, or there is no target. Not const: if less than a degree is left, this also ends the
  // turn.
  bool IsTurnOver();
  AttackControl& TurnControl() const;

 private:
  void StopListening();
  Weak<::Entity> eventSource;  // the same as Entity. But this node may outlive the entity, and then this is empty
  EntityEventHandles handles;
};

// Attacks once with a weapon, and runs until the attack's animation is over.
class AIBehavior_attack : public AIBehavior_entity {
 public:
  AIBehavior_attack(::Entity& entity, int weapon, bool turnFirst)  // turnFirst: to the target
      : AIBehavior_entity(entity), weapon(weapon), turnFirst(turnFirst) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const int weapon;
  const bool turnFirst;
  bool hasBegun = false;  // the attack. False: the entity still turns
};

// Plays a clip. After the clip, the animation returns to its state from before. The node doesn't wait for that: it
// succeeds after a share of the clip, or when something interrupts the clip.
class PlayOneClip : public AIBehavior_entity {
 public:
  // share: from 0 (the node succeeds as the clip begins) to 1 (at its end)
  PlayOneClip(::Entity& entity, std::string clip, FP share = 0);

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const std::string clip;
  const FP share;
  bool isDone = false;
};
using AIBehavior_ani = PlayOneClip;  // old name
