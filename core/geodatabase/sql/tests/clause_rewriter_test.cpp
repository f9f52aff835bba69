#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/sql/clause_rewriter.h"
#include "core/sqlite_rs/handles/connection.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>

#include <ctime>

namespace Vorl_runtimecore::Geodatabase {
namespace {

using Sqlite_rs::Connection;

// SQLite looks at no limit of time during a call.
TEST(Query_functions, compare_no_long_texts_that_a_file_computes) {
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

} // namespace
} // namespace Vorl_runtimecore::Geodatabase
