#pragma once

// A change-tracked table keeps every version of every row, each with the moments at which it began
// and ended. It is read and edited through its editing view, which shows the current versions and
// whose triggers do the bookkeeping.
//
// Table names may be quoted. Everything runs in the caller's transaction.

#include "core/common/date_time.h"
#include "core/geodatabase/base/change_tracking_names.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace Vorl_runtimecore::Geodatabase {

class Database;
class Field_definition;
class Index_definition;
class Table_definition;
enum class Item_type;

// Builds the view and its triggers anew, and adds the table to the replica if there is one.
void setup_change_tracking(const std::shared_ptr<Database>& database,
                           const Table_definition& definition, Item_type type);

// Drops the view and its triggers; the versions stay.
void disable_change_tracking(const std::shared_ptr<Database>& database, const std::string& table);

// Rebuilds the triggers that another release wrote otherwise. It writes nothing if there are none.
void update_change_tracking_update_triggers(const std::shared_ptr<Database>& database);

void create_table_view(const std::shared_ptr<Database>& database,
                       const Table_definition& definition);
void drop_table_view(const std::shared_ptr<Database>& database, const std::string& table);

// The view's bare name as it is stored. Throws Internal_error_exception when there is none.
std::string get_table_view(const std::shared_ptr<Database>& database, const std::string& table);

// Each does nothing when its trigger exists.
void set_trigger_for_insert(const std::shared_ptr<Database>& database,
                            const Table_definition& definition);
void set_trigger_for_update(const std::shared_ptr<Database>& database,
                            const Table_definition& definition);
void set_trigger_for_delete(const std::shared_ptr<Database>& database,
                            const Table_definition& definition);

// The three archive fields, and those of them that a stored table has.
std::vector<Field_definition> get_change_tracking_fields();
std::vector<Field_definition> get_change_tracking_fields(const std::shared_ptr<Database>& database,
                                                         const std::string& table);

// `number` makes the names unique in the database.
std::vector<std::string> get_change_tracking_index_names(std::int64_t number);
std::vector<Index_definition> get_change_tracking_indexes(std::int64_t number,
                                                          const std::string& object_id_field);

// The table's next object id, without advancing its generator. Throws Internal_error_exception for
// a table without one.
std::int64_t generate_oid_for_base_table(const std::shared_ptr<Database>& database,
                                         const std::string& table);

// Raises the generator past the largest object id in the table.
void initialize_oid_for_base_table(const std::shared_ptr<Database>& database,
                                   const std::string& table, const std::string& object_id_field);

std::vector<std::string> get_change_tracked_tables(Database* database);

// The last moment at which a version began or ended; the epoch when there is none.
Common::Date_time get_maximum_write_time(Database* database);
Common::Date_time get_maximum_write_time(Database* database, const std::string& table);

// The time to pin for the service's edits of a table with this last acknowledged upload. For one
// that was never uploaded it lies before the epoch, which itself would stand for the present.
Common::Date_time time_of_download(Common::Date_time acknowledged);

} // namespace Vorl_runtimecore::Geodatabase
