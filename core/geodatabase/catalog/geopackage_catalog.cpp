/*
 * Presents a GeoPackage as a catalog that can be read but not changed: the methods that create,
 * update or delete throw Not_implemented_exception. The catalog has to be opened before it is
 * read, since opening binds the database. Lists of items are queried from gpkg_contents on every
 * call, while looking up a table or a domain goes through a Package_listing that also keeps the
 * coordinate systems already made. A table's definition starts from the fields that SQLite reports
 * and is completed in steps: shape, titles and domains, row id, extent, indexes.
 */
#include "core/geodatabase/catalog/geopackage_catalog.h"

#include "core/common/report.h"
#include "core/geodatabase/catalog/system_tables.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/workspace_definition.h"
#include "core/geodatabase/sql/schema_introspection.h"
#include "core/geodatabase/xml/xml_writer.h"

#include <sqlite3.h>

#include <algorithm>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Both messages serve items and relationships alike.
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
std::shared_ptr<Geometry::Spatial_reference>
make_package_reference(const Package_listing::Reference& stored, std::int64_t srs_id) {
    using Geometry::Spatial_reference;
    // The range is tested before the cast to int, which would otherwise turn a large code into
    // that of another system: 4294971622 would become 4326. The code decides which system is made,
    // and the first stored text goes along with it, so there must be at least one text.
    if ((same_name(stored.organization, "EPSG") || same_name(stored.organization, "VORL")) &&
        stored.code > 0 && stored.code <= INT32_MAX &&
        Spatial_reference::is_valid_horizontal_wkid(int(stored.code)))
        return Spatial_reference::create_with_text(int(stored.code), stored.texts.front());

    std::string reason;
    // The texts are tried in order and the first usable one wins. A local text ends the search at
    // once and passes on nothing but its unit. A text that fails leaves its message in reason, so
    // a later failure overwrites an earlier one and the report shows the last.
    for (const std::string& text : stored.texts) {
        if (Spatial_reference::is_local_text(text))
            return unknown_reference(Spatial_reference::create(text)->get_unit());
        try {
            return Spatial_reference::create(text);
        } catch (const Common::Exception& error) { // perhaps "undefined"
            reason = error.message();
        }
    }
    if (srs_id > 0) // the others stand for no system
        Common::report("The coordinate system \"%s\" cannot be used: its data have no place (%s).",
                       stored.name.c_str(), reason.c_str());
    return unknown_reference();
}

// A system is made when a table first needs it and then kept in the listing's entry. Tables with
// the same srs_id thus share one object, and one that cannot be used is reported once for as long
// as the entry lasts. An id without an entry gets a new local system on every call.
std::shared_ptr<Geometry::Spatial_reference> read_package_reference(Package_listing& listing,
                                                                    std::int64_t srs_id) {
    const auto stored = listing.references.find(srs_id);
    if (stored == listing.references.end())
        return unknown_reference();
    if (!stored->second.made)
        stored->second.made = make_package_reference(stored->second, srs_id);
    return stored->second.made;
}

// Makes the table's geometry column, if it has one, a shape field.
void describe_package_shape(Package_listing& listing, const std::string& table,
                            const std::optional<Package_listing::Shape_column>& shape,
                            std::vector<Field_definition>& fields) {
    if (!shape)
        return;
    // The listing and the table's real columns can disagree. A shape column that the table lacks
    // ends the whole lookup with an exception.
    const auto field = std::ranges::find_if(fields, name_equals(shape->name));
    if (field == fields.end())
        throw Field_not_found_exception(table + "." + shape->name, this_library);

    const auto reference = Spatial_ref::init();
    reference->initialize(read_package_reference(listing, shape->srs_id));
    reference->set_srid(std::int32_t(shape->srs_id));
    *field = {field->get_name(), Geometry_type_from_gpkg_type(shape->type), reference};
    // The assignment above replaces the whole field, so these settings have to follow it. For the
    // same reason the titles are given after the shape: an alias set earlier would be lost with
    // the old field.
    field->set_geometry_storage_(Geometry_storage::geopackage);
    field->set_has_z(shape->has_z);
    field->set_has_m(shape->has_m);
}

// Gives the fields the titles and the domains of the GeoPackage schema extension.
void describe_package_columns(Sqlite_rs::Connection& sql, Package_listing& listing,
                              const std::vector<Package_listing::Described_column>& columns,
                              std::vector<Field_definition>& fields) {
    // Holds pointers into the vector, which must not grow or shrink while they are in use. It
    // stays empty when no column is described.
    std::map<std::string, Field_definition*, iless> by_name;
    if (!columns.empty()) {
        for (Field_definition& field : fields)
            by_name.emplace(field.get_name(), &field);
    }
    for (const auto& column : columns) {
        const auto found = by_name.find(column.name);
        // Unlike a missing shape column, a described column that the table lacks is passed over.
        if (found == by_name.end())
            continue;
        Field_definition& field = *found->second;
        field.set_alias_name(column.title);
        // A constraint that columns of several types share is a domain of only one of them.
        if (const auto domain = package_domain(sql, listing, column.constraint);
            domain && domain->get_field_type() == field.get_type())
            field.set_domain(domain->get_name());
    }
}

