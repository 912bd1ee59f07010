#include "battle/world/event_mgr.h"

#include <algorithm>

EventMgr::Key* EventMgr::Find(std::string_view eventKey) {
  for (Key& key : keys) {
    if (key.isUsed && key.name == eventKey) return &key;
  }
  return nullptr;
}

void EventMgr::AddEvent(std::string_view eventKey, EventHandle handle) {
  const std::lock_guard lock(mutex);
  Key* key = Find(eventKey);
  if (!key) {
    if (freeSlots.empty()) {
      key = &keys.emplace_back();
    } else {
      key = &keys[freeSlots.back()];
      freeSlots.pop_back();
    }
    *key = {.name = std::string(eventKey)};
  }
  if (std::ranges::find(key->handlers, handle) == key->handlers.end()) key->handlers.push_back(handle);
}

void EventMgr::RemoveEvent(std::string_view eventKey, const EventHandle& handle) {
  const std::lock_guard lock(mutex);
  if (Key* key = Find(eventKey)) {
    const auto found = std::ranges::find(key->handlers, handle);
    if (found != key->handlers.end()) key->handlers.erase(found);
  }
}

void EventMgr::RemoveEvent(std::string_view eventKey) {
  const std::lock_guard lock(mutex);
  for (std::size_t i = 0; i < keys.size(); ++i) {
    if (keys[i].isUsed && keys[i].name == eventKey) {
      keys[i].isUsed = false;
      keys[i].handlers.clear();
      freeSlots.push_back(i);
    }
  }
}

void EventMgr::RemoveAllEvent() {
  const std::lock_guard lock(mutex);
  keys.clear();
  freeSlots.clear();
}

void EventMgr::DispatchEvent(std::string_view eventKey, int nType, const EventArgs& args) {
  std::unique_lock lock(mutex);
  if (const Key* key = Find(eventKey)) {
    const std::string name = key->name;
    lock.unlock();
    return DoDispatchEvent(name, nType, args);
  }
  // The bus doesn't know this key. So the event reaches the handlers of all keys that contain it, such as "LastDivide"
  // for "Divide".
  std::vector<std::string> longerKeys;
  for (const Key& key : keys) {
    if (key.isUsed && key.name.find(eventKey) != key.name.npos) longerKeys.push_back(key.name);
  }
  lock.unlock();
  for (const std::string& name : longerKeys) DoDispatchEvent(name, nType, args);
}

bool EventMgr::HasHandlers(std::string_view eventKey) {
  const std::lock_guard lock(mutex);
  return std::ranges::any_of(keys, [&](const Key& key) {
    return key.isUsed && !key.handlers.empty() && key.name.find(eventKey) != key.name.npos;
  });
}

void EventMgr::DoDispatchEvent(const std::string& eventKey, int nType, const EventArgs& args) {
  // A handler may change the list. New handlers are still called. But if a handler removes itself, the next handler
  // moves into its place and misses this event.
  for (std::size_t i = 0;; ++i) {
    std::unique_lock lock(mutex);
    const Key* key = Find(eventKey);
    if (!key || i >= key->handlers.size()) return;
    const EventHandle handle = key->handlers[i];
    lock.unlock();  // otherwise two threads in handlers of two buses could wait for each other
    try {
      handle(eventKey, nType, args);
    } catch (...) { ReportFailure(eventKey.c_str()); }
  }
}
