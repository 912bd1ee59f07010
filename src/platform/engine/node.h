// A scene is a tree of nodes. A node has a place, and components, which do the work: they show something, react to the
// player, or move other nodes. All of this belongs to the main thread.
//
// Destroy() takes effect before it returns. By then the hooks OnDisable and OnDestroy have run, the routines have
// ended, and every Weak to the node or to something below it is empty. The memory is freed at the end of the frame.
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
  bool IsEnabled() const { return enabled; }
  void SetEnabled(bool value);
  void Destroy();

  Ref<RunningRoutine> Run(Routine routine);  // its first step runs at once
  void StopRoutines();                       // stops its routines

  // Calls the action after so many seconds of Time::Now(). With an interval, the action is then called again and again.
  // This goes on while the component is inactive. The name is for CancelCalls(), and several calls may have the same
  // one.
  void CallLater(std::string name, double seconds, std::function<void()> action, double interval = 0);
  void CancelCalls(std::string_view name);

 protected:
  Component() : Object(&sceneDeletionList) {}

  // --- hooks. If one throws, that is reported, and the others are still called
  //
  // A component is active if it is enabled, and its node and all nodes above it are active, too.

  virtual void Awake() {}  // once, before the first OnEnable, also if it is disabled
  virtual void OnEnable() {}
  virtual void Start() {}                               // once, before the first Update
  virtual void Update() { hasUpdate = false; }          // in each frame. These two versions are called only once: a
  virtual void LateUpdate() { hasLateUpdate = false; }  // component without its own costs no time. Don't call them
  virtual void OnDisable() {}
  virtual void OnDestroy() {}          // only if Awake was called
  virtual void OnApplicationQuit() {}  // before anything is destroyed

  // --- pointer: the finger or the mouse
  //
  // The components of the closest node under the pointer are asked first, and then those of the nodes above it. One
  // that returns true takes the event, and no further node is asked. If a component becomes inactive while it takes
  // part in something, it gets the call that ends this at once (OnPointerExit, OnPointerUp, OnEndDrag), and no click.

  virtual void OnPointerEnter(const PointerEvent&) {}  // the pointer is on its node, or on a node below that
  virtual void OnPointerExit(const PointerEvent&) {}
  virtual bool OnPointerDown(const PointerEvent&) { return false; }
  virtual void OnPointerUp(const PointerEvent&) {}  // after it took OnPointerDown, wherever the pointer is by then
  virtual bool OnPointerClick(const PointerEvent&) { return false; }  // pressed and released on the same node
  virtual bool OnBeginDrag(const PointerEvent&) { return false; }     // if it takes this, it gets the next two, too
  virtual void OnDrag(const PointerEvent&) {}
  virtual void OnEndDrag(const PointerEvent&) {}
  virtual bool CatchesPointer(Vector2 /*position*/) { return false; }  // true: nothing behind it gets the pointer

  // --- others

  virtual void OnMessage(std::string_view /*name*/, std::string_view /*text*/) {}  // from Node::SendMessage
  virtual void CopyFrom(const Component& /*original*/) {}  // in a copy of a node, before Awake. Default: copies nothing
  virtual bool IsPartOfLayout() const { return false; }    // true: its node has to be laid out (Node::RequestLayout)

 private:
  friend class Engine;
  friend class Pointer;
  friend ChildMember;
  friend Node;
  void Activate();
  void Deactivate();
  void TearDown();
  void BindChildren(bool isCopy);
  void CancelAllCalls();

  Ref<Node> node;
  std::vector<ChildMember*> childMembers;  // its members of the classes Child, ChildArray and ChildList
  Ref<Component> (*makeNew)() = nullptr;   // makes a component of the same class
  bool enabled = true, destroyed = false;
  bool awake = false;                           // Awake was called
  bool active = false;                          // OnEnable was called, and OnDisable wasn't called since
  bool startQueued = false;                     // it is in Engine::starting
  bool started = false;                         // Start was called
  bool hasUpdate = true, hasLateUpdate = true;  // its class has an own Update, LateUpdate
  bool hasRoutines = false, hasCalls = false;   // it has, or had some
  uint64_t wakeNumber = 0;                      // counts up; hooks are called in this order
};

