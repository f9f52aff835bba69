#pragma once

#include <string_view>

namespace Vorl_runtimecore::Dromik {

// A Resource_tokenizer cuts a rule of a language into tokens. The rule must outlive it and the
// texts that it hands out. A fault throws std::runtime_error.
class Resource_tokenizer {
public:
    // A token's text is without its signs and outer brackets.
    enum class Token_type {
        constant = 1,        // {any text}
        variable,            // @Name: another string, which may come out empty
        restricted_variable, // @@Name: another string, without which its group vanishes
        function,            // #Name
        identifier,          // NAME: an attribute of the road
        sequence,            // (a group, or the arguments of what stands before it)
        number,
        comma = 9,
    };

    // Until the first move, the token is a sequence of the whole rule.
    explicit Resource_tokenizer(std::string_view rule) : rest_(rule), text_(rule) {}

    // False at the end of the rule; the last token then stays.
    bool move_next();

    Token_type get_token_type() const { return type_; }
    std::string_view get_token_text() const { return text_; }

private:
    void process_name_(Token_type type, const char* complaint);
    void process_sequence_();
    void process_constant_();
    void process_comma_separator_();

    std::string_view rest_;
    std::string_view text_;
    Token_type type_ = Token_type::sequence;
};

} // namespace Vorl_runtimecore::Dromik
