#include "battle/world/event_mgr.h"

#include <gmock/gmock.h>

#include <functional>

#include "platform/failure.h"
#include "support/failures.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct EventBus : testing::Test {
  // Notes each call as "name:key", and then runs onEvent.
  struct Listener : Object {
    Listener(EventBus& test, std::string name) : test(test), name(std::move(name)) {}
    void OnEvent(const std::string& key, int, const EventArgs&) {
      test.calls.push_back(name + ":" + key);
      if (const auto action = onEvent) action();  // a copy, since the action may replace itself
    }
    EventBus& test;
    std::string name;
    std::function<void()> onEvent;
  };
  Ref<Listener> Add(const std::string& name, const char* key) {
    const auto listener = Make<Listener>(*this, name);
    bus->AddEvent(key, {listener.Get(), &Listener::OnEvent});
    all.push_back(listener);
    return listener;
  }
  std::vector<std::string> Dispatch(const char* key) {  // returns the calls
    bus->DispatchEvent(key, 0);
    return std::exchange(calls, {});
  }
  Ref<EventMgr> bus = Make<EventMgr>();
  std::vector<Ref<Listener>> all;  // handlers don't keep their objects alive
  std::vector<std::string> calls;
};

TEST_F(EventBus, CallsTheHandlersOfLongerKeysIfItDoesNotKnowTheKey) {
  const auto a = Add("a", "Gone12"), b = Add("b", "Gone13");
  Add("c", "Other");
  EXPECT_THAT(Dispatch("Gone"), ElementsAre("a:Gone12", "b:Gone13"));
  EXPECT_THAT(Dispatch("Gone12"), ElementsAre("a:Gone12"));
  EXPECT_THAT(Dispatch("gone"), IsEmpty());

  // Without handlers, the bus still knows a key, until the key itself is removed.
  bus->RemoveEvent("Gone12", {a.Get(), &Listener::OnEvent});
  EXPECT_THAT(Dispatch("Gone12"), IsEmpty());
  bus->RemoveEvent("Gone12");

  // New keys take the places of removed ones, the last removed first. Handlers are called in the order of the places.
  bus->RemoveEvent("Other");
  Add("d", "Gone14"), Add("e", "Gone15");
  EXPECT_THAT(Dispatch("Gone"), ElementsAre("e:Gone15", "b:Gone13", "d:Gone14"));

  b->onEvent = [&] { bus->RemoveEvent("Gone14"); };  // so the event doesn't reach d
  EXPECT_THAT(Dispatch("Gone"), ElementsAre("e:Gone15", "b:Gone13"));
}

TEST_F(EventBus, CallsHandlersThatAreAddedDuringTheEvent) {
  const auto a = Add("a", "Key"), b = Add("b", "Key");
  bus->AddEvent("Key", {a.Get(), &Listener::OnEvent});  // has no effect: the key has this handler already
  Add("c", "Key");
  a->onEvent = [&] {
    a->onEvent = {};
    bus->RemoveEvent("Key", {a.Get(), &Listener::OnEvent});  // b moves into the place of a, and misses this event
    Add("d", "Key");
    throw Failure("broken listener");
  };
  EXPECT_THAT(Dispatch("Key"), ElementsAre("a:Key", "c:Key", "d:Key"));
  EXPECT_EQ(TakeFailures().size(), 1u);

  b->onEvent = [&] { bus->RemoveAllEvent(); };
  EXPECT_THAT(Dispatch("Key"), ElementsAre("b:Key"));
  EXPECT_THAT(Dispatch("Key"), IsEmpty());
}

}  // namespace
