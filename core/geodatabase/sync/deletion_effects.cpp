#include "core/geodatabase/sync/deletion_effects.h"

#include "core/geodatabase/base/change_tracking_names.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/table_relationships.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

using Keys = std::set<std::string, iless>;

constexpr auto unacknowledged = Difference_from::last_acknowledged_upload;

// The deletions that the service has yet to accept.
std::optional<Difference_cursor> pending_deletions(Database& database, const std::string& table,
                                                   const std::vector<std::string>& fields) {
    if (!database.exists_(Item_type::table, table) || !database.belongs_to_replica_(table) ||
        !database.describe<Table>(table).get_change_tracked())
        return std::nullopt;
    return database.open<Table>(table)->get_deleted_rows_(unacknowledged, {}, fields);
}

bool has_one_of(const Keys& keys, const Bound_row_value& value) {
    return !value.is_null() && keys.contains(value.as<std::string>());
}

// What the rows deleted since then have in `field`: all, or those that have one of `owners` in
// another.
Keys keys_of_deleted_rows(Database& database, const std::string& table, const std::string& field,
                          const std::string& owner_field = {}, const Keys& owners = {}) {
    Keys keys;
    for (auto rows = pending_deletions(database, table, {field, owner_field});
         rows && rows->next();) {
        if (!(*rows)[field].is_null() &&
            (owner_field.empty() || has_one_of(owners, (*rows)[owner_field])))
            keys.insert((*rows)[field].as<std::string>());
    }
    return keys;
}

// A Reference is the field of a table by which its rows go, or are untied, with those of others.
struct Reference {
    std::string field;
    Keys deleted_owners;
    bool is_composite = true;
    std::string key_in_table{}; // if its rows may be parts of each other, the field that names them
};

// Rows that are deleted, by what their parts call them, with their own owners.
using Owners = std::map<std::string, std::string, iless>;

// Whether a chain of owners leads back to the row. Then the deletions wait for nobody.
bool owns_itself(const std::string& row, const Owners& owners) {
    std::string visited = row;
    std::int64_t steps = 0, most_steps = 1;
    for (auto next = owners.find(row); next != owners.end(); next = owners.find(next->second)) {
        if (same_name(next->second, row))
            return true;
        if (same_name(next->second, visited))
            return false; // a circle that only the row's owners are in
        if (++steps == most_steps) {
            visited = next->second;
            most_steps += steps;
            steps = 0;
        }
    }
    return false;
}

// A relationship's own table holds one row for each link, which goes with either end.
std::vector<Reference> references_of(Database& database, const std::string& table) {
    std::vector<Reference> references;
    if (database.exists_(Item_type::relationship_class, table)) {
        const auto links = database.describe<Relationship_class>(table);
        references.push_back({links.get_origin_foreign_key(),
                              keys_of_deleted_rows(database, links.get_origin_table(),
                                                   links.get_origin_primary_key())});
        references.push_back({links.get_destination_foreign_key(),
                              keys_of_deleted_rows(database, links.get_destination_table(),
                                                   links.get_destination_primary_key())});
        return references;
    }
    for_each_class_of(database, table, [&](const Relationship_class_definition& relationship) {
        if (!same_name(relationship.get_destination_table(), table))
            return;
        const Keys owners = keys_of_deleted_rows(database, relationship.get_origin_table(),
                                                 relationship.get_origin_primary_key());
        if (!relationship.requires_table_())
            references.push_back({relationship.get_origin_foreign_key(), owners,
                                  relationship.get_composite(),
                                  same_name(relationship.get_origin_table(), table)
                                      ? relationship.get_origin_primary_key()
                                      : ""});
        else if (relationship.get_composite())
            references.push_back(
                {relationship.get_destination_primary_key(),
                 keys_of_deleted_rows(database, relationship.get_name(),
                                      relationship.get_destination_foreign_key(),
                                      relationship.get_origin_foreign_key(), owners)});
    });
    return references;
}

} // namespace

std::set<std::int64_t> rows_awaiting_deletions(Database& database, const Table_definition& table) {
    std::set<std::int64_t> waiting;
    for (const auto& [field, owners, is_composite, key] :
         references_of(database, table.get_name())) {
        if (owners.empty() || !table.get_change_tracked())
            continue;
        const std::shared_ptr<Table> own = database.open<Table>(table.get_name());
        if (is_composite) {
            Owners owners_in_table;
            for (auto rows = own->get_deleted_rows_(unacknowledged, {}, {field, key});
                 !key.empty() && rows.next();) {
                if (!rows[key].is_null() && !rows[field].is_null())
                    owners_in_table[rows[key].as<std::string>()] = rows[field].as<std::string>();
            }
            for (auto rows = own->get_deleted_rows_(unacknowledged, {}, {field, key});
                 rows.next();) {
                if (has_one_of(owners, rows[field]) &&
                    (key.empty() || rows[key].is_null() ||
                     !owns_itself(rows[key].as<std::string>(), owners_in_table)))
                    waiting.insert(rows.get_id());
            }
            continue;
        }
        const std::string former = Change_tracking::GDB_ORIGINAL_QUALIFIER + field;
        for (auto rows = own->get_changed_rows(unacknowledged); rows.next();) {
            if (rows[field].is_null() && has_one_of(owners, rows[former]))
                waiting.insert(rows.get_id());
        }
    }
    return waiting;
}

} // namespace Vorl_runtimecore::Geodatabase
