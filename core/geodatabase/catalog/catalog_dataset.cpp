/*
 * Keeps the catalog of a geodatabase: items are rows of GDB_Items with an XML definition, and
 * links between them are rows of GDB_ItemRelationships. A type and a name are turned into the
 * stored form of the name and then into a row, whose UUID serves the links and whose id serves the
 * definition text. Creating or opening a catalog sets owner_ first, because both go on to methods
 * that fetch the database through database_(). Writing methods group their statements in a
 * transaction, and these nest. Parsed definitions are cached by row id and checked against the
 * stored text.
 */
#include "core/geodatabase/catalog/catalog_dataset.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/catalog/system_tables.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/historical_marker.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/definitions/sync_replica_definition.h"
#include "core/geodatabase/definitions/workspace_definition.h"
#include "core/geodatabase/sql/schema_introspection.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/xml/xml_reader.h"
#include "core/geodatabase/xml/xml_writer.h"

#include <algorithm>
#include <set>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Files up to this release have faulty update triggers.
constexpr int last_release_to_upgrade = 103001;

// Items of these types have names that begin with "main." in GDB_Items; stored_name adds the
// prefix and listed_name takes it off. The two must agree on the types, or listed names would not
// be found again.
bool is_stored_qualified(Item_type type) {
    return type == Item_type::table || type == Item_type::relationship_class ||
           type == Item_type::network_dataset;
}

// Unquoting first gives a quoted and a plain spelling of one name the same stored form. A table
// Roads, which needs no quotes, becomes main.Roads.
std::string stored_name(Item_type type, const std::string& name) {
    return is_stored_qualified(type) ? "main." + quote_only_if_required(unquote_name(name)) : name;
}

std::string listed_name(Item_type type, std::string_view stored) {
    return is_stored_qualified(type) ? unqualify(stored) : std::string(stored);
}

std::string stored_text(const Guid& guid) {
    return to_string(guid, Guid_option::registry);
}

std::string stored_text(Relationship_type type) {
    return stored_text(map_relationship_type_to_guid(type));
}

std::string stored_text(const Item_definition& definition) {
    Xml_writer writer;
    definition.write_(writer, true);
    return writer.get_text();
}

struct Item_row {
    std::int64_t id;
    std::string uuid;
    Item_type type;
    std::string name; // as it is listed
};

// Looks for exactly this stored name under each GUID that the type may have, and returns the first
// row found. The key is the GUID followed by the name, in the same order as the expression "Type
// || Name".
std::optional<Item_row> find_stored_name(Database& database, Item_type type,
                                         const std::string& name) {
    for (const std::string_view guid : stored_guids(type)) {
        const auto found = database.get_connection_().find_rows("GDB_Items", "Type || Name",
                                                                std::string(guid) + name);
        // A type may leave a place in its list of GUIDs empty.
        if (guid.empty() || found.empty())
            continue;
        auto row =
            sql_of(database).cached("select UUID, Type, Name from GDB_Items where rowid = ?");
        if (!row.bind_all(found.front()).step())
            continue;
        // The type is the one in the row, which can differ from the one asked for. Only a name
        // that was searched with its "main." is unqualified; one found in the plain form is
        // returned as the row has it.
        return Item_row{found.front(), std::string(row[0].text()), map_guid_to_type(row[1].text()),
                        name.starts_with("main.") ? listed_name(type, row[2].text())
                                                  : std::string(row[2].text())};
    }
    return std::nullopt;
}

// Some writers leave out the "main.".
std::optional<Item_row> find_item(Database& database, const Catalog_item_reference& item) {
    auto row = find_stored_name(database, item.type, stored_name(item.type, item.name));
    // The prefixed form wins if both exist. Types stored without a prefix have been searched under
    // their only form already.
    if (!row && is_stored_qualified(item.type))
        row = find_stored_name(database, item.type, unquote_name(item.name));
    return row;
}

