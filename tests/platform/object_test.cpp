#include "platform/object.h"

#include <gtest/gtest.h>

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

}  // namespace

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
