#pragma once

#include "core/sqlite_rs/handles/connection.h"

#include <vector>

struct sqlite3_index_info;

namespace Vorl_runtimecore::Sqlite_rs {

// A Virtual_cursor walks through the rows of a Virtual_table, which outlives it.
class Virtual_cursor {
public:
    virtual ~Virtual_cursor() = default;

    // Starts afresh and moves to the first row of the plan that `best_index` chose.
    virtual void filter(int plan, std::string_view plan_text, Arguments arguments) = 0;
    virtual void next() = 0;
    virtual bool at_end() const = 0;
    virtual void column(int column, Result result) = 0;
    virtual std::int64_t rowid() const = 0;
};

// A Virtual_table is a table whose rows are computed. What it or its cursors throw fails the
// statement, with the exception's message and, for a Sqlite_exception, its code. It cannot be
// renamed.
class Virtual_table {
public:
    virtual ~Virtual_table() = default;

    // The CREATE TABLE statement that declares its columns.
    virtual std::string declaration() const = 0;

    virtual void best_index(sqlite3_index_info& info) = 0;
    virtual std::unique_ptr<Virtual_cursor> open() = 0;

    // As SQLite's xUpdate; returns the id of an inserted row. By default the table is read-only.
    virtual std::int64_t update(Arguments arguments);

    // What takes the place of an SQL function whose first argument, or for MATCH whose left side,
    // is one of its columns. It must live as long as the table. Null leaves the function as it is.
    virtual Connection::Function* find_function(std::string_view /*name*/, int /*arity*/) noexcept {
        return nullptr;
    }

    // Triggers and views, which come with a database, cannot use a table that does. It opens again
    // only in the process that has created it.
    virtual bool reads_other_files() const { return false; }

    // The table is being dropped.
    virtual void destroy() {}
};

// The names of the module, the database and the table, then the module's arguments as they were
// written. `created` is true for CREATE VIRTUAL TABLE and false when an existing table is opened.
using Virtual_table_factory = std::function<std::unique_ptr<Virtual_table>(
    const std::vector<std::string>& arguments, bool created)>;

void create_module(Connection& connection, const std::string& name, Virtual_table_factory factory);

// A table that every database of the connection has under this name, and that cannot be created.
// Its HIDDEN columns can be given like the arguments of a function.
void create_table_function(Connection& connection, const std::string& name,
                           Virtual_table_factory factory);

} // namespace Vorl_runtimecore::Sqlite_rs
