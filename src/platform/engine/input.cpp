#include "platform/engine/input.h"

#include <algorithm>
#include <cmath>

#include "platform/engine/engine.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"

class Pointer {  // a finger or the mouse
 public:
  void Down(Node& target, Vector2 position);
  void Move(Node* target, Vector2 position);
  void Up();
  void Detach(Component& hidden);
  static Component* FindPressCatcher(const Node& target, Vector2 position);

  PointerEvent event;  // the last one

 private:
  using Components = std::vector<Weak<Component>>;
  using TakeHook = bool (Component::*)(const PointerEvent&);  // a hook whose result tells whether the event is taken
  using Message = void (Component::*)(const PointerEvent&);   // a hook without a result

  // --- calling hooks. The name of the hook is for the report if it throws

  template <class R>
  bool Call(const char* name, R (Component::*hook)(const PointerEvent&), const Weak<Component>& component) const;
  void CallIfIn(const Components& current, const char* name, Message hook, const Components& components) const;
  void CallAll(const char* name, Message hook, const Components& components) const;
  void EndForHidden(const char* name, Message hook, Components& takers) const;
  Components FindTakers(const char* name, TakeHook hook, const Components& candidates) const;

  // --- finding the node that gets the events

  void SetTarget(Node* target);
  static Component* FindCatcher(const Node& node, Vector2 position);
  static Component* FindCatcherInFrontOf(const Node& target, Vector2 position);

  // --- several fingers

  bool Holds(const Node& node) const;
  static bool IsHeldByAnother(const Node& node, const Pointer& finger);
  void TakeFromOthers(const Components& taken) const;

  void Drag();
  bool IsOver(const Components& components) const;  // over one of them

  // The lists begin with the components of the closest node under the pointer. Those of the nodes above it follow.
  Components hovered;  // under the pointer now
  // Under the pointer when it was pressed, without those that were hidden since.
  Components hoveredAtPress;
  Components pressed;  // have taken OnPointerDown, and wait for OnPointerUp
  Components dragged;  // have taken OnBeginDrag, and wait for OnEndDrag

  bool isDown = false;
  bool hasMoved = false;  // far enough for a drag, since the press
  bool isTaken = false;   // a component has taken OnPointerDown
  Vector2 start;          // where it was pressed
};
static std::map<int, Pointer> pointers;  // by the finger's number

// Returns what the hook returns. A hook that throws has taken the event, and a component that has ended has not.
template <class R>
bool Pointer::Call(const char* name, R (Component::*hook)(const PointerEvent&), const Weak<Component>& to) const {
  const Ref<Component> component(to.Get());
  if (!component) return false;
  try {
    if constexpr (std::is_void_v<R>)
      (component.Get()->*hook)(event);
    else
      return (component.Get()->*hook)(event);
  } catch (...) { Engine::ReportUncaught((ClassName(typeid(*component)) + "." + name).c_str()); }
  return true;
}

// Calls the hook of those that are also in `current`. That list changes meanwhile if a hook hides others.
void Pointer::CallIfIn(const Components& current, const char* name, Message hook, const Components& components) const {
  for (const auto& component : Components(components)) {
    if (std::ranges::find(current, component) != current.end()) Call(name, hook, component);
  }
}

// For hooks that end something. Components that were hidden meanwhile get them, too: nothing else would tell them.
void Pointer::CallAll(const char* name, Message hook, const Components& components) const {
  for (const auto& component : Components(components)) Call(name, hook, component);
}

// A component may be hidden by what it does itself in OnPointerDown or OnBeginDrag. Detach() comes too early for it
// then: it isn't among the takers yet. So it gets the hook that ends the press or the drag here.
void Pointer::EndForHidden(const char* name, Message hook, Components& takers) const {
  Components hidden;
  std::erase_if(takers, [&](const auto& one) {
    const bool isHidden = std::ranges::find(hoveredAtPress, one) == hoveredAtPress.end();
    if (isHidden) hidden.push_back(one);
    return isHidden;
  });
  CallAll(name, hook, hidden);
}

