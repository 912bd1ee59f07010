#include "ui/framework/battle_listener.h"

#include "shell/nodes/bridges.h"

void BattleListener::Subscribe(Subscription subscription) {
  OnDisable();  // OnEnable() attaches all keys again, with the new one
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
  const auto oldBridge = std::exchange(bridge, nullptr);
  for (const auto key : keys) {
    if (oldBridge) oldBridge->DetachListener(key, this);
  }
}

bool BattleListener::HandleEvent(BaseEvent& event) {
  const auto current = subscriptions;  // a copy: a handler may subscribe to more events
  for (const Subscription& subscription : current) {
    if (subscription.key == event.EventKey()) subscription.call(event);
  }
  return eventPassedOn;
}
