#pragma once

// Writes a replica's own edits into a delta database.

#include "core/geodatabase/base/difference_from.h"
#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geodatabase/tables/table.h"

#include <map>
#include <optional>
#include <set>

namespace Vorl_runtimecore::Geodatabase {

// The datasets that belong to a layer of the service and have changes, each with its last upload
// time. `for_upload` leaves out those whose direction allows none.
std::vector<std::pair<Sync_dataset_definition, Common::Date_time>>
get_sync_tables(Database& local, const Sync_replica_definition& replica, Difference_from from,
                const std::optional<Common::Date_time>& moment, bool for_upload);

// Delta_options say what a delta holds of each changed dataset.
struct Delta_options {
    bool snapshot = false; // all current rows in place of the changes

    // But for the ids, the last editor and edit time, and the fields of attachments.
    bool exclude_read_only_fields = false;
};

// Writes one dataset: a table "T_<id>_inserts", "_updates" or "_deletes" for each kind of change
// that it has had since the moment, or "_data" for a snapshot.
void create_delta_tables(const std::shared_ptr<Database>& local, Database& delta,
                         Catalog_delta_dataset& catalog, const Sync_dataset_definition& dataset,
                         Common::Date_time moment, Delta_options options);

// A sync makes an upload anew if others have changed its rows while it was sent. So it must be
// small: many bytes of files follow in an upload of their own, which leaves out what it could go
// over. This chooses what the next upload postpones, if anything. It must be made in the same
// transaction.
void divide_upload(Database& database);

// The rows of the next upload that the service may have from somebody else by now.
std::set<Guid> rows_to_replace(Database& database);

// All the values that changed rows have had here since the last answer, the former ones first, by
// the names of the tables. What the service has of these rows then comes from here, or was there
// before. Some of the rows that it cannot have are there, too, without values: if it has them, it
// has had edits from another copy of this file.
using Known_values = std::map<std::string, std::map<Guid, std::vector<Row_values>>, iless>;

// Nothing if there are more than `most` such rows, or if an upload may replace more than their
// values: if any are deleted here, or were by the service, or a file is another one.
std::optional<Known_values> values_of_changed_rows(Database& database, std::size_t most);

// Those of the latest upload, if that has had no answer.
std::set<Guid> rows_replaced_by_upload(Database& database, bool with_files = true);

// Whether the delta has an edit of any of these rows.
bool has_any_of(const std::shared_ptr<Database>& delta, const std::set<Guid>& rows);

} // namespace Vorl_runtimecore::Geodatabase
