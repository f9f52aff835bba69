#include "core/geodatabase/sync/lost_parts.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/owned_rows.h"
#include "core/geodatabase/sync/upload_delta.h"

#include <boost/uuid/uuid_hash.hpp>

#include <unordered_set>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// The features that the latest upload has changed, and not in vain.
std::set<Guid> changed_rows(Database& local, const std::vector<Sync_error>& refusals) {
    std::set<Guid> changed = rows_replaced_by_upload(local, false);
    for (const Sync_error& refusal : refusals)
        changed.erase(refusal.global_id);
    return changed;
}

// What a snapshot has of the tables that it replaces.
struct Snapshot_contents {
    Snapshot_contents(Database& local, const std::shared_ptr<Database>& delta) {
        Catalog_delta_dataset catalog;
        catalog.open_catalog_delta_dataset(delta);
        for (const Changed_dataset& dataset : catalog.get_changed_datasets()) {
            for (const auto& [name, type] : catalog.get_delta_tables(dataset.id)) {
                if (type == DataChangesDelta_type::data &&
                    local.exists_(Item_type::table, dataset.name))
                    add(local.describe<Table>(dataset.name), *delta->open<Table>(name));
            }
        }
    }

    void add(Table_definition table, Table& sent) {
        tables.push_back(std::move(table));
        for (Cursor row = sent.query(
                 {quote_name(sent.describe().get_field_name(Value_type::global_id)), ""});
             row.next();)
            rows.insert(row.get_global_id());
    }

    std::vector<Table_definition> tables;
    std::unordered_set<Guid> rows;
};

struct Lost_part {
    const Table_definition* table;
    std::int64_t row;
    std::int64_t owner_version;
    Guid feature;
};

// What was part of these features at the latest upload, directly or not. Features of which the
// snapshot has a part have lost none. Chains of parts may be circular.
std::vector<Lost_part> parts_gone_from(const Snapshot_contents& snapshot,
                                       const std::shared_ptr<Database>& local,
                                       const std::set<Guid>& features) {
    std::vector<Lost_part> gone;
    std::set<Guid> intact;
    std::set<std::pair<Guid, Guid>> visited; // features with their parts
    std::map<Guid, std::set<Guid>> features_of;
    for (const Guid& feature : features)
        features_of[feature].insert(feature);
    while (!features_of.empty()) {
        std::set<Guid> owners;
        for (const auto& owner : features_of)
            owners.insert(owner.first);
        std::map<Guid, std::set<Guid>> features_of_parts;
        for (const Table_definition& table : snapshot.tables) {
            const double moment = acknowledged_upload(*local, table.get_name());
            for_each_part_of(local, table.get_name(), owners, [&](const Owned_row& part) {
                if (part.since > moment)
                    return; // it went with the upload itself
                for (const Guid& feature : features_of.at(part.owner)) {
                    if (snapshot.rows.contains(part.id)) {
                        intact.insert(feature);
                    } else if (visited.emplace(feature, part.id).second) {
                        gone.push_back({&table, part.row, part.owner_version, feature});
                        features_of_parts[part.id].insert(feature);
                    }
                }
            });
        }
        features_of = std::move(features_of_parts);
    }
    std::erase_if(gone, [&](const Lost_part& part) { return intact.contains(part.feature); });
    return gone;
}

} // namespace

bool deletes_parts_of_changed_rows(const std::shared_ptr<Database>& database,
                                   const std::shared_ptr<Database>& delta,
                                   const std::vector<Sync_error>& refusals) {
    Database& local = *database;
    const std::set<Guid> changed = changed_rows(local, refusals);
    if (changed.empty())
        return false;

    Catalog_delta_dataset catalog;
    catalog.open_catalog_delta_dataset(delta);
    for (const Changed_dataset& dataset : catalog.get_changed_datasets()) {
        if (!local.exists_(Item_type::table, dataset.name))
            continue;
        for (const auto& [name, type] : catalog.get_delta_tables(dataset.id)) {
            if (type != DataChangesDelta_type::deletes)
                continue;
            const std::map<Guid, std::int64_t> parts =
                parts_of_rows(database, dataset.name, changed);
            for (Cursor deleted = delta->open<Table>(name)->query(); deleted.next();) {
                if (parts.contains(deleted.get_global_id()))
                    return true;
            }
        }
    }
    return false;
}

// A deletion takes all parts along, so a feature that still has one was not deleted. Whether one
// without any was, nobody can tell: rather than lose them, its parts come back.
void hold_parts_of_returned_rows(const std::shared_ptr<Database>& local,
                                 const std::shared_ptr<Database>& delta,
                                 const std::vector<Sync_error>& refusals) {
    std::set<Guid> changed = changed_rows(*local, refusals);
    if (changed.empty())
        return;
    const Snapshot_contents snapshot(*local, delta);
    std::erase_if(changed, [&](const Guid& row) { return !snapshot.rows.contains(row); });
    const auto transaction = local->start_transaction();
    Held_edits held(*local);
    for (const Lost_part& part : parts_gone_from(snapshot, local, changed))
        held.hold_part(*part.table, part.row, part.owner_version);
    transaction->commit();
}

} // namespace Vorl_runtimecore::Geodatabase
