// The base of nodes that handle the events of a bridge. Write a static function for each event, and list them:
//   static void OnSendData(const NMEvent_SendData& evt) { … }
//   NBattleLogic::NBattleLogic() : BridgeListener{Handlers<OnStopConnect, OnSendData>()} {}
// A function may also be a member of the node: Handlers<&MBattleLogic::OnReciveUDPOffLine>().
//
// Other listeners get these events, too. An event of ConsumingHandlers<…>() goes no further than this node.
#pragma once

#include "shell/nodes/bridges.h"

struct EventHandler {  // the key of an event, and the function that handles it
  eFakeEventIdDefs key;
  void (*handle)(IGEventListener& node, BaseEvent& event);
  bool isConsuming = false;  // true: the listeners after this node don't get the event
};
struct EventHandlers : std::vector<EventHandler> {
  EventHandlers operator+(const EventHandlers& others) const {
    EventHandlers all = *this;
    all.insert(all.end(), others.begin(), others.end());
    return all;
  }
};

template <class Bridge>
class BridgeListener : public ObjLogicNode, public IGEventListener {
 public:
  explicit BridgeListener(EventHandlers handlers) : handlers(std::move(handlers)) {}
  bool HandleEvent(BaseEvent& inEvent) override {
    for (const EventHandler& handler : handlers) {
      if (handler.key != inEvent.EventKey()) continue;
      handler.handle(*this, inEvent);
      return handler.isConsuming ? eventConsumed : eventPassedOn;
    }
    return eventPassedOn;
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
  const EventHandlers handlers;
};

// --- how Handlers() makes the table of a list of functions

// T is the event's struct. The type of the function's parameter tells it, and so the event's key.
template <auto handler, class T>
EventHandler MakeHandler(void (*)(const T&)) {
  return {T::Key, [](IGEventListener&, BaseEvent& event) { handler(event.As<T>()); }};
}
template <auto handler, class Node, class T>  // the same for a member function
EventHandler MakeHandler(void (Node::*)(const T&)) {
  return {T::Key, [](IGEventListener& node, BaseEvent& event) { (static_cast<Node&>(node).*handler)(event.As<T>()); }};
}

template <auto... handlers>
EventHandlers Handlers() {
  return {{MakeHandler<handlers>(handlers)...}};
}
template <auto... handlers>
EventHandlers ConsumingHandlers() {
  EventHandlers consuming = Handlers<handlers...>();
  for (EventHandler& handler : consuming) handler.isConsuming = true;
  return consuming;
}
