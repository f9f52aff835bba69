// The calendar formulas are those of Meeus, "Astronomical Algorithms", chapter 7, with their
// decimal constants scaled to integers. A Julian day in a double resolves only 40 microseconds, and
// truncating one would make about every ninth instant a millisecond early.

#include "core/common/date_time.h"

#include "core/common/exception.h"
#include "core/common/string_utils.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace Vorl_runtimecore::Common {
namespace {

constexpr std::int64_t milliseconds_per_day = 86'400'000;

// The Unix epoch on the other scales. A day number is the Julian day at that day's noon.
constexpr double epoch_julian_day = 2440587.5;
constexpr std::int64_t epoch_day_number = 2440588;
constexpr double epoch_ole_days = 25569;
constexpr std::int64_t epoch_filetime = 116'444'736'000'000'000;

constexpr std::int64_t filetime_ticks_per_millisecond = 10'000;
constexpr std::int64_t first_gregorian_day_number = 2299161; // 1582-10-15

struct Calendar_date {
    std::int64_t year;
    std::int64_t month;
    std::int64_t day;
};

[[noreturn]] void throw_invalid_date() {
    throw Invalid_argument_exception("Invalid date.", Library::common);
}

Date_time::Duration nearest_millisecond(double milliseconds) {
    // The condition is negated so that NaN fails it too. The upper bound is exclusive because 2^63
    // itself does not fit into 64 bits, while -2^63 does.
    if (!(milliseconds >= -0x1p63 && milliseconds < 0x1p63))
        throw_invalid_date();
    return Date_time::Duration(std::llround(milliseconds));
}

// For a positive divisor.
constexpr std::int64_t divide_rounding_down(std::int64_t dividend, std::int64_t divisor) {
    // Plain division rounds towards zero, which would put the last millisecond of 1969 into 1970.
    // Here -1 divided by a day's length gives -1.
    return dividend / divisor - (dividend % divisor < 0);
}

// For 2000-01-01 the year becomes 1999 and the month 13, and the sum is 2452653 + 428 + 1 - 13 -
// 1524 = 2451545. The day is merely added, so 31 April gives the same number as 1 May.
std::int64_t day_number_of(Calendar_date date) {
    auto [year, month, day] = date;
    if (month == 1 || month == 2) { // a year that starts in March ends with its leap day
        year -= 1;
        month += 12;
    }
    const bool reform_month = year == 1582 && month == 10;
    // The calendar went from 4 October 1582 straight to the 15th. Those two have the adjacent
    // numbers 2299160 and 2299161, and the days between have none.
    if (reform_month && day > 4 && day < 15)
        throw_invalid_date();
    // January 1583 is month 13 of 1582 by now, and the test for a month above 10 still counts it
    // as Gregorian.
    const bool gregorian = reform_month ? day >= 15 : year > 1582 || (year == 1582 && month > 10);
    const std::int64_t correction = gregorian ? 2 - year / 100 + year / 400 : 0;
    return 36525 * (year + 4716) / 100 + 306001 * (month + 1) / 10000 + day + correction - 1524;
}

// The inverse of day_number_of. For 2451545, `b` grows from 2453069 to 2453082, which leaves 6715
// years, 429 days and 14 months, and so 2000-01-01.
Calendar_date calendar_date_of(std::int64_t day_number) {
    std::int64_t b = day_number + 1524;
    if (day_number >= first_gregorian_day_number) {
        const std::int64_t centuries = (4 * day_number - 7468865) / 146097;
        b += 1 + centuries - centuries / 4;
    }
    // The dividends turn negative for days far enough in the past. Rounding down keeps `days` from
    // going negative, so the plain divisions after it are enough.
    const std::int64_t years = divide_rounding_down(20 * b - 2442, 7305);
    const std::int64_t days = b - divide_rounding_down(36525 * years, 100);
    const std::int64_t months = days * 10000 / 306001;
    // Months 14 and 15 are January and February. They were counted with the year that began the
    // March before, hence the offset that is one smaller.
    const bool before_march = months > 13;
    return {.year = years - (before_march ? 4715 : 4716),
            .month = months - (before_march ? 13 : 1),
            .day = days - 306001 * months / 10000};
}

std::string_view date_field(std::string_view text, std::size_t start, std::size_t length) {
    // substr() throws for a start beyond the end, so the start is held to the size. A field that
    // the text is too short for is then empty and reads as 0, which makes a date without a time
    // midnight.
    return text.substr(std::min(start, text.size()), length);
}

// Plain digits are the rule, and take a fraction of the time that the general reader needs.
std::int64_t read_date_field(std::string_view text, std::size_t start, std::size_t length) {
    const std::string_view field = date_field(text, start, length);
    std::int64_t value = 0;
    for (const char c : field) {
        if (c < '0' || c > '9') {
            // The digits read so far must not remain in the result if the general reader leaves
            // `value` alone.
            value = 0;
            String_utils::str_to_int64(field, value);
            break;
        }
        value = 10 * value + (c - '0');
    }
    return value;
}

std::int64_t read_seconds_as_milliseconds(std::string_view text) {
    double seconds = 0;
    String_utils::str_to_double(date_field(text, 17, 9), seconds);
    // This refuses NaN as well, and it keeps the product below under 1e17, well within 64 bits.
    if (!(std::abs(seconds) < 1e9))
        throw_invalid_date();
    // 1.001 * 1000 is 1000.99...: first get back the at most eight decimals that were written.
    return std::llround(seconds * 1e8) / 100'000;
}

// Like "%0*lld".
void append_date_field(std::int64_t value, std::ptrdiff_t width, std::string& out) {
    // The sign takes up one place of the width, so -5 in four places is "-005". A number longer
    // than the width is written in full.
    if (value < 0) {
        out += '-';
        --width;
    }
    char digits[20];
    const auto length = std::to_chars(digits, std::end(digits), std::abs(value)).ptr - digits;
    if (length < width)
        out.append(width - length, '0');
    out.append(digits, length);
}

} // namespace

