/*
 * Converts between Unix seconds, DateTime ticks of 100 ns and texts. The offset in
 * ms_time_zone_second is added to the ticks themselves when a timestamp becomes a date, and
 * Date1970() contains it too, so the way back takes it off again. A date must therefore be
 * converted back under the offset it was made with. The texts of durations use plain division and
 * no clock.
 */
#include "core/time/time_util.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>

#include "platform/text.h"

namespace {

std::atomic<int> ms_time_zone_second = 28800;  // UTC+8

constexpr int64_t ticksPerDay = 86400 * DateTime::ticksPerSecond;
enum UnitWord { DayWord = 1700165, HourWord, MinuteWord, SecondWord };  // ids for TimeUtil::unitText

}  // namespace

int TimeUtil::TimeZoneSeconds() { return ms_time_zone_second; }
void TimeUtil::SetTimeZoneSeconds(int seconds) { ms_time_zone_second = seconds; }
DateTime TimeUtil::Date1970() { return GetDataTimeByTimestamp(0); }

DateTime TimeUtil::GetDataTimeByTimestamp(int64_t seconds) {
  constexpr int64_t first = -62'135'596'800, last = 253'402'300'799;  // year 1 to 9999; servers may send any number
  // The inner clamp keeps the sum from overflowing for huge numbers. The outer one keeps the
  // offset from leaving the range: the last second of 9999 stays as it is instead of moving 8
  // hours into the year 10000.
  seconds = std::clamp(std::clamp(seconds, first, last) + ms_time_zone_second, first, last);
  return {DateTime::Of(1970, 1, 1).ticks + seconds * DateTime::ticksPerSecond};
}
int64_t TimeUtil::GetTimestampByDataTime(DateTime date) {
  // Both ticks contain the offset, so it cancels out: in UTC+8, 08:00 on 1 January 1970 gives 0.
  return (date.ticks - Date1970().ticks) / DateTime::ticksPerSecond;
}
int64_t TimeUtil::GetDateTimeSpan(DateTime one, DateTime other) { return std::abs(one.ticks - other.ticks); }
// In ms since 1970, and always for a date in UTC+8, also if the game has another time zone.
int64_t TimeUtil::GetTimestamp(DateTime date) { return (date.ticks - DateTime::Of(1970, 1, 1, 8).ticks) / 10000; }
int64_t TimeUtil::GetLocationTimeStamp() {
  return (DateTime::UtcNow().ticks - DateTime::Of(1970, 1, 1).ticks) / DateTime::ticksPerSecond;
}

std::string TimeUtil::GetDateString(DateTime date, bool time, bool year) {
  const DateTime::Parts parts = date.GetParts();
  std::string text = year ? Format("{0}年", parts.year) : "";  // year, month and day, each before its sign
  text += Format("{0}月{1}日", parts.month, parts.day);
  return time ? text + Format(" {0:D2}:{1:D2}", parts.hour, parts.minute) : text;
}

std::string TimeUtil::ConvertSecsToTime(int seconds) {
  const auto twoDigits = [](int part) { return (part <= 9 ? "0" : "") + std::to_string(part); };
  return twoDigits(seconds / 3600) + ":" + twoDigits(seconds / 60 % 60) + ":" + twoDigits(seconds % 60);
}
std::string TimeUtil::ConvertSecsToTimeString(int seconds) {
  return Format("{0}:{1:d2}:{2:d2}", seconds / 3600, seconds / 60 % 60, seconds % 60);
}
// Days, hours and minutes are left out where they are 0, but the seconds stay: 86405 gives "01"
// and "05", each with its word.
std::string TimeUtil::ConvertSecsToTimeStringCN(int seconds) {
  const auto word = [](UnitWord id) { return unitText ? unitText(id) : ""; };
  const int days = seconds / 86400, hours = seconds / 3600 % 24, minutes = seconds / 60 % 60;
  std::string text;
  if (days >= 1) text += Format("{0:d2}", days) + word(DayWord);
  if (hours >= 1) text += Format("{0}", hours) + word(HourWord);
  if (minutes >= 1) text += Format("{0:d2}", minutes) + word(MinuteWord);
  return text + Format("{0:d2}", seconds % 60) + word(SecondWord);
}

std::string TimeUtil::ConvertTimestampToDateString(int64_t timestamp, std::string_view today,
                                                   std::string_view yesterday, std::string_view tomorrow, int64_t now) {
  const DateTime date = GetDataTimeByTimestamp(timestamp);
  const DateTime::Parts parts = date.GetParts();
  const int64_t nowTicks = (now != 0 ? GetDataTimeByTimestamp(now) : DateTime::Now()).ticks;
  // Both times are cut to whole days since the year 1 before subtracting, so midnights count and
  // not spans of 24 hours: 23:59 seen at 00:01 is already yesterday. The same date a year ago is
  // 365 or 366 days off and gets its full date.
  const int64_t daysFromNow = date.ticks / ticksPerDay - nowTicks / ticksPerDay;
  std::string day;
  if (daysFromNow == 0) {
    day = today;
  } else if (daysFromNow == -1) {
    day = yesterday;
  } else if (daysFromNow == 1) {
    day = tomorrow;
  } else {
    day = Format("{0}.{1}.{2}", parts.year, parts.month, parts.day);
  }
  return day + Format(" {0:00}:{1:00}", parts.hour, parts.minute);
}

DateTime TimeUtil::GetDataTimeByString(std::string_view text) {
  constexpr std::string_view pattern = "0000:00:00 00:00:00";  // 0: any digit
  // Tries one position after the other and takes the first match. A text shorter than the pattern
  // skips the loop.
  for (std::size_t start = 0; start + pattern.size() <= text.size(); ++start) {
    const std::string_view part = text.substr(start, pattern.size());
    bool isDate = true;
    for (std::size_t i = 0; i < part.size(); ++i) {
      isDate &= pattern[i] == '0' ? part[i] >= '0' && part[i] <= '9' : part[i] == pattern[i];
    }
    if (!isDate) continue;
    // The characters are known to be digits here, so ParseInt() has a value to dereference.
    const auto number = [&](std::size_t from, std::size_t length) { return *ParseInt(part.substr(from, length)); };
    return DateTime::Of(number(0, 4), number(5, 2), number(8, 2), number(11, 2), number(14, 2), number(17, 2));
  }
  return {};
}
