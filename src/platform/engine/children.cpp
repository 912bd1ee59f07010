#include "platform/engine/children.h"

#include <algorithm>

#include "platform/engine/widgets.h"
#include "platform/failure.h"

ChildMember::ChildMember(Component* owner, const char* path, const char* label) : path(path), label(label) {
  owner->childMembers.push_back(this);
}

static Node& CreateChild(Node& parent, std::string_view name) {
  Node& child = Node::Create(std::string(name), &parent);
  if (parent.Get<Rectangle>()) child.Add<Rectangle>();  // a part of the user interface, like its parent
  return child;
}

Node& ChildMember::FindOrCreate(Node& owner, std::string_view path, int index) {
  Node* node = &owner;
  while (!path.empty()) {
    // Take the next name from the path.
    const std::string_view name = path.substr(0, path.find('/'));
    path.remove_prefix(std::min(name.size() + 1, path.size()));

    // Find the child of that name. If there are several, the index chooses one, but only for the last name of the path.
    int countToSkip = path.empty() ? index : 0;
    const auto& children = node->Children();
    const auto found =
        std::ranges::find_if(children, [&](const auto& child) { return child->name == name && countToSkip-- == 0; });
    node = found == children.end() ? &CreateChild(*node, name) : found->Get();
  }
  return *node;
}

Node* CopiedTree::Find(const Node& node) const {
  if (&node == &original) return &copy;
  const Node* const parent = node.Parent() ? Find(*node.Parent()) : nullptr;
  return parent ? parent->Children()[node.SiblingIndex()].Get() : nullptr;
}

// --- lines

void ChildListBase::TakeCopies(const ChildMember& original, const CopiedTree& tree) {
  const auto& originalList = static_cast<const ChildListBase&>(original);
  list = tree.Find(originalList.list);
  prototype = tree.Find(originalList.prototype);
}

void ChildListBase::Bind(Node& owner) {
  // A path such as "list/item" has the path of the list, and the name of its lines.
  const std::string_view wholePath(path);
  const std::size_t nameStart = wholePath.rfind('/') + 1;
  const bool isOwnerTheList = nameStart == 0;
  if (!list) list = &FindOrCreate(owner, wholePath.substr(0, nameStart));
  if (!isOwnerTheList && !list->Get<LayoutGroup>()) list->Add<LayoutGroup>();  // or all lines would be in one place

  if (!prototype) {
    // The prototype is in a hidden node, whose name is the whole path. A copy of the owner may have that node already.
    const auto found = std::ranges::find(owner.Children(), wholePath, [](const auto& child) { return child->name; });
    // A new one is first created in the list, so that it gets a Rectangle if the list has one (CreateChild).
    Node& hidden = found == owner.Children().end() ? CreateChild(*list, wholePath) : **found;
    hidden.SetActive(false);
    hidden.SetParent(&owner);
    prototype = &FindOrCreate(hidden, wholePath.substr(nameStart));
    AddComponent(*prototype);
  }
  prototype->SetActive(false);  // the art may have moved it out of the hidden node
}

Node& ChildListBase::CreateLine(Node& parent) const {
  Node& line = prototype->Clone(&parent);
  line.SetActive(true);
  return line;
}

Node& ChildListBase::Add(Node& parent) {
  Node& line = CreateLine(parent);
  lines.push_back({&line});
  return line;
}

void ChildListBase::SetLines(const std::vector<int64_t>& ids) {
  std::vector<Line> oldLines = std::exchange(lines, {});
  for (const int64_t id : ids) {
    const auto old = std::ranges::find_if(oldLines, [&](const Line& line) { return line.id == id && line.node; });
    if (old == oldLines.end()) {
      lines.push_back({&CreateLine(*list), id});
      continue;
    }
    const bool movesUp = std::ssize(lines) < old - oldLines.begin();
    if (movesUp) old->node->IgnoreDoubleTap();
    lines.push_back({std::exchange(old->node, {}), id});
  }
  for (const Line& line : oldLines) {
    if (line.node) line.node->Destroy();
  }
  // Puts the nodes into the order of the lines. The first lines may be in order already. All others are moved to the
  // end, one after the other.
  std::size_t inOrder = 0;
  for (const auto& child : list->Children()) {
    if (inOrder < lines.size() && lines[inOrder].node.Get() == child.Get()) ++inOrder;
  }
  for (; inOrder < lines.size(); ++inOrder) lines[inOrder].node->SetSiblingIndex(std::size_t(-1));
}

std::size_t ChildListBase::Index(const Node& node) const {
  const auto found = std::ranges::find(lines, &node, [](const Line& line) { return line.node.Get(); });
  return std::size_t(found - lines.begin());
}

void ChildListBase::Remove(const Node& line) {
  const std::size_t index = Index(line);
  if (index == lines.size()) return;
  const Weak<Node> node = lines[index].node;
  lines.erase(lines.begin() + std::ptrdiff_t(index));
  node->Destroy();
}

Node* ChildListBase::Find(int64_t id) const {
  const auto found = std::ranges::find(lines, id, &Line::id);
  return found == lines.end() ? nullptr : found->node.Get();
}

void ChildListBase::ReportLineFailure() const { ReportFailure(path); }

// --- components

void Component::TakeCopiedChildren(const Component& original, const CopiedTree& tree) {
  for (std::size_t i = 0; i < childMembers.size(); ++i) childMembers[i]->TakeCopies(*original.childMembers[i], tree);
}

void Component::BindChildren(bool isCopy) {
  for (ChildMember* const child : childMembers) {
    child->Bind(*node);
    // A copy keeps the labels that the original has now.
    if (child->label && !isCopy) SetLabel(ChildMember::FindOrCreate(*node, child->path), child->label);
  }
}
