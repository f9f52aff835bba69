#include "core/sqlite_rs/handles/unmistakable_names.h"

#include "core/common/ascii.h"

#include <algorithm>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

// Of the comment, the quoted text or the name that a piece of SQL begins with, or else the word or
// sign. What has no end goes to that of the SQL.
std::size_t token_length(std::string_view sql) {
    constexpr std::pair<std::string_view, std::string_view> brackets[] = {
        {"'", "'"}, {"\"", "\""}, {"`", "`"}, {"[", "]"}, {"--", "\n"}, {"/*", "*/"}};
    for (const auto& [opening, closing] : brackets) {
        if (!sql.starts_with(opening))
            continue;
        std::size_t end = sql.find(closing, opening.size());
        while (opening == closing && end != sql.npos && sql.substr(end + 1).starts_with(closing))
            end = sql.find(closing, end + 2); // a doubled quote is part of the text
        return end == sql.npos ? sql.size() : end + closing.size();
    }
    const auto is_letter = [](char c) { return Common::Ascii::is_alnum(c) || c == '_'; };
    return std::max<std::size_t>(1, std::ranges::find_if_not(sql, is_letter) - sql.begin());
}

// Temporary things are in no file.
bool creates_or_alters_for_good(std::string_view sql) {
    const auto begins_with = [](std::string_view text, std::string_view word) {
        return Common::Ascii::equals_ignoring_case(text.substr(0, word.size()), word);
    };
    return begins_with(sql, "alter") ||
           (begins_with(sql, "create") &&
            !begins_with(Common::Ascii::trim_left(sql.substr(6)), "temp"));
}

bool is_blank(std::string_view token) {
    return Common::Ascii::is_space(token.front()) || token.starts_with("--") ||
           token.starts_with("/*");
}

// One with a backquote and a closing bracket stays as it is.
void rewrite_name(std::string& sql, std::size_t start, std::size_t length) {
    std::string name;
    for (std::size_t i = start + 1; i + 1 < start + length; i += sql[i] == '"' ? 2 : 1)
        name += sql[i];
    const bool in_brackets = name.find('`') != name.npos;
    if (in_brackets && name.find(']') != name.npos)
        return;
    name = (in_brackets ? '[' + name + ']' : '`' + name + '`');
    name.resize(length, ' ');
    sql.replace(start, length, name);
}

} // namespace

std::string with_unmistakable_names(std::string_view sql) {
    std::string result(sql);
    bool has_begun = false;
    for (std::size_t at = 0; at < sql.size();) {
        const std::string_view token = sql.substr(at, token_length(sql.substr(at)));
        if (has_begun ? token == ";" : creates_or_alters_for_good(sql.substr(at)))
            break;
        has_begun |= !is_blank(token) && token != ";";
        if (token.front() == '"' && token.size() > 1 && token.back() == '"')
            rewrite_name(result, at, token.size());
        at += token.size();
    }
    return result;
}

} // namespace Vorl_runtimecore::Sqlite_rs
