#pragma once

#include "core/labeling/expressions/attributes.h"

#include <iosfwd>
#include <memory>
#include <optional>
#include <vector>

namespace Vorl_runtimecore::Labeling {

class Token;

enum class Parsing_error {
    expected_open_parenthesis,
    expected_close_parenthesis,
    unterminated_string,
    unexpected_end,
    expected_comma,
    unexpected_character,
    too_deeply_nested, // over 100 parentheses or signs
};

// A label expression makes the text of a label from a feature's attributes, as in
//
//     UCASE([NAME]) CONCAT NEWLINE CONCAT ROUND([AREA] / 10000, 1) CONCAT " ha"
//
// It also has + - *, signs, parentheses, LCASE(text) and FORMATDATETIME(date, format). CONCAT binds
// loosest. Keywords are upper case, a quoted text has no escapes, and whatever follows a complete
// expression is ignored.
//
// Any threads may evaluate an expression while none sets its text.
class Label_expression {
public:
    Label_expression() = default;
    explicit Label_expression(std::string text) { set_expression(std::move(text)); }

    // A text that cannot be parsed makes the expression `empty`.
    void set_expression(std::string text);
    const std::string& get_expression() const { return text_; }

    // Whether there is no text, or one that could not be parsed.
    bool empty() const { return program_.empty(); }
    std::optional<Parsing_error> parsing_error() const { return error_; }

    // Always a text, the empty one if the expression is `empty`. A missing attribute counts as the
    // empty text. Throws what `Variant::value_as_number` throws for arithmetic on a text that is no
    // number.
    Variant eval(const Attribute_map& attributes) const;

    // After a failure, the names read until then.
    const Attribute_names& attributes_used() const { return attributes_; }
    bool attribute_used(std::string_view name) const { return attributes_.contains(name); }

    bool operator==(const Label_expression& other) const { return text_ == other.text_; }

private:
    std::string text_;
    Attribute_names attributes_;
    std::optional<Parsing_error> error_;
    std::vector<std::shared_ptr<const Token>> program_; // in postfix order
};

std::ostream& operator<<(std::ostream& stream, const Label_expression& expression);

} // namespace Vorl_runtimecore::Labeling
