/*
 * Checks the path from a zone's name through its switch code to its offsets, and separately the
 * reading of rule days. The expected offsets are pairs of standard offset and daylight-saving
 * amount, in seconds.
 */
#include "core/common/date_time.h"
#include "core/geodatabase/time_zones/rule_days.h"
#include "core/geodatabase/time_zones/time_zone_names.h"
#include "core/geodatabase/time_zones/time_zone_offsets.h"

#include <gtest/gtest.h>

namespace {

int instant_of(const char* text) {
    return int(Vorl_runtimecore::Common::Date_time::from_string(text).to_time_t());
}

using Offsets = std::pair<int, int>;

Offsets offsets_at(int switch_code, int instant) {
    // The -1 values reveal a call that leaves its outputs alone.
    Offsets offsets{-1, -1};
    get_offset_for_tz(switch_code, instant, offsets.first, offsets.second);
    return offsets;
}

TEST(Time_zones, NamesMatchExactly) {
    // A code is a position in the zone table, so these numbers have to be adapted when zones are
    // inserted or reordered.
    EXPECT_EQ(windows_string_to_switch_code("Eastern Standard Time"), 263);
    EXPECT_EQ(windows_string_to_switch_code("Pacific Standard Time (Mexico)"), 331);
    EXPECT_EQ(olson_string_to_switch_code("America/Caracas"), 407);
    EXPECT_EQ(windows_string_to_switch_code("Magallanes Standard Time"),
              olson_string_to_switch_code("America/Punta_Arenas"));
    // "UTC" does have a Windows pair; it gives 0 because its zone "Etc/GMT" has no usable entry.
    for (const char* name : {"", "UTC", "eastern standard time", "America/New_York"})
        EXPECT_EQ(windows_string_to_switch_code(name), 0) << name;
    EXPECT_EQ(olson_string_to_switch_code(""), 0);
    // The "Etc" names count positive to the west, so "Etc/GMT+11" is -11 * 3600 = -39600.
    EXPECT_EQ(offsets_at(windows_string_to_switch_code("UTC-11"), 0), Offsets(-39600, 0));
    EXPECT_EQ(offsets_at(windows_string_to_switch_code("UTC+12"), 0), Offsets(43200, 0));
}

// The instants are those that `zdump -v` prints.
TEST(Time_zones, OffsetsChangeAtTheSecond) {
    // `before` must hold one second ahead of the instant and `after` from the instant on. New York
    // changes at 02:00 standard time, which is 07:00 UTC. Where only the split changes, as in
    // Punta Arenas, both sums agree: -14400 + 3600 = -10800.
    const struct {
        const char* zone;
        const char* instant;
        Offsets before, after;
    } changes[] = {
        {"America/New_York", "2013-03-10T07:00:00", {-18000, 0}, {-18000, 3600}},
        {"America/New_York", "2037-11-01T06:00:00", {-18000, 3600}, {-18000, 0}},
        {"Europe/Paris", "2013-10-27T01:00:00", {3600, 3600}, {3600, 0}},
        {"America/Punta_Arenas", "2016-12-04T03:00:00", {-14400, 3600}, {-10800, 0}},
        {"Australia/Sydney", "2013-04-06T16:00:00", {36000, 3600}, {36000, 0}},
        {"Australia/Lord_Howe", "2013-10-05T15:30:00", {37800, 0}, {37800, 1800}},
        {"Europe/Moscow", "2014-10-25T22:00:00", {14400, 0}, {10800, 0}},
        {"Africa/Casablanca", "2012-07-20T02:00:00", {0, 3600}, {0, 0}},
        {"Asia/Amman", "2012-03-29T22:00:00", {7200, 0}, {7200, 3600}},     // at 24:00
        {"Asia/Dhaka", "2009-12-31T17:00:00", {21600, 3600}, {21600, 0}},   // at New Year
        {"Asia/Jerusalem", "2012-03-30T00:00:00", {7200, 0}, {7200, 3600}}, // Friday before 2 April
        {"Europe/Dublin", "2024-03-31T01:00:00", {0, 0}, {0, 3600}}, // negative in the source
        {"Asia/Yerevan", "1991-03-30T22:00:00", {14400, 0}, {10800, 3600}}, // the clocks stayed
    };
    for (const auto& [zone, text, before, after] : changes) {
        const int code = olson_string_to_switch_code(zone);
        EXPECT_EQ(offsets_at(code, instant_of(text) - 1), before) << zone;
        EXPECT_EQ(offsets_at(code, instant_of(text)), after) << zone;
    }
}

TEST(Time_zones, OutsideTheData) {
    // Codes without a zone give 0 and 0 even past the end of the data, as the code is checked
    // first.
    for (int code : {-1, 0, 408, 424})
        EXPECT_EQ(offsets_at(code, 2145916800), Offsets(0, 0));
    EXPECT_EQ(offsets_at(263, 2145916799), Offsets(-18000, 0));
    EXPECT_EQ(offsets_at(263, 2145916800), Offsets(-1, -1));
    // Instants before 1970 count as its first second, which is winter in New York.
    EXPECT_EQ(offsets_at(263, INT_MIN), Offsets(-18000, 0));
}

TEST(Time_zones, RuleDays) {
    // Passes the moment's own month as the rule's month, so only the day and the time decide.
    const auto reached = [](const char* on, const char* text, int hour, int extra_seconds = 0) {
        int seconds = 0, day = 0, month = 0, year = 0;
        break_unix(instant_of(text), seconds, day, month, year);
        return resolve_day(on, day, month, month, year, instant_of(text), hour, 0,
                           seconds + extra_seconds);
    };
    EXPECT_FALSE(reached("y0", "2024-03-31T01:59:59", 2));
    EXPECT_TRUE(reached("y0", "2024-03-31T02:00:00", 2));
    // 26 February 2024 is a Monday, so the first Friday from it on is 1 March, which no moment in
    // February reaches.
    EXPECT_FALSE(reached("zz5>=26", "2024-02-29T23:59:59", 0));
    // 23:01 is second 82860; with 3600 more it is 86460, one minute into the 21st.
    EXPECT_TRUE(reached("xx21", "2024-02-20T23:01:00", 0, 3600));
}

} // namespace
