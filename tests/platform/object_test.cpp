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

TEST(References, AWeakOneIsEmptyFromTheMomentOfTheEndAndARefStillReads) {
  const Ref<Thing> ref = Make<Thing>();
  const Weak<Thing> weak = ref;
  EXPECT_EQ(weak->value, 7);
  ref->End();
  EXPECT_FALSE(weak);
  EXPECT_TRUE(weak.Present());
  EXPECT_THROW((void)weak->value, MissingObject);
  EXPECT_EQ(ref->value, 7);
}

struct Waiting : Object {
  explicit Waiting(Leftovers& frame) : Object(&frame) {}
  ~Waiting() override { ++freed; }
  static inline std::atomic<int> freed = 0;
};

// As entities are: a call runs in one of them while other threads let go of it.
TEST(References, ACallMayOutliveItsObjectOnAnyThread) {
  constexpr int rounds = 5'000;
  Waiting::freed = 0;
  Leftovers frame;
  Ref<Waiting> first, second;
  std::barrier step(3);
  const auto letGo = [&](Ref<Waiting>& one) {
    for (int i = 0; i < rounds; ++i) {
      step.arrive_and_wait();
      one = nullptr;
      step.arrive_and_wait();
    }
  };
  std::thread a(letGo, std::ref(first)), b(letGo, std::ref(second));
  int survivors = 0, wrong = 0;
  for (int i = 0; i < rounds; ++i) {
    Waiting* const self = (first = second = Make<Waiting>(frame)).Get();
    step.arrive_and_wait();
    Weak<Waiting> known;
    for (int calls = 0; calls < 20; ++calls) known = Ref<Waiting>(self);
    step.arrive_and_wait();
    survivors += bool(known);
    const Ref<Waiting> kept(i % 2 ? self : nullptr);  // by an event, say: it stays for one more frame
    frame.Free();
    wrong += Waiting::freed != (kept ? i : i + 1);
  }
  a.join(), b.join();
  frame.Free();  // what the last round kept
  EXPECT_EQ(survivors, 0);
  EXPECT_EQ(wrong, 0);
}

TEST(HandlerList, WhoKeepsHisSubscriptionIsCalled) {
  HandlerList<int> list;
  int sum = 0;
  Subscription own, other = list.Listen([&](int value) { sum += value; });
  own = list.Listen([&, kept = std::string(100, 'x')](int value) {
    own = nullptr;  // while it runs
    sum += value * int(kept.size());
  });
  list(1);
  list(1);
  EXPECT_EQ(sum, 102);
  other = nullptr;
  list(1);
  EXPECT_EQ(sum, 102);
  EXPECT_TRUE(list.Empty());
}

}  // namespace
