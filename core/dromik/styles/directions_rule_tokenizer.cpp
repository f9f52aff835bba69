/*
 * Walks a condition from left to right, one token per call, and throws at the first piece that
 * cannot stand where it is. What may come next follows from the type of the last token: after an
 * operand an operator or a closing bracket, otherwise an operand. The depth of open brackets is
 * carried alongside, so that both the end of the text and each ")" can be checked. The text of a
 * function_call token can go to a Function_tokenizer, which splits it further, again one token per
 * call.
 */
#include "core/dromik/styles/directions_rule_tokenizer.h"

#include "core/dromik/styles/text_scanning.h"

#include <stdexcept>

namespace Vorl_runtimecore::Dromik {

namespace {

void require_of_rule(bool condition) {
    if (!condition)
        throw std::runtime_error("Unexpected rule error.");
}

std::string_view take_function_call(std::string_view& rest) {
    using namespace Scanning;
    // Taking shortens rest from the front, so the start is kept to span the whole call, as in
    // "f(a, b)".
    const auto start = rest.begin();
    require_of_rule(!take_identifier(rest).empty() && take(rest, "("));
    take_while(rest, [](char c) { return is_name_character(c) || c == ' ' || c == ','; });
    require_of_rule(take(rest, ")"));
    return {start, rest.begin()};
}

} // namespace

bool Directions_rule_tokenizer::go_next() {
    const bool after_operand = type_ == Token_type::fact || type_ == Token_type::function_call ||
                               type_ == Token_type::close_bracket;
    Scanning::skip_spaces(rest_);
    if (rest_.empty()) {
        // An empty rule, "@a And " and "(@a" all throw here.
        require_of_rule(after_operand && depth_ == 0);
        return false;
    }
    if (after_operand)
        go_right_();
    else
        go_left_();
    return true;
}

void Directions_rule_tokenizer::go_left_() {
    // Read before type_ is overwritten: "Not Not @a" throws, while in "Not (Not @a)" the bracket
    // comes between.
    const bool negated = type_ == Token_type::not_operator;
    if (Scanning::take(rest_, "(")) {
        type_ = Token_type::open_bracket;
        ++depth_;
    } else if (Scanning::take(rest_, "@")) {
        type_ = Token_type::fact;
        token_ = Scanning::take_identifier(rest_);
        require_of_rule(!token_.empty());
    } else if (take_operator_("Not ", Token_type::not_operator)) {
        require_of_rule(!negated);
    } else {
        type_ = Token_type::function_call;
        token_ = take_function_call(rest_);
    }
}

void Directions_rule_tokenizer::go_right_() {
    if (take_operator_("Or ", Token_type::or_operator) ||
        take_operator_("And ", Token_type::and_operator))
        return;
    // depth_ is unsigned, and testing it first keeps the decrement below from wrapping.
    require_of_rule(depth_ > 0 && Scanning::take(rest_, ")"));
    type_ = Token_type::close_bracket;
    --depth_;
}

bool Directions_rule_tokenizer::take_operator_(std::string_view word, Token_type type) {
    if (!Scanning::take(rest_, word))
        return false;
    token_ = word;
    type_ = type;
    return true;
}

bool Directions_rule_tokenizer::Function_tokenizer::go_next() {
    if (type_ == Token_type::none)
        go_identifier_();
    else if (!finished_)
        go_parameter_();
    return !finished_;
}

void Directions_rule_tokenizer::Function_tokenizer::go_identifier_() {
    token_ = Scanning::take_identifier(rest_);
    require_of_rule(!token_.empty() && Scanning::take(rest_, "("));
    type_ = Token_type::function_name;
}

void Directions_rule_tokenizer::Function_tokenizer::go_parameter_() {
    using namespace Scanning;
    skip_spaces(rest_);
    // "f()" ends here at once; in "f(a, )" the comma is taken first, and the missing parameter
    // then throws.
    finished_ = take(rest_, ")");
    if (finished_)
        return;
    require_of_rule(type_ == Token_type::function_name || take(rest_, ","));
    skip_spaces(rest_);
    require_of_rule(!rest_.empty() && Common::Ascii::is_alnum(rest_.front()));
    token_ = take_while(rest_, [](char c) { return is_name_character(c) || c == '.'; });
    type_ = Token_type::parameter;
}

} // namespace Vorl_runtimecore::Dromik