// None, which binds as NULL, for an item without a row.
std::optional<std::string> uuid_of(Database& database, const Catalog_item_reference& item) {
    const auto row = find_item(database, item);
    return row ? std::optional(row->uuid) : std::nullopt;
}

// Gives an empty text both for a missing row and for an empty definition.
std::string read_definition_text(Database& database, std::int64_t id) {
    auto row = sql_of(database).cached("select Definition from GDB_Items where ObjectID = ?");
    return row.bind_all(id).step() ? std::string(row[0].text()) : "";
}

// Does not count the change in GDB_tables_last_modified; that is left to the callers, who may
// write several definitions and count once.
void write_definition_text(Database& database, std::int64_t id, const std::string& xml) {
    sql_of(database)
        .cached("update GDB_Items set Definition = ? where ObjectID = ?")
        .bind_all(xml, id)
        .run();
}

// Only raises an existing counter: a table without a row in GDB_tables_last_modified gets none
// here.
void touch_gdb_table(Database& database, std::string_view table) {
    sql_of(database)
        .cached("update GDB_tables_last_modified set last_modified_count = last_modified_count + 1 "
                "where table_name = ?")
        .bind_all(table)
        .run();
}

// `near` is the column of GDB_ItemRelationships that names the item, and `far` the other one.
std::vector<Catalog_relationship_reference> related_items(Database& database,
                                                          const Catalog_item_reference& item,
                                                          const char* near, const char* far) {
    // An item without a row has no UUID to search by, so it has no related items.
    std::vector<Catalog_relationship_reference> related;
    const auto uuid = uuid_of(database, item);
    if (!uuid)
        return related;
    Sqlite_database& connection = database.get_connection_();
    // A column name cannot be bound as a parameter, so `far` becomes part of the statement's text
    // and has to be a literal column name.
    auto link = sql_of(database).cached("select " + std::string(far) +
                                        ", Type from GDB_ItemRelationships where rowid = ?");
    auto other = sql_of(database).cached("select Name, Type from GDB_Items where rowid = ?");
    std::set<std::pair<std::int64_t, Relationship_type>> known;
    for (const std::int64_t id : connection.find_rows("GDB_ItemRelationships", near, *uuid)) {
        if (!link.bind_all(id).step())
            continue;
        const Relationship_type relation = map_guid_to_relationship_type(link[1].text());
        const auto found = connection.find_rows("GDB_Items", "UUID", link[0].text());
        // Links to an item without a row are passed over. Two links of one type to the same item
        // give one entry, but a link of another type to it gives a second.
        if (found.empty() || !known.emplace(found.front(), relation).second ||
            !other.bind_all(found.front()).step())
            continue;
        const Item_type type = map_guid_to_type(other[1].text());
        related.push_back({type, listed_name(type, other[0].text()), relation});
    }
    return related;
}

} // namespace

// Parses only if the id or the text differs from the last call, so a definition that was rewritten
// in the database is noticed without any explicit reset. The reference returned is to the cache's
// own pointer, which a later call may replace; copy the pointer to keep the definition.
template <class Definition>
const std::shared_ptr<const Definition>&
Catalog_dataset::Parsed<Definition>::get(std::int64_t id, std::string_view xml) {
    if (!definition || definition->get_dataset_id() != id || text != xml) {
        // A new object is filled and swapped in at the end. If the reader throws, the former
        // definition stays, and those who hold the former pointer never see it change.
        auto parsed = std::make_shared<Definition>();
        Xml_reader reader(xml);
        parsed->read_(reader);
        parsed->set_dataset_id_(id);
        text = xml;
        definition = std::move(parsed);
    }
    return definition;
}

