// Dates and durations as the game shows them. Its clock has the same time zone for all players, UTC+8, and ignores that
// of the device. Timestamps are Unix seconds.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/date_time.h"

class TimeUtil {
 public:
  static DateTime Date1970();  // the start of Unix time on the game's clock

  static DateTime GetDataTimeByTimestamp(int64_t seconds);  // on the game's clock
  static int64_t GetTimestampByDataTime(DateTime date);     // the other way round
  static int64_t GetTimestamp(DateTime date);               // in ms, and always for a date in UTC+8
  static int64_t GetLocationTimeStamp();                    // now

  static std::string ConvertSecsToTime(int seconds);          // 01:02:05
  static std::string ConvertSecsToTimeString(int seconds);    // 25:01:01
  static std::string ConvertSecsToTimeStringCN(int seconds);  // 1h01m05s, with the game's words for the units
  // Returns a text of the game's data by its id: the words for the units. Null until the data are loaded.
  static inline std::string (*unitText)(int id) = nullptr;

  // --- nothing here calls these
  static int TimeZoneSeconds();  // how far the game's clock is ahead of UTC
  static void SetTimeZoneSeconds(int seconds);
  static int64_t GetDateTimeSpan(DateTime one, DateTime other);  // 100 ns, never negative
  static std::string GetDateString(DateTime date, bool time, bool year);
  // Finds a date like "2024:03:05 09:07:00" in the text; DateTime() if there is none.
  static DateTime GetDataTimeByString(std::string_view text);
  // "TODAY 09:07", with the caller's words for the three days, or "2024.3.5 09:07". It only compares the days' numbers
  // in their year, so the same day of another year counts as today.
  static std::string ConvertTimestampToDateString(int64_t timestamp, std::string_view today, std::string_view yesterday,
                                                  std::string_view tomorrow, int64_t now = 0);  // 0: the device's clock
};
