/*
 * Lets C++ objects serve as SQLite virtual tables. SQLite sees a struct of C callbacks and plain
 * struct pointers; behind each pointer stands a larger holder that owns the table or cursor
 * object, and the callbacks cast back to it and forward the call. Exceptions from the forwarded
 * work are turned into a result code and a message, since SQLite's C code cannot carry them. The
 * factory given at registration belongs to SQLite's module entry and makes a table object whenever
 * SQLite creates or connects one.
 */
#include "core/sqlite_rs/handles/virtual_table.h"

#include "core/common/sqlite_exceptions.h"

#include <sqlite3.h>

#include <mutex>
#include <set>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

// SQLite is handed the base part and fills in its fields, so the base must start zeroed, with
// zErrMsg null; make_unique in connect_table sees to that by value-initializing the holder.
struct Table_holder : sqlite3_vtab {
    std::unique_ptr<Virtual_table> table;
};

struct Cursor_holder : sqlite3_vtab_cursor {
    std::unique_ptr<Virtual_cursor> cursor;
};

Virtual_table& held(sqlite3_vtab* table) {
    return *static_cast<Table_holder*>(table)->table;
}

Virtual_cursor& held(sqlite3_vtab_cursor* cursor) {
    return *static_cast<Cursor_holder*>(cursor)->cursor;
}

// Runs the work of a callback and keeps exceptions from crossing SQLite's C frames. An earlier
// message is freed first, and the new one comes from sqlite3_mprintf because SQLite releases it
// with sqlite3_free. The "%s" keeps percent signs in a message from being read as formats.
int reporting_to(char*& error, const auto& work) noexcept {
    try {
        work();
        return SQLITE_OK;
    } catch (...) {
        const Failure failure = current_failure();
        sqlite3_free(error);
        error = sqlite3_mprintf("%s", failure.message.c_str());
        return failure.code;
    }
}

// A file from elsewhere can name any file of this machine in a table of its own, which a table for
// full text search reads on the file's behalf. So the tables that this process has made open again,
// on other connections too, and no others.
void check_is_made_here(sqlite3* connection, const std::vector<std::string>& arguments,
                        bool created) {
    static std::mutex mutex;
    static std::set<std::vector<std::string>> made_here;
    const char* const file = sqlite3_db_filename(connection, arguments[1].c_str());
    if (!file || !*file) // in memory or temporary
        return;
    // The file replaces the connection's own name for the database, so a table made in main is
    // known again where another connection has attached the same file under another name. The
    // module's arguments are part of the key: the same table name with other arguments is a
    // different entry.
    std::vector<std::string> table = arguments;
    table[1] = file;
    const std::lock_guard lock(mutex);
    if (created)
        made_here.insert(std::move(table));
    else if (!made_here.contains(table))
        throw Common::Sqlite_error_exception("The table \"" + arguments[2] +
                                                 "\" reads other files and comes with this one",
                                             Common::Library::geodatabase);
}

template <bool created>
int connect_table(sqlite3* connection, void* factory, int count, const char* const* arguments,
                  sqlite3_vtab** out, char** error) {
    return reporting_to(*error, [&] {
        const std::vector<std::string> texts(arguments, arguments + count);
        auto holder = std::make_unique<Table_holder>();
        holder->table = (*static_cast<Virtual_table_factory*>(factory))(texts, created);
        if (holder->table->reads_other_files()) {
            check_is_made_here(connection, texts, created);
            check_result(sqlite3_vtab_config(connection, SQLITE_VTAB_DIRECTONLY), connection);
        }
        // Until release, the holder frees the table if anything throws; SQLite does not call
        // xDisconnect for a table that failed to connect.
        check_result(sqlite3_declare_vtab(connection, holder->table->declaration().c_str()),
                     connection);
        *out = holder.release();
    });
}

int disconnect_table(sqlite3_vtab* table) {
    sqlite3_free(table->zErrMsg);
    delete static_cast<Table_holder*>(table);
    return SQLITE_OK;
}

