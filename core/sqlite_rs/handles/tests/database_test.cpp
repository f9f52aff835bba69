/*
 * Exercises the map renderer's connection, its transactions and its statement helpers against real
 * SQLite databases. These report failures by their return values, so most checks are on a bool or
 * a null result.
 */
#include "core/sqlite_rs/handles/database.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>
#include <sqlite3.h>

namespace Vorl_runtimecore::Map_renderer::Database {
namespace {

using Journal = Connection::Journal_mode;

TEST(Renderer_database, nests_transactions_and_survives_a_refused_commit) {
    const auto db = Connection::create(":memory:", Journal::memory);
    EXPECT_FALSE(db->end_transaction(false));
    {
        Transaction outer(db);
        EXPECT_TRUE(db->exec_SQL("CREATE TABLE lost (a)"));
        // The result is dropped at once, so this inner transaction ends without a commit. Its
        // table stays visible until the outer one ends, which then keeps nothing despite its own
        // commit.
        Transaction::create(db);
        EXPECT_TRUE(db->table_exists("lost"));
        outer.commit();
    }
    EXPECT_FALSE(db->table_exists("lost"));

    db->exec_SQL("PRAGMA foreign_keys = ON");
    db->exec_SQL(
        "CREATE TABLE t (id INTEGER PRIMARY KEY, up REFERENCES t DEFERRABLE INITIALLY DEFERRED)");
    Transaction refused(db);
    // Row 1 refers to a row 2 that doesn't exist. The deferred key is checked only at the commit.
    EXPECT_TRUE(db->exec_SQL("INSERT INTO t VALUES (1, 2)"));
    EXPECT_FALSE(refused.commit());
    EXPECT_EQ(db->last_result_code(), SQLITE_CONSTRAINT_FOREIGNKEY);

    Transaction next(db);
    EXPECT_TRUE(db->exec_SQL("CREATE TABLE \"it's\" (a)") && next.commit());
    EXPECT_TRUE(db->table_exists("it's"));
}

TEST(Renderer_database, binds_by_name_and_cleans_up_its_files) {
    const Testing::Temporary_folder folder;
    EXPECT_FALSE(Connection::create("", Journal::memory));
    EXPECT_FALSE(Connection::create(folder.file("a"), Journal(4)));
    {
        const auto db = Connection::create(folder.file("a"), Journal::truncate);
        db->set_delete_on_close(true);
        EXPECT_TRUE(db->exec_SQL("CREATE TABLE t (a)"));
        EXPECT_FALSE(db->prep_SQL("-- nothing"));

        const auto query = db->prep_SQL("SELECT 1 AS a, 2 AS b, 3 AS a WHERE :x");
        // The third column is named "a" again and must not replace index 0 of the first.
        EXPECT_THAT(*Column_map::create(query->handle),
                    testing::ElementsAre(testing::Pair("a", 0), testing::Pair("b", 1)));
        EXPECT_FALSE(bind_int(query->handle, ":y", 1));
        int code;
        // With NULL for `:x` the condition isn't true, so there is no row; with 1 there is one.
        EXPECT_TRUE(bind_null(query->handle, ":x") &&
                    !execute_statement(code, query->handle, true));
        EXPECT_TRUE(bind_int(query->handle, ":x", 1) &&
                    execute_statement(code, query->handle, true));
    }
    EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
}

TEST(Renderer_database, knows_keywords_and_magnitudes) {
    EXPECT_TRUE(is_keyword("Where"));
    EXPECT_FALSE(is_keyword("tiles"));
    // Two digits are cleared: 1299 goes down to 1200, and -1250 goes away from zero to -1300.
    EXPECT_EQ(magnitude_(1299, 2, false), 1200);
    EXPECT_EQ(magnitude_(-1250, 2, true), -1300);
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer::Database
