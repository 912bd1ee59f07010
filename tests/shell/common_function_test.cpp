#include "shell/app/common_function.h"

#include <gmock/gmock.h>

#include "platform/date_time.h"
#include "platform/failure.h"
#include "proto/enums.h"
#include "support/config.h"

TEST(CommonFunction, ChecksIdentityNumbers) {
  for (const char* const valid : {"11010519491231002X", "11010519491231002x", " 440524188001010014 "}) {
    EXPECT_TRUE(CommonFunction::IsIdNumbValid(valid)) << valid;
  }
  for (const auto& [wrong, reason] : std::map<std::string, const char*>{{"110105194912310021", "the check digit is X"},
                                                                        {"11010519491231002Y", "no check digit"},
                                                                        {"010105194912310026", "begins with 0"},
                                                                        {"100105194912310028", "no region 10"},
                                                                        {"110105194902300020", "30 February"},
                                                                        {"1101051949123100X", "too short"},
                                                                        {"1101051949123100-X", "not only digits"},
                                                                        {"", "empty"}}) {
    EXPECT_FALSE(CommonFunction::IsIdNumbValid(wrong)) << wrong << ": " << reason;
  }
}

TEST(CommonFunction, TellsTheAgeGroupFromAnIdentityNumber) {
  // A player belongs to the older group from the day after his birthday on.
  const DateTime today = DateTime::Of(2026, 5, 1);
  const std::pair<const char*, EN_AUTH_TYPE> cases[] = {
      {"20080430", EN_AUTH_ADULTS},    // since yesterday, older than 18 years
      {"20080501", EN_AUTH_MINORS},    // exactly 18 years old
      {"20100430", EN_AUTH_MINORS},    // older than 16 years
      {"20100501", EN_AUTH_CHILDREN},  // exactly 16 years old
      {"20180430", EN_AUTH_CHILDREN},  // older than 8 years
      {"20180501", EN_AUTH_INFANCY},   // exactly 8 years old
  };
  for (const auto& [birthday, ageGroup] : cases) {
    EXPECT_EQ(CommonFunction::IsIDNumberAdult(Format("110105{0}0021", birthday), today), ageGroup) << birthday;
  }
}

// A name has 6 to 18 characters: letters of any language, digits and underscores. The first one is a Latin letter.
TEST(CommonFunction, ChecksAccountNames) {
  for (const char* right :
       {"a12345", "Abcdefghijklmnop_9", "a晨风小石头", "a晨风小石头晨风小石头晨风小石头云雀", "aéßЯ٣あ"}) {
    EXPECT_TRUE(CommonFunction::IsInputAccountValid(right)) << right;
  }
  for (const char* wrong : {"a1234", "1abcde", "Abcdefghijklmnop_90", "abc def", "abc'--x", "", "晨风小石头云", "a晨风",
                            "a晨风，小石头", "abcde😀"}) {
    EXPECT_FALSE(CommonFunction::IsInputAccountValid(wrong)) << wrong;
  }
}

TEST(CommonFunction, ShortensLargeNumbers) {
  for (const auto& [number, text] : std::map<int64_t, const char*>{
           {-5000, "-5000"}, {999, "999"}, {1234, "1.23K"}, {1999999, "1.99M"}, {1000000000000, "1.00T"}}) {
    EXPECT_EQ(CommonFunction::GetUnitStr(number), text);
  }
}

TEST(CommonFunction, MeasuresTextsInChineseCharacters) {
  EXPECT_EQ(CommonFunction::GetStringLen("abcd"), 2);  // two Latin letters are as wide as a Chinese character
  EXPECT_EQ(CommonFunction::GetStringLen("a中b"), 2);
  EXPECT_EQ(CommonFunction::GetStringLen("abc"), 1);  // 1.5, rounded down
  EXPECT_EQ(CommonFunction::GetStringLen("ab?"), 2);  // a question mark counts as wide
}

TEST(CommonFunction, BreaksTextsAfterANumberOfCharacters) {
  EXPECT_EQ(CommonFunction::SplitStrToLines("0123456789", 4), "0123\n4567\n89");
  EXPECT_EQ(CommonFunction::SplitStrToLines("中文字", 2), "中文\n字");
  EXPECT_EQ(CommonFunction::SplitStrToLines("a😀b😀", 2), "a😀\nb😀");
  EXPECT_EQ(CommonFunction::SplitStrToLines("", 4), "");
}

TEST(CommonFunction, ReadsDropsOfTypeIdAndCount) {
  const auto drops = CommonFunction::ParseDropItemList("1;2001;5|2;3");
  ASSERT_EQ(drops.size(), 2);
  EXPECT_EQ(drops[0].iType, 1);
  EXPECT_EQ(drops[0].iID, 2001);
  EXPECT_EQ(drops[0].iCount, 5);
  EXPECT_EQ(drops[1].iType, 2);
  EXPECT_EQ(drops[1].iID, 3);
  EXPECT_EQ(drops[1].iCount, 1);  // if the count is missing
  EXPECT_THROW(CommonFunction::ParseDropItemOne("7"), Failure);
}

TEST(CommonFunction, FindsTheStartingWeaponOfAHerosLevel) {
  constexpr int hero = 7, defaultWeapon = 5, firstWeapon = 80001, secondWeapon = 80002;
  // sStrengthen: the row of each level in the second table. Level 3 has no weapon of its own.
  LoadConfig(R"(
[Character_Char]
iID sStrengthen
7   1;101|2;102|3;103
[Character_Strengthen]
iID iStrengthenWeaponID
101 80001
102 80002
103 0
)");
  for (const auto& [level, weapon] :
       {std::pair{0, defaultWeapon}, {1, firstWeapon}, {2, secondWeapon}, {3, secondWeapon}}) {
    EXPECT_EQ(CommonFunction::GetStrengthenWeaponID(hero, level, defaultWeapon), weapon) << level;
  }
}

TEST(CommonFunction, CalculatesPointsOfBezierCurves) {
  const std::vector<TSVector2> points = {{0, 0}, {4, 8}, {8, 0}};
  EXPECT_EQ(CommonFunction::Bezier(0.5_fp, points), (TSVector2{4, 4}));  // half as high as the point in the middle
  EXPECT_EQ(CommonFunction::Bezier(0, points), points[0]);
  EXPECT_EQ(CommonFunction::Bezier(1, points), points[2]);
}
