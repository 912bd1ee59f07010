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
  using TakeHook = bool (Component::*)(const PointerEvent&);  // eventConsumed: takes the event
  using NotifyHook = void (Component::*)(const PointerEvent&);

  // --- calling hooks. The name of the hook is for the report if it throws

  template <class R>
  bool Call(const char* name, R (Component::*hook)(const PointerEvent&), const Weak<Component>& target) const;
  void CallAll(const char* name, NotifyHook hook, const Components& components) const;
  void CallIfStillIn(const Components& list, const char* name, NotifyHook hook, const Components& components) const;
  Components Offer(const char* name, TakeHook hook, const Components& components) const;
  void EndForHidden(const char* name, NotifyHook hook, Components& takers) const;

  // --- finding the node that gets the events

  void SetTarget(Node* target);
  static Component* FindCatcher(const Node& node, Vector2 position);
  static Component* FindCatcherInFrontOf(const Node& target, Vector2 position);

  // --- several fingers

  bool Holds(const Node& node) const;  // presses or drags the node
  bool IsHeldByAnother(const Node& node) const;
  void DetachOthersFrom(const Components& components) const;
  void ReleaseWhatOthersPressInDragged() const;

  void DeselectFieldElsewhere() const;
  void Drag();
  bool IsOverAny(const Components& components) const;

  // These lists begin with the components on the node under the pointer. Those on the nodes above it follow.
  Components hovered;  // under the pointer now
  // Under the pointer when it was pressed. Components that become inactive are removed.
  Components hoveredAtPress;
  Components pressed;  // have taken OnPointerDown, and wait for OnPointerUp
  Components dragged;  // have taken OnBeginDrag, and wait for OnEndDrag

  // --- the current press

  bool isDown = false;
  bool hasMoved = false;       // far enough for a drag
  bool wasPressTaken = false;  // a component has taken OnPointerDown
  Vector2 pressPosition;
};
static std::map<int, Pointer> pointers;  // by the finger's number

// Returns what the hook returns. A hook that throws counts as true. If the component has ended, the result is false.
template <class R>
bool Pointer::Call(const char* name, R (Component::*hook)(const PointerEvent&), const Weak<Component>& target) const {
  const Ref<Component> component(target.Get());
  if (!component) return false;
  try {
    if constexpr (std::is_void_v<R>)
      (component.Get()->*hook)(event);
    else
      return (component.Get()->*hook)(event);
  } catch (...) { Engine::ReportUncaught((ClassName(typeid(*component)) + "." + name).c_str()); }
  return true;
}

// The next three functions go through a copy of the list, in case a hook changes it.

// For hooks that end something, such as OnPointerUp. Components that have become inactive meanwhile are called, too.
void Pointer::CallAll(const char* name, NotifyHook hook, const Components& components) const {
  for (const auto& component : Components(components)) Call(name, hook, component);
}

// For other hooks. If a hook deactivates a component that would be called later, Detach() removes that component from
// the list, and it isn't called.
void Pointer::CallIfStillIn(const Components& list, const char* name, NotifyHook hook,
                            const Components& components) const {
  for (const auto& component : Components(components)) {
    if (std::ranges::find(list, component) != list.end()) Call(name, hook, component);
  }
}

// Calls the components on one node after the other, up to the first node on which a component takes the event. Returns
// the components that have taken it.
Pointer::Components Pointer::Offer(const char* name, TakeHook hook, const Components& components) const {
  Components takers;
  const Node* node = nullptr;
  for (const auto& component : Components(components)) {
    if (!component || !component->active) continue;
    if (!takers.empty() && &component->GetNode() != node) break;
    node = &component->GetNode();
    if (Call(name, hook, component)) takers.push_back(component);
  }
  return takers;
}

