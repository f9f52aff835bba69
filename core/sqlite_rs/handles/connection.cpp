/*
 * Opens a SQLite database, compiles and caches statements for it, lends C++ functions to it and
 * closes it in a fixed order. SQL text passes through compile_, during which SQLite calls back
 * authorize_; what that records decides whether the finished statement carries the schema limits.
 * Preparing, executing and caching build on this step, and the lookup of tables builds on the
 * cache. Exceptions from functions are turned into SQLite's codes before they reach its C code.
 * Savepoint and Untrusted_scope tie a rollback and stricter authorization to the life of a C++
 * object.
 */
#include "core/sqlite_rs/handles/connection.h"

#include "core/common/sqlite_exceptions.h"
#include "core/common/stream.h"
#include "core/sqlite_files/safe_files.h"
#include "core/sqlite_files/shared_folder.h"
#include "core/sqlite_rs/handles/foreign_log.h"
#include "core/sqlite_rs/handles/lock_patience.h"
#include "core/sqlite_rs/handles/long_change.h"
#include "core/sqlite_rs/handles/names.h"
#include "core/sqlite_rs/handles/slow_functions.h"
#include "core/sqlite_rs/handles/statement_journal.h"
#include "core/sqlite_rs/handles/unmistakable_names.h"

#include <sqlite3.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <thread>
#include <utility>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

// A full cache is emptied as a whole. Statements still in use survive that, as their holders share
// the handle.
constexpr std::size_t max_cached_statements = 128;

int open_flags(Connection::Access access) {
    // The order must match that of Access, whose value is the index. NOMUTEX leaves it to the
    // callers that no two threads use one connection at the same time.
    constexpr int flags[] = {SQLITE_OPEN_READONLY, SQLITE_OPEN_READWRITE,
                             SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE};
    return flags[int(access)] | SQLITE_OPEN_PRIVATECACHE | SQLITE_OPEN_NOMUTEX;
}

sqlite3* open_file(const std::string& name, int flags) {
    sqlite3* handle = nullptr;
    const int code = sqlite3_open_v2(name.c_str(), &handle, flags, statement_journal_vfs());
    if (code != SQLITE_OK) {
        // SQLite usually hands out a handle even when opening fails, and it has to be closed. The
        // check then gets no handle, as there is none left to ask for a message.
        sqlite3_close(handle);
        check_result(code, nullptr);
    }
    return handle;
}

// A database in write-ahead mode needs a log beside it even to be read, which a read-only folder
// does not admit. If there is a log or a journal already, the file is not complete without it.
bool lacks_only_its_log(sqlite3* handle, const std::string& file) {
    const int code = sqlite3_exec(handle, "PRAGMA schema_version", nullptr, nullptr, nullptr);
    const auto exists = [&](const char* ending) {
        return access((file + ending).c_str(), F_OK) == 0;
    };
    if (code != SQLITE_CANTOPEN && code != SQLITE_READONLY)
        return false;
    if (exists("-wal") && Sqlite_files::is_shared(handle)) {
        // The constructor has not stored a finished object yet, so no destructor would close this
        // handle after the throw.
        sqlite3_close(handle);
        throw Common::Sqlite_cantopen_exception(
            "Its last edits are in " + file +
                "-wal. Where its folder can be written, whoever opens it adds them.",
            Common::Library::geodatabase);
    }
    return !exists("-wal") && !exists("-journal");
}

// For a file that nobody can change meanwhile.
std::string uri_without_log(const std::string& file) {
    std::string uri = file.starts_with('/') ? "file://" : "file:";
    for (const char c : file) {
        // In a URI these characters would begin an escape, the parameters or a fragment, and the
        // name would be cut or changed.
        if (c == '%' || c == '?' || c == '#')
            uri += c == '%' ? "%25" : c == '?' ? "%3F" : "%23";
        else
            uri += c;
    }
    return uri + "?immutable=1";
}

