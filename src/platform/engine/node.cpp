#include "platform/engine/node.h"

#include <algorithm>

#include "platform/engine/children.h"
#include "platform/engine/engine.h"
#include "platform/engine/input.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"
#include "platform/thread.h"

static void CheckThread() {
  const int mainThread = Engine::mainThreadId;
  if (mainThread != 0 && mainThread != ThreadId()) throw Failure("scene objects belong to the main thread");
}

// Throws if the node was destroyed. A destroyed node that came back into the scene would never be removed again.
static void CheckExists(const Node* node) {
  CheckThread();
  if (node && !node->StillExists()) throw MissingObject("a destroyed node: " + node->name);
}

// --- components

void Component::SetEnabled(bool value) {
  enabled = value;
  if (!awake) return;  // the node was never active. When it becomes active, Activate() looks at `enabled`
  if (enabled && node->IsActiveInScene())
    Activate();
  else
    Deactivate();
}

void Component::Activate() {
  if (destroyed) return;
  if (!awake) {
    awake = true;
    Engine::RegisterAwake(*this);
    Engine::CallHook("Awake", *this, &Component::Awake);
  }
  // Awake() may have changed all of this.
  if (!enabled || active || destroyed || !node->IsActiveInScene()) return;
  active = true;
  if (!started && !std::exchange(startQueued, true)) Engine::starting.push_back(Ref(this));
  Engine::CallHook("OnEnable", *this, &Component::OnEnable);
}

void Component::Deactivate() {
  if (!active) return;
  Input::Detach(*this);
  active = false;
  Engine::CallHook("OnDisable", *this, &Component::OnDisable);
}

void Component::Destroy() {
  CheckThread();
  if (destroyed) return;
  const Ref<Component> hold(this);
  std::erase(node->components, hold);
  if (node->rectangle == this) node->rectangle = nullptr;
  TearDown();
}

void Component::TearDown() {
  if (std::exchange(destroyed, true)) return;
  Deactivate();
  StopRoutines();
  CancelAllCalls();
  if (awake) Engine::CallHook("OnDestroy", *this, &Component::OnDestroy);
  Engine::someDestroyed = true;
  End();
}

// --- nodes

Node& Node::Create(std::string name, Node* parent) {
  // The thread that creates the first node becomes the main thread, until the engine quits.
  int noThread = 0;
  Engine::mainThreadId.compare_exchange_strong(noThread, ThreadId());
  CheckExists(parent);
  const Ref<Node> node = Adopt(new Node(std::move(name)));
  node->AttachTo(parent);
  return *node;
}

std::vector<Ref<Node>>& Node::Siblings() const { return parent ? parent->children : Engine::roots; }

void Node::AttachTo(Node* newParent, std::size_t index) {
  parent = newParent;
  auto& siblings = Siblings();
  siblings.insert(siblings.begin() + std::ptrdiff_t(std::min(index, siblings.size())), Ref(this));
  MarkForLayout();
}

void Node::Detach() {
  MarkForLayout();
  std::erase(Siblings(), Ref(this));
}

// Called when this node has changed. If it is a list, or in a list, it is marked for Node::LayOut().
//
// All nodes above it are marked, too, since an outer list needs the size of the inner one. The loop ends at a node that
// is marked already. Either the nodes above that one are marked, too, or it is hidden, and marks them when it is shown.
void Node::MarkForLayout() {
  const bool isInList = parent && parent->isList;
  if (!needsLayout && !isList && !isInList) return;
  needsLayout = Engine::someNeedLayout = true;
  for (Node* above = parent; above && !above->needsLayout; above = above->parent) above->needsLayout = true;
}

void Node::RequestLayout() {
  MarkForLayout();
  for (const auto& child : children) child->RequestLayout();
}

static Node* FindActive(const std::vector<Ref<Node>>& nodes, std::string_view name) {
  for (const auto& node : nodes) {
    if (!node->IsActive()) continue;
    if (node->name == name) return node.Get();
    if (Node* found = FindActive(node->Children(), name)) return found;
  }
  return nullptr;
}

