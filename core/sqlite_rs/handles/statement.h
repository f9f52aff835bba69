#pragma once

#include "core/sqlite_rs/handles/value.h"

#include <memory>

struct sqlite3;
struct sqlite3_stmt;

namespace Vorl_runtimecore::Sqlite_rs {

class Insert_run;
class Schema_limits;

// Returns for SQLITE_OK. Any other code is thrown as its class of Common::Sqlite_exception, with
// the connection's error text as the message.
void check_result(int code, sqlite3* connection);

// A Statement is one prepared SQL statement; Connection makes them. Failures are thrown as by
// `check_result`. Parameters count from 1 and columns from 0.
class Statement {
public:
    Statement() = default;
    // `limits` are for one that runs SQL of the file's, else null.
    Statement(std::shared_ptr<sqlite3_stmt> handle, std::shared_ptr<Insert_run> insert_run,
              std::shared_ptr<Schema_limits> limits)
        : limits_(std::move(limits)), handle_(std::move(handle)),
          insert_run_(std::move(insert_run)) {}
    Statement(Statement&&) = default;
    Statement& operator=(Statement&& other) noexcept;
    ~Statement();

    explicit operator bool() const { return handle_ != nullptr; }
    sqlite3_stmt* handle() const { return handle_.get(); }

    // The number of a parameter such as ":row_id"; 0, which cannot be bound, for an unknown one.
    int parameter(const char* name) const;

    // Texts and blobs are copied. An empty one is not NULL.
    void bind(int index, std::nullptr_t);
    void bind(int index, std::integral auto value) { bind_integer_(index, std::int64_t(value)); }
    void bind(int index, double value);
    void bind(int index, std::string_view text);
    void bind(int index, Bytes blob);
    void bind(int index, Value value);
    template <class T>
    void bind(int index, const std::optional<T>& value) {
        value ? bind(index, *value) : bind(index, nullptr);
    }

    // For a search by the application's own condition, whose work nobody can tell from that of a
    // view of the file's. A step has minutes then.
    void let_search_take_long() { may_take_long_ = true; }

    // Rewinds the statement and binds its first parameters.
    Statement& bind_all(const auto&... values) {
        reset();
        [[maybe_unused]] int index = 0;
        (bind(++index, values), ...);
        return *this;
    }

    // Moves to the next row. At the end, and after a failure, the statement is rewound and holds
    // no lock.
    bool step();

    // Steps to the end, discarding rows.
    void run();

    // Rewinds, and keeps the bindings.
    void reset() noexcept;
    void clear_bindings() noexcept;

    int column_count() const;
    std::string_view column_name(int column) const;

    // The first column of that name, in any letter case.
    std::optional<int> find_column(std::string_view name) const;

    // Of the current row, and good until the next step.
    Value operator[](int column) const;

private:
    void bind_integer_(int index, std::int64_t value);
    void check_(int code) const;

    std::shared_ptr<Schema_limits> limits_; // null if it runs none of the file's SQL
    std::shared_ptr<sqlite3_stmt> handle_;  // shared only with the connection's cache
    std::shared_ptr<Insert_run> insert_run_;
    bool may_take_long_ = false;
    std::int64_t row_count_ = 0; // since the last reset
};

} // namespace Vorl_runtimecore::Sqlite_rs
