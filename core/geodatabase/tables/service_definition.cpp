/*
 * Turns the JSON that a geodatabase keeps about a table's feature service into rules for edits.
 * read_service_definition takes the first known service table that exists, finds the layer's row
 * by its dataset name, and reads from it the editing rules and then the relationships, which it
 * matches with the relationship classes in the catalog. Without such a table or row it returns the
 * defaults. read_ownership_access_control reads another row, that of the service itself. Nothing
 * is kept between calls, so each one queries and parses anew.
 */
#include "core/geodatabase/tables/service_definition.h"

#include "core/common/json_object.h"
#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

using Common::JSON_object;
using Common::JSON_value;

// A Service_table is where a geodatabase keeps the descriptions of its service's layers.
struct Service_table {
    std::string_view name;
    const char* select_info;
    const char* select_name;
};

// The order counts: read_service_definition takes the first table that exists, so GDB_ServiceItems
// wins where a geodatabase has both.
constexpr Service_table service_tables[] = {
    {"GDB_ServiceItems",
     "select ItemInfo from GDB_ServiceItems where DatasetName = ? collate nocase",
     "select DatasetName from GDB_ServiceItems where ItemId = ?"},
    {"GDB_ServiceLayerInfo",
     "select LayerInfo from GDB_ServiceLayerInfo where DatasetName = ? collate nocase",
     "select DatasetName from GDB_ServiceLayerInfo where LayerId = ?"}};

// A Rel_info is a relationship as the service describes it.
struct Rel_info {
    std::int64_t id;
    std::string related_table;
    std::string key_field;
    bool is_origin;

    // The service names the other table and the key on this layer's side. If this layer is the
    // origin, the other table must be the class's destination and the key its origin primary key.
    // If it is the destination, the other table must be the origin and the key the foreign key.
    bool is(const Relationship_class_definition& stored) const {
        if (is_origin)
            return same_name(related_table, stored.get_destination_table()) &&
                   same_name(key_field, stored.get_origin_primary_key());
        return same_name(related_table, stored.get_origin_table()) &&
               same_name(key_field, stored.get_origin_foreign_key());
    }
};

// Services write null for what they do not say.
bool states(const JSON_object& object, std::string_view name) {
    return object.has_pair(name) && object[name]->get_value_type() != JSON_value::value_null;
}

// A null counts as unsaid, so {"allowGeometryUpdates": null} gives `otherwise`, just as a missing
// name does.
bool flag_or(const JSON_object& object, std::string_view name, bool otherwise) {
    return states(object, name) ? object.get_bool(name) : otherwise;
}

std::string text_or_empty(const JSON_object& object, std::string_view name) {
    return states(object, name) ? object.get_string(name) : "";
}

void expect_kind(const JSON_value& value, JSON_value::Value_type kind) {
    if (value.get_value_type() != kind)
        throw Common::Internal_error_exception("Bad JSON in GDB_ServiceItems", this_library);
}

// A list that is missing or null visits nothing, while any other value than an array throws. Each
// element's kind is checked before the static_cast, which checks nothing itself.
void for_each_element(const JSON_object& layer, std::string_view name, const auto& visit) {
    if (!states(layer, name))
        return;
    expect_kind(*layer[name], JSON_value::value_array);
    const auto elements = layer.get_JSON_array(name);
    for (std::size_t i = 0; i < elements->size(); ++i) {
        expect_kind(*(*elements)[i], JSON_value::value_object);
        visit(static_cast<const JSON_object&>(*(*elements)[i]));
    }
}

std::vector<Rel_info> read_relationships(Sqlite_rs::Connection& connection,
                                         const Service_table& table, const JSON_object& layer) {
    std::vector<Rel_info> relationships;
    // An entry without an id or a related table is skipped. One without a role counts as that of
    // the origin, as only the destination's role is looked for.
    for_each_element(layer, "relationships", [&](const JSON_object& entry) {
        if (!states(entry, "id") || !states(entry, "relatedTableId"))
            return;
        // The related layer need not have been taken offline.
        for (auto name = connection.query(table.select_name, entry.get_int64("relatedTableId"));
             name.step();)
            relationships.push_back({entry.get_int64("id"), std::string(name[0].text()),
                                     text_or_empty(entry, "keyField"),
                                     text_or_empty(entry, "role") != "vorlRelRoleDestination"});
    });
    return relationships;
}

