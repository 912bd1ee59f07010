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

class ChildMember;
class Node;
class Rectangle;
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
  virtual void OnDestroy() {}          // only when it was awake
  virtual void OnApplicationQuit() {}  // before anything is destroyed

  // The pointer. Who answers true takes the event; else what it stands in is asked. Who is hidden or destroyed while it
  // is on him gets whatever ends that in the same moment, and no click.
  virtual void OnPointerEnter(const PointerEvent&) {}  // it, or what stands in it
  virtual void OnPointerExit(const PointerEvent&) {}
  virtual bool OnPointerDown(const PointerEvent&) { return false; }
  virtual void OnPointerUp(const PointerEvent&) {}  // to who took the press, wherever the pointer is by then
  virtual bool OnPointerClick(const PointerEvent&) { return false; }  // up again over what it went down on
  virtual bool OnBeginDrag(const PointerEvent&) { return false; }     // who takes it gets the others, too
  virtual void OnDrag(const PointerEvent&) {}
  virtual void OnEndDrag(const PointerEvent&) {}
  virtual bool CatchesPointer(Vector2 /*position*/) { return false; }  // so that it reaches nothing behind this

  // From animations and outside services, which know names only.
  virtual void OnMessage(std::string_view /*name*/, std::string_view /*text*/) {}

  virtual void CopyFrom(const Component& /*original*/) {}  // before it wakes; else a copy starts fresh
  virtual bool IsPartOfLayout() const { return false; }    // so that it is looked for when widgets are laid out

 private:
  friend class Engine;
  friend class Pointer;
  friend ChildMember;
  friend Node;
  void Activate();
  void Deactivate();
  void TearDown();
  void BindChildren(bool copied);
  void CancelAllCalls();

  Ref<Node> node;
  std::vector<ChildMember*> children;  // its members that stand for nodes below it
  Ref<Component> (*make)() = nullptr;  // another one of its class
  bool enabled = true, awake = false, active = false, starts = false, started = false, destroyed = false;
  bool updates = true, lateUpdates = true, hasRun = false, hasCalls = false;
  uint64_t age = 0;  // by which it comes before others
};

class Node : public Object {
 public:
  static Node& Create(std::string name, Node* parent = nullptr);  // without a parent: at the top of the scene
  static const std::vector<Ref<Node>>& Roots();                   // what stands at the top, the last one in front
  static Node* Find(std::string_view path);                       // the first name among the active ones

  std::string name;
  int layer = 0;
  Placement local;  // seen from its parent; that of a widget counts from its anchors

  Placement World() const;
  void SetWorld(const Placement& world);

  Node* Parent() const { return parent; }
  const std::vector<Ref<Node>>& Children() const { return children; }
  Node& Child(std::string_view path) const;    // "a/b", inactive ones too; a Failure that names those that exist
  Node* ChildIf(std::string_view path) const;  // null when there is none
  void SetParent(Node* newParent, bool keepWorld = false);  // as the last child
  std::size_t Index() const;                                // among its siblings
  void SetIndex(std::size_t index);

  bool Active() const { return active; }
  bool ActiveInScene() const { return active && !incomplete && (!parent || parent->ActiveInScene()); }
  void SetActive(bool value);
  void KeepAcrossScenes();  // with the whole tree it stands in
  void Destroy();
  void SendMessage(std::string_view name, std::string_view text = {}) const;  // to its components
  // The whole tree with fresh components, named like this one and "(Clone)". It wakes when it is complete.
  Node& Clone(Node* newParent = nullptr) const;
  // A list is laid out at the end of each frame in which something came, went or moved in it, was shown or hidden, or
  // got another text that it has to fit. Sizes tell nobody: who changes some calls this.
  void LayOutLater();  // all lists in it
  void LayOut();       // at once, those that wait for it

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
  C& Require() const {  // a Failure when there is none
    C* const found = Get<C>();
    if (!found) ThrowMissing(typeid(C));
    return *found;
  }
  template <class C>
  std::vector<C*> Below(bool inactiveToo = false) const {  // on this and all that stands in it, from the top down
    std::vector<C*> found = All<C>();
    for (const auto& child : children) {
      if (!child->active && !inactiveToo) continue;
      for (C* const one : child->template Below<C>(inactiveToo)) found.push_back(one);
    }
    return found;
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
  friend class Pointer;
  explicit Node(std::string name) : Object(&sceneLeftovers), name(std::move(name)) {}
  void Attach(Ref<Component> component);
  void TearDown();
  void UpdateActivity(bool parentActive);
  Ref<Node> Copy() const;
  void BindChildren();
  std::vector<Ref<Node>>& Siblings() const;
  void Enter(Node* newParent, std::size_t index = std::size_t(-1));
  void Leave();
  void Note();

  Node* parent = nullptr;
  std::vector<Ref<Node>> children;
  std::vector<Ref<Component>> components;
  Rectangle* rectangle = nullptr;  // among them
  bool active = true, kept = false;
  bool isList = false;      // it has a LayoutGroup, ContentSizeFitter or ScrollRect, or had one
  bool isNoted = false;     // to be laid out, or something that is shown in it
  bool incomplete = false;  // children are still being made: nothing here wakes yet
};

template <>
inline Rectangle* Node::Get<Rectangle>() const {  // all widgets are asked for it, again and again
  return rectangle;
}

inline Node& Component::GetNode() const { return *node; }
