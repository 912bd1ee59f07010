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
      if (onEvent) onEvent();
    }
    EventBus& test;
    std::string name;
    std::function<void()> onEvent;
  };
  static EventHandle HandlerOf(const Ref<Listener>& listener) { return {listener.Get(), &Listener::OnEvent}; }
  Ref<Listener> Add(const std::string& name, const char* key) {
    const auto listener = Make<Listener>(*this, name);
    bus->AddEvent(key, HandlerOf(listener));
    all.push_back(listener);
    return listener;
  }
  std::vector<std::string> Dispatch(const char* key) {  // returns the calls
    constexpr int type = 0;                             // no handler of the game reads it
    bus->DispatchEvent(key, type);
    return std::exchange(calls, {});
  }
  Ref<EventMgr> bus = Make<EventMgr>();
  std::vector<Ref<Listener>> all;  // handlers don't keep their objects alive
  std::vector<std::string> calls;
};

// --- odd rules. They decide which objects hear of an event in a battle, so all devices of a team have to follow them,
// also those with an older client

TEST_F(EventBus, CallsTheHandlersOfAllKeysThatContainAnUnknownKey) {
  Add("a", "DivideBullet"), Add("b", "LastDivide"), Add("c", "Move");
  EXPECT_THAT(Dispatch("Divide"), ElementsAre("a:DivideBullet", "b:LastDivide"));
  EXPECT_THAT(Dispatch("divide"), IsEmpty());
  Add("d", "Divide");
  EXPECT_THAT(Dispatch("Divide"), ElementsAre("d:Divide"));  // the bus knows the key now
}

TEST_F(EventBus, KnowsAKeyWithoutHandlersUntilTheKeyItselfIsRemoved) {
  const auto a = Add("a", "Divide");
  Add("b", "LastDivide");
  bus->RemoveEvent("Divide", HandlerOf(a));
  EXPECT_THAT(Dispatch("Divide"), IsEmpty());
  bus->RemoveEvent("Divide");
  EXPECT_THAT(Dispatch("Divide"), ElementsAre("b:LastDivide"));
}

TEST_F(EventBus, PutsANewKeyInThePlaceOfTheLastRemovedOne) {
  Add("a", "Key1"), Add("b", "Key2"), Add("c", "Key3");
  bus->RemoveEvent("Key1");
  bus->RemoveEvent("Key3");
  Add("d", "Key4"), Add("e", "Key5");
  EXPECT_THAT(Dispatch("Key"), ElementsAre("e:Key5", "b:Key2", "d:Key4"));  // in the order of the places
}

TEST_F(EventBus, LeavesOutTheNextHandlerIfOneRemovesItself) {
  const auto a = Add("a", "Key");
  Add("b", "Key"), Add("c", "Key");
  a->onEvent = [&] { bus->RemoveEvent("Key", HandlerOf(a)); };  // b moves into the place of a
  EXPECT_THAT(Dispatch("Key"), ElementsAre("a:Key", "c:Key"));
  EXPECT_THAT(Dispatch("Key"), ElementsAre("b:Key", "c:Key"));
}

// --- handlers that are added, removed or fail

TEST_F(EventBus, CallsAHandlerOnceThatWasAddedTwice) {
  const auto a = Add("a", "Key");
  bus->AddEvent("Key", HandlerOf(a));
  EXPECT_THAT(Dispatch("Key"), ElementsAre("a:Key"));
}

TEST_F(EventBus, CallsHandlersThatAreAddedDuringTheEvent) {
  Add("a", "Key")->onEvent = [&] { Add("b", "Key"); };
  EXPECT_THAT(Dispatch("Key"), ElementsAre("a:Key", "b:Key"));
}

TEST_F(EventBus, CallsNoHandlersThatAreRemovedDuringTheEvent) {
  const auto a = Add("a", "Key1");
  Add("b", "Key1"), Add("c", "Key2");
  a->onEvent = [&] { bus->RemoveEvent("Key2"); };
  EXPECT_THAT(Dispatch("Key"), ElementsAre("a:Key1", "b:Key1"));
  a->onEvent = [&] { bus->RemoveAllEvent(); };
  EXPECT_THAT(Dispatch("Key1"), ElementsAre("a:Key1"));
  EXPECT_THAT(Dispatch("Key1"), IsEmpty());
}

TEST_F(EventBus, CallsTheOtherHandlersIfOneThrows) {
  Add("a", "Key")->onEvent = [] { throw Failure("broken listener"); };
  Add("b", "Key");
  EXPECT_THAT(Dispatch("Key"), ElementsAre("a:Key", "b:Key"));
  EXPECT_THAT(TakeFailures(), ElementsAre("Key: broken listener"));
}

}  // namespace