void Catalog_dataset::create_catalog_dataset(const std::shared_ptr<Database>& database) {
    owner_ = database;
    // create_item starts a transaction of its own inside this one, so the tables and first items
    // are committed together.
    const auto transaction = database->start_transaction();
    create_system_tables(database);
    // The root folder is inserted directly, with no definition, an empty name and a single
    // backslash as its path.
    sql_of(*database).run(
        "insert into GDB_Items (UUID, Type, Name, PhysicalName, Path, Properties) "
        "values (?, ?, '', '', '\\', 1)",
        stored_text(Database::create_guid()), stored_guids(Item_type::folder)[0]);
    update_rowid_generator(database.get(), "GDB_Items");
    // open_catalog_dataset looks for this item to tell whether the database has a catalog.
    create_item({Item_type::workspace, Workspace_definition::item_name}, Workspace_definition());
    create_item({Item_type::historical_marker, "DEFAULT"},
                Historical_marker("DEFAULT", Common::Date_time::now()));
    transaction->commit();
}

void Catalog_dataset::open_catalog_dataset(const std::shared_ptr<Database>& database) {
    owner_ = database;
    if (!item_exists({Item_type::workspace, Workspace_definition::item_name}))
        throw Item_not_found_exception(Workspace_definition::item_name, this_library);

    Sqlite_rs::Connection& sql = sql_of(*database);
    // The limit itself counts as old: a file of release 103001 is upgraded, one of 103002 is not.
    const bool is_old =
        sql.query("select 1 from GDB_Version where release <= ?", last_release_to_upgrade).step();
    // The release is rewritten only for an old file that can be written. In the other cases the
    // triggers are still passed to the update, without a transaction here.
    if (!is_old || database->get_connection_().is_read_only())
        return update_change_tracking_update_triggers(database);
    // The triggers and the release change together, so that a file is not marked as upgraded while
    // it still has its old triggers.
    const auto transaction = database->start_transaction();
    update_change_tracking_update_triggers(database);
    sql.run("update GDB_Version set release = ?", current_release);
    transaction->commit();
}

std::vector<Catalog_item_reference> Catalog_dataset::list() {
    const auto database = database_();
    std::vector<Reference> items;
    for (auto rows = sql_of(*database).query("select Name, Type from GDB_Items"); rows.step();) {
        const Item_type type = map_guid_to_type(rows[1].text());
        // Relies on the order of Item_type: types outside the range from table to folder are left
        // out of the list.
        if (type >= Item_type::table && type <= Item_type::folder)
            items.push_back({type, listed_name(type, rows[0].text())});
    }
    return items;
}

std::vector<std::string> Catalog_dataset::list(Item_type type) {
    const auto database = database_();
    const auto guids = stored_guids(type);
    std::vector<std::string> names;
    // A type may be stored under two GUIDs, so both are asked for. The order by ObjectID keeps the
    // result stable; update_replica_definition takes the first name.
    auto rows = sql_of(*database).query(
        "select Name from GDB_Items where Type in (?, ?) order by ObjectID", guids[0], guids[1]);
    while (rows.step())
        names.push_back(listed_name(type, rows[0].text()));
    return names;
}

bool Catalog_dataset::item_exists(const Reference& item) {
    return find_item(*database_(), item).has_value();
}

Item_record Catalog_dataset::get_item_definition(const Reference& item) {
    const auto database = database_();
    Item_record record{.item_type = item.type};
    const auto row = find_item(*database, item);
    if (row) {
        record.definition = read_definition_text(*database, row->id);
        record.object_id = row->id;
        // For a domain the row tells the actual type; for other items the type asked for stands.
        if (item.type == Item_type::domain)
            record.item_type = row->type;
    }
    // Columns and indexes are read from the schema of the database and not from the XML. The row's
    // name is preferred to the caller's, which may be quoted or qualified in another way.
    if (item.type == Item_type::table || item.type == Item_type::relationship_class) {
        const std::string& name = row ? row->name : item.name;
        record.fields = populate_field_definitions(database, name);
        record.indexes = populate_index_definitions(database, name, record.fields);
    }
    // A table that the catalog does not list is still accepted if it has columns, and gets a
    // record without a definition. Any other item must have a row.
    if (!row && (item.type != Item_type::table || record.fields.empty()))
        throw Item_not_found_exception(item.name, this_library);
    if (row && item.type == Item_type::table)
        record.extent = read_layer_extent(*database, unquote_name(item.name));
    return record;
}

