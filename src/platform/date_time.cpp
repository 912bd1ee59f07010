#include "platform/date_time.h"

#include <chrono>

#include "platform/clock.h"
#include "platform/failure.h"
#include "platform/text.h"

namespace {

constexpr int64_t ticksPerDay = 86'400 * DateTime::ticksPerSecond;
constexpr int daysTo1970 = 719'162;  // from January 1 of year 1

}  // namespace

DateTime DateTime::UtcNow() { return {Clock::Get().UtcTicks()}; }

DateTime DateTime::Now() {
  const int64_t utc = Clock::Get().UtcTicks();
  return {utc + Clock::Get().UtcOffsetTicks(utc)};
}

DateTime DateTime::Of(int year, int month, int day, int hour, int minute, int second) {
  const std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(unsigned(month)),
                                         std::chrono::day(unsigned(day))};
  const bool isDate = date.ok() && year >= 1 && year <= 9999;
  const bool isTime = hour >= 0 && hour <= 23 && minute >= 0 && minute <= 59 && second >= 0 && second <= 59;
  if (!isDate || !isTime) throw Failure("no such date or time");
  const int64_t days = daysTo1970 + std::chrono::sys_days(date).time_since_epoch().count();
  return {days * ticksPerDay + (hour * 3600 + minute * 60 + second) * ticksPerSecond};
}

DateTime DateTime::FromFileTime(int64_t fileTime) { return {Of(1601, 1, 1).ticks + fileTime}; }

DateTime::Parts DateTime::GetParts() const {
  const int64_t ticksOfDay = ticks % ticksPerDay, secondsOfDay = ticksOfDay / ticksPerSecond;
  const std::chrono::sys_days day{std::chrono::days(ticks / ticksPerDay - daysTo1970)};
  const std::chrono::year_month_day date(day);
  const auto newYear = std::chrono::sys_days(date.year() / 1 / 1);
  return {.year = int(date.year()),
          .month = int(unsigned(date.month())),
          .day = int(unsigned(date.day())),
          .hour = int(secondsOfDay / 3600),
          .minute = int(secondsOfDay / 60 % 60),
          .second = int(secondsOfDay % 60),
          .millisecond = int(ticksOfDay % ticksPerSecond / 10'000),
          .dayOfYear = int((day - newYear).count()) + 1,
          .dayOfWeek = int(std::chrono::weekday(day).c_encoding())};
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
    std::size_t count = 1;  // how often the letter is repeated
    while (i + count < pattern.size() && pattern[i + count] == letter) ++count;
    const auto appendNumber = [&](int number) { text += TextArg(number).Format("D" + std::to_string(count)); };
    switch (letter) {
      case 'y': appendNumber(parts.year); break;
      case 'M': appendNumber(parts.month); break;
      case 'd': appendNumber(parts.day); break;
      case 'H': appendNumber(parts.hour); break;
      case 'm': appendNumber(parts.minute); break;
      case 's': appendNumber(parts.second); break;
      case 'f': appendNumber(parts.millisecond); break;
      default: text.append(count, letter);
    }
    i += count;
  }
  return text;
}
