// Scenes are trees of nodes, and components on them do the work. Destroying takes effect before the call returns: hooks
// have run, routines have ended and every Weak to the subtree is empty; the memory goes at the end of the frame. All on
// the main thread.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/engine/routine.h"
#include "platform/engine/space.h"
#include "platform/object.h"

class Node;
struct PointerEvent;

class Component : public Object {
 public:
  Node& GetNode() const;
  bool Enabled() const { return enabled; }
  void SetEnabled(bool value);
  void Destroy();

  Ref<RunningRoutine> Run(Routine routine);  // its first step runs at once
  void StopAll();                            // of its routines

  // Calls by name, in scaled seconds, once or every so many seconds from then on. They go on while it is inactive.
  void CallLater(std::string name, double seconds, std::function<void()> action, double every = 0);
  void CancelCalls(std::string_view name);
  bool IsCallPending(std::string_view name) const;

 protected:
  Component() : Object(&sceneLeftovers) {}

  // The hooks. A failure in one is reported and ends only that one.
  virtual void Awake() {}  // inside the call that first makes it active in the scene
  virtual void OnEnable() {}
  virtual void Start() {}                             // before its first update
  virtual void Update() { updates = false; }          // who does not override these two is not asked again, so that
  virtual void LateUpdate() { lateUpdates = false; }  // idle components cost nothing; overrides don't call them
  virtual void OnDisable() {}
  virtual void OnDestroy() {}                                        // only when it was awake
  virtual void OnApplicationQuit() {}                                // before anything is destroyed
  virtual bool OnPointerDown(const PointerEvent&) { return false; }  // false: the node above is asked

  virtual void CopyFrom(const Component& /*original*/) {}  // before it wakes; else a copy starts fresh

 private:
  friend class Engine;
  friend Node;
  void Activate();
  void Deactivate();
  void TearDown();

  Ref<Node> node;
  Ref<Component> (*make)() = nullptr;  // another one of its class
  bool enabled = true, awake = false, active = false, started = false, destroyed = false;
  bool updates = true, lateUpdates = true, hasRun = false;
  uint64_t age = 0;  // by which it comes before others
};

class Node : public Object {
 public:
  static Node& Create(std::string name, Node* parent = nullptr);  // without a parent: at the top of the scene
  static Node* Find(std::string_view path);                       // the first name among the active ones

  std::string name;
  int layer = 0;
  Placement local;  // seen from its parent

  Placement World() const { return parent ? parent->World() * local : local; }
  void SetWorld(const Placement& world) { local = parent ? world.Inside(parent->World()) : world; }

  Node* Parent() const { return parent; }
  const std::vector<Ref<Node>>& Children() const { return children; }
  Node* Child(std::string_view path) const;                 // "a/b", inactive ones too
  void SetParent(Node* newParent, bool keepWorld = false);  // as the last child
  std::size_t Index() const;                                // among its siblings
  void SetIndex(std::size_t index);

  bool Active() const { return active; }
  bool ActiveInScene() const { return active && (!parent || parent->ActiveInScene()); }
  void SetActive(bool value);
  void KeepAcrossScenes();  // with the whole tree it stands in
  void Destroy();
  // The whole tree with fresh components, named like this one and "(Clone)". It wakes when it is complete.
  Node& Clone(Node* newParent = nullptr) const;

  template <class C>
  C& Add() {
    Ref<C> made = Make<C>();
    made->make = [] { return Ref<Component>(Make<C>()); };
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
  template <class C>
  std::vector<C*> All() const {
    std::vector<C*> found;
    for (const auto& component : components) {
      if (C* one = dynamic_cast<C*>(component.Get())) found.push_back(one);
    }
    return found;
  }

 private:
  friend class Engine;
  friend Component;
  explicit Node(std::string name) : Object(&sceneLeftovers), name(std::move(name)) {}
  void Attach(Ref<Component> component);
  void TearDown();
  void UpdateActivity(bool parentActive);
  Ref<Node> Copy() const;
  std::vector<Ref<Node>>& Siblings() const;

  Node* parent = nullptr;
  std::vector<Ref<Node>> children;
  std::vector<Ref<Component>> components;
  bool active = true, kept = false;
};

inline Node& Component::GetNode() const { return *node; }
