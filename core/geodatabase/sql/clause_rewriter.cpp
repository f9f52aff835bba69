/*
 * Rewrites a clause of SQL for SQLite, and supplies the functions and collations that the result
 * calls. Clause_rewriter splits the clause into tokens, walks over them once, and at each operator
 * or function notes what to write around the operands. The notes depend on what the Column_finder
 * tells about a name, above all whether it is a date, a number or may hold text. They are joined
 * into the new clause at the end. A connection needs register_query_functions before it can run a
 * clause that uses these functions.
 */
#include "core/geodatabase/sql/clause_rewriter.h"

#include "core/common/ascii.h"
#include "core/common/sqlite_exceptions.h"
#include "core/common/unicode_text.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/base/names.h"
#include "core/geodatabase/sql/date_literals.h"
#include "core/geodatabase/sql/stored_dates.h"
#include "core/sqlite_rs/handles/connection.h"

#include <sqlite3.h>

#include <cmath>

namespace Vorl_runtimecore::Geodatabase {

namespace {

using Words = std::initializer_list<std::string_view>;

// A word, quoted text or sign of a clause, with what is written around it.
struct Token {
    // A view into the clause, which must outlive the token. The tests go by `text`, even after
    // `written` has been replaced.
    std::string_view text;
    std::string before{};
    std::string written{};
    std::string after{};
    std::string blank{}; // also comments
    // Set where a word in double quotes could be meant as a text. clear_up_name_ acts on it if the
    // word is no column.
    bool may_be_text = false;

    bool is(Words words) const {
        return std::ranges::any_of(words, [&](std::string_view word) {
            return Common::Ascii::equals_ignoring_case(text, word);
        });
    }
    bool is_text() const { return text.front() == '\''; }
    bool is_in_double_quotes() const { return text.front() == '"' && is_quoted_name(text); }
    // Works because the added part directly follows `text` in the same clause.
    void extend(std::size_t length) {
        text = {text.data(), text.size() + length};
        written = text;
    }
    // 1 for what opens a group, -1 for what closes one, otherwise 0. A `case` counts like a
    // parenthesis, so that its `when` and `then` do not end an operand around it.
    int nesting() const { return is({"(", "case"}) - is({")", "end"}); }
    bool is_comparison() const { return is({"=", "==", "<>", "!=", "<", "<=", ">", ">=", "is"}); }
    // Arithmetic signs are not among these, so `a + 1` is one operand.
    bool ends_operand() const {
        return is_comparison() ||
               is({",",    ";",     "and",   "or",     "not",    "between", "in",
                   "like", "glob",  "match", "regexp", "isnull", "notnull", "escape",
                   "when", "then",  "else",  "where",  "on",     "having",  "select",
                   "by",   "order", "group", "limit"});
    }
};

// Bytes above 127 count as letters, which makes characters beyond ASCII part of a name in UTF-8.
bool is_letter(char c) {
    return Common::Ascii::is_alpha(c) || (c & 0x80) != 0;
}

// In double quotes or not.
bool is_name(std::string_view token) {
    return is_letter(token.front()) || token.front() == '_' ||
           (token.front() == '"' && is_quoted_name(token));
}

using Name_test = std::function<bool(std::string_view name)>;

// Operands are pairs of token indexes. A token that is no longer wanted is therefore emptied and
// not erased, as erasing would shift the operands already noted. The two functions are held by
// reference and must outlive the rewriter.
class Clause_rewriter {
public:
    Clause_rewriter(std::string_view clause, bool dates_as_text, const Column_finder& column_of,
                    const Name_test& is_elsewhere)
        : dates_as_text_(dates_as_text), column_of_(column_of), is_elsewhere_(is_elsewhere) {
        while (!clause.empty()) {
            const std::string_view text = clause.substr(0, token_length(clause));
            clause.remove_prefix(text.size());
            // Blanks and comments stay with the token before them, or with the start of the
            // clause, and are written out again unchanged.
            if (Common::Ascii::is_space(text.front()) || text.starts_with("--") ||
                text.starts_with("/*"))
                (tokens_.empty() ? start_ : tokens_.back().blank) += text;
            else if (text.front() == '"' && !tokens_.empty() && tokens_.back().blank.empty() &&
                     tokens_.back().text.front() == '"')
                tokens_.back().extend(text.size()); // a doubled quote is part of a name
            else
                tokens_.push_back({.text = text, .written = std::string(text)});
        }
        // With a subquery, a name may belong to another table. Number conversions and changes of
        // spelling are then left out.
        has_subquery_ =
            std::ranges::any_of(tokens_, [](const Token& token) { return token.is({"select"}); });
        // Taken as one operand, the clause as a whole also covers a CURRENT_DATE that is in no
        // comparison. compare_ tries again with narrower operands, which can succeed where this
        // found a column of times elsewhere.
        unify_today_({{0, tokens_.size()}});
    }

