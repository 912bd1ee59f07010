#include "battle/world/event_mgr.h"

#include <gmock/gmock.h>

#include <functional>

#include "platform/failure.h"
#include "support/failures.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct EventBus : testing::Test {
  struct Listener : Object {
    Listener(EventBus& test, std::string name) : test(test), name(std::move(name)) {}
    void OnEvent(const std::string& key, int, const EventArgs&) {
      test.events.push_back(name + ":" + key);
      if (const auto now = onEvent) now();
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
  std::vector<std::string> Dispatch(const char* key) {
    bus->DispatchEvent(key, 0);
    return std::exchange(events, {});
  }
  Ref<EventMgr> bus = Make<EventMgr>();
  std::vector<Ref<Listener>> all;
  std::vector<std::string> events;
};

TEST_F(EventBus, ReachesLongerKeysWhenNobodyHasRegisteredTheKey) {
  const auto first = Add("a", "Gone12"), second = Add("b", "Gone13");
  Add("c", "Other");
  EXPECT_THAT(Dispatch("Gone"), ElementsAre("a:Gone12", "b:Gone13"));
  EXPECT_THAT(Dispatch("Gone12"), ElementsAre("a:Gone12"));
  EXPECT_THAT(Dispatch("gone"), IsEmpty());

  bus->RemoveEvent("Gone12", {first.Get(), &Listener::OnEvent});  // the bus still knows the key
  EXPECT_THAT(Dispatch("Gone12"), IsEmpty());
  bus->RemoveEvent("Gone12");
  bus->RemoveEvent("Other");
  Add("d", "Gone14"), Add("e", "Gone15");  // they take the places of "Other" and "Gone12"
  EXPECT_THAT(Dispatch("Gone"), ElementsAre("e:Gone15", "b:Gone13", "d:Gone14"));

  second->onEvent = [&] { bus->RemoveEvent("Gone14"); };
  EXPECT_THAT(Dispatch("Gone"), ElementsAre("e:Gone15", "b:Gone13"));
}

TEST_F(EventBus, CallsHandlersThatAreAddedDuringTheEvent) {
  const auto a = Add("a", "Key"), b = Add("b", "Key");
  bus->AddEvent("Key", {a.Get(), &Listener::OnEvent});  // has no effect: it is there already
  Add("c", "Key");
  a->onEvent = [&] {
    a->onEvent = {};
    bus->RemoveEvent("Key", {a.Get(), &Listener::OnEvent});  // so b misses this event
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
