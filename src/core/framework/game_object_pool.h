// Keeps scene objects for reuse, each kind copied from a template: list windows take their rows from it. Free ones wait
// inactive. Main thread.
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
  static GameObjectPool& Create(Node& parent);  // on a hidden child, with which it ends

  // By a name. Free items wait below the given parent, or here.
  void CreateCache(std::string name, Node& copyItem) { CreateCache(std::move(name), GetNode(), copyItem); }
  void CreateCache(std::string name, Node& rootParent, Node& copyItem);
  Node& DeQueue(std::string_view name, const std::string& objectName = "");
  void EnQueue(std::string_view name, Node& item);
  void Collect(std::string_view name);     // all that were handed out
  void ClearCache(std::string_view name);  // collects and destroys them; the template stays

  // By the component that the items are used through; its class names the cache.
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
    Weak<Node> copyItem, rootParent;
    std::vector<Weak<Node>> collection;  // handed out
    std::deque<Weak<Node>> cache;        // free, the oldest first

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
