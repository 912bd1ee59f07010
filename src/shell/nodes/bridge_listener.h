// The base of nodes that handle the events of a bridge. Write a static function for each event, and list them:
//   static void OnSendData(const NMEvent_SendData& evt) { … }
//   NBattleLogic::NBattleLogic() : BridgeListener{On<OnStopConnect, OnSendData>()} {}
// A function may also be a member of the node: On<&MBattleLogic::OnReciveUDPOffLine>(). If it returns true, the
// listeners after this node don't get the event; if it returns false or nothing, they do.
#pragma once

#include <span>

#include "shell/nodes/bridges.h"

struct EventRow {  // an event and the function that handles it
  eFakeEventIdDefs key;
  bool (*handle)(IGEventListener& node, BaseEvent& event);
};
using EventRows = std::span<const EventRow>;

template <class Bridge>
class BridgeListener : public ObjLogicNode, public IGEventListener {
 public:
  BridgeListener(std::initializer_list<EventRows> lists) {
    for (const EventRows& list : lists) rows.insert(rows.end(), list.begin(), list.end());
  }
  bool HandleEvent(BaseEvent& inEvent) override {
    for (const EventRow& row : rows) {
      if (row.key == inEvent.EventKey()) return row.handle(*this, inEvent);
    }
    return false;
  }

 protected:
  void OnAttached(IGLogicNode&) override {
    const auto bridge = Bridge::Instance();
    for (const EventRow& row : rows) {
      if (bridge) bridge->AttachListener(row.key, this);
    }
  }
  void OnDetached(IGLogicNode&) override {
    const auto bridge = Bridge::Instance();
    for (const EventRow& row : rows) {
      if (bridge) bridge->DetachListener(row.key, this);
    }
  }

 private:
  std::vector<EventRow> rows;
};

// True if the event goes no further.
template <class Call>
bool IsDoneBy(const Call& call) {
  if constexpr (std::is_void_v<decltype(call())>)
    return call(), false;
  else
    return call();
}
template <auto handler, class Answer, class T>
constexpr EventRow RowFor(Answer (*)(const T&)) {
  return {T::Key, [](IGEventListener&, BaseEvent& event) { return IsDoneBy([&] { return handler(event.As<T>()); }); }};
}
template <auto handler, class Answer, class Node, class T>
constexpr EventRow RowFor(Answer (Node::*)(const T&)) {
  return {T::Key, [](IGEventListener& node, BaseEvent& event) {
            return IsDoneBy([&] { return (static_cast<Node&>(node).*handler)(event.As<T>()); });
          }};
}

template <auto... handlers>
inline constexpr EventRow rowsOf[] = {RowFor<handlers>(handlers)...};
template <auto... handlers>
constexpr EventRows On() {
  return rowsOf<handlers...>;
}
