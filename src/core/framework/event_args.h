// The arguments of the framework's events. A listener also gets the object that raised the event.
#pragma once

#include <any>
#include <string>
#include <vector>

struct TKEventArgs {  // of an event that has nothing more to tell
  virtual ~TKEventArgs() = default;
};

struct Event {
  std::string EventName;
  std::vector<std::any> Parameters;
};

struct EventRaiseEventArgs : TKEventArgs {
  explicit EventRaiseEventArgs(Event event) : RaisedEvent(std::move(event)) {}
  Event RaisedEvent;
};
