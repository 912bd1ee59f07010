// A scene is a tree of nodes. A node has a place, and components, which do the work: they show something, react to the
// player, or move other nodes. All of this belongs to the main thread.
//
// Destroy() takes effect at once. When it returns, the hooks OnDisable and OnDestroy have run, the routines have ended,
// and every Weak to the node or to something below it is empty. The memory is freed at the end of the frame.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/engine/routine.h"
#include "platform/engine/space.h"
#include "platform/event_result.h"
#include "platform/object.h"

class ChildMember;
struct CopiedTree;
class Node;
class Rectangle;
struct PointerEvent;

class Component : public Object {
 public:
  Node& GetNode() const;
  bool IsEnabled() const { return enabled; }
  void SetEnabled(bool value);
  void Destroy();

  Ref<RunningRoutine> Run(Routine routine);  // runs the routine up to its first co_await at once
  void StopRoutines();                       // stops all routines that this component runs

  // Calls the action after so many seconds of Time::Now(). With an interval, the action is then called again and again.
  // This goes on while the component is inactive. The name is for CancelCalls(). Several calls may have the same name.
  void CallLater(std::string name, double seconds, std::function<void()> action, double interval = 0);
  void CancelCalls(std::string_view name);

 protected:
  Component() : Object(&sceneDeletionList) {}

  // --- hooks, which the engine calls. If a hook throws, that is reported, and other hooks are still called
  //
  // A component is active if it is enabled, and its node and all nodes above that are active, too.

  virtual void Awake() {}      // called once, before OnEnable, when the node is active for the first time
  virtual void OnEnable() {}   // called when the component becomes active
  virtual void OnDisable() {}  // called when the component becomes inactive, or is destroyed
  virtual void Start() {}      // called once, before the first Update
  // Called in each frame in which the component is active. The functions of this class end these calls for good: a
  // class that doesn't override them costs no time. So an override may only call them if it needs no more calls.
  virtual void Update() { hasUpdate = false; }
  virtual void LateUpdate() { hasLateUpdate = false; }
  virtual void OnDestroy() {}          // called only if Awake was called
  virtual void OnApplicationQuit() {}  // called before anything is destroyed

  // --- hooks for the pointer, which is a finger or the mouse
  //
  // A component takes an event by returning eventConsumed. All components on the node under the pointer are called
  // first, and then those on the nodes above it, up to the first node on which a component takes the event. If a
  // component becomes inactive during a press or a drag, it gets the call that ends this at once (OnPointerExit,
  // OnPointerUp, OnEndDrag), and no click.

  virtual void OnPointerEnter(const PointerEvent&) {}  // the pointer is now on this node, or on a node below it
  virtual void OnPointerExit(const PointerEvent&) {}
  virtual bool OnPointerDown(const PointerEvent&) { return eventPassedOn; }
  virtual void OnPointerUp(const PointerEvent&) {}  // only after OnPointerDown was taken; the pointer may be elsewhere
  virtual bool OnPointerClick(const PointerEvent&) { return eventPassedOn; }  // pressed and released on the same node
  virtual bool OnBeginDrag(const PointerEvent&) { return eventPassedOn; }
  virtual void OnDrag(const PointerEvent&) {}  // only after OnBeginDrag was taken, like OnEndDrag
  virtual void OnEndDrag(const PointerEvent&) {}
  virtual bool CatchesPointer(Vector2 /*position*/) { return false; }  // true: nodes behind this one don't get events

  // --- other hooks

  virtual void OnMessage(std::string_view /*name*/, std::string_view /*text*/) {}  // from Node::SendMessage()
  // Called in a copy of a node, before Awake. Takes over the state of the original, or nothing by default.
  virtual void CopyFrom(const Component& /*original*/) {}
  virtual bool IsPartOfLayout() const { return false; }  // true: Node::LayOut() looks at the node's size or children

 private:
  friend class Engine;
  friend class Pointer;
  friend ChildMember;
  friend Node;
  void Activate();
  void Deactivate();
  void TearDown();
  void TakeCopiedChildren(const Component& original, const CopiedTree& tree);
  void BindChildren(bool isCopy);
  void CancelAllCalls();

  Ref<Node> node;
  std::vector<ChildMember*> childMembers;   // its members of the classes Child, ChildArray and ChildList
  Ref<Component> (*createNew)() = nullptr;  // creates a component of the same class
  bool enabled = true, destroyed = false;
  bool awake = false;                           // Awake was called
  bool active = false;                          // OnEnable was called, and OnDisable wasn't called since
  bool startQueued = false;                     // waits for Start in Engine::starting
  bool started = false;                         // Start was called
  bool hasUpdate = true, hasLateUpdate = true;  // false: Update, LateUpdate aren't called any more
  bool hasRoutines = false, hasCalls = false;   // true: there are routines or delayed calls, or were before
  uint64_t wakeNumber = 0;  // counts the components in the order of Awake; other hooks are called in this order, too
};

