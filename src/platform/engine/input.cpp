#include "platform/engine/input.h"

#include <algorithm>
#include <cmath>

#include "platform/engine/engine.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"

class Pointer {
 public:
  void Down(Node& target, Vector2 position);
  void Move(Node* target, Vector2 position);
  void Up();
  void LetGo(Component& hidden);
  static Component* FindPressCatcher(const Node& target, Vector2 position);

  PointerEvent event;

 private:
  using Components = std::vector<Weak<Component>>;
  using Taking = bool (Component::*)(const PointerEvent&);
  using Hearing = void (Component::*)(const PointerEvent&);

  template <class R>
  bool Tell(const char* hook, R (Component::*method)(const PointerEvent&), const Weak<Component>& component) const;
  void TellAll(const char* hook, Hearing method, const Components& components, const Components& current) const;
  void EndAll(const char* hook, Hearing method, const Components& components) const;
  void EndForHidden(const char* hook, Hearing method, Components& takers) const;
  Components Ask(const char* hook, Taking method, const Components& fromTheTarget) const;
  void GoTo(Node* target);
  void Drag();
  static Component* FindCatcher(const Node& node, Vector2 position);
  static Component* FindCatcherBefore(const Node& target, Vector2 position);
  bool IsOver(const Components& components) const;
  bool Holds(const Node& node) const;
  static bool IsHeldByAnother(const Node& node, const Pointer& finger);
  void TakeFromOthers(const Components& taken) const;

  bool down = false, hasMoved = false, taken = false;
  Vector2 start;
  Components over;     // what is under it and what that stands in, the closest first
  Components pressed;  // who took the press
  Components under;    // what was under it then, and has been there ever since
  Components dragged;
};
static std::map<int, Pointer> pointers;  // by the finger's number

template <class R>
bool Pointer::Tell(const char* hook, R (Component::*method)(const PointerEvent&), const Weak<Component>& to) const {
  const Ref<Component> component(to.Get());
  if (!component) return false;
  try {
    const PointerEvent told = event;
    if constexpr (std::is_void_v<R>)
      (component.Get()->*method)(told);
    else
      return (component.Get()->*method)(told);
  } catch (...) { Engine::Report((ClassName(typeid(*component)) + "." + hook).c_str()); }
  return true;
}

// Unless one of them has hidden the next.
void Pointer::TellAll(const char* hook, Hearing method, const Components& components, const Components& current) const {
  for (const auto& component : Components(components)) {
    if (std::ranges::find(current, component) != current.end()) Tell(hook, method, component);
  }
}

// Also to who is hidden by one that hears of it before him: nobody else tells him any more.
void Pointer::EndAll(const char* hook, Hearing method, const Components& components) const {
  for (const auto& component : Components(components)) Tell(hook, method, component);
}

// Who is hidden by what he does with a press or a drag has let go before he took it.
void Pointer::EndForHidden(const char* hook, Hearing method, Components& takers) const {
  Components hidden;
  std::erase_if(takers, [&](const auto& one) {
    const bool isHidden = std::ranges::find(under, one) == under.end();
    if (isHidden) hidden.push_back(one);
    return isHidden;
  });
  EndAll(hook, method, hidden);
}

