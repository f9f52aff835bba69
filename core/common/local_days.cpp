/*
 * Converts between moments and local calendar days by the time zone rules of the C library. The
 * other functions read the clock through local_clock, which replaces the sun's time of early years
 * by the offset of the first clocks. offset_at derives the distance from UTC from it, and
 * local_time tries such offsets to turn a shown time back into a moment.
 */
#include "core/common/local_days.h"

#include "core/common/exception.h"

#include <string_view>

namespace Vorl_runtimecore::Common {

namespace {

constexpr std::time_t hour = 3600;

std::tm system_fields(std::time_t time) {
    std::tm fields{};
    // tm_year counts from 1900, so the limit keeps years between -28100 and 31900, which
    // std::chrono::year can hold.
    if (!localtime_r(&time, &fields) || std::abs(fields.tm_year) > 30'000)
        throw Invalid_argument_exception("Invalid date.", Library::common);
    return fields;
}

// Whether the system counts by the sun, since there was no common time yet.
bool precedes_clocks(const std::tm& fields) {
    constexpr std::time_t long_ago = -5'000'000'000; // in 1811
    // The second condition excludes a later period that is also labelled LMT but has another
    // offset than in 1811.
    return std::string_view(fields.tm_zone) == "LMT" &&
           fields.tm_gmtoff == system_fields(long_ago).tm_gmtoff;
}

// How far the first clocks after `before`, when there were none, were ahead of UTC.
std::time_t offset_of_first_clocks(std::time_t before) {
    // Bisection: `before` stays in the time without clocks and `after` in the time with them,
    // which is taken to include the present. One second apart, `after` is the first moment with
    // clocks.
    std::time_t after = std::time(nullptr);
    while (after - before > 1) {
        const std::time_t between = before + (after - before) / 2;
        (precedes_clocks(system_fields(between)) ? before : after) = between;
    }
    return system_fields(after).tm_gmtoff;
}

std::time_t offset_at(std::time_t time) {
    std::tm fields = local_clock(time);
    // timegm reads the local fields as UTC, so one hour ahead gives 3600. tm_gmtoff would not do,
    // as local_clock may have filled the fields with gmtime_r.
    return timegm(&fields) - time;
}

std::chrono::sys_days day_of(const std::tm& fields) {
    return std::chrono::year(fields.tm_year + 1900) / (fields.tm_mon + 1) / fields.tm_mday;
}

} // namespace

// Unlike Qt's, the system's rules also hold for years before 1970, and scripts go by them.
std::tm local_clock(std::time_t time) {
    std::tm fields = system_fields(time);
    if (precedes_clocks(fields)) {
        const std::time_t shown = time + offset_of_first_clocks(time);
        gmtime_r(&shown, &fields);
    }
    return fields;
}

std::chrono::sys_days local_day_of(Date_time moment) {
    const std::chrono::milliseconds since_epoch(moment.to_unix_milliseconds());
    // Rounds down, also before 1970: -1 ms belongs to second -1, not to 0.
    const std::time_t time = std::chrono::floor<std::chrono::seconds>(since_epoch).count();
    const std::tm fields = local_clock(time);
    const bool is_full_second = since_epoch == std::chrono::seconds(time);
    const bool may_mean_midnight =
        is_full_second && fields.tm_hour == 23 && fields.tm_min == 0 && fields.tm_sec == 0;
    // An hour after 23:00 the clock normally shows 0. If it shows 1, midnight was skipped and the
    // moment stands for the next day.
    const bool has_midnight = !may_mean_midnight || local_clock(time + hour).tm_hour != 1;
    return day_of(fields) + std::chrono::days(has_midnight ? 0 : 1);
}

Date_time start_of_local_day(std::chrono::sys_days day) {
    const std::chrono::year_month_day date(day);
    std::tm midnight{};
    midnight.tm_year = int(date.year()) - 1900;
    midnight.tm_mon = int(unsigned(date.month())) - 1;
    midnight.tm_mday = int(unsigned(date.day()));
    midnight.tm_isdst = -1;
    // mktime rewrites its argument, and timegm below needs the untouched fields.
    std::tm counted = midnight;
    std::time_t start = std::mktime(&counted);
    if (precedes_clocks(system_fields(start)))
        start = timegm(&midnight) - offset_of_first_clocks(start);
    while (day_of(local_clock(start)) < day) // its midnight is skipped
        start += hour;
    return Date_time::from_time_t(start);
}

Date_time local_time(std::chrono::sys_days day, std::chrono::milliseconds time_of_day) {
    constexpr std::time_t day_length = 24 * hour;
    const std::chrono::milliseconds shown = day.time_since_epoch() + time_of_day;
    const std::time_t time = std::chrono::floor<std::chrono::seconds>(shown).count();
    // `time` is the shown time read as UTC, so the offsets are sampled a day to either side. The
    // earlier one wins unless it fails its own test and the later passes. If 02:30 is skipped
    // between +1 and +2 hours, both fail, and the earlier gives 01:30 UTC, shown as 03:30.
    const std::time_t before = offset_at(time - day_length), after = offset_at(time + day_length);
    const bool is_after = offset_at(time - before) != before && offset_at(time - after) == after;
    return Date_time(shown - std::chrono::seconds(is_after ? after : before));
}

} // namespace Vorl_runtimecore::Common
