// A node that hears the events of one bridge. Each event has a function that takes its payload, and a list names them;
// a static one that no list names does not build:
//   NBattleLogic::NBattleLogic() : BridgeListener{On<OnStopConnect, OnSendData>()} {}
// One that answers true is done with the event; else who listens behind this node hears of it, too. What keeps
// something between two events is a member of its node: On<&MBattleLogic::OnReciveUDPOffLine>().
#pragma once

#include <span>

#include "shell/nodes/bridges.h"

struct EventRow {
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
