#include "shell/events/event.h"

#include "platform/failure.h"

void BaseEvent::ThrowOtherEvent(const std::type_info& wanted) const {
  throw Failure(ClassName(typeid(*this)) + " is no " + ClassName(wanted));
}