// Asks the components until one takes the event, and then the others on the same node. Returns all that have taken it.
Pointer::Components Pointer::FindTakers(const char* name, TakeHook hook, const Components& candidates) const {
  Components takers;
  const Node* node = nullptr;
  for (const auto& component : Components(candidates)) {
    if (!component || !component->active) continue;
    if (!takers.empty() && &component->GetNode() != node) break;
    node = &component->GetNode();
    if (Call(name, hook, component)) takers.push_back(component);
  }
  return takers;
}

bool Pointer::Holds(const Node& node) const {
  const auto isOnIt = [&](const auto& one) { return one && &one->GetNode() == &node; };
  return std::ranges::any_of(pressed, isOnIt) || std::ranges::any_of(dragged, isOnIt);
}

bool Pointer::IsHeldByAnother(const Node& node, const Pointer& finger) {
  return std::ranges::any_of(pointers,
                             [&](const auto& one) { return &one.second != &finger && one.second.Holds(node); });
}

// Another finger may be on the same components. From now on, it has no effect on them: no exit, click or drag.
void Pointer::TakeFromOthers(const Components& taken) const {
  for (auto& [number, other] : pointers) {
    if (&other == this) continue;
    for (const auto& component : taken) {
      std::erase(other.hovered, component);
      std::erase(other.hoveredAtPress, component);
    }
  }
}

// The component on or below this node that catches the pointer. The last child is in front of the others. Null: none.
Component* Pointer::FindCatcher(const Node& node, Vector2 position) {
  const CanvasGroup* const group = node.Get<CanvasGroup>();
  if (!node.IsActive() || (group && !group->blocksRaycasts)) return nullptr;
  const auto children = node.Children();
  for (auto child = children.rbegin(); child != children.rend(); ++child) {
    if (Component* const found = FindCatcher(**child, position)) return found;
  }
  for (Component* const component : node.GetAll<Component>()) {
    if (component->active && component->CatchesPointer(position)) return component;
  }
  return nullptr;
}

Component* Pointer::FindCatcherInFrontOf(const Node& target, Vector2 position) {
  std::vector<const Node*> path;  // from the top down to the target
  for (const Node* node = &target; node; node = node->Parent()) path.insert(path.begin(), node);
  for (const Node* const node : path) {
    const auto siblings = node->Siblings();
    for (auto sibling = siblings.rbegin(); sibling != siblings.rend() && sibling->Get() != node; ++sibling) {
      if (Component* const found = FindCatcher(**sibling, position)) return found;
    }
  }
  return nullptr;
}

Component* Pointer::FindPressCatcher(const Node& target, Vector2 position) {
  Input::isPressOrRelease = true;
  Component* const catcher = FindCatcherInFrontOf(target, position);
  Input::isPressOrRelease = false;
  return catcher;
}

// Makes this node the target of the events, and calls OnPointerExit and OnPointerEnter.
void Pointer::SetTarget(Node* target) {
  event.target = target;
  Components now;
  for (const Node* node = target; node && !IsHeldByAnother(*node, *this); node = node->Parent()) {
    for (Component* const component : node->GetAll<Component>()) {
      if (component->active) now.push_back(component);
    }
  }
  const Components before = std::exchange(hovered, now);
  const auto without = [](Components all, const Components& others) {
    std::erase_if(all, [&](const auto& one) { return std::ranges::find(others, one) != others.end(); });
    return all;
  };
  CallAll("OnPointerExit", &Component::OnPointerExit, without(before, now));
  CallIfIn(hovered, "OnPointerEnter", &Component::OnPointerEnter, without(now, before));
}

void Pointer::Down(Node& target, Vector2 position) {
  if (isDown) Up();  // the host has left that out
  event.delta = {};
  event.position = start = position;
  Input::onPress(position);
  Component* const catcher = FindPressCatcher(target, position);
  SetTarget(catcher ? &catcher->GetNode() : &target);
  isDown = true;
  hasMoved = false;
  hoveredAtPress = hovered;
  pressed = FindTakers("OnPointerDown", &Component::OnPointerDown, hovered);
  isTaken = !pressed.empty();
  TakeFromOthers(pressed);
  EndForHidden("OnPointerUp", &Component::OnPointerUp, pressed);
}

