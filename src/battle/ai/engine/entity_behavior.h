// Leaves that act on the entity of their tree: their base class, attacks and clips.
//
// The target of a leaf can be gone in the next frame. A leaf that needs a target succeeds without one, so that the tree
// goes on.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "battle/ai/engine/behavior.h"
#include "battle/world/event_mgr.h"

enum class EntityTargetType {
  AttackTarget,  // whom the entity fights
  CallerTarget   // who summoned the entity
};

class AIBehavior_entity : public AIBehavior_base {
 public:
  explicit AIBehavior_entity(::Entity& entity);
  ~AIBehavior_entity() override;

 protected:
  using EntityEventHandles = std::vector<std::pair<const char*, EventHandle>>;
  // The events of the entity that this node listens to, also while it doesn't run, until the tree or the node ends.
  virtual EntityEventHandles DicEntityEventNHandle();
  virtual void OnEntityEvent_BeDizzy(const std::string&, int, const EventArgs&) {}
  void OnCreated() override;

  virtual ::Entity* Target() const;  // by targetType. May search the world: read it once for each step
  AniFSMMachine_entity& AniMachine() const;

  // --- turning. The body follows in the next frame, but without a target it doesn't turn while the entity stands
  void TurnTo(const ::Entity* other) const;  // null: changes nothing
  void TurnTo(TSVector place) const;
  void TurnTo(FP heading) const;                 // degrees: 0 to +z, 90 to +x
  void TurnToIfStanding(::Entity* other) const;  // does nothing while the entity walks
  bool HasTurned() const;                        // also true without a target
  AttackControl& TurnControl() const;

  bool IsAlive() const;    // neither dead nor dying nor removed
  ::Entity* const Entity;  // owns the tree
  EntityTargetType targetType = EntityTargetType::AttackTarget;

 private:
  void StopListening();
  Weak<::Entity> eventSource;  // Entity as the source of events. It may be freed before this node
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
  bool _isAttacking = false;  // has turned, and attacks now
};

// Plays a clip, after which the animation returns to its state from before. The node succeeds once a share of the clip
// has been played, or when something interrupts the clip.
class AIBehavior_ani : public AIBehavior_entity {
 public:
  // percent: the share, from 0 (succeeds as the clip begins) to 1.
  AIBehavior_ani(::Entity& entity, std::string aniClipName, FP percent = 0);

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const std::string _aniClipName;
  const FP _percent;
  bool _shouldSuccess = false;
};
