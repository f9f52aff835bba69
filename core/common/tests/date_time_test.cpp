/*
 * Pins down how instants convert between text, Unix milliseconds, julian days, OLE dates, FILETIME
 * ticks and time_t. Unix milliseconds are the common measure: known values fix each scale, and
 * random instants then travel through the scales and back. Dates up to 1582-10-04 follow the
 * Julian calendar and dates from 1582-10-15 the Gregorian one, with nothing between them.
 */
#include "core/common/date_time.h"

#include "core/common/exception.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace Vorl_runtimecore::Common {
namespace {

using namespace std::chrono_literals;

TEST(Date_time, reads_and_writes_known_instants) {
    // From `date -u -d TEXT +%s`, which knows only the Gregorian calendar.
    const std::pair<const char*, std::int64_t> cases[] = {
        {"1970-01-01T00:00:00.000000", 0},
        {"1970-01-01T00:00:01.001000", 1001},
        {"1969-12-31T23:59:59.999000", -1},
        {"2000-01-09T05:48:48.000000", 947396928000},
        {"2000-02-29T12:00:00.000000", 951825600000},
        {"1900-03-01T00:00:00.000000", -2203891200000},
        {"1583-01-01T00:00:00.000000", -12212553600000},
        {"1582-10-15T00:00:00.000000", -12219292800000},
        {"1582-10-04T23:59:59.999000", -12219292800001}, // the millisecond before
        {"9999-12-31T23:59:59.999000", 253402300799999},
    };
    // Both directions are checked, so each text must be exactly what to_string writes, with six
    // decimals of which the last three are zero.
    for (const auto& [text, milliseconds] : cases) {
        EXPECT_EQ(Date_time::from_string(text).to_unix_milliseconds(), milliseconds) << text;
        EXPECT_EQ(Date_time::from_unix_milliseconds(milliseconds).to_string(), text);
    }
}

// Years before 1 are counted astronomically, with a year 0, and the julian day starts at noon. Day
// 0 is therefore noon on 1 January of the year -4712, and a value ending in .5 is a midnight.
TEST(Date_time, converts_julian_days_in_both_calendars) {
    // Meeus, "Astronomical Algorithms", chapter 7.
    const std::pair<const char*, double> cases[] = {
        {"1957-10-04T19:26:24.000000", 2436116.31}, {"1600-12-31T00:00:00.000000", 2305812.5},
        {"0837-04-10T07:12:00.000000", 2026871.8},  {"0333-01-27T12:00:00.000000", 1842713.0},
        {"-123-12-31T00:00:00.000000", 1676496.5},
    };
    for (const auto& [text, julian_day] : cases) {
        EXPECT_EQ(Date_time::from_julian_date(julian_day).to_string(), text);
        EXPECT_DOUBLE_EQ(Date_time::from_string(text).to_julian_date(), julian_day);
    }
    EXPECT_EQ(Date_time::from_julian_date(0).to_string(), "-4712-01-01T12:00:00.000000");
}

TEST(Date_time, loses_no_millisecond_there_and_back) {
    std::mt19937_64 random(1);
    // The lower bound is 0000-01-01 in the Julian calendar, two days before the Gregorian date of
    // that name; the upper one is the last whole millisecond of 9999.
    std::uniform_int_distribution<std::int64_t> years_0_to_9999(-62167392000000, 253402300799999);
    for (int i = 0; i < 50000; ++i) {
        const auto time = Date_time::from_unix_milliseconds(years_0_to_9999(random));
        const std::string text = time.to_string();
        ASSERT_EQ(Date_time::from_string(text), time) << text;
        // Near the year 9999 a julian day is about 5.37 million, where neighbouring doubles lie
        // roughly 0.08 ms apart. The millisecond survives only if the conversion rounds to the
        // nearest one instead of cutting off.
        ASSERT_EQ(Date_time::from_julian_date(time.to_julian_date()), time) << text;
        ASSERT_EQ(Date_time::from_ole(time.to_ole()), time) << text;
        ASSERT_EQ(Date_time::from_filetime(time.to_filetime()), time) << text;
    }
}

// Separators may be other characters, blanks may stand for leading zeros, and a zone suffix does
// not shift the time. Digits beyond the millisecond are cut off. Fields that are too large carry
// over: 2023-02-29 becomes 1 March, 24:00 makes it 2 March, and 60 seconds add a minute.
TEST(Date_time, reads_fields_by_position) {
    const std::pair<const char*, const char*> cases[] = {
        {"2024-05-06", "2024-05-06T00:00:00.000000"},
        {"2024/ 5/ 6 07.08", "2024-05-06T07:08:00.000000"},
        {"2024-05-06T07:08:09.5+02:00", "2024-05-06T07:08:09.500000"},
        {"2024-05-06T07:08:09.999999999Z", "2024-05-06T07:08:09.999000"},
        {"2023-02-29T24:00:60", "2023-03-02T00:01:00.000000"},
        {"2023-13-01", "2024-01-01T00:00:00.000000"},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(Date_time::from_string(text).to_string(), expected);
    EXPECT_EQ(Date_time::from_string(""), Date_time::from_string("0000-00-00"));
}

TEST(Date_time, refuses_what_is_no_instant) {
    for (const char* text :
         {"1582-10-05", "1582-10-14", "2000-01-01T00:00:nan", "2000-01-01T00:00:-1e99"})
        EXPECT_THROW(Date_time::from_string(text), Invalid_argument_exception) << text;
    // -1e12 days are about -8.6e19 ms, beyond the 64-bit range, so the check has to come before
    // the conversion to an integer.
    for (const double days : {std::nan(""), HUGE_VAL, -1e12}) {
        EXPECT_THROW(Date_time::from_julian_date(days), Invalid_argument_exception) << days;
        EXPECT_THROW(Date_time::from_ole(days), Invalid_argument_exception) << days;
    }
}

TEST(Date_time, rounds_seconds_up_within_the_day) {
    EXPECT_EQ(Date_time(1000ms).to_string(true), "1970-01-01T00:00:01.000000");
    EXPECT_EQ(Date_time(59001ms).to_string(true), "1970-01-01T00:01:00.000000");
    // -500 ms is 23:59:59.5; rounding up gives 24:00:00 on the same date instead of moving to the
    // next day.
    EXPECT_EQ(Date_time(-500ms).to_string(true), "1969-12-31T24:00:00.000000");
}

TEST(Date_time, writes_the_ends_of_its_range) {
    EXPECT_EQ(Date_time::max().to_string(), "292278994-08-17T07:12:55.807000"); // as `date -u`
    // The choice of calendar changes the date but not the time of day, so the ending holds in
    // either calendar.
    EXPECT_TRUE(Date_time::min().to_string().ends_with("T16:47:04.192000"));
}

TEST(Date_time, converts_the_other_time_scales) {
    EXPECT_EQ(Date_time::from_ole(25569), Date_time());
    // OLE day 0 is 1899-12-30. In a negative value the whole part counts days back while the
    // fraction still runs forward: -1.25 is the 29th plus a quarter of a day. That is why -0.25
    // and 0.25 name the same instant.
    EXPECT_EQ(Date_time::from_ole(-1.25).to_string(), "1899-12-29T06:00:00.000000");
    EXPECT_EQ(Date_time::from_ole(-0.25), Date_time::from_ole(0.25));
    EXPECT_EQ(Date_time::from_string("1899-12-29T06:00").to_ole(), -1.25);
    EXPECT_EQ(Date_time::from_string("1899-12-29").to_ole(), -1);

    EXPECT_EQ(Date_time::from_filetime(0).to_string(), "1601-01-01T00:00:00.000000");
    // A tick is 100 ns, so 10000 make a millisecond; a value 9999 ticks short of the epoch is
    // rounded up to it.
    EXPECT_EQ(Date_time::from_filetime(Date_time().to_filetime() - 9999), Date_time());
    EXPECT_LT(Date_time::from_filetime(INT64_MIN), Date_time::from_filetime(0));

    // One millisecond before the epoch gives second 0, not -1, so the conversion does not round
    // down.
    EXPECT_EQ(Date_time(-1ms).to_time_t(), 0);
    EXPECT_EQ(Date_time(-1000ms).to_time_t(), -1);
    EXPECT_LT(std::chrono::abs(Date_time::now() - Date_time::from_time_t(std::time(nullptr))),
              1min);

    // Halves round away from zero on both sides: 2.5 ms becomes 3 ms and -2.5 ms becomes -3 ms.
    EXPECT_EQ(Date_time::round_seconds_to_nearest_tick(0.0025), 3ms);
    EXPECT_EQ(Date_time::round_seconds_to_nearest_tick(-0.0025), -3ms);
}

TEST(Date_time, shifts_by_durations) {
    const Date_time noon = Date_time::from_string("2000-01-01T12:00:00");
    EXPECT_EQ((1s + noon + 1h - 2ms) - noon, 3'600'998ms);
}

} // namespace
} // namespace Vorl_runtimecore::Common
