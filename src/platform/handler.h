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
      : owner(Weak<Base>(Weak<T>(owner))), method(std::bit_cast<Method>(method)), call(CallMethod<Base, R>) {}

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
  void (*call)(void*, Method, Args...);  // CallMethod, which knows the types of the two above
};

// HandlerList::Subscribe() returns it. The callback is called as long as there is a Ref to the subscription.
using Subscription = Ref<Object>;

// Calls its handlers in the order in which they were added. A handler that was added twice is called twice. If one
// throws, that is reported, and the others are still called. If a handler changes the list, that has no effect before
// the next call.
template <class... Args>
class HandlerList {
 public:
  void Add(Handler<Args...> handler) { EditableList().push_back(handler); }
  [[nodiscard]] Subscription Subscribe(std::function<void(Args...)> call) {
    const auto listener = Make<Listener>(std::move(call));
    Add({listener.Get(), &Listener::Call});
    return listener;
  }
  // False: it isn't in the list. If it was added twice, only the later one is removed.
  bool Remove(const Handler<Args...>& handler) {
    List& list = EditableList();
    const auto last = std::find(list.rbegin(), list.rend(), handler);
    if (last == list.rend()) return false;
    list.erase(std::next(last).base());
    return true;
  }
  bool Empty() const {
    return !handlers ||
           std::none_of(handlers->begin(), handlers->end(), [](const auto& handler) { return bool(handler); });
  }
  void Clear() { handlers = nullptr; }  // a call that is running still reaches all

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
    explicit Listener(std::function<void(Args...)> call) : call(std::move(call)) {}
    void Call(Args... args) {
      const Ref<Object> hold(this);  // the callback may drop its own subscription
      call(args...);
    }
    const std::function<void(Args...)> call;
  };
  using List = std::vector<Handler<Args...>>;
  // The list for a change. While a call walks through it, that is a copy. Handlers whose object has ended are removed.
  List& EditableList() {
    if (!handlers) handlers = std::make_shared<List>();
    if (handlers.use_count() > 1) handlers = std::make_shared<List>(*handlers);
    std::erase_if(*handlers, [](const auto& handler) { return !handler; });
    return *handlers;
  }
  std::shared_ptr<List> handlers;  // null: none. Shared with the calls that are running
};
