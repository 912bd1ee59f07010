// What an entity needs of its behaviour tree.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "battle/forward.h"
#include "battle/world/event_mgr.h"

class AIBehaviorTree : public Object {
 public:
  AIBehaviorTree() : Object(&worldLeftovers) {}
  ~AIBehaviorTree() override;
  virtual void Terminate() {}
  virtual void FrameTick(FP deltaTime);

  AIBehavior_base* GetRoot() const { return _root.Get(); }
  void SetRoot(Ref<AIBehavior_base> root);  // behind a gate that holds a fresh tree back for a moment

 protected:
  bool isInit = true;
  Ref<AIBehavior_base> _root;
};

class AIBehaviorTree_entity : public AIBehaviorTree {
 public:
  ~AIBehaviorTree_entity() override;
  static Ref<AIBehaviorTree_entity> Create(int id);  // of the id's own class, else one that does nothing
  static Ref<AIBehavior_base> LureRoot(::Entity& entity, TSVector target);  // walks there, and stays a while
  virtual void Initialize(Entity& entity);
  void Terminate() override;
  void FrameTick(FP deltaTime) override;
  void Abort();

  bool IsUpdate() const { return _isUpdate; }
  void SetIsUpdate(bool value) {
    if (!isDizzy) _isUpdate = value;
  }
  void ReplaceRoot(Ref<AIBehavior_base> newRoot);
  void ResumeRoot();
  bool IsEntityAlive() const;

 protected:
  ::Entity* Entity = nullptr;  // owns this tree
  bool _isUpdate = false, isDizzy = false;
};
