#pragma once

// The names that change tracking keeps for itself. All are compared byte for byte.

#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geodatabase {

namespace Change_tracking {

// The archive columns: when a version of a row began and ended, and its physical key.
inline constexpr char GDB_FROM_DATE[] = "gdb_from_date";
inline constexpr char GDB_TO_DATE[] = "gdb_to_date";
inline constexpr char GDB_ARCHIVE_OID[] = "gdb_archive_oid";

// The end of a current version, as SQL.
inline constexpr char GDB_INFINITE_DATE[] = "julianday('9999-12-31 23:59:59')";

// The prefixes of result columns with a row's earlier values, and of generated aliases.
inline constexpr char GDB_ORIGINAL_QUALIFIER[] = "old$";
inline constexpr char GDB_ALIAS_QUALIFIER[] = "gdb$";

inline constexpr char GDB_MAX_FROM_DATE_ALIAS[] = "gdb_max_from_date";
inline constexpr char GDB_MAX_TO_DATE_ALIAS[] = "gdb_max_to_date";
inline constexpr char GDB_MIN_FROM_DATE_ALIAS[] = "gdb_min_from_date";
inline constexpr char GDB_MIN_TO_DATE_ALIAS[] = "gdb_min_to_date";

} // namespace Change_tracking

constexpr bool is_change_tracking_field(std::string_view name) {
    using namespace Change_tracking;
    return name == GDB_FROM_DATE || name == GDB_TO_DATE || name == GDB_ARCHIVE_OID;
}

constexpr bool is_change_tracking_index(std::string_view name) {
    return name.starts_with("GDB_CT");
}

constexpr bool is_reserved_index_name(std::string_view name) {
    return is_change_tracking_index(name);
}

constexpr bool is_reserved_field_alias(std::string_view name) {
    using namespace Change_tracking;
    return name == GDB_MAX_FROM_DATE_ALIAS || name == GDB_MAX_TO_DATE_ALIAS ||
           name == GDB_MIN_FROM_DATE_ALIAS || name == GDB_MIN_TO_DATE_ALIAS;
}

constexpr bool is_reserved_field_name(std::string_view name) {
    using namespace Change_tracking;
    const std::string_view start = name.substr(name.starts_with('"'));
    return is_change_tracking_field(name) || is_reserved_field_alias(name) ||
           start.starts_with(GDB_ORIGINAL_QUALIFIER) || start.starts_with(GDB_ALIAS_QUALIFIER);
}

// Whether a table would have the name of its own editing view, which is cut to 128 bytes.
constexpr bool is_reserved_table_name(std::string_view name) {
    return name.size() == 128 && name.ends_with("_evw");
}

} // namespace Vorl_runtimecore::Geodatabase
