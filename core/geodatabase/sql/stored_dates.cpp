/*
 * Reads dates from the text and numbers of SQL values and writes them back as text in one fixed
 * form. A Date_reader consumes the text piece by piece, and read_date_text combines day, time and
 * offset into a Date_text, refusing whatever does not fit to the last character. From there the
 * collation compares plain moments, while find_geopackage_time also decides between local time and
 * UTC. Where a part is missing or out of range, the reading functions return nothing; the writing
 * ones throw for years outside 0 to 9999.
 */
#include "core/geodatabase/sql/stored_dates.h"

#include "core/common/ascii.h"
#include "core/common/local_days.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/sqlite_rs/handles/statement.h"

#include <sqlite3.h>

namespace Vorl_runtimecore::Geodatabase {

namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds;
using std::chrono::minutes;

// A Date_reader takes a text apart from its start.
class Date_reader {
public:
    explicit Date_reader(std::string_view text) : rest_(text) {}

    bool at_end() const { return rest_.empty(); }

    bool skip(char character) {
        const bool found = !at_end() && rest_.front() == character;
        rest_.remove_prefix(found);
        return found;
    }

    // Exactly so many digits, or -1.
    int number(std::size_t digits) {
        if (rest_.size() < digits)
            return -1;
        int value = 0;
        for (std::size_t i = 0; i < digits; ++i) {
            if (!Common::Ascii::is_digit(rest_[i]))
                return -1;
            value = 10 * value + (rest_[i] - '0');
        }
        // Only a complete number is consumed; after -1 the reader still stands where it was.
        rest_.remove_prefix(digits);
        return value;
    }

    // Digits after the third get weight 0: they are consumed but cut off, not rounded, so "1239"
    // gives 123 ms. No digits give 0.
    milliseconds fraction() {
        int value = 0;
        for (int weight = 100; !at_end() && Common::Ascii::is_digit(rest_.front()); weight /= 10) {
            value += weight * (rest_.front() - '0');
            rest_.remove_prefix(1);
        }
        return milliseconds(value);
    }

private:
    std::string_view rest_;
};

bool is_in(int value, int last) {
    return value >= 0 && value <= last;
}

// A -1 from any part is passed on to the day, so the one test of it covers all three. The calendar
// check then refuses days such as 30 February.
std::optional<std::chrono::sys_days> read_day(Date_reader& text) {
    const int year = text.number(4);
    const int month = year >= 0 && text.skip('-') ? text.number(2) : -1;
    const int day = month >= 0 && text.skip('-') ? text.number(2) : -1;
    const std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(month),
                                           std::chrono::day(day)};
    if (day < 0 || !date.ok())
        return std::nullopt;
    return date;
}

std::optional<milliseconds> read_time_of_day(Date_reader& text) {
    const int hour = text.number(2);
    const int minute = text.skip(':') ? text.number(2) : -1;
    // Hour 24 passes, so 24:00 becomes the start of the next day once it is added to the day.
    if (!is_in(hour, 24) || !is_in(minute, 59))
        return std::nullopt;
    const milliseconds time = std::chrono::hours(hour) + minutes(minute);
    if (!text.skip(':'))
        return time;
    const int second = text.number(2);
    if (!is_in(second, 59))
        return std::nullopt;
    return time + std::chrono::seconds(second) + (text.skip('.') ? text.fraction() : 0ms);
}

// Positive when local time is ahead of UTC: "+02:00" gives 120 minutes, which moment() subtracts.
std::optional<minutes> read_offset(Date_reader& text) {
    if (text.skip('Z') || text.skip('z'))
        return 0min;
    const bool ahead = text.skip('+');
    if (!ahead && !text.skip('-'))
        return std::nullopt;
    const int hour = text.number(2);
    const int minute = text.skip(':') ? text.number(2) : -1;
    if (!is_in(hour, 14) || !is_in(minute, 59))
        return std::nullopt;
    const minutes size(60 * hour + minute);
    return ahead ? size : -size;
}

// Appends zeros, then overwrites them from the end: 7 with 3 digits gives "007". The value must
// fit, or it would run into the text before it.
void append_digits(std::string& text, int value, int digits) {
    text.append(digits, '0');
    for (auto digit = text.rbegin(); value > 0; value /= 10)
        *digit++ = char('0' + value % 10);
}

std::string day_text(std::chrono::sys_days day) {
    const std::chrono::year_month_day date(day);
    if (!is_in(int(date.year()), 9999))
        throw Invalid_date_exception("", this_library);
    std::string text;
    append_digits(text, int(date.year()), 4);
    append_digits(text += '-', int(unsigned(date.month())), 2);
    append_digits(text += '-', int(unsigned(date.day())), 2);
    return text;
}