    // Changes the tokens as it goes, so it is meant to be called once. The branches are tried in
    // order: `not` before `null`, for instance, is handled before the general case of a name.
    std::string rewritten() {
        for (std::size_t i = 0; i < tokens_.size(); ++i) {
            Token& token = tokens_[i];
            if (token.is_comparison())
                compare_({before_(i), after_(last_word_of_operator_(i))},
                         token.is({"<", "<=", ">", ">="}));
            else if (token.is({"isnull", "notnull"}) || (token.is({"not"}) && is_(i + 1, {"null"})))
                unify_dates_({before_(i)});
            else if (token.is({"between"}))
                unify_range_(i);
            else if (token.is({"in"}) && is_(i + 1, {"("}) && !is_(i + 2, {"select", "with"}))
                unify_list_(i);
            else if (token.is({"like"}))
                call_like_(i);
            else if (token.is({"glob", "match", "regexp"}))
                keep_texts_({before_(i - is_negated_(i)), after_(i)});
            else if (is_(i + 1, {"("}))
                call_function_(i);
            else
                count_factor_(i);
        }
        // Comes after the walk, because an operator marks the words behind it with may_be_text.
        std::ranges::for_each(tokens_, [this](Token& token) { clear_up_name_(token); });
        // A call within another's argument may have been found after that.
        std::ranges::stable_sort(calls_, {}, [](const Call& call) { return call.around.size(); });
        // Shorter operands come first, and each later call is written around the earlier ones. For
        // equal operands the order of finding decides: `gdb_utc_text(` noted before `collate
        // gdb_date` gives ` gdb_utc_text(Seen) collate gdb_date `. An operand needs at least one
        // token here, which is ensured before a call is noted.
        for (const Call& call : calls_) {
            tokens_[call.around.begin].before.insert(0, call.start);
            tokens_[call.around.end - 1].after += call.end;
        }
        std::string clause = start_;
        for (const Token& token : tokens_)
            clause.append(token.before)
                .append(token.written)
                .append(token.after)
                .append(token.blank);
        return clause;
    }

private:
    // The tokens from `begin` up to `end`.
    struct Operand {
        std::size_t begin;
        std::size_t end;

        bool empty() const { return begin >= end; }
        std::size_t size() const { return end - begin; }
    };

    // What is written around an operand.
    struct Call {
        Operand around;
        std::string start;
        std::string end;
    };

    // False beyond the last token, so callers can look ahead freely. An index one before 0 wraps
    // to a huge number and is false, too.
    bool is_(std::size_t index, Words words) const {
        return index < tokens_.size() && tokens_[index].is(words);
    }

    // And is not the name of a function, or a word such as `date` before a text.
    bool stands_alone_(std::size_t index) const {
        return !is_(index + 1, {"("}) &&
               !(index + 1 < tokens_.size() && tokens_[index + 1].is_text());
    }

    // For `is not distinct from` this goes from `is` to `from`, so that the right operand starts
    // behind the whole operator.
    std::size_t last_word_of_operator_(std::size_t index) const {
        while (tokens_[index].is({"is", "not", "distinct"}) &&
               is_(index + 1, {"not", "distinct", "from"}))
            ++index;
        return index;
    }

    // The operand behind a token. After the `=` of `a = b + (c and d) or e` it is `b + (c and d)`:
    // the `and` lies one level deeper, and the `or` ends it. A parenthesis that closes an outer
    // group ends it as well. It can be empty.
    Operand after_(std::size_t index) const {
        const std::size_t begin = std::min(index + 1, tokens_.size());
        std::size_t end = begin;
        for (int depth = 0; end < tokens_.size(); ++end) {
            depth += tokens_[end].nesting();
            if (depth < 0 || (depth == 0 && tokens_[end].ends_operand()))
                break;
        }
        return {begin, end};
    }

    // The mirror of after_: going backward, a closing parenthesis leads deeper, and an opening one
    // without a partner ends the operand.
    Operand before_(std::size_t index) const {
        std::size_t begin = index;
        for (int depth = 0; begin > 0; --begin) {
            depth -= tokens_[begin - 1].nesting();
            if (depth < 0 || (depth == 0 && tokens_[begin - 1].ends_operand()))
                break;
        }
        return {begin, index};
    }

