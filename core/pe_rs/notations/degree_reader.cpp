// Degree texts are read in two passes. The first brings the many ways of writing them into one,
// "45^ 30 15N|120^ 15 30W": single blanks between the numbers, hemisphere letters attached to
// theirs, and a bar between latitude and longitude. The second splits that and reads the numbers.

#include "core/pe_rs/notations/context.h"

#include <span>

namespace Pe_notations {
namespace {

constexpr std::size_t nowhere = std::string_view::npos;

bool is_among(char c, std::string_view characters) {
    return characters.find(c) != nowhere;
}

class Degree_normalizer {
public:
    explicit Degree_normalizer(std::string_view text)
        : rest_(Ascii::trim(text)), has_letters_(rest_.find_first_of("NSEWnsew") != nowhere) {}

    // Lives as long as this object; empty for what cannot be a pair of angles.
    std::string_view run() {
        while (!rest_.empty()) {
            const char c = Ascii::to_upper(rest_.front());
            rest_.remove_prefix(1);
            if (!take(c) || out_.view().size() == Text::capacity)
                return {};
        }
        if ((degree_marks_ != 0 && degree_marks_ != 2) || numbers_ < 2 || numbers_ > 6)
            return {};
        if (!has_bar_) {
            const std::size_t blank = dividing_blank();
            if (blank == nowhere)
                return {};
            out_.replace(blank, '|');
        }
        return out_.view();
    }

private:
    enum State { start, number, sign_or_letter, mark, separator, blank };
    static constexpr std::string_view separators = ",/\\|";

    bool take(char c) {
        if (Ascii::is_digit(c) || c == '.') {
            if (state_ == mark)
                out_ << ' ';
            numbers_ += state_ != number;
            put(c, number);
        } else if (Ascii::is_space(c) || c == '_') {
            if (state_ != separator && state_ != blank)
                put(' ', blank);
        } else if (is_among(c, "ENSW")) {
            take_letter(c);
        } else if (is_among(c, "'\"\xA8")) {
            if (state_ != number && state_ != mark)
                return false;
            state_ = mark;
        } else if (is_among(c, "*^~\xB0\xBA")) {
            if (state_ != number)
                return false;
            ++degree_marks_;
            put('^', mark);
        } else if (is_among(c, separators)) {
            return take_separator();
        } else if (c == '-') {
            const bool is_dash = (state_ == number || state_ == sign_or_letter || state_ == mark) &&
                                 !rest_.empty() &&
                                 (rest_.front() == ' ' || is_among(rest_.front(), separators));
            // "30-23-00N" has no sign, while "30-99" could be two angles.
            const bool parts_fields = has_letters_ && state_ == number && !rest_.empty() &&
                                      Ascii::is_digit(rest_.front());
            is_dash || parts_fields ? put(' ', blank) : put('-', sign_or_letter);
        } else {
            // Inside a number it would join two of them.
            return c == '+' &&
                   !(state_ == number && !rest_.empty() && Ascii::is_digit(rest_.front()));
        }
        return true;
    }

    bool take_separator() {
        if (has_bar_)
            return out_.view().back() == '|';
        if (state_ == blank)
            out_.replace_last('|');
        else
            out_ << '|';
        has_bar_ = true;
        state_ = separator;
        return true;
    }

    // Between two numbers N and S close the latitude, while E and W open the longitude.
    void take_letter(char letter) {
        if (state_ == sign_or_letter)
            return;
        if (state_ == number || state_ == mark) {
            put(letter, sign_or_letter);
            if (!rest_.empty())
                put(' ', blank);
        } else if (state_ == blank &&
                   (rest_.empty() || (is_among(letter, "NS") && !Ascii::is_digit(rest_.front())))) {
            out_.replace_last(letter);
            state_ = sign_or_letter;
        } else {
            put(letter, sign_or_letter);
            rest_ = Ascii::trim_left(rest_);
        }
    }

    void put(char c, State state) {
        out_ << c;
        state_ = state;
    }