// Inserts the row first and completes the XML afterwards, because a definition may have to contain
// the id of its own row.
void Catalog_dataset::create_item(const Reference& item, const Item_definition& definition,
                                  const Blob* documentation) {
    std::string xml = stored_text(definition);
    const std::string type = stored_text(map_definition_to_guid(item.type, definition));
    const Catalog_dataset_fields columns = definition.get_catalog_dataset_fields_();
    // Stays empty without documentation, which binds as NULL.
    std::optional<Sqlite_rs::Bytes> documentation_bytes;
    if (documentation)
        documentation_bytes = std::as_bytes(std::span(*documentation));

    const auto database = database_();
    const auto transaction = database->start_transaction();
    Sqlite_rs::Connection& sql = sql_of(*database);
    // The value -1 for a subtype and an empty info text mean "none" and become NULL, while a
    // subtype of 0 is stored as 0. PhysicalName is the upper-case form of the stored name with its
    // prefix: main.Roads gives MAIN.ROADS.
    sql.run("insert into GDB_Items (UUID, Type, Name, PhysicalName, Path, DatasetSubtype1, "
            "DatasetSubtype2, DatasetInfo1, DatasetInfo2, Definition, Documentation, Properties) "
            "values (?1, ?2, ?3, upper(?3), ?4, nullif(?5, -1), nullif(?6, -1), nullif(?7, ''), "
            "nullif(?8, ''), ?9, ?10, ?11)",
            stored_text(Database::create_guid()), type, stored_name(item.type, item.name),
            columns.path, columns.subtype1, columns.subtype2, columns.info1, columns.info2, xml,
            documentation_bytes, columns.properties);

    constexpr std::string_view no_id = "<DSID>-1</DSID>";
    // A definition without an id says -1 here. If the new row is 42, the text becomes
    // <DSID>42</DSID> and is written again. The id must be read before any other insert on this
    // connection. A definition with another id keeps its text.
    if (const std::size_t place = xml.find(no_id); place != xml.npos) {
        const std::int64_t id = sql.last_insert_rowid();
        xml.replace(place, no_id.size(), "<DSID>" + std::to_string(id) + "</DSID>");
        write_definition_text(*database, id, xml);
    }
    touch_gdb_table(*database, "GDB_Items");
    // Follows each insert into GDB_Items or GDB_ItemRelationships here; updates and deletes do
    // without it.
    update_rowid_generator(database.get(), "GDB_Items");
    transaction->commit();
}

void Catalog_dataset::update_item(const Reference& item, const Item_definition& definition) {
    const std::string xml = stored_text(definition);
    const auto database = database_();
    const auto transaction = database->start_transaction();
    // `item` carries the old name and the definition the new one. An item without a row is passed
    // over silently, whereas delete_item throws.
    if (const auto row = find_item(*database, item)) {
        write_definition_text(*database, row->id, xml);
        // Names that differ only in their quotes are no renaming. Otherwise Name, PhysicalName and
        // Path have to change together.
        if (unquote_name(item.name) != unquote_name(definition.get_name())) {
            sql_of(*database).run("update GDB_Items set Name = ?1, PhysicalName = upper(?1), "
                                  "Path = ?2 where ObjectID = ?3",
                                  stored_name(item.type, definition.get_name()),
                                  definition.get_catalog_dataset_fields_().path, row->id);
        }
        touch_gdb_table(*database, "GDB_Items");
    }
    transaction->commit();
}

