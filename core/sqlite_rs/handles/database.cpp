/*
 * Opens SQLite files and runs statements on them, reporting failure as false or null and trying
 * again for as long as the database is busy or locked. SQL text is compiled by prep_SQL, gets its
 * values from the bind functions and is stepped by execute_statement. Transaction objects share
 * one depth in their connection, so that only the outermost start and end reach SQLite.
 */
#include "core/sqlite_rs/handles/database.h"

#include "core/common/ascii.h"
#include "core/common/stream.h"

#include <sqlite3.h>

#include <algorithm>
#include <cmath>
#include <thread>
#include <utility>

namespace Vorl_runtimecore::Map_renderer::Database {

namespace {

// The low byte of an extended code is the primary one: SQLITE_BUSY_SNAPSHOT, 517 or 0x205, gives
// 5, which is SQLITE_BUSY.
int primary_code(int extended_code) {
    return extended_code & 0xFF;
}

// SQLite refuses index 0, which is what it gives for an unknown name.
int parameter(sqlite3_stmt* statement, const char* name) {
    return sqlite3_bind_parameter_index(statement, name);
}

// The names stand in the order of the enum's values. A value cast from outside that range gives
// null, and create then opens nothing.
const char* journal_mode_name(Connection::Journal_mode mode) {
    constexpr const char* names[] = {"TRUNCATE", "DELETE", "MEMORY", "WAL"};
    return std::size_t(mode) < std::size(names) ? names[int(mode)] : nullptr;
}

} // namespace

bool bind_null(sqlite3_stmt* statement, const char* name) {
    return sqlite3_bind_null(statement, parameter(statement, name)) == SQLITE_OK;
}

bool bind_int(sqlite3_stmt* statement, const char* name, std::int64_t value) {
    return sqlite3_bind_int64(statement, parameter(statement, name), value) == SQLITE_OK;
}

bool bind_text(sqlite3_stmt* statement, const char* name, const std::string& value) {
    return sqlite3_bind_text(statement, parameter(statement, name), value.c_str(), -1,
                             SQLITE_TRANSIENT) == SQLITE_OK;
}

bool bind_blob(sqlite3_stmt* statement, const char* name, std::span<const std::uint8_t> bytes) {
    return sqlite3_bind_blob64(statement, parameter(statement, name), bytes.data(), bytes.size(),
                               SQLITE_STATIC) == SQLITE_OK;
}

// Tries a busy or locked database again without limit. If a row is wanted and there is none, the
// result is false and `code` is SQLITE_DONE, which tells this from an error.
bool execute_statement(int& code, sqlite3_stmt* statement, bool want_row) {
    for (;;) {
        code = sqlite3_step(statement);
        switch (primary_code(code)) {
        case SQLITE_LOCKED:
            // A locked statement must be reset before it is stepped again; its bindings survive
            // that. A busy one is just stepped again.
            sqlite3_reset(statement);
            [[fallthrough]];
        case SQLITE_BUSY:
            std::this_thread::yield();
            break;
        case SQLITE_ROW:
            if (want_row)
                return true;
            break;
        case SQLITE_ABORT:
            return false;
        default:
            sqlite3_reset(statement);
            return code == SQLITE_DONE && !want_row;
        }
    }
}

void free_data(void* bytes) {
    delete[] static_cast<std::uint8_t*>(bytes);
}

// The search goes through the whole table, so its order does not matter, but its words must be in
// upper case to be found.
bool is_keyword(std::string_view name) {
    // clang-format off
    static constexpr std::string_view keywords[] = {
        "ABORT", "ACTION", "ADD", "AFTER", "ALL", "ALTER", "ANALYZE", "AND", "AS", "ASC", "ATTACH",
        "AUTOINCREMENT", "BEFORE", "BEGIN", "BETWEEN", "BY", "CASCADE", "CASE", "CAST", "CHECK",
        "COLLATE", "COLUMN", "COMMIT", "CONFLICT", "CONSTRAINT", "CREATE", "CROSS", "CURRENT_DATE",
        "CURRENT_TIME", "CURRENT_TIMESTAMP", "DATABASE", "DEFAULT", "DEFERRABLE", "DEFERRED",
        "DELETE", "DESC", "DETACH", "DISTINCT", "DROP", "EACH", "ELSE", "END", "ESCAPE", "EXCEPT",
        "EXCLUSIVE", "EXISTS", "EXPLAIN", "FAIL", "FOR", "FOREIGN", "FROM", "FULL", "GLOB",
        "GROUP", "HAVING", "IF", "IGNORE", "IMMEDIATE", "IN", "INDEX", "INDEXED", "INITIALLY",
        "INNER", "INSERT", "INSTEAD", "INTERSECT", "INTO", "IS", "ISNULL", "JOIN", "KEY", "LEFT",
        "LIKE", "LIMIT", "MATCH", "NATURAL", "NO", "NOT", "NOTNULL", "NULL", "OF", "OFFSET", "ON",
        "OR", "ORDER", "OUTER", "PLAN", "PRAGMA", "PRIMARY", "QUERY", "RAISE", "REFERENCES",
        "REGEXP", "REINDEX", "RELEASE", "RENAME", "REPLACE", "RESTRICT", "RIGHT", "ROLLBACK",
        "ROW", "SAVEPOINT", "SELECT", "SET", "TABLE", "TEMP", "TEMPORARY", "THEN", "TO",
        "TRANSACTION", "TRIGGER", "UNION", "UNIQUE", "UPDATE", "USING", "VACUUM", "VALUES", "VIEW",
        "VIRTUAL", "WHEN", "WHERE"};
    // clang-format on
    return std::ranges::find(keywords, Common::Ascii::to_upper(name)) != std::end(keywords);
}

// For 1250 and power 2 the unit is 100, and 12.5 becomes 12 or, with `round`, 13: 1200 or 1300.
// Negative values mirror this through ceil, so -1250 gives -1200 or -1300.
double magnitude_(double value, int power, bool round) {
    const double unit = std::pow(10.0, power), half = round ? 0.5 : 0;
    return (value > 0 ? std::floor(value / unit + half) : std::ceil(value / unit - half)) * unit;
}

std::shared_ptr<Statement> Statement::create(sqlite3_stmt* handle) {
    return handle ? std::make_shared<Statement>(handle) : nullptr;
}

Statement::~Statement() {
    sqlite3_finalize(handle);
}

// Null has a column count of 0 and so ends as an empty map too. As emplace keeps an existing
// entry, columns a, b, a give a = 0 and b = 1.
std::shared_ptr<Column_map> Column_map::create(sqlite3_stmt* statement) {
    auto columns = std::make_shared<Column_map>();
    for (int i = 0; i < sqlite3_column_count(statement); ++i) {
        const char* name = sqlite3_column_name(statement, i);
        if (!name)
            return nullptr;
        columns->emplace(name, i);
    }
    return columns->empty() ? nullptr : columns;
}

std::shared_ptr<Connection> Connection::create(const std::string& path, Journal_mode mode) {
    const char* const mode_name = journal_mode_name(mode);
    if (path.empty() || !mode_name)
        return nullptr;
    // The object exists before the handle because sqlite3_open can leave a handle to be closed
    // even when it fails, which the destructor then does. The encoding comes before the journal
    // mode, as it can be chosen only while the database is still empty.
    auto connection = std::make_shared<Connection>(Private_key{}, path, mode);
    const bool ready = sqlite3_open(path.c_str(), &connection->handle_) == SQLITE_OK &&
                       sqlite3_extended_result_codes(connection->handle_, true) == SQLITE_OK &&
                       connection->exec_SQL("PRAGMA encoding = \"UTF-8\"") &&
                       connection->exec_SQL(std::string("PRAGMA journal_mode = ") + mode_name);
    return ready ? connection : nullptr;
}

Connection::Connection(Private_key, std::string path, Journal_mode mode)
    : path_(std::move(path)), journal_mode_(mode) {}

Connection::~Connection() {
    // Left to the member's own destruction, these statements would keep the file open until after
    // it is deleted below.
    statement_cache.clear();
    sqlite3_close_v2(handle_); // with the last statement that somebody still holds
    if (delete_on_close_) {
        Common::File_stream::file_delete(path_);
        // In this mode SQLite leaves an emptied journal behind after a commit instead of deleting
        // it.
        if (journal_mode_ == Journal_mode::truncate)
            Common::File_stream::file_delete(path_ + "-journal");
    }
}

bool Connection::exec_SQL(const std::string& sql) {
    const auto statement = prep_SQL(sql);
    return statement && execute_statement(last_result_code_, statement->handle, false);
}

std::shared_ptr<Statement> Connection::prep_SQL(const std::string& sql) {
    for (;; std::this_thread::yield()) {
        sqlite3_stmt* handle = nullptr; // stays so on failure
        last_result_code_ = sqlite3_prepare_v2(handle_, sql.c_str(), -1, &handle, nullptr);
        const int code = primary_code(last_result_code_);
        if (code != SQLITE_BUSY && code != SQLITE_LOCKED)
            return Statement::create(handle);
    }
}

// The mutex guards the depth and the pending rollback, not the statements in between. A failed
// start leaves the depth as it was and must not be paired with end_transaction.
bool Connection::start_transaction() {
    const std::lock_guard lock(transaction_mutex_);
    if (transaction_depth_ == 0 && !exec_SQL("BEGIN TRANSACTION"))
        return false;
    ++transaction_depth_;
    return true;
}

bool Connection::end_transaction(bool rollback) {
    const std::lock_guard lock(transaction_mutex_);
    if (transaction_depth_ < 1)
        return false;
    // If the inner of two nested transactions asks for a rollback, the flag is set and the depth
    // falls to 1. The outer end brings it to 0, finds the flag and rolls back, even if it wanted
    // to commit.
    rollback_pending_ |= rollback;
    if (--transaction_depth_ > 0)
        return true;
    if (std::exchange(rollback_pending_, false))
        return exec_SQL("ROLLBACK TRANSACTION");
    // The rollback below goes to SQLite directly, so that last_result_code_ still tells why the
    // commit failed.
    if (exec_SQL("COMMIT TRANSACTION"))
        return true;
    // A transaction that a refused commit has left open would keep every later one from starting.
    if (!sqlite3_get_autocommit(handle_))
        sqlite3_exec(handle_, "ROLLBACK TRANSACTION", nullptr, nullptr, nullptr);
    return false;
}

bool Connection::create_temp_table(const std::string& name, const std::string& column_definitions) {
    return exec_SQL("CREATE TEMP TABLE " + name + " (" + column_definitions + ")");
}

bool Connection::table_exists(const std::string& name) {
    const auto query = prep_SQL("SELECT 1 FROM sqlite_master WHERE name = :name");
    return query && bind_text(query->handle, ":name", name) &&
           execute_statement(last_result_code_, query->handle, true);
}

std::shared_ptr<Transaction> Transaction::create(std::shared_ptr<Connection> connection) {
    return connection ? std::make_shared<Transaction>(std::move(connection)) : nullptr;
}

// Keeps the connection only if the start succeeded, so that this object never ends a transaction
// it has not begun.
Transaction::Transaction(std::shared_ptr<Connection> connection) {
    if (connection && connection->start_transaction())
        connection_ = std::move(connection);
}

Transaction::~Transaction() {
    if (connection_)
        connection_->end_transaction(true);
}

// Letting go of the connection first keeps the destructor from ending the transaction a second
// time, even when the commit fails.
bool Transaction::commit() {
    return connection_ && std::exchange(connection_, nullptr)->end_transaction(false);
}

} // namespace Vorl_runtimecore::Map_renderer::Database
