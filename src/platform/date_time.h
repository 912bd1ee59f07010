// A moment of the calendar, without a time zone.
#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

struct DateTime {
  int64_t ticks = 0;  // 100 ns since the first day of year 1

  static constexpr int64_t ticksPerSecond = 10'000'000;
  static DateTime Now();  // local
  static DateTime UtcNow();
  static DateTime Of(int year, int month, int day, int hour = 0, int minute = 0, int second = 0);  // fails for no date
  static DateTime FromFileTime(int64_t fileTime);  // 100 ns since 1601, UTC

  struct Parts {  // Sunday is 0
    int year, month, day, hour, minute, second, millisecond, dayOfYear, dayOfWeek;
  };
  Parts Split() const;
  // Patterns of yyyy, MM, dd, HH, H, mm, ss, fff; "r" is the form that HTTP uses. Other signs stand for themselves.
  std::string ToString(std::string_view pattern) const;

  auto operator<=>(const DateTime&) const = default;
  DateTime AddSeconds(double seconds) const { return {ticks + int64_t(seconds * ticksPerSecond)}; }
};