    bool is_negated_(std::size_t index) const { return index > 0 && is_(index - 1, {"not"}); }

    // The first bound ends at the `and`, which is therefore the token that the second bound
    // follows. In `x not between a and b`, the operand on the left ends before the `not`.
    void unify_range_(std::size_t between) {
        const Operand first = after_(between);
        compare_({before_(between - is_negated_(between)), first, after_(first.end)}, true);
    }

    // Collects the value on the left and the entries of the list. The opening parenthesis serves
    // as the first separator, and the closing one ends the loop.
    void unify_list_(std::size_t in) {
        std::vector<Operand> operands{before_(in - is_negated_(in))};
        std::size_t separator = in + 1;
        do {
            operands.push_back(after_(separator));
            separator = operands.back().end;
        } while (is_(separator, {","}));
        compare_(operands, false);
    }

    // Prepares operands that are compared with each other. Number conversion is needed just where
    // order matters: for equality, a text that is no number does no harm.
    void compare_(const std::vector<Operand>& operands, bool by_size) {
        keep_texts_(operands);
        unify_today_(operands);
        unify_dates_(operands);
        if (by_size)
            std::ranges::for_each(operands, [this](Operand operand) { count_numbers_(operand); });
    }

    // SQLite has each text behind all numbers, and calculates with the digits that it begins with.
    void count_numbers_(Operand operand) {
        // `Pop > 5` becomes ` cast(gdb_if_number(Pop) as numeric) > 5` if the column may hold
        // text. A value such as 'unknown' then is NULL and fails the comparison, where it would
        // otherwise be greater than 5.
        const auto column = column_(operand);
        if (column && column->may_hold_text && !has_subquery_)
            call_(operand, "cast(gdb_if_number", " as numeric)");
    }

    // Covers a column next to an arithmetic sign. In `Pop * 2 > 5` the operand of the comparison
    // is no mere column, so compare_ leaves it alone, and the conversion is noted here. A
    // qualified name takes in the two tokens before it.
    void count_factor_(std::size_t name) {
        const auto is_sign = [this](std::size_t at) { return is_(at, {"+", "-", "*", "/", "%"}); };
        const std::size_t begin = name >= 2 && is_(name - 1, {"."}) ? name - 2 : name;
        if (is_sign(name + 1) || (begin > 0 && is_sign(begin - 1)))
            count_numbers_({begin, name + 1});
    }

    // What the first operand is compared with may be texts in double quotes. A number is greater or
    // less than any text, so there only what begins like a number or a date is one.
    void keep_texts_(const std::vector<Operand>& operands) {
        // In `Name = "Bern"`, the word may be a text if Name can hold one. Beside a number column,
        // "12" may be a text because of its first character, while "Height" remains a name.
        const bool is_text = may_hold_text_(operands.front());
        for (std::size_t i = 1; i < operands.size(); ++i) {
            const auto [begin, end] = operands[i];
            if (end == begin + 1 && tokens_[begin].is_in_double_quotes())
                tokens_[begin].may_be_text |= is_text || !is_letter(tokens_[begin].text[1]);
        }
    }

    // Names in brackets or backticks count as text without being looked up. Names of functions are
    // passed over, but what is in their arguments is looked at.
    bool may_hold_text_(Operand operand) const {
        for (std::size_t i = operand.begin; i < operand.end; ++i) {
            const std::string_view text = tokens_[i].text;
            if (text.front() == '[' || text.front() == '`')
                return true;
            if (!is_name(text) || is_(i + 1, {"("}))
                continue;
            const auto column = column_of_(text);
            if (column ? column->date == Date_column::none && !column->is_number
                       : has_subquery_ && !Sqlite_rs::is_keyword(text)) // another table's
                return true;
        }
        return false;
    }

    // What closes the parenthesis or the `case` there, or the clause's end.
    std::size_t end_of_group_(std::size_t opening) const {
        std::size_t end = opening;
        for (int depth = 0; end < tokens_.size(); ++end) {
            depth += tokens_[end].nesting();
            if (depth == 0)
                break;
        }
        return end;
    }

