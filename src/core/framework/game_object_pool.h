// Keeps nodes for reuse, such as the texts that float up on the screen. Each cache has a name and a template, of which
// its nodes are copies. Free nodes are inactive. Main thread.
#pragma once

#include <deque>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/engine/node.h"
#include "platform/failure.h"

class GameObjectPool : public Component {
 public:
  static GameObjectPool& Create(Node& parent);  // on a new inactive child of the parent

  // Free nodes become children of rootParent, or of the pool's own node.
  void CreateCache(std::string name, Node& copyItem) { CreateCache(std::move(name), GetNode(), copyItem); }
  void CreateCache(std::string name, Node& rootParent, Node& copyItem);
  Node& DeQueue(std::string_view name, const std::string& objectName = "");  // takes a node; "": it keeps its name
  void EnQueue(std::string_view name, Node& item);                           // gives it back
  void Collect(std::string_view name);                                       // takes back all nodes that are in use
  void ClearCache(std::string_view name);  // destroys all its nodes; the template stays

  // The same for a cache that is named after a component of its nodes.
  template <class Item>
  void CreateCache(Node& copyItem) {
    CreateCache(NameOf<Item>(), copyItem);
  }
  template <class Item>
  void CreateCache(Node& rootParent, Node& copyItem) {
    CreateCache(NameOf<Item>(), rootParent, copyItem);
  }
  template <class Item>
  Item* DeQueue(const std::string& objectName = "") {
    return DeQueue(NameOf<Item>(), objectName).template Get<Item>();
  }
  template <class Item>
  void EnQueue(Item& item) {
    EnQueue(NameOf<Item>(), item.GetNode());
  }
  template <class Item>
  void Collect() {
    Collect(NameOf<Item>());
  }
  template <class Item>
  void ClearCache() {
    ClearCache(NameOf<Item>());
  }

  // --- nothing here calls these
  void ClearAllCache();

 private:
  struct Cache {
    Weak<Node> copyItem, rootParent;     // the template, and the parent of free nodes
    std::vector<Weak<Node>> collection;  // nodes in use
    std::deque<Weak<Node>> cache;        // free nodes; the first one is taken next

    Node& Take(const std::string& name);
    void GiveBack(Node& item);
    void Collect();
    void Clear();
  };
  template <class Item>
  static std::string NameOf() {
    return ClassName(typeid(Item));
  }
  Cache* Find(std::string_view name);

  std::map<std::string, Cache, std::less<>> m_Cache;
};
