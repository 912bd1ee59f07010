// How an event travels: the payload, one of the structs in events.h, inside an object that is shared from the post to
// the end of its dispatch. Who keeps it longer keeps a Ref.
#pragma once

#include "platform/object.h"
#include "shell/events/event_ids.h"

class BaseEvent : public Object {
 public:
  virtual eFakeEventIdDefs EventKey() const = 0;

  template <class T>
  const T& As() const;  // throws when it is another event

  // For a pool, should there ever be one: nobody needs the event any more.
  bool IsAutoRecycle = false, IsReadyToRecycle = false;
  void TryToRecycle() {
    if (IsAutoRecycle) IsReadyToRecycle = true;
  }

 private:
  [[noreturn]] void ThrowOtherEvent(const std::type_info& wanted) const;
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
  if (typeid(*this) != typeid(EventOf<T>)) ThrowOtherEvent(typeid(T));
  return static_cast<const EventOf<T>*>(this)->payload;
}

// Where events come from: a new one each time.
struct FakeObjPoolMgr {
  template <class T>
  static Ref<BaseEvent> FetchAutoRecycleObj(T payload) {
    return Make<EventOf<T>>(std::move(payload));
  }
};
