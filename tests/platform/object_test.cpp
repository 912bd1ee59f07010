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

struct ListedObject : Object {  // is deleted by a list, and counts that
  explicit ListedObject(DeletionList& deletionList) : Object(&deletionList) {}
  ~ListedObject() override { ++deletedCount; }
  static inline std::atomic<int> deletedCount = 0;
};

// The main thread of this test stands for a member function of the object: it goes on using `self`, and makes new Refs
// to it, while two other threads drop theirs.
TEST(References, AnObjectWithADeletionListStaysInMemoryWhileOtherThreadsDropIt) {
  constexpr int rounds = 5'000;
  ListedObject::deletedCount = 0;
  DeletionList deletionList;
  Ref<ListedObject> first, second;
  std::barrier allThreads(3);
  const auto dropInEachRound = [&](Ref<ListedObject>& ref) {
    for (int i = 0; i < rounds; ++i) {
      allThreads.arrive_and_wait();  // the main thread has created an object
      ref = nullptr;
      allThreads.arrive_and_wait();
    }
  };
  std::thread a(dropInEachRound, std::ref(first)), b(dropInEachRound, std::ref(second));
  int notEnded = 0, wronglyDeleted = 0;
  for (int i = 0; i < rounds; ++i) {
    ListedObject* const self = (first = second = Make<ListedObject>(deletionList)).Get();
    allThreads.arrive_and_wait();
    // Meanwhile, the other threads drop their Refs.
    Weak<ListedObject> weak;
    for (int calls = 0; calls < 20; ++calls) weak = Ref<ListedObject>(self);
    allThreads.arrive_and_wait();
    notEnded += bool(weak);

    // Each second object gets another Ref. So the list spares it now, and deletes it in the next round.
    const Ref<ListedObject> keptForThisRound(i % 2 ? self : nullptr);
    deletionList.DeleteAll();
    wronglyDeleted += ListedObject::deletedCount != (keptForThisRound ? i : i + 1);
  }
  a.join(), b.join();
  deletionList.DeleteAll();  // the object of the last round
  EXPECT_EQ(notEnded, 0);
  EXPECT_EQ(wronglyDeleted, 0);
}

TEST(HandlerList, CallsACallbackAsLongAsItsSubscriptionIsKept) {
  HandlerList<int> list;
  int sum = 0;
  Subscription kept = list.Subscribe([&](int value) { sum += value; });
  Subscription once;
  once = list.Subscribe([&, text = std::string(100, 'x')](int value) {
    once = nullptr;                   // unsubscribes itself
    sum += value * int(text.size());  // its own variables still exist
  });
  list(1);  // calls both: 1 + 100
  list(1);  // calls the first one
  EXPECT_EQ(sum, 102);
  kept = nullptr;
  list(1);
  EXPECT_EQ(sum, 102);
  EXPECT_TRUE(list.Empty());
}

}  // namespace