// Dates sort before texts that are none, and those sort among themselves by their bytes. Different
// spellings of one moment are equal, such as 10:00+02:00 and 08:00Z on the same day.
int compare_dates(void*, int length_a, const void* bytes_a, int length_b, const void* bytes_b) {
    const std::string_view a(static_cast<const char*>(bytes_a), std::size_t(length_a));
    const std::string_view b(static_cast<const char*>(bytes_b), std::size_t(length_b));
    const auto date_a = read_date_text(a), date_b = read_date_text(b);
    if (!date_a || !date_b)
        return date_a ? -1 : date_b ? 1 : a.compare(b);
    const auto order = date_a->moment() <=> date_b->moment();
    return order < 0 ? -1 : order > 0;
}

} // namespace

// A missing time counts as midnight and a missing offset as UTC.
Common::Date_time Date_text::moment() const {
    return Common::Date_time(day.time_since_epoch() + time_of_day.value_or(0ms) -
                             offset.value_or(0min));
}

std::optional<Date_text> read_date_text(std::string_view text) {
    Date_reader reader(Common::Ascii::trim(text));
    const auto day = read_day(reader);
    if (!day)
        return std::nullopt;
    Date_text date{.day = *day, .time_of_day = {}, .offset = {}};
    if (reader.at_end())
        return date;
    date.has_letter_t = reader.skip('T');
    if (date.has_letter_t || reader.skip(' '))
        date.time_of_day = read_time_of_day(reader);
    // Also reached when neither T nor a space follows the day, so an offset directly after a day
    // is refused.
    if (!date.time_of_day)
        return std::nullopt;
    reader.skip(' ');
    // Whatever is left must be an offset; without this test an unreadable rest would pass as a
    // missing one.
    if (!reader.at_end() && !(date.offset = read_offset(reader)))
        return std::nullopt;
    return reader.at_end() ? std::optional(date) : std::nullopt;
}

std::optional<Common::Date_time> find_geopackage_time(std::string_view text) {
    const auto date = read_date_text(text);
    if (!date)
        return std::nullopt;
    if (!date->time_of_day)
        return Common::start_of_local_day(date->day);
    // Without an offset the separator decides: "2024-05-01T10:00" is local time, "2024-05-01
    // 10:00" is UTC.
    return date->has_letter_t && !date->offset ? Common::local_time(date->day, *date->time_of_day)
                                               : date->moment();
}

std::optional<Common::Date_time> find_geopackage_time(Sqlite_rs::Value value) {
    constexpr double first_day = 1721059.5, end = 5373484.5;
    if (value.is_text())
        return find_geopackage_time(value.text());
    // Julian dates come first. This cannot swallow a day written as digits, since the smallest of
    // those accepted below, 10000101, lies beyond the end.
    if (value.is_number() && value.real() >= first_day && value.real() < end)
        return Common::Date_time::from_julian_date(value.real());
    if (!value.is_integer() || !std::in_range<std::int32_t>(value.integer()))
        return std::nullopt;
    const int digits = int(value.integer());
    // 20240501 splits into 2024, 5 and 1. Negative numbers give nonsense here, but the range test
    // below refuses them.
    const std::chrono::year_month_day day{std::chrono::year(digits / 10'000),
                                          std::chrono::month(unsigned(digits / 100 % 100)),
                                          std::chrono::day(unsigned(digits % 100))};
    if (digits < 1000'01'01 || digits > 9999'12'31 || !day.ok())
        return std::nullopt;
    return Common::start_of_local_day(day);
}

std::optional<std::string> unified_geopackage_time(Sqlite_rs::Value value) {
    constexpr auto start_of = [](int year) {
        return std::chrono::sys_days(std::chrono::year(year) / 1 / 1).time_since_epoch();
    };
    // An offset can push a readable date out of the years that day_text accepts:
    // 0000-01-01T00:00+01:00 falls in the year before 0. Clamping keeps it from throwing.
    constexpr Common::Date_time first(start_of(0)), last(start_of(10'000) - 1ms);
    const auto time = find_geopackage_time(value);
    return time ? std::optional(to_geopackage_time(std::clamp(*time, first, last))) : std::nullopt;
}

std::string to_geopackage_time(Common::Date_time time) {
    const milliseconds since_epoch(time.to_unix_milliseconds());
    // Rounding down keeps the time of day from being negative before 1970: -1 ms gives
    // 1969-12-31T23:59:59.999Z.
    const auto day = std::chrono::floor<std::chrono::days>(since_epoch);
    const std::chrono::hh_mm_ss clock(since_epoch - day);
    std::string text = day_text(std::chrono::sys_days(day));
    append_digits(text += 'T', int(clock.hours().count()), 2);
    append_digits(text += ':', int(clock.minutes().count()), 2);
    append_digits(text += ':', int(clock.seconds().count()), 2);
    append_digits(text += '.', int(clock.subseconds().count()), 3);
    return text + 'Z';
}

// Takes the local day, not that of UTC, to match find_geopackage_time, which reads a day alone as
// the start of the local one.
std::string to_geopackage_day(Common::Date_time time) {
    return day_text(Common::local_day_of(time));
}

void register_date_collation(sqlite3* connection) {
    Sqlite_rs::check_result(
        sqlite3_create_collation(connection, "gdb_date", SQLITE_UTF8, nullptr, compare_dates),
        connection);
}

} // namespace Vorl_runtimecore::Geodatabase
