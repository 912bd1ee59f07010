// The base of nodes that handle the events of a bridge. Write a static function for each event, and list them:
//   static void OnSendData(const NMEvent_SendData& evt) { … }
//   NBattleLogic::NBattleLogic() : BridgeListener{Handlers<OnStopConnect, OnSendData>()} {}
// A function may also be a member of the node: Handlers<&MBattleLogic::OnReciveUDPOffLine>(). If it returns true, the
// listeners after this node don't get the event; if it returns false or nothing, they do.
#pragma once

#include <span>

#include "shell/nodes/bridges.h"

struct EventHandler {  // an event and the function that handles it
  eFakeEventIdDefs key;
  bool (*handle)(IGEventListener& node, BaseEvent& event);
};
using EventHandlers = std::span<const EventHandler>;

template <class Bridge>
class BridgeListener : public ObjLogicNode, public IGEventListener {
 public:
  BridgeListener(std::initializer_list<EventHandlers> lists) {
    for (const EventHandlers& list : lists) rows.insert(rows.end(), list.begin(), list.end());
  }
  bool HandleEvent(BaseEvent& inEvent) override {
    for (const EventHandler& row : rows) {
      if (row.key == inEvent.EventKey()) return row.handle(*this, inEvent);
    }
    return false;
  }

 protected:
  void OnAttached(IGLogicNode&) override {
    const auto bridge = Bridge::Instance();
    for (const EventHandler& row : rows) {
      if (bridge) bridge->AttachListener(row.key, this);
    }
  }
  void OnDetached(IGLogicNode&) override {
    const auto bridge = Bridge::Instance();
    for (const EventHandler& row : rows) {
      if (bridge) bridge->DetachListener(row.key, this);
    }
  }

 private:
  std::vector<EventHandler> rows;
};

// True if the event goes no further.
template <class Call>
bool IsConsumedBy(const Call& call) {
  if constexpr (std::is_void_v<decltype(call())>)
    return call(), false;
  else
    return call();
}
template <auto handler, class Answer, class T>
constexpr EventHandler MakeHandler(Answer (*)(const T&)) {
  return {T::Key,
          [](IGEventListener&, BaseEvent& event) { return IsConsumedBy([&] { return handler(event.As<T>()); }); }};
}
template <auto handler, class Answer, class Node, class T>
constexpr EventHandler MakeHandler(Answer (Node::*)(const T&)) {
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