// A component may deactivate itself in OnPointerDown or OnBeginDrag. Detach() can't end the press or the drag for it,
// since the component isn't in `pressed` or `dragged` yet. So this function does it afterwards.
void Pointer::EndForHidden(const char* name, NotifyHook hook, Components& takers) const {
  Components hidden;
  std::erase_if(takers, [&](const auto& taker) {
    const bool isHidden = std::ranges::find(hoveredAtPress, taker) == hoveredAtPress.end();
    if (isHidden) hidden.push_back(taker);
    return isHidden;
  });
  CallAll(name, hook, hidden);
}

bool Pointer::Holds(const Node& node) const {
  const auto isOnNode = [&](const auto& component) { return component && &component->GetNode() == &node; };
  return std::ranges::any_of(pressed, isOnNode) || std::ranges::any_of(dragged, isOnNode);
}

bool Pointer::IsHeldByAnother(const Node& node) const {
  return std::ranges::any_of(pointers, [&](const auto& entry) {
    const Pointer& pointer = entry.second;
    return &pointer != this && pointer.Holds(node);
  });
}

// Another finger may be on the same components. From now on, it has no effect on them: no exit, click or drag.
void Pointer::DetachOthersFrom(const Components& components) const {
  for (auto& [number, other] : pointers) {
    if (&other == this) continue;
    for (const auto& component : components) {
      std::erase(other.hovered, component);
      std::erase(other.hoveredAtPress, component);
    }
  }
}

// While the player drags a list, its buttons move away below his other fingers. So the buttons are released, and
// lifting these fingers doesn't click them.
void Pointer::ReleaseWhatOthersPressInDragged() const {
  const auto isDragged = [&](const Weak<Component>& component) {
    for (const Node* node = component->GetNode().Parent(); node; node = node->Parent()) {
      if (std::ranges::any_of(dragged, [&](const auto& d) { return d && &d->GetNode() == node; })) return true;
    }
    return false;
  };
  for (auto& [number, other] : pointers) {
    // A finger that drags something itself keeps it, such as a slider in the list.
    if (&other == this || other.event.isDragging || !std::ranges::any_of(other.pressed, isDragged)) continue;
    other.event.isDragging = true;  // tells the buttons that this release is no click
    other.CallAll("OnPointerUp", &Component::OnPointerUp, std::exchange(other.pressed, {}));
    other.event.isDragging = false;
  }
}

// Returns the component on or below this node that catches the pointer. Null: there is none. The search begins with the
// last child, which is in front of the others.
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

// Nodes are in front of the target if they come behind it, or behind a node above it, in a list of children.
Component* Pointer::FindCatcherInFrontOf(const Node& target, Vector2 position) {
  std::vector<const Node*> path;  // from the top of the scene down to the target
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
  Components newHovered;
  for (const Node* node = target; node && !IsHeldByAnother(*node); node = node->Parent()) {
    for (Component* const component : node->GetAll<Component>()) {
      if (component->active) newHovered.push_back(component);
    }
  }
  const Components oldHovered = std::exchange(hovered, newHovered);
  const auto without = [](Components components, const Components& excluded) {
    std::erase_if(components, [&](const auto& c) { return std::ranges::find(excluded, c) != excluded.end(); });
    return components;
  };
  CallAll("OnPointerExit", &Component::OnPointerExit, without(oldHovered, newHovered));
  CallIfStillIn(hovered, "OnPointerEnter", &Component::OnPointerEnter, without(newHovered, oldHovered));
}

// The player has finished typing if he presses something beside the selected field. Its callbacks run before the press,
// so a button already works with the new text.
void Pointer::DeselectFieldElsewhere() const {
  const Weak<InputField> field = Input::selectedField;
  if (!field || IsOverAny({field})) return;
  try {
    field->Deselect();
  } catch (...) { Engine::ReportUncaught("InputField.Deselect"); }
}

