/*
 * Works out whether a moment has reached the day and time of a daylight-saving rule. `resolve_day`
 * has the rule's day text turned into a day of the month by `transition_day`, which leaves weekday
 * rules to `get_specific_dom`, and then compares day and time.
 */
#include "core/geodatabase/time_zones/rule_days.h"

#include <chrono>

namespace {

constexpr int seconds_in_a_day = 86400;

std::chrono::sys_days date_of_moment(int moment) {
    // Rounds down, not towards zero, so -1 falls on 1969-12-31 and the seconds of the day stay
    // within 0 to 86399.
    return std::chrono::floor<std::chrono::days>(
        std::chrono::sys_seconds(std::chrono::seconds(moment)));
}

int transition_day(std::string_view on, int day, int month, int year, int moment) {
    const auto digit = [&](std::size_t position) { return on[position] - '0'; };
    // A doubled first letter marks a two-digit date: "xx21" gives 21, thus day 20 counted from 0.
    const bool two_digits = on[1] == on[0];
    const int date = digit(on.size() - 1) + (two_digits ? 10 * digit(on.size() - 2) : 0);
    if (on[0] == 'x')
        return date - 1;
    if (on[0] == 'z')
        return get_specific_dom(day, year, month, digit(two_digits ? 2 : 1), date - 1, moment);
    const unsigned length{(std::chrono::year(year) / (month + 1) / std::chrono::last).day()};
    // The last seven days hold each weekday once. For March 2024 the search starts at 31 - 7 = 24,
    // a Monday, and finds Sunday at 30.
    return get_specific_dom(day, year, month, digit(1), int(length) - 7, moment);
}

} // namespace

bool break_unix(int moment, int& seconds_of_day, int& day, int& month, int& year) {
    const std::chrono::sys_days midnight = date_of_moment(moment);
    const std::chrono::year_month_day date(midnight);
    seconds_of_day = int(moment - midnight.time_since_epoch().count() * seconds_in_a_day);
    day = int(unsigned(date.day())) - 1;
    month = int(unsigned(date.month())) - 1;
    year = int(date.year());
    return true;
}

int get_specific_dom(int day, int /*year*/, int /*month*/, int weekday, int start_day, int moment) {
    const std::chrono::weekday start(date_of_moment(moment) + std::chrono::days(start_day - day));
    // Weekday differences wrap around to 0 to 6, so the result is never before `start_day`.
    return start_day + int((std::chrono::weekday(weekday) - start).count());
}

bool resolve_day(std::string_view on, int day, int month, int rule_month, int year, int moment,
                 int hour, int minute, int seconds_of_day) {
    if (month > rule_month)
        return true;
    // Must come before the day is advanced below, because the weekday is counted from a `day` that
    // matches `moment`.
    const int transition = transition_day(on, day, month, year, moment);
    if (seconds_of_day >= seconds_in_a_day) {
        seconds_of_day -= seconds_in_a_day;
        ++day;
    }
    // An hour of 24 is never reached on the day itself, so such a rule starts with the next day.
    return day == transition ? seconds_of_day >= hour * 3600 + minute * 60 : day > transition;
}
