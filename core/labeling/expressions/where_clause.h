#pragma once

#include "core/labeling/expressions/attributes.h"

#include <memory>

namespace Vorl_runtimecore::Labeling {

class Where_clause_node;

// A where clause is a condition on a feature's attributes, parsed once and evaluated for each
// feature that does not come from a database.
//
// It has SQL's OR, AND, NOT, BETWEEN, IS NULL, IN, LIKE, comparisons and arithmetic; names may
// stand in brackets or double quotes. Unlike in SQL,
// - the left operand decides whether texts or numbers are compared, and all numbers are doubles;
// - null is 0 or the empty text to everything but IS NULL;
// - names are case-sensitive, and so is LIKE (see `Like_matcher`);
// - a number starts with a digit and has no exponent;
// - whatever follows a complete condition is ignored.
//
// Any threads may evaluate a clause while none sets its text.
class Where_clause {
public:
    enum class Parsing_status {
        not_parsed = 0,
        success = 1,
        empty_expression = 2,
        missing_open_parenthesis = 3, // also a function's closing one
        missing_close_parenthesis = 4,
        unterminated_string = 5,
        unexpected_end = 6,
        missing_and = 9,
        missing_null = 10,
        missing_escape_quote = 11,
        too_deeply_nested = 12, // over 100 parentheses or signs, or a chain of 1000 operators
    };

    enum class Evaluation_mode { unset, evaluable, has_function_call };

    // A text that cannot be parsed shows only in the status.
    void set_expression(std::string_view text);

    // True for every feature unless the status is `success`. Throws Not_implemented_exception if
    // the text calls a function, and what `Variant::value_as_number` throws where a number meets a
    // text that is none.
    bool eval(const Attribute_map& attributes) const;

    Parsing_status status() const { return status_; }
    Evaluation_mode evaluation_mode() const { return evaluation_mode_; }

    // After a failure, the names read until then.
    const Attribute_names& attribute_names() const { return attribute_names_; }

    // Null until a text is set.
    const Where_clause_node* root() const { return root_.get(); }

private:
    Attribute_names attribute_names_;
    std::shared_ptr<const Where_clause_node> root_;
    Parsing_status status_ = Parsing_status::not_parsed;
    Evaluation_mode evaluation_mode_ = Evaluation_mode::unset;
};

} // namespace Vorl_runtimecore::Labeling