class Node : public Object {
 public:
  static Node& Create(std::string name, Node* parent = nullptr);  // null: at the top of the scene
  static const std::vector<Ref<Node>>& Roots();  // the nodes at the top. The last one is in front of the others
  // The first part of the path may be the name of any active node, and the others lead down from it: "Shop/sign". Null:
  // there is none.
  static Node* Find(std::string_view path);

  // --- place

  std::string name;
  int layer = 0;    // 0 to 31; groups nodes
  Transform local;  // relative to the parent, or to a widget's anchors

  Transform WorldTransform() const;
  void SetWorldTransform(const Transform& world);

  // --- parent and children

  Node* Parent() const { return parent; }
  const std::vector<Ref<Node>>& Children() const { return children; }
  Node& Child(std::string_view path) const;                 // at a path such as "a/b". Throws if it is missing
  Node* FindChild(std::string_view path) const;             // null: there is none
  void SetParent(Node* newParent, bool keepWorld = false);  // as the last child. True: WorldTransform() stays as it is
  std::size_t SiblingIndex() const;                         // in the parent's list of children
  void SetSiblingIndex(std::size_t index);                  // too large: it becomes the last one

  // --- life

  bool IsActive() const { return active; }  // as SetActive() was called, whatever the nodes above it are
  bool IsActiveInScene() const { return active && !isIncomplete && (!parent || parent->IsActiveInScene()); }
  void SetActive(bool value);  // false: hides it and everything below it
  void KeepAcrossScenes();     // the next scene won't destroy the tree that this node is in
  void Destroy();
  void SendMessage(std::string_view name, std::string_view text = {}) const;  // calls OnMessage of its components
  // Copies the node with everything below it. The copy is called "name(Clone)". Its components are new ones, which take
  // over from the old ones what their CopyFrom says. They wake when the whole copy is there.
  Node& Clone(Node* newParent = nullptr) const;

  // --- lists
  //
  // A list gives its widgets their places at the end of the frame, if one of them was added, removed, shown, hidden or
  // put elsewhere in the list, or if a text has changed that decides about a size. Other changes of sizes aren't
  // noticed: the code that makes them calls RequestLayout().

  void RequestLayout();  // all lists on and below this node
  void LayOut();         // those that wait for the end of the frame, now

  // --- components

  template <class C>
  C& Add() {
    Ref<C> made = Make<C>();
    made->makeNew = [] { return Ref<Component>(Make<C>()); };
    AttachComponent(made);
    return *made;
  }
  template <class C>
  C* Get() const {  // the first one of this class; null: there is none
    for (const auto& component : components) {
      if (C* found = dynamic_cast<C*>(component.Get())) return found;
    }
    return nullptr;
  }
  template <class C>
  C& Require() const {  // throws a Failure if there is none
    C* const found = Get<C>();
    if (!found) ThrowMissing(typeid(C));
    return *found;
  }
  template <class C>
  std::vector<C*> GetAllBelow(
      bool inactiveToo = false) const {  // all on this node and the nodes below it, from the top down
    std::vector<C*> found = GetAll<C>();
    for (const auto& child : children) {
      if (!child->active && !inactiveToo) continue;
      for (C* const one : child->template GetAllBelow<C>(inactiveToo)) found.push_back(one);
    }
    return found;
  }
  template <class C>
  std::vector<C*> GetAll() const {  // on this node alone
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
  explicit Node(std::string name) : Object(&sceneDeletionList), name(std::move(name)) {}
  void AttachComponent(Ref<Component> component);
  void TearDown();
  void UpdateActivity(bool parentActive);
  Ref<Node> Copy() const;
  void BindChildren();
  std::vector<Ref<Node>>& Siblings() const;  // the list that this node is in
  void AttachTo(Node* newParent, std::size_t index = std::size_t(-1));
  void Detach();
  void MarkForLayout();

  Node* parent = nullptr;  // null: at the top, or destroyed
  std::vector<Ref<Node>> children;
  std::vector<Ref<Component>> components;
  Rectangle* rectangle = nullptr;  // the one among the components
  bool active = true;
  bool keptAcrossScenes = false;
  bool isList = false;        // has, or had, a component with IsPartOfLayout()
  bool needsLayout = false;   // it or a node below it has to be laid out
  bool isIncomplete = false;  // its children are still being made, and nothing wakes yet
};

template <>
inline Rectangle* Node::Get<Rectangle>() const {  // widgets need it all the time, so it isn't searched for
  return rectangle;
}

inline Node& Component::GetNode() const { return *node; }
