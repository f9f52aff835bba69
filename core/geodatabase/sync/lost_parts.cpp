/*
 * Finds parts that are gone at the service although the latest upload from here has changed their
 * features, and has Held_edits keep them. The search begins with changed_rows, goes by a delta or
 * by the contents of a snapshot, and follows parts of parts level by level. In the other
 * direction, parts_left_out judges which parts somebody did without who brought a feature back,
 * and drop_parts_left_out lets them go. The search by delta uses the same judgement, so as not to
 * hold such parts.
 */
#include "core/geodatabase/sync/lost_parts.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geodatabase/sync/delta_rows.h"
#include "core/geodatabase/sync/entered_fields.h"
#include "core/geodatabase/sync/former_rows.h"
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
        for (const auto& [name, table, type] : catalog.get_delta_tables()) {
            if (type == DataChangesDelta_type::data && local.exists_(Item_type::table, table))
                add(local.describe<Table>(table), *delta->open<Table>(name));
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

// The table points into the caller's list of definitions, which has to outlive the part. The
// feature is the one that the walk began with in parts_gone_from, but the direct owner in
// parts_deleted_in.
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
    // Pairs, because a part that two features share has to be judged for both. A pair that comes
    // up again ends a circular chain.
    std::set<std::pair<Guid, Guid>> visited; // features with their parts
    // The owners on the present level, each with the features that led to it. At first, each
    // feature leads to itself.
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
    // This waits for the end of the walk, as a part found late or further down can still show its
    // feature to be intact. Say A has P and Q, and the snapshot has only Q: A is intact, and P is
    // not held for it. If P is also a part of B, of which nothing is left, its entry for B stays.
    std::erase_if(gone, [&](const Lost_part& part) { return intact.contains(part.feature); });
    return gone;
}

// Those that the delta deletes, and nobody else has brought back, of features that are new at the
// service since the last download.
std::vector<Lost_part> parts_deleted_in(Database& delta, const std::shared_ptr<Database>& local,
                                        const std::vector<Table_definition>& tables,
                                        std::set<Guid> features, Database& since_download) {
    std::vector<Lost_part> lost;
    // The features count as visited from the start, so a circular chain cannot list one of them as
    // a lost part.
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
                // A part left out is not followed to its own parts. As that is tested first, it is
                // not marked as visited either, and may still count as lost under an owner on a
                // later level.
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

bool has_parts(const std::shared_ptr<Database>& local, const std::string& table, const Guid& row) {
    return std::ranges::any_of(
        classes_of_parts(*local, table), [&](const Relationship_class_definition& relationship) {
            return !parts_of_rows(local, relationship.get_destination_table(), {row}).empty();
        });
}

// Those that somebody has entered anew: the delta adds a row with another id, but the same values
// and the same owner. Each such row stands for one part.
std::set<Guid> parts_entered_anew(const std::shared_ptr<Database>& local, const std::string& name,
                                  const std::vector<Owned_row>& parts, Database& delta) {
    std::set<Guid> found;
    const auto classes = owning_classes_of(*local, name);
    if (parts.empty() || classes.empty())
        return found;
    const std::shared_ptr<Table> own = local->open<Table>(name);
    // Only the first class that owns the table is considered, so the key of one relationship
    // decides whose part a row is.
    const std::string key = classes.front().get_origin_foreign_key();
    const auto part_at = [&](std::int64_t row) {
        return own->query({"", oid_column(own->describe()) + " = " + std::to_string(row)});
    };
    std::multimap<std::string, Owned_row, iless> by_owner;
    for (const Owned_row& part : parts) {
        Cursor row = part_at(part.row);
        // A part with parts of its own is no candidate, because the values compared are those of
        // its row alone and tell nothing about what belongs to it.
        if (row.next() && !row[key].is_null() && !has_parts(local, name, part.id))
            by_owner.emplace(row[key].as<std::string>(), part);
    }
    const auto has_values = [&](const Owned_row& part, const Row_values& values) {
        Cursor row = part_at(part.row);
        return row.next() && std::ranges::all_of(values, [&](const auto& value) {
                   return Row_value(row[value.first], {}) == value.second;
               });
    };
    const auto find_part_in = [&](const Cursor& theirs) {
        if (theirs[key].is_null())
            return;
        const auto [first, last] = by_owner.equal_range(theirs[key].as<std::string>());
        // A row whose global id is already here is not a new entry, whatever its values are.
        if (first == last || find_row(*local, own->describe(), theirs.get_global_id()))
            return;
        const Row_values values = entered_values(own->describe(), theirs);
        const auto same = std::find_if(
            first, last, [&](const auto& part) { return has_values(part.second, values); });
        if (same != last) {
            // With two equal parts and one added row, the first is found and taken out, and the
            // other stays for the next row. The id is read before the erasure, which makes the
            // iterator invalid.
            found.insert(same->second.id);
            by_owner.erase(same);
        }
    };
    Catalog_delta_dataset catalog;
    catalog.open_catalog_delta_dataset(delta.shared_from_this());
    for (const auto& [listed, table, type] : catalog.get_delta_tables()) {
        if (by_owner.empty() || type != DataChangesDelta_type::inserts || !same_name(table, name))
            continue;
        const std::shared_ptr<Table> added = delta.open<Table>(listed);
        if (!added->describe().find_field(key))
            continue;
        for (Cursor theirs = query_delta_table(*added, *own); theirs.next();)
            find_part_in(theirs);
    }
    return found;
}

} // namespace

