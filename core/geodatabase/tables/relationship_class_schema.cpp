/*
 * Keeps relationship classes in the catalog, together with the table that holds a class's links if
 * it needs one. Creating, updating and deleting each run in one transaction that covers the
 * catalog item, the link table, its change tracking and the open object, so a failure on the way
 * undoes them together. Creation completes a copy of the definition with keys, fields and index
 * names before the catalog stores it. Updates compare the wanted definition with the stored one to
 * choose between altering the link table in place and rewriting it. Open classes are found through
 * the database's cache and are told of each change.
 */
#include "core/geodatabase/tables/relationship_class_schema.h"

#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/catalog/table_ddl.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sql/schema_introspection.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/tables/relationship_class.h"

#include <algorithm>

namespace Vorl_runtimecore::Geodatabase::Details {

namespace {

Catalog_item_reference class_item(const std::string& name) {
    return {Item_type::relationship_class, name};
}

Cache<Relationship_class>& open_classes(Database& database) {
    return database.get_item_cache_<Relationship_class>(Item_type::relationship_class);
}

// A class's table can be opened like any other; such an object must not outlive a change of it.
void close_link_table(Database& database, const std::string& name) {
    if (const auto table = database.get_item_cache_<Table>(Item_type::table).find(name))
        table->close_();
}

// Two tables may have one class in each direction: beside a class from A to B, another from A to B
// throws, while one from B to A passes.
void refuse_second_class(Catalog_dataset_base& catalog,
                         const Relationship_class_definition& definition) {
    catalog.for_each_relationship_class(
        {Item_type::table, definition.get_origin_table()},
        [&](const Relationship_class_definition& other) {
            if (same_name(other.get_origin_table(), definition.get_origin_table()) &&
                other.get_destination_table() == definition.get_destination_table())
                throw Item_already_exists_exception(other.get_name(), this_library);
            return false;
        });
}

// A field that can hold the values of a primary key.
Field_definition foreign_key_for(const std::string& name, Value_type primary_key) {
    // Object ids and global ids identify a table's own rows, while a foreign key repeats those of
    // another table. So an object id is kept as a plain int64 and a global id as a guid; other
    // types stay as they are.
    if (primary_key == Value_type::object_id)
        return {name, Value_type::int64};
    return {name, primary_key == Value_type::global_id ? Value_type::guid : primary_key};
}

// Generated names leave out vowels, and a renamed table keeps its indexes' names, so the name that
// suits this table may be taken by another.
void name_index(const std::shared_ptr<Database>& database, const Table_definition& table,
                Index_definition& index) {
    // Index names are unique in a whole SQLite database, not just in one table. Each name in use
    // is put on a copy of the table as a pretended index, so that auto_name() avoids it; the real
    // table is not touched.
    Table_definition crowded = table;
    auto names = database->get_connection_().connection().query("select name from sqlite_master");
    while (names.step())
        crowded.get_indexes_().emplace_back(std::string(names[0].text()), index.get_type());
    index.auto_name(crowded);
}

// Also completes the definition with what the table has.
Table_definition create_link_table(const std::shared_ptr<Database>& database,
                                   Relationship_class_definition& definition,
                                   const Table_definition& origin) {
    const Table_definition destination =
        database->describe<Table>(definition.get_destination_table());
    // The origin's key was filled in by create(); the destination's is filled in here, as only a
    // class with a table needs it.
    if (definition.get_destination_primary_key().empty())
        definition.set_destination_primary_key(get_primary_key(database, destination.get_name()));
    const Value_type origin_key = origin.get_field(definition.get_origin_primary_key()).get_type();
    const Value_type destination_key =
        destination.get_field(definition.get_destination_primary_key()).get_type();
    // One tracked end is enough to have the links tracked too. The flag is just ever raised here:
    // a definition that asks for tracking keeps it.
    if (origin.get_change_tracked() || destination.get_change_tracked())
        definition.set_change_tracked(true);

    Table_definition table;
    table.set_name(definition.get_name());
    table.set_change_tracked(definition.get_change_tracked());
    // The links get a global id of their own only if both ends are identified by one. The object
    // id below is added in either case.
    if (origin_key == Value_type::global_id && destination_key == Value_type::global_id)
        table.add_field({"GlobalID", Value_type::global_id});
    table.add_field({"RID", Value_type::object_id});
    std::vector<Index_definition> indexes;
    for (const Field_definition& key :
         {foreign_key_for(definition.get_origin_foreign_key(), origin_key),
          foreign_key_for(definition.get_destination_foreign_key(), destination_key)}) {
        table.add_field(key);
        // The name is left empty here and filled in by the loop below.
        indexes.emplace_back("", Index_definition::Index_type::ordinary, key.get_name());
    }
    for (const Field_definition& field : definition.get_fields())
        table.add_field(field);
    indexes.insert(indexes.end(), definition.get_indexes().begin(), definition.get_indexes().end());
    // Each index joins the table before the next one is named. The next name can then avoid it,
    // although it is not in sqlite_master yet.
    for (Index_definition& index : indexes) {
        if (index.get_name().empty())
            name_index(database, table, index);
        table.add_index(index);
    }

    create_table_basic(database, table);
    // Read back after the table is made, so that the stored definition has all the fields, with
    // the ids and foreign keys, and the indexes that the database really has.
    definition.set_fields_and_indexes_(
        table.get_fields(),
        populate_index_definitions(database, table.get_name(), table.get_fields()));
    return table;
}

// The class's table as the definition wants it, with a name for every index.
Table_definition link_table_of(const std::shared_ptr<Database>& database,
                               const Relationship_class_definition& definition) {
    // Unlike create_link_table(), this adds no ids or foreign keys: a stored definition has them
    // among its fields since the class was created.
    Table_definition table;
    table.set_name(definition.get_name());
    table.set_change_tracked(definition.get_change_tracked());
    table.get_fields_() = definition.get_fields();
    table.get_indexes_() = definition.get_indexes();
    for (Index_definition& index : table.get_indexes_()) {
        if (index.get_name().empty())
            name_index(database, table, index);
    }
    return table;
}

// The fields without a stored column: new ones, and those that took the place of a deleted one.
std::vector<Field_definition> added_fields(const Relationship_class_definition& definition,
                                           const Relationship_class_definition& stored) {
    std::vector<Field_definition> added;
    for (const Field_definition& field : definition.get_fields()) {
        // If Note was deleted and a new Note added, the look-up by name below would find the old
        // column and take it for the new field's. The list of changed fields tells them apart.
        const bool replaces =
            !field.is_renamed_() &&
            std::ranges::any_of(definition.get_changed_fields_(), name_equals(field.get_name()));
        // A renamed field is looked up by its original name: Note renamed to Remark still finds
        // Note and does not count as added.
        if (replaces || !stored.find_field(field.get_original_name_()))
            added.push_back(field);
    }
    return added;
}

void alter_link_table(const std::shared_ptr<Database>& database, const Table_definition& table,
                      const Relationship_class_definition& stored,
                      const std::vector<Field_definition>& added) {
    const std::string& name = table.get_name();
    const auto& fields = table.get_fields();
    const bool tracked = table.get_change_tracked();
    // The rename comes first, since all later steps work on the table under its new name.
    if (name != stored.get_name())
        rename_table_basic(database, stored.get_name(), name);

    // True if no stored column was deleted, replaced or renamed. With 4 stored fields and 5
    // wanted, 1 of them added, 5 - 1 is 4 and the columns stay. If one of 4 is replaced, 4 - 1 is
    // 3 and the table must be rewritten.
    const bool keeps_columns = fields.size() - added.size() == stored.get_fields().size() &&
                               std::ranges::none_of(fields, &Field_definition::is_renamed_);
    if (keeps_columns && tracked == stored.get_change_tracked())
        return alter_table_in_place(database, name, added, stored.get_indexes(),
                                    table.get_indexes(), tracked);

    // A rewrite would lose the history, and with it the edits that are not uploaded yet.
    if (tracked && stored.get_change_tracked())
        throw Cannot_update_schema_if_change_tracking_exception("", this_library);
    // These fields have no old values to copy. A field that replaced a deleted one must be listed
    // too, or it would be filled from the old column of the same name.
    std::set<std::string> uncopied;
    for (const Field_definition& field : added)
        uncopied.insert(field.get_name());
    alter_table_rewrite(database, name, fields, table.get_indexes(), uncopied, tracked);
    // Here tracking has just been turned on, because a table that was tracked before has left
    // through the return or the exception above.
    if (tracked)
        initialize_oid_for_base_table(database, name, table.get_field_name(Value_type::object_id));
}

} // namespace

std::string get_primary_key(const std::shared_ptr<Database>& database, const std::string& table) {
    const Table_definition definition = database->describe<Table>(table);
    const std::string global_id = definition.get_field_name(Value_type::global_id);
    // The global id is preferred, and the object id stands in when the table has none.
    return global_id.empty() ? definition.get_field_name(Value_type::object_id) : global_id;
}

std::vector<std::string> Relationship_class_schema::list(const Database_ptr& database) {
    return database->get_catalog_dataset_()->list(Item_type::relationship_class);
}

bool Relationship_class_schema::exists(const Database_ptr& database, const std::string& name) {
    return database->get_catalog_dataset_()->item_exists(class_item(name));
}

Relationship_class_definition Relationship_class_schema::describe(const Database_ptr& database,
                                                                  const std::string& name) {
    const Item_record record =
        database->get_catalog_dataset_()->get_item_definition(class_item(name));
    Relationship_class_definition definition;
    record.get_item_definition(definition);
    return definition;
}

std::shared_ptr<Relationship_class> Relationship_class_schema::open(const Database_ptr& database,
                                                                    const std::string& name) {
    auto result = open_classes(*database).find(name);
    // A closed object can still be in the cache. It is replaced there and not revived, so whoever
    // holds the old one goes on seeing a closed class.
    if (!result || result->is_closed_()) {
        result = std::make_shared<Relationship_class>(database, describe(database, name));
        open_classes(*database).add(name, result);
    }
    return result;
}

std::shared_ptr<Relationship_class>
Relationship_class_schema::create(const Database_ptr& database,
                                  Relationship_class_definition& definition, Create_option option) {
    const Catalog_item_reference item = class_item(definition.get_name());
    // With fail_existing no look-up is made, and the creation goes on as for a new name.
    const bool is_taken = option != Create_option::fail_existing && exists(database, item.name);
    if (is_taken && option == Create_option::keep_existing) {
        // An existing class is handed out only if its definition equals the wanted one; nothing is
        // written in this case.
        auto existing = open(database, item.name);
        if (existing->describe() != definition)
            throw Item_already_exists_exception(item.name, this_library);
        return existing;
    }

    Catalog_dataset_base& catalog = *database->get_catalog_dataset_();
    const auto transaction = database->start_transaction();
    // The old class must go before refuse_second_class() runs, or it would be found as a class
    // between the same tables. As the transaction is already open, a later exception brings it
    // back.
    if (is_taken)
        delete_item(database, item.name);
    refuse_second_class(catalog, definition);

    // The work is done on a copy, so the caller's definition stays unchanged if anything below
    // throws.
    Relationship_class_definition completed = definition;
    completed.set_dataset_id_(-1);
    const Table_definition origin = database->describe<Table>(completed.get_origin_table());
    if (completed.get_origin_primary_key().empty())
        completed.set_origin_primary_key(get_primary_key(database, origin.get_name()));
    if (!origin.find_field(completed.get_origin_primary_key()))
        throw Field_not_found_exception(completed.get_origin_primary_key(), this_library);
    std::optional<Table_definition> table;
    if (completed.requires_table_())
        table = create_link_table(database, completed, origin);

    // Must follow create_link_table(), which fills in the destination key, the fields and the
    // indexes that are stored here.
    catalog.create_item(item, completed);
    for (const std::string& end : {completed.get_origin_table(), completed.get_destination_table()})
        catalog.create_relationship_between_items(Relationship_type::datasets_related_through,
                                                  {Item_type::table, end}, item);
    catalog.create_relationship_between_items(Relationship_type::dataset_in_folder,
                                              {Item_type::folder, ""}, item);
    if (table && table->get_change_tracked())
        setup_change_tracking(database, *table, Item_type::relationship_class);

    const auto created = open(database, item.name);
    // After a rollback the class is no longer in the catalog, so an object still held must not go
    // on working. The weak pointer keeps the handler from holding it alive.
    database->get_connection_().on_rollback([weak = std::weak_ptr(created)] {
        if (const auto alive = weak.lock())
            alive->close_();
    });
    transaction->commit();
    definition = std::move(completed);
    definition.clear_change_tracking_();
    return created;
}

void Relationship_class_schema::update(const Database_ptr& database,
                                       Relationship_class_definition& definition) {
    // The caller's definition may have a new name by now, while the catalog, the cache and the
    // table still go by the old one.
    const std::string old_name = definition.get_original_name_();
    const auto transaction = database->start_transaction();
    // Must be read before update_item() overwrites it, because the table's changes are worked out
    // from the difference.
    const Relationship_class_definition stored = describe(database, old_name);
    // The relationships would be looked for in a table that does not exist.
    if (definition.requires_table_() && !stored.requires_table_())
        throw Invalid_argument_exception("A simple relationship class cannot be given a table.",
                                         this_library);

    database->get_catalog_dataset_()->update_item(class_item(old_name), definition);
    if (definition.requires_table_()) {
        const Table_definition table = link_table_of(database, definition);
        close_link_table(*database, old_name);
        // The replica knows the table by its name. If a tracked class is renamed from A to B, A is
        // taken out here, before the table changes, and B is set up afterwards; if tracking ends,
        // it is just taken out.
        if (stored.get_change_tracked() &&
            (!table.get_change_tracked() || table.get_name() != old_name))
            database->remove_from_replica_(old_name, Item_type::relationship_class);
        alter_link_table(database, table, stored, added_fields(definition, stored));
        if (table.get_change_tracked())
            setup_change_tracking(database, table, Item_type::relationship_class);
    }
    // The open object is still cached under the old name and moves itself to the new one. Its
    // definition is read back from the catalog, which has the new name since update_item().
    if (const auto open_class = open_classes(*database).find(old_name))
        open_class->update_definition_(describe(database, definition.get_name()));
    transaction->commit();
    // Done after the commit, so that a failed update leaves the caller's record of changes in
    // place for another try.
    definition.clear_change_tracking_();
}

void Relationship_class_schema::delete_item(const Database_ptr& database, const std::string& name) {
    const auto transaction = database->start_transaction();
    // The steps below use the name as the catalog has it, and not as the caller wrote it.
    const Relationship_class_definition stored = describe(database, name);
    if (stored.requires_table_()) {
        close_link_table(*database, stored.get_name());
        // The class leaves the replica while its table still exists.
        if (stored.get_change_tracked())
            database->remove_from_replica_(stored.get_name(), Item_type::relationship_class);
        drop_table_basic(database, stored.get_name());
    }
    database->get_catalog_dataset_()->delete_item(class_item(stored.get_name()));
    // The object stops working at once, but a rollback opens it again with the definition it had.
    if (const auto open_class = open_classes(*database).find(stored.get_name()))
        open_class->close_until_rollback_();
    transaction->commit();
}

// Accepts null. Other objects are not affected, and the next open() of that name makes a new one.
void Relationship_class_schema::close(const std::shared_ptr<Relationship_class>& item) {
    if (item)
        item->close_();
}

} // namespace Vorl_runtimecore::Geodatabase::Details
