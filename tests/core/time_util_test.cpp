/*
 * Checks the conversion between timestamps in seconds since 1970 and the game's clock, and the
 * texts for dates and durations. The time zone is a setting shared by the whole process, and
 * several tests rely on UTC+8.
 */
#include "core/time/time_util.h"

#include <gtest/gtest.h>

#include "support/config.h"

// The game's clock shows the time of UTC+8 to all players.
TEST(TimeUtil, ConvertsTimestampsToTheGamesClockAndBack) {
  const DateTime start = DateTime::Of(1970, 1, 1, 8);  // 0:00 in UTC
  EXPECT_EQ(TimeUtil::GetDataTimeByTimestamp(0), start);
  EXPECT_EQ(TimeUtil::GetTimestampByDataTime(start), 0);
  // This number doesn't fit into 32 signed bits, so a narrower type on the way would show.
  EXPECT_EQ(TimeUtil::GetTimestampByDataTime(TimeUtil::GetDataTimeByTimestamp(4'000'000'000)), 4'000'000'000);
  // A server may send any number. The calendar ends with the year 9999.
  EXPECT_EQ(TimeUtil::GetDataTimeByTimestamp(INT64_MAX).GetParts().year, 9999);
  EXPECT_EQ(TimeUtil::GetDataTimeByTimestamp(INT64_MIN).GetParts().year, 1);
}

TEST(TimeUtil, GetTimestampIsInMillisecondsAndIgnoresTheTimeZone) {
  const DateTime start = DateTime::Of(1970, 1, 1, 8);
  constexpr int utc = 0, usualZone = 8 * 3600;
  // UTC+8 comes last, so the usual zone is in force again for the tests that follow. The date for
  // timestamp 0 moves with the zone, but GetTimestamp() gives 1000 in both.
  for (const int zone : {utc, usualZone}) {
    TimeUtil::SetTimeZoneSeconds(zone);
    EXPECT_EQ(TimeUtil::GetDataTimeByTimestamp(0), DateTime::Of(1970, 1, 1).AddSeconds(zone));
    EXPECT_EQ(TimeUtil::GetTimestamp(start.AddSeconds(1)), 1000);
  }
}

TEST(TimeUtil, WritesDurations) {
  EXPECT_EQ(TimeUtil::ConvertSecsToTime(3725), "01:02:05");
  constexpr int hours25 = 25 * 3600;
  EXPECT_EQ(TimeUtil::ConvertSecsToTime(hours25), "25:00:00");
  EXPECT_EQ(TimeUtil::ConvertSecsToTimeString(hours25 + 61), "25:01:01");
  EXPECT_EQ(TimeUtil::ConvertSecsToTimeString(65), "0:01:05");
}

TEST(TimeUtil, FindsADateInATextAndWritesIt) {
  const DateTime date = TimeUtil::GetDataTimeByString("at 2024:03:05 09:07:00.");
  EXPECT_EQ(TimeUtil::GetDateString(date, /*time=*/true, /*year=*/true), "2024年3月5日 09:07");
  EXPECT_EQ(TimeUtil::GetDateString(date, /*time=*/false, /*year=*/false), "3月5日");
  EXPECT_EQ(TimeUtil::GetDataTimeByString("2024-03-05 09:07:00"), DateTime()) << "a date has : between its parts";
  EXPECT_ANY_THROW(TimeUtil::GetDataTimeByString("2024:13:05 09:07:00")) << "there is no month 13";
}

TEST(TimeUtil, NamesTheDaysAroundToday) {
  const int64_t now = TimeUtil::GetTimestampByDataTime(DateTime::Of(2024, 3, 5, 9, 7)), day = 86400;
  struct {
    int64_t days;  // from now
    const char* text;
  } cases[] = {{0, "today 09:07"},
               {-1, "yesterday 09:07"},
               {1, "tomorrow 09:07"},
               {-2, "2024.3.3 09:07"},
               {-366, "2023.3.5 09:07"}};
  // The current time is passed in, so the result doesn't depend on the day of the run. 366 days
  // lead back to the same date, since 29 February 2024 lies between.
  for (const auto& [days, text] : cases) {
    EXPECT_EQ(TimeUtil::ConvertTimestampToDateString(now + days * day, "today", "yesterday", "tomorrow", now), text);
  }
}

TEST(TimeUtil, LeavesOutDaysHoursAndMinutesThatAreZero) {
  LoadConfig("[CommonText]\niID sCN_Notes\n1700165 d\n1700166 h\n1700167 m\n1700168 s\n");  // the words for the units
  // Seconds are written even if they are 0. Hours have no leading zero, unlike the other units:
  // 90061 = 86400 + 3600 + 60 + 1 gives 01d1h01m01s.
  EXPECT_EQ(TimeUtil::ConvertSecsToTimeStringCN(65), "01m05s");
  EXPECT_EQ(TimeUtil::ConvertSecsToTimeStringCN(3600), "1h00s");
  EXPECT_EQ(TimeUtil::ConvertSecsToTimeStringCN(90061), "01d1h01m01s");
}
