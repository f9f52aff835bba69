/*
 * Tells which rows are parts of others, and of which, by the composite relationship classes
 * between their tables. Each function first has composite_classes() pick the classes, then joins
 * the foreign key of the part with the primary key of its owner, one query for each class. Where a
 * version matters, the table is read by its own name and limited by gdb_from_date and gdb_to_date;
 * elsewhere get_source_name_() stands for its rows. Nothing is written and no state is kept
 * between calls.
 */
#include "core/geodatabase/sync/owned_rows.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/table_relationships.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// `end` tells which of its tables this one is.
std::vector<Relationship_class_definition>
composite_classes(Database& database, const std::string& table, const auto& end) {
    std::vector<Relationship_class_definition> classes;
    for_each_class_of(database, table, [&](const Relationship_class_definition& relationship) {
        // A class for which requires_table_() holds is left out, as the queries here join the two
        // tables directly by their keys. A table that is at both ends of a class is found from
        // either end.
        if (same_name((relationship.*end)(), table) && relationship.get_composite() &&
            !relationship.requires_table_())
            classes.push_back(relationship);
    });
    return classes;
}

} // namespace

std::vector<Relationship_class_definition> owning_classes_of(Database& database,
                                                             const std::string& table) {
    return composite_classes(database, table,
                             &Relationship_class_definition::get_destination_table);
}

std::vector<Relationship_class_definition> classes_of_parts(Database& database,
                                                            const std::string& table) {
    return composite_classes(database, table, &Relationship_class_definition::get_origin_table);
}

// A row whose foreign key is null gets no owner, as null matches nothing in the inner select. An
// owner that is reached through two classes is listed twice.
std::vector<Guid> owners_of(Database& database, const std::string& name, std::int64_t row) {
    std::vector<Guid> owners;
    const std::shared_ptr<Table> parts = database.open<Table>(name);
    for (const Relationship_class_definition& relationship : owning_classes_of(database, name)) {
        const auto origin = database.open<Table>(relationship.get_origin_table());
        const std::string global_id = origin->describe().get_field_name(Value_type::global_id);
        // Without a global id the owners in that table cannot be named, so the class is passed
        // over; lacks_owner() still considers it.
        if (global_id.empty())
            continue;
        Sqlite_rs::Statement owner = sql_of(database).query(
            "select " + qualify("o", global_id) + " from " + origin->get_source_name_() +
                " o where " + qualify("o", relationship.get_origin_primary_key()) + " in (select " +
                quote_name(relationship.get_origin_foreign_key()) + " from " +
                parts->get_source_name_() + " where " + oid_column(parts->describe()) + " = ?)",
            row);
        while (owner.step()) {
            if (!owner[0].is_null())
                owners.push_back(from_string(owner[0].text()));
        }
    }
    return owners;
}

// One class with a dangling key is enough. With the foreign key 'A' and no 'A' among the owners
// the result is true; with null there it is false, since such a row names nobody.
bool lacks_owner(Database& database, const std::string& name, std::int64_t row) {
    const std::shared_ptr<Table> parts = database.open<Table>(name);
    return std::ranges::any_of(
        owning_classes_of(database, name), [&](const Relationship_class_definition& relationship) {
            const auto origin = database.open<Table>(relationship.get_origin_table());
            const std::string key = qualify("p", relationship.get_origin_foreign_key());
            return sql_of(database)
                .query("select 1 from " + parts->get_source_name_() + " p where p." +
                           oid_column(parts->describe()) + " = ? and " + key +
                           " is not null and not exists (select 1 from " +
                           origin->get_source_name_() + " o where " +
                           qualify("o", relationship.get_origin_primary_key()) + " = " + key + ')',
                       row)
                .step();
        });
}

// The visitor is called while the select is still being stepped through.
void for_each_part_of(const std::shared_ptr<Database>& database, const std::string& table,
                      const std::set<Guid>& owners,
                      const std::function<void(const Owned_row&)>& visit) {
    const Table_definition own = database->describe<Table>(table);
    const std::string id = own.get_field_name(Value_type::global_id);
    const auto classes = owning_classes_of(*database, table);
    // The query needs the version columns on both sides, so tables without change tracking yield
    // nothing. The same test is made for each owner's table below.
    if (owners.empty() || classes.empty() || id.empty() || !own.get_change_tracked())
        return;
    for (const Relationship_class_definition& relationship : classes) {
        const auto origin = database->describe<Table>(relationship.get_origin_table());
        const std::string owner_id = origin.get_field_name(Value_type::global_id);
        if (owner_id.empty() || !origin.get_change_tracked())
            continue;
        // The owners are bound as one JSON list, so their number does not change the statement.
        // Both sides are limited to present versions, of which a row has one; in a table related
        // to itself, equal gdb_archive_oid therefore means that a row has met itself.
        for (Sqlite_rs::Statement part = sql_of(*database).query(
                 "select " + qualify("p", id) + ", p." + oid_column(own) + ", p.gdb_from_date, " +
                     qualify("o", owner_id) + ", o.gdb_archive_oid from " +
                     quote_name(origin.get_name()) + " o join " + quote_name(own.get_name()) +
                     " p on " + qualify("p", relationship.get_origin_foreign_key()) + " = " +
                     qualify("o", relationship.get_origin_primary_key()) + " where " +
                     qualify("o", owner_id) +
                     " in (select value from json_each(?)) and o.gdb_to_date = " + infinite_date +
                     " and p.gdb_to_date = " + infinite_date +
                     (same_name(origin.get_name(), own.get_name())
                          ? " and o.gdb_archive_oid <> p.gdb_archive_oid"
                          : ""),
                 json_list(owners));
             part.step();)
            visit({from_string(part[0].text()), part[1].integer(), part[2].real(),
                   from_string(part[3].text()), part[4].integer()});
    }
}

std::map<Guid, std::int64_t> parts_of_rows(const std::shared_ptr<Database>& database,
                                           const std::string& table, const std::set<Guid>& owners) {
    std::map<Guid, std::int64_t> parts;
    // emplace() keeps the first entry, so for a part with several owners the version is that of
    // the owner visited first.
    for_each_part_of(database, table, owners,
                     [&](const Owned_row& part) { parts.emplace(part.id, part.owner_version); });
    return parts;
}

bool has_owner_at(Database& database, const Table_definition& table, std::int64_t row,
                  double moment) {
    return std::ranges::any_of(
        owning_classes_of(database, table.get_name()),
        [&](const Relationship_class_definition& relationship) {
            // The part is taken as it was at the moment, but its owner as it is now. The start of
            // a version counts and its end does not: one from 10 to 20 is found at 10 and no
            // longer at 20. The plain ? is parameter 1, hence ?2 for the moment, which is bound
            // once and used twice.
            return sql_of(database)
                .query(
                    "select 1 from " + quote_name(table.get_name()) + " p join " +
                        database.open<Table>(relationship.get_origin_table())->get_source_name_() +
                        " o on " + qualify("o", relationship.get_origin_primary_key()) + " = " +
                        qualify("p", relationship.get_origin_foreign_key()) + " where p." +
                        oid_column(table) + " = ? and p.gdb_from_date <= ?2 and p.gdb_to_date > ?2",
                    row, moment)
                .step();
        });
}

} // namespace Vorl_runtimecore::Geodatabase