Date_time Date_time::now() {
    const auto since_epoch = std::chrono::system_clock::now().time_since_epoch();
    return Date_time(std::chrono::duration_cast<Duration>(since_epoch));
}

Date_time Date_time::from_filetime(std::int64_t ticks) {
    const __int128_t since_epoch = __int128_t{ticks} - epoch_filetime; // a file may hold any value
    // Dividing by 10,000 brings any difference back into the range of 64 bits. Ticks below a
    // millisecond are dropped towards the epoch.
    return from_unix_milliseconds(std::int64_t(since_epoch / filetime_ticks_per_millisecond));
}

std::int64_t Date_time::to_filetime() const {
    return milliseconds_ * filetime_ticks_per_millisecond + epoch_filetime;
}

Date_time Date_time::from_julian_date(double julian_day) {
    return Date_time(nearest_millisecond((julian_day - epoch_julian_day) * milliseconds_per_day));
}

// One division, as in SQLite: a stored date must equal julianday() of its text to the last bit.
double Date_time::to_julian_date() const {
    return (double(milliseconds_) + epoch_julian_day * milliseconds_per_day) / milliseconds_per_day;
}

Date_time Date_time::from_ole(double days) {
    // In an OLE date the fraction counts forward from midnight even when the day is negative. So
    // -1.25 is 06:00 on day -1, or -0.75 on a continuous scale.
    const double whole = std::trunc(days);
    const double since_epoch = whole - epoch_ole_days + std::abs(days - whole);
    return Date_time(nearest_millisecond(since_epoch * milliseconds_per_day));
}

double Date_time::to_ole() const {
    const double days = double(milliseconds_) / milliseconds_per_day + epoch_ole_days;
    // The reverse of from_ole: -0.75 has its midnight at -1 and a quarter of a day after it, which
    // is written as -1.25.
    const double midnight = std::floor(days);
    return days < 0 ? midnight - (days - midnight) : days;
}

Date_time Date_time::from_string(std::string_view text) {
    // Fields are found by position alone, as in "1970-01-02T00:01:00.000000", and the characters
    // between them are not looked at. That example gives one day and one minute, 86,460,000
    // milliseconds.
    const std::int64_t day_number = day_number_of({.year = read_date_field(text, 0, 4),
                                                   .month = read_date_field(text, 5, 2),
                                                   .day = read_date_field(text, 8, 2)});
    const std::int64_t minutes = read_date_field(text, 11, 2) * 60 + read_date_field(text, 14, 2);
    return from_unix_milliseconds((day_number - epoch_day_number) * milliseconds_per_day +
                                  minutes * 60'000 + read_seconds_as_milliseconds(text));
}

std::string Date_time::to_string(bool round_seconds_up) const {
    const Calendar_date date = calendar_date_of(
        divide_rounding_down(milliseconds_, milliseconds_per_day) + epoch_day_number);
    // Adding a day before the second remainder makes the time positive before 1970 as well: -1
    // becomes 86,399,999, the last millisecond of the day that the division above found.
    std::int64_t time_of_day =
        (milliseconds_ % milliseconds_per_day + milliseconds_per_day) % milliseconds_per_day;
    if (round_seconds_up)
        time_of_day = (time_of_day + 999) / 1000 * 1000;

    std::string text;
    append_date_field(date.year, 4, text);
    append_date_field(date.month, 2, text += '-');
    append_date_field(date.day, 2, text += '-');
    append_date_field(time_of_day / 3'600'000, 2, text += 'T');
    append_date_field(time_of_day / 60'000 % 60, 2, text += ':');
    append_date_field(time_of_day / 1000 % 60, 2, text += ':');
    // Milliseconds are written as six decimals, so 7 of them become ".007000".
    append_date_field(time_of_day % 1000 * 1000, 6, text += '.');
    return text;
}

Date_time::Duration Date_time::round_seconds_to_nearest_tick(double seconds) {
    // NaN and values too large for the tick count throw here, as they do for the other scales.
    return nearest_millisecond(seconds * 1000);
}

} // namespace Vorl_runtimecore::Common
