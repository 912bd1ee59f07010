#include "platform/text.h"

#include <gtest/gtest.h>

#include <limits>

#include "platform/date_time.h"
#include "platform/failure.h"

TEST(Text, FormatReplacesPlaceholdersAndRefusesMalformedOnes) {
  struct {
    std::string filled;
    const char* expected;
  } const cases[] = {
      {Format("{1} of {0}, {{0}}", 3, "two"), "two of 3, {0}"},
      {Format("{0} {1} {2}", true, 0.1f, 0.1), "True 0.1 0.1"},
      {Format("{0} {1} {2}", 1e15, 1e-6, -0.5_fp), "1e+15 1e-06 -0.5"},
      {Format("{0:D2}:{1:d2}:{2:D3}", 5, 123, -7), "05:123:-007"},
      // Halves are rounded away from zero.
      {Format("{0:F2} {0:f1} {0:00.00} {0:0}", 1.005f), "1.01 1.0 01.01 1"},
      {Format("{0:F0} {1:F0} {2:F1} {3:F1}", 2.5, -2.5, 0.25, 0.35f), "3 -3 0.3 0.4"},
      {Format("{0:F2} {1:F0} {2:F1}", 0, 1LL << 40, 0.0), "0.00 1099511627776 0.0"},
      {Format("no placeholder", 1), "no placeholder"},
  };
  for (const auto& [filled, expected] : cases) EXPECT_EQ(filled, expected);
  for (const char* malformed : {"{1}", "{", "}", "{x}", "{-1}", "{0:Q}", "{0:F500}", "{0:D-1}"}) {
    EXPECT_THROW(Format(malformed, 1), Failure) << malformed;
  }
}

TEST(Text, ParsesANumberOnlyIfTheWholeTextIsOne) {
  EXPECT_EQ(ParseInt(" +12\n"), 12);
  EXPECT_EQ(ParseInt("-2147483648"), std::numeric_limits<int>::min());
  EXPECT_EQ(ParseLong("2147483648"), 2147483648);
  EXPECT_EQ(ParseFloat("1.5"), 1.5f);
  EXPECT_EQ(ParseBool(" TRUE"), true);
  for (const char* wrong : {"", "+", "+-1", "++1", "1 2", "0x1", "1.5", "2147483648"})
    EXPECT_FALSE(ParseInt(wrong)) << wrong;
  EXPECT_EQ(ParseFloat("1e-50"), 0.0f);  // too small for a float
  for (const char* wrong : {"1,5", "1.5f", ".", "nan", "inf", "1e50", "0x1", "+ 1", "++5", "+-5"})
    EXPECT_FALSE(ParseFloat(wrong)) << wrong;
  EXPECT_FALSE(ParseBool("yes"));
  EXPECT_EQ(ParseFP("0.1"), 0.1_fpf);
}

TEST(Text, ConvertsToUtf16AndBackAndReplacesInvalidBytes) {
  EXPECT_EQ(ToUtf16("a中😀").size(), 4);  // the smiley needs two units
  EXPECT_EQ(ToUtf8(ToUtf16("a中😀")), "a中😀");
  const char* const invalid[] = {
      "\xFF",              // no character begins with this byte
      "\xC0\x80",          // two bytes for a character that needs only one
      "\xE4\xB8",          // the third byte is missing
      "\xED\xA0\x80",      // half a pair of UTF-16
      "\xF5\x80\x80\x80",  // above the last character
  };
  for (const char* const bytes : invalid) {
    EXPECT_TRUE(ToUtf8(ToUtf16(bytes)).starts_with("\uFFFD")) << int(uint8_t(bytes[0]));
  }
  const std::u16string halfPair(1, char16_t(0xD800));
  EXPECT_EQ(ToUtf8(halfPair + u"x"), "\uFFFDx");
}

TEST(DateTime, FormatsDatesAndRefusesThoseThatDoNotExist) {
  const DateTime date = DateTime::Of(2024, 2, 29, 9, 7, 5);
  EXPECT_EQ(date.ToString("yyyy-MM-dd HH:mm:ss"), "2024-02-29 09:07:05");
  EXPECT_EQ(date.ToString("H:mm:ss:fff"), "9:07:05:000");
  EXPECT_EQ(date.ToString("r"), "Thu, 29 Feb 2024 09:07:05 GMT");
  EXPECT_EQ(date.GetParts().dayOfYear, 60);  // 31 + 29
  EXPECT_EQ(DateTime().ToString("yyyy_MM_dd"), "0001_01_01");
  EXPECT_THROW(DateTime::Of(2023, 2, 29), Failure);     // not a leap year
  EXPECT_THROW(DateTime::Of(2024, 1, 1, 24), Failure);  // hour 24
}