const std::vector<Ref<Node>>& Node::Roots() { return Engine::roots; }

Node* Node::Find(std::string_view path) {
  const std::size_t slash = path.find('/');
  Node* const first = FindActive(Engine::roots, path.substr(0, slash));
  return first && slash != path.npos ? first->FindChild(path.substr(slash + 1)) : first;
}

Node* Node::FindChild(std::string_view path) const {
  const std::size_t slash = path.find('/');
  for (const auto& child : children) {
    if (child->name != path.substr(0, slash)) continue;
    return slash == path.npos ? child.Get() : child->FindChild(path.substr(slash + 1));
  }
  return nullptr;
}

Node& Node::Child(std::string_view path) const {
  if (Node* const found = FindChild(path)) return *found;
  // Follows the path as far as it exists. The node there throws, with the names of the children that it has.
  const std::size_t slash = path.find('/');
  const Node* const next = slash == path.npos ? nullptr : FindChild(path.substr(0, slash));
  if (next) return next->Child(path.substr(slash + 1));
  std::string text = name + " has no child " + std::string(path.substr(0, slash)) + ", only:";
  for (const auto& child : children) text += " " + child->name;
  throw Failure(text);
}

void Node::IgnoreDoubleTap() {
  constexpr double duration = 0.4;  // s
  pressableFrom = Time::RealNow() + duration;
}
bool Node::CanBePressed() const { return Time::RealNow() >= pressableFrom && (!parent || parent->CanBePressed()); }

void Node::SendMessage(std::string_view message, std::string_view text) const {
  for (const auto& component : std::vector(components)) {  // a copy, in case a message changes the list
    try {
      component->OnMessage(message, text);
    } catch (...) { Engine::ReportUncaught((ClassName(typeid(*component)) + ".OnMessage").c_str()); }
  }
}

void Node::AttachComponent(Ref<Component> component) {
  CheckExists(this);
  component->node = Ref(this);
  components.push_back(component);
  if (!rectangle) rectangle = dynamic_cast<Rectangle*>(component.Get());
  if (component->IsPartOfLayout()) {
    isList = true;
    RequestLayout();
  }
  if (component->childMembers.empty()) {
    if (IsActiveInScene()) component->Activate();
    return;
  }
  // The component needs its children in Awake. So they are created first, and then the component and its children wake.
  const bool wasIncomplete = std::exchange(isIncomplete, true);
  constexpr bool isCopy = false;
  component->BindChildren(isCopy);
  isIncomplete = wasIncomplete;
  if (IsActiveInScene()) UpdateActivity(true);
}

void Node::TakeCopiedChildren(const Node& original, const CopiedTree& tree) {
  for (std::size_t i = 0; i < components.size(); ++i) {
    components[i]->TakeCopiedChildren(*original.components[i], tree);
  }
  for (std::size_t i = 0; i < children.size(); ++i) children[i]->TakeCopiedChildren(*original.children[i], tree);
}

void Node::BindChildren() {  // of a copy. By index, since both lists may grow meanwhile
  constexpr bool isCopy = true;
  for (std::size_t i = 0; i < components.size(); ++i) components[i]->BindChildren(isCopy);
  for (std::size_t i = 0; i < children.size(); ++i) children[i]->BindChildren();
}

static Vector3 ToVector3(Vector2 place) { return {place.x, place.y, 0}; }

Transform Node::WorldTransform() const {
  if (!parent) return local;
  Transform relativeToParent = local;
  if (rectangle) relativeToParent.position = local.position + ToVector3(rectangle->Anchor());
  return parent->WorldTransform() * relativeToParent;
}

void Node::SetWorldTransform(const Transform& world) {
  local = parent ? world.RelativeTo(parent->WorldTransform()) : world;
  if (parent && rectangle) local.position = local.position - ToVector3(rectangle->Anchor());
}