    // Where the longitude starts when no separator says so: before its degree mark, before its
    // letter, or else after half of the numbers.
    std::size_t dividing_blank() const {
        const std::string_view text = out_.view();
        if (degree_marks_ == 2) {
            const std::size_t position = text.rfind(' ', text.rfind('^'));
            if (position != nowhere && position > 0)
                return position;
        }
        const std::size_t letter = text.find(is_among('E', text) ? 'E' : 'W');
        if (letter != nowhere && letter > 0 && text[letter - 1] == ' ')
            return letter - 1;
        std::size_t position = 0;
        for (int i = 0; i < numbers_ / 2 && position != nowhere; ++i)
            position = text.find(' ', position + 1);
        return position;
    }

    std::string_view rest_;
    const bool has_letters_;
    Text out_;
    State state_ = start;
    int numbers_ = 0, degree_marks_ = 0;
    bool has_bar_ = false;
};

struct Axis {
    char positive, negative;
    double limit;
};

constexpr Axis latitude_axis{'N', 'S', 90}, longitude_axis{'E', 'W', 360};

using Tokens = std::span<const std::string_view>;
using Magnitude_reader = std::optional<double>(Tokens tokens, const Axis& axis);

std::optional<double> checked_angle(double degrees, double minutes, double seconds,
                                    const Axis& axis) {
    if (degrees <= axis.limit && minutes < 60 && seconds < 60)
        return degrees + minutes / 60 + seconds / 3600;
    return std::nullopt;
}

// DDD.d, or by the number of digits before the point (D)DDMM.m or (D)DDMMSS.s.
std::optional<double> pe_not_deg_to_dbl(std::string_view token, const Axis& axis) {
    const std::size_t digits = count_leading_digits(token);
    if (digits < 1 || digits > 7)
        return std::nullopt;
    const auto last = parse_decimal(token.substr(digits <= 3 ? 0 : digits - 2));
    if (!last)
        return std::nullopt;
    if (digits <= 3)
        return checked_angle(*last, 0, 0, axis);
    const int leading = value_of_digits(token.substr(0, digits - 2));
    return digits <= 5 ? checked_angle(leading, *last, 0, axis)
                       : checked_angle(leading / 100, leading % 100, *last, axis);
}

// Minutes and seconds have at most two digits before the point. So "2'600'000", metres in groups of
// three digits, is no angle. Programs that round each field by itself write 60 in the last one.
bool is_part_of_60(std::string_view token, double value, bool is_last) {
    return count_leading_digits(token) <= 2 && (value < 60 || (is_last && value == 60));
}

// Only the last of several fields may have a fraction.
std::optional<double> pe_not_dms_to_dbl(Tokens tokens, const Axis& axis) {
    if (tokens.size() == 1)
        return pe_not_deg_to_dbl(tokens[0], axis);
    double angle = 0, divisor = 1;
    for (std::size_t i = 0; i < tokens.size(); ++i, divisor *= 60) {
        const std::string_view token = tokens[i].substr(tokens[i].starts_with('-'));
        const auto value = parse_decimal(token);
        const bool is_last = i + 1 == tokens.size();
        if (!value || (!is_last && !all_digits(token)) ||
            (i > 0 && !is_part_of_60(token, *value, is_last)))
            return std::nullopt;
        angle += *value / divisor;
    }
    return angle;
}

// DD.MMSSss, taken apart as text: as a number 45.30 falls short of 30 minutes.
std::optional<double> pe_not_ddp_to_dbl(Tokens tokens, const Axis& axis) {
    if (tokens.size() != 1 || !parse_decimal(tokens[0]))
        return std::nullopt;
    const std::size_t point = count_leading_digits(tokens[0]);
    Text padded, seconds;
    padded << tokens[0].substr(std::min(point + 1, tokens[0].size())) << "0000";
    const std::string_view fraction = padded.view();
    seconds << fraction.substr(2, 2) << '.' << fraction.substr(4);
    return checked_angle(value_of_digits(tokens[0].substr(0, point)),
                         value_of_digits(fraction.substr(0, 2)),
                         parse_decimal(seconds.view()).value_or(PE_NAN), axis);
}

struct Signs {
    bool positive = false, negative = false;
};

// A letter of the other axis is no sign here, and stays to spoil its number.
bool take_sign(char c, const Axis& axis, Signs& signs) {
    if (c != axis.positive && c != axis.negative && c != '-')
        return false;
    (c == axis.positive ? signs.positive : signs.negative) = true;
    return true;
}

void fix_end(std::string_view& token, Signs& signs, const Axis& axis) {
    if (!token.empty() && take_sign(token.back(), axis, signs))
        token.remove_suffix(1);
    if (token.ends_with('^'))
        token.remove_suffix(1);
}

std::optional<double> read_angle(std::string_view half, const Axis& axis,
                                 Magnitude_reader* read_magnitude) {
    std::string_view tokens[3];
    std::size_t count = 0;
    for (half = Ascii::trim(half); !half.empty(); ++count) {
        const std::string_view token = half.substr(0, half.find(' '));
        if (count == 3 || token.size() > 63)
            return std::nullopt;
        tokens[count] = token;
        half = Ascii::trim_left(half.substr(token.size()));
    }
    if (count == 0)
        return std::nullopt;
    // "-45 -30" repeats its sign. In "30 -16" another angle starts, or a sign would be lost.
    const bool has_minus = is_among('-', tokens[0]);
    if (!has_minus && std::any_of(tokens + 1, tokens + count,
                                  [](std::string_view token) { return token.starts_with('-'); }))
        return std::nullopt;

    Signs signs;
    if (take_sign(tokens[0].front(), axis, signs))
        tokens[0].remove_prefix(1);
    fix_end(tokens[0], signs, axis);
    if (count > 1)
        fix_end(tokens[count - 1], signs, axis);
    if (signs.positive && signs.negative) // "-45N"
        return std::nullopt;

    const auto magnitude = read_magnitude({tokens, count}, axis);
    if (!magnitude || *magnitude > axis.limit)
        return std::nullopt;
    return signs.negative ? -*magnitude : *magnitude;
}

pe_not_result_t read_pair(std::string_view text, Magnitude_reader* read_magnitude) {
    Degree_normalizer normalizer(text);
    const std::string_view normal = normalizer.run();
    if (normal.empty())
        return std::nullopt;
    const std::size_t bar = normal.find('|');
    const auto lat = read_angle(normal.substr(0, bar), latitude_axis, read_magnitude);
    const auto lon = read_angle(normal.substr(bar + 1), longitude_axis, read_magnitude);
    return lat && lon ? pe_not_result_t({*lon, *lat}) : std::nullopt;
}

// Many languages write a comma for the point, so "45N 7,5E" may be 7.5° E or 45° 7' N 5° E. What
// reads both ways is refused.
pe_not_result_t read_angles(std::string_view text, Magnitude_reader* read_magnitude) {
    if (text.size() >= Text::capacity)
        return std::nullopt;
    const pe_not_result_t pair = read_pair(text, read_magnitude);
    const std::size_t comma = text.find(',');
    const bool may_be_point = pair && comma != nowhere && comma > 0 && comma + 1 < text.size() &&
                              Ascii::is_digit(text[comma - 1]) && Ascii::is_digit(text[comma + 1]);
    if (!may_be_point)
        return pair;
    std::string with_point(text);
    with_point[comma] = '.';
    return read_pair(with_point, read_magnitude) ? std::nullopt : pair;
}

} // namespace
} // namespace Pe_notations

pe_not_result_t pe_not_dms_to_lat_lon(pe_not_info_t&, std::string_view text) {
    return Pe_notations::read_angles(text, Pe_notations::pe_not_dms_to_dbl);
}

pe_not_result_t pe_not_ddp_to_lat_lon(pe_not_info_t&, std::string_view text) {
    return Pe_notations::read_angles(text, Pe_notations::pe_not_ddp_to_dbl);
}

int pe_dms_to_geog(const pe_object_t* gcs, int n, const char* const* strings, double (*points)[2]) {
    pe_not_info_t info(gcs);
    return Pe_notations::read_texts(info, pe_not_dms_to_lat_lon, n, strings, points);
}
