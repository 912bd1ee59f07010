#include "platform/engine/children.h"

#include <algorithm>

#include "platform/engine/widgets.h"
#include "platform/failure.h"

ChildMember::ChildMember(Component* owner, const char* path, const char* label) : path(path), label(label) {
  owner->childMembers.push_back(this);
}

static Node& CreateChild(Node& parent, std::string_view name) {
  Node& made = Node::Create(std::string(name), &parent);
  if (parent.Get<Rectangle>()) made.Add<Rectangle>();  // a part of the user interface, like its parent
  return made;
}

Node& ChildMember::FindOrCreate(Node& owner, std::string_view rest, int index) {
  Node* node = &owner;
  while (!rest.empty()) {
    std::string_view name = rest.substr(0, rest.find('/'));
    rest.remove_prefix(std::min(name.size() + 1, rest.size()));
    if (name.starts_with("own:")) name.remove_prefix(4);
    int skipped = rest.empty() ? index : 0;  // only the last part of the path has an index
    const auto& children = node->Children();
    const auto found = std::ranges::find_if(children, [&](const auto& c) { return c->name == name && skipped-- == 0; });
    node = found == children.end() ? &CreateChild(*node, name) : found->Get();
  }
  return *node;
}

// --- lines

void ChildListBase::Bind(Node& owner) {
  const std::string_view whole(path);
  // Where the line's own name begins in the path. 0: the lines are in the owner itself.
  const std::size_t name = whole.rfind('/') + 1;
  list = &FindOrCreate(owner, whole.substr(0, name));
  if (name > 0 && !list->Get<LayoutGroup>()) list->Add<LayoutGroup>();  // or all lines would be in the same place
  // The model is in a hidden node, whose name is the whole path. A copy of the owner has that node already.
  const auto found = std::ranges::find(owner.Children(), whole, [](const auto& child) { return child->name; });
  Node& hidden = found == owner.Children().end() ? CreateChild(*list, whole) : **found;
  hidden.SetActive(false);
  hidden.SetParent(&owner);
  prototype = &FindOrCreate(hidden, whole.substr(name));
  AddComponent(*prototype);
}

Node& ChildListBase::Add(Node& parent) {
  Node& line = prototype->Clone(&parent);
  lines.push_back({&line});
  return line;
}

void ChildListBase::SetLines(const std::vector<int64_t>& ids) {
  std::vector<Line> before = std::exchange(lines, {});
  for (const int64_t id : ids) {
    const auto kept = std::ranges::find_if(before, [&](const Line& line) { return line.id == id && line.node; });
    if (kept == before.end()) {
      lines.push_back({&prototype->Clone(list.Get()), id});
    } else {
      lines.push_back(*kept);
      before.erase(kept);
    }
  }
  for (const Line& gone : before) {
    if (gone.node) gone.node->Destroy();
  }
  // Puts the nodes into the order of the lines. Those that are in order already are left alone.
  std::size_t inOrder = 0;
  for (const auto& child : list->Children()) {
    if (inOrder < lines.size() && lines[inOrder].node.Get() == child.Get()) ++inOrder;
  }
  for (; inOrder < lines.size(); ++inOrder) lines[inOrder].node->SetSiblingIndex(std::size_t(-1));
}

std::size_t ChildListBase::Index(const Node& line) const {
  return std::size_t(std::ranges::find(lines, &line, [](const Line& one) { return one.node.Get(); }) - lines.begin());
}

void ChildListBase::Remove(const Node& line) {
  const std::size_t index = Index(line);
  if (index == lines.size()) return;
  const Weak<Node> gone = lines[index].node;
  lines.erase(lines.begin() + std::ptrdiff_t(index));
  gone->Destroy();
}

Node* ChildListBase::Find(int64_t id) const {
  const auto found = std::ranges::find(lines, id, &Line::id);
  return found == lines.end() ? nullptr : found->node.Get();
}

void ChildListBase::ReportLineFailure() const { ReportFailure(path); }

// --- components

void Component::BindChildren(bool isCopy) {
  for (ChildMember* const child : childMembers) {
    child->Bind(*node);
    // A copy has the labels of the original, which may have changed since.
    if (child->label && !isCopy) SetLabel(ChildMember::FindOrCreate(*node, child->path), child->label);
  }
}
