/*
 * Holds where clauses against SQLite: the same 63 rows go into a database in memory and into
 * attribute maps, each condition runs on both, and the selected ids must agree. Fixed conditions
 * come first, then random ones that grow from numbers to predicates to nested conditions. Further
 * tests pin down where the clauses deliberately differ from SQL, which status a bad text gives,
 * which attributes are named, and how LIKE patterns treat sets and empty texts.
 */
#include "core/labeling/expressions/where_clause.h"

#include "core/common/exception.h"
#include "core/labeling/expressions/like_matcher.h"

#include <gtest/gtest.h>
#include <sqlite3.h>

#include <random>

namespace Vorl_runtimecore::Labeling {
namespace {

using Status = Where_clause::Parsing_status;

Where_clause clause_of(std::string_view text) {
    Where_clause clause;
    clause.set_expression(text);
    return clause;
}

// Holds the same rows in SQLite and as attribute maps. Only `opt` has nulls, and no text is empty.
class Where_clause_and_sqlite : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_EQ(sqlite3_open(":memory:", &database_), SQLITE_OK);
        // SQLite's LIKE ignores the case of ASCII letters by default, while the clause compares
        // bytes. Without this, 'A%' would select "abc" only in SQLite.
        query("PRAGMA case_sensitive_like=ON");
        query("CREATE TABLE t(id INTEGER, a INTEGER, x REAL, name TEXT, NOTES TEXT, opt INTEGER)");
        const char* names[] = {"O'Brien", "abc", "ABC", "ab", "a%b", "a_b", "abab", "b", "\u00c4b"};
        // id / 7 reaches 8 for id 62, the last index of the nine names, so a 64th row would read
        // past the array.
        for (int id = 0; id < 63; ++id) {
            const int a = id % 7 - 3;
            // These are halves from -2 to 3, which doubles hold exactly and "%f" prints without
            // loss, so both sides compare equal numbers.
            const double x = (id % 11 - 4) * 0.5;
            const char *name = names[id % 9], *notes = names[id / 7];
            // %Q adds the quotes and doubles those inside, as in 'O''Brien'. The text belongs to
            // SQLite's allocator, hence sqlite3_free below.
            char* insert = sqlite3_mprintf("INSERT INTO t VALUES(%d, %d, %f, %Q, %Q, %s)", id, a, x,
                                           name, notes, id % 4 < 2 ? "NULL" : "0");
            query(insert);
            sqlite3_free(insert);
            rows_.push_back({{"a", a}, {"x", x}, {"name", name}, {"NOTES", notes}});
            // Of four rows one lacks `opt`, one holds a null and two hold 0. SQLite has NULL for
            // the first two, so a missing attribute has to count as null as well.
            if (id % 4 != 0)
                rows_.back()["opt"] = id % 4 == 1 ? Variant(Variant::Null{}) : Variant(0);
        }
    }
    void TearDown() override { sqlite3_close(database_); }

    std::vector<int> query(const std::string& sql) {
        std::vector<int> ids;
        const auto collect = [](void* into, int, char** values, char**) {
            static_cast<std::vector<int>*>(into)->push_back(std::atoi(values[0]));
            return 0;
        };
        EXPECT_EQ(sqlite3_exec(database_, sql.c_str(), collect, &ids, nullptr), SQLITE_OK) << sql;
        return ids;
    }

    void expect_same_rows(const std::string& text) {
        const Where_clause clause = clause_of(text);
        // A clause that failed to parse accepts each row, so the status is checked apart from the
        // ids.
        EXPECT_EQ(clause.status(), Status::success) << text;
        std::vector<int> ids;
        for (int id = 0; id < std::ssize(rows_); ++id) {
            if (clause.eval(rows_[id]))
                ids.push_back(id);
        }
        EXPECT_EQ(ids, query("SELECT id FROM t WHERE " + text + " ORDER BY id")) << text;
    }

    std::string one_of(std::initializer_list<std::string> choices) {
        return choices.begin()[random_() % choices.size()];
    }