// The name by which SQLite knows the rows of a table that lacks the integer key that the standard
// asks for. Such ids last only until the file is compacted. Views and some tables have none.
std::optional<std::string> find_row_id(Sqlite_rs::Connection& sql, const std::string& table,
                                       const std::vector<Field_definition>& fields) {
    // A real column called rowid hides SQLite's own, in which case _rowid_ is tried; if both names
    // are taken, there is no result. The metadata call fails for a view and for a table declared
    // WITHOUT ROWID, which have no such id.
    for (const char* name : {"rowid", "_rowid_"}) {
        if (std::ranges::none_of(fields, name_equals(name)) &&
            sqlite3_table_column_metadata(sql.handle(), "main", table.c_str(), name, nullptr,
                                          nullptr, nullptr, nullptr, nullptr) == SQLITE_OK)
            return name;
    }
    return std::nullopt;
}

} // namespace

Item_type Item_type_from_gpkg_type(std::string_view data_type) {
    // "aspatial" is what GDAL wrote before the standard had "attributes".
    if (data_type == "features" || data_type == "attributes" || data_type == "aspatial")
        return Item_type::table;
    // An unlisted type gives none instead of an error, so list() still returns such a row, with
    // type none.
    return data_type == "tiles" ? Item_type::tile_set : Item_type::none;
}

// Not a full inverse of the function above: "attributes" is read as a table, but a table gives
// "features". The exception for other types is what list(type) relies on.
std::string Gpkg_type_from_item_type(Item_type type) {
    if (type != Item_type::table && type != Item_type::tile_set)
        throw Item_not_found_exception("Item type not supported in Geopackage", this_library);
    return type == Item_type::table ? "features" : "tiles";
}

// Curved and multipart types fall together with the simple ones, so "multicurve" in any case gives
// GEOMETRY_POLYLINE. A name that is not in the table, such as "GEOMETRY", gives GEOMETRY_UNKNOWN.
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

// Returned by reference because callers write to it: read_package_reference stores the systems it
// makes, and get_item_definition may add entries.
Package_listing& Geopackage_catalog::listing_() {
    Sqlite_database& connection = database_()->get_connection_();
    return kept_listing_.get(connection,
                             [&] { return read_package_listing(connection.connection()); });
}

std::vector<Catalog_item_reference> Geopackage_catalog::list() {
    // Held until the loop ends, so that the connection outlives the query running on it.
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

// Narrower than get_item_definition, which also answers for the workspace, for domains and for
// tables that the listing lacks. Here all of those give false, and so does a tile set.
bool Geopackage_catalog::item_exists(const Reference& item) {
    if (item.type != Item_type::table)
        return false;
    const auto& tables = listing_().tables;
    const auto found = tables.find(unquote_name(item.name));
    return found != tables.end() && found->second.type == Item_type::table;
}

Item_record Geopackage_catalog::get_item_definition(const Reference& item) {
    Item_record record{.item_type = item.type};
    if (item.type == Item_type::workspace) {
        record.definition = xml_of(Workspace_definition(0, 0, 0));
        return record;
    }
    const auto database = database_();
    if (item.type == Item_type::domain) {
        const auto domain = package_domain(sql_of(*database), listing_(), item.name);
        if (!domain)
            throw Item_not_found_exception(item.name, this_library);
        // The request says no more than domain; the record takes the type that the domain found
        // reports for itself.
        record.item_type = domain->get_item_type();
        record.definition = xml_of(*domain);
        return record;
    }
    if (item.type != Item_type::table)
        throw Item_not_found_exception("Item type not supported by Geopackage", this_library);

    const std::string table = unquote_name(item.name);
    record.fields = populate_field_definitions(database, item.name);
    // No fields is the sign that SQLite has no such table or view. Whether the listing knows the
    // name is not asked.
    if (record.fields.empty())
        throw Item_not_found_exception(item.name, this_library);
    Sqlite_rs::Connection& sql = sql_of(*database);
    Package_listing& listing = listing_();
    // Indexing adds an empty entry for a table that is not listed. Such a table goes through the
    // same steps, with no shape, no described columns and a default extent.
    const Package_listing::Table& listed = listing.tables[table];
    describe_package_shape(listing, table, listed.shape, record.fields);
    describe_package_columns(sql, listing, listed.columns, record.fields);
    // A view can be edited as far as its triggers do it.
    using Kind = Sqlite_rs::Connection::Schema_table::Kind;
    const auto stored = sql.find_table(table);
    record.editable = !stored || stored->kind != Kind::view || stored->has_triggers;
    const auto is_key = [](const auto& field) { return field.get_type() == Value_type::object_id; };
    // Without an object id field the table is read-only, even when a row id is found. An ordinary
    // table with fields a and b then gets the fields rowid, a and b; a view or a virtual table
    // keeps just its own.
    if (std::ranges::none_of(record.fields, is_key)) {
        record.editable = false;
        const bool may_have_ids = stored && stored->kind == Kind::ordinary;
        if (const auto row_id =
                may_have_ids ? find_row_id(sql, table, record.fields) : std::nullopt)
            record.fields.emplace(record.fields.begin(), *row_id, Value_type::object_id);
    }
    record.extent = listed.extent;
    // Comes last because the indexes are worked out against the finished fields, including a row
    // id put in front.
    record.indexes = populate_index_definitions(database, item.name, record.fields);
    return record;
}

void Geopackage_catalog::create_catalog_dataset(const std::shared_ptr<Database>&) {
    refuse_in_geopackage("Cannot create Geopackage databases");
}

// Refuses before looking at its arguments, as the methods below do, so even an item that does not
// exist gives this exception and not Item_not_found_exception.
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
