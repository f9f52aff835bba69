#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Sample_data::Locator {

// A Kind holds what people call the places of a type, whatever these bear as a name. What has no
// name is called by the first word in the language of its country.
struct Kind {
    std::string_view type;
    std::vector<std::string> english;
    std::vector<std::string> german;
    // What only some of them are, in either language. Those that bear such a word in their names
    // are meant first.
    std::vector<std::string> special = {};

    // Returns all of these words.
    std::vector<std::string> words() const;

    // Returns what to call a place without a name, by the code of its country's language.
    const std::string& name_in(std::string_view language) const;
};

std::span<const Kind> all_kinds();

// Returns null for a type that nobody looks for by its word.
const Kind* find_kind(std::string_view type);

} // namespace Sample_data::Locator
