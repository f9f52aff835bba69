#include "core/geodatabase/catalog/geopackage_catalog.h"

#include "core/common/report.h"
#include "core/geodatabase/catalog/geopackage_domains.h"
#include "core/geodatabase/catalog/system_tables.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/workspace_definition.h"
#include "core/geodatabase/sql/schema_introspection.h"
#include "core/geodatabase/xml/xml_writer.h"

#include <algorithm>

namespace Vorl_runtimecore::Geodatabase {

namespace {

constexpr char cannot_create_datasets[] = "Cannot create datasets in Geopackage databases";
constexpr char cannot_delete_datasets[] = "Cannot delete datasets Geopackage databases";

[[noreturn]] void refuse_in_geopackage(const char* message) {
    throw Common::Not_implemented_exception(message, Common::Library::common);
}

std::string xml_of(const Item_definition& item) {
    Xml_writer writer;
    item.write_(writer, true);
    return writer.get_text();
}

// A local system, for a table that states none that is known here.
std::shared_ptr<Geometry::Spatial_reference>
unknown_reference(std::shared_ptr<Geometry::Unit> unit = nullptr) {
    return Geometry::Spatial_reference::create_local(
        std::move(unit),
        {.false_x = -45035996.0495,
         .false_y = -45035996.0495,
         .xy_scale = 1e7,
         .false_z = -100000,
         .z_scale = 10000,
         .false_m = -100000,
         .m_scale = 10000,
         .xy_tolerance = 1e-6,
         .z_tolerance = 0.001,
         .m_tolerance = 0.001,
         .precision = Geometry::Spatial_reference_precision_descriptor::integer_53});
}

// By its code where that is known: texts of other writers may lack what tells two systems apart.
std::shared_ptr<Geometry::Spatial_reference> read_package_reference(Sqlite_rs::Connection& sql,
                                                                    std::int64_t srs_id) {
    using Geometry::Spatial_reference;
    auto row = sql.query("select organization, organization_coordsys_id, definition, * "
                         "from gpkg_spatial_ref_sys where srs_id = ?",
                         srs_id);
    if (!row.step())
        return unknown_reference();
    const std::string_view organization = row[0].text();
    const std::int64_t code = row[1].integer();
    if ((same_name(organization, "EPSG") || same_name(organization, "VORL")) && code > 0 &&
        code <= INT32_MAX && Spatial_reference::is_valid_horizontal_wkid(int(code)))
        return Spatial_reference::create(int(code));

    // Systems with heights, which the older form cannot write, have their text in another column.
    const std::optional<int> newer = row.find_column("definition_12_063");
    std::string reason;
    for (const int column : {2, newer.value_or(2)}) {
        const std::string_view text = row[column].text();
        if (Spatial_reference::is_local_text(text))
            return unknown_reference(Spatial_reference::create(text)->get_unit());
        try {
            return Spatial_reference::create(text);
        } catch (const Common::Exception& error) { // perhaps "undefined"
            reason = error.message();
        }
    }
    if (srs_id > 0) { // the others stand for no system
        const int name = row.find_column("srs_name").value_or(0);
        Common::report("The coordinate system \"%s\" cannot be used: its data have no place (%s).",
                       std::string(row[name].text()).c_str(), reason.c_str());
    }
    return unknown_reference();
}

// Makes the table's geometry column, if it has one, a shape field.
void describe_package_shape(Sqlite_rs::Connection& sql, const std::string& table,
                            std::vector<Field_definition>& fields) {
    if (!sql.table_exists("gpkg_geometry_columns"))
        return;
    auto row = sql.query("select column_name, geometry_type_name, z, m, srs_id "
                         "from gpkg_geometry_columns where table_name = ? collate nocase",
                         table);
    if (!row.step())
        return;
    const auto field = std::ranges::find_if(fields, name_equals(row[0].text()));
    if (field == fields.end())
        throw Field_not_found_exception(table + "." + std::string(row[0].text()), this_library);

    const auto reference = Spatial_ref::init();
    reference->initialize(read_package_reference(sql, row[4].integer()));
    reference->set_srid(std::int32_t(row[4].integer()));
    *field = {field->get_name(), Geometry_type_from_gpkg_type(row[1].text()), reference};
    field->set_geometry_storage_(Geometry_storage::geopackage);
    field->set_has_z(row[2].integer() > 0);
    field->set_has_m(row[3].integer() > 0);
}

// Gives the fields the titles and the domains of the GeoPackage schema extension.
void describe_package_columns(Sqlite_rs::Connection& sql, const std::string& table,
                              std::vector<Field_definition>& fields) {
    if (!sql.table_exists("gpkg_data_columns"))
        return;
    for (auto row = sql.query("select column_name, title, constraint_name from gpkg_data_columns "
                              "where table_name = ? collate nocase",
                              table);
         row.step();) {
        const auto field = std::ranges::find_if(fields, name_equals(row[0].text()));
        if (field == fields.end())
            continue;
        field->set_alias_name(std::string(row[1].text()));
        // A constraint that columns of several types share is a domain of only one of them.
        if (const auto domain = read_package_domain(sql, row[2].text());
            domain && domain->get_field_type() == field->get_type())
            field->set_domain(domain->get_name());
    }
}

// A view can be edited as far as its triggers do it.
bool is_read_only_view(Sqlite_rs::Connection& sql, const std::string& table) {
    return sql
        .query("select 1 from sqlite_master v where type = 'view' and name = ? collate nocase and "
               "not exists (select 1 from sqlite_master where type = 'trigger' and "
               "tbl_name = v.name collate nocase)",
               table)
        .step();
}

// The name by which SQLite knows the rows of a table that lacks the integer key that the standard
// asks for. Such ids last only until the file is compacted. Views and some tables have none.
std::optional<std::string> find_row_id(Sqlite_rs::Connection& sql, const std::string& table,
                                       const std::vector<Field_definition>& fields) {
    const bool has_row_ids = sql.query("select 1 from pragma_table_list where schema = 'main' and"
                                       " name = ? collate nocase and type = 'table' and not wr",
                                       table)
                                 .step();
    for (const char* name : {"rowid", "_rowid_"}) {
        if (has_row_ids && std::ranges::none_of(fields, name_equals(name)))
            return name;
    }
    return std::nullopt;
}

Geometry::Envelope read_package_extent(Sqlite_rs::Connection& sql, const std::string& table) {
    auto row =
        sql.query("select min_x, min_y, max_x, max_y from gpkg_contents where table_name = ? "
                  "collate nocase and min_x + min_y + max_x + max_y is not null",
                  table);
    if (!row.step())
        return {};
    return {row[0].real(), row[1].real(), row[2].real(), row[3].real()};
}

} // namespace

Item_type Item_type_from_gpkg_type(std::string_view data_type) {
    // "aspatial" is what GDAL wrote before the standard had "attributes".
    if (data_type == "features" || data_type == "attributes" || data_type == "aspatial")
        return Item_type::table;
    return data_type == "tiles" ? Item_type::tile_set : Item_type::none;
}

std::string Gpkg_type_from_item_type(Item_type type) {
    if (type != Item_type::table && type != Item_type::tile_set)
        throw Item_not_found_exception("Item type not supported in Geopackage", this_library);
    return type == Item_type::table ? "features" : "tiles";
}

Field_definition::Geometry_type Geometry_type_from_gpkg_type(std::string_view name) {
    using Shape = Geometry::Geometry;
    constexpr std::pair<std::string_view, Shape::Geometry_type> types[] = {
        {"POINT", Shape::GEOMETRY_POINT},
        {"MULTIPOINT", Shape::GEOMETRY_MULTI_POINT},
        {"LINESTRING", Shape::GEOMETRY_POLYLINE},
        {"CIRCULARSTRING", Shape::GEOMETRY_POLYLINE},
        {"COMPOUNDCURVE", Shape::GEOMETRY_POLYLINE},
        {"CURVE", Shape::GEOMETRY_POLYLINE},
        {"MULTILINESTRING", Shape::GEOMETRY_POLYLINE},
        {"MULTICURVE", Shape::GEOMETRY_POLYLINE},
        {"POLYGON", Shape::GEOMETRY_POLYGON},
        {"CURVEPOLYGON", Shape::GEOMETRY_POLYGON},
        {"SURFACE", Shape::GEOMETRY_POLYGON},
        {"MULTIPOLYGON", Shape::GEOMETRY_POLYGON},
        {"MULTISURFACE", Shape::GEOMETRY_POLYGON}};
    for (const auto& [text, type] : types) {
        if (Common::Ascii::equals_ignoring_case(text, name))
            return type;
    }
    return Shape::GEOMETRY_UNKNOWN;
}

void Geopackage_catalog::open_catalog_dataset(const std::shared_ptr<Database>& database) {
    owner_ = database;
    if (!schema_item_exists(database, "gpkg_contents", "table"))
        throw Item_not_found_exception("gpkg_contents", this_library);
}

std::vector<Catalog_item_reference> Geopackage_catalog::list() {
    const auto database = database_();
    std::vector<Reference> items;
    auto rows = sql_of(*database).query("select table_name, data_type from gpkg_contents");
    while (rows.step())
        items.push_back({Item_type_from_gpkg_type(rows[1].text()), std::string(rows[0].text())});
    return items;
}

std::vector<std::string> Geopackage_catalog::list(Item_type type) {
    Gpkg_type_from_item_type(type); // throws for a type that no item here can have
    std::vector<std::string> names;
    for (Reference& item : list()) {
        if (item.type == type)
            names.push_back(std::move(item.name));
    }
    return names;
}

bool Geopackage_catalog::item_exists(const Reference& item) {
    return item.type == Item_type::table &&
           std::ranges::any_of(list(Item_type::table), name_equals(item.name));
}

Item_record Geopackage_catalog::get_item_definition(const Reference& item) {
    Item_record record{.item_type = item.type};
    if (item.type == Item_type::workspace) {
        record.definition = xml_of(Workspace_definition(0, 0, 0));
        return record;
    }
    const auto database = database_();
    if (item.type == Item_type::domain) {
        const auto domain = read_package_domain(sql_of(*database), item.name);
        if (!domain)
            throw Item_not_found_exception(item.name, this_library);
        record.item_type = domain->get_item_type();
        record.definition = xml_of(*domain);
        return record;
    }
    if (item.type != Item_type::table)
        throw Item_not_found_exception("Item type not supported by Geopackage", this_library);

    const std::string table = unquote_name(item.name);
    record.fields = populate_field_definitions(database, item.name);
    if (record.fields.empty())
        throw Item_not_found_exception(item.name, this_library);
    describe_package_shape(sql_of(*database), table, record.fields);
    describe_package_columns(sql_of(*database), table, record.fields);
    record.editable = !is_read_only_view(sql_of(*database), table);
    const auto is_key = [](const auto& field) { return field.get_type() == Value_type::object_id; };
    if (std::ranges::none_of(record.fields, is_key)) {
        record.editable = false;
        if (const auto row_id = find_row_id(sql_of(*database), table, record.fields))
            record.fields.emplace(record.fields.begin(), *row_id, Value_type::object_id);
    }
    record.extent = read_package_extent(sql_of(*database), table);
    record.indexes = populate_index_definitions(database, item.name, record.fields);
    return record;
}

void Geopackage_catalog::create_catalog_dataset(const std::shared_ptr<Database>&) {
    refuse_in_geopackage("Cannot create Geopackage databases");
}

void Geopackage_catalog::create_item(const Reference&, const Item_definition&, const Blob*) {
    refuse_in_geopackage(cannot_create_datasets);
}

void Geopackage_catalog::update_item(const Reference&, const Item_definition&) {
    refuse_in_geopackage("Cannot update dataset schema in Geopackage databases");
}

void Geopackage_catalog::delete_item(const Reference&) {
    refuse_in_geopackage(cannot_delete_datasets);
}

void Geopackage_catalog::create_relationship_between_items(Relationship_type, const Reference&,
                                                           const Reference&) {
    refuse_in_geopackage(cannot_create_datasets);
}

void Geopackage_catalog::delete_relationship_between_items(const Reference&, const Reference&) {
    refuse_in_geopackage(cannot_delete_datasets);
}

void Geopackage_catalog::update_replica_definition(const Sync_replica_definition&) {
    refuse_in_geopackage("Replicas not supported in Geopackage databases");
}

} // namespace Vorl_runtimecore::Geodatabase
