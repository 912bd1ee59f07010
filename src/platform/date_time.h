// A date and a time of day. It doesn't know its time zone: Now() returns local time, and UtcNow() returns UTC.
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
  // Throws a Failure for a date or time that doesn't exist, such as February 30.
  static DateTime Of(int year, int month, int day, int hour = 0, int minute = 0, int second = 0);
  static DateTime FromFileTime(int64_t fileTime);  // 100 ns since 1601

  struct Parts {
    int year, month, day, hour, minute, second, millisecond;
    int dayOfYear;  // 1 to 366
    int dayOfWeek;  // 0 to 6, from Sunday
  };
  Parts GetParts() const;
  // The pattern "yyyy-MM-dd H:mm:ss:fff" gives "2024-02-29 9:07:05:000". Each letter stands for a digit, so HH gives
  // 09. Other characters are copied. The pattern "r" gives the form of HTTP: "Thu, 29 Feb 2024 09:07:05 GMT".
  std::string ToString(std::string_view pattern) const;

  auto operator<=>(const DateTime&) const = default;  // both have to be local, or both UTC
  DateTime AddSeconds(double seconds) const { return {ticks + int64_t(seconds * ticksPerSecond)}; }
};
