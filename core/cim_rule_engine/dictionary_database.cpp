/*
 * Runs statements on a read-only SQLite connection and copies the results into strings. The public
 * queries differ in the reader they pass to `run_`, which checks the connection and the column,
 * gets the statement, binds the values, calls the reader and turns the library's exceptions into
 * false. A null `connection_` means closed, and then each query gives false.
 */
#include "core/cim_rule_engine/dictionary_database.h"

#include "core/common/exception.h"
#include "core/common/report.h"
#include "core/sqlite_rs/handles/connection.h"
#include "core/sqlite_rs/handles/names.h"

namespace Vorl_runtimecore::Cim_rule_engine {

using Sqlite_rs::Connection;
using Sqlite_rs::Statement;

// Both are defined here because destroying the unique_ptr needs the complete Connection, which the
// header only declares.
Dictionary_database::Dictionary_database() = default;
Dictionary_database::~Dictionary_database() = default;

bool Dictionary_database::open(const std::string& path) {
    if (connection_ || path.empty())
        return false;
    try {
        auto connection = std::make_unique<Connection>(path, Connection::Access::read_only);
        // Opening alone reads nothing. The transaction lasts, which keeps the file as the caches
        // know it, and spares each lookup several system calls.
        connection->execute("BEGIN; SELECT count(*) FROM sqlite_master");
        // Stored only once the first read has succeeded, so a file that is no database leaves the
        // object closed and `open` can be tried again.
        connection_ = std::move(connection);
        return true;
    } catch (const Common::Exception&) {
        return false;
    }
}

void Dictionary_database::close() {
    connection_.reset();
}

template <class Reader>
bool Dictionary_database::run_(const Query& query, int column, Reader read) {
    if (!connection_)
        return false;
    try {
        Statement statement =
            query.use_cache ? connection_->cached(query.sql) : connection_->prepare(query.sql);
        if (column < 0 || column >= statement.column_count())
            return false;
        int index = 0;
        for (const std::string_view value : query.values)
            statement.bind(++index, value);
        // If a step fails midway, the rows appended so far stay with the caller although the
        // result is false.
        read(statement);
        return true;
    } catch (const Common::Exception& error) {
        // `exchange` stores the new message and yields the old one, so a failure that repeats in a
        // row is reported once; after a different one it is reported again.
        if (std::exchange(last_failure_, error.message()) != error.message())
            Common::report("The symbol dictionary cannot be read: %s", last_failure_.c_str());
        return false;
    }
}

bool Dictionary_database::execute_scalar_query(std::string& value, const Query& query, int column) {
    return run_(query, column, [&](Statement& row) {
        if (row.step() && !row[column].is_null())
            value = row[column].text();
    });
}

bool Dictionary_database::execute_vector_query(Texts& values, const Query& query, int column) {
    return run_(query, column, [&](Statement& row) {
        while (row.step())
            values.emplace_back(row[column].text());
    });
}

bool Dictionary_database::execute_query(std::vector<Texts>& rows, const Query& query) {
    return run_(query, 0, [&](Statement& row) {
        while (row.step()) {
            Texts& values = rows.emplace_back();
            for (int column = 0; column < row.column_count(); ++column)
                values.emplace_back(row[column].text());
        }
    });
}

bool Dictionary_database::get_column_names(Texts& names, std::string_view table) {
    // Column names are known once the statement is prepared, so no row is stepped. A table name
    // cannot be bound as a parameter, so it is quoted instead.
    return run_({"SELECT * from " + Sqlite_rs::quote_name(table)}, 0, [&](Statement& statement) {
        for (int column = 0; column < statement.column_count(); ++column)
            names.emplace_back(statement.column_name(column));
    });
}

} // namespace Vorl_runtimecore::Cim_rule_engine
