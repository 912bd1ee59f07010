// A behaviour tree is the mind of one entity. Trees are found by the config id of whom they drive, and written down in
// their Build.
#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "battle/ai/engine/behavior.h"
#include "battle/world/event_mgr.h"

class AIBehaviorTree : public Object {
 public:
  AIBehaviorTree() : Object(&worldLeftovers) {}
  virtual void Terminate() {}
  virtual void FrameTick(FP deltaTime);

  AIBehavior_base* GetRoot() const { return _root.Get(); }
  void SetRoot(BehaviorNode root);  // behind a gate that holds a fresh tree back for a moment

 protected:
  bool isInit = true;  // the gate is closed
  BehaviorNode _root;
};

class AIBehaviorTree_entity : public AIBehaviorTree {
 public:
  static Ref<AIBehaviorTree_entity> Create(int id);  // creatures.cpp. An unknown id gets one that does nothing
  virtual void Initialize(::Entity& entity);
  void Terminate() override;
  void FrameTick(FP deltaTime) override;
  void Abort();  // what runs starts anew in the next tick

  virtual bool ActsInPeace() const { return false; }  // whether or not its room fights
  virtual bool IsHostile() const { return true; }     // and keeps the doors of a fight shut
  virtual void FallAsleep();                          // the room in play is another one

  bool IsUpdate() const { return _isUpdate; }
  void SetIsUpdate(bool value) {
    if (!isDizzy) _isUpdate = value;
  }
  void ReplaceRoot(BehaviorNode newRoot);  // until ResumeRoot; by none: for good
  void ResumeRoot();
  bool IsEntityAlive() const;
  bool InAbnormalState() const { return isDizzy; }
  int AttackCount = 0;  // how many attack moves it has built, where it counts them
  void AddActionPlayerAICallBack(Handler<> action) { ActionPlayerAICallBack.Add(action); }
  void AddWillDeadCallback(std::function<void()> callback);  // once, at the tree's end

  // --- nothing here calls these
  void RemoveActionPlayerAICallBack(const Handler<>& action) { ActionPlayerAICallBack.Remove(action); }

 protected:
  virtual BehaviorNode Build() { return nullptr; }

  using EntityEventHandles = std::vector<std::pair<const char*, EventHandle>>;
  virtual EntityEventHandles DicEntityEventNHandle();  // of the entity's bus
  virtual void OnEntityEvent_BeDizzy(const std::string& eventString, int nType, const EventArgs& args);
  virtual void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) {}
  void SetLastWords(BehaviorNode root);  // from there: runs while the entity lies there
  virtual void OnEntityEvent_Hitted(const std::string& eventString, int nType, const EventArgs& args);
  virtual void OnEntityEvent_RegEffect(const std::string& eventString, int nType, const EventArgs& args);
  virtual void OnEntityEvent_MoveIsBlocked(const std::string& eventString, int nType,
                                           const EventArgs& args);  // grid_walk.cpp

  // --- what trees ask
  bool GetConditions() const;  // alive, and with a target
  bool HasTarget() const;
  virtual bool ChangeToAttackState();    // somebody is in sight, or it was hit
  virtual BehaviorNode GetAttackMove();  // of trees that call it

  // --- what trees are made of
  template <class T, class... Args>
  Ref<T> Leaf(Args&&... args) {
    return Make<T>(*Entity, std::forward<Args>(args)...);
  }
  BehaviorNode PlayClip(std::string clip, FP speed = 1);  // and goes on at once
  BehaviorNode ToState(const char* state);                // the same
  BehaviorNode GetActionRotateToEntity();
  static constexpr bool TurnFirst = true, AsItStands = false;
  BehaviorNode GetActionAttack(int attackId, bool rotate);

  ::Entity* Entity = nullptr;  // owns this tree
  bool bIsUnderAtk = false;    // it was hit once
  bool _isUpdate = false, isDizzy = false;

  // --- nothing here calls these
  BehaviorNode GetActionAttackSpecial(int attackId, bool rotate);
  BehaviorNode GetActionAttackWait(int attackId, int waittime, int waitmaxtime = -1);
  BehaviorNode GetActionWaitDelegate(int time, std::function<void()> action);

 private:
  BehaviorNode graph;  // without its gate
  bool replaced = false, hasLastWords = false;
  EntityEventHandles handles;
  HandlerList<> ActionPlayerAICallBack;
  std::vector<std::function<void()>> willDeadDele;
  std::vector<Ref<EffectEntity>> RegisteredEffects;  // end with the tree
  FP lastSetBlockedTime;
};