void Catalog_dataset::delete_item(const Reference& item) {
    const auto database = database_();
    const auto transaction = database->start_transaction();
    const auto row = find_item(*database, item);
    if (!row)
        throw Item_not_found_exception(item.name, this_library);
    // Also deletes the items that this one is the origin of through datasets_related_through, so
    // the relationship classes of a table go with it.
    sql_of(*database).run("delete from GDB_Items where UUID = ?1 or UUID in (select DestID from "
                          "GDB_ItemRelationships where OriginID = ?1 and Type = ?2)",
                          row->uuid, stored_text(Relationship_type::datasets_related_through));
    touch_gdb_table(*database, "GDB_Items");
    transaction->commit();
    // The cache is keyed by row id, so the entry goes with its row, and only once the delete is
    // committed. For an item that is no cached relationship class this does nothing.
    relationship_classes_.erase(row->id);
}

bool Catalog_dataset::relationship_exists(Relationship_type type, const Reference& origin,
                                          const Reference& destination) {
    const auto database = database_();
    // An item without a row binds as NULL, which equals nothing in SQL, so the answer is then
    // false.
    return sql_of(*database)
        .query("select 1 from GDB_ItemRelationships where Type = ? and OriginID = ? and DestID = ?",
               stored_text(type), uuid_of(*database, origin), uuid_of(*database, destination))
        .step();
}

// The given item is the origin: it is matched in OriginID, and the items returned are those in
// DestID.
std::vector<Catalog_relationship_reference>
Catalog_dataset::get_related_items_origins(const Reference& item) {
    return related_items(*database_(), item, "OriginID", "DestID");
}

// The reverse: the given item is matched in DestID, and the items returned are its origins.
std::vector<Catalog_relationship_reference>
Catalog_dataset::get_related_items_destinations(const Reference& item) {
    return related_items(*database_(), item, "DestID", "OriginID");
}

void Catalog_dataset::for_each_relationship_class(const Reference& table,
                                                  const Relationship_class_visitor& visitor) {
    const auto database = database_();
    // The list is complete before the first visit, so the visitor may change the catalog while the
    // loop runs.
    for (const Catalog_relationship_reference& related : get_related_items_origins(table)) {
        if (related.relationship_type != Relationship_type::datasets_related_through)
            continue;
        const Reference item{Item_type::relationship_class, related.name};
        const auto row = find_item(*database, item);
        if (!row) // the visitor has deleted it
            continue;
        // The visitor gets a copy, so its changes do not reach the cached definition. If they are
        // saved, the stored text differs from the cached one and the next call parses it again.
        Relationship_class_definition definition =
            *relationship_classes_[row->id].get(row->id, read_definition_text(*database, row->id));
        // A relationship class with a table of its own gets its fields and indexes from the schema
        // as it is now.
        if (definition.requires_table_()) {
            const auto fields = populate_field_definitions(database, item.name);
            definition.set_fields_and_indexes_(
                fields, populate_index_definitions(database, item.name, fields));
        }
        // The visitor returns true to have its changes saved. `item` still has the name from
        // before the visit, so a renamed definition finds its row.
        if (visitor(definition))
            update_item(item, definition);
    }
}

// Both items need their rows beforehand, as their UUIDs are looked up here.
void Catalog_dataset::create_relationship_between_items(Relationship_type type,
                                                        const Reference& origin,
                                                        const Reference& destination) {
    const auto database = database_();
    const auto transaction = database->start_transaction();
    sql_of(*database).run("insert into GDB_ItemRelationships (UUID, OriginID, DestID, Type, "
                          "Properties) values (?, ?, ?, ?, 1)",
                          stored_text(Database::create_guid()), uuid_of(*database, origin),
                          uuid_of(*database, destination), stored_text(type));
    touch_gdb_table(*database, "GDB_ItemRelationships");
    update_rowid_generator(database.get(), "GDB_ItemRelationships");
    transaction->commit();
}

