/*
 * Turns the text of a label expression into a list of tokens in postfix order and runs that list
 * to get the label's string. Parsing happens once in set_expression, which also collects the names
 * of the attributes used; eval can then be repeated with different attributes, as it works on a
 * stack of its own. Operands are appended before their operator, so the order of the list alone
 * carries precedence and brackets. A parsing failure is kept as an error code and leaves the list
 * empty.
 */
#include "core/labeling/expressions/label_expression.h"

#include "core/common/ascii.h"
#include "core/labeling/expressions/text_cursor.h"
#include "core/labeling/expressions/tokens.h"

#include <ostream>

namespace Vorl_runtimecore::Labeling {

namespace {

// This parser descends through one label expression with a function for each level of binding, the
// loosest first. Each appends its tokens and leaves the cursor behind the white space that follows.
class Parser {
public:
    using Program = std::vector<std::shared_ptr<const Token>>;

    // The names are held by reference and filled during parsing, so the set has to outlive the
    // parser.
    Parser(std::string_view text, Attribute_names& names) : cursor_(text), names_(names) {}

    // Throws Parsing_exception.
    Program tokenize() && {
        // Skips leading white space here because the parsing functions expect the cursor to stand
        // on a token already.
        cursor_.skip_space();
        parse_concat();
        return std::move(program_);
    }

private:
    template <class Kind, class... Arguments>
    void append(Arguments... arguments) {
        program_.push_back(std::make_shared<Kind>(arguments...));
    }

    // Only white space or punctuation may follow a keyword.
    bool attempt_keyword(std::string_view keyword) {
        const std::string_view rest = cursor_.rest();
        // A keyword at the very end of the text counts as if a space followed.
        const char next = rest.size() > keyword.size() ? rest[keyword.size()] : ' ';
        const bool is_punctuation = next >= '!' && next <= '~' && !Common::Ascii::is_alnum(next);
        // The following character is checked first because a match moves the cursor. So UCASE( is
        // taken, while UCASES is left alone.
        return (is_punctuation || Common::Ascii::is_space(next)) && cursor_.attempt_match(keyword);
    }

    // CONCAT binds loosest: 1 + 2 CONCAT 3 yields 1, 2, plus, 3, CONCAT, so the sum is appended
    // before the joining.
    void parse_concat() {
        parse_plus_or_minus();
        while (attempt_keyword("CONCAT")) {
            parse_plus_or_minus();
            append<Concat_token>();
        }
    }

    void parse_plus_or_minus() {
        // Looping instead of recursing groups from the left: 9 - 4 - 3 yields 9, 4, minus, 3,
        // minus, which is 2 and not 8.
        for (parse_multiply_and_divide();;) {
            if (cursor_.attempt_match("+")) {
                parse_multiply_and_divide();
                append<Binary_operator_token<std::plus<>>>();
            } else if (cursor_.attempt_match("-")) {
                parse_multiply_and_divide();
                append<Binary_operator_token<std::minus<>>>();
            } else {
                return;
            }
        }
    }

    void parse_multiply_and_divide() {
        for (parse_parenthesis();;) {
            if (cursor_.attempt_match("/")) {
                parse_parenthesis();
                append<Binary_operator_token<std::divides<>>>();
            } else if (cursor_.attempt_match("*")) {
                parse_parenthesis();
                append<Binary_operator_token<std::multiplies<>>>();
            } else {
                return;
            }
        }
    }

    // All recursion passes through here.
    void parse_parenthesis() {
        // Bounds the recursion so that a long run of brackets or signs ends in an error instead of
        // using up the call stack. A throw leaves the counter raised, which does not matter
        // because set_expression discards the parser.
        if (nesting_++ > Text_cursor::max_nesting)
            throw Parsing_exception(Parsing_error::too_deeply_nested);
        if (cursor_.attempt_match("(")) {
            parse_concat();
            cursor_.skip_expected(")", Parsing_error::expected_close_parenthesis);
        } else {
            parse_unary_operators();
        }
        --nesting_;
    }

