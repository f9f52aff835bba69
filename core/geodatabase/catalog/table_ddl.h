#pragma once

// Creates and changes a geodatabase's SQLite tables together with their rows in the system tables;
// their catalog items are the caller's. What takes several statements happens whole or not at all.
//
// A name that is not valid throws Name_longer_than_128_characters_exception.

#include "core/geodatabase/definitions/table_definition.h"

#include <set>

namespace Vorl_runtimecore::Geodatabase {

// The declared type of a column.
std::string get_type_name(Value_type type);

// Appends the definition of a column.
void create_sql(const Field_definition& field, std::string& sql, bool change_tracked);

// The "create table" statement, without the geometry column and with the archive columns.
std::string create_sql(const Table_definition& definition);

// Creates and registers the table with its geometry column and its indexes.
void create_table_basic(const std::shared_ptr<Database>& database,
                        const Table_definition& definition);

// These are steps of that. A custom spatial reference is registered in the database, but the
// definition's own keeps its srid. Without a geometry field the first does nothing.
void add_geometry_column(const std::shared_ptr<Database>& database,
                         const Table_definition& definition);
void register_table_with_vyx(const std::shared_ptr<Database>& database,
                             const Table_definition& definition);

// A unique index of a change-tracked table is unique among the current versions.
void create_index(const std::shared_ptr<Database>& database, const std::string& table,
                  const Index_definition& index, bool change_tracked);
void drop_index(const std::shared_ptr<Database>& database, const std::string& table,
                const Index_definition& index);

// Renaming and dropping remove the table's editing view and its geometry views.
void rename_table_basic(const std::shared_ptr<Database>& database, const std::string& old_name,
                        const std::string& new_name);
void drop_table_basic(const std::shared_ptr<Database>& database, const std::string& name);

// Builds the table anew with these fields and indexes. Each field but the uncopied ones takes the
// values of the column with its original name. A table that leaves change tracking keeps only its
// current rows; one that enters it has them stamped as uploaded.
void alter_table_rewrite(const std::shared_ptr<Database>& database, const std::string& table,
                         const std::vector<Field_definition>& fields,
                         const std::vector<Index_definition>& indexes,
                         const std::set<std::string>& uncopied_fields, bool change_tracked);

// Adds columns, and drops and creates the indexes in which the two lists differ. Throws
// Cannot_update_schema_if_change_tracking_exception for a new column of a change-tracked table.
void alter_table_in_place(const std::shared_ptr<Database>& database, const std::string& table,
                          const std::vector<Field_definition>& added_fields,
                          const std::vector<Index_definition>& old_indexes,
                          const std::vector<Index_definition>& new_indexes, bool change_tracked);

} // namespace Vorl_runtimecore::Geodatabase
