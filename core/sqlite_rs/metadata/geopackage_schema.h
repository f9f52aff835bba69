#pragma once

#include "core/sqlite_rs/handles/connection.h"

#include <span>

namespace Vorl_runtimecore::Sqlite_rs {

// A Geopackage_table is one of the ten system tables of version 1.0 of the OGC GeoPackage standard.
struct Geopackage_table {
    const char* name;
    const char* definition; // what stands between the parentheses of CREATE TABLE
    const char* unique;     // the columns that must be unique together, with commas; or empty
    int step;               // the number under which a failure to create it is reported
};

// In the order in which they are created.
std::span<const Geopackage_table> geopackage_tables();

// With the triggers that guard its values.
void create_geopackage_table(Connection& db, const std::string& database,
                             const Geopackage_table& table);

} // namespace Vorl_runtimecore::Sqlite_rs
