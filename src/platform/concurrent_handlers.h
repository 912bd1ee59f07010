// A HandlerList that any thread may change and call.
#pragma once

#include <mutex>

#include "platform/handler.h"

template <class... Args>
class ConcurrentHandlers {
 public:
  void Add(const Handler<Args...>& handler) {
    const std::lock_guard hold(lock);
    list.Add(handler);
  }
  bool Remove(const Handler<Args...>& handler) {  // like HandlerList::Remove
    const std::lock_guard hold(lock);
    return list.Remove(handler);
  }
  void operator()(Args... args) const {  // without the lock, so that a handler may change the list
    HandlerList<Args...> copy;
    {
      const std::lock_guard hold(lock);
      copy = list;
    }
    copy(args...);
    const std::lock_guard hold(lock);  // Add and Remove look at how many copies there are
    copy.Clear();
  }

 private:
  mutable std::mutex lock;
  HandlerList<Args...> list;
};
