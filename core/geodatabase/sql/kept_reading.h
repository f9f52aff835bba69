#pragma once

#include "core/geodatabase/sql/sqlite_database.h"

#include <optional>

namespace Vorl_runtimecore::Geodatabase {

// A Kept_reading is what was read from a database, for as long as nothing there changes. The tables
// that describe a database have no index for names in any letter case, and are asked about each of
// its tables. Where there are thousands, walking them each time would take minutes.
template <class Value>
class Kept_reading {
public:
    // `read` makes the value anew after a change.
    Value& get(Sqlite_database& database, const auto& read) {
        notice_change_(database);
        if (!value_)
            value_ = read();
        return *value_;
    }

    // The same, but null at the first call after a change. Many changes bring only one question,
    // which the database answers sooner by itself.
    Value* get_if_repeated(Sqlite_database& database, const auto& read) {
        return notice_change_(database) ? nullptr : &get(database, read);
    }

private:
    bool notice_change_(Sqlite_database& database) {
        database.connection().insert_run().before_statement(); // it may hold back changes
        const Change_stamp stamp = database.get_change_stamp();
        const std::int64_t total_changes = database.connection().total_changes();
        if (stamp == stamp_ && total_changes == total_changes_)
            return false;
        value_.reset();
        stamp_ = stamp;
        total_changes_ = total_changes;
        return true;
    }

    std::optional<Value> value_;
    Change_stamp stamp_;
    std::int64_t total_changes_ = 0;
};

} // namespace Vorl_runtimecore::Geodatabase
