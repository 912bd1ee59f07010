// A node that works through a table of handlers for the events of one bridge. Each handler takes its event's payload.
// One that answers true is done with the event; else who listens behind this node hears of it, too:
//   static constexpr Row handlers[] = {On<&NBattleLogic::OnStopConnect>(), ...};
#pragma once

#include <span>

#include "shell/nodes/bridges.h"

template <class Self, class Bridge>
class BridgeListener : public ObjLogicNode, public IGEventListener {
 public:
  bool HandleEvent(BaseEvent& inEvent) override {
    for (const Row& row : Self::Handlers()) {
      if (row.key == inEvent.EventKey()) return row.handle(static_cast<Self&>(*this), inEvent);
    }
    return false;
  }

 protected:
  struct Row {
    eFakeEventIdDefs key;
    bool (*handle)(Self&, BaseEvent&);
  };

  template <auto method>
  static constexpr Row On() {
    return RowFor<method>(method);
  }

  void OnAttached(IGLogicNode&) override {
    const auto bridge = Bridge::Instance();
    for (const Row& row : Self::Handlers()) {
      if (bridge) bridge->AttachListener(row.key, this);
    }
  }
  void OnDetached(IGLogicNode&) override {
    const auto bridge = Bridge::Instance();
    for (const Row& row : Self::Handlers()) {
      if (bridge) bridge->DetachListener(row.key, this);
    }
  }

 private:
  template <auto method, class T>
  static constexpr Row RowFor(bool (Self::*)(const T&)) {
    return {T::Key, [](Self& self, BaseEvent& event) { return (self.*method)(event.As<T>()); }};
  }
  template <auto method, class T>
  static constexpr Row RowFor(void (Self::*)(const T&)) {
    return {T::Key, [](Self& self, BaseEvent& event) { return (self.*method)(event.As<T>()), false; }};
  }
};
