#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Dromik {

// A Directions_rule_tokenizer cuts a condition of a style into tokens, and checks its syntax:
//
//   rule    = operand { ("And " | "Or ") operand }
//   operand = [ "Not " ] ( "(" rule ")" | "@" name | name "(" arguments ")" )
//
// Spaces may stand between tokens. The text must outlive the tokenizer. Every fault throws
// std::runtime_error, from the call that meets it.
class Directions_rule_tokenizer {
public:
    // Of two operators, the greater binds more tightly.
    enum class Token_type {
        none,
        open_bracket,
        close_bracket,
        or_operator,
        and_operator,
        not_operator,
        function_call, // from its name to its closing bracket
        function_name,
        parameter,
        fact, // without the "@"
    };

    // A Function_tokenizer cuts a function call into its name and its parameters.
    class Function_tokenizer {
    public:
        explicit Function_tokenizer(std::string_view call) : rest_(call) {}

        // False once the list has closed; the last token then stays.
        bool go_next();

        Token_type get_token_type() const { return type_; }
        std::string get_token_data() const { return std::string(token_); }

    private:
        void go_identifier_();
        void go_parameter_();

        std::string_view rest_;
        std::string_view token_;
        Token_type type_ = Token_type::none;
        bool finished_ = false;
    };

    explicit Directions_rule_tokenizer(std::string_view rule) : rest_(rule) {}

    // False at the end of a well-formed rule.
    bool go_next();

    Token_type get_token_type() const { return type_; }

    // A bracket leaves the text of the token before it.
    std::string get_token_data() const { return std::string(token_); }

private:
    void go_left_();
    void go_right_();
    bool take_operator_(std::string_view word, Token_type type);

    std::string_view rest_;
    std::string_view token_;
    Token_type type_ = Token_type::none;
    std::size_t depth_ = 0;
};

} // namespace Vorl_runtimecore::Dromik
