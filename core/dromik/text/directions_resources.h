#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Vorl_runtimecore::Dromik {

// Directions_resources holds the wording of one directions style in one language. Every list is in
// the order of its document, and a rule is a text for Resource_tokenizer.
struct Directions_resources {
    // A Lookup is a table of rules by key, such as the ordinal numbers.
    struct Lookup {
        std::string id{};
        std::string default_value{};
        std::vector<std::pair<std::string, std::string>> values{};
    };

    struct Language {
        std::string id{};          // "pt-BR"
        std::string description{}; // its name in itself
        std::string style_id{};
        std::vector<Lookup> lookups{};
        std::vector<std::pair<std::string, std::string>> strings{}; // id and rule
    };

    // Reads a language document; null if it has no style with an id. An empty text throws
    // Dromik_exception, a faulty one std::runtime_error or an exception of the JSON parser.
    static std::unique_ptr<Language> load_from_string(std::string_view document);
};

} // namespace Vorl_runtimecore::Dromik
