#pragma once

#include <chrono>
#include <compare>
#include <cstdint>
#include <ctime>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Common {

// An instant: milliseconds since 1970-01-01T00:00:00 UTC, without leap seconds.
//
// As text, dates up to 4 October 1582 are in the Julian calendar and those from the next day,
// 15 October, in the Gregorian. SQLite and Qt count Gregorian days throughout: exchange earlier
// instants with them as numbers.
//
// Conversions from a double round to the nearest millisecond, halves away from zero, and throw
// Invalid_argument_exception for NaN and for what 64 bits cannot hold. Integer conversions and
// arithmetic do not saturate; the caller keeps them in range.
class Date_time {
public:
    using Duration = std::chrono::milliseconds;

    // The epoch.
    constexpr Date_time() = default;
    constexpr explicit Date_time(Duration since_epoch) : milliseconds_(since_epoch.count()) {}

    static constexpr Date_time min() { return Date_time(Duration::min()); }
    static constexpr Date_time max() { return Date_time(Duration::max()); }
    static Date_time now();

    static constexpr Date_time from_unix_milliseconds(std::int64_t count) {
        return Date_time(Duration(count));
    }
    constexpr std::int64_t to_unix_milliseconds() const { return milliseconds_; }

    // Whole seconds, cut towards the epoch: -1 ms is 0 s.
    static constexpr Date_time from_time_t(std::time_t seconds) {
        return Date_time(std::chrono::seconds(seconds));
    }
    constexpr std::time_t to_time_t() const { return milliseconds_ / 1000; }

    // Ticks of 100 ns since 1601-01-01T00:00:00 UTC, cut towards the epoch.
    static Date_time from_filetime(std::int64_t ticks);
    std::int64_t to_filetime() const;

    // Days since noon of 1 January 4713 BC, as SQLite's julianday() counts them.
    static Date_time from_julian_date(double julian_day);
    double to_julian_date() const;

    // OLE automation dates: days since 1899-12-30. The fraction counts forward from midnight
    // whatever the sign, so -1.25 is 1899-12-29T06:00.
    static Date_time from_ole(double days);
    double to_ole() const;

    // Reads "YYYY-MM-DD" or "YYYY-MM-DDThh:mm:ss.ffffff" by position, always as UTC: separators and
    // a zone are not looked at. A field that is missing or has no digits is 0, one that is too
    // large carries over, and fractions of a millisecond are cut off.
    //
    // Throws Invalid_argument_exception for 5 to 14 October 1582, which never were, and for seconds
    // such as "nan" or "1e99".
    static Date_time from_string(std::string_view text);

    // "YYYY-MM-DDThh:mm:ss.ffffff" in UTC. Rounding up to a whole second never changes the date:
    // 23:59:59.5 becomes 24:00:00. A year that needs more than four characters is written in full,
    // but `from_string` cannot read it.
    std::string to_string(bool round_seconds_up = false) const;

    static Duration round_seconds_to_nearest_tick(double seconds);

    constexpr Date_time& operator+=(Duration shift) {
        milliseconds_ += shift.count();
        return *this;
    }
    constexpr Date_time& operator-=(Duration shift) {
        milliseconds_ -= shift.count();
        return *this;
    }

    friend constexpr Date_time operator+(Date_time time, Duration shift) { return time += shift; }
    friend constexpr Date_time operator+(Duration shift, Date_time time) { return time += shift; }
    friend constexpr Date_time operator-(Date_time time, Duration shift) { return time -= shift; }
    friend constexpr Duration operator-(Date_time later, Date_time earlier) {
        return Duration(later.milliseconds_ - earlier.milliseconds_);
    }

    friend constexpr auto operator<=>(Date_time, Date_time) = default;

private:
    std::int64_t milliseconds_ = 0;
};

} // namespace Vorl_runtimecore::Common
