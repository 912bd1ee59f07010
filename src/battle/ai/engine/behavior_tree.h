// A behaviour tree decides what one entity does. AIBehaviorTree_entity::Create finds the tree class by the entity's
// config id, and Build() of that class makes the nodes.
#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "battle/ai/engine/behavior.h"
#include "battle/world/event_mgr.h"

class AIBehaviorTree_entity : public Object {
 public:
  static Ref<AIBehaviorTree_entity> Create(int id);  // creatures.cpp. An unknown id gets a tree that does nothing
  AIBehaviorTree_entity() : Object(&worldDeletionList) {}
  virtual void Initialize(::Entity& entity);  // calls Build(). Once
  virtual void FrameTick(FP deltaTime);       // in each logic frame
  virtual void Terminate();                   // ends the tree for good

  // The tree rests for a second before its first root starts, so that players see a monster before it acts. If the
  // first tick comes more than 2 s after this call, the tree doesn't rest.
  void SetRoot(BehaviorNode root);
  // Runs another root until ResumeRoot() brings the tree's own root back. A lure uses this. Null: the entity does
  // nothing any more, and ResumeRoot() has no effect.
  void ReplaceRoot(BehaviorNode newRoot);
  void ResumeRoot();
  bool IsRootReplaced() const { return isRootReplaced; }

  // --- what stops the entity for a while
  void Abort();               // ends what it does. The next tick begins at the root again
  virtual void Deactivate();  // the heroes have gone to another room
  // False: the tree isn't ticked. It is false during a stun, and SetIsUpdate() does nothing then.
  bool IsUpdate() const { return _isUpdate; }
  void SetIsUpdate(bool value) {
    if (!isDizzy) _isUpdate = value;
  }
  bool InAbnormalState() const { return isDizzy; }  // stunned

  virtual bool ActsInPeace() const { return false; }  // true: the entity also acts while its room doesn't fight
  virtual bool IsHostile() const { return true; }     // true: a fight can't end while the entity lives
  bool IsEntityAlive() const;
  int AttackCount = 0;  // attacks that the tree has built. Only a few trees count them

  void AddActionPlayerAICallBack(Handler<> action) { afterTick.Add(action); }  // called after each tick
  void AddWillDeadCallback(std::function<void()> callback) {                   // called once, by Terminate()
    endCallbacks.push_back(std::move(callback));
  }

  // --- nothing here calls these
  void RemoveActionPlayerAICallBack(const Handler<>& action) { afterTick.Remove(action); }

 protected:
  virtual BehaviorNode Build() { return nullptr; }  // makes the root, once. Null: the entity does nothing

  // --- events of the entity
  using EntityEventHandles = std::vector<std::pair<const char*, EventHandle>>;
  virtual EntityEventHandles DicEntityEventNHandle();  // the events that the tree listens to
  virtual void OnEntityEvent_BeDizzy(const std::string& eventString, int nType, const EventArgs& args);
  virtual void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) {}
  // Runs this root while the dead entity still lies there. Only for OnEntityEvent_WillDead.
  void SetDeathRoot(BehaviorNode root);
  virtual void OnEntityEvent_Hitted(const std::string& eventString, int nType, const EventArgs& args);

  // --- conditions
  bool HasTarget() const;
  virtual bool ChangeToAttackState();  // a target is in scout range, also behind rocks, or the entity was hit once

  // --- nodes
  virtual BehaviorNode GetAttackMove();  // the attack of this monster. Throws unless a subclass overrides this
  template <class T, class... Args>
  Ref<T> Leaf(Args&&... args) {  // makes a node that acts on the tree's entity
    return Make<T>(*Entity, std::forward<Args>(args)...);
  }
  BehaviorNode PlayClip(std::string clip, FP speed = 1);  // starts the clip, and doesn't wait for its end
  BehaviorNode ChangeAniState(const char* state);         // changes the animation, and doesn't wait
  static constexpr bool TurnFirst = true, WithoutTurn = false;
  BehaviorNode GetActionAttack(int attackId, bool rotate);  // once, with this weapon. rotate: TurnFirst or WithoutTurn

  AniFSMMachine_entity& AniMachine() const;  // the animation of the entity
  ::Entity* Entity = nullptr;                // owns this tree
  BehaviorNode _root;                        // with the rest before it
  bool isProvoked = false;                   // by a hit

  // --- nothing here calls these
  BehaviorNode GetActionRotateToEntity();  // turns to where the target stands at the start
  // With the special attack of the weapon. No weapon has a special attack, so this is the same as GetActionAttack().
  BehaviorNode GetActionAttackSpecial(int attackId, bool rotate);
  BehaviorNode GetActionAttackWait(int attackId, int waittime, int waitmaxtime = -1);  // ms; -1: exactly waittime
  BehaviorNode GetActionWaitDelegate(int time, std::function<void()> action);          // ms

 private:
  // args: effects that are to be disposed with the tree.
  void OnEntityEvent_RegEffect(const std::string& eventString, int nType, const EventArgs& args);
  void OnEntityEvent_MoveIsBlocked(const std::string& eventString, int nType, const EventArgs& args);

  bool isRestDue = true;        // until the entity has rested for 1 s, or 2 s after SetRoot()
  BehaviorNode ownRoot;         // from Build()
  bool isRootReplaced = false;  // another root runs, and ResumeRoot() brings ownRoot back
  bool hasDeathRoot = false;    // SetDeathRoot() was called: the dead entity is ticked, too
  bool _isUpdate = false, isDizzy = false;
  EntityEventHandles handles;
  HandlerList<> afterTick;
  std::vector<std::function<void()>> endCallbacks;
  std::vector<Ref<EffectEntity>> RegisteredEffects;  // disposed when the tree ends
  FP lastSetBlockedTime;                             // s, of the world
};
using AIBehaviorTree = AIBehaviorTree_entity;  // the game has a base class for trees without an entity
