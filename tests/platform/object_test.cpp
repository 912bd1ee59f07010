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

// A member function of an object may make a new Ref to it, although the last one is gone.
TEST(DeletionList, SparesAnObjectThatHasARefAgain) {
  ListedObject::deletedCount = 0;
  DeletionList deletionList;
  Ref<ListedObject> ref = Make<ListedObject>(deletionList);
  ListedObject* const self = ref.Get();
  ref = nullptr;
  EXPECT_FALSE(self->StillExists());  // it has ended, and only its memory is left
  ref = Ref(self);
  deletionList.DeleteAll();
  EXPECT_EQ(ListedObject::deletedCount, 0);
  ref = nullptr;
  deletionList.DeleteAll();
  EXPECT_EQ(ListedObject::deletedCount, 1);
}

// The main thread of this test stands for a member function of the object: it goes on using `self`, and makes new Refs
// to it, while two other threads drop theirs.
TEST(DeletionList, KeepsAnObjectInMemoryWhileOtherThreadsDropIt) {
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
  int notEnded = 0, wronglyDeleted = 0, notDeleted = 0;  // the rounds in which that has happened
  for (int i = 0; i < rounds; ++i) {
    ListedObject* const self = (first = second = Make<ListedObject>(deletionList)).Get();
    allThreads.arrive_and_wait();
    // Meanwhile, the other threads drop their Refs.
    Weak<ListedObject> weak;
    for (int calls = 0; calls < 20; ++calls) weak = Ref<ListedObject>(self);
    allThreads.arrive_and_wait();
    notEnded += bool(weak);

    // As long as there is another Ref, the list spares the object.
    Ref<ListedObject> kept(self);
    deletionList.DeleteAll();
    wronglyDeleted += ListedObject::deletedCount != i;
    kept = nullptr;
    deletionList.DeleteAll();
    notDeleted += ListedObject::deletedCount != i + 1;
  }
  a.join(), b.join();
  EXPECT_EQ(notEnded, 0);
  EXPECT_EQ(wronglyDeleted, 0);
  EXPECT_EQ(notDeleted, 0);
}

TEST(HandlerList, CallsACallbackAsLongAsItsSubscriptionIsKept) {
  HandlerList<int> list;
  int sum = 0;
  Subscription subscription = list.Subscribe([&](int value) { sum += value; });
  list(1);
  list(2);
  EXPECT_EQ(sum, 3);
  EXPECT_FALSE(list.Empty());
  subscription = nullptr;
  list(4);
  EXPECT_EQ(sum, 3);
  EXPECT_TRUE(list.Empty());
}

TEST(HandlerList, ACallbackMayEndItsOwnSubscription) {
  HandlerList<> list;
  std::string received;
  Subscription once;
  once = list.Subscribe([&, owned = std::string("a text that is too long to be stored in the string itself")] {
    once = nullptr;
    received += owned;  // the callback's own variables still exist
  });
  list();
  list();
  EXPECT_EQ(received, "a text that is too long to be stored in the string itself");  // a single call
}

}  // namespace