class Node : public Object {
 public:
  static Node& Create(std::string name, Node* parent = nullptr);  // null: at the top of the scene
  static const std::vector<Ref<Node>>& Roots();  // the nodes at the top. The last one is in front of the others
  // Finds "sign" below "Shop" for the path "Shop/sign". "Shop" may be anywhere in the scene, if it is active. Null:
  // there is no such node.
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
  Node* FindChild(std::string_view path) const;             // the same, but returns null if it is missing
  void SetParent(Node* newParent, bool keepWorld = false);  // as the last child. True: WorldTransform() stays as it is
  std::size_t SiblingIndex() const;                         // in the parent's list of children
  void SetSiblingIndex(std::size_t index);                  // a number that is too large makes it the last child

  // --- life

  bool IsActive() const { return active; }  // the last value of SetActive(); the nodes above don't matter
  bool IsActiveInScene() const { return active && !isIncomplete && (!parent || parent->IsActiveInScene()); }
  void SetActive(bool value);  // false: hides the node and everything below it
  void KeepAcrossScenes();     // Scenes::Load() won't destroy the tree that this node is in
  void Destroy();
  // For 0.4 s, nothing on this node or below it can be pressed. Call this when the node appears or moves below the
  // player's finger: the second tap of a double tap isn't meant for it.
  void IgnoreDoubleTap();
  void SendMessage(std::string_view name, std::string_view text = {}) const;  // calls OnMessage of all its components
  // Copies the node with everything below it. The copy is called "name(Clone)". It has new components, which copy the
  // state of the old ones with CopyFrom(). They wake when the whole copy is there.
  Node& Clone(Node* newParent = nullptr) const;

  // --- lists
  //
  // A list (LayoutGroup) places its widgets at the end of a frame in which they have changed: if a widget was added,
  // removed, shown, hidden or moved in the list, or if a text has changed that decides about a size. Other changes of
  // sizes aren't noticed. The code that makes them calls RequestLayout().

  void RequestLayout();  // for all lists on and below this node
  void LayOut();         // places the widgets of these lists now, if they wait for the end of the frame

  // --- components

  template <class C>
  C& Add() {
    Ref<C> component = Make<C>();
    component->createNew = [] { return Ref<Component>(Make<C>()); };
    AttachComponent(component);
    return *component;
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
  std::vector<C*> GetAll() const {  // on this node alone
    std::vector<C*> all;
    for (const auto& component : components) {
      if (C* const match = dynamic_cast<C*>(component.Get())) all.push_back(match);
    }
    return all;
  }
  // On this node and all nodes below it, from the top down. False: skips inactive nodes, and all that is below them.
  template <class C>
  std::vector<C*> GetAllBelow(bool inactiveToo = false) const {
    std::vector<C*> all = GetAll<C>();
    for (const auto& child : children) {
      if (!child->active && !inactiveToo) continue;
      for (C* const match : child->template GetAllBelow<C>(inactiveToo)) all.push_back(match);
    }
    return all;
  }

 private:
  friend class Engine;
  friend Component;
  friend class Pointer;
  explicit Node(std::string name) : Object(&sceneDeletionList), name(std::move(name)) {}
  void AttachComponent(Ref<Component> component);
  void TearDown();
  void UpdateActivity(bool isParentActive);
  Ref<Node> Copy() const;
  void TakeCopiedChildren(const Node& original, const CopiedTree& tree);
  void BindChildren();
  std::vector<Ref<Node>>& Siblings() const;  // the children of its parent, with this node
  static constexpr std::size_t last = std::size_t(-1);
  void AttachTo(Node* newParent, std::size_t index = last);
  void Detach();
  void MarkForLayout();
  bool CanBePressed() const;

  Node* parent = nullptr;  // null: at the top, or destroyed
  std::vector<Ref<Node>> children;
  std::vector<Ref<Component>> components;
  Rectangle* rectangle = nullptr;  // is one of the components; null: there is none
  bool active = true;
  bool keptAcrossScenes = false;
  bool isList = false;        // has, or had, a component with IsPartOfLayout()
  bool needsLayout = false;   // this node or a node below it has to be laid out
  bool isIncomplete = false;  // true while its children are being created: no component wakes yet
  double pressableFrom = 0;   // s, by Time::RealNow(); see IgnoreDoubleTap()
};

template <>
inline Rectangle* Node::Get<Rectangle>() const {  // fast, since widgets call this very often
  return rectangle;
}

inline Node& Component::GetNode() const { return *node; }