void Catalog_dataset::delete_relationship_between_items(const Reference& origin,
                                                        const Reference& destination) {
    const auto database = database_();
    const auto transaction = database->start_transaction();
    // Removes the links of every type between the two, but only in this direction.
    sql_of(*database).run("delete from GDB_ItemRelationships where OriginID = ? and DestID = ?",
                          uuid_of(*database, origin), uuid_of(*database, destination));
    touch_gdb_table(*database, "GDB_ItemRelationships");
    transaction->commit();
}

// Returns the first replica found, or null if there is none. The pointer is a copy, so the
// definition outlives a later change of the cache.
std::shared_ptr<const Sync_replica_definition> Catalog_dataset::get_replica() {
    const auto database = database_();
    auto row =
        sql_of(*database).cached("select ObjectID, Definition from GDB_Items where Type = ?");
    if (!row.bind_all(stored_guids(Item_type::sync_replica)[0]).step())
        return nullptr;
    return replica_.get(row[0].integer(), row[1].text());
}

void Catalog_dataset::update_replica_definition(const Sync_replica_definition& replica) {
    const auto database = database_();
    const auto transaction = database->start_transaction();
    // Must be read before the text is overwritten: the old list of datasets is compared with the
    // new one below. A later parse makes a new object and leaves this one alone.
    const auto stored = get_replica();
    if (!stored)
        throw Replica_does_not_exist_exception("", this_library);
    write_definition_text(*database, stored->get_dataset_id(), stored_text(replica));

    // The replica's row may have a qualified name, which its XML does not tell.
    const Reference replica_item{Item_type::sync_replica, list(Item_type::sync_replica).front()};
    // Brings the dataset items in line with the new list. If A and B were stored and the replica
    // now has B and C, B is rewritten, C is created with its links, and A is deleted by the next
    // loop.
    for (const Sync_dataset_definition& dataset : replica.sync_datasets) {
        if (update_definition(database, dataset))
            continue;
        const Reference item{Item_type::sync_dataset, dataset.get_name()};
        // The item comes before its links, which need its UUID. One link leads from the replica to
        // it, the other from it to the dataset that it describes.
        create_item(item, dataset);
        create_relationship_between_items(Relationship_type::sync_dataset_in_sync_replica,
                                          replica_item, item);
        create_relationship_between_items(Relationship_type::dataset_of_sync_dataset, item,
                                          {dataset.get_dataset_type(), dataset.get_name()});
    }
    for (const Sync_dataset_definition& dataset : stored->sync_datasets) {
        const Reference item{Item_type::sync_dataset, dataset.get_name()};
        // delete_item throws for an item without a row, so a dataset that is already gone is
        // skipped.
        if (!replica.find_sync_dataset(item.name) && item_exists(item))
            delete_item(item);
    }
    // Counts the definitions written directly above, which the helpers do not count themselves.
    touch_gdb_table(*database, "GDB_Items");
    transaction->commit();
}

// Returns false and writes nothing if the item has no row, which lets a caller create it instead.
// The transaction and the change counter are up to the caller.
bool update_definition(const std::shared_ptr<Database>& database,
                       const Item_definition& definition) {
    const auto row = find_item(*database, {definition.get_item_type(), definition.get_name()});
    if (row)
        write_definition_text(*database, row->id, stored_text(definition));
    return row.has_value();
}

bool is_table_type(Item_type type, const Item_definition& definition) {
    // Null for a definition of another class, in which case only the type table counts.
    const auto* link = dynamic_cast<const Relationship_class_definition*>(&definition);
    return type == Item_type::table ||
           (type == Item_type::relationship_class && link && link->requires_table_());
}

// Every field has to be the object id or the global id: an index over the object id and a name is
// no system index. An index without fields counts as one.
bool is_system_index(const Index_definition& index, const Table_definition& table) {
    return std::ranges::all_of(index.get_fields(), [&](const std::string& field) {
        return field == table.get_field_name(Value_type::object_id) ||
               field == table.get_field_name(Value_type::global_id);
    });
}

} // namespace Vorl_runtimecore::Geodatabase
