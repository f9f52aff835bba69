#pragma once

#include "core/dromik/styles/directions_configuration.h"
#include "core/dromik/text/directions_resources.h"
#include "core/dromik/text/resource_tokenizer.h"
#include "core/dromik/text/text_generator.h"

#include <map>
#include <optional>
#include <unordered_map>

namespace Vorl_runtimecore::Dromik {

// A Generator_builder is the working part of a Text_generator_factory: it builds the generators of
// tokens, and keeps each for the next use of the same token. The texts given to it must lie in the
// style or the language. Faults throw std::runtime_error.
class Generator_builder {
public:
    Generator_builder(const Directions_configuration::Style& style,
                      const Directions_resources::Language& language);

    const Directions_configuration::Style& get_style() const { return style_; }
    const Directions_resources::Language& get_language() const { return language_; }

    // The rule of a string; empty if the language lacks it.
    std::string_view find_rule(std::string_view id) const;
    bool has_string(std::string_view id) const { return rules_.contains(id); }

    // Any text will do for `id`.
    Shared_generator build_string(std::string_view id) { return build_group(find_rule(id)); }

    // All the tokens of a text, as a group that may come out empty.
    Shared_generator build_group(std::string_view text);

    // The tokenizer's current token. It moves on to the argument list, if the token has one.
    Shared_generator build_token(Resource_tokenizer& tokens);

    // The first token of a text; null if it has none.
    Shared_generator build_first_token(std::string_view text);

private:
    using Token_type = Resource_tokenizer::Token_type;

    struct Token {
        auto operator<=>(const Token&) const = default;

        Token_type type;
        std::string_view text;
        std::string_view arguments{};
    };

    struct Built {
        Shared_generator generator;
        std::size_t size; // its tokens, with those of all that it refers to
    };

    Shared_generator find_or_build_(const Token& token);
    Shared_generator build_(const Token& token);
    Shared_generator build_lookup_(const Directions_resources::Lookup& lookup,
                                   std::string_view key);
    std::vector<Shared_generator> build_children_(std::string_view text);
    const Directions_resources::Lookup* find_lookup_(const Token& token) const;

    const Directions_configuration::Style& style_;
    const Directions_resources::Language& language_;
    std::unordered_map<std::string_view, std::string_view> rules_;
    std::map<Token, Built> cache_;

    // These concern the string that is being built.
    std::size_t depth_ = 0;
    std::size_t size_ = 0;
};

} // namespace Vorl_runtimecore::Dromik
