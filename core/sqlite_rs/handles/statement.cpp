/*
 * Wraps a prepared SQLite statement: binds its parameters, steps through its rows and turns
 * failures into exceptions. A step goes through Schema_limits if the statement has been given one,
 * and straight to SQLite otherwise. After the last row or a failure the statement is reset at
 * once, so it can run again without a call of `reset`. Its handle may be shared, and the
 * destructor then leaves it clean for the next user.
 */
#include "core/sqlite_rs/handles/statement.h"

#include "core/common/ascii.h"
#include "core/common/sqlite_exceptions.h"
#include "core/sqlite_rs/handles/insert_run.h"
#include "core/sqlite_rs/handles/schema_limits.h"

#include <sqlite3.h>

namespace Vorl_runtimecore::Sqlite_rs {

void check_result(int code, sqlite3* connection) {
    if (code == SQLITE_OK) [[likely]]
        return;
    // The connection's text tells of its latest failure, which may be another one. It is used only
    // if the primary codes, the low 8 bits, agree; otherwise SQLite's general text for the code
    // has to do.
    const bool described = connection && (sqlite3_errcode(connection) & 0xFF) == (code & 0xFF);
    Common::throw_sqlite_exception(code & 0xFF,
                                   described ? sqlite3_errmsg(connection) : sqlite3_errstr(code),
                                   Common::Library::geodatabase);
}

Statement& Statement::operator=(Statement&& other) noexcept {
    // What this statement held ends up in `old`, whose destructor resets it if its handle is
    // shared.
    Statement old(std::move(other));
    handle_.swap(old.handle_);
    insert_run_.swap(old.insert_run_);
    limits_.swap(old.limits_);
    std::swap(may_take_long_, old.may_take_long_);
    std::swap(row_count_, old.row_count_);
    return *this;
}

Statement::~Statement() {
    // Someone else still holds the handle, so it must not stay in the middle of a run, nor keep
    // the values bound here.
    if (handle_.use_count() > 1) {
        reset();
        clear_bindings();
    }
}

int Statement::parameter(const char* name) const {
    return sqlite3_bind_parameter_index(handle(), name);
}

void Statement::bind(int index, std::nullptr_t) {
    check_(sqlite3_bind_null(handle(), index));
}

void Statement::bind_integer_(int index, std::int64_t value) {
    check_(sqlite3_bind_int64(handle(), index, value));
}

void Statement::bind(int index, double value) {
    check_(sqlite3_bind_double(handle(), index, value));
}

void Statement::bind(int index, std::string_view text) {
    // An empty view may have a null pointer, which SQLite would bind as NULL instead of as empty
    // text. SQLITE_TRANSIENT makes SQLite copy the text, so the caller's buffer may go right after
    // this.
    check_(sqlite3_bind_text64(handle(), index, text.empty() ? "" : text.data(), text.size(),
                               SQLITE_TRANSIENT, SQLITE_UTF8));
}

void Statement::bind(int index, Bytes blob) {
    // Here too a null pointer would bind NULL, so an empty blob is bound as one of zero bytes.
    check_(blob.empty()
               ? sqlite3_bind_zeroblob(handle(), index, 0)
               : sqlite3_bind_blob64(handle(), index, blob.data(), blob.size(), SQLITE_TRANSIENT));
}

void Statement::bind(int index, Value value) {
    check_(sqlite3_bind_value(handle(), index, value.handle()));
}

bool Statement::step() {
    // A statement that is not busy is about to begin, so this happens once for a run and not for
    // each row.
    if (insert_run_ && !sqlite3_stmt_busy(handle()))
        insert_run_->before_statement();
    const int code = limits_ ? limits_->step(handle(), may_take_long_) : sqlite3_step(handle());
    if (code == SQLITE_ROW) {
        if (!Schema_limits::may_have_row(sqlite3_db_handle(handle()), ++row_count_)) [[unlikely]] {
            // The text of the exception depends on the limits: with them the file's own SQL is
            // blamed, without them the check passes and the file is reported as corrupt.
            reset();
            Schema_limits::check(limits_ ? SQLITE_INTERRUPT : SQLITE_OK);
            check_(SQLITE_CORRUPT);
        }
        return true;
    }
    row_count_ = 0;
    // Comes before anything is thrown, so that a statement that failed can be bound and run again.
    const int outcome = sqlite3_reset(handle()); // repeats the failure, and keeps its text
    if (limits_)
        Schema_limits::check(code);
    // A failed step is reported by its own code, even where the reset returned none.
    check_(code == SQLITE_DONE ? outcome : code);
    return false;
}

void Statement::run() {
    while (step()) {
    }
}

void Statement::reset() noexcept {
    row_count_ = 0;
    sqlite3_reset(handle());
}

void Statement::clear_bindings() noexcept {
    if (handle_)
        sqlite3_clear_bindings(handle());
}

int Statement::column_count() const {
    return sqlite3_column_count(handle());
}

std::string_view Statement::column_name(int column) const {
    const char* const name = sqlite3_column_name(handle(), column);
    return name ? name : "";
}

// If several columns share the name, the first one is found.
std::optional<int> Statement::find_column(std::string_view name) const {
    for (int column = 0, count = column_count(); column < count; ++column) {
        if (Common::Ascii::equals_ignoring_case(column_name(column), name))
            return column;
    }
    return std::nullopt;
}

// Reading such a value takes no mutex, which is sound as one thread at a time uses a connection.
Value Statement::operator[](int column) const {
    // The value belongs to the present row and ends with the next step or reset.
    return Value(sqlite3_column_value(handle(), column));
}

void Statement::check_(int code) const {
    if (code != SQLITE_OK) [[unlikely]]
        check_result(code, sqlite3_db_handle(handle()));
}

} // namespace Vorl_runtimecore::Sqlite_rs