    std::string number(int depth) {
        // Depth 0 must return here, as the modulo below would divide by zero. Both operands get a
        // smaller depth, so the recursion ends.
        if (depth == 0)
            return one_of({"a", "x", "[a]", "\"x\"", "2", "0.5", "-1", "-a", "+3"});
        const std::string left = number(depth - 1), right = number(random_() % depth);
        // The spaces around the minus matter: a and -1 joined without them would give "a--1",
        // where SQLite starts a comment. The divisor is 4.0 because SQLite divides integers to
        // whole numbers, 3/4 to 0, and the clause does not.
        return one_of({left + " + " + right, left + " - " + right, left + "*" + right,
                       "(" + left + ")", "-(" + left + ")", left + "/4.0"});
    }

    std::string predicate() {
        const std::string comparison = one_of({"=", " <> ", "!=", "<", " <= ", ">", ">="});
        const std::string negation = one_of({" ", " NOT "}), field = one_of({"name", "NOTES"});
        const std::string left = number(2), right = number(1), atom = number(0);
        const std::string text = one_of({"'ab'", "'O''Brien'", "'B'", "'z'", "NOTES"});
        std::string pattern = one_of({"a", "%", "A"});
        // "_" comes only behind an "a" or an escape. It stands for one byte in the clause but one
        // character in SQLite, and the only name with a two-byte letter has no "a", so the two
        // cannot disagree. "!" is added only together with the character it escapes.
        for (int i = random_() % 5; i > 0; --i)
            pattern += one_of({"%", "%", "a", "b", "!%", "!_", "a_"});
        return one_of({left + comparison + right, field + comparison + text,
                       left + negation + "BETWEEN " + atom + " AND " + right,
                       field + negation + "between 'B' and " + text,
                       left + negation + "IN (" + atom + ", -2,1)",
                       field + negation + "IN('b', " + text + ")",
                       field + negation + "LIKE '" + pattern + "' ESCAPE '!'",
                       "opt IS" + negation + "NULL"});
    }

    std::string condition(int depth) {
        if (depth == 0)
            return one_of({"", "", "NOT "}) + predicate();
        const std::string left = condition(depth - 1), right = condition(random_() % depth);
        return one_of({left + " AND " + right, left + " or " + right,
                       "(" + left + " OR " + right + ")", "NOT(" + left + ")"});
    }

private:
    sqlite3* database_ = nullptr;
    std::vector<Attribute_map> rows_;
    std::mt19937 random_{1};
};

TEST_F(Where_clause_and_sqlite, SelectTheSameRows) {
    // "a - 1 - 1 = 0" selects a = 2 if subtraction groups from the left, but a = 0 if it grouped
    // from the right.
    for (const char* text : {"a IN (-1)", "a * 2 = 2 * -3", "a != 1", "name = 'O''Brien'",
                             "NOTES = 'ab'", " a", "a < x < 1", "a - 1 - 1 = 0", "x / 2 / 2 = 0.5",
                             "name LIKE '%ab'", "name LIKE '%_b'", "name LIKE 'a_b'", "a = '2'"})
        expect_same_rows(text);
    // The depth runs through 0 to 3. The first failure ends the loop, so its condition is not
    // buried under later ones.
    for (int i = 0; i < 1500 && !HasFailure(); ++i)
        expect_same_rows(condition(i % 4));
}

TEST(Where_clause, DiffersFromSqlWhereItSaysSo) {
    const Attribute_map row{{"a", 1}, {"five", "5"}, {"my field", 2}, {"null", Variant::Null{}}};
    // Comparing a with 'abc' throws, as the last check shows, so the final three conditions hold
    // only if OR, AND and IN stop as soon as the result is known. "A IS NULL" holds because names
    // are case-sensitive and the row has only "a".
    for (const char* text :
         {"a = 1 xyz", "a=1AND a>0", "[ my field ] = 2", "five <> 5", "5 = five", "a / 2 = 0.5",
          "five + 'x' = '5x'", "five * 2 = ''", "A IS NULL", "[null] = 0", "10 / 0 > 99999",
          "a <> ''", "NOT a <= ''", "'True'", "NOT five", "0 IN ()", "a = 1 OR a = 'abc'",
          "NOT (a = 2 AND a = 'abc')", "a IN (1, 'abc')"}) {
        const Where_clause clause = clause_of(text);
        EXPECT_EQ(clause.status(), Status::success) << text;
        EXPECT_TRUE(clause.eval(row)) << text;
    }
    EXPECT_THROW(clause_of("a = 'abc'").eval(row), std::invalid_argument);
}

