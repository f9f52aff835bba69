/*
 * Undoes deletions that spread from owners to the rows related to them. Cascade_reversal follows
 * relationship classes down from an origin table: dependents in composite classes have their
 * deletions undone, while rows in other classes get their lost reference back. Its runs share
 * visited_, so ids_in_ hands out a deleted row once, even if the classes form a cycle.
 * restore_with_parts first lists the given rows and their deleted parts and writes afterwards,
 * since its search relies on deletions that are still in place.
 */
#include "core/geodatabase/sync/cascade_reversal.h"

#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/owned_rows.h"

namespace Vorl_runtimecore::Geodatabase {

void Cascade_reversal::run(const std::string& origin) {
    follow_(origin, ids_in_(origin, {}, nullptr));
}

void Cascade_reversal::run(const std::string& origin, const std::set<std::int64_t>& rows) {
    // Marked first, so that a relationship leading back to this table does not bring them up
    // again.
    visited_[origin].insert(rows.begin(), rows.end());
    follow_(origin, rows);
}

// Of the deleted rows that nobody has asked for yet; those whose `field` has one of the keys, or
// all.
Cascade_reversal::Id_set Cascade_reversal::ids_in_(const std::string& name,
                                                   const std::string& field, const Keys* keys) {
    Id_set ids;
    const std::shared_ptr<Table> table = database_.open<Table>(name);
    // Nobody knows whether the service has these, so they stay deleted.
    const std::set<std::int64_t> in_doubt = rows_in_doubt(
        database_, table->describe(), table->get_query_moment(from_, moment_).to_julian_date());
    for (auto rows = table->get_deleted_rows_(from_, moment_, {field}); rows.next();) {
        const bool is_meant =
            !in_doubt.contains(rows.get_id()) &&
            (!keys || (!rows[field].is_null() && keys->contains(rows[field].as<std::string>())));
        // Only a row that is meant gets marked, so one whose key does not match here can still be
        // found through another relationship.
        if (is_meant && visited_[name].insert(rows.get_id()).second)
            ids.insert(rows.get_id());
    }
    return ids;
}

void Cascade_reversal::follow_(const std::string& origin, const Id_set& returning) {
    if (returning.empty())
        return;
    const std::shared_ptr<Table> owners = database_.open<Table>(origin);
    for (const std::string& tie : owners->get_relationship_classes()) {
        const auto relationship = database_.describe<Relationship_class>(tie);
        const std::string& name = relationship.get_destination_table();
        if (relationship.requires_table_() || !same_name(relationship.get_origin_table(), origin) ||
            !database_.describe<Table>(name).get_change_tracked())
            continue;
        Keys keys;
        const std::string& key_field = relationship.get_origin_primary_key();
        // The keys are read from rows that are still deleted, which is why the owners' own
        // deletions must be undone after this.
        for (auto rows = owners->get_deleted_rows_(from_, moment_, {key_field}); rows.next();) {
            const Bound_row_value key = rows[key_field];
            if (returning.contains(rows.get_id()) && !key.is_null())
                keys.insert(key.as<std::string>());
        }
        if (!relationship.get_composite()) {
            tie_again_(name, relationship.get_origin_foreign_key(), keys);
            continue;
        }
        const Id_set dependents = ids_in_(name, relationship.get_origin_foreign_key(), &keys);
        // The walk goes down before it writes. If owner 5 returns and part 7 was deleted with its
        // key, the parts of 7 are found while 7 still counts as deleted, and only then does 7
        // return.
        follow_(name, dependents);
        for (const std::int64_t id : dependents)
            undo_deletion(database_, database_.describe<Table>(name), id);
    }
}

void Cascade_reversal::tie_again_(const std::string& name, const std::string& field,
                                  const Keys& keys) {
    const std::string former = Change_tracking::GDB_ORIGINAL_QUALIFIER + field;
    const std::shared_ptr<Table> table = database_.open<Table>(name);
    // Collected here and written after both loops, so that these updates do not disturb the
    // cursors.
    std::vector<std::pair<std::int64_t, Row_value>> untied;
    for (auto rows = table->get_changed_rows(from_, moment_); rows.next();) {
        if (!rows[field].is_null() || rows[former].is_null() ||
            !keys.contains(rows[former].as<std::string>()))
            continue;
        // If the lost reference is the row's sole change, the row is reverted as a whole.
        // Otherwise just this field is written, so that the other edits stay.
        if (rows.get_changed_fields() == std::vector{field})
            rows.revert_changes();
        else
            untied.emplace_back(rows.get_id(), Row_value(rows[former], {}));
    }
    // A new row has no state at the moment to compare with, so its last reference that was not
    // null is looked up among its versions.
    for (auto rows = table->get_inserted_rows(from_, moment_); rows.next();) {
        if (!rows[field].is_null())
            continue;
        Cursor last = database_.query("select " + quote_name(field) + " from " + quote_name(name) +
                                      " v where " + oid_column(table->describe()) + " = " +
                                      std::to_string(rows.get_id()) + " and " + quote_name(field) +
                                      " is not null order by gdb_from_date desc limit 1");
        if (last.next() && keys.contains(last[0].as<std::string>()))
            untied.emplace_back(rows.get_id(), Row_value(last[0], {}));
    }
    for (const auto& [id, key] : untied)
        table->update(id, {{field, key}});
}

void restore_with_parts(Database& local, const std::string& table, const Table::Ids& ids) {
    std::vector<std::pair<std::string, std::int64_t>> rows;
    for (const std::int64_t id : ids)
        rows.emplace_back(table, id);
    Rows_by_table deleted_parts;
    for (std::size_t next = 0; next < rows.size(); ++next) {
        // A copy and not a reference, as rows grows in this loop and may move its elements.
        const auto [name, row] = rows[next];
        for (const auto& relationship : classes_of_parts(local, name)) {
            const std::string& destination = relationship.get_destination_table();
            const Table_definition owners = local.describe<Table>(name),
                                   parts = local.describe<Table>(destination);
            if (!parts.get_change_tracked())
                continue;
            // Asked once for each table of parts. Erasing from the set below lets a part join the
            // list at most once, so the loop ends even if the classes form a cycle.
            const auto [deleted, is_first] = deleted_parts.try_emplace(destination);
            if (is_first)
                deleted->second = Held_edits(local).rows_deleted_with_owners(parts);
            // Ties are read as they were at each table's download, so later changes of the keys do
            // not matter.
            for (Sqlite_rs::Statement part = sql_of(local).query(
                     "select p." + oid_column(parts) + " from " + quote_name(name) + " o join " +
                         quote_name(destination) + " p on " +
                         qualify("p", relationship.get_origin_foreign_key()) + " = " +
                         qualify("o", relationship.get_origin_primary_key()) + " where o." +
                         oid_column(owners) +
                         " = ?1 and o.gdb_from_date <= ?2 and o.gdb_to_date > ?2"
                         " and p.gdb_from_date <= ?3 and p.gdb_to_date > ?3",
                     row, moment_of_download(local, name), moment_of_download(local, destination));
                 part.step();) {
                const std::int64_t id = part[0].integer();
                if (deleted->second.erase(id) > 0 && !find_version(local, parts, id, latest_moment))
                    rows.emplace_back(destination, id);
            }
        }
    }
    for (std::size_t next = 0; next < rows.size(); ++next) {
        const auto& [name, row] = rows[next];
        const Table_definition definition = local.describe<Table>(name);
        // The given rows lie at the front: with two ids, entries 0 and 1 go back to the download,
        // and those from 2 on are parts, which only lose their deletion.
        if (next < ids.size())
            revert_versions(local, definition, moment_of_download(local, name), row);
        else
            undo_deletion(local, definition, row);
    }
}

} // namespace Vorl_runtimecore::Geodatabase
