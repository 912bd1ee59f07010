// Dates and spans as the game shows them. Its clock runs in one time zone for all players, whatever the device's.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/date_time.h"

class TimeUtil {
 public:
  static DateTime Date1970();  // the start of Unix time on the game's clock

  static DateTime GetDataTimeByTimestamp(int64_t seconds);
  static int64_t GetTimestampByDataTime(DateTime date);
  static int64_t GetTimestamp(DateTime date);  // milliseconds; reads the date as UTC+8, always
  static int64_t GetLocationTimeStamp();       // the Unix time now

  static std::string ConvertSecsToTime(int seconds);          // 01:02:05, without whole days
  static std::string ConvertSecsToTimeString(int seconds);    // 25:01:01
  static std::string ConvertSecsToTimeStringCN(int seconds);  // with words for the units, from the game's texts
  static inline std::string (*unitText)(int id) = nullptr;    // which the game's data bring with them

  // --- nothing here calls these
  static int TimeZoneSeconds();  // UTC+8 at first
  static void SetTimeZoneSeconds(int seconds);
  static int64_t GetDateTimeSpan(DateTime one, DateTime other);  // ticks, never negative
  static std::string GetDateString(DateTime date, bool time, bool year);
  static DateTime GetDataTimeByString(std::string_view text);  // "2024:03:05 09:07:00" anywhere in it, else zero
  // Days are told by their number in the year alone.
  static std::string ConvertTimestampToDateString(int64_t timestamp, std::string_view today, std::string_view yesterday,
                                                  std::string_view tomorrow, int64_t now = 0);  // 0: the device's now
};