// Tells whether the delta deletes a direct part of a feature that the latest upload has changed.
// Parts of parts are not looked at, unlike in hold_parts_of_returned_rows, and nothing is altered.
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
    // The lost parts point to definitions in this list or in the snapshot, so both must last until
    // the final hold_part.
    const std::vector<Table_definition> tables = tracked_tables(*local);
    const Snapshot_contents snapshot(*local, delta);
    std::vector<Lost_part> lost;
    if (since_download) {
        // Only features that are listed as inserts since the download are taken to have come back.
        // One that was merely updated is no reason to hold its parts.
        changed = rows_listed_in(*since_download, DataChangesDelta_type::inserts, changed);
        lost = parts_deleted_in(*delta, local, tables, changed, *since_download);
    } else {
        // A feature that the snapshot lacks is not there to have its parts back.
        std::erase_if(changed, [&](const Guid& row) { return !snapshot.rows.contains(row); });
        lost = parts_gone_from(snapshot, local, changed);
    }
    // The search is over before the first change, so hold_part cannot disturb what the walks read,
    // and the parts are held in one transaction.
    const auto transaction = local->start_transaction();
    Held_edits held(*local);
    for (const Lost_part& part : lost)
        held.hold_part(*part.table, part.row, part.owner_version);
    transaction->commit();
}

// Judges the parts by what the delta adds. Once one part of a feature is back, those that came
// here no later than the latest returned one count as left out, the returned ones included. Other
// parts do so only if somebody has entered them anew.
std::set<Guid> parts_left_out(const std::shared_ptr<Database>& local, const std::string& table,
                              const std::set<Guid>& features, Database& delta) {
    std::vector<Owned_row> parts;
    std::set<Guid> ids;
    for_each_part_of(local, table, features, [&](const Owned_row& part) {
        parts.push_back(part);
        ids.insert(part.id);
    });
    const std::set<Guid> returned = rows_listed_in(delta, DataChangesDelta_type::inserts, ids);
    const Table_definition definition = local->describe<Table>(table);
    std::map<Guid, double> latest; // by the feature
    for (const Owned_row& part : parts) {
        if (returned.contains(part.id))
            latest[part.owner] =
                std::max(latest[part.owner], here_since(*local, definition, part.row));
    }
    std::set<Guid> left_out;
    std::vector<Owned_row> others;
    // Say the parts of a feature came here at 10, 20 and 30, and the one of 20 is back. The latest
    // is then 20, so those of 10 and 20 are left out, while the one of 30 goes to the others:
    // whoever returned the feature may not have known of it.
    for (const Owned_row& part : parts) {
        const auto returned_part = latest.find(part.owner);
        if (returned_part != latest.end() &&
            here_since(*local, definition, part.row) <= returned_part->second)
            left_out.insert(part.id);
        else
            others.push_back(part);
    }
    left_out.merge(parts_entered_anew(local, table, others, delta));
    return left_out;
}

void drop_parts_left_out(const std::shared_ptr<Database>& local, const std::set<Guid>& returned,
                         Database& delta) {
    if (returned.empty())
        return;
    const std::vector<Table_definition> tables = tracked_tables(*local);
    // One table whose upload is unanswered stops this for all tables, since a part and its owner
    // may lie in different ones.
    const bool is_in_doubt = std::ranges::any_of(tables, [&](const Table_definition& table) {
        return has_unanswered_upload(*local, table);
    });
    for (const Table_definition& table : is_in_doubt ? std::vector<Table_definition>() : tables) {
        std::set<Guid> left_out = parts_left_out(local, table.get_name(), returned, delta);
        // The result of parts_left_out includes parts that have come back themselves. Those that
        // are listed as returned have to stay, so they are taken out before anything is dropped.
        std::erase_if(left_out, [&](const Guid& part) { return returned.contains(part); });
        Held_edits(*local).drop_kept_parts(table, left_out);
    }
}

} // namespace Vorl_runtimecore::Geodatabase
