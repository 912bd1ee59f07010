// The children that a component works with. It names each of them once, as a member:
//   class Mail_Panel : public CPanelBase {
//     Child<Text> txtTitle{this, "head/txtTitle"};
//     Child<Button> btnDelete{this, "btnDelete", "删除"};  // what a player reads on it
//     Cells<Image> stars{this, "stars/star", 5};
//     Rows<MailItem> item{this, "list/item"};
//   };
// There is no art that would bring them along: what is missing is made with the component, in the order of the members,
// before any of them wakes. A name that begins with "own:" is ours, and stands in the tree without that.
#pragma once

#include <functional>

#include "platform/engine/node.h"

class ChildMember {
 public:
  ChildMember(const ChildMember&) = delete;

 protected:
  ChildMember(Component* owner, const char* path, const char* label = nullptr);
  ~ChildMember() = default;
  Node& Find(Node& owner, int index = 0) const { return Below(owner, path, index); }
  static Node& Below(Node& owner, std::string_view path, int index = 0);  // of several children of one name
  template <class T>
  static T& On(Node& node) {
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
  virtual void Bind(Node& owner) = 0;
  const char* const label;
};

// T is a component, or Node. With an empty path it is on the owner's own node.
template <class T>
class Child : ChildMember {
 public:
  Child(Component* owner, const char* path, const char* label = nullptr) : ChildMember(owner, path, label) {}
  T* Get() const { return child.Get(); }
  T* operator->() const { return child.operator->(); }
  T& operator*() const { return *child; }
  explicit operator bool() const { return bool(child); }
  operator Weak<T>() const { return child; }

 private:
  void Bind(Node& owner) override { child = &On<T>(Find(owner)); }
  Weak<T> child;
};

// A fixed number of them side by side, all of one name.
template <class T>
class Cells : ChildMember {
 public:
  Cells(Component* owner, const char* path, int count) : ChildMember(owner, path), cells(std::size_t(count)) {}
  std::size_t size() const { return cells.size(); }
  T& operator[](std::size_t index) const { return *cells.at(index); }

 private:
  void Bind(Node& owner) override {
    for (std::size_t i = 0; i < cells.size(); ++i) cells[i] = &On<T>(Find(owner, int(i)));
  }
  std::vector<Weak<T>> cells;
};

// The lines of a list: copies of a hidden one, which waits below the owner, so that the list holds its lines alone.
class Lines : ChildMember {
 public:
  std::size_t size() const { return lines.size(); }
  void Clear() { Arrange({}); }

 protected:
  Lines(Component* owner, const char* path) : ChildMember(owner, path) {}
  using ChildMember::On;
  struct Line {
    Weak<Node> node;
    int64_t id = 0;
  };
  Node& Add(Node& parent);
  void Arrange(const std::vector<int64_t>& ids);  // one for each; whose id was there before keeps his
  void Remove(const Node& line);
  std::size_t Index(const Node& line) const;
  Node* Find(int64_t id) const;
  void Fails() const;  // a line to show what it should

  Weak<Node> list;
  std::vector<Line> lines;

 private:
  void Bind(Node& owner) override;
  virtual void Complete(Node& line) = 0;
  Weak<Node> model;
};

template <class T>
class Rows : public Lines {
 public:
  Rows(Component* owner, const char* path) : Lines(owner, path) {}

  // Shows these records and no others, in their order. Each has an id, which is a member or a function of it:
  //   item.Fill(mails, &TMailData::iMailId, [](MailItem& line, const TMailData& mail) { … });  // or &MailItem::Show
  // Who was there before keeps his line, with the finger on it; who is new gets a fresh one. A record that can't be
  // shown is reported, and the others are.
  template <class Records, class Id, class Show>
  void Fill(const Records& records, Id id, Show show) {
    std::vector<int64_t> ids;
    for (const auto& record : records) ids.push_back(int64_t(std::invoke(id, Content(record))));
    Arrange(ids);
    std::size_t next = 0;
    for (const auto& record : records) {
      try {
        std::invoke(show, (*this)[next++], Content(record));
      } catch (...) { Fails(); }
    }
  }
  T* Find(int64_t id) const {  // the first one; null: it is not shown
    Node* const line = Lines::Find(id);
    return line ? &On<T>(*line) : nullptr;
  }

  T& Add() { return On<T>(Lines::Add(*list)); }               // as the last one, of no id
  T& Add(Node& parent) { return On<T>(Lines::Add(parent)); }  // one that stands elsewhere
  void Remove(const T& line) { Lines::Remove(line.GetNode()); }
  T& operator[](std::size_t index) const { return On<T>(*lines.at(index).node); }
  std::size_t Index(const T& line) const { return Lines::Index(line.GetNode()); }  // size(): it is none of them

 private:
  template <class Record>
  static const auto& Content(const Record& record) {
    if constexpr (requires { *record; })
      return *record;
    else
      return record;
  }
  void Complete(Node& line) override { On<T>(line); }
};
