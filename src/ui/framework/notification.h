// Notifications tell the open windows that something has changed (CUIFrame::SendNotification).
#pragma once

#include <string>

#include "battle/world/event_mgr.h"
#include "platform/failure.h"
#include "shell/events/notify_strings.h"

template <class T>
concept NotificationEnum = std::is_enum_v<T>;
template <class T>
concept NotificationRecord = std::is_class_v<T> && !std::convertible_to<T, EventArg>;

// The content of a notification: an argument of an event, an enum, a record or a list.
//   CUIFrame::SendNotification(N::Mail::AddCheckMail, std::vector{3, 7});
//   notification.Body.As<std::vector<int>>()  // throws if the body has another type
class NotificationBody : public EventArg {
  template <class T>
  struct Value : Object {  // a record or a list: an EventArg can hold it only as an object
    explicit Value(T content) : content(std::move(content)) {}
    const T content;
  };

 public:
  using EventArg::EventArg;
  NotificationBody() = default;
  NotificationBody(EventArg argument) : EventArg(std::move(argument)) {}
  template <NotificationEnum T>
  NotificationBody(T number) : EventArg(int(number)) {}
  template <NotificationRecord T>
  NotificationBody(T content) : EventArg(Ref<Object>(Make<Value<T>>(std::move(content)))) {}

  template <NotificationEnum T>
  T As() const {
    return T(EventArg::As<int>());
  }
  template <std::convertible_to<EventArg> T>
  const T& As() const {
    return EventArg::As<T>();
  }
  template <class T>
  const T& As() const {
    const Value<T>* const found = Entity<Value<T>>();
    return found ? found->content : throw Failure("news bring no " + ClassName(typeid(T)));
  }
};

struct Notification {
  std::string Name;  // one of NotifyStrings
  NotificationBody Body;
};
