#pragma once

// What SQLite's own schema says about a database, and small statements that schema changes share.

#include "core/geodatabase/base/binding.h"
#include "core/sqlite_rs/handles/value.h"

namespace Vorl_runtimecore::Geodatabase {

class Index_definition;

// The type of a column by its declaration; `null` for one that fits none, and for a null pointer.
Value_type get_type(std::string_view declared_type);
Value_type get_type(const char* declared_type);

// The same in a GeoPackage, where other programs declare what the standard does not know: numbers
// such as "DECIMAL(5,2)", and texts; or nothing, for columns that take anything.
Value_type get_package_type(std::string_view declared_type);

// The widest type of what SQLite stores that way.
Value_type get_type(Sqlite_rs::Storage storage);

// `type`, unless that is `null` or would cut or lose the value: then the value's own. `null` for an
// empty text among numbers.
Value_type type_that_suits(Sqlite_rs::Value value, Value_type type);

// `type` is that of sqlite_master, such as "table". Letter case counts. The first throws
// Item_not_found_exception.
std::int32_t get_sqlite_master_id(const std::shared_ptr<Database>& database, std::string_view name,
                                  std::string_view type);
bool schema_item_exists(const std::shared_ptr<Database>& database, std::string_view name,
                        std::string_view type);

// Takes `count` ids from the table's generator.
void update_rowid_generator(Database* database, std::string_view table, std::int32_t count = 1);

// The trigger need not exist.
void drop_trigger(const std::shared_ptr<Database>& database, std::string_view name);

// A Sql_function is a prepared call of an SQL function for its effect. Arguments that are not bound
// are NULL.
class Sql_function : public Command {
public:
    Sql_function(const std::shared_ptr<Database>& database, std::string_view name,
                 std::int32_t argument_count);
};

bool file_exists(const std::string& path);

// The columns and indexes of a table or view, without those of change tracking. The spatial index
// comes last. Empty for an unknown table.
std::vector<Field_definition> populate_field_definitions(const std::shared_ptr<Database>& database,
                                                         std::string_view table);
std::vector<Index_definition>
populate_index_definitions(const std::shared_ptr<Database>& database, std::string_view table,
                           const std::vector<Field_definition>& fields);

} // namespace Vorl_runtimecore::Geodatabase
