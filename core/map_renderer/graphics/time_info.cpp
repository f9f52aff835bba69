/*
 * Reads the names of a layer's time fields from JSON and turns a time extent into an SQL condition
 * on them. The bounds become Julian days, written as numbers into the text and widened a little to
 * absorb rounding.
 */
#include "core/map_renderer/graphics/time_info.h"

#include "core/common/date_time.h"
#include "core/common/json_object.h"
#include "core/sqlite_rs/handles/names.h"

#include <algorithm>
#include <charconv>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Half a millisecond outwards, so that a row just on the bound counts however its day was rounded.
// A condition takes numbers beyond the years 0 to 9999 for milliseconds.
std::string julian_bound(std::int64_t milliseconds, int outwards) {
    constexpr double half_millisecond = 0.5 / 86'400'000;
    constexpr double last_day = 5'373'484;
    const double day = Common::Date_time::from_unix_milliseconds(milliseconds).to_julian_date();
    char text[32];
    const double bound = std::clamp(day + outwards * half_millisecond, 0.0, last_day);
    // The shortest text that reads back as the same double, whatever the locale; 32 characters are
    // enough for it. 13:00 UTC on 1 March 2024 is about day 2460371.0416667.
    return {text, std::to_chars(text, std::end(text), bound).ptr};
}

} // namespace

void Time_info::initialize_(const Common::JSON_object& json) {
    const auto read = [&json](const char* name, std::string& field) {
        if (json.has_pair(name) &&
            json.get_JSON_value(name)->get_value_type() == Common::JSON_value::value_string)
            field = json.get_string(name);
    };
    read("startTimeField", start_time_field);
    read("endTimeField", end_time_field);
}

// A row meets the extent if it begins no later than the extent's end and ends no earlier than its
// start: 12:00 to 14:00 meets 13:00 to 13:30. With one field named, both tests fall back on it. An
// open side drops its test.
std::string Time_info::get_time_extent_where(const Values::Time_extent& extent) const {
    if ((start_time_field.empty() && end_time_field.empty()) || extent.is_unbounded())
        return {};
    const auto has_begun = [&] {
        const std::string& field = start_time_field.empty() ? end_time_field : start_time_field;
        return Sqlite_rs::quote_bare_name(field) + " <= " + julian_bound(extent.end, 1);
    };
    const auto has_not_ended = [&] {
        const std::string& field = end_time_field.empty() ? start_time_field : end_time_field;
        return Sqlite_rs::quote_bare_name(field) + " >= " + julian_bound(extent.start, -1);
    };
    if (extent.start == Values::Time_extent::open_start)
        return has_begun();
    if (extent.end == Values::Time_extent::open_end)
        return has_not_ended();
    return '(' + has_not_ended() + ") AND (" + has_begun() + ')';
}

} // namespace Vorl_runtimecore::Map_renderer