Service_definition read_editing_rules(const JSON_object& layer) {
    Service_definition service;
    // With Z defaults enabled but no zDefault, the default is 0. With them disabled it stays
    // empty, even if the layer states a zDefault, so that "none" and 0 remain distinct.
    if (flag_or(layer, "enableZDefaults", false))
        service.default_z = states(layer, "zDefault") ? layer.get_double("zDefault") : 0;
    service.allow_geometry_updates = flag_or(layer, "allowGeometryUpdates", true);
    for_each_element(layer, "fields", [&](const JSON_object& field) {
        // Only an explicit false makes a field read-only. If "editable" is missing, null or not a
        // boolean, the field stays editable; the type is tested before get_bool reads it.
        if (field.has_pair("editable") &&
            field["editable"]->get_value_type() == JSON_value::value_bool &&
            !field.get_bool("editable"))
            service.read_only_fields.insert(text_or_empty(field, "name"));
    });
    if (states(layer, "ownershipBasedAccessControlForFeatures")) {
        const auto access = layer.get_JSON_object("ownershipBasedAccessControlForFeatures");
        service.allow_others_to_update = flag_or(*access, "allowOthersToUpdate", true);
        service.allow_others_to_delete = flag_or(*access, "allowOthersToDelete", true);
        service.allow_others_to_query = flag_or(*access, "allowOthersToQuery", true);
    }
    return service;
}

} // namespace

Service_definition read_service_definition(Database& database, const std::string& table) {
    Sqlite_rs::Connection& connection = database.get_connection_().connection();
    const auto source = std::ranges::find_if(service_tables, [&](const auto& candidate) {
        return connection.table_exists(candidate.name);
    });
    if (source == std::end(service_tables))
        return {};
    // The name is bound as a value and not written into the SQL as an identifier, so its quotes
    // have to go first.
    Sqlite_rs::Statement info = connection.query(source->select_info, unquote_name(table));
    if (!info.step())
        return {};
    const JSON_object layer(info[0].text());

    Service_definition service = read_editing_rules(layer);
    const std::vector<Rel_info> relationships = read_relationships(connection, *source, layer);
    database.get_catalog_dataset_()->for_each_relationship_class(
        {Item_type::table, table}, [&](const Relationship_class_definition& stored) {
            // The loop doesn't stop at the first match, as a class that relates a table to itself
            // can match two entries, one for each role, and both ids then lead to its name. If two
            // classes match one entry, the one visited last stays.
            for (const Rel_info& relationship : relationships) {
                if (relationship.is(stored))
                    service.relationships[relationship.id] = stored.get_name();
            }
            return false;
        });
    return service;
}

bool read_ownership_access_control(Database& database) {
    Sqlite_rs::Connection& connection = database.get_connection_().connection();
    // Only GDB_ServiceItems is asked here. A geodatabase that has just GDB_ServiceLayerInfo gets
    // false.
    if (!connection.table_exists("GDB_ServiceItems"))
        return false;
    auto info = connection.query("SELECT ItemInfo FROM GDB_ServiceItems WHERE ItemType = 0");
    if (!info.step())
        return false;
    const JSON_object service(info[0].text());
    if (!states(service, "editorTrackingInfo"))
        return false;
    const auto tracking = service.get_JSON_object("editorTrackingInfo");
    // The two defaults differ: tracking counts as enabled unless the service denies it, but
    // ownership control has to be stated. So {"enableOwnershipAccessControl": true} alone gives
    // true, and an empty object gives false.
    return flag_or(*tracking, "enableEditorTracking", true) &&
           flag_or(*tracking, "enableOwnershipAccessControl", false);
}

} // namespace Vorl_runtimecore::Geodatabase
