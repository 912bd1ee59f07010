#include "platform/date_time.h"

#include <chrono>

#include "platform/clock.h"
#include "platform/failure.h"
#include "platform/text.h"

namespace {

constexpr int64_t ticksPerDay = 86'400 * DateTime::ticksPerSecond;
constexpr int firstDay = -719'162;  // January 1 of year 1, in days from 1970

}  // namespace

DateTime DateTime::UtcNow() { return {Clock::Get().UtcTicks()}; }

DateTime DateTime::Now() {
  const int64_t utc = Clock::Get().UtcTicks();
  return {utc + Clock::Get().UtcOffsetTicks(utc)};
}

DateTime DateTime::Of(int year, int month, int day, int hour, int minute, int second) {
  const std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(unsigned(month)),
                                         std::chrono::day(unsigned(day))};
  if (!date.ok() || year < 1 || year > 9999 || hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 ||
      second > 59) {
    throw Failure("no such date or time");
  }
  const int64_t days = std::chrono::sys_days(date).time_since_epoch().count() - firstDay;
  return {days * ticksPerDay + (hour * 3600 + minute * 60 + second) * ticksPerSecond};
}

DateTime DateTime::FromFileTime(int64_t fileTime) { return {Of(1601, 1, 1).ticks + fileTime}; }

DateTime::Parts DateTime::GetParts() const {
  const int64_t days = ticks / ticksPerDay, rest = ticks % ticksPerDay, seconds = rest / ticksPerSecond;
  const std::chrono::sys_days date{std::chrono::days(days + firstDay)};
  const std::chrono::year_month_day parts(date);
  const auto newYear = std::chrono::sys_days(parts.year() / 1 / 1);
  return {int(parts.year()),
          int(unsigned(parts.month())),
          int(unsigned(parts.day())),
          int(seconds / 3600),
          int(seconds / 60 % 60),
          int(seconds % 60),
          int(rest % ticksPerSecond / 10'000),
          int((date - newYear).count()) + 1,
          int(std::chrono::weekday(date).c_encoding())};
}

std::string DateTime::ToString(std::string_view pattern) const {
  const Parts parts = GetParts();
  if (pattern == "r") {
    constexpr const char* days[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
    constexpr const char* months[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                      "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    return Format("{0}, {1:D2} {2} {3:D4} {4:D2}:{5:D2}:{6:D2} GMT", days[parts.dayOfWeek], parts.day,
                  months[parts.month - 1], parts.year, parts.hour, parts.minute, parts.second);
  }
  std::string text;
  for (std::size_t i = 0; i < pattern.size();) {
    const char letter = pattern[i];
    std::size_t count = 1;  // of this letter in a row
    while (i + count < pattern.size() && pattern[i + count] == letter) ++count;
    const std::string digits = "D" + std::to_string(count);
    switch (letter) {
      case 'y': text += TextArg(parts.year).Format(digits); break;
      case 'M': text += TextArg(parts.month).Format(digits); break;
      case 'd': text += TextArg(parts.day).Format(digits); break;
      case 'H': text += TextArg(parts.hour).Format(digits); break;
      case 'm': text += TextArg(parts.minute).Format(digits); break;
      case 's': text += TextArg(parts.second).Format(digits); break;
      case 'f': text += TextArg(parts.millisecond).Format(digits); break;
      default: text.append(count, letter);
    }
    i += count;
  }
  return text;
}
