/*
 * Turns date and timestamp literals in a piece of SQL into expressions that SQLite can evaluate.
 * The SQL is cut into tokens from front to back, so quoted texts and comments are copied whole and
 * nothing inside them is taken for a literal. A literal is checked before it is written out, and a
 * bad one ends the rewriting with an exception.
 */
#include "core/geodatabase/sql/date_literals.h"

#include "core/common/ascii.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/sql/stored_dates.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

using Common::Ascii::equals_ignoring_case;

bool is_word_character(char c) {
    // Bytes from 0x80 up count as well, which keeps a UTF-8 letter of several bytes within one
    // word.
    return Common::Ascii::is_alnum(c) || c == '_' || c == '$' || (c & 0x80) != 0;
}

bool starts_date_literal(std::string_view word, std::string_view rest) {
    // The quote has to follow, so `date('now')` and a column called date stay as they are.
    return (equals_ignoring_case(word, "date") || equals_ignoring_case(word, "timestamp")) &&
           Common::Ascii::trim_left(rest).starts_with('\'');
}

} // namespace

std::size_t token_length(std::string_view sql) {
    constexpr std::pair<std::string_view, std::string_view> brackets[] = {
        {"'", "'"}, {"\"", "\""}, {"`", "`"}, {"[", "]"}, {"--", "\n"}, {"/*", "*/"}};
    for (const auto& [opening, closing] : brackets) {
        if (sql.starts_with(opening)) {
            const std::size_t end = sql.find(closing, opening.size());
            return end == sql.npos ? sql.size() : end + closing.size();
        }
    }
    for (const std::string_view operation : {"<=", ">=", "<>", "!=", "==", "<<", ">>", "||"}) {
        if (sql.starts_with(operation))
            return operation.size();
    }
    // At least 1, so that a loop that removes tokens also gets past a blank or a lone `<`.
    return std::max<std::size_t>(1, std::ranges::find_if_not(sql, is_word_character) - sql.begin());
}

void check_date_literal(std::string_view quoted) {
    // Of the 12 characters of '2014-01-31', this takes 10 from index 1. A lone quote gives an
    // empty text.
    const std::string_view text = quoted.substr(1, std::max<std::size_t>(quoted.size(), 2) - 2);
    if (!read_date_text(text))
        throw Invalid_date_exception(std::string(quoted) + " is no date", this_library);
}

std::optional<std::string> rewrite_date_literals(std::string_view sql, bool as_text) {
    std::string result;
    bool rewritten = false;
    while (!sql.empty()) {
        const std::string_view token = sql.substr(0, token_length(sql));
        sql.remove_prefix(token.size());
        if (!starts_date_literal(token, sql)) {
            result += token;
            continue;
        }
        sql = Common::Ascii::trim_left(sql);
        const std::string literal(sql.substr(0, token_length(sql)));
        sql.remove_prefix(literal.size());
        check_date_literal(literal);
        result += as_text ? '(' + literal + " collate gdb_date)" : "julianday(" + literal + ')';
        rewritten = true;
    }
    return rewritten ? std::optional(std::move(result)) : std::nullopt;
}

} // namespace Vorl_runtimecore::Geodatabase