void Pointer::Down(Node& target, Vector2 position) {
  if (isDown) Up();  // the host hasn't reported the end of the last press
  event.delta = {};
  event.position = pressPosition = position;
  Input::onPress(position);
  Component* const catcher = FindPressCatcher(target, position);
  SetTarget(catcher ? &catcher->GetNode() : &target);
  DeselectFieldElsewhere();
  isDown = true;
  hasMoved = false;
  hoveredAtPress = hovered;
  std::erase_if(hoveredAtPress, [](const auto& c) { return !c || !c->GetNode().CanBePressed(); });
  pressed = Offer("OnPointerDown", &Component::OnPointerDown, hoveredAtPress);
  wasPressTaken = !pressed.empty();
  DetachOthersFrom(pressed);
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
  const Vector2 distance = event.position - pressPosition;
  const float threshold = Input::dragThreshold * std::max(Input::pixelsPerUnit, 1.f);  // pixels
  const bool begins = !hasMoved && std::hypot(distance.x, distance.y) > threshold;
  if (begins) {
    hasMoved = true;
    dragged = Offer("OnBeginDrag", &Component::OnBeginDrag, hoveredAtPress);
    event.isDragging = !dragged.empty();
    DetachOthersFrom(dragged);
    EndForHidden("OnEndDrag", &Component::OnEndDrag, dragged);

    // If the finger is on a button in a list, and the player drags the list, the button is released.
    const auto isOnDraggedNode = [&](const auto& component) {
      return std::ranges::any_of(dragged, [&](const auto& d) { return &component->GetNode() == &d->GetNode(); });
    };
    if (event.isDragging && !std::ranges::any_of(pressed, isOnDraggedNode)) {
      CallAll("OnPointerUp", &Component::OnPointerUp, std::exchange(pressed, {}));
    }
  }
  ReleaseWhatOthersPressInDragged();
  CallIfStillIn(dragged, "OnDrag", &Component::OnDrag, dragged);
}

bool Pointer::IsOverAny(const Components& components) const {
  const auto isHovered = [&](const auto& component) { return std::ranges::find(hovered, component) != hovered.end(); };
  return std::ranges::any_of(components, isHovered);
}

void Pointer::Up() {
  if (!std::exchange(isDown, false)) return SetTarget(nullptr);

  // Since the press, a window may have opened in front of the target.
  Component* const catcher =
      event.target && !event.isDragging ? FindPressCatcher(*event.target, event.position) : nullptr;
  if (catcher) SetTarget(&catcher->GetNode());

  // If a component took the press, the finger has to be on it again for a click.
  const bool isClick = !event.isDragging && (!wasPressTaken || IsOverAny(pressed));
  CallAll("OnPointerUp", &Component::OnPointerUp, std::exchange(pressed, {}));
  Components clicked = std::exchange(hoveredAtPress, {});
  std::erase_if(clicked, [&](const auto& component) { return !IsOverAny({component}); });
  if (isClick) Offer("OnPointerClick", &Component::OnPointerClick, clicked);
  CallAll("OnEndDrag", &Component::OnEndDrag, std::exchange(dragged, {}));
  event.isDragging = false;
  SetTarget(nullptr);  // a lifted finger is over nothing
}

// Called when a component becomes inactive.
void Pointer::Detach(Component& hidden) {
  // Usually, the pointer isn't on anything. This returns before it makes a Weak, which would be slow for a component
  // that has none yet (Object::GetTicket).
  const bool isOnNothing = hovered.empty() && hoveredAtPress.empty() && pressed.empty() && dragged.empty();
  if (isOnNothing) return;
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
  Engine::inputActions.push_back([finger] {
    pointers[finger].Up();
    pointers.erase(finger);  // the host may give each touch a new number
  });
}

Node* Input::PointerTarget(int finger) {
  const auto found = pointers.find(finger);
  return found == pointers.end() ? nullptr : found->second.event.target.Get();
}
bool Input::IsCovered(const Node& target, Vector2 position) { return Pointer::FindPressCatcher(target, position); }
void Input::Detach(Component& hidden) {
  for (auto& [finger, pointer] : pointers) pointer.Detach(hidden);
}
void Input::Reset() {
  pointers.clear();
  axes.clear();
  heldKeys.clear();
}