TEST(Where_clause, ReportsABadTextAndThenExcludesNothing) {
    const auto repeated = [](std::string_view piece) {
        std::string text;
        for (int i = 0; i < 100'000; ++i)
            text += piece;
        return text + "0";
    };
    // Unlike CONCAT in a label expression, a flat chain of OR or "*" counts as nesting here. In
    // 'it'' the doubled quote is a character of the text, so nothing closes it.
    const std::pair<std::string, Status> cases[] = {
        {"", Status::empty_expression},
        {"  ", Status::unexpected_end},
        {"a =", Status::unexpected_end},
        {"[a = 1", Status::unexpected_end},
        {"a IN 1", Status::missing_open_parenthesis},
        {"a IN (1, 2+3)", Status::missing_close_parenthesis},
        {"(a = 1", Status::missing_close_parenthesis},
        {"f(a", Status::missing_open_parenthesis},
        {"a = 'it''", Status::unterminated_string},
        {"a BETWEEN 1 5", Status::missing_and},
        {"a IS NOT 5", Status::missing_null},
        {"a LIKE 'a%' ESCAPE x", Status::missing_escape_quote},
        {"a LIKE 'a%' ESCAPE 'xy'", Status::missing_escape_quote},
        {"a LIKE 'a%' ESCAPE '", Status::unexpected_end},
        {repeated("("), Status::too_deeply_nested},
        {repeated("-"), Status::too_deeply_nested},
        {repeated("0 OR "), Status::too_deeply_nested},
        {repeated("0*"), Status::too_deeply_nested}};
    for (const auto& [text, status] : cases) {
        const Where_clause clause = clause_of(text);
        EXPECT_EQ(clause.status(), status) << text.substr(0, 30);
        EXPECT_TRUE(clause.eval({})) << text.substr(0, 30);
    }
    // A long list is no nesting, and only its last value matches.
    EXPECT_TRUE(clause_of("7 IN (" + repeated("1,") + ", 7)").eval({}));
}

TEST(Where_clause, NamesItsAttributesAndRefusesFunctions) {
    Where_clause clause = clause_of("f(a, g()) = -[b c]");
    EXPECT_EQ(clause.status(), Status::success);
    EXPECT_EQ(clause.attribute_names(), (Attribute_names{"a", "b c"}));
    EXPECT_THROW(clause.eval({}), Common::Not_implemented_exception);

    // The name starts with OR but must not be read as that operator.
    clause.set_expression("ORDER_NO = 1");
    EXPECT_EQ(clause.attribute_names(), Attribute_names{"ORDER_NO"});
    EXPECT_FALSE(clause.eval({}));
}

TEST(Like_matcher, KnowsSetsAndTheEmptyText) {
    // "%[0-9]" first matches the 1 of "a1b2", finds text left over and lets "%" take more until
    // the set meets the 2. In "[^a]" the "^" is an ordinary member, not a negation.
    const std::tuple<const char*, const char*, bool> cases[] = {
        {"[a-c]", "b", true},    {"[a-c]", "d", false},    {"[a-c]", "-", false},
        {"[a-cx]y", "xy", true}, {"%[0-9]", "a1b2", true}, {"[]", "]", false},
        {"[a", "a", false},      {"[%]", "%", true},       {"[^a]", "b", false},
        {"%", "", false},        {"", "", true},           {"%_x", "x", false},
        {"a!", "a!", false},     {"![a]", "[a]", true}};
    for (const auto& [pattern, text, matches] : cases)
        EXPECT_EQ(attempt_like_match(pattern, text, '!'), matches) << pattern << " " << text;
}

} // namespace
} // namespace Vorl_runtimecore::Labeling
