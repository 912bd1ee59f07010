#include "platform/object.h"

#include <gtest/gtest.h>

#include "platform/failure.h"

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
