// What the framework's events tell their listeners, next to who raised them.
#pragma once

#include <any>
#include <string>
#include <vector>

struct TKEventArgs {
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
