#pragma once

#include <string_view>

// The calendar of daylight-saving rules. A moment is a count of seconds since 1970-01-01 00:00 on
// some clock; no offset is applied here. Months, days of the month and weekdays count from 0, the
// weekdays from Sunday.

// Splits a moment into its fields. Always true.
bool break_unix(int moment, int& seconds_of_day, int& day, int& month, int& year);

// The first day from `start_day` on that falls on the weekday, in the month of `moment`, whose own
// fields come first. It may lie beyond the month's end.
int get_specific_dom(int day, int year, int month, int weekday, int start_day, int moment);

// Whether a moment in the rule's month or a later one has reached the rule's day and time. `on` is
// "x1" or "xx21" for a date, "y0" for the last Sunday, and "z0>=8" or "zz0>=15" for the first
// Sunday from a date on; these dates count from 1. `seconds_of_day` may run into the next day.
bool resolve_day(std::string_view on, int day, int month, int rule_month, int year, int moment,
                 int hour, int minute, int seconds_of_day);
