#include "shell/events/event.h"

#include "platform/failure.h"
#include "shell/events/event_arg.h"

void BaseEvent::ThrowOtherEvent(const std::type_info& wanted) const {
  throw Failure(ClassName(typeid(*this)) + " is no " + ClassName(wanted));
}

void EventArg::ThrowWrongKind(const std::type_info& wanted) {
  throw Failure(std::string("an event's argument is no ") + wanted.name());
}
