// Leaves that act on the entity whose tree they stand in: their base, attacks and clips.
//
// Whoever a leaf acts on can be gone in the next frame. A leaf whose target is gone has succeeded: the tree goes on.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "battle/ai/engine/behavior.h"
#include "battle/world/event_mgr.h"

enum class EntityTargetType { AttackTarget, CallerTarget };  // whom it fights, or who summoned it

class AIBehavior_entity : public AIBehavior_base {
 public:
  explicit AIBehavior_entity(::Entity& entity);
  ~AIBehavior_entity() override;

 protected:
  using EntityEventHandles = std::vector<std::pair<const char*, EventHandle>>;
  virtual EntityEventHandles DicEntityEventNHandle();  // of the entity's bus, until the tree or this node ends
  virtual void OnEntityEvent_BeDizzy(const std::string&, int, const EventArgs&) {}
  void OnCreated() override;

  virtual ::Entity* Target() const;  // may search the world: read it once for each step
  AniFSMMachine_entity& Machine() const;
  AttackControl& Turning() const;
  bool TurnOver() const;   // or given up: without a target nobody turns
  bool Living() const;     // neither dead nor dying nor leaving
  ::Entity* const Entity;  // owns the tree
  EntityTargetType targetType = EntityTargetType::AttackTarget;

 private:
  void StopListening();
  Weak<::Entity> bus;  // which may end before this node
  EntityEventHandles handles;
};

// Turns to the target when asked to, and attacks once with a weapon.
class AIBehavior_attack : public AIBehavior_entity {
 public:
  AIBehavior_attack(::Entity& entity, int idWeapon, bool needRotate)
      : AIBehavior_entity(entity), _idWeapon(idWeapon), _needRotate(needRotate) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const int _idWeapon;
  const bool _needRotate;
  bool _isAttacking = false;
};

// Plays a clip, after which the state from before comes back. Succeeds once a share of the clip has been played, or
// something has interrupted it.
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
