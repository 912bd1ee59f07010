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

#include <deque>

#include "platform/engine/node.h"

class ChildMember {
 public:
  ChildMember(const ChildMember&) = delete;

 protected:
  ChildMember(Component* owner, const char* path, const char* label = nullptr);
  ~ChildMember() = default;
  Node& Find(Node& owner, int index = 0) const;  // of several children of one name
  template <class T>
  static T& On(Node& node) {
    if constexpr (std::is_same_v<T, Node>) {
      return node;
    } else {
      T* const found = node.Get<T>();
      return found ? *found : node.Add<T>();
    }
  }

 private:
  friend Component;
  virtual void Bind(Node& owner) = 0;
  const char *const path, *const label;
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

// The lines of a list: copies of a hidden one, which are used again.
template <class T>
class Rows : ChildMember {
 public:
  Rows(Component* owner, const char* path) : ChildMember(owner, path) {}
  T& Add() {  // as the last one
    while (!free.empty() && !free.front()) free.pop_front();
    if (free.empty()) free.push_back(&On<T>(model->Clone(model->Parent())));
    const Weak<T> line = free.front();
    free.pop_front();
    lines.push_back(line);
    line->GetNode().SetIndex(std::size_t(-1));
    line->GetNode().SetActive(true);
    return *line;
  }
  void Remove(const T& line) {
    if (std::erase_if(lines, [&](const auto& one) { return one.Get() == &line; }) > 0) Hide(line);
  }
  void Clear() {
    for (const auto& line : std::exchange(lines, {})) {
      if (line) Hide(*line);
    }
  }
  std::size_t size() const { return lines.size(); }
  T& operator[](std::size_t index) const { return *lines.at(index); }

 private:
  void Bind(Node& owner) override {
    model = &Find(owner);
    model->SetActive(false);
    On<T>(*model);
  }
  void Hide(const T& line) {
    free.push_back(&On<T>(line.GetNode()));
    line.GetNode().SetActive(false);
  }
  Weak<Node> model;
  std::vector<Weak<T>> lines;
  std::deque<Weak<T>> free;
};
