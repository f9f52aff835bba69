#include "core/geodatabase/sql/date_literals.h"

#include "core/common/ascii.h"
#include "core/common/string_utils.h"
#include "core/sqlite_rs/handles/statement.h"

#include <sqlite3.h>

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

// Texts that are no dates come behind them.
int compare_dates(void*, int length_a, const void* bytes_a, int length_b, const void* bytes_b) {
    const std::string_view a(static_cast<const char*>(bytes_a), std::size_t(length_a));
    const std::string_view b(static_cast<const char*>(bytes_b), std::size_t(length_b));
    const auto moment_a = find_geopackage_time(a), moment_b = find_geopackage_time(b);
    if (!moment_a || !moment_b)
        return moment_a ? -1 : moment_b ? 1 : a.compare(b);
    return *moment_a < *moment_b ? -1 : *moment_a > *moment_b;
}

} // namespace

void register_date_collation(sqlite3* connection) {
    Sqlite_rs::check_result(
        sqlite3_create_collation(connection, "gdb_date", SQLITE_UTF8, nullptr, compare_dates),
        connection);
}

// The standard asks for UTC, but writers also leave a local time with its offset: "…+02:00".
Common::Date_time parse_geopackage_time(std::string_view text) {
    constexpr std::size_t offset_length = 6;
    constexpr std::size_t up_to_minutes = 16;
    if (text.size() < up_to_minutes + offset_length)
        return Common::Date_time::from_string(text);
    const std::string_view offset = text.substr(text.size() - offset_length);
    if ((offset[0] != '+' && offset[0] != '-') || offset[3] != ':')
        return Common::Date_time::from_string(text);
    std::int32_t hours = 0;
    std::int32_t minutes = 0;
    Common::String_utils::str_to_int32(offset.substr(1, 2), hours);
    Common::String_utils::str_to_int32(offset.substr(4), minutes);
    const std::chrono::minutes ahead((offset[0] == '+' ? 1 : -1) * (60 * hours + minutes));
    return Common::Date_time::from_string(text.substr(0, text.size() - offset_length)) - ahead;
}

// Writers leave out the time or the fractions of a second, or give an offset from UTC.
std::optional<Common::Date_time> find_geopackage_time(std::string_view text) noexcept {
    if (text.size() < 10 || !Common::Ascii::is_digit(text[0]) || text[4] != '-' ||
        text.substr(5, 2) > "12" || text.substr(8, 2) > "31")
        return std::nullopt;
    try {
        return parse_geopackage_time(text);
    } catch (const std::exception&) {
        return std::nullopt;
    }
}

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
        result += as_text ? '(' + literal + " collate gdb_date)" : "julianday(" + literal + ')';
        rewritten = true;
    }
    return rewritten ? std::optional(std::move(result)) : std::nullopt;
}

} // namespace Vorl_runtimecore::Geodatabase
