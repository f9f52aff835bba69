/*
 * Turns attribute values into label text and breaks long labels into lines. Numbers are written
 * either with their shortest digits or with a fixed count of decimals. Dates, or texts in the
 * shape of a UTC date, become milliseconds, then seconds, and are written in local time through
 * strftime, after a pattern of letters has been translated into its format. A date that is
 * malformed or out of range gives the empty text. The functions share no state.
 */
#include "core/labeling/expressions/text_formatting.h"

#include "core/common/ascii.h"
#include "core/common/date_time.h"
#include "core/common/exception.h"
#include "core/common/local_days.h"
#include "core/common/unicode_text.h"

#include <charconv>
#include <cmath>
#include <ctime>

namespace Vorl_runtimecore::Labeling {

namespace {

// Empty for a letter that stands for itself.
std::string_view conversion_of_letter_run(char letter, std::size_t length) {
    switch (letter) {
    case 's':
        return "%S";
    case 'm':
        return "%M";
    case 'H':
        return "%H";
    case 'h':
        return "%I";
    case 'd':
        return length < 3 ? "%d" : length == 3 ? "%a" : "%A";
    case 'M':
        return length < 3 ? "%m" : length == 3 ? "%b" : "%B";
    case 'y':
        return length < 3 ? "%y" : "%Y";
    default:
        return {};
    }
}

// Works on runs of one repeated character: "dd.MM.yy" becomes "%d.%m.%y" and "dddd" becomes "%A".
// Runs without a conversion are copied, so punctuation stays.
std::string date_pattern_to_c_format(std::string_view pattern) {
    std::string format;
    while (!pattern.empty()) {
        const std::string_view run = pattern.substr(0, pattern.find_first_not_of(pattern.front()));
        const std::string_view conversion = conversion_of_letter_run(run.front(), run.size());
        format += conversion.empty() ? run : conversion;
        pattern.remove_prefix(run.size());
    }
    return format;
}

// `Date_time::from_string` makes a date of nearly any text, so the shape is tested first.
bool is_utc_date_text(std::string_view text) {
    constexpr std::string_view shape = "0000-00-00T00:00:00";
    const auto fits = [](char wanted, char c) {
        return wanted == '0' ? Common::Ascii::is_digit(c) : c == wanted;
    };
    // The length is tested first because `std::equal` reads as many characters of the text as the
    // shape has. Behind the seconds only a fraction or Z may follow, so an offset such as +02:00
    // is refused.
    return text.size() >= shape.size() &&
           std::equal(shape.begin(), shape.end(), text.begin(), fits) &&
           text.find_first_not_of(".0123456789Z", shape.size()) == std::string_view::npos;
}

// NaN for what is no date.
double date_milliseconds_of(const Variant& value) {
    if (const auto* date = value.get_if<Variant::Date_wrapper>())
        return date->milliseconds;
    const auto* text = value.get_if<std::string>();
    if (!text || !is_utc_date_text(*text))
        return NAN;
    try {
        return double(Common::Date_time::from_string(*text).to_unix_milliseconds());
    } catch (const Common::Invalid_argument_exception&) {
        return NAN; // a day that the calendar does not have
    }
}

template <class Number>
std::string shortest_digits(Number number) {
    if (std::isnan(number))
        return "nan"; // whatever sign the processor gave it
    char text[1100];  // the least double has 1074 decimals
    // Adding 0 turns -0 into 0. The template keeps a float a float, so 0.1f gives "0.1" and not
    // the longer digits of its double.
    return {text, std::to_chars(text, std::end(text), number + 0, std::chars_format::fixed).ptr};
}

// 0.1 + 0.2 is 0.30000000000000004.
double without_last_errors(double number) {
    char text[32];
    constexpr int safe_digits = std::numeric_limits<double>::digits10;
    const char* const end =
        std::to_chars(text, std::end(text), number, std::chars_format::scientific, safe_digits - 1)
            .ptr;
    // Starts as the number itself because `from_chars` leaves it alone on overflow: the largest
    // double, cut to 15 digits, rounds up to 1.79769313486232e+308, which is out of range.
    double rounded = number;
    std::from_chars(text, end, rounded);
    return rounded;
}

std::string short_date_text(double milliseconds) {
    // The negated comparison also catches NaN, and the bound keeps the cast below within 64 bits.
    if (!(std::abs(milliseconds) < 1e15)) // some 30,000 years
        return {};
    const auto moment = Common::Date_time::from_unix_milliseconds(std::int64_t(milliseconds));
    return Common::Unicode::short_date(Common::local_day_of(moment));
}

} // namespace

std::string variant_to_string(const Variant& value) {
    if (const double* number = value.get_if<double>())
        return shortest_digits(without_last_errors(*number));
    if (const float* number = value.get_if<float>())
        return shortest_digits(*number);
    const auto* date = value.get_if<Variant::Date_wrapper>();
    return date ? short_date_text(date->milliseconds) : value.value_as_string();
}

std::string num_to_string_limit_precision(double number, int decimals) {
    if (std::isnan(number))
        return "nan"; // whatever sign the processor gave it
    char text[340];   // the largest double has 309 digits
    // The cap of 20 belongs to the buffer: a sign, 309 digits, a point and 20 decimals make 331
    // characters. A higher cap needs a larger buffer.
    const int precision = decimals < 0 ? 6 : std::min(decimals, 20);
    return {text,
            std::to_chars(text, std::end(text), number, std::chars_format::fixed, precision).ptr};
}

std::string round_to_string(const Variant& value, int decimals) {
    switch (value.type()) {
    case Variant::Type::int16:
    case Variant::Type::uint16:
    case Variant::Type::int32:
    case Variant::Type::uint32:
    case Variant::Type::int64:
    case Variant::Type::uint64:
        // Integers skip the conversion to double, which would change values beyond 2^53.
        return value.value_as_string();
    case Variant::Type::boolean:
        return value.value_as_bool() ? "1" : "0";
    case Variant::Type::float32:
    case Variant::Type::float64:
    case Variant::Type::string:
        return num_to_string_limit_precision(value.value_as_number<double>(), decimals);
    default:
        return {};
    }
}

std::string format_date_time(const Variant& value, const std::string& format) {
    // Rounds down, not towards zero, so that -1 ms belongs to second -1, before 1970, and not to
    // second 0.
    const double seconds = std::floor(date_milliseconds_of(value) / 1000);
    // NaN, the mark of a value that is no date, fails this comparison too.
    if (!(std::abs(seconds) < 9e11)) // nearly 30,000 years
        return {};
    const bool is_pattern = format.find('%') == std::string::npos;
    return time_as_string(is_pattern ? date_pattern_to_c_format(format) : format,
                          static_cast<std::int64_t>(seconds));
}

std::string time_as_string(const std::string& format, std::int64_t seconds) {
    const std::tm local = Common::local_clock(seconds);
    char text[4096];
    // `strftime` returns 0 if the result does not fit, which gives the empty text and leaves the
    // unspecified buffer unread.
    return {text, std::strftime(text, sizeof text, format.c_str(), &local)};
}

void stack_string_if_needed(std::string& text, int count) {
    if (count < 0 || text.find_first_of("\n\r\t") != std::string::npos)
        return;
    constexpr std::string_view spaces = " \v\f";
    constexpr std::string_view separators = " \v\f-";
    const auto limit = static_cast<std::size_t>(count);
    const auto letters_between = [&](std::size_t first, std::size_t last) {
        return Common::Unicode::count_letters(std::string_view(text).substr(first, last - first));
    };
    std::size_t line = 0;
    for (std::size_t word = 0;;) {
        // Skips the rest of this word and the separators behind it. If no further word follows,
        // both searches end in npos, so trailing separators cause no break.
        word = text.find_first_not_of(separators, text.find_first_of(separators, word));
        if (word == std::string::npos)
            return;
        // The limit applies to where a word starts, not to where it ends: with 9, "Peter" in
        // "Saint Peter Port" starts after 6 letters and stays, though the line grows to 11, while
        // "Port" starts after 12 and moves down.
        if (letters_between(line, word) <= limit)
            continue;
        std::size_t next_line = word;
        if (text[word - 1] == '-') {
            const std::size_t compound = text.find_last_of(spaces, word) + 1;
            const std::size_t end = std::min(text.find_first_of(spaces, word), text.size());
            const std::size_t last_part = text.find_last_of('-', end - 1) + 1;
            // Moves a whole hyphenated compound down if it fits there and is no longer than the
            // line it leaves. With 9, "Port Ono-i-Lau" breaks before "Ono", as 9 letters are at
            // most 11. "Le Pont-de-Claix" breaks before "Claix", as 13 are more than 11. The
            // compound must start behind `line`, or the break would leave an empty line.
            if (compound > line && letters_between(compound, last_part) <= limit &&
                letters_between(compound, end) <= letters_between(line, word))
                next_line = compound;
        }
        if (text[next_line - 1] == '-') {
            // A hyphen stays visible, so the break is inserted and both positions move on by one.
            // A space is overwritten instead, which shifts nothing.
            text.insert(next_line++, 1, '\n');
            ++word;
        } else {
            text[next_line - 1] = '\n';
        }
        line = next_line;
    }
}

} // namespace Vorl_runtimecore::Labeling
