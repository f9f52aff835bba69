#pragma once

// The system tables of a geodatabase, for the catalog's own use. Their names, columns and flags are
// part of the file format.

#include "core/geodatabase/definitions/table_definition.h"
#include "core/sqlite_rs/handles/connection.h"

namespace Vorl_runtimecore::Geodatabase {

// The release that new geodatabases have, and old ones get when they are opened.
inline constexpr int current_release = 103003;

Sqlite_rs::Connection& sql_of(Database& database);

// All of them, with the rows of the two type tables and without any item.
void create_system_tables(const std::shared_ptr<Database>& database);

// Records that one of the registry tables has changed.
void touch_vyx_table(Database& database, std::string_view table);

// The srid under which the database knows the shape field's system and grid; they are registered
// if need be.
std::int32_t registered_srid(const std::shared_ptr<Database>& database,
                             const Field_definition& shape);

// Tables are named bare here. `srid` counts only for a shape field.
void register_table(Database& database, const Table_definition& definition, std::int32_t srid);
void register_added_column(Database& database, const std::string& table,
                           const Field_definition& field, std::int32_t srid);
void rename_registration(Database& database, const std::string& from, const std::string& to);
void remove_registration(Database& database, const std::string& table);

// Gives a table the extent and the next object id of the one that it will replace.
void copy_registered_state(Database& database, const std::string& from, const std::string& to);

// Does nothing for a table without shapes.
void set_has_spatial_index(Database& database, const std::string& table, bool has_index);

// What GDB_Layers has for the table; empty if nothing.
Geometry::Envelope read_layer_extent(Database& database, const std::string& table);

} // namespace Vorl_runtimecore::Geodatabase
