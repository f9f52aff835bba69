#pragma once

// Questions to the versions that a change-tracked table keeps. Moments are compared exactly: a
// version that began at one is the row's state at it.

#include "core/geodatabase/base/difference_cursor.h"
#include "core/geodatabase/definitions/table_definition.h"

#include <functional>
#include <map>
#include <set>

namespace Vorl_runtimecore::Geodatabase {

class Table;

using Difference_type = Difference_cursor::Difference_type;

// For "with recursive": `beginnings`, whose column `at` has the earliest moments at which versions
// of the table began, at most `limit`, and then null if these are all. It has only that null if no
// index begins with those moments.
//
// Versions that have ended aren't next to each other in any index, but are among those that began
// at one moment. As most versions began with one of a few transactions, they are found by these.
std::string beginnings_of_versions(const std::string& table, int limit);

// Selects `column` of the table's versions A that have ended and for which `condition` holds.
std::string select_ended_versions(const std::string& table, const std::string& column,
                                  const std::string& condition);

// Asking and trimming leave a table that is not change tracked alone. Trimming removes the versions
// that ended before the last acknowledged upload.
bool get_table_has_changed(const std::shared_ptr<Database>& database, const Table_definition& table,
                           Difference_type type, Common::Date_time moment);
void trim_table_history(const std::shared_ptr<Database>& database, const Table_definition& table);

// Gives the file's free pages back to the disk if these are most of it, and the rest is copied
// soon: meanwhile nobody can write. Must not run in a transaction.
void compact_if_mostly_free(Database& database);

// Puts the table, or one row of it, back to its state at a moment, which is a Julian day. Spared
// rows stay as they are.
void revert_versions(Database& database, const Table_definition& table, double moment,
                     std::optional<std::int64_t> row = {},
                     const std::vector<std::int64_t>& spared = {});

// Has a row that was inserted after the moment exist since then, as it was at first. It stays
// edited, but does not count as new. The service has it for certain. Any other row is left alone.
void backdate_insert(Database& database, const Table_definition& table, std::int64_t row,
                     double moment);

// The first version of a row begins here, before all dates, if nobody knows whether the service has
// it: an upload without an answer has carried it, and it was deleted since. So its deletion counts,
// but whoever undoes that must not get the row back.
inline constexpr double doubtful_beginning = -1;

// Those rows, unless they were there for certain at the moment.
std::set<std::int64_t> rows_in_doubt(Database& database, const Table_definition& table,
                                     double moment);

// Ends the latest edits of rows that are about to be deleted. A deletion by itself drops what began
// less than 0.1 s before it, and then nobody who undoes it gets that back.
void end_latest_edits(Database& database, const Table_definition& table,
                      const std::vector<std::int64_t>& rows);

// Visits the present rows with pending edits. `is_edited` tells of a field whether it has another
// value than before, or one at all in a new row.
using Is_edited = std::function<bool(const std::string& field)>;
void for_each_edited_row(Table& table,
                         const std::function<void(std::int64_t row, const Is_edited&)>& visit);

// Undoes a row's deletion, and none of its other edits.
void undo_deletion(Database& database, const Table_definition& table, std::int64_t row);

// The object id of the row with this global id, even if it is deleted.
std::optional<std::int64_t> find_row(Database& database, const Table_definition& table,
                                     const Guid& global_id);

// The same for many of them. Without an index for global ids, each search reads the whole table.
std::map<Guid, std::int64_t> find_rows(Database& database, const Table_definition& table,
                                       const std::set<Guid>& global_ids);

// Just before the end of all present versions.
inline constexpr double latest_moment = 5'373'484;

// The version that a row had at the moment, by its own id. Every edit makes another one.
std::optional<std::int64_t> find_version(Database& database, const Table_definition& table,
                                         std::int64_t row, double moment);

// Those that began after one moment, and no later than another.
std::vector<std::int64_t> versions_between(Database& database, const Table_definition& table,
                                           std::int64_t row, double after, double until);

// Any version of any row, by its own id, with all fields.
Cursor query_version(Table& table, std::int64_t version);

// The condition on a version, called A, that makes it the last one of a row with this kind of
// change since the moment ?1. The indexes alone decide it; only deletions take a scan of one.
std::string change_condition(const Table_definition& table, Difference_type type);

// The same for any row that was edited since, even if it was inserted and deleted again.
std::string edited_condition(const Table_definition& table);

// The condition that a version began or ended after the moment in this parameter.
std::string edited_filter(std::int64_t parameter);

// ("old$name", "name") for each field that occurs under either name.
std::vector<std::pair<std::string, std::string>>
pair_fields(const std::vector<Field_definition>& fields);
bool field_exists(const std::vector<Field_definition>& fields, std::string_view name);

// The name of a temporary table whose column "guid" holds these; "" for none. It lasts until it is
// dropped or the database closes.
std::string create_temp_table(const std::shared_ptr<Database>& database,
                              const std::vector<Guid>& ids);

} // namespace Vorl_runtimecore::Geodatabase
