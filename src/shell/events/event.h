// How an event travels: the payload, one of the structs in the headers beside this one, inside an object that is shared
// from the post to the end of its dispatch. Who keeps it longer keeps a Ref.
#pragma once

#include "platform/object.h"

// The keys, EventId::..., stand with their events, so that a new one touches only who works with its subject. New ones
// begin at 186. M2L_ is main to logic, L2M_ logic to main and so on, but only as a name: the bridge that an event is
// posted to decides where it goes.
enum class eFakeEventIdDefs {};

template <const eFakeEventIdDefs& key>
struct EventKey {
  static constexpr eFakeEventIdDefs Key = key;
  friend void IsTaken(std::integral_constant<eFakeEventIdDefs, key>) {}  // a second key of this number does not build
};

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
