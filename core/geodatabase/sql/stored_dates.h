#pragma once

#include "core/common/date_time.h"
#include "core/sqlite_rs/handles/value.h"

#include <optional>
#include <string>
#include <string_view>

struct sqlite3;

namespace Vorl_runtimecore::Geodatabase {

// Dates as text, in SQL and in the columns of GeoPackages. All years are the Gregorian calendar's,
// as SQLite and other programs count them.

// A Date_text is a day, "2014-01-31", or a time: "2014-01-31 12:00", "2014-01-31T12:00:00.000Z" or
// with an offset from UTC, such as "+02:00".
struct Date_text {
    std::chrono::sys_days day; // as it is written
    std::optional<std::chrono::milliseconds> time_of_day;
    std::optional<std::chrono::minutes> offset;
    bool has_letter_t = false;

    // The moment in UTC, which also holds for a text without an offset.
    Common::Date_time moment() const;
};

// Nothing for a text that is no date.
std::optional<Date_text> read_date_text(std::string_view text);

// A GeoPackage's date. A day alone is the one that the process's clock shows: its first moment.
//
// A time without an offset goes by that clock, too, if it has the letter T: so desktop programs
// write what people have entered, through GDAL. SQLite's own functions write "2014-01-31 12:00:00",
// which is in UTC.
std::optional<Common::Date_time> find_geopackage_time(std::string_view text);

// The same where other programs may have left a number: a Julian day of the years 0 to 9999, as an
// average has, or a day such as 20151101.
std::optional<Common::Date_time> find_geopackage_time(Sqlite_rs::Value value);

// The same in UTC, as `to_geopackage_time` writes it. What is just outside of the years 0 to 9999,
// by the clock's difference from UTC, counts as their first or last moment.
std::optional<std::string> unified_geopackage_time(Sqlite_rs::Value value);

// A time in UTC and the day that the process's clock shows, as a GeoPackage has them. They throw
// Invalid_date_exception outside of the years 0 to 9999.
std::string to_geopackage_time(Common::Date_time time);
std::string to_geopackage_day(Common::Date_time time);

// A collation, "gdb_date", that compares such texts as moments. Others come behind them.
void register_date_collation(sqlite3* connection);

} // namespace Vorl_runtimecore::Geodatabase