    // Runs for whatever stands before an opening parenthesis, including words such as `and`. Those
    // match none of the function names, and the last loop leaves them out through ends_operand.
    void call_function_(std::size_t name) {
        const std::size_t end = end_of_group_(name + 1);
        if (end == tokens_.size())
            return; // SQLite will refuse it
        Token& function = tokens_[name];
        if (function.is({"lower", "upper"}))
            function.written = "gdb_" + function.written;
        // The collation is written behind the closing parenthesis, so that it applies to the
        // result of the call. It lets the two lowercase forms of sigma compare as equal.
        if (function.is({"lower"}))
            calls_.push_back({{end, end + 1}, "", " collate gdb_sigma "});
        if (function.is({"abs", "round"}))
            count_numbers_(after_(name + 1));
        // Arguments in double quotes, such as "now", may be texts here. Columns of times are
        // brought into one form first, with their qualifier if they have one.
        if (function.is({"date", "time", "datetime", "julianday", "strftime", "unixepoch"})) {
            for (std::size_t i = name + 2; i < end; ++i) {
                tokens_[i].may_be_text = true;
                const Operand column{is_(i - 1, {"."}) ? i - 2 : i, i + 1};
                if (stands_alone_(i) && date_column_(column) == Date_column::time)
                    unify_time_(column);
            }
        }
        // Arguments are not operands of a comparison, so calculations in them, such as `max(Seen +
        // 14, Due)`, are handled here. The search for an argument starts at the parenthesis and
        // then at whichever token ended the one before.
        for (std::size_t before = name + 1; before < end && !function.ends_operand();) {
            const Operand argument = after_(before);
            calculate_date_(argument);
            before = std::max(argument.end, before + 1);
        }
    }

    // A name that the Column_finder knows gets the column's own spelling, in quotes. One in double
    // quotes that is no column becomes a text if it is marked or has neither letter nor digit, as
    // in "%". With a subquery, it stays a name if is_elsewhere_ recognizes it.
    void clear_up_name_(Token& token) const {
        if (!is_name(token.text))
            return;
        if (const auto column = column_of_(token.text)) {
            // In a subquery, the name may be that of another table's column.
            if (!has_subquery_ && !same_name(column->name, token.text) &&
                !Sqlite_rs::is_keyword(token.text))
                token.written = quote_name(column->name);
        } else if (token.is_in_double_quotes()) {
            const bool is_word = std::ranges::any_of(
                token.text, [](char c) { return is_letter(c) || Common::Ascii::is_digit(c); });
            if ((token.may_be_text || !is_word) && !(has_subquery_ && is_elsewhere_(token.text)))
                token.written = Sqlite_rs::quote_text(unquote_name(token.text));
        }
    }

    // `a not like b escape c` becomes `not gdb_like(a, b, c)`.
    void call_like_(std::size_t like) {
        const bool negated = is_negated_(like);
        const Operand text = before_(like - negated), pattern = after_(like);
        const bool escapes = is_(pattern.end, {"escape"});
        const Operand last = escapes ? after_(pattern.end) : pattern;
        if (text.empty() || pattern.empty() || last.empty())
            return; // SQLite will refuse it
        keep_texts_({text, pattern, last});
        // The call reaches from the text to the last operand, and the words between them become
        // commas. The outer parentheses hold `not` to the call, as it would otherwise bind more
        // loosely than a comparison beside it.
        calls_.push_back({{text.begin, last.end},
                          negated ? "(not gdb_like(" : " gdb_like(",
                          negated ? "))" : ")"});
        tokens_[like].written = ",";
        if (negated)
            tokens_[like - 1].written.clear();
        if (escapes)
            tokens_[pattern.end].written = ",";
    }

    // The column that an operand is, if that is all.
    std::optional<Clause_column> column_(Operand operand) const {
        // Strips parentheses around the whole, then accepts `Seen` or `t.Seen`. The qualifier is
        // not looked at. Anything longer, as well as a text, is no column.
        auto [begin, end] = operand;
        for (; end - begin > 2 && is_(begin, {"("}) && is_(end - 1, {")"}); ++begin)
            --end;
        const bool qualified = end - begin == 3 && is_(begin + 1, {"."});
        if ((!qualified && end - begin != 1) || tokens_[end - 1].is_text())
            return std::nullopt;
        return column_of_(tokens_[end - 1].text);
    }

    Date_column date_column_(Operand operand) const {
        const auto column = column_(operand);
        return column ? column->date : Date_column::none;
    }

