// The base of all events. An event is a struct with its data, such as LMEvent_AniPlay in views.h. It is posted to a
// bridge (shell/post.h), which delivers it inside an EventOf<LMEvent_AniPlay> to the listeners of its key.
#pragma once

#include "platform/object.h"

// The key of an event. Each header has the keys of its events in the namespace EventId. New keys begin at 186. Names
// with M2L_ mean "from the main core to the logic core", those with L2M_ the opposite, and N is the network core. But
// these are only names, and some are wrong: the bridge to which an event is posted decides where it goes.
enum class eFakeEventIdDefs {};

// The base of each event's struct. If two keys have the same number, event.cpp doesn't compile.
template <const eFakeEventIdDefs& key>
struct EventKey {
  static constexpr eFakeEventIdDefs Key = key;
  friend void IsTaken(std::integral_constant<eFakeEventIdDefs, key>) {}  // can be defined only once for each number
};

class BaseEvent : public Object {
 public:
  virtual eFakeEventIdDefs EventKey() const = 0;

  template <class T>
  const T& As() const;  // the event's data. Throws if this is another event

  // There is no pool of events. These members would tell it which events can be used again.
  bool IsAutoRecycle = false, IsReadyToRecycle = false;
  void TryToRecycle() {
    if (IsAutoRecycle) IsReadyToRecycle = true;
  }

 private:
  [[noreturn]] void ThrowWrongEvent(const std::type_info& wanted) const;
};

template <class T>
class EventOf final : public BaseEvent {
 public:
  explicit EventOf(T payload) : payload(std::move(payload)) {}
  eFakeEventIdDefs EventKey() const override { return T::Key; }
  const T payload;
};

template <class T>
const T& BaseEvent::As() const {
  if (typeid(*this) != typeid(EventOf<T>)) ThrowWrongEvent(typeid(T));
  return static_cast<const EventOf<T>*>(this)->payload;
}

// Makes an event object from its data. It comes from no pool, in spite of its name.
struct FakeObjPoolMgr {
  template <class T>
  static Ref<BaseEvent> FetchAutoRecycleObj(T payload) {
    return Make<EventOf<T>>(std::move(payload));
  }
};
