#pragma once

#include "core/geodatabase/base/value_type.h"

#include <algorithm>
#include <string>
#include <unordered_map>
#include <vector>

namespace Vorl_runtimecore::Sqlite_rs {
class Statement;
}

namespace Vorl_runtimecore::Geodatabase {

// Special_fields are the bare names of the fields that mean something to the geodatabase.
struct Special_fields {
    std::string oid = "_rowid_";
    std::string global_id;
    std::string editor;
    std::string creator;
};

// Result_columns are the names and declared types of a statement's columns, counted from 0.
class Result_columns {
public:
    static constexpr int none = -1;

    Result_columns(const Sqlite_rs::Statement& statement, const Special_fields& fields,
                   Database_type database);

    int size() const { return int(names_.size()); }
    const std::string& name(int column) const { return names_[column]; }

    // `null` for an expression, and for a column that there is not.
    Value_type type(int column) const;

    // The first column of that name. Throws Field_not_found_exception.
    int find(std::string_view name);

    int oid() const { return oid_; }
    int global_id() const { return global_id_; }
    int shape() const { return shape_; }
    // Also for the former value that a row of changes has beside the present one.
    bool names_a_user(int column) const {
        return std::ranges::find(user_columns_, column) != user_columns_.end();
    }

private:
    struct Name_hash : std::hash<std::string_view> {
        using is_transparent = void;
    };

    int search_(std::string_view name) const;

    std::vector<std::string> names_;
    std::vector<Value_type> types_;
    std::unordered_map<std::string, int, Name_hash, std::equal_to<>> found_; // by names as asked
    int oid_ = none;
    int global_id_ = none;
    int shape_ = none;
    std::vector<int> user_columns_;
};

} // namespace Vorl_runtimecore::Geodatabase
