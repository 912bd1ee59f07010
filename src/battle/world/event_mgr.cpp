#include "battle/world/event_mgr.h"

#include <algorithm>

EventMgr::Key* EventMgr::Find(std::string_view eventKey) {
  for (Key& key : eventDic) {
    if (key.used && key.name == eventKey) return &key;
  }
  return nullptr;
}

void EventMgr::AddEvent(std::string_view eventKey, EventHandle handle) {
  const std::lock_guard lock(syncObj);
  Key* key = Find(eventKey);
  if (!key && freeSlots.empty()) {
    key = &eventDic.emplace_back(Key{std::string(eventKey), {}});
  } else if (!key) {
    key = &eventDic[freeSlots.back()];
    freeSlots.pop_back();
    *key = {std::string(eventKey), {}};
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
    if (eventDic[i].used && eventDic[i].name == eventKey) {
      eventDic[i].used = false;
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
  std::vector<std::string> longer;  // keys that contain this one
  for (const Key& key : eventDic) {
    if (key.used && key.name.find(eventKey) != key.name.npos) longer.push_back(key.name);
  }
  lock.unlock();
  for (const std::string& name : longer) DoDispatchEvent(name, nType, args);
}

bool EventMgr::HasHandlers(std::string_view eventKey) {
  const std::lock_guard lock(syncObj);
  return std::ranges::any_of(eventDic, [&](const Key& key) {
    return key.used && !key.handles.empty() && key.name.find(eventKey) != key.name.npos;
  });
}

void EventMgr::DoDispatchEvent(const std::string& eventKey, int nType, const EventArgs& args) {
  // Handlers may change the list meanwhile. A handler that is added is still called. If one removes itself, the next
  // one moves into its place and misses this event.
  for (std::size_t i = 0;; ++i) {
    std::unique_lock lock(syncObj);
    const Key* key = Find(eventKey);
    if (!key || i >= key->handles.size()) return;
    const EventHandle handle = key->handles[i];
    lock.unlock();  // during the call, two threads in handlers of two buses could wait for each other
    try {
      handle(eventKey, nType, args);
    } catch (...) { ReportFailure(eventKey.c_str()); }
  }
}
