// A list of handlers that any thread may change and call.
#pragma once

#include <mutex>

#include "platform/handler.h"

template <class... Args>
class SharedHandlers {
 public:
  void Add(const Handler<Args...>& handler) {
    const std::lock_guard hold(lock);
    list.Add(handler);
  }
  bool Remove(const Handler<Args...>& handler) {  // the last of several; answers whether there was one
    const std::lock_guard hold(lock);
    return list.Remove(handler);
  }
  void operator()(Args... args) const {  // those that stand in it now
    HandlerList<Args...> now;
    {
      const std::lock_guard hold(lock);
      now = list;
    }
    now(args...);
    const std::lock_guard hold(lock);  // the list counts who still walks it
    now.Clear();
  }

 private:
  mutable std::mutex lock;
  HandlerList<Args...> list;
};
