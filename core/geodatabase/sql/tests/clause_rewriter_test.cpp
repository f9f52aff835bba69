/*
 * Checks how queries treat what a GeoPackage brings along: views that compute very long texts, and
 * words in columns of numbers. Both tests write a file first and then query it through the
 * library's own functions.
 */
#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sql/clause_rewriter.h"
#include "core/sqlite_rs/handles/connection.h"
#include "testing/gdb/geopackage.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>

#include <ctime>

namespace Vorl_runtimecore::Geodatabase {
namespace {

using Sqlite_rs::Connection;

// SQLite looks at no limit of time during a call.
TEST(Query_functions, compare_no_long_texts_that_a_file_computes) {
    // The text is 800,000 zeros, and the pattern wants 400,000 zeros and a 1, which never comes.
    // Trying some 400,000 starting places with as many characters would take about 1.6e11
    // comparisons.
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    Connection(file, Connection::Access::create)
        .execute("CREATE VIEW long AS SELECT gdb_like(hex(zeroblob(400000)), "
                 "'%' || hex(zeroblob(200000)) || '1');"
                 "CREATE VIEW short AS SELECT gdb_like('Straße', 'STRA%e')");
    Connection opened(file, Connection::Access::read_only);
    register_query_functions(opened);
    const std::clock_t began = std::clock();
    EXPECT_THROW(opened.query("SELECT * FROM long").step(), Common::Sqlite_interrupt_exception);
    EXPECT_LT(std::clock() - began, 5 * CLOCKS_PER_SEC);
    auto row = opened.query("SELECT * FROM short");
    ASSERT_TRUE(row.step());
    EXPECT_EQ(row[0].integer(), 1);
}

// As people type them in another program's table.
TEST(Clauses, take_a_text_among_numbers_for_no_number) {
    using Ids = std::vector<std::int64_t>;
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    Testing::write_geopackage(path, R"(
        insert into gpkg_contents (table_name, data_type) values ('trees', 'attributes');
        create table trees (id INTEGER PRIMARY KEY, height REAL, age INTEGER);
        create index trees_age on trees (age);
        insert into trees values (1, 2, 2), (2, '3,5', '3,5'), (3, 7.5, 7), (4, null, null))");
    const auto trees = Database::open_database(path)->open<Table>("trees");
    // SQLite sorts a text behind all numbers and reads '3,5' as 3 in arithmetic, so plain SQL
    // would return row 2 for `> 1` and `* 2 > 1`. Ordering and arithmetic must pass over it, while
    // `<> 2`, `= '3,5'` and `is not null` still see it.
    const std::pair<std::string, Ids> cases[] = {
        {" > 1", {1, 3}},
        {" >= '5'", {3}},
        {" < 100", {1, 3}},
        {" not between 1 and 5", {3}},
        {" * 2 > 1", {1, 3}},
        {" > (1 - trees.height)", {1, 3}},
        {" <> 2", {2, 3}},
        {" = '3,5'", {2}},
        {" is not null", {1, 2, 3}},
    };
    for (const std::string column : {"height", "\"AGE\"", "trees.age"}) {
        for (const auto& [condition, ids] : cases) {
            Ids found;
            for (Cursor rows = trees->query({"", column + condition, "id"}); rows.next();)
                found.push_back(rows.get_id());
            EXPECT_EQ(found, ids) << column << condition;
        }
    }
    // Row 2 compares as null, which must not become true when negated.
    EXPECT_FALSE(trees->query({"", "not height < 5 and id = 2"}).next());
    // SQLite's `abs` and `round` would make 3 of '3,5'.
    EXPECT_FALSE(trees->query({"", "abs(height) = 3 or round(height) = 3"}).next());
}

} // namespace
} // namespace Vorl_runtimecore::Geodatabase
