// Lets a window hear events of the other cores while it is open, and no longer. Once, in OnInitialize:
//   GetNode().Add<BattleListener>().Hear(this, &StageTitle_Panel::OnNewMap);  // void OnNewMap(const LMEvent_NewMap&)
#pragma once

#include <set>

#include "platform/engine/node.h"
#include "shell/events/event.h"
#include "shell/nodes/logic_node.h"

class BridgeNode;

class BattleListener : public Component, public IGEventListener {
 public:
  template <class T, class Owner>
  void Hear(Owner* owner, void (Owner::*handler)(const T&)) {
    Hear({T::Key, [owner = Weak<Owner>(owner), handler](const BaseEvent& event) {
            if (owner) ((*owner).*handler)(event.As<T>());
          }});
  }

 private:
  struct Heard {
    eFakeEventIdDefs key;
    std::function<void(const BaseEvent&)> tell;
  };
  void Hear(Heard event);
  void OnEnable() override;
  void OnDisable() override;
  bool HandleEvent(BaseEvent& event) override;  // leaves it to the others, too
  std::vector<Heard> heard;
  std::set<eFakeEventIdDefs> keys;
  Ref<BridgeNode> bridge;  // that it has joined: each scene has its own
};
