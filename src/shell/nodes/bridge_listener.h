// The base of nodes that handle the events of a bridge. Write a static function for each event, and list them:
//   static void OnSendData(const NMEvent_SendData& evt) { … }
//   NBattleLogic::NBattleLogic() : BridgeListener{Handlers<OnStopConnect, OnSendData>()} {}
// A function may also be a member of the node: Handlers<&MBattleLogic::OnReciveUDPOffLine>(). If it returns true, the
// listeners after this node don't get the event; if it returns false or nothing, they do.
#pragma once

#include <span>

#include "shell/nodes/bridges.h"

struct EventHandler {  // the key of an event, and the function that handles it
  eFakeEventIdDefs key;
  bool (*handle)(IGEventListener& node, BaseEvent& event);  // true: the listeners after this node don't get the event
};
using EventHandlers = std::span<const EventHandler>;

template <class Bridge>
class BridgeListener : public ObjLogicNode, public IGEventListener {
 public:
  BridgeListener(std::initializer_list<EventHandlers> lists) {
    for (const EventHandlers& list : lists) handlers.insert(handlers.end(), list.begin(), list.end());
  }
  bool HandleEvent(BaseEvent& inEvent) override {
    for (const EventHandler& handler : handlers) {
      if (handler.key == inEvent.EventKey()) return handler.handle(*this, inEvent);
    }
    return false;
  }

 protected:
  void OnAttached(IGLogicNode&) override {
    const auto bridge = Bridge::Instance();
    for (const EventHandler& handler : handlers) {
      if (bridge) bridge->AttachListener(handler.key, this);
    }
  }
  void OnDetached(IGLogicNode&) override {
    const auto bridge = Bridge::Instance();
    for (const EventHandler& handler : handlers) {
      if (bridge) bridge->DetachListener(handler.key, this);
    }
  }

 private:
  std::vector<EventHandler> handlers;
};

// --- how Handlers() makes the table of a list of functions

// Calls the function. True: it has returned true, so the event goes no further.
template <class Call>
bool IsConsumedBy(const Call& call) {
  if constexpr (std::is_void_v<decltype(call())>)
    return call(), false;
  else
    return call();
}
// T is the event's struct. The type of the function's parameter tells it, and so the event's key.
template <auto handler, class Result, class T>
constexpr EventHandler MakeHandler(Result (*)(const T&)) {
  return {T::Key,
          [](IGEventListener&, BaseEvent& event) { return IsConsumedBy([&] { return handler(event.As<T>()); }); }};
}
template <auto handler, class Result, class Node, class T>  // the same for a member function
constexpr EventHandler MakeHandler(Result (Node::*)(const T&)) {
  return {T::Key, [](IGEventListener& node, BaseEvent& event) {
            return IsConsumedBy([&] { return (static_cast<Node&>(node).*handler)(event.As<T>()); });
          }};
}

template <auto... handlers>
inline constexpr EventHandler handlerTable[] = {MakeHandler<handlers>(handlers)...};
template <auto... handlers>
constexpr EventHandlers Handlers() {
  return handlerTable<handlers...>;
}
