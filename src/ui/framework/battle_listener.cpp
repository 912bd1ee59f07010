#include "ui/framework/battle_listener.h"

#include "shell/nodes/bridges.h"

void BattleListener::Subscribe(Subscription subscription) {
  OnDisable();
  keys.insert(subscription.key);
  subscriptions.push_back(std::move(subscription));
  if (GetNode().IsActiveInScene()) OnEnable();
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
  for (const Subscription& one : std::vector(subscriptions)) {
    if (one.key == event.EventKey()) one.call(event);
  }
  return false;
}
