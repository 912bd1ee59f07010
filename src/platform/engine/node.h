// Scenes are trees of nodes, and components on them do the work. Destroying takes effect before the call returns: hooks
// have run, routines have ended and every Weak to the subtree is empty; the memory goes at the end of the frame. All on
// the main thread.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/engine/routine.h"
#include "platform/object.h"

class Node;

class Component : public Object {
 public:
  Node& GetNode() const { return *node; }
  bool Enabled() const { return enabled; }
  void SetEnabled(bool value);
  bool ActiveAndEnabled() const { return active; }
  void Destroy();

  Ref<RunningRoutine> Run(Routine routine);  // its first step runs at once
  void StopAll();                            // of its routines

 protected:
  Component() : Object(&sceneLeftovers) {}

  // The hooks. A failure in one is reported and ends only that one.
  virtual void Awake() {}  // inside the call that first makes it active in the scene
  virtual void OnEnable() {}
  virtual void Start() {}                             // before its first update
  virtual void Update() { updates = false; }          // who does not override these two is not asked again, so that
  virtual void LateUpdate() { lateUpdates = false; }  // idle components cost nothing; overrides don't call them
  virtual void OnDisable() {}
  virtual void OnDestroy() {}          // only when it was awake
  virtual void OnApplicationQuit() {}  // before anything is destroyed

 private:
  friend class Engine;
  friend Node;
  void Activate();
  void Deactivate();
  void TearDown();

  Node* node = nullptr;
  bool enabled = true, awake = false, active = false, started = false, destroyed = false;
  bool updates = true, lateUpdates = true;
  uint64_t age = 0;  // by which it comes before others
};

class Node : public Object {
 public:
  static Node& Create(std::string name, Node* parent = nullptr);  // without a parent: at the top of the scene
  static Node* Find(std::string_view name);                       // among the active ones

  std::string name;
  int layer = 0;

  Node* Parent() const { return parent; }
  const std::vector<Ref<Node>>& Children() const { return children; }
  Node* Child(std::string_view path) const;  // "a/b", inactive ones too
  bool Active() const { return active; }
  bool ActiveInScene() const { return active && (!parent || parent->ActiveInScene()); }
  void SetActive(bool value);
  void KeepAcrossScenes();  // with the whole tree it stands in
  void Destroy();

  template <class C>
  C& Add() {
    Ref<C> made = Make<C>();
    Attach(made);
    return *made;
  }
  template <class C>
  C* Get() const {
    for (const auto& component : components) {
      if (C* found = dynamic_cast<C*>(component.Get())) return found;
    }
    return nullptr;
  }

 private:
  friend class Engine;
  friend Component;
  explicit Node(std::string name) : Object(&sceneLeftovers), name(std::move(name)) {}
  void Attach(Ref<Component> component);
  void TearDown();
  void UpdateActivity(bool parentActive);
  std::vector<Ref<Node>>& Siblings();

  Node* parent = nullptr;
  std::vector<Ref<Node>> children;
  std::vector<Ref<Component>> components;
  bool active = true, kept = false;
};
