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
  void operator()(Args... args) const {
    HandlerList<Args...> snapshot;  // called without the lock, so that a handler may change the list
    {
      const std::lock_guard hold(lock);
      snapshot = list;
    }
    snapshot(args...);
    const std::lock_guard hold(lock);  // a HandlerList counts its copies without a lock of its own
    snapshot.Clear();
  }

 private:
  mutable std::mutex lock;
  HandlerList<Args...> list;
};
