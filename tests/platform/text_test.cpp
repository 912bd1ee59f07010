#include "platform/text.h"

#include <gtest/gtest.h>

#include <limits>

#include "platform/date_time.h"
#include "platform/failure.h"

TEST(Format, ReplacesPlaceholdersByArguments) {
  const struct {
    std::string filled;
    const char* expected;
  } cases[] = {
      {Format("{1} of {0}, {{0}}", 3, "two"), "two of 3, {0}"},
      {Format("{0} {1} {2} {3}", true, 0.1f, 0.1, -0.5_fp), "True 0.1 0.1 -0.5"},
      {Format("{0} {1}", 999e12, 1e15), "999000000000000 1e+15"},  // numbers of the game are smaller
      {Format("{0} {1}", 1e-5, 1e-6), "0.00001 1e-06"},
      {Format("no placeholder", 1), "no placeholder"},
  };
  for (const auto& [filled, expected] : cases) EXPECT_EQ(filled, expected);
}

TEST(Format, FillsUpWithZerosOrRounds) {
  const struct {
    std::string filled;
    const char* expected;
  } cases[] = {
      {Format("{0:D2}:{1:d2}:{2:D3}", 5, 123, -7), "05:123:-007"},
      {Format("{0:F2} {1:F0} {2:F1}", 0, 1LL << 40, 0.0), "0.00 1099511627776 0.0"},
      // Halves are rounded away from zero, as players expect. The text of the number counts: the float 1.005f is a
      // little less than 1.005, and still gives 1.01.
      {Format("{0:F2} {0:f1} {0:00.00} {0:0}", 1.005f), "1.01 1.0 01.01 1"},
      {Format("{0:F0} {1:F0} {2:F1} {3:F1}", 2.5, -2.5, 0.25, 0.35f), "3 -3 0.3 0.4"},
  };
  for (const auto& [filled, expected] : cases) EXPECT_EQ(filled, expected);
}

TEST(Format, RefusesMalformedPlaceholders) {
  for (const char* malformed : {"{1}", "{", "}", "{x}", "{-1}", "{0:Q}", "{0:D-1}"}) {
    EXPECT_THROW(Format(malformed, 1), Failure) << malformed;
  }
  EXPECT_EQ(Format("{0:F50}", 1).size(), 52);
  EXPECT_THROW(Format("{0:F51}", 1), Failure);  // so many digits are a mistake
}

TEST(ParseNumber, AcceptsATextOnlyIfAllOfItIsANumber) {
  EXPECT_EQ(ParseInt(" +12\n"), 12);
  EXPECT_EQ(ParseInt("-2147483648"), std::numeric_limits<int>::min());
  EXPECT_EQ(ParseLong("2147483648"), 2147483648);
  for (const char* wrong : {"", "+", "+-1", "++1", "1 2", "0x1", "1.5", "2147483648"})
    EXPECT_FALSE(ParseInt(wrong)) << wrong;
  EXPECT_EQ(ParseFloat("1.5"), 1.5f);
  EXPECT_EQ(ParseFloat("1e-50"), 0.0f);  // the nearest float. But none is near 1e50
  for (const char* wrong : {"1,5", "1.5f", ".", "nan", "inf", "1e50", "0x1", "+ 1", "++5", "+-5"})
    EXPECT_FALSE(ParseFloat(wrong)) << wrong;
  EXPECT_EQ(ParseBool(" TRUE"), true);
  EXPECT_EQ(ParseBool("false"), false);
  EXPECT_FALSE(ParseBool("yes"));
}

// With other digits, battles would go on in another way.
TEST(ParseNumber, TakesTheNearestFloatForAFixedPointNumber) {
  EXPECT_EQ(ParseFP("0.1"), 0.1_fpf);
  EXPECT_NE(ParseFP("0.1"), 0.1_fp);
}

TEST(Utf, ConvertsTextsToUtf16AndBack) {
  EXPECT_EQ(ToUtf16("a中😀"), u"a中😀");
  EXPECT_EQ(ToUtf16("a中😀").size(), 4);  // the smiley needs two units
  EXPECT_EQ(ToUtf8(u"a中😀"), "a中😀");
}

TEST(Utf, ReplacesInvalidBytesAndUnitsAndKeepsTheRestOfTheText) {
  const std::string invalid[] = {
      "\xFF",              // no character begins with this byte
      "\xC0\x80",          // two bytes for a character that needs only one
      "\xE4\xB8",          // the third byte is missing
      "\xED\xA0\x80",      // half a pair of UTF-16
      "\xF5\x80\x80\x80",  // above the last character
  };
  for (const std::string& bytes : invalid) {
    const std::u16string text = ToUtf16("a" + bytes + "b");
    EXPECT_TRUE(text.starts_with(u"a\uFFFD")) << int(uint8_t(bytes[0]));
    EXPECT_TRUE(text.ends_with(u"\uFFFDb")) << int(uint8_t(bytes[0]));
  }
  const std::u16string halfPair(1, char16_t(0xD800));
  EXPECT_EQ(ToUtf8(halfPair + u"x"), "\uFFFDx");
}

TEST(DateTime, FormatsDates) {
  const DateTime date = DateTime::Of(2024, 2, 29, 9, 7, 5).AddSeconds(0.042);
  EXPECT_EQ(date.ToString("yyyy-MM-dd HH:mm:ss"), "2024-02-29 09:07:05");
  EXPECT_EQ(date.ToString("H:mm:ss:fff"), "9:07:05:042");
  EXPECT_EQ(date.ToString("r"), "Thu, 29 Feb 2024 09:07:05 GMT");
  EXPECT_EQ(date.GetParts().dayOfYear, 60);                    // 31 + 29
  EXPECT_EQ(DateTime().ToString("yyyy_MM_dd"), "0001_01_01");  // where the time begins
}

TEST(DateTime, RefusesDatesThatDoNotExist) {
  EXPECT_THROW(DateTime::Of(2023, 2, 29), Failure);     // not a leap year
  EXPECT_THROW(DateTime::Of(2024, 1, 1, 24), Failure);  // hour 24
}
