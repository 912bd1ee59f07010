#include "platform/engine/children.h"

#include <algorithm>

#include "platform/engine/widgets.h"

ChildMember::ChildMember(Component* owner, const char* path, const char* label) : path(path), label(label) {
  owner->children.push_back(this);
}

// What stands in a rectangle is one itself.
static Node& Make(Node& parent, std::string_view name) {
  Node& made = Node::Create(std::string(name), &parent);
  if (parent.Get<Rectangle>()) made.Add<Rectangle>();
  return made;
}

Node& ChildMember::Find(Node& owner, int index) const {
  Node* node = &owner;
  for (std::string_view rest = path; !rest.empty();) {
    std::string_view name = rest.substr(0, rest.find('/'));
    rest.remove_prefix(std::min(name.size() + 1, rest.size()));
    if (name.starts_with("own:")) name.remove_prefix(4);
    int left = rest.empty() ? index : 0;
    const auto& children = node->Children();
    const auto found = std::ranges::find_if(children, [&](const auto& c) { return c->name == name && left-- == 0; });
    node = found == children.end() ? &Make(*node, name) : found->Get();
  }
  return *node;
}

void Component::BindChildren(bool copied) {
  for (ChildMember* const child : children) {
    child->Bind(*node);
    if (child->label && !copied) Label(child->Find(*node), child->label);
  }
}
