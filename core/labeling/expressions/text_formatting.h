#pragma once

#include "core/labeling/expressions/attributes.h"

#include <cstdint>

// How values become the text of a label. Any threads may call these functions.
namespace Vorl_runtimecore::Labeling {

// As people write it: a number without needless digits, and a date as the day of the process's
// clock in the short form of the user's language. All else is like `Variant::value_as_string`.
std::string variant_to_string(const Variant& value);

// Fixed notation with that many decimals, at most 20; six for a negative count. Ties go to even.
std::string num_to_string_limit_precision(double number, int decimals);

// The result of ROUND. Integers have no decimals; what is neither number nor text gives the empty
// text. Throws what `Variant::value_as_number` throws for a text that is no number.
std::string round_to_string(const Variant& value, int decimals);

// The result of FORMATDATETIME, in local time. The value is a date, or a text such as
// "2024-02-29T13:05:09.000000" in UTC; anything else gives the empty text.
//
// A format with a "%" is one for strftime. In any other, runs of these letters are replaced:
// y or yy, yyyy (year); M or MM, MMM, MMMM (month); d or dd, ddd, dddd (day, weekday); H (hour of
// 24), h (of 12), m (minute), s (second). Numbers have at least two digits.
std::string format_date_time(const Variant& value, const std::string& format);

// The local time, by strftime, of seconds since 1970-01-01 UTC. Empty if the text would take 4 KB.
// Throws the invalid-argument error if the calendar does not reach that far.
std::string time_as_string(const std::string& format, std::int64_t seconds);

// Breaks a text into lines before each word that would start more than `count` letters into its
// line. Words end at white space and hyphens. But words that hyphens join stay together if they can
// have a line of their own that is no longer than the one which they would break. A text that has
// line breaks or tabs of its own stays as it is, and so does any for a negative count.
void stack_string_if_needed(std::string& text, int count);

} // namespace Vorl_runtimecore::Labeling
