#pragma once

#include "core/geodatabase/base/cursor.h"
#include "core/map_renderer/feature_cache/shared_database.h"

namespace Vorl_runtimecore::Map_renderer {

// A Source_cursor is a cursor together with the connection that it reads through. It must end on
// the thread that made it. It sees the rows as they were when it took its first step.
class Source_cursor {
public:
    Source_cursor(Shared_database::Access access, Geodatabase::Cursor cursor)
        : access_(std::move(access)), cursor_(std::move(cursor)) {}

    bool next() { return cursor_.next(); }
    std::int64_t get_id() const { return cursor_.get_id(); }
    Geodatabase::Bound_row_value operator[](std::string_view name) const { return cursor_[name]; }
    Geodatabase::Bound_row_value operator[](int column) const { return cursor_[column]; }

    Geodatabase::Cursor* operator->() { return &cursor_; }
    operator const Geodatabase::Cursor&() const { return cursor_; }

private:
    Shared_database::Access access_;
    Geodatabase::Cursor cursor_;
};

// A Source_table is a table together with the connection that it is open on, under the rules of
// Shared_database::Access.
class Source_table {
public:
    Source_table(Shared_database::Access access, const std::string& name)
        : access_(std::move(access)), table_(access_.table(name)) {}

    Geodatabase::Table* operator->() const { return &table_; }
    Geodatabase::Table& operator*() const { return table_; }
    Shared_database::Access& access() { return access_; }

private:
    Shared_database::Access access_;
    Geodatabase::Table& table_;
};

} // namespace Vorl_runtimecore::Map_renderer
