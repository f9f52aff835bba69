/*
 * Each call of move_next skips blanks and then chooses by the next characters which kind of token
 * to cut from the front of rest_. The process_ methods set type_ and text_ and leave rest_ just
 * behind the token. A sequence is handed out uncut, so a nested group needs a tokenizer of its own
 * over its text.
 */
#include "core/dromik/text/resource_tokenizer.h"

#include "core/dromik/styles/text_scanning.h"

#include <stdexcept>
#include <string>

namespace Vorl_runtimecore::Dromik {

namespace {

constexpr char unexpected_end[] = "Unexpected end of expression at";
constexpr char identifier_expected[] = "Token identifier is expected";
constexpr char variable_expected[] = "Variable identifier is expected.";

[[noreturn]] void refuse_rule_at(const char* complaint, std::string_view rest) {
    throw std::runtime_error(complaint + (" \"" + std::string(rest)) + " \"");
}

} // namespace

bool Resource_tokenizer::move_next() {
    using namespace Scanning;
    take_while(rest_, [](char c) { return c == ' ' || c == '\n'; });
    if (rest_.empty())
        return false;

    // The longer sign @@ must be tried before @, or a restricted variable would be read as a plain
    // one without a name.
    if (take(rest_, "#")) {
        process_name_(Token_type::function, identifier_expected);
    } else if (take(rest_, "@@")) {
        process_name_(Token_type::restricted_variable, variable_expected);
    } else if (take(rest_, "@")) {
        process_name_(Token_type::variable, variable_expected);
    } else if (take(rest_, "(")) {
        process_sequence_();
    } else if (rest_.front() == ')') {
        throw std::runtime_error(unexpected_end);
    } else if (rest_.front() == '{') {
        process_constant_();
    } else if (rest_.front() == ',') {
        process_comma_separator_();
    } else if (Common::Ascii::is_digit(rest_.front())) {
        type_ = Token_type::number;
        text_ = take_while(rest_, Common::Ascii::is_digit);
    } else if (Common::Ascii::is_alpha(rest_.front())) {
        process_name_(Token_type::identifier, identifier_expected);
    } else {
        throw std::runtime_error(identifier_expected);
    }
    return true;
}

void Resource_tokenizer::process_name_(Token_type type, const char* complaint) {
    type_ = type;
    text_ = Scanning::take_while(rest_, Scanning::is_name_character);
    if (text_.empty())
        throw std::runtime_error(complaint);
}

// Brackets within constants do not count.
void Resource_tokenizer::process_sequence_() {
    // The opening bracket is already taken, so the depth starts at 1 and the sequence ends where
    // it falls to 0: in "a (b) c) d" that is the second closing bracket.
    std::size_t depth = 1;
    bool in_constant = false;
    for (std::size_t i = 0; i < rest_.size(); ++i) {
        // Inside a constant this branch takes each character, up to and including the closing
        // brace.
        if (in_constant || rest_[i] == '{') {
            in_constant = rest_[i] != '}';
        } else if (rest_[i] == '(') {
            ++depth;
        } else if (rest_[i] == ')' && --depth == 0) {
            type_ = Token_type::sequence;
            text_ = rest_.substr(0, i);
            rest_.remove_prefix(i + 1);
            return;
        }
    }
    refuse_rule_at(unexpected_end, rest_);
}

void Resource_tokenizer::process_constant_() {
    const std::size_t end = rest_.find('}');
    if (end == std::string_view::npos)
        refuse_rule_at(unexpected_end, rest_);
    type_ = Token_type::constant;
    text_ = rest_.substr(1, end - 1);
    rest_.remove_prefix(end + 1);
}

void Resource_tokenizer::process_comma_separator_() {
    // type_ still holds the previous token here, so two commas in a row are refused while a comma
    // after another token passes.
    if (type_ == Token_type::comma)
        refuse_rule_at("Comma symbol is unexpected at", rest_);
    type_ = Token_type::comma;
    text_ = {};
    rest_.remove_prefix(1);
}

} // namespace Vorl_runtimecore::Dromik
