/*
 * Keeps what a service says of its layers in a table of the geodatabase. A Service_info is made
 * from a fresh description or from stored parts, and store writes it as one row. Reading copes
 * with two forms of the table through find, but create and store use the present one, so create
 * has to come before the first store.
 */
#include "core/map_renderer/feature_cache/service_items.h"

#include "core/common/json_object.h"
#include "core/geodatabase/database/database.h"
#include "core/map_renderer/feature_cache/feature_cache.h"

namespace Vorl_runtimecore::Map_renderer {

const Service_items* Service_items::find(Geodatabase::Database& database) {
    static constexpr Service_items older{"GDB_ServiceLayerInfo", "LayerId", "LayerInfo",
                                         "LayerId || ' ' || DatasetName"};
    // The present form is tried first and wins if a database has both. Null means that it has
    // neither.
    for (const Service_items* form : {&present_service_items, &older}) {
        if (database.exists_(Geodatabase::Item_type::table, form->table))
            return form;
    }
    return nullptr;
}

void Service_items::create(Geodatabase::Database& database) {
    using Geodatabase::Value_type;
    Geodatabase::Table_definition table;
    table.set_name(present_service_items.table);
    table.add_field({"OBJECTID", Value_type::object_id});
    table.add_field({"ItemType", Value_type::int32});
    table.add_field({"ItemId", Value_type::int32});
    table.add_field({"DatasetName", Value_type::string});
    table.add_field({"ItemInfo", Value_type::string});
    table.add_field({"AdvancedDrawingInfo", Value_type::string});
    database.create(table);
}

Feature_cache::Service_info::Service_info(std::shared_ptr<Common::JSON_object> description)
    : id(-1), kind(Kind::undetermined), item_info(std::move(description)) {
    // Tests the member, because the parameter has been moved from. The id of -1 lasts until the
    // description's own is read below.
    if (!item_info)
        throw Common::Invalid_argument_exception("Invalid JSON.", Common::Library::map_renderer);
    name = item_info->get_string("name");
    id = item_info->get_int32("id");
}

Feature_cache::Service_info::Service_info(std::int32_t id, std::string name,
                                          std::string_view item_info_text,
                                          std::string advanced_drawing_info, Kind kind)
    : id(id), kind(kind), name(std::move(name)),
      advanced_drawing_info(std::move(advanced_drawing_info)) {
    // An empty text leaves item_info null. Then setup_type_ throws, and store writes an empty text
    // again.
    if (!item_info_text.empty())
        item_info = std::make_shared<Common::JSON_object>(item_info_text);
}

void Feature_cache::Service_info::setup_type_() {
    // A missing description is treated like an unknown type. As the check comes first, kind is
    // unchanged when this throws.
    const std::string type = item_info ? item_info->get_string("type") : "";
    if (type != "Table" && type != "Feature Layer")
        throw Common::Internal_error_exception("Unknown service type.",
                                               Common::Library::map_renderer);
    kind = type == "Table" ? Kind::table : Kind::feature_layer;
}

void Feature_cache::Service_info::store(Geodatabase::Database& database) const {
    // The older form does not count here, so a database that has just that one throws too.
    if (!database.exists_(Geodatabase::Item_type::table, present_service_items.table))
        throw Common::Internal_error_exception("Unable to open table \"GDB_ServiceItems\".",
                                               Common::Library::map_renderer);
    std::string text;
    if (item_info)
        item_info->to_JSON_string(text);
    // The names have to match the columns that create defines. OBJECTID is left out, as the
    // database assigns it.
    database.open<Geodatabase::Table>(present_service_items.table)
        ->insert({{"ItemType", 1},
                  {"ItemId", id},
                  {"DatasetName", name},
                  {"ItemInfo", text},
                  {"AdvancedDrawingInfo", advanced_drawing_info}});
}

} // namespace Vorl_runtimecore::Map_renderer
