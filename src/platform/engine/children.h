// The nodes below a component that it works with. The component declares each of them once, as a member:
//   class Mail_Panel : public CPanelBase {
//     Child<Image> background{this};  // no path: on the panel's own node
//     Child<Text> txtTitle{this, "head/txtTitle"};
//     Child<Button> btnDelete{this, "btnDelete", "删除"};  // with the text on it
//     ChildArray<Image> stars{this, "stars/star", 5};      // five nodes, all called "star"
//     ChildList<MailItem> item{this, "list/item"};         // a list with a line for each mail
//   };
// The art of a window would have most of these nodes. This version has no art. Each node that is missing is created
// together with the component, in the order of the members and before Awake().
#pragma once

#include <functional>

#include "platform/engine/node.h"

// A copied tree of nodes. Nothing has been added to it or moved in it since.
struct CopiedTree {
  const Node& original;
  Node& copy;
  Node* Find(const Node& node) const;  // the copy of this node. Null: the node isn't in the tree
  template <class T>
  Weak<T> Find(const Weak<T>& child) const {  // the copy of a node, or of its component
    if constexpr (std::is_same_v<T, Node>) {
      return Weak<T>(child ? Find(*child) : nullptr);
    } else {
      const Node* const node = child ? Find(child->GetNode()) : nullptr;
      return Weak<T>(node ? node->Get<T>() : nullptr);
    }
  }
};

class ChildMember {
 public:
  ChildMember(const ChildMember&) = delete;

 protected:
  ChildMember(Component* owner, const char* path, const char* label = nullptr);
  ~ChildMember() = default;

  // Returns the node at that path below the owner. All nodes of the path that are missing are created. The index
  // chooses among several nodes with the same path.
  static Node& FindOrCreate(Node& owner, std::string_view path, int index = 0);
  template <class T>
  static T& GetOrAdd(Node& node) {  // the node itself, or its component of this class
    if constexpr (std::is_same_v<T, Node>) {
      return node;
    } else {
      T* const found = node.Get<T>();
      return found ? *found : node.Add<T>();
    }
  }
  const char* const path;

 private:
  friend Component;
  // For the member of a copied component: takes the copies of the nodes that the original has. In a template, the art
  // may have moved them to another path.
  virtual void TakeCopies(const ChildMember& original, const CopiedTree& tree) = 0;
  // Finds or creates the nodes that this member doesn't have yet. `owner` is the node of the component.
  virtual void Bind(Node& owner) = 0;
  const char* const label;  // the text on the node; null: none
};

// A single node, or its component of the class T.
template <class T>
class Child : ChildMember {
 public:
  Child(Component* owner, const char* path, const char* label = nullptr) : ChildMember(owner, path, label) {}
  explicit Child(Component* owner) : ChildMember(owner, "") {}  // without a path: the owner's own node
  T* Get() const { return child.Get(); }
  T* operator->() const { return child.operator->(); }
  T& operator*() const { return *child; }
  explicit operator bool() const { return bool(child); }
  operator Weak<T>() const { return child; }

 private:
  void TakeCopies(const ChildMember& original, const CopiedTree& tree) override {
    child = tree.Find(static_cast<const Child&>(original).child);
  }
  void Bind(Node& owner) override {
    if (!child) child = &GetOrAdd<T>(FindOrCreate(owner, path));
  }
  Weak<T> child;
};

// A fixed number of nodes with the same name and the same parent.
template <class T>
class ChildArray : ChildMember {
 public:
  ChildArray(Component* owner, const char* path, int count) : ChildMember(owner, path), children(std::size_t(count)) {}
  std::size_t size() const { return children.size(); }
  T& operator[](std::size_t index) const { return *children.at(index); }

 private:
  void TakeCopies(const ChildMember& original, const CopiedTree& tree) override {
    const auto& originals = static_cast<const ChildArray&>(original).children;
    for (std::size_t i = 0; i < children.size(); ++i) children[i] = tree.Find(originals[i]);
  }
  void Bind(Node& owner) override {
    for (std::size_t i = 0; i < children.size(); ++i) {
      if (!children[i]) children[i] = &GetOrAdd<T>(FindOrCreate(owner, path, int(i)));
    }
  }
  std::vector<Weak<T>> children;
};

