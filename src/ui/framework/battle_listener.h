// Lets a window receive the events that other cores post to the main core, while the window is open. In OnInitialize():
//   GetNode().Add<BattleListener>().Subscribe(this, &StageTitle_Panel::OnGotoNextMap);
// The type of the handler's parameter, here LMEvent_GotoNextMap, says which event it gets.
#pragma once

#include <set>

#include "platform/engine/node.h"
#include "shell/events/event.h"
#include "shell/nodes/logic_node.h"

class BridgeNode;

class BattleListener : public Component, public IGEventListener {
 public:
  template <class T, class Owner>
  void Subscribe(Owner* owner, void (Owner::*handler)(const T&)) {
    Subscribe({T::Key, [owner = Weak<Owner>(owner), handler](const BaseEvent& event) {
                 if (owner) ((*owner).*handler)(event.As<T>());
               }});
  }

 private:
  struct Subscription {
    eFakeEventIdDefs key;
    std::function<void(const BaseEvent&)> call;
  };
  void Subscribe(Subscription subscription);
  void OnEnable() override;
  void OnDisable() override;
  bool HandleEvent(BaseEvent& event) override;
  std::vector<Subscription> subscriptions;
  std::set<eFakeEventIdDefs> keys;
  Ref<BridgeNode> bridge;  // to which this is attached; each scene has its own. Null: hidden, or no bridge
};