    // Brings operands to a common kind of date, the greatest that a column or calculation among
    // them has. Without one, nothing is converted. The call to calculate_date_ also notes changes
    // for the calculations themselves.
    void unify_dates_(const std::vector<Operand>& operands) {
        if (std::ranges::any_of(operands, &Operand::empty))
            return;
        Date_column wanted = Date_column::none;
        for (const Operand operand : operands)
            wanted = std::max({wanted, date_column_(operand), calculate_date_(operand)});
        if (wanted == Date_column::none)
            return;
        for (const Operand operand : operands) {
            if (date_column_(operand) == Date_column::time)
                unify_time_(operand);
            // An operand of another kind is converted. Texts of times are compared by a collation,
            // and other date columns pass through gdb_if_date, which turns what is no date into
            // NULL. An indexed column stays bare there, since SQLite could not use its index for a
            // call around it.
            if (date_column_(operand) != wanted)
                convert_(operand, wanted);
            else if (dates_as_text_ && wanted == Date_column::time)
                calls_.push_back({operand, "", " collate gdb_date "});
            else if (dates_as_text_ && !column_(operand)->is_indexed)
                call_(operand, "gdb_if_date");
        }
    }

    // Has a calculation with date columns count in days, as in `CURRENT_DATE - Seen`, and tells
    // whether it gives a date itself, as `Seen + 14` does. One without a column is of the given
    // kind, if that is known.
    Date_column calculate_date_(Operand operand, Date_column kind = Date_column::none) {
        // `groups` is a stack with the sign of each open parenthesis, so that a sign within one is
        // combined with the sign before it. In `a - (b - c)` the dates count as 1, -1 and 1.
        std::vector<Operand> dates;
        std::vector<int> groups{1};
        int sign = 1, count = 0; // of dates, less those that are subtracted
        bool calculates = false;
        for (std::size_t i = operand.begin; i < operand.end; ++i) {
            if (is_(i, {"+", "-"})) {
                calculates = true;
                sign = is_(i, {"+"}) ? groups.back() : -groups.back();
            } else if (is_(i, {"case"}) || (is_(i, {"("}) && is_(i + 1, {"select", "with"}))) {
                i = end_of_group_(i); // what it compares and counts with is not what it gives
            } else if (is_(i, {"("})) {
                groups.push_back(sign);
            } else if (is_(i, {")"}) && groups.size() > 1) {
                // What a function gives is not known to be a date, except for julianday, which
                // counts as one. Its arguments are skipped here; call_function_ handles them.
                groups.pop_back();
            } else if (is_name(tokens_[i].text) && is_(i + 1, {"("})) {
                count += is_(i, {"julianday"}) ? sign : 0;
                i = end_of_group_(i + 1);
            } else if (is_(i, {"current_date", "current_timestamp"}) || is_date_text_(i)) {
                // A preceding `date` or `timestamp` belongs to the text and is taken into the same
                // operand.
                const bool is_typed = i > operand.begin && is_(i - 1, {"date", "timestamp"});
                dates.push_back({i - is_typed, i + 1});
                count += sign;
            } else if (stands_alone_(i)) {
                const Operand column{i > operand.begin + 1 && is_(i - 1, {"."}) ? i - 2 : i, i + 1};
                if (const Date_column date = date_column_(column); date != Date_column::none) {
                    dates.push_back(column);
                    count += sign;
                    kind = std::max(kind, date);
                }
            }
        }
        // Without a sign there is no calculation. Without a known kind, as with texts alone,
        // nothing is written yet: convert_ comes back with the kind that the other operands have.
        if (!calculates || kind == Date_column::none)
            return Date_column::none;
        for (const Operand date : dates) {
            if (date_column_(date) == Date_column::time)
                unify_time_(date);
            if (is_(date.begin, {"current_date", "current_timestamp"}))
                write_clock_(tokens_[date.begin], kind);
            else
                call_(date, "gdb_julian_day");
        }
        // `Seen + 14` counts 1 and is a date. `CURRENT_DATE - Seen` counts 0 and is a number of
        // days, which must not be converted like a date.
        return count == 1 ? kind : Date_column::none;
    }

    bool is_date_text_(std::size_t index) const {
        const std::string_view text = tokens_[index].text;
        return text.size() > 2 && text.front() == '\'' &&
               read_date_text(text.substr(1, text.size() - 2));
    }

    // Today or now as a number, to which days can be added.
    static void write_clock_(Token& token, Date_column wanted) {
        // Days go by the local calendar and times by UTC. For a column of days, `current_date`
        // becomes `julianday('now', 'localtime', 'start of day')`. Other tokens are left as they
        // are.
        const std::string clock = wanted == Date_column::day ? "'now', 'localtime'" : "'now'";
        if (token.is({"current_timestamp"}))
            token.written = "julianday(" + clock + ')';
        else if (token.is({"current_date"}))
            token.written = "julianday(" + clock + ", 'start of day')";
    }

