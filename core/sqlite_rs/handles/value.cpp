#include "core/sqlite_rs/handles/value.h"

#include <sqlite3.h>

#include <new>

namespace Vorl_runtimecore::Sqlite_rs {

Storage Value::storage() const {
    return Storage(sqlite3_value_type(handle_));
}

std::int64_t Value::integer() const {
    return sqlite3_value_int64(handle_);
}

double Value::real() const {
    return sqlite3_value_double(handle_);
}

std::string_view Value::text() const {
    const auto* text = reinterpret_cast<const char*>(sqlite3_value_text(handle_));
    if (!text && !is_null() && !is_blob())
        throw std::bad_alloc();
    return text ? std::string_view(text, sqlite3_value_bytes(handle_)) : "";
}

Bytes Value::blob() const {
    const auto* bytes = static_cast<const std::byte*>(sqlite3_value_blob(handle_));
    return bytes ? Bytes(bytes, sqlite3_value_bytes(handle_)) : Bytes();
}

void Result::set(double value) const {
    sqlite3_result_double(handle_, value);
}

void Result::set(std::string_view text) const {
    sqlite3_result_text64(handle_, text.empty() ? "" : text.data(), text.size(), SQLITE_TRANSIENT,
                          SQLITE_UTF8);
}

void Result::set(Bytes blob) const {
    if (blob.empty())
        sqlite3_result_zeroblob(handle_, 0);
    else
        sqlite3_result_blob64(handle_, blob.data(), blob.size(), SQLITE_TRANSIENT);
}

void Result::set(Value value) const {
    sqlite3_result_value(handle_, value.handle());
}

void Result::set_integer_(std::int64_t value) const {
    sqlite3_result_int64(handle_, value);
}

} // namespace Vorl_runtimecore::Sqlite_rs