sqlite3_module make_module() {
    sqlite3_module methods{};
    methods.iVersion = 1;
    methods.xCreate = connect_table<true>;
    methods.xConnect = connect_table<false>;
    methods.xBestIndex = [](sqlite3_vtab* table, sqlite3_index_info* info) {
        return reporting_to(table->zErrMsg, [&] { held(table).best_index(*info); });
    };
    methods.xDisconnect = disconnect_table;
    // When destroy fails, the holder must stay alive, because SQLite still keeps the table.
    methods.xDestroy = [](sqlite3_vtab* table) {
        const int code = reporting_to(table->zErrMsg, [&] { held(table).destroy(); });
        return code == SQLITE_OK ? disconnect_table(table) : code;
    };
    methods.xOpen = [](sqlite3_vtab* table, sqlite3_vtab_cursor** out) {
        return reporting_to(table->zErrMsg, [&] {
            *out = new Cursor_holder{{table}, held(table).open()};
        });
    };
    methods.xClose = [](sqlite3_vtab_cursor* cursor) {
        delete static_cast<Cursor_holder*>(cursor);
        return SQLITE_OK;
    };
    // The text can be null when the plan has none, and a string_view cannot be made from null.
    methods.xFilter = [](sqlite3_vtab_cursor* cursor, int plan, const char* text, int count,
                         sqlite3_value** values) {
        return reporting_to(cursor->pVtab->zErrMsg, [&] {
            held(cursor).filter(plan, text ? text : "", {count, values});
        });
    };
    methods.xNext = [](sqlite3_vtab_cursor* cursor) {
        return reporting_to(cursor->pVtab->zErrMsg, [&] { held(cursor).next(); });
    };
    methods.xEof = [](sqlite3_vtab_cursor* cursor) { return int(held(cursor).at_end()); };
    methods.xColumn = [](sqlite3_vtab_cursor* cursor, sqlite3_context* context, int column) {
        return reporting_to(cursor->pVtab->zErrMsg,
                            [&] { held(cursor).column(column, Result(context)); });
    };
    methods.xRowid = [](sqlite3_vtab_cursor* cursor, sqlite3_int64* rowid) {
        return reporting_to(cursor->pVtab->zErrMsg, [&] { *rowid = held(cursor).rowid(); });
    };
    methods.xUpdate = [](sqlite3_vtab* table, int count, sqlite3_value** values,
                         sqlite3_int64* rowid) {
        return reporting_to(table->zErrMsg, [&] { *rowid = held(table).update({count, values}); });
    };
    // Returning 0 leaves the SQL function as it is; 1 makes SQLite use call_function, with body as
    // its user data.
    methods.xFindFunction = [](sqlite3_vtab* table, int arity, const char* name,
                               void (**call)(sqlite3_context*, int, sqlite3_value**), void** body) {
        *call = call_function;
        *body = held(table).find_function(name, arity);
        return int(*body != nullptr);
    };
    methods.xRename = [](sqlite3_vtab*, const char*) { return SQLITE_AUTH; };
    return methods;
}

// SQLite keeps the pointer to the methods, so they must outlive the connection; both callers pass
// statics. The factory on the heap is deleted by SQLite, even when the registration itself fails.
void register_module(Connection& connection, const std::string& name, const sqlite3_module& methods,
                     Virtual_table_factory factory) {
    check_result(sqlite3_create_module_v2(
                     connection.handle(), name.c_str(), &methods,
                     new Virtual_table_factory(std::move(factory)),
                     [](void* owned) { delete static_cast<Virtual_table_factory*>(owned); }),
                 connection.handle());
}

} // namespace

std::int64_t Virtual_table::update(Arguments) {
    check_result(SQLITE_READONLY, nullptr);
    return 0;
}

void create_module(Connection& connection, const std::string& name, Virtual_table_factory factory) {
    static const sqlite3_module methods = make_module();
    register_module(connection, name, methods, std::move(factory));
}

void create_table_function(Connection& connection, const std::string& name,
                           Virtual_table_factory factory) {
    static const sqlite3_module methods = [] {
        sqlite3_module eponymous = make_module();
        // Without xCreate, SQLite refuses CREATE VIRTUAL TABLE and connects the table by its
        // module name, so the factory sees `created` as false.
        eponymous.xCreate = nullptr;
        return eponymous;
    }();
    register_module(connection, name, methods, std::move(factory));
}

} // namespace Vorl_runtimecore::Sqlite_rs
