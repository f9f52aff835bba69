#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

struct sqlite3_context;
struct sqlite3_value;

namespace Vorl_runtimecore::Sqlite_rs {

using Bytes = std::span<const std::byte>;

// The kinds of value that SQLite stores, under its own numbers.
enum class Storage { integer = 1, real = 2, text = 3, blob = 4, null = 5 };

// A Value is a view of an argument that SQLite has passed, or of a column of a current row. It
// converts as SQLite does: NULL reads as 0 or as empty.
class Value {
public:
    explicit Value(sqlite3_value* handle) : handle_(handle) {}

    sqlite3_value* handle() const { return handle_; }

    Storage storage() const;
    bool is_null() const { return storage() == Storage::null; }
    bool is_integer() const { return storage() == Storage::integer; }
    bool is_number() const { return storage() <= Storage::real; }
    bool is_text() const { return storage() == Storage::text; }
    bool is_blob() const { return storage() == Storage::blob; }

    std::int64_t integer() const;
    double real() const;
    std::string_view text() const;
    Bytes blob() const;

private:
    sqlite3_value* handle_;
};

// Arguments are the values that SQLite passes to a function or a virtual table.
class Arguments {
public:
    Arguments(int count, sqlite3_value** values) : count_(count), values_(values) {}

    int size() const { return count_; }
    Value operator[](int index) const { return Value(values_[index]); }

private:
    int count_;
    sqlite3_value** values_;
};

// A Result takes the answer of an SQL function or of a virtual table's column, which is NULL until
// it is set. Texts and blobs are copied.
class Result {
public:
    explicit Result(sqlite3_context* handle) : handle_(handle) {}

    sqlite3_context* handle() const { return handle_; }

    void set(std::integral auto value) const { set_integer_(std::int64_t(value)); }
    void set(double value) const;
    void set(std::string_view text) const;
    void set(Bytes blob) const;
    void set(Value value) const;

private:
    void set_integer_(std::int64_t value) const;

    sqlite3_context* handle_;
};

} // namespace Vorl_runtimecore::Sqlite_rs
