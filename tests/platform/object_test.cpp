#include "platform/object.h"

#include <gtest/gtest.h>

#include <barrier>
#include <thread>

#include "platform/failure.h"
#include "platform/handler.h"

namespace {

struct Thing : Object {
  using Object::End;
  int value = 7;
};

TEST(References, WhenAnObjectEndsAWeakIsEmptyAndARefCanStillRead) {
  const Ref<Thing> ref = Make<Thing>();
  const Weak<Thing> weak = ref;
  EXPECT_EQ(weak->value, 7);
  ref->End();
  EXPECT_FALSE(weak);
  EXPECT_TRUE(weak.WasSet());
  EXPECT_THROW((void)weak->value, MissingObject);
  EXPECT_EQ(ref->value, 7);
}

struct FreedLater : Object {
  explicit FreedLater(DeletionList& leftovers) : Object(&leftovers) {}
  ~FreedLater() override { ++freed; }
  static inline std::atomic<int> freed = 0;
};

// The main thread of this test stands for a member function of the object: it goes on using `self`, and makes new Refs
// to it, while two other threads drop theirs.
TEST(References, AnObjectWithLeftoversStaysInMemoryWhileOtherThreadsDropIt) {
  constexpr int rounds = 5'000;
  FreedLater::freed = 0;
  DeletionList leftovers;
  Ref<FreedLater> first, second;
  std::barrier step(3);
  const auto drop = [&](Ref<FreedLater>& one) {
    for (int i = 0; i < rounds; ++i) {
      step.arrive_and_wait();
      one = nullptr;
      step.arrive_and_wait();
    }
  };
  std::thread a(drop, std::ref(first)), b(drop, std::ref(second));
  int notEnded = 0, wronglyFreed = 0;
  for (int i = 0; i < rounds; ++i) {
    FreedLater* const self = (first = second = Make<FreedLater>(leftovers)).Get();
    step.arrive_and_wait();
    Weak<FreedLater> known;
    for (int calls = 0; calls < 20; ++calls) known = Ref<FreedLater>(self);
    step.arrive_and_wait();
    notEnded += bool(known);
    const Ref<FreedLater> kept(i % 2 ? self : nullptr);  // each second object is freed one round later
    leftovers.DeleteAll();
    wronglyFreed += FreedLater::freed != (kept ? i : i + 1);
  }
  a.join(), b.join();
  leftovers.DeleteAll();  // the last one that was kept
  EXPECT_EQ(notEnded, 0);
  EXPECT_EQ(wronglyFreed, 0);
}

TEST(HandlerList, CallsACallbackAsLongAsItsSubscriptionIsKept) {
  HandlerList<int> list;
  int sum = 0;
  Subscription own, other = list.Subscribe([&](int value) { sum += value; });
  own = list.Subscribe([&, text = std::string(100, 'x')](int value) {
    own = nullptr;  // the callback can still use what it owns
    sum += value * int(text.size());
  });
  list(1);  // calls both
  list(1);
  EXPECT_EQ(sum, 102);
  other = nullptr;
  list(1);
  EXPECT_EQ(sum, 102);
  EXPECT_TRUE(list.Empty());
}

}  // namespace
