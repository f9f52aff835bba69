/*
 * Sorts out a statement's columns once, at construction, so that later questions by position read
 * stored values. Names are resolved as they are asked for: find looks in a map that begins with
 * the statement's own names, and on a miss asks search_ and keeps the answer under the spelling
 * used. A special position stays none where no column matched.
 */
#include "core/geodatabase/sql/result_columns.h"

#include "core/common/ascii.h"
#include "core/geodatabase/base/change_tracking_names.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/sql/schema_introspection.h"
#include "core/sqlite_rs/handles/statement.h"

#include <sqlite3.h>

namespace Vorl_runtimecore::Geodatabase {

Result_columns::Result_columns(const Sqlite_rs::Statement& statement, const Special_fields& fields,
                               Database_type database) {
    for (int column = 0; column < statement.column_count(); ++column) {
        const std::string name = read_placeholder(statement.column_name(column));
        const char* const declared = sqlite3_column_decltype(statement.handle(), column);
        // An expression has no declared type and goes to get_type, which gives null;
        // get_package_type would make it a string.
        const Value_type type = declared && database == Database_type::geopackage
                                    ? get_package_type(declared)
                                    : get_type(declared);
        const auto is = [&](const std::string& field) {
            return !field.empty() && Common::Ascii::equals_ignoring_case(name, field);
        };
        const auto is_either = [&](const std::string& field) {
            return is(field) ||
                   (!field.empty() && is(Change_tracking::GDB_ORIGINAL_QUALIFIER + field));
        };
        // A declared global id counts under whatever name, a guid only under the configured one.
        // Where several columns match, the last is kept.
        if (type == Value_type::geometry)
            shape_ = column;
        else if (type == Value_type::global_id ||
                 (type == Value_type::guid && is(fields.global_id)))
            global_id_ = column;
        else if (is(fields.oid))
            oid_ = column;
        else if (is_either(fields.creator) || is_either(fields.editor))
            user_columns_.push_back(column);
        // Of equal names the first stays: with "id" at 0 and 2, find gives 0.
        found_.try_emplace(name, column);
        names_.push_back(name);
        types_.push_back(type);
    }
    // Waits for the end of the loop, so that only the column finally chosen changes its type.
    if (oid_ != none)
        types_[oid_] = Value_type::object_id;
    if (global_id_ != none)
        types_[global_id_] = Value_type::global_id;
}

Value_type Result_columns::type(int column) const {
    return column >= 0 && column < size() ? types_[column] : Value_type::null;
}

int Result_columns::find(std::string_view name) {
    if (const auto known = found_.find(name); known != found_.end())
        return known->second;
    const int column = search_(name);
    if (column == none)
        throw Field_not_found_exception(std::string(name), this_library);
    found_.emplace(name, column);
    return column;
}

int Result_columns::search_(std::string_view name) const {
    const auto first_where = [&](const auto& matches) {
        const auto found = std::ranges::find_if(names_, matches);
        return found == names_.end() ? none : int(found - names_.begin());
    };
    const std::string bare = unquote_name(name);
    if (const int exact = first_where([&](const auto& own) { return own == bare; }); exact != none)
        return exact;
    // After the exact match, so that a column really called "oid" wins, but before the match in
    // any letter case, so that one called "OID" does not.
    if (oid_ != none && (bare == "oid" || bare == "rowid" || bare == "_rowid_"))
        return oid_;
    // A name such as "t.id" also matches part by part, but only a column name that has two parts
    // as well.
    const std::vector<std::string_view> parts = split_outside_quotes(name, '.');
    return first_where([&](const std::string& own) {
        return Common::Ascii::equals_ignoring_case(own, bare) ||
               (parts.size() == 2 &&
                std::ranges::equal(parts, split_outside_quotes(own, '.'), same_name));
    });
}

} // namespace Vorl_runtimecore::Geodatabase