void Node::SetParent(Node* newParent, bool keepWorld) {
  CheckExists(this);
  CheckExists(newParent);
  for (const Node* above = newParent; above; above = above->parent) {
    if (above == this) throw Failure("a node cannot stand inside itself: " + name);
  }
  const Ref<Node> hold(this);
  const Transform world = WorldTransform();
  Detach();
  AttachTo(newParent);
  if (keepWorld) SetWorldTransform(world);
  UpdateActivity(!parent || parent->IsActiveInScene());
}

std::size_t Node::SiblingIndex() const {
  const auto& siblings = Siblings();
  return std::size_t(std::ranges::find(siblings, this, &Ref<Node>::Get) - siblings.begin());
}

void Node::SetSiblingIndex(std::size_t index) {
  CheckExists(this);
  const Ref<Node> hold(this);
  Detach();
  AttachTo(parent, index);
}

Ref<Node> Node::Copy() const {
  const Ref<Node> copy = Adopt(new Node(name));
  copy->layer = layer;
  copy->local = local;
  copy->active = active;
  copy->isList = isList;
  copy->needsLayout = needsLayout;
  for (const auto& component : components) {
    const Ref<Component> newComponent = component->createNew();
    newComponent->createNew = component->createNew;
    newComponent->node = copy;
    newComponent->enabled = component->enabled;
    newComponent->CopyFrom(*component);
    copy->components.push_back(newComponent);
    if (component.Get() == rectangle) copy->rectangle = static_cast<Rectangle*>(newComponent.Get());
  }
  for (const auto& child : children) {
    copy->children.push_back(child->Copy());
    copy->children.back()->parent = copy.Get();
  }
  return copy;
}

Node& Node::Clone(Node* newParent) const {
  CheckExists(this);
  CheckExists(newParent);
  const Ref<Node> copy = Copy();
  // The components were created anew. Their members, such as Child<Button>, get the copied nodes here. BindChildren()
  // finds or creates the others.
  copy->TakeCopiedChildren(*this, {.original = *this, .copy = *copy});
  copy->name += "(Clone)";
  copy->AttachTo(newParent);
  copy->isIncomplete = true;  // so that no component wakes before all have found their children
  copy->BindChildren();
  copy->isIncomplete = false;
  copy->UpdateActivity(!newParent || newParent->IsActiveInScene());
  return *copy;
}

void Node::SetActive(bool value) {
  CheckThread();
  const bool wasActive = std::exchange(active, value);
  if (wasActive == value) return;
  MarkForLayout();
  UpdateActivity(!parent || parent->IsActiveInScene());
}

// Activates or deactivates all components on this node, and then those below it. One of their hooks may call
// SetActive() or SetParent(), and so change what this function has begun. That inner call has updated everything
// already, so this one returns.
void Node::UpdateActivity(bool isParentActive) {
  const bool becomesActive = active && isParentActive;
  for (const auto& component : std::vector(components)) {
    if (IsActiveInScene() != becomesActive) return;
    if (becomesActive) {
      component->Activate();
    } else {
      component->StopRoutines();
      component->Deactivate();
    }
  }
  for (const auto& child : std::vector(children)) {
    if (IsActiveInScene() != becomesActive) return;
    child->UpdateActivity(becomesActive);
  }
}

void Node::KeepAcrossScenes() {
  Node* root = this;
  while (root->parent) root = root->parent;
  root->keptAcrossScenes = true;
}

void Node::Destroy() {
  CheckThread();
  if (!StillExists()) return;
  const Ref<Node> hold(this);
  Detach();
  TearDown();
}

void Node::TearDown() {
  End();
  rectangle = nullptr;
  for (const auto& component : std::exchange(components, {})) component->TearDown();
  for (const auto& child : std::exchange(children, {})) {
    if (child->parent == this) child->TearDown();  // an OnDestroy() may have moved or destroyed the child
  }
  parent = nullptr;  // a Ref may keep this node alive for longer than its parent
}
