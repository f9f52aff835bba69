/*
 * Empties a query at once, so that its rows can be read later without it. The constructor binds
 * the current row to a select of bare parameters and writes the others to a table, which `step`
 * then walks.
 */
#include "core/geodatabase/sql/stored_rows.h"

#include <utility>

namespace Vorl_runtimecore::Geodatabase {

Stored_rows::Stored_rows(Sqlite_rs::Statement& query) {
    const int count = query.column_count();
    std::string columns = "c0", parameters = "?";
    for (int column = 1; column < count; ++column) {
        columns += ",c" + std::to_string(column);
        parameters += ",?";
    }
    const auto with_current_row = [&](Sqlite_rs::Statement& target) -> Sqlite_rs::Statement& {
        for (int column = 0; column < count; ++column)
            target.bind(column + 1, query[column]);
        return target;
    };
    row_ = store_.prepare("select " + parameters);
    with_current_row(row_).step();

    // From here on `query` moves, so a failure waits in `failure_` and the first row can still be
    // read.
    try {
        if (!query.step())
            return;
        store_.execute("begin; create table t(" + columns + ')'); // no types, so no conversions
        Sqlite_rs::Statement insert = store_.prepare("insert into t values (" + parameters + ')');
        do
            with_current_row(insert).run();
        while (query.step());
        later_rows_ = store_.prepare("select * from t order by rowid");
    } catch (...) {
        failure_ = std::current_exception();
        query.reset();
    }
}

bool Stored_rows::step() {
    if (failure_)
        std::rethrow_exception(failure_);
    // Happens once: the first call swaps the bound row for the table's rows, if there are more.
    if (later_rows_)
        row_ = std::exchange(later_rows_, {});
    return row_.step();
}

} // namespace Vorl_runtimecore::Geodatabase
