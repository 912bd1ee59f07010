#include "ui/framework/battle_listener.h"

#include "shell/nodes/bridges.h"

void BattleListener::Hear(Heard event) {
  OnDisable();
  keys.insert(event.key);
  heard.push_back(std::move(event));
  if (GetNode().ActiveInScene()) OnEnable();
}

void BattleListener::OnEnable() {
  bridge = X2MBridge::Instance();
  for (const auto key : keys) {
    if (bridge) bridge->AttachListener(key, this);
  }
}

void BattleListener::OnDisable() {
  const auto left = std::exchange(bridge, nullptr);
  for (const auto key : keys) {
    if (left) left->DetachListener(key, this);
  }
}

bool BattleListener::HandleEvent(BaseEvent& event) {
  for (const Heard& one : std::vector(heard)) {
    if (one.key == event.EventKey()) one.tell(event);
  }
  return false;
}