    // Programs write times in several ways, and one of them goes by the clock.
    void unify_time_(Operand column) {
        // Applies to times stored as text; where dates are not texts, the column stays bare.
        if (dates_as_text_)
            call_(column, "gdb_utc_text");
    }

    // Beside columns of days alone, today is the clock's within functions, too, where SQLite has
    // the day in UTC. What a subquery names may be another table's.
    void unify_today_(const std::vector<Operand>& operands) {
        // Takes the tokens that nothing has rewritten yet. They are changed just if the operands
        // name a column of days, no column of times and no subquery, as local and UTC days would
        // otherwise be mixed.
        std::vector<Token*> today;
        for (const auto& [begin, end] : operands) {
            for (std::size_t i = begin; i < end; ++i) {
                if (tokens_[i].is({"current_date"}) && tokens_[i].written == tokens_[i].text)
                    today.push_back(&tokens_[i]);
            }
        }
        if (today.empty())
            return;
        bool names_days = false;
        for (const auto& [begin, end] : operands) {
            for (std::size_t i = begin; i < end; ++i) {
                if (tokens_[i].is({"select"}))
                    return;
                const bool is_column = is_name(tokens_[i].text) && stands_alone_(i);
                const auto column = is_column ? column_of_(tokens_[i].text) : std::nullopt;
                if (column && column->date == Date_column::time)
                    return;
                names_days |= column && column->date == Date_column::day;
            }
        }
        for (Token* token : today) {
            if (names_days)
                token->written = "date('now', 'localtime')";
        }
    }

    void call_(Operand argument, std::string_view function, std::string_view behind = "") {
        // The blank in front keeps the function's name apart from a word that touches the operand,
        // as in `in"Seen"`.
        calls_.push_back({argument, ' ' + std::string(function) + '(', ')' + std::string(behind)});
    }

    // Writes the function that gives an operand the wanted kind. NULL needs none, and a lone text
    // is passed to check_date_literal first.
    void convert_(Operand operand, Date_column wanted) {
        const Token& first = tokens_[operand.begin];
        const bool alone = operand.end - operand.begin == 1;
        if (alone && first.is({"null"}))
            return;
        if (alone && first.is_text())
            check_date_literal(first.text);
        // Now that the kind is known, a calculation of texts alone, such as `'2020-01-01' + 7`,
        // can be put in days.
        if (date_column_(operand) == Date_column::none)
            calculate_date_(operand, wanted);
        // The clock is written where it is part of the operand's own value. In `(current_date)`
        // the parenthesis does not count and the word is replaced; in `max(current_date, 5)` it is
        // at depth 1 and stays. The closing parenthesis of a mere group would bring the depth to
        // -1, so it is held at 0.
        int depth = 0; // but for parentheses that only group
        for (std::size_t i = operand.begin; i < operand.end; ++i) {
            const bool groups =
                tokens_[i].is({"("}) && (i == operand.begin || !is_name(tokens_[i - 1].text));
            if (depth > 0 || !groups)
                depth = std::max(depth + tokens_[i].nesting(), 0);
            if (depth == 0)
                write_clock_(tokens_[i], wanted);
        }
        call_(operand, wanted == Date_column::day ? "gdb_day_text"
                       : dates_as_text_           ? "gdb_time_text"
                                                  : "gdb_julian_day");
    }

