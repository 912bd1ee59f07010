// Calls to be made later.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <functional>
#include <memory>
#include <vector>

#include "platform/failure.h"
#include "platform/object.h"

// An object and one of its member functions: equal to any other of the same two, idle once the object has ended.
template <class... Args>
class Handler {
 public:
  template <class T, class Base, class R>
  Handler(T* owner, R (Base::*method)(Args...))
      : owner(Weak<Base>(Weak<T>(owner))), method(std::bit_cast<Method>(method)), call(CallMethod<Base, R>) {}

  void operator()(Args... args) const {
    if (void* object = owner.Get()) call(object, method, args...);
  }
  explicit operator bool() const { return bool(owner); }
  bool operator==(const Handler&) const = default;

 private:
  using Method = std::array<void*, 2>;  // as large as every pointer to a member function
  template <class Base, class R>
  static void CallMethod(void* object, Method method, Args... args) {
    (static_cast<Base*>(object)->*std::bit_cast<R (Base::*)(Args...)>(method))(args...);
  }

  Weak<void> owner;
  Method method;
  void (*call)(void*, Method, Args...);
};

// Whoever keeps it hears of what he asked for.
using Subscription = Ref<Object>;

// Calls its handlers in the order in which they were added. A change during a call counts from the next call on. One
// handler may stand in it several times; one that fails is reported, and the others go on.
template <class... Args>
class HandlerList {
 public:
  void Add(Handler<Args...> handler) { Changeable().push_back(handler); }
  [[nodiscard]] Subscription Listen(std::function<void(Args...)> call) {  // until the answer goes
    const auto listener = Make<Listener>(std::move(call));
    Add({listener.Get(), &Listener::Call});
    return listener;
  }
  bool Remove(const Handler<Args...>& handler) {  // the last of several; answers whether there was one
    List& list = Changeable();
    const auto last = std::find(list.rbegin(), list.rend(), handler);
    if (last == list.rend()) return false;
    list.erase(std::next(last).base());
    return true;
  }
  bool Empty() const {
    return !handlers ||
           std::none_of(handlers->begin(), handlers->end(), [](const auto& handler) { return bool(handler); });
  }
  void Clear() { handlers = nullptr; }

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
      const Ref<Object> hold(this);  // it may be let go of meanwhile
      call(args...);
    }
    const std::function<void(Args...)> call;
  };
  using List = std::vector<Handler<Args...>>;
  List& Changeable() {  // not the one that a call is walking
    if (!handlers) handlers = std::make_shared<List>();
    if (handlers.use_count() > 1) handlers = std::make_shared<List>(*handlers);
    std::erase_if(*handlers, [](const auto& handler) { return !handler; });
    return *handlers;
  }
  std::shared_ptr<List> handlers;
};