    void parse_unary_operators() {
        const bool negative = cursor_.attempt_match("-");
        if (negative || cursor_.attempt_match("+")) {
            // The sign takes just the next operand, so -2 * 3 negates 2 before multiplying. Going
            // through parse_parenthesis also counts repeated signs such as --2 as nesting.
            parse_parenthesis();
            append<Unary_operator_token>(negative ? -1.0 : 1.0);
        } else {
            atom();
        }
    }

    void atom() {
        // Must come before the other tests, so that a text ending after an operator is reported as
        // unexpected_end and not as a wrong character.
        if (cursor_.at_end())
            throw Parsing_exception(Parsing_error::unexpected_end);
        if (cursor_.next_char_is('"'))
            parse_string();
        else if (cursor_.next_char_is('['))
            parse_attribute();
        else if (cursor_.at_digit())
            parse_number();
        else if (attempt_keyword("UCASE"))
            parse_call<Ucase_token>(1);
        else if (attempt_keyword("LCASE"))
            parse_call<Lcase_token>(1);
        else if (attempt_keyword("NEWLINE"))
            append<Newline_token>();
        else if (attempt_keyword("ROUND"))
            parse_call<Round_token>(2);
        else if (attempt_keyword("FORMATDATETIME"))
            parse_call<Format_date_time_token>(2);
        else
            throw Parsing_exception(Parsing_error::unexpected_character);
    }

    template <class Function_token>
    void parse_call(int argument_count) {
        cursor_.skip_expected("(", Parsing_error::expected_open_parenthesis);
        // Arguments are full expressions and are appended from left to right, with the function's
        // token after the last of them.
        parse_concat();
        for (int i = 1; i < argument_count; ++i) {
            cursor_.skip_expected(",", Parsing_error::expected_comma);
            parse_concat();
        }
        cursor_.skip_expected(")", Parsing_error::expected_close_parenthesis);
        append<Function_token>();
    }

    void parse_string() {
        cursor_.take(1);
        append<Value_token>(cursor_.get_until('"'));
        cursor_.skip_expected("\"", Parsing_error::unterminated_string);
    }

    void parse_attribute() {
        cursor_.take(1);
        // Trimmed, so [ name ] and [name] ask for the same attribute.
        const std::string_view name = Common::Ascii::trim(cursor_.get_until(']'));
        cursor_.skip_expected("]", Parsing_error::unexpected_end);
        names_.emplace(name);
        append<Attribute_token>(name);
    }

    void parse_number() {
        append<Value_token>(cursor_.get_number());
        // Needed because reading a number ends at its last character, while callers look for an
        // operator right away.
        cursor_.skip_space();
    }

    Text_cursor cursor_;
    Attribute_names& names_;
    Program program_;
    int nesting_ = 0;
};

} // namespace

void Label_expression::set_expression(std::string text) {
    // Stored before parsing, since the parser reads from this member and not from the argument.
    text_ = std::move(text);
    attributes_.clear();
    error_.reset();
    program_.clear();
    if (text_.empty())
        return;
    try {
        // If parsing throws, this assignment does not take place and program_ stays empty, though
        // attributes_ keeps the names read up to then.
        program_ = Parser(text_, attributes_).tokenize();
    } catch (const Parsing_exception& failure) {
        error_ = static_cast<Parsing_error>(failure.code());
    }
}

Variant Label_expression::eval(const Attribute_map& attributes) const {
    Token::Stack stack;
    for (const auto& token : program_)
        token->apply(stack, attributes);
    // An empty text or one that failed to parse has no tokens, so the stack is empty and the label
    // is an empty string. Otherwise the value on top is converted, so the result is text even for
    // a number.
    return stack.empty() ? std::string() : variant_to_string(stack.back());
}

std::ostream& operator<<(std::ostream& stream, const Label_expression& expression) {
    return stream << expression.get_expression();
}

} // namespace Vorl_runtimecore::Labeling
