/*
 * Turns names and texts into SQL tokens and back. Quoting goes through enclosed, which doubles the
 * quote character inside; unquote_name reverses that for whatever is_quoted_name accepts. That
 * check also lets quote_name leave a finished token alone, so quoting twice does no harm.
 */
#include "core/sqlite_rs/handles/names.h"

#include "core/common/ascii.h"

#include <algorithm>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

std::string enclosed(std::string_view text, char quote) {
    std::string result(1, quote);
    result.reserve(text.size() + 2);
    // A name like a"b becomes "a""b". The reserved size is exact when nothing has to be doubled;
    // otherwise the string grows.
    for (const char c : text)
        result.append(c == quote ? 2 : 1, c);
    return result += quote;
}

} // namespace

bool is_quoted_name(std::string_view name) {
    if (name.size() < 2 || name.front() != name.back() || (name[0] != '"' && name[0] != '\''))
        return false;
    const std::string_view inner = name.substr(1, name.size() - 2);
    for (std::size_t i = 0; i < inner.size(); ++i) {
        // Each quote inside must be followed at once by its twin, which the increment skips. So
        // "a""b" passes, while "a"b" fails at the b and a lone quote at the end fails for want of
        // a twin. Two quotes with nothing between them are a quoted empty name.
        if (inner[i] == name[0] && (++i == inner.size() || inner[i] != name[0]))
            return false;
    }
    return true;
}

std::string quote_name(std::string_view name) {
    return name == "*" || is_quoted_name(name) ? std::string(name) : quote_bare_name(name);
}

// A column really called * needs this one, as quote_name would pass it on as the wildcard. The
// same goes for a bare name that happens to begin and end with quotes.
std::string quote_bare_name(std::string_view name) {
    return enclosed(name, '"');
}

std::string unquote_name(std::string_view name) {
    if (!is_quoted_name(name))
        return std::string(name);
    std::string bare;
    // After a quote the step is two, so one of each pair is kept: "a""b" gives a"b. The bound
    // leaves out the closing quote.
    for (std::size_t i = 1; i + 1 < name.size(); i += name[i] == name[0] ? 2 : 1)
        bare += name[i];
    return bare;
}

std::string quote_text(std::string_view text) {
    return enclosed(text, '\'');
}

// The word is put in upper case and compared whole, so entries of the list must be in upper case
// to be found. A quoted keyword doesn't match, as its quotes count as characters.
bool is_keyword(std::string_view name) {
    // clang-format off
    static constexpr std::string_view keywords[] = {
        "ABORT", "ACTION", "ADD", "AFTER", "ALL", "ALTER", "ANALYZE", "AND", "AS", "ASC", "ATTACH",
        "AUTOINCREMENT", "BEFORE", "BEGIN", "BETWEEN", "BY", "CASCADE", "CASE", "CAST", "CHECK",
        "COLLATE", "COLUMN", "COMMIT", "CONFLICT", "CONSTRAINT", "CREATE", "CROSS", "CURRENT_DATE",
        "CURRENT_TIME", "CURRENT_TIMESTAMP", "DATABASE", "DEFAULT", "DEFERRABLE", "DEFERRED",
        "DELETE", "DESC", "DETACH", "DISTINCT", "DROP", "EACH", "ELSE", "END", "ESCAPE", "EXCEPT",
        "EXCLUSIVE", "EXISTS", "EXPLAIN", "FAIL", "FOR", "FOREIGN", "FROM", "FULL", "GLOB",
        "GROUP", "HAVING", "IF", "IGNORE", "IMMEDIATE", "IN", "INDEX", "INDEXED", "INITIALLY",
        "INNER", "INSERT", "INSTEAD", "INTERSECT", "INTO", "IS", "ISNULL", "JOIN", "KEY", "LEFT",
        "LIKE", "LIMIT", "MATCH", "NATURAL", "NO", "NOT", "NOTNULL", "NULL", "OF", "OFFSET", "ON",
        "OR", "ORDER", "OUTER", "PLAN", "PRAGMA", "PRIMARY", "QUERY", "RAISE", "REFERENCES",
        "REGEXP", "REINDEX", "RELEASE", "RENAME", "REPLACE", "RESTRICT", "RIGHT", "ROLLBACK",
        "ROW", "SAVEPOINT", "SELECT", "SET", "TABLE", "TEMP", "TEMPORARY", "THEN", "TO",
        "TRANSACTION", "TRIGGER", "UNION", "UNIQUE", "UPDATE", "USING", "VACUUM", "VALUES", "VIEW",
        "VIRTUAL", "WHEN", "WHERE"};
    // clang-format on
    return std::ranges::find(keywords, Common::Ascii::to_upper(name)) != std::end(keywords);
}

} // namespace Vorl_runtimecore::Sqlite_rs
