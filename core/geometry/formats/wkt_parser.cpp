/*
 * Reads WKT with a stack of steps in place of recursion. next_token takes the top step, and run_
 * reads what it stands for and pushes what must follow. A list leaves a step marked `behind` on
 * the stack, which stays until the closing parenthesis and says what may come after a comma. An
 * empty stack means that the geometry is complete. Literal tokens only mark a stretch of the text;
 * the number is converted when read_point asks for it.
 */
#include "core/geometry/formats/wkt_parser.h"

#include "core/common/string_utils.h"

namespace Vorl_runtimecore::Geometry {

WKT_parser WKT_parser::borrowing(std::string_view text) {
    WKT_parser parser;
    parser.start_(text);
    return parser;
}

void WKT_parser::reset_parser(std::shared_ptr<const std::string> text) {
    // text_ points into this string, so the parser holds on to it.
    owner_ = std::move(text);
    start_(owner_ ? *owner_ : std::string_view());
}

void WKT_parser::start_(std::string_view text) {
    text_ = text;
    position_ = 0;
    token_ = token_end;
    has_zs_ = has_ms_ = in_collection_ = false;
    steps_.clear();
    steps_.add({State::geometry, false});
}

WKT_parser::Token WKT_parser::next_token() {
    if (steps_.empty())
        return token_ = token_end;
    // A copy, because run_ and after_element_ change the stack. A `behind` step isn't popped here,
    // since another element may follow.
    const Step step = steps_.back();
    if (step.behind)
        return token_ = after_element_(step.state);
    steps_.pop_back();
    return token_ = run_(step.state);
}

WKT_parser::Token WKT_parser::run_(State state) {
    const char next = peek_behind_white_space_();
    switch (state) {
    case State::geometry:
        return keyword_();
    case State::attributes:
        return attributes_();
    case State::point:
        return open_(State::x_literal, State::nothing);
    case State::line_string:
        return open_(State::x_literal, State::x_literal);
    case State::polygon:
    case State::multi_line_string:
        return open_(State::line_string, State::line_string);
    case State::multi_point:
        return open_(State::first_of_multi_point, State::point);
    case State::multi_polygon:
        return open_(State::polygon, State::polygon);
    case State::geometry_collection:
        // Set behind the collection's own tag, so from here on each member's tag is compared with
        // the one before it.
        in_collection_ = true;
        return open_(State::geometry, State::geometry);
    case State::first_of_multi_point:
        // The top is now the list's `behind` step. Changing its element makes the points after
        // each comma bare too: in MULTIPOINT (1 2, 3 4) the 3 is then read as an x. An E can only
        // begin EMPTY.
        if (next != '(' && Common::Ascii::to_upper(next) != 'E')
            steps_.back().state = State::x_literal;
        return run_(steps_.back().state);
    case State::x_literal:
        // Pushed backwards, because the last step comes first: the tokens are x, y, z, m.
        if (has_ms_)
            steps_.add({State::m_literal, false});
        if (has_zs_)
            steps_.add({State::z_literal, false});
        steps_.add({State::y_literal, false});
        return literal_(token_x_literal);
    case State::y_literal:
        return literal_(token_y_literal);
    case State::z_literal:
        return literal_(token_z_literal);
    case State::m_literal:
        return literal_(token_m_literal);
    case State::nothing:
        break;
    }
    throw_invalid_argument_exception();
}

WKT_parser::Token WKT_parser::keyword_() {
    constexpr std::string_view keywords[] = {
        "point",           "linestring",   "polygon",           "multipoint",
        "multilinestring", "multipolygon", "geometrycollection"};
    for (std::uint8_t type = token_point; type <= token_geometry_collection; ++type) {
        if (skip_word_(keywords[type - token_point])) {
            // The cast holds because State numbers the bodies like the tokens. The step for the
            // tag lies on top, so it is read before the body.
            steps_.add({State(type), false});
            steps_.add({State::attributes, false});
            return Token(type);
        }
    }
    throw_invalid_argument_exception();
}

WKT_parser::Token WKT_parser::attributes_() {
    const bool z = skip_word_("z");
    const bool m = skip_word_("m");
    // A collection tagged Z takes only members tagged Z, and an untagged one only untagged
    // members.
    if (position_ == text_.size() || (in_collection_ && (z != has_zs_ || m != has_ms_)))
        throw_invalid_argument_exception();
    has_zs_ = z;
    has_ms_ = m;
    // ZM gives 1000 + 2000 = 3000. Without a tag there is no token for it, and the body's first
    // token comes instead.
    return z || m ? Token(z * token_attribute_z + m * token_attribute_m) : next_token();
}

WKT_parser::Token WKT_parser::open_(State first, State element) {
    if (skip_word_("empty"))
        return token_empty;
    if (!skip_word_("("))
        throw_invalid_argument_exception();
    steps_.add({element, true});
    steps_.add({first, false});
    return token_left_paren;
}

WKT_parser::Token WKT_parser::after_element_(State element) {
    const char next = peek_behind_white_space_();
    ++position_;
    if (next == ',')
        return run_(element);
    if (next != ')')
        throw_invalid_argument_exception();
    steps_.pop_back();
    return token_right_paren;
}

WKT_parser::Token WKT_parser::literal_(Token token) {
    literal_start_ = position_;
    if (!skip_word_("nan"))
        skip_number_();
    return token;
}

WKT_parser::Token WKT_parser::read_point(double& x, double& y, double& z, double& m) {
    x = take_literal_();
    y = take_literal_();
    if (has_zs_)
        z = take_literal_();
    if (has_ms_)
        m = take_literal_();
    return token_;
}

double WKT_parser::take_literal_() {
    // Literal tokens are at least 0x10000000 and the others at most 3000, so one comparison tells
    // them apart.
    if (token_ < token_m_literal)
        throw_invalid_argument_exception();
    double value = 0;
    Common::String_utils::str_to_double(text_.substr(literal_start_, position_ - literal_start_),
                                        value);
    // May move literal_start_, so the value has to be converted first.
    next_token();
    return value;
}

// A geometry ends in a parenthesis or in EMPTY, so whoever looks further needs more text.
char WKT_parser::peek_() const {
    if (position_ >= text_.size())
        throw_invalid_argument_exception();
    return text_[position_];
}

char WKT_parser::peek_behind_white_space_() {
    while (Common::Ascii::is_space(peek_()))
        ++position_;
    return text_[position_];
}

bool WKT_parser::skip_word_(std::string_view word) {
    const bool found = Common::Ascii::starts_with_ignoring_case(text_.substr(position_), word);
    position_ += found ? word.size() : 0;
    return found;
}

bool WKT_parser::skip_digits_() {
    const std::size_t start = position_;
    while (Common::Ascii::is_digit(peek_()))
        ++position_;
    return position_ > start;
}

void WKT_parser::skip_number_() {
    const auto skip_either = [&](char a, char b) {
        const bool found = peek_() == a || peek_() == b;
        position_ += found;
        return found;
    };
    skip_either('+', '-');
    bool is_number = skip_digits_();
    // The operator |= reads the digits in either case, where || would leave them. So 5. and .5 are
    // numbers, a lone dot is not, and 1e fails for want of an exponent.
    if (skip_either('.', '.'))
        is_number |= skip_digits_();
    if (skip_either('e', 'E')) {
        skip_either('+', '-');
        is_number &= skip_digits_();
    }
    if (!is_number)
        throw_invalid_argument_exception();
}

} // namespace Vorl_runtimecore::Geometry
