// Callbacks: the member functions and lambdas that an event calls.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <functional>
#include <memory>
#include <vector>

#include "platform/failure.h"
#include "platform/object.h"

// A member function of an object. A call does nothing once the object has ended. Two handlers with the same object and
// the same function are equal, so that HandlerList can find the one to remove.
template <class... Args>
class Handler {
 public:
  template <class T, class Base, class R>
  Handler(T* owner, R (Base::*method)(Args...))
      : owner(Weak<Base>(Weak<T>(owner))),  // points to the Base in the object, as CallMethod expects
        method(std::bit_cast<Method>(method)),
        call(CallMethod<Base, R>) {}

  void operator()(Args... args) const {
    if (void* object = owner.Get()) call(object, method, args...);
  }
  explicit operator bool() const { return bool(owner); }  // false: the object has ended
  bool operator==(const Handler&) const = default;

 private:
  using Method = std::array<void*, 2>;  // the bytes of any pointer to a member function
  template <class Base, class R>
  static void CallMethod(void* object, Method method, Args... args) {
    (static_cast<Base*>(object)->*std::bit_cast<R (Base::*)(Args...)>(method))(args...);
  }

  Weak<void> owner;
  Method method;
  void (*call)(void*, Method, Args...);  // CallMethod for the types of `owner` and `method`
};

// The result of HandlerList::Subscribe(). The callback is called as long as there is a Ref to the subscription.
using Subscription = Ref<Object>;

// Calls its handlers in the order in which they were added. A handler that was added twice is called twice. If one
// throws, that is reported, and the others are still called. If a handler changes the list, that has no effect before
// the next call.
template <class... Args>
class HandlerList {
 public:
  void Add(Handler<Args...> handler) { EditableList().push_back(handler); }
  [[nodiscard]] Subscription Subscribe(std::function<void(Args...)> callback) {
    const auto listener = Make<Listener>(std::move(callback));
    Add({listener.Get(), &Listener::Call});
    return listener;
  }
  // False: the handler isn't in the list. If it was added twice, only the later one is removed.
  bool Remove(const Handler<Args...>& handler) {
    List& list = EditableList();
    const auto last = std::find(list.rbegin(), list.rend(), handler);
    if (last == list.rend()) return false;
    list.erase(std::next(last).base());  // the same element, as a forward iterator
    return true;
  }
  bool Empty() const {  // handlers whose object has ended don't count
    return !handlers ||
           std::none_of(handlers->begin(), handlers->end(), [](const auto& handler) { return bool(handler); });
  }
  void Clear() { handlers = nullptr; }  // a running call still reaches all handlers

  void operator()(Args... args) const {
    const auto snapshot = handlers;
    if (!snapshot) return;
    for (const auto& handler : *snapshot) {
      try {
        handler(args...);
      } catch (...) { ReportFailure("handler"); }
    }
  }

 private:
  struct Listener : Object {
    explicit Listener(std::function<void(Args...)> callback) : callback(std::move(callback)) {}
    void Call(Args... args) {
      const Ref<Object> hold(this);  // the callback may drop its own subscription
      callback(args...);
    }
    const std::function<void(Args...)> callback;
  };
  using List = std::vector<Handler<Args...>>;
  // Returns the list for a change, without the handlers whose object has ended. While a call is running, the list is
  // copied first, so that the call still reaches the old handlers.
  List& EditableList() {
    if (!handlers) handlers = std::make_shared<List>();
    if (handlers.use_count() > 1) handlers = std::make_shared<List>(*handlers);
    std::erase_if(*handlers, [](const auto& handler) { return !handler; });
    return *handlers;
  }
  std::shared_ptr<List> handlers;  // null: none. Running calls share it
};
