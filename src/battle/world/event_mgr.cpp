#include "battle/world/event_mgr.h"

#include <algorithm>

EventMgr::Key* EventMgr::Find(std::string_view eventKey) {
  for (Key& key : eventDic) {
    if (key.isUsed && key.name == eventKey) return &key;
  }
  return nullptr;
}

void EventMgr::AddEvent(std::string_view eventKey, EventHandle handle) {
  const std::lock_guard lock(syncObj);
  Key* key = Find(eventKey);
  if (!key && freeSlots.empty()) {
    key = &eventDic.emplace_back(Key{.name = std::string(eventKey)});
  } else if (!key) {
    key = &eventDic[freeSlots.back()];
    freeSlots.pop_back();
    *key = {.name = std::string(eventKey)};
  }
  if (std::ranges::find(key->handles, handle) == key->handles.end()) key->handles.push_back(handle);
}

void EventMgr::RemoveEvent(std::string_view eventKey, const EventHandle& handle) {
  const std::lock_guard lock(syncObj);
  if (Key* key = Find(eventKey)) {
    const auto found = std::ranges::find(key->handles, handle);
    if (found != key->handles.end()) key->handles.erase(found);
  }
}

void EventMgr::RemoveEvent(std::string_view eventKey) {
  const std::lock_guard lock(syncObj);
  for (std::size_t i = 0; i < eventDic.size(); ++i) {
    if (eventDic[i].isUsed && eventDic[i].name == eventKey) {
      eventDic[i].isUsed = false;
      eventDic[i].handles.clear();
      freeSlots.push_back(i);
    }
  }
}

void EventMgr::RemoveAllEvent() {
  const std::lock_guard lock(syncObj);
  eventDic.clear();
  freeSlots.clear();
}

void EventMgr::DispatchEvent(std::string_view eventKey, int nType, const EventArgs& args) {
  std::unique_lock lock(syncObj);
  if (const Key* key = Find(eventKey)) {
    const std::string name = key->name;
    lock.unlock();
    return DoDispatchEvent(name, nType, args);
  }
  std::vector<std::string> longerKeys;  // that contain this one
  for (const Key& key : eventDic) {
    if (key.isUsed && key.name.find(eventKey) != key.name.npos) longerKeys.push_back(key.name);
  }
  lock.unlock();
  for (const std::string& name : longerKeys) DoDispatchEvent(name, nType, args);
}

bool EventMgr::HasHandlers(std::string_view eventKey) {
  const std::lock_guard lock(syncObj);
  return std::ranges::any_of(eventDic, [&](const Key& key) {
    return key.isUsed && !key.handles.empty() && key.name.find(eventKey) != key.name.npos;
  });
}

void EventMgr::DoDispatchEvent(const std::string& eventKey, int nType, const EventArgs& args) {
  // A handler may change the list. New handlers are still called. But if a handler removes itself, the next handler
  // moves into its place and misses this event.
  for (std::size_t i = 0;; ++i) {
    std::unique_lock lock(syncObj);
    const Key* key = Find(eventKey);
    if (!key || i >= key->handles.size()) return;
    const EventHandle handle = key->handles[i];
    lock.unlock();  // otherwise two threads in handlers of two buses could wait for each other
    try {
      handle(eventKey, nType, args);
    } catch (...) { ReportFailure(eventKey.c_str()); }
  }
}