int function_flags(Function_kind kind) {
    // Indexed by Function_kind, so the order must match. With an untrusted schema, views and
    // triggers may call only the innocuous functions; SQLITE_DIRECTONLY bars a function from them
    // in any case.
    constexpr int flags[] = {SQLITE_DETERMINISTIC | SQLITE_INNOCUOUS, SQLITE_INNOCUOUS, 0,
                             SQLITE_DIRECTONLY};
    return flags[int(kind)] | SQLITE_UTF8;
}

// A long change takes nothing of the connection's time for others.
int wait_for_lock(void* connection, int former_calls) {
    // One start per thread is enough, since a thread waits for one lock at a time and each new
    // wait begins with former_calls at 0.
    thread_local std::chrono::steady_clock::time_point since;
    const Connection& waiting = *static_cast<const Connection*>(connection);
    const auto now = std::chrono::steady_clock::now();
    const bool is_for_long_change = Long_change::is_in_way(waiting.file());
    // Resetting the start during a long change keeps the elapsed time at zero, so the patience for
    // ordinary locks begins only after it.
    if (former_calls == 0 || is_for_long_change)
        since = now;
    if (!Lock_patience::lasts(waiting, now - since, is_for_long_change))
        return 0;
    // The pauses grow from 1 ms at the first call to 10 ms at the tenth and stay there.
    std::this_thread::sleep_for(std::chrono::milliseconds(std::min(former_calls + 1, 10)));
    return 1;
}

using Tables = std::map<std::string, Connection::Schema_table, Common::Case_independent_less>;

// Those of that name, or without one all.
Tables read_tables(Connection& connection, std::string_view database,
                   std::optional<std::string_view> name) {
    using Kind = Connection::Schema_table::Kind;
    Statement item =
        connection.cached("SELECT type, tbl_name, sql LIKE 'CREATE VIRTUAL TABLE%' FROM " +
                          quote_bare_name(database) + ".sqlite_master" +
                          (name ? " WHERE tbl_name = ? COLLATE nocase" : ""));
    if (name)
        item.bind(1, *name);
    Tables tables;
    while (item.step()) {
        const std::string_view type = item[0].text();
        // Tables, indexes and triggers all carry the name of their table in tbl_name, so their
        // rows meet in one entry, in whatever order they come. The row of the table or view sets
        // the kind, and any trigger row sets has_triggers.
        Connection::Schema_table& table = tables[std::string(item[1].text())];
        if (type == "view")
            table.kind = Kind::view;
        else if (type == "table" && item[2].integer() != 0)
            table.kind = Kind::of_module;
        table.has_triggers |= type == "trigger";
    }
    return tables;
}

} // namespace

// SQLite calls this from C, through which no exception may pass, so each one is caught and becomes
// an error result.
void call_function(sqlite3_context* context, int count, sqlite3_value** values) {
    try {
        (*static_cast<Connection::Function*>(sqlite3_user_data(context)))({count, values},
                                                                          Result(context));
    } catch (...) {
        const Failure failure = current_failure();
        if (failure.code == SQLITE_NOMEM)
            return sqlite3_result_error_nomem(context);
        // The message comes first, because setting it resets the code to SQLITE_ERROR.
        sqlite3_result_error(context, failure.message.c_str(), -1);
        sqlite3_result_error_code(context, failure.code);
    }
}

// To be called only while an exception is being handled, as the bare throw ends the program
// otherwise. The outer try also catches a lack of memory that arises while the inner handlers copy
// a message.
Failure current_failure() noexcept {
    try {
        try {
            throw;
        } catch (const Common::Sqlite_exception& error) {
            // The exceptions hold SQLite's primary codes raised by 1000: 1005 becomes 5,
            // SQLITE_BUSY. What falls outside the range of error codes up to SQLITE_NOTADB becomes
            // SQLITE_ERROR.
            const int code = error.code() - 1000;
            return {code > SQLITE_OK && code <= SQLITE_NOTADB ? code : SQLITE_ERROR,
                    error.message().empty() ? error.what() : error.message()};
        } catch (const Common::Exception& error) {
            return {SQLITE_ERROR, error.message().empty() ? error.what() : error.message()};
        } catch (const std::bad_alloc&) {
            // Has to stand before the handler of std::exception, its base class, which would
            // report a general error in place of SQLITE_NOMEM.
            throw;
        } catch (const std::exception& error) {
            return {SQLITE_ERROR, error.what()};
        }
    } catch (const std::bad_alloc&) {
        return {SQLITE_NOMEM, {}};
    } catch (...) {
        return {SQLITE_INTERNAL, {}};
    }
}

