#pragma once

#include "core/common/ascii.h"
#include "core/sqlite_rs/handles/insert_run.h"
#include "core/sqlite_rs/handles/schema_limits.h"
#include "core/sqlite_rs/handles/statement.h"

#include <chrono>
#include <map>
#include <set>

namespace Vorl_runtimecore::Sqlite_rs {

// What an SQL function does, which decides from where it may be called.
enum class Function_kind {
    pure,           // the same answer for the same arguments; anywhere
    varying,        // changes nothing; anywhere
    changes_rows,   // in triggers and in the program's own SQL
    changes_schema, // in the program's own SQL only
};

// A Connection is an open SQLite database with a page cache of its own. One thread at a time may
// use it and its statements. Failures are thrown as by `check_result`.
class Connection {
public:
    enum class Access { read_only, read_write, create };
    enum class Journal_mode { truncate = 0, remove = 1, memory = 2, write_ahead = 3 };

    // ":memory:" opens a database in memory and "" a temporary one on the disk; no other path has a
    // special meaning. Other connections' locks are waited for two seconds.
    Connection(const std::string& path, Access access);
    Connection(const Connection&) = delete;
    Connection& operator=(const Connection&) = delete;
    ~Connection();

    // Rolls back what is not committed. A statement that is still held must not run again, and
    // keeps the file open until it is destroyed.
    void close() noexcept;

    // Null once closed.
    sqlite3* handle() const { return handle_; }

    // Expires when the connection closes; for functions and modules that refer back to it.
    std::weak_ptr<Connection> while_open() const { return self_; }

    Insert_run& insert_run() { return *insert_run_; }
    Schema_limits& schema_limits() const { return *schema_limits_; }

    // The absolute path; empty for a database in memory or a temporary one.
    std::string file() const;

    // Whether another file has taken the place of the one that was opened: under its name or, as
    // when a file is copied over it, within it. With a write-ahead log, SQLite would go on writing
    // to the one where nobody will find it, and damage the other.
    bool has_lost_file() const;

    void set_busy_timeout(std::chrono::milliseconds timeout);
    std::chrono::milliseconds busy_timeout() const { return busy_timeout_; }
    void set_journal_mode(Journal_mode mode);
    void set_delete_on_close(bool remove) { delete_on_close_ = remove; }

    // For a file from elsewhere: its triggers can call only harmless functions, no SQL can corrupt
    // it, and its views, which may compute without end, cannot be read.
    void distrust_schema();

    // Runs any number of statements, discarding rows.
    void execute(const std::string& sql);

    // Exactly one statement.
    Statement prepare(std::string_view sql);

    // The first statement, or an empty one when the text has none; `rest` is what follows it.
    Statement prepare_first(std::string_view sql, std::string_view& rest);

    // Like `prepare`, but the connection keeps the statement for the next call with the same text.
    Statement cached(std::string_view sql);

    // A statement with its parameters bound, before its first row.
    Statement query(std::string_view sql, const auto&... values) {
        Statement statement = prepare(sql);
        statement.bind_all(values...);
        return statement;
    }

    // Runs one statement with these parameters.
    void run(std::string_view sql, const auto&... values) { query(sql, values...).run(); }

    // What the schema says of a table or view.
    struct Schema_table {
        enum class Kind { ordinary, of_module, view };
        Kind kind = Kind::ordinary;
        bool has_triggers = false;
    };

    // The table or view of that bare name, in any letter case. Asking for each of a file's tables
    // takes time in proportion to their number, and not to its square.
    std::optional<Schema_table> find_table(std::string_view name,
                                           std::string_view database = "main");
    bool table_exists(std::string_view name, std::string_view database = "main") {
        return find_table(name, database).has_value();
    }

    bool in_transaction() const;
    std::int64_t last_insert_rowid() const;

    // The rows that the last finished statement changed itself, without its triggers.
    std::int64_t changes() const;

    // All rows that the connection has changed so far, also by triggers.
    std::int64_t total_changes() const;

    // `arity` -1 stands for any number of arguments. What `body` throws fails the statement, with
    // the exception's message.
    using Function = std::function<void(Arguments, Result)>;
    void create_function(const std::string& name, int arity, Function_kind kind, Function body);

    // An Untrusted_scope marks the queries that are prepared during its life as holding text from
    // outside, such as an app's where clause. They are refused if they call a function that changes
    // the database. It is not for edits, whose triggers need such functions.
    class Untrusted_scope {
    public:
        explicit Untrusted_scope(Connection& connection);
        Untrusted_scope(const Untrusted_scope&) = delete;
        Untrusted_scope& operator=(const Untrusted_scope&) = delete;
        ~Untrusted_scope();

    private:
        Connection& connection_;
    };

private:
    static int authorize_(void* self, int action, const char*, const char* function, const char*,
                          const char*);
    sqlite3* open_handle_() const;
    bool is_overwritten_() const;
    struct Compiled {
        std::shared_ptr<sqlite3_stmt> handle;
        std::shared_ptr<Schema_limits> limits;
    };
    Compiled compile_(std::string_view sql, std::string_view& rest);
    Compiled compile_one_(std::string_view sql);

    // The tables and views of one database, for as long as its schema stays the same.
    struct Schema {
        std::int64_t version = 0;
        std::shared_ptr<sqlite3_stmt> expiring{}; // does so when a change of a schema is undone
        std::map<std::string, Schema_table, Common::Case_independent_less> tables{};
    };
    const Schema& schema_of_(std::string_view database);

    sqlite3* handle_ = nullptr;
    std::shared_ptr<Connection> self_; // owns nothing
    std::shared_ptr<Insert_run> insert_run_ = std::make_shared<Insert_run>(*this);
    std::shared_ptr<Schema_limits> schema_limits_;
    // Of the statement that is being compiled. Without a value, nobody has said.
    std::optional<bool> computes_;
    bool has_view_or_trigger_ = false;
    bool is_compiling_ = false;
    std::map<std::string, Compiled, std::less<>> cache_;
    std::map<std::string, Compiled, std::less<>> untrusted_cache_; // compiled in such a scope
    std::map<std::string, Schema, std::less<>> schemas_;
    std::set<std::string, Common::Case_independent_less> changing_functions_;
    int untrusted_scopes_ = 0;
    bool delete_on_close_ = false;
    std::chrono::milliseconds busy_timeout_{};
};

// A Savepoint makes the statements during its life one change, which is undone unless it is
// released. Outside a transaction it is one; savepoints nest.
class Savepoint {
public:
    explicit Savepoint(Connection& connection, std::string_view name = "step");
    Savepoint(const Savepoint&) = delete;
    Savepoint& operator=(const Savepoint&) = delete;
    ~Savepoint();

    void release();

private:
    Connection& connection_;
    const std::string name_;
    const bool outermost_;
    bool released_ = false;
};

// The callback of an SQL function whose user data is a Connection::Function.
void call_function(sqlite3_context* context, int count, sqlite3_value** values);

// SQLite's result code and a text for the exception that is being handled.
struct Failure {
    int code;
    std::string message;
};
Failure current_failure() noexcept;

} // namespace Vorl_runtimecore::Sqlite_rs