void Pointer::Move(Node* target, Vector2 position) {
  event.delta = (position - event.position) * (1 / Input::pixelsPerUnit);
  event.position = position;
  Component* const catcher = target ? FindCatcherInFrontOf(*target, position) : nullptr;
  SetTarget(catcher ? &catcher->GetNode() : target);
  if (isDown) Drag();
}

void Pointer::Drag() {
  const Vector2 way = event.position - start;
  if (!hasMoved && std::hypot(way.x, way.y) > Input::dragThreshold * std::max(Input::pixelsPerUnit, 1.f)) {
    hasMoved = true;
    dragged = FindTakers("OnBeginDrag", &Component::OnBeginDrag, hoveredAtPress);
    event.isDragging = !dragged.empty();
    TakeFromOthers(dragged);
    EndForHidden("OnEndDrag", &Component::OnEndDrag, dragged);
    // The player drags a list, and his finger is on a button in it: the button is released.
    const auto isDragged = [&](const auto& one) {
      return std::ranges::any_of(dragged, [&](const auto& other) { return &one->GetNode() == &other->GetNode(); });
    };
    if (event.isDragging && !std::ranges::any_of(pressed, isDragged)) {
      CallAll("OnPointerUp", &Component::OnPointerUp, std::exchange(pressed, {}));
    }
  }
  CallIfIn(dragged, "OnDrag", &Component::OnDrag, dragged);
}

bool Pointer::IsOver(const Components& components) const {
  return std::ranges::any_of(components,
                             [&](const auto& one) { return std::ranges::find(hovered, one) != hovered.end(); });
}

void Pointer::Up() {
  if (!std::exchange(isDown, false)) return;
  if (event.target && !event.isDragging) {  // a window may have opened in front of it since the press
    if (Component* const catcher = FindPressCatcher(*event.target, event.position)) SetTarget(&catcher->GetNode());
  }
  // No click if the finger has left the component that took the press.
  const bool clicks = !event.isDragging && (!isTaken || IsOver(pressed));
  CallAll("OnPointerUp", &Component::OnPointerUp, std::exchange(pressed, {}));
  Components clicked = std::exchange(hoveredAtPress, {});
  std::erase_if(clicked, [&](const auto& one) { return !IsOver({one}); });
  if (clicks) FindTakers("OnPointerClick", &Component::OnPointerClick, clicked);
  CallAll("OnEndDrag", &Component::OnEndDrag, std::exchange(dragged, {}));
  event.isDragging = false;
  SetTarget(nullptr);  // a lifted finger is over nothing
}

// Called when a component becomes inactive.
void Pointer::Detach(Component& hidden) {
  // The usual case. It returns before the first Weak to the component, which would have to register it
  // (Object::GetTicket).
  if (hovered.empty() && hoveredAtPress.empty() && pressed.empty() && dragged.empty()) return;
  const Weak<Component> component(&hidden);
  std::erase(hoveredAtPress, component);
  if (std::erase(hovered, component) > 0) Call("OnPointerExit", &Component::OnPointerExit, component);
  if (std::erase(pressed, component) > 0) Call("OnPointerUp", &Component::OnPointerUp, component);
  if (std::erase(dragged, component) > 0) Call("OnEndDrag", &Component::OnEndDrag, component);
}

void Input::PointerDown(Node& target, Vector2 position, int finger) {
  Engine::inputActions.push_back([target = Weak<Node>(&target), position, finger] {
    if (target) pointers[finger].Down(*target, position);
  });
}
void Input::PointerMove(Node* target, Vector2 position, int finger) {
  Engine::inputActions.push_back(
      [target = Weak<Node>(target), position, finger] { pointers[finger].Move(target.Get(), position); });
}
void Input::PointerUp(int finger) {
  Engine::inputActions.push_back([finger] { pointers[finger].Up(); });
}

Node* Input::PointerTarget(int finger) { return pointers[finger].event.target.Get(); }
bool Input::IsCovered(const Node& target, Vector2 position) { return Pointer::FindPressCatcher(target, position); }
void Input::Detach(Component& hidden) {
  for (auto& [finger, pointer] : pointers) pointer.Detach(hidden);
}
void Input::Reset() {
  pointers.clear();
  axes.clear();
  heldKeys.clear();
}
