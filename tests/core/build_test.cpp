#include "core/config/build.h"

#include <gtest/gtest.h>

TEST(Build, ReadsAndWritesVersions) {
  struct {
    const char* name;
    int number;
  } cases[] = {{"1.2.3", 100200003}, {"1.2", 100200000},     {"", 0},
               {"1.x.3", 100000003}, {"1.2.3.4", 100200003}, {"22.0.0", -2094967296}};
  for (const auto& one : cases) EXPECT_EQ(Build::ResloveVersionNumber(one.name), one.number) << one.name;
  EXPECT_EQ(Build::ParseVersionName_IOS(100200003), "1.2.3");
  EXPECT_EQ(Build::ParseVersionPart(100200003, 100000000, 100000), 2);
}
