#include "core/geodatabase/sync/lost_parts.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geodatabase/sync/delta_rows.h"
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

// Those that the delta deletes, and nobody else has brought back, of features that are new at the
// service since the last download.
std::vector<Lost_part> parts_deleted_in(Database& delta, const std::shared_ptr<Database>& local,
                                        const std::vector<Table_definition>& tables,
                                        std::set<Guid> features, Database& since_download) {
    std::vector<Lost_part> lost;
    std::set<Guid> visited = features;
    while (!features.empty()) {
        std::set<Guid> next;
        for (const Table_definition& table : tables) {
            const std::string& name = table.get_name();
            std::map<Guid, Lost_part> parts;
            std::set<Guid> ids;
            for_each_part_of(local, name, features, [&](const Owned_row& part) {
                parts.emplace(part.id, Lost_part{&table, part.row, part.owner_version, part.owner});
                ids.insert(part.id);
            });
            const std::set<Guid> left_out = parts_left_out(local, name, features, since_download);
            for (const Guid& id : rows_listed_in(delta, DataChangesDelta_type::deletes, ids)) {
                if (!left_out.contains(id) && visited.insert(id).second) {
                    lost.push_back(parts.at(id));
                    next.insert(id);
                }
            }
        }
        features = std::move(next);
    }
    return lost;
}

} // namespace

bool deletes_parts_of_changed_rows(const std::shared_ptr<Database>& local,
                                   const std::shared_ptr<Database>& delta,
                                   const std::vector<Sync_error>& refusals) {
    const std::set<Guid> changed = changed_rows(*local, refusals);
    return !changed.empty() &&
           std::ranges::any_of(tracked_tables(*local), [&](const Table_definition& table) {
               std::set<Guid> parts;
               for_each_part_of(local, table.get_name(), changed,
                                [&](const Owned_row& part) { parts.insert(part.id); });
               return !rows_listed_in(*delta, DataChangesDelta_type::deletes, parts).empty();
           });
}

// A deletion takes all parts along, so a feature that still has one was not deleted. Whether one
// without any was, nobody can tell: rather than lose them, its parts come back.
void hold_parts_of_returned_rows(const std::shared_ptr<Database>& local,
                                 const std::shared_ptr<Database>& delta,
                                 const std::vector<Sync_error>& refusals,
                                 const std::shared_ptr<Database>& since_download) {
    std::set<Guid> changed = changed_rows(*local, refusals);
    if (changed.empty())
        return;
    const std::vector<Table_definition> tables = tracked_tables(*local);
    const Snapshot_contents snapshot(*local, delta);
    std::vector<Lost_part> lost;
    if (since_download) {
        changed = rows_listed_in(*since_download, DataChangesDelta_type::inserts, changed);
        lost = parts_deleted_in(*delta, local, tables, changed, *since_download);
    } else {
        std::erase_if(changed, [&](const Guid& row) { return !snapshot.rows.contains(row); });
        lost = parts_gone_from(snapshot, local, changed);
    }
    const auto transaction = local->start_transaction();
    Held_edits held(*local);
    for (const Lost_part& part : lost)
        held.hold_part(*part.table, part.row, part.owner_version);
    transaction->commit();
}

std::set<Guid> parts_left_out(const std::shared_ptr<Database>& local, const std::string& table,
                              const std::set<Guid>& features, Database& delta) {
    std::vector<Owned_row> parts;
    std::set<Guid> ids;
    for_each_part_of(local, table, features, [&](const Owned_row& part) {
        parts.push_back(part);
        ids.insert(part.id);
    });
    const std::set<Guid> returned = rows_listed_in(delta, DataChangesDelta_type::inserts, ids);
    std::map<Guid, double> latest; // by the feature
    for (const Owned_row& part : parts) {
        if (returned.contains(part.id))
            latest[part.owner] = std::max(latest[part.owner], part.since);
    }
    std::set<Guid> left_out;
    for (const Owned_row& part : parts) {
        const auto returned_part = latest.find(part.owner);
        if (returned_part != latest.end() && part.since <= returned_part->second)
            left_out.insert(part.id);
    }
    return left_out;
}

} // namespace Vorl_runtimecore::Geodatabase