// All on the closest node where one of them takes it.
Pointer::Components Pointer::Ask(const char* hook, Taking method, const Components& fromTheTarget) const {
  Components takers;
  const Node* node = nullptr;
  for (const auto& component : Components(fromTheTarget)) {
    if (!component || !component->active) continue;
    if (!takers.empty() && &component->GetNode() != node) break;
    node = &component->GetNode();
    if (Tell(hook, method, component)) takers.push_back(component);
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

// Another finger that is there already can neither leave nor click nor drag it any more.
void Pointer::TakeFromOthers(const Components& taken) const {
  for (auto& [number, other] : pointers) {
    if (&other == this) continue;
    for (const auto& component : taken) {
      std::erase(other.over, component);
      std::erase(other.under, component);
    }
  }
}

// What stands later is in front of what stands before it.
Component* Pointer::FindCatcher(const Node& node, Vector2 position) {
  const CanvasGroup* const group = node.Get<CanvasGroup>();
  if (!node.Active() || (group && !group->blocksRaycasts)) return nullptr;
  const auto children = node.Children();
  for (auto child = children.rbegin(); child != children.rend(); ++child) {
    if (Component* const found = FindCatcher(**child, position)) return found;
  }
  for (Component* const component : node.All<Component>()) {
    if (component->active && component->CatchesPointer(position)) return component;
  }
  return nullptr;
}

Component* Pointer::FindCatcherBefore(const Node& target, Vector2 position) {
  std::vector<const Node*> path;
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
  Input::pointerGoesDown = true;
  Component* const catcher = FindCatcherBefore(target, position);
  Input::pointerGoesDown = false;
  return catcher;
}

void Pointer::GoTo(Node* target) {
  event.target = target;
  Components now;
  for (const Node* node = target; node && !IsHeldByAnother(*node, *this); node = node->Parent()) {
    for (Component* const component : node->All<Component>()) {
      if (component->active) now.push_back(component);
    }
  }
  const Components before = std::exchange(over, now);
  const auto without = [](Components all, const Components& others) {
    std::erase_if(all, [&](const auto& one) { return std::ranges::find(others, one) != others.end(); });
    return all;
  };
  EndAll("OnPointerExit", &Component::OnPointerExit, without(before, now));
  TellAll("OnPointerEnter", &Component::OnPointerEnter, without(now, before), over);
}

void Pointer::Down(Node& target, Vector2 position) {
  if (down) Up();
  event.delta = {};
  event.position = start = position;
  Input::onPress(position);
  Component* const catcher = FindPressCatcher(target, position);
  GoTo(catcher ? &catcher->GetNode() : &target);
  down = true;
  hasMoved = false;
  under = over;
  pressed = Ask("OnPointerDown", &Component::OnPointerDown, over);
  taken = !pressed.empty();
  TakeFromOthers(pressed);
  EndForHidden("OnPointerUp", &Component::OnPointerUp, pressed);
}

void Pointer::Move(Node* target, Vector2 position) {
  event.delta = (position - event.position) * (1 / Input::unit);
  event.position = position;
  Component* const catcher = target ? FindCatcherBefore(*target, position) : nullptr;
  GoTo(catcher ? &catcher->GetNode() : target);
  if (down) Drag();
}

// A list that begins to move takes the finger from whatever was pressed in it.
void Pointer::Drag() {
  const Vector2 way = event.position - start;
  if (!hasMoved && std::hypot(way.x, way.y) > Input::dragThreshold * std::max(Input::unit, 1.f)) {
    hasMoved = true;
    dragged = Ask("OnBeginDrag", &Component::OnBeginDrag, under);
    event.dragged = !dragged.empty();
    TakeFromOthers(dragged);
    EndForHidden("OnEndDrag", &Component::OnEndDrag, dragged);
    const auto isDragged = [&](const auto& one) {
      return std::ranges::any_of(dragged, [&](const auto& other) { return &one->GetNode() == &other->GetNode(); });
    };
    if (event.dragged && !std::ranges::any_of(pressed, isDragged)) {
      EndAll("OnPointerUp", &Component::OnPointerUp, std::exchange(pressed, {}));
    }
  }
  TellAll("OnDrag", &Component::OnDrag, dragged, dragged);
}

bool Pointer::IsOver(const Components& components) const {
  return std::ranges::any_of(components, [&](const auto& one) { return std::ranges::find(over, one) != over.end(); });
}

void Pointer::Up() {
  if (!std::exchange(down, false)) return;
  if (event.target && !event.dragged) {  // something may have opened over it since the press
    if (Component* const catcher = FindPressCatcher(*event.target, event.position)) GoTo(&catcher->GetNode());
  }
  const bool clicks = !event.dragged && (!taken || IsOver(pressed));
  EndAll("OnPointerUp", &Component::OnPointerUp, std::exchange(pressed, {}));
  Components clicked = std::exchange(under, {});
  std::erase_if(clicked, [&](const auto& one) { return !IsOver({one}); });
  if (clicks) Ask("OnPointerClick", &Component::OnPointerClick, clicked);
  EndAll("OnEndDrag", &Component::OnEndDrag, std::exchange(dragged, {}));
  event.dragged = false;
  GoTo(nullptr);  // a finger is nowhere once it is lifted
}

void Pointer::LetGo(Component& hidden) {
  if (over.empty() && under.empty() && pressed.empty() && dragged.empty()) return;
  const Weak<Component> component(&hidden);
  std::erase(under, component);
  if (std::erase(over, component) > 0) Tell("OnPointerExit", &Component::OnPointerExit, component);
  if (std::erase(pressed, component) > 0) Tell("OnPointerUp", &Component::OnPointerUp, component);
  if (std::erase(dragged, component) > 0) Tell("OnEndDrag", &Component::OnEndDrag, component);
}

void Input::PointerDown(Node& target, Vector2 position, int finger) {
  Engine::inputs.push_back([target = Weak<Node>(&target), position, finger] {
    if (target) pointers[finger].Down(*target, position);
  });
}
void Input::PointerMove(Node* target, Vector2 position, int finger) {
  Engine::inputs.push_back(
      [target = Weak<Node>(target), position, finger] { pointers[finger].Move(target.Get(), position); });
}
void Input::PointerUp(int finger) {
  Engine::inputs.push_back([finger] { pointers[finger].Up(); });
}

Node* Input::UnderPointer(int finger) { return pointers[finger].event.target.Get(); }
bool Input::IsCovered(const Node& target, Vector2 position) { return Pointer::FindPressCatcher(target, position); }
void Input::LetGo(Component& hidden) {
  for (auto& [finger, pointer] : pointers) pointer.LetGo(hidden);
}
void Input::Reset() {
  pointers.clear();
  axes.clear();
  keys.clear();
}
