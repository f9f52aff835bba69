#include "core/geodatabase/sql/date_literals.h"

#include "core/common/ascii.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

bool is_word_character(char c) {
    return Common::Ascii::is_alnum(c) || c == '_' || c == '$' || (c & 0x80) != 0;
}

// Of the word, comment, quoted text or single character that a text begins with. A doubled quote
// makes two texts of one, which does no harm here.
std::size_t token_length(std::string_view sql) {
    constexpr std::pair<std::string_view, std::string_view> brackets[] = {
        {"'", "'"}, {"\"", "\""}, {"`", "`"}, {"[", "]"}, {"--", "\n"}, {"/*", "*/"}};
    for (const auto& [opening, closing] : brackets) {
        if (sql.starts_with(opening)) {
            const std::size_t end = sql.find(closing, opening.size());
            return end == sql.npos ? sql.size() : end + closing.size();
        }
    }
    return std::max<std::size_t>(1, std::ranges::find_if_not(sql, is_word_character) - sql.begin());
}

} // namespace

std::optional<std::string> rewrite_date_literals(std::string_view sql, bool as_text) {
    std::string result;
    bool rewritten = false;
    while (!sql.empty()) {
        const std::string_view token = sql.substr(0, token_length(sql));
        sql.remove_prefix(token.size());
        if (!Common::Ascii::equals_ignoring_case(token, "date") ||
            !Common::Ascii::trim_left(sql).starts_with('\'')) {
            result += token;
            continue;
        }
        sql = Common::Ascii::trim_left(sql);
        const std::string literal(sql.substr(0, token_length(sql)));
        sql.remove_prefix(literal.size());
        result += as_text ? "replace(" + literal + ", ' ', 'T')" : "julianday(" + literal + ')';
        rewritten = true;
    }
    return rewritten ? std::optional(std::move(result)) : std::nullopt;
}

} // namespace Vorl_runtimecore::Geodatabase