// The part of ChildList that is the same for every T. Each line of the list is a copy of a prototype. The prototype is
// in a hidden child of the owner, so that the list has no other children than its lines.
class ChildListBase : ChildMember {
 public:
  std::size_t size() const { return lines.size(); }
  void Clear() { SetLines({}); }

 protected:
  ChildListBase(Component* owner, const char* path) : ChildMember(owner, path) {}
  using ChildMember::GetOrAdd;
  struct Line {
    Weak<Node> node;
    int64_t id = 0;  // of the record that the line shows; 0: the line was created by Add()
  };
  Node& Add(Node& parent);                         // adds a line that shows no record
  Node& CreateLine(Node& parent) const;            // only creates its node
  void SetLines(const std::vector<int64_t>& ids);  // a line for each id, in this order. Lines with these ids stay
  void Remove(const Node& line);
  std::size_t Index(const Node& node) const;
  Node* Find(int64_t id) const;
  void ReportLineFailure() const;  // reports the exception that was just caught

  Weak<Node> list;  // the parent of the lines
  std::vector<Line> lines;

 private:
  void TakeCopies(const ChildMember& original, const CopiedTree& tree) override;
  void Bind(Node& owner) override;
  virtual void AddComponent(Node& prototype) = 0;
  Weak<Node> prototype;
};

// For ChildList::Fill(): the member or function of a record that returns its id.
template <class Key>
struct KeyedBy {
  explicit KeyedBy(Key key) : key(key) {}
  Key key;
};

// A list whose lines have the component T.
template <class T>
class ChildList : public ChildListBase {
 public:
  ChildList(Component* owner, const char* path) : ChildListBase(owner, path) {}

  // Shows a line for each of the records, in their order, and removes all other lines. `show` writes a record into its
  // line:
  //   item.Fill(mails, KeyedBy(&TMailData::iMailId), [](MailItem& line, const TMailData& mail) { … });
  // The key tells which records were shown before. They keep their lines, so a player can go on pressing or dragging a
  // line meanwhile. But a line that has just moved up ignores new presses for 0.4 s: the player may have meant the line
  // that was there. If `show` throws, that is reported, and the other records are still shown.
  template <class Records, class Key, class Show>
  void Fill(const Records& records, KeyedBy<Key> key, Show show) {
    std::vector<int64_t> ids;
    for (const auto& record : records) ids.push_back(int64_t(std::invoke(key.key, Dereference(record))));
    SetLines(ids);
    std::size_t next = 0;
    for (const auto& record : records) {
      try {
        std::invoke(show, (*this)[next++], Dereference(record));
      } catch (...) { ReportLineFailure(); }
    }
  }
  // The same with a line for each number. A number is its own key.
  template <class Show>
  void Fill(const std::vector<int>& numbers, Show show) {
    Fill(numbers, KeyedBy(std::identity()), show);
  }
  T* Find(int64_t id) const {  // the line of the record with this id. Null: there is none
    Node* const line = ChildListBase::Find(id);
    return line ? &GetOrAdd<T>(*line) : nullptr;
  }

  T& Add() { return GetOrAdd<T>(ChildListBase::Add(*list)); }  // adds a line at the end
  // Adds a line whose node is below another parent than the other lines.
  T& Add(Node& parent) { return GetOrAdd<T>(ChildListBase::Add(parent)); }
  void Remove(const T& line) { ChildListBase::Remove(line.GetNode()); }
  T& operator[](std::size_t index) const { return GetOrAdd<T>(*lines.at(index).node); }
  // Returns size() if the line isn't in the list.
  std::size_t Index(const T& line) const { return ChildListBase::Index(line.GetNode()); }

 private:
  template <class Record>
  static const auto& Dereference(const Record& record) {  // `records` may contain records, or Refs to them
    if constexpr (requires { *record; })
      return *record;
    else
      return record;
  }
  void AddComponent(Node& prototype) override { GetOrAdd<T>(prototype); }
};
