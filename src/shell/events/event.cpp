#include "shell/events/event.h"

#include "platform/failure.h"
#include "shell/events/event_arg.h"

// All headers with events, except for those of the demonstrations. If two keys have the same number, this file doesn't
// compile.
#include "shell/events/battle.h"
#include "shell/events/effects.h"
#include "shell/events/hud.h"
#include "shell/events/network.h"
#include "shell/events/reports.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "shell/events/views.h"
#include "shell/events/windows.h"

void BaseEvent::ThrowWrongEvent(const std::type_info& wanted) const {
  throw Failure(ClassName(typeid(*this)) + " is no " + ClassName(wanted));
}

void EventArg::ThrowWrongKind(const std::type_info& wanted) {
  throw Failure(std::string("an event's argument is no ") + wanted.name());
}
