#pragma once

#include "core/geometry/model/dynamic_array.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geometry {

// Splits the well-known text of a geometry into tokens and checks its syntax on the way, without
// recursion. Letter case does not matter, commas give no token, and nothing behind the geometry is
// read. A fault throws the invalid-argument error; after that the parser needs a reset.
class WKT_parser {
public:
    enum Token : std::uint32_t {
        token_end = 0, // before the first token and after the last
        token_point = 1,
        token_line_string = 2,
        token_polygon = 3,
        token_multi_point = 4,
        token_multi_line_string = 5,
        token_multi_polygon = 6,
        token_geometry_collection = 7,
        token_empty = 50,
        token_left_paren = 51,
        token_right_paren = 52,
        token_attribute_z = 1000,
        token_attribute_m = 2000,
        token_attribute_zm = 3000,
        token_x_literal = 0x80000000,
        token_y_literal = 0x40000000,
        token_z_literal = 0x20000000,
        token_m_literal = 0x10000000,
    };

    // Without a text every token is `token_end`.
    WKT_parser() = default;
    explicit WKT_parser(std::shared_ptr<const std::string> text) { reset_parser(std::move(text)); }

    // The text must outlive the parser.
    static WKT_parser borrowing(std::string_view text);

    void reset_parser(std::shared_ptr<const std::string> text);

    Token next_token();
    Token current_token() const { return token_; }

    // What the last tag said.
    bool has_zs() const { return has_zs_; }
    bool has_ms() const { return has_ms_; }

    // Reads the tuple on whose first number the parser stands, and returns the token behind it.
    // Leaves `z` and `m` alone when the text has none.
    Token read_point(double& x, double& y, double& z, double& m);

private:
    // What is to be read next. The bodies are numbered like their keywords.
    enum class State : std::uint8_t {
        point = token_point,
        line_string,
        polygon,
        multi_point,
        multi_line_string,
        multi_polygon,
        geometry_collection,
        geometry,
        attributes,
        first_of_multi_point, // decides whether the points have parentheses
        x_literal,
        y_literal,
        z_literal,
        m_literal,
        nothing, // what a comma may be followed by in a point
    };

    struct Step {
        State state;
        bool behind; // of the list with such elements: a comma and another, or the parenthesis
    };

    void start_(std::string_view text);
    Token run_(State state);
    Token keyword_();
    Token attributes_();
    Token open_(State first, State element);
    Token literal_(Token token);
    Token after_element_(State element);
    double take_literal_();

    char peek_() const;
    char peek_behind_white_space_();
    bool skip_word_(std::string_view word);
    bool skip_digits_();
    void skip_number_();

    std::shared_ptr<const std::string> owner_;
    std::string_view text_;
    std::size_t literal_start_ = 0;
    std::size_t position_ = 0;
    Token token_ = token_end;
    bool has_zs_ = false;
    bool has_ms_ = false;
    bool in_collection_ = false;
    Dynamic_array<Step, 8> steps_; // the last comes first
};

} // namespace Vorl_runtimecore::Geometry