    const bool dates_as_text_;
    const Column_finder& column_of_;
    const Name_test& is_elsewhere_;
    bool has_subquery_ = false;
    std::string start_;
    std::vector<Token> tokens_;
    std::vector<Call> calls_;
};

// Of the years that SQLite knows. They end with 9999.
bool is_julian_day(double number) {
    return number >= 0 && number < 5373484.5;
}

// The moment that a value stands for, and nothing for what is no date.
std::optional<Common::Date_time> moment_of(Sqlite_rs::Value value) {
    // A number in the range of Julian days is one; others are milliseconds since 1970, so
    // 1000000000000 lies in September 2001. Negative numbers are milliseconds, too. The clamp
    // keeps the value within what llround can return.
    if (value.is_number() && is_julian_day(value.real()))
        return Common::Date_time::from_julian_date(value.real());
    if (value.is_number())
        return Common::Date_time::from_unix_milliseconds(
            std::llround(std::clamp(value.real(), -1e15, 1e15)));
    const auto date = value.is_text() ? read_date_text(value.text()) : std::nullopt;
    return date ? std::optional(date->moment()) : std::nullopt;
}

// A number that is a Julian day passes unchanged, so a second call around the first alters
// nothing. What is no date sets no result, which SQLite takes as NULL.
void make_julian_day(Sqlite_rs::Arguments arguments, Sqlite_rs::Result result) {
    if (arguments[0].is_number() && is_julian_day(arguments[0].real()))
        result.set(arguments[0]);
    else if (const auto moment = moment_of(arguments[0]))
        result.set(moment->to_julian_date());
}

void make_time_text(Sqlite_rs::Arguments arguments, Sqlite_rs::Result result) {
    if (const auto moment = moment_of(arguments[0]))
        result.set(to_geopackage_time(*moment));
}

void make_day_text(Sqlite_rs::Arguments arguments, Sqlite_rs::Result result) {
    using namespace std::chrono_literals;
    const auto date = arguments[0].is_text() ? read_date_text(arguments[0].text()) : std::nullopt;
    // Tells moments from mere days. A text with an offset or a time other than midnight is a
    // moment, and so is a number of milliseconds. A Julian day is not, since write_clock_ has
    // already put it in local time.
    const bool is_moment = date ? date->offset || date->time_of_day.value_or(0ms) != 0ms
                                : arguments[0].is_number() && !is_julian_day(arguments[0].real());
    // A moment is handed to to_geopackage_day. For a mere day, the first 10 characters of the
    // time's text are the date, so '2020-05-01' stays the same day.
    if (is_moment)
        result.set(to_geopackage_day(*moment_of(arguments[0])));
    else if (const auto moment = moment_of(arguments[0]))
        result.set(std::string_view(to_geopackage_time(*moment)).substr(0, 10));
}

// A text with an offset already names its moment and is passed on as it is. Other values go
// through unified_geopackage_time, and what that cannot read gives NULL.
void make_utc_text(Sqlite_rs::Arguments arguments, Sqlite_rs::Result result) {
    const Sqlite_rs::Value value = arguments[0];
    const auto date = value.is_text() ? read_date_text(value.text()) : std::nullopt;
    if (date && date->offset)
        result.set(value);
    else if (const auto time = unified_geopackage_time(value))
        result.set(*time);
}

// Other programs let people type any text into a GeoPackage's date.
void pass_date(Sqlite_rs::Arguments arguments, Sqlite_rs::Result result) {
    const Sqlite_rs::Value value = arguments[0];
    // The value itself is passed on, not a normalized form, so comparisons still see what is
    // stored.
    if (value.is_text() ? read_date_text(value.text()).has_value()
                        : find_geopackage_time(value).has_value())
        result.set(value);
}

// Nor do they keep a number column free of texts. One that is a number as a whole, as SQLite makes
// it of a text that comes into such a column, is one here, too.
void pass_number(Sqlite_rs::Arguments arguments, Sqlite_rs::Result result) {
    const Sqlite_rs::Value value = arguments[0];
    // SQLite numbers its types with integer and float first, so this accepts those two. The text
    // '12' counts as an integer, while '12 km' stays a text and gives NULL.
    if (value.is_number() || sqlite3_value_numeric_type(value.handle()) <= SQLITE_FLOAT)
        result.set(value);
}

void match_like(Sqlite_rs::Schema_limits& limits, Sqlite_rs::Arguments arguments,
                Sqlite_rs::Result result) {
    const bool escapes = arguments.size() == 3;
    // As in SQL, a NULL among the arguments makes the result NULL.
    if (arguments[0].is_null() || arguments[1].is_null() || (escapes && arguments[2].is_null()))
        return;
    std::string_view escape = escapes ? arguments[2].text() : "";
    // take_character removes the first character from `escape`. If something remains, there was
    // more than one, and the next test throws. Without an escape, 0 is passed on.
    const char32_t escaping = escape.empty() ? 0 : Common::Unicode::take_character(escape);
    if (escapes && (escaping == 0 || !escape.empty()))
        throw Common::Sqlite_error_exception("ESCAPE expression must be a single character",
                                             this_library);
    const std::string_view text = arguments[0].text(), pattern = arguments[1].text();
    constexpr double comparisons = 5; // as one that ignores letter case takes longer
    // The cost is estimated before the work begins: 100 bytes of text and 10 of pattern count as
    // 5000. If the limits do not admit that, the statement fails as interrupted.
    if (!limits.admits_call(comparisons * double(text.size()) * double(pattern.size())))
        Sqlite_rs::check_result(SQLITE_INTERRUPT, nullptr);
    result.set(Common::Unicode::is_like(text, pattern, escaping));
}

// What SQLite's own functions do with what is no text.
template <auto convert>
void change_case(Sqlite_rs::Arguments arguments, Sqlite_rs::Result result) {
    if (!arguments[0].is_null())
        result.set(convert(arguments[0].text()));
}

// As bytes, but that "ς" and "σ" are one. They differ in the second byte alone.
int compare_with_one_sigma(void*, int length_a, const void* bytes_a, int length_b,
                           const void* bytes_b) {
    // In UTF-8 the two sigmas are CF 82 and CF 83. As these are neighbors, treating them as equal
    // leaves the order towards other characters consistent. A sorting collation needs that.
    const std::string_view a(static_cast<const char*>(bytes_a), std::size_t(length_a));
    const std::string_view b(static_cast<const char*>(bytes_b), std::size_t(length_b));
    constexpr std::string_view final_sigma = "ς", sigma = "σ";
    const auto is_sigma = [&](std::string_view text, std::size_t at) {
        return at > 0 && text[at - 1] == sigma[0] &&
               (text[at] == sigma[1] || text[at] == final_sigma[1]);
    };
    for (std::size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
        // Compared as unsigned, because char may be signed and would then put characters beyond
        // ASCII before the others.
        if (a[i] != b[i] && !(is_sigma(a, i) && is_sigma(b, i)))
            return std::uint8_t(a[i]) < std::uint8_t(b[i]) ? -1 : 1;
    }
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

int compare_for_people(void*, int length_a, const void* bytes_a, int length_b,
                       const void* bytes_b) {
    return Common::Unicode::compare_for_people(
        {static_cast<const char*>(bytes_a), std::size_t(length_a)},
        {static_cast<const char*>(bytes_b), std::size_t(length_b)});
}

} // namespace

std::string rewrite_clause(std::string_view clause, bool dates_as_text, const Column_finder& column,
                           const Name_test& is_elsewhere) {
    return Clause_rewriter(clause, dates_as_text, column, is_elsewhere).rewritten();
}

// Tells whether a name that is in double quotes or goes beyond ASCII is no column, or is spelled
// differently from its column. Plain names are not looked up.
bool has_unusual_names(std::string_view clause, const Column_finder& column) {
    if (std::ranges::none_of(clause, [](char c) { return c == '"' || (c & 0x80) != 0; }))
        return false; // such as a long list of ids
    while (!clause.empty()) {
        const std::string_view text = clause.substr(0, token_length(clause));
        clause.remove_prefix(text.size());
        if (!is_name(text) || (text.front() != '"' &&
                               std::ranges::none_of(text, [](char c) { return (c & 0x80) != 0; })))
            continue;
        const auto found = column(text);
        if (!found || !same_name(found->name, text))
            return true;
    }
    return false;
}

// Must run on a connection before clauses that call these functions. The function for LIKE keeps a
// reference to the connection, so the object must stay where it is for as long as it can run
// statements.
void register_query_functions(Sqlite_rs::Connection& connection) {
    using enum Sqlite_rs::Function_kind;
    connection.create_function("gdb_julian_day", 1, pure, &make_julian_day);
    connection.create_function("gdb_time_text", 1, pure, &make_time_text);
    connection.create_function("gdb_day_text", 1, pure, &make_day_text);
    connection.create_function("gdb_utc_text", 1, pure, &make_utc_text);
    connection.create_function("gdb_if_date", 1, pure, &pass_date);
    connection.create_function("gdb_if_number", 1, pure, &pass_number);
    // Two arguments serve a LIKE without ESCAPE, three one with it.
    for (const int arity : {2, 3}) {
        connection.create_function(
            "gdb_like", arity, pure,
            [&connection](Sqlite_rs::Arguments arguments, Sqlite_rs::Result result) {
                match_like(connection.schema_limits(), arguments, result);
            });
    }
    connection.create_function("gdb_lower", 1, pure, &change_case<&Common::Unicode::to_lower>);
    connection.create_function("gdb_upper", 1, pure, &change_case<&Common::Unicode::to_upper>);
    register_date_collation(connection.handle());
    const auto add_collation = [&](const char* name, auto compare) {
        Sqlite_rs::check_result(
            sqlite3_create_collation(connection.handle(), name, SQLITE_UTF8, nullptr, compare),
            connection.handle());
    };
    add_collation(people_order.data(), &compare_for_people);
    add_collation("gdb_sigma", &compare_with_one_sigma);
}

} // namespace Vorl_runtimecore::Geodatabase
