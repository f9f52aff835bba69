#include "core/common/local_days.h"

#include "testing/time_zone.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Common {
namespace {

using namespace std::chrono;

// Where clocks had no common time yet, too. The moments are what `new Date(year, month, day)` gives
// in QML.
TEST(Local_days, are_those_of_scripts) {
    const struct {
        const char* zone;
        sys_days day;
        seconds utc_at_midnight;
    } cases[] = {
        {"America/Sao_Paulo", 1910y / 6 / 15, 3h},
        {"Pacific/Fiji", 1914y / 1 / 1, -12h},
        {"Europe/Berlin", 1850y / 1 / 1, -1h},
        {"Europe/Berlin", 1916y / 6 / 15, -2h},
        {"Europe/Amsterdam", 1913y / 6 / 15, -(19min + 32s)},
        {"Asia/Manila", 1890y / 6 / 15, -(8h + 3min + 52s)},
    };
    for (const auto& [zone, day, offset] : cases) {
        const Testing::Time_zone here(zone);
        const auto midnight = Date_time::from_unix_milliseconds(
            duration_cast<milliseconds>(day.time_since_epoch() + offset).count());
        EXPECT_EQ(start_of_local_day(day), midnight) << zone;
        EXPECT_EQ(local_day_of(midnight), day) << zone;
        const std::tm clock = local_clock((day.time_since_epoch() + offset).count());
        EXPECT_EQ(clock.tm_hour * 60 + clock.tm_min, 0) << zone;
    }
}

// Scripts take 23:00 for the start of a day whose midnight Cairo's clocks leap over. Only that very
// moment can mean it: a time that somebody noted in the same second belongs to its own day.
TEST(Local_days, without_a_midnight_begin_at_one_moment) {
    const Testing::Time_zone here("Africa/Cairo");
    const auto eleven = Date_time::from_unix_milliseconds(1714078800000);
    EXPECT_EQ(local_day_of(eleven), sys_days(2024y / 4 / 26));
    EXPECT_EQ(local_day_of(Date_time::from_unix_milliseconds(1714078800001)),
              sys_days(2024y / 4 / 25));
}

// As `new Date(year, month, day, hour, minute)` in QML.
TEST(Local_days, have_the_hours_of_scripts_where_clocks_change) {
    const struct {
        const char* zone;
        sys_days day;
        minutes shown;
        seconds in_utc;
    } cases[] = {
        {"Asia/Taipei", 2026y / 5 / 3, 8h + 30min, 30min},
        {"Europe/Berlin", 2026y / 3 / 29, 1h + 30min, 30min},
        {"Europe/Berlin", 2026y / 3 / 29, 2h + 30min, 1h + 30min}, // is skipped
        {"Europe/Berlin", 2026y / 3 / 29, 3h + 30min, 1h + 30min},
        {"Europe/Berlin", 2026y / 10 / 25, 2h + 30min, 30min}, // comes twice
        {"Europe/Berlin", 2026y / 10 / 25, 3h, 2h},
        {"America/New_York", 2026y / 11 / 1, 1h + 30min, 5h + 30min},
        {"Asia/Manila", 1890y / 6 / 15, 12h, 3h + 56min + 8s},
    };
    for (const auto& [zone, day, shown, in_utc] : cases) {
        const Testing::Time_zone here(zone);
        EXPECT_EQ(local_time(day, shown), Date_time(day.time_since_epoch() + in_utc))
            << zone << ' ' << shown.count();
    }
}

} // namespace
} // namespace Vorl_runtimecore::Common
