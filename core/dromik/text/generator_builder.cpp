/*
 * Builds trees of generators from the rules of a language, which may refer to other rules, lookup
 * tables and functions. The public build methods turn text into a token and pass it to
 * find_or_build_(), which answers from the cache or calls build_(); that in turn comes back for
 * the children. All calls on one builder share the cache, the depth and the size, so equal tokens
 * share one generator, and rules that are circular or grow too large end in an exception.
 */
#include "core/dromik/text/generator_builder.h"

#include "core/dromik/text/text_functions.h"
#include "core/dromik/text/text_tokens.h"

namespace Vorl_runtimecore::Dromik {

namespace {

// Strings may refer to each other in a circle, or double their length at each step. The built-in
// ones stay below a quarter of these limits.
constexpr std::size_t max_rule_depth = 100;
constexpr std::size_t max_rule_size = 5000;

} // namespace

Generator_builder::Generator_builder(const Directions_configuration::Style& style,
                                     const Directions_resources::Language& language)
    : style_(style), language_(language), rules_(language.strings.size()) {
    // If two strings have the same id, emplace keeps the first.
    for (const auto& [id, rule] : language.strings)
        rules_.emplace(id, rule);
}

// An unknown id gives an empty text, the same as an empty rule.
std::string_view Generator_builder::find_rule(std::string_view id) const {
    const auto found = rules_.find(id);
    return found != rules_.end() ? found->second : std::string_view();
}

Shared_generator Generator_builder::build_group(std::string_view text) {
    return find_or_build_({Token_type::sequence, text});
}

// Builds the token on which the tokenizer stands. A lookup or a function with arguments also uses
// up the following token as its key or arguments, so the caller's next move_next() goes on behind
// both.
Shared_generator Generator_builder::build_token(Resource_tokenizer& tokens) {
    Token token{tokens.get_token_type(), tokens.get_token_text()};
    if (find_lookup_(token) ||
        (token.type == Token_type::function && function_takes_arguments(style_, token.text))) {
        tokens.move_next();
        token.arguments = tokens.get_token_text();
    }
    return find_or_build_(token);
}

// Gives null for a text without tokens; whatever follows the first token and its arguments is
// ignored.
Shared_generator Generator_builder::build_first_token(std::string_view text) {
    Resource_tokenizer tokens(text);
    return tokens.move_next() ? build_token(tokens) : nullptr;
}

Shared_generator Generator_builder::find_or_build_(const Token& token) {
    // Depth 0 is a call from outside, so the size limit holds for each such build and not for the
    // life of the builder.
    if (depth_ == 0)
        size_ = 0;
    auto found = cache_.find(token);
    if (found != cache_.end()) {
        // A shared generator counts in full at each use: a token of size 40 used twice adds 80.
        // Without this, rules that double at each step would look small.
        size_ += found->second.size;
    } else {
        // A token enters the cache only when it is finished, so a rule that contains itself does
        // not find itself there and descends until this limit stops it.
        if (depth_ == max_rule_depth)
            throw std::runtime_error("The string is nested too deeply, or contains itself.");
        // Lowers the depth again even when a nested build throws. Otherwise the depth would not
        // return to 0, and later builds would neither reset the size nor have the full depth.
        struct Level {
            explicit Level(std::size_t& counter) : depth(++counter) {}
            ~Level() { --depth; }
            std::size_t& depth;
        } level(depth_);
        // The size before counts the token itself too: if it is 10 and the children add 4, the
        // size ends at 15 and 5 is stored.
        const std::size_t size_before = size_++;
        Shared_generator generator = build_(token);
        // Nested builds may have added to the cache, so the iterator is taken afresh from emplace.
        found = cache_.emplace(token, Built{std::move(generator), size_ - size_before}).first;
    }
    if (size_ > max_rule_size)
        throw std::runtime_error("The string has too many tokens.");
    return found->second.generator;
}

Shared_generator Generator_builder::build_(const Token& token) {
    // Lookups come before the switch, so a variable with the name of a table becomes that table
    // and not a string.
    if (const Directions_resources::Lookup* lookup = find_lookup_(token))
        return build_lookup_(*lookup, token.arguments);
    switch (token.type) {
    case Token_type::constant:
    case Token_type::number:
        return std::make_shared<Constant_generator>(token.text);
    case Token_type::variable:
        return build_string(token.text);
    case Token_type::restricted_variable:
        return std::make_shared<Sequence_generator<Restrict_empty>>(
            build_children_(find_rule(token.text)));
    case Token_type::function:
        return build_function(*this, token.text, token.arguments);
    case Token_type::identifier:
        return std::make_shared<Attribute_token>(token.text, Element_type::edge);
    case Token_type::sequence:
        return std::make_shared<Sequence_generator<Allow_empty>>(build_children_(token.text));
    // A comma has no generator of its own and ends in the exception below.
    case Token_type::comma:
        break;
    }
    throw std::runtime_error("Unknown token");
}

Shared_generator Generator_builder::build_lookup_(const Directions_resources::Lookup& lookup,
                                                  std::string_view key) {
    // The key and each rule of the table must yield a token, and only their first token is used.
    const auto build_required = [this](std::string_view text) {
        Shared_generator generator = build_first_token(text);
        if (!generator)
            refuse_string(text);
        return generator;
    };
    Shared_generator key_generator = build_required(key);
    Lookup_generator::Table table;
    // If a key occurs twice, the later rule replaces the earlier one.
    for (const auto& [entry, rule] : lookup.values)
        table[entry] = build_required(rule);
    if (table.empty())
        throw std::runtime_error("Failed to create lookup map: " + lookup.id);
    return std::make_shared<Lookup_generator>(std::move(key_generator), std::move(table));
}

// Builds the tokens of a text in order. The loop steps past arguments because build_token() has
// already moved over them.
std::vector<Shared_generator> Generator_builder::build_children_(std::string_view text) {
    std::vector<Shared_generator> children;
    for (Resource_tokenizer tokens(text); tokens.move_next();)
        children.push_back(build_token(tokens));
    if (children.empty())
        refuse_string(text);
    return children;
}

// Only the two kinds of variable can name a table. build_token() and build_() both ask here, so
// the key that one reads is there when the other needs it.
const Directions_resources::Lookup* Generator_builder::find_lookup_(const Token& token) const {
    if (token.type != Token_type::variable && token.type != Token_type::restricted_variable)
        return nullptr;
    return find_by_id(language_.lookups, token.text);
}

} // namespace Vorl_runtimecore::Dromik