// The deleter of self_ does nothing, since the pointer does not own the connection; close resets
// it while the object itself lives on.
Connection::Connection(const std::string& path, Access access)
    : self_(this, [](Connection*) {}), changing_functions_{"load_extension", "fts3_tokenizer"} {
    // Debian's SQLite takes such a name for a URI, whatever the flags.
    const std::string file = path.starts_with("file:") ? "./" + path : path;
    handle_ = open_file(file, open_flags(access));
    // A file that is to be created is not probed. The second opening is read-only even if writing
    // was asked for, because an immutable file admits no changes.
    if (access != Access::create && lacks_only_its_log(handle_, file)) {
        sqlite3_close(std::exchange(handle_, nullptr));
        handle_ = open_file(uri_without_log(file), open_flags(Access::read_only) | SQLITE_OPEN_URI);
    }
    // The limits must exist before the authorizer is set, as authorize_ uses them at every call.
    schema_limits_ = std::make_shared<Schema_limits>(handle_);
    watch_slow_functions(*this);
    set_busy_timeout(std::chrono::seconds(2));
    // Once and for all, as setting an authorizer expires every prepared statement.
    sqlite3_set_authorizer(handle_, authorize_, this);
}

Connection::~Connection() {
    close();
}

// May be called again, also by the destructor after an explicit close, and then does nothing.
void Connection::close() noexcept {
    if (!handle_)
        return;
    // The path has to be asked for now, as file() gives an empty string once the handle is gone.
    const std::string doomed = delete_on_close_ ? file() : "";
    // Cached statements go first, together with those that watch the schemas, since each open
    // statement would keep the handle from really closing.
    cache_.clear();
    untrusted_cache_.clear();
    schemas_.clear();
    insert_run_->drop();
    if (in_transaction())
        sqlite3_exec(handle_, "ROLLBACK", nullptr, nullptr, nullptr);
    self_.reset();
    // sqlite3_close_v2 lets the handle live on until the last statement outside is finalized.
    // These callbacks are therefore removed, as the authorizer would otherwise be called with a
    // pointer to a connection that may be gone.
    sqlite3_set_authorizer(handle_, nullptr, nullptr);
    sqlite3_progress_handler(handle_, 0, nullptr, nullptr);
    if (is_overwritten_()) { // the log must not get into the new file, neither here nor later
        sqlite3_db_config(handle_, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
        rename_foreign_log(sqlite3_db_filename(handle_, "main"));
    }
    sqlite3_close_v2(std::exchange(handle_, nullptr));
    if (!doomed.empty()) {
        Common::File_stream::file_delete(doomed);
        Common::File_stream::file_delete(doomed + "-journal");
    }
}

// Gives the handle to members that need an open database and turns a use after close into an
// exception.
sqlite3* Connection::open_handle_() const {
    if (!handle_)
        throw Common::Sqlite_misuse_exception("The database is closed",
                                              Common::Library::geodatabase);
    return handle_;
}

std::string Connection::file() const {
    const char* const path = handle_ ? sqlite3_db_filename(handle_, "main") : nullptr;
    return path ? path : "";
}

bool Connection::has_lost_file() const {
    int has_moved = 0;
    // The answer stays 0 if the file system layer does not know this question, which then counts
    // as not moved.
    if (handle_)
        sqlite3_file_control(handle_, "main", SQLITE_FCNTL_HAS_MOVED, &has_moved);
    return has_moved || is_overwritten_();
}

// A connection that has a write-ahead log open holds a shared lock throughout, even while it
// writes, and so nobody can end the log.
bool Connection::is_overwritten_() const {
    const auto ask = [&](int question, auto* answer) {
        return sqlite3_file_control(handle_, "main", question, answer) == SQLITE_OK;
    };
    int lock = SQLITE_LOCK_NONE;
    sqlite3_file* log = nullptr;
    sqlite3_file* file = nullptr;
    // The checks build on each other: the handle is open, its lock is a shared one, its log is
    // open, and yet the header of the file denies having a log. Such a file must have been
    // replaced from outside.
    return handle_ && ask(SQLITE_FCNTL_LOCKSTATE, &lock) && lock == SQLITE_LOCK_SHARED &&
           ask(SQLITE_FCNTL_JOURNAL_POINTER, &log) && log && log->pMethods &&
           ask(SQLITE_FCNTL_FILE_POINTER, &file) && file && file->pMethods &&
           Sqlite_files::says_it_has_no_log(file);
}

void Connection::set_busy_timeout(std::chrono::milliseconds timeout) {
    // Without a positive timeout no handler is set, and a locked database gives SQLITE_BUSY at
    // once.
    sqlite3_busy_handler(open_handle_(), timeout.count() > 0 ? wait_for_lock : nullptr, this);
    busy_timeout_ = timeout;
}

void Connection::set_journal_mode(Journal_mode mode) {
    constexpr const char* names[] = {"TRUNCATE", "DELETE", "MEMORY", "WAL"};
    // The cast turns a negative value into a huge one, so a single comparison covers both ends of
    // the range.
    if (std::size_t(mode) >= std::size(names))
        throw Common::Invalid_argument_exception("Journal mode", Common::Library::geodatabase);
    execute(std::string("PRAGMA journal_mode = ") + names[int(mode)]);
}

void Connection::distrust_schema() {
    // The defensive flag stops SQL from corrupting the file on purpose, the second setting shuts
    // functions not marked innocuous out of the schema, and the third turns views off. Only the
    // first call needs open_handle_, which throws if the database is closed.
    check_result(sqlite3_db_config(open_handle_(), SQLITE_DBCONFIG_DEFENSIVE, 1, nullptr), handle_);
    check_result(sqlite3_db_config(handle_, SQLITE_DBCONFIG_TRUSTED_SCHEMA, 0, nullptr), handle_);
    check_result(sqlite3_db_config(handle_, SQLITE_DBCONFIG_ENABLE_VIEW, 0, nullptr), handle_);
}

void Connection::execute(const std::string& sql) {
    insert_run_->before_statement();
    // Each round compiles one statement and moves rest behind it. Blank text or a mere comment
    // gives no statement and is passed over.
    for (std::string_view rest = sql; !rest.empty();) {
        if (Statement statement = prepare_first(rest, rest))
            statement.run();
    }
}

Connection::Compiled Connection::compile_(std::string_view sql, std::string_view& rest) {
    // Cleared at the start so that rest does not keep its old text when compiling fails or there
    // is nothing to compile.
    rest = {};
    if (sql.empty())
        return {};
    if (sql.size() > INT_MAX)
        check_result(SQLITE_TOOBIG, nullptr);
    open_handle_();
    sqlite3_stmt* statement = nullptr;
    const char* tail = nullptr;
    // authorize_ fills these two during the preparation below, so what the previous statement left
    // must go first.
    computes_.reset();
    has_view_or_trigger_ = false;
    // The former value is restored afterwards, not simply false, so that a compilation within
    // another does not end the outer one's mark.
    const bool was_compiling = std::exchange(is_compiling_, true);
    // Only text with a double quote can need the rewriting, so the search spares all other
    // statements the cost.
    const std::string own = sql.find('"') == sql.npos ? "" : with_unmistakable_names(sql);
    const std::string_view compiled = own.empty() ? sql : own;
    const int code = schema_limits_->prepare(compiled, statement, tail);
    is_compiling_ = was_compiling;
    if (code == SQLITE_NOMEM)
        Schema_limits::check(code);
    check_result(code, handle_);
    // The tail points into the text that was compiled, which may be the rewritten one, and its
    // offset is applied to the original. The rewriting must therefore keep every position.
    rest = sql.substr(tail - compiled.data());
    if (!statement)
        return {};
    // A statement is limited if it computes values that could grow long, or if it involves a view
    // or trigger and either views are costly here or it writes. When the authorizer reported
    // nothing, makes_long_values decides.
    const bool is_limited = computes_.value_or(schema_limits_->makes_long_values()) ||
                            (has_view_or_trigger_ && (schema_limits_->has_costly_views() ||
                                                      !sqlite3_stmt_readonly(statement)));
    return {std::shared_ptr<sqlite3_stmt>(statement, sqlite3_finalize),
            is_limited ? schema_limits_ : nullptr};
}

Connection::Compiled Connection::compile_one_(std::string_view sql) {
    std::string_view rest;
    Compiled statement = compile_(sql, rest);
    // Blank space may follow the statement, but a second one, or no statement at all, is an error.
    if (!statement.handle || !Common::Ascii::trim(rest).empty())
        throw Common::Sqlite_error_exception("The text is not exactly one SQL statement",
                                             Common::Library::geodatabase);
    return statement;
}

Statement Connection::prepare(std::string_view sql) {
    Compiled statement = compile_one_(sql);
    return {std::move(statement.handle), insert_run_, statement.limits};
}

Statement Connection::prepare_first(std::string_view sql, std::string_view& rest) {
    Compiled statement = compile_(sql, rest);
    return {std::move(statement.handle), insert_run_, statement.limits};
}

Statement Connection::cached(std::string_view sql) {
    // SQLite authorizes at compile time, so a statement compiled outside an untrusted scope would
    // keep its permissions inside one. Separate caches prevent that.
    auto& cache = untrusted_scopes_ > 0 ? untrusted_cache_ : cache_;
    auto entry = cache.find(sql);
    // After a change of the schema a statement has its new columns only from its next row on.
    if (entry == cache.end() || sqlite3_expired(entry->second.handle.get())) {
        if (cache.size() >= max_cached_statements)
            cache.clear();
        entry = cache.insert_or_assign(std::string(sql), compile_one_(sql)).first;
    }
    const Compiled& kept = entry->second;
    // A count above 1 means that someone is still stepping or holding the kept statement, for
    // example in a recursive call. That caller's row must not be disturbed, so this one gets a
    // statement of its own.
    return kept.handle.use_count() > 1 ? prepare(sql)
                                       : Statement(kept.handle, insert_run_, kept.limits);
}

// Reads the tables at the second question after a change, as many changes bring only one. The
// version alone does not tell of a change: after a rollback the next one has the same number again.
const Connection::Schema& Connection::schema_of_(std::string_view database) {
    Statement version = cached("PRAGMA " + quote_bare_name(database) + ".schema_version");
    version.step();
    Schema& known = schemas_[std::string(database)];
    // The kept "SELECT 1" is never run; it serves to expire with a change that leaves the number
    // the same. A new entry has no such statement, which also counts as expired, so the first
    // question only records the version.
    if (known.version != version[0].integer() || sqlite3_expired(known.expiring.get()))
        known = {version[0].integer(), compile_one_("SELECT 1").handle, {}};
    else if (known.tables.empty())
        known.tables = read_tables(*this, database, {});
    return known;
}

std::optional<Connection::Schema_table> Connection::find_table(std::string_view name,
                                                               std::string_view database) {
    const Schema& schema = schema_of_(database);
    // No tables are held after the first question, and then only the one asked for is read. In a
    // database without any tables this stays so at each question.
    if (schema.tables.empty()) {
        const Tables found = read_tables(*this, database, name);
        return found.empty() ? std::nullopt : std::optional(found.begin()->second);
    }
    const auto table = schema.tables.find(name);
    return table == schema.tables.end() ? std::nullopt : std::optional(table->second);
}

bool Connection::in_transaction() const {
    // SQLite switches autocommit off for the length of a transaction, including one that a
    // savepoint opened.
    return handle_ && !sqlite3_get_autocommit(handle_);
}

std::int64_t Connection::last_insert_rowid() const {
    return sqlite3_last_insert_rowid(open_handle_());
}

std::int64_t Connection::changes() const {
    return sqlite3_changes64(open_handle_());
}

std::int64_t Connection::total_changes() const {
    // Unlike changes, this answers 0 on a closed connection and does not throw.
    return handle_ ? sqlite3_total_changes64(handle_) : 0;
}

void Connection::create_function(const std::string& name, int arity, Function_kind kind,
                                 Function body) {
    // Entered by name before SQLite knows the function, so that authorize_ recognizes it from the
    // first statement on.
    if (kind >= Function_kind::changes_rows)
        changing_functions_.insert(name);
    // SQLite owns the copied body from here and deletes it when the function is replaced or the
    // connection closes, and also if this registration fails.
    check_result(
        sqlite3_create_function_v2(open_handle_(), name.c_str(), arity, function_flags(kind),
                                   new Function(std::move(body)), call_function, nullptr, nullptr,
                                   [](void* owned) { delete static_cast<Function*>(owned); }),
        handle_);
}

int Connection::authorize_(void* self, int action, const char* subject, const char* function,
                           const char*, const char* view_or_trigger) {
    // Any query can run this one as a table, later than it is prepared, and it writes.
    if (action == SQLITE_PRAGMA && Common::Ascii::equals_ignoring_case(subject, "optimize"))
        return SQLITE_DENY;
    auto& connection = *static_cast<Connection*>(self);
    // Noted for compile_, which reads it after the preparation. SQLite names the innermost view or
    // trigger that caused the access, or passes null for the statement's own text.
    connection.has_view_or_trigger_ |= view_or_trigger != nullptr;
    // Once true it stays true for the statement, and the first call already gives it a value, by
    // which compile_ can tell that the authorizer was asked.
    connection.computes_ = connection.computes_.value_or(false) ||
                           connection.schema_limits_->computes_in(action, subject);
    if (action != SQLITE_FUNCTION || !function)
        return SQLITE_OK;
    // A view or trigger runs without the user having written the call, so a function that might
    // not end is refused there, while direct use stays possible.
    if (view_or_trigger && connection.schema_limits_->is_endless(function))
        return SQLITE_DENY;
    if (!connection.changing_functions_.contains(function))
        return SQLITE_OK;
    // A table for full text search compiles such a call while it is read.
    const bool is_from_table_option = !connection.is_compiling_ && !view_or_trigger &&
                                      connection.schema_limits_->has_functions_as_options();
    // Denial makes the compilation fail, so a function that changes something does not even start.
    return connection.untrusted_scopes_ > 0 || is_from_table_option ? SQLITE_DENY : SQLITE_OK;
}

Connection::Untrusted_scope::Untrusted_scope(Connection& connection) : connection_(connection) {
    // A counter and not a flag, so that scopes can nest and the restrictions last until the
    // outermost one ends.
    ++connection_.untrusted_scopes_;
}

Connection::Untrusted_scope::~Untrusted_scope() {
    --connection_.untrusted_scopes_;
}

// Whether a transaction is open has to be noted before the SAVEPOINT, which opens one itself if
// there is none.
Savepoint::Savepoint(Connection& connection, std::string_view name)
    : connection_(connection), name_(quote_bare_name(name)),
      outermost_(!connection.in_transaction()) {
    connection_.execute("SAVEPOINT " + name_);
}

// After a full disk SQLite has rolled back by itself. A rollback that fails leaves the journal,
// from which the next reader restores the file.
Savepoint::~Savepoint() {
    // Nothing is left to undo after a release, or when SQLite has already ended the transaction.
    if (released_ || !connection_.in_transaction())
        return;
    connection_.insert_run().drop();
    // ROLLBACK TO undoes the changes but leaves the savepoint on the stack, so a nested one needs
    // the RELEASE as well. The outermost one ends the whole transaction. Failures are ignored, as
    // a destructor must not throw.
    const std::string sql = outermost_ ? "ROLLBACK" : "ROLLBACK TO " + name_ + "; RELEASE " + name_;
    sqlite3_exec(connection_.handle(), sql.c_str(), nullptr, nullptr, nullptr);
}

void Savepoint::release() {
    // For the outermost savepoint this commits. If it throws, released_ is still false and the
    // destructor rolls back.
    connection_.execute("RELEASE " + name_);
    released_ = true;
}

} // namespace Vorl_runtimecore::Sqlite_rs
