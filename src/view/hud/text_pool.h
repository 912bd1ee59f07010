// A pool of the texts that appear over entities for a moment. A used text waits here, hidden, until the next text of
// its class is needed.
#pragma once

#include <deque>
#include <map>
#include <typeindex>

#include "platform/engine/node.h"

class TextPool : public Component {
 public:
  template <class T>
  void Enqueue(T& text) {
    text.GetNode().SetActive(false);
    TypeGoPool[typeid(T)].push_back(&text);
  }
  template <class T>
  T* Dequeue() {
    auto& free = TypeGoPool[typeid(T)];
    while (!free.empty() && !free.front()) free.pop_front();  // destroyed with its scene
    if (free.empty()) return nullptr;
    const Weak<Component> text = free.front();
    free.pop_front();
    return static_cast<T*>(text.Get());  // Enqueue<T>() has put it here
  }

 private:
  std::map<std::type_index, std::deque<Weak<Component>>> TypeGoPool;
};
