// How a Database reaches its tables, relationship classes and domains.

#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/catalog/table_ddl.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/tables/domain_schema.h"
#include "core/geodatabase/tables/relationship_class_schema.h"
#include "core/geodatabase/tables/table_schema.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// The number of the field's geometry type in st_geometry_columns.
std::int32_t geometry_column_type(const Field_definition& shape) {
    using Shape = Geometry::Geometry;
    // The two parts add up: a polyline with z gives 1000 + 5 = 1005, and a polygon with z and m
    // gives 3000 + 6 = 3006.
    const std::int32_t dimensions = (shape.get_has_z() ? 1000 : 0) + (shape.get_has_m() ? 2000 : 0);
    switch (shape.get_shape_type()) {
    case Shape::GEOMETRY_POINT:
        return dimensions + 1;
    case Shape::GEOMETRY_LINE:
        return dimensions + 2;
    case Shape::GEOMETRY_MULTI_POINT:
        return dimensions + 4;
    case Shape::GEOMETRY_POLYLINE:
        return dimensions + 5;
    case Shape::GEOMETRY_POLYGON:
        return dimensions + 6;
    // Without a known shape only the dimensions are told: 0, 1000, 2000 or 3000.
    case Shape::GEOMETRY_UNKNOWN:
        return dimensions;
    default:
        throw Invalid_shape_type_exception(
            "Bezier, elliptic arc and envelope are not supported types for a geometry field",
            this_library);
    }
}

// Writes the system table rows that describe the geometry field of a virtual table. It opens no
// transaction of its own, so the caller must hold one for a failure halfway to leave nothing
// behind.
void register_virtual_geometry(const std::shared_ptr<Database>& database,
                               const Table_definition& table, const Field_definition& shape) {
    // A field without a spatial reference gets the undefined one, so there is an srid to store in
    // either case. The clone keeps the definition's own object out of the check.
    const auto reference = shape.get_spatial_ref() ? shape.get_spatial_ref()->clone()
                                                   : Spatial_ref::create("undefined");
    // Comes before the insert, so that a reference that fails the check leaves no row.
    reference->check_custom_srid(database);
    Command insert = database->create_command(
        "insert into st_geometry_columns (f_table_name, f_geometry_column, geometry_type, "
        "coord_dimension, srid, spatial_index_type) values (?, ?, ?, ?, ?, ?)");
    // Unlike in an ordinary table, x, y and m are 5.
    const int dimensions = shape.get_has_z() ? 3 + shape.get_has_m() : shape.get_has_m() ? 5 : 2;
    // Fills the first five parameters. The dimension is 2 for x and y, 3 with z, 4 with z and m,
    // and 5 with m alone, where `true` adds 1 to the 3.
    insert.bind_all(unquote_name(table.get_name()), unquote_name(shape.get_name()),
                    geometry_column_type(shape), dimensions, reference->get_srid());
    // The sixth parameter is bound only for a table that names a spatial index. Otherwise it stays
    // unbound, which SQLite stores as null.
    if (!table.get_spatial_index_name().empty())
        insert.bind(6, virtual_spatial_index);
    insert.execute();
    register_table_with_vyx(database, table);
    // The extent comes from the definition, not from the rows that the module will give.
    database->update_extent_(table.get_name(), table.get_extent_());
}

} // namespace

// The template has no general body, so a kind without a specialization, such as open<Domain>,
// fails at link time. The specializations pass shared_from_this(), which throws std::bad_weak_ptr
// unless a shared_ptr owns the database, so they cannot be used in its constructor or destructor.
template <>
std::shared_ptr<Table> Database::open<Table>(const std::string& name) {
    return Details::Table_schema::open(shared_from_this(), name);
}

template <>
std::shared_ptr<Relationship_class> Database::open<Relationship_class>(const std::string& name) {
    return Details::Relationship_class_schema::open(shared_from_this(), name);
}

template <>
Table_definition Database::describe<Table>(const std::string& name) {
    return Details::Table_schema::describe(shared_from_this(), name);
}

template <>
Relationship_class_definition Database::describe<Relationship_class>(const std::string& name) {
    return Details::Relationship_class_schema::describe(shared_from_this(), name);
}

template <>
std::shared_ptr<Domain> Database::describe<Domain>(const std::string& name) {
    return Details::Domain_schema::describe(shared_from_this(), name);
}

template <>
void Database::delete_item<Table>(const std::string& name) {
    Details::Table_schema::delete_item(shared_from_this(), name);
}

template <>
void Database::delete_item<Relationship_class>(const std::string& name) {
    Details::Relationship_class_schema::delete_item(shared_from_this(), name);
}

template <>
void Database::delete_item<Domain>(const std::string& name) {
    Details::Domain_schema::delete_item(shared_from_this(), name);
}

std::shared_ptr<Table> Database::create(Table_definition& definition, Create_option option) {
    return Details::Table_schema::create(shared_from_this(), definition, option);
}

std::shared_ptr<Relationship_class> Database::create(Relationship_class_definition& definition,
                                                     Create_option option) {
    return Details::Relationship_class_schema::create(shared_from_this(), definition, option);
}

std::shared_ptr<Range_domain> Database::create(Range_domain& domain, Create_option option) {
    return Details::Range_domain_schema::create(shared_from_this(), domain, option);
}

std::shared_ptr<Coded_value_domain> Database::create(Coded_value_domain& domain,
                                                     Create_option option) {
    return Details::Coded_value_domain_schema::create(shared_from_this(), domain, option);
}

void Database::update(Table_definition& definition) {
    Details::Table_schema::update(shared_from_this(), definition);
}

void Database::update(Relationship_class_definition& definition) {
    Details::Relationship_class_schema::update(shared_from_this(), definition);
}

void Database::update(Domain& domain) {
    Details::Domain_schema::update(shared_from_this(), domain);
    // Reached only if the update succeeded. After an exception the domain still has its record of
    // changes, and the update can be tried again.
    domain.clear_change_tracking_();
}

std::vector<std::string> Database::list(Item_type type) {
    // Goes straight to the catalog, so one must be attached. A database from the namespace Sqlite
    // has none, and there the pointer is null.
    return catalog_->list(type);
}

std::vector<Catalog_item_reference> Database::list_all() {
    std::vector<Catalog_item_reference> items = catalog_->list();
    std::erase_if(items, [](const Catalog_item_reference& item) {
        return item.type == Item_type::workspace || item.type == Item_type::folder;
    });
    return items;
}

bool Database::exists_(Item_type type, const std::string& name) {
    // A plain table or view need not have a catalog item, so tables are asked of their schema
    // class. The other types are known by their catalog item alone.
    if (type == Item_type::table)
        return Details::Table_schema::exists(shared_from_this(), name);
    return catalog_->item_exists({type, name});
}

void Database::register_virtual_table_module(const std::string& name,
                                             Sqlite_rs::Virtual_table_factory factory) {
    // SQLite keeps a module with the connection and not in the file. It has to be registered again
    // after each opening, before a table that uses it is read or created.
    Sqlite_rs::create_module(connection_->connection(), name, std::move(factory));
}

// Makes the catalog item, the SQLite table and, if there is a geometry field, its system rows in
// one transaction, so that a failure at any step leaves none of them.
std::shared_ptr<Table> Database::create_virtual_table(const Table_definition& definition,
                                                      const std::string& module,
                                                      const std::string& arguments) {
    const std::string& name = definition.get_name();
    const auto transaction = start_transaction();
    catalog_->create_item({Item_type::table, name}, definition);
    connection_->create_virtual_table(name, module, arguments);
    if (const Field_definition* shape = definition.find_field(Value_type::geometry))
        register_virtual_geometry(shared_from_this(), definition, *shape);
    // The table is opened before the commit, so that if it cannot be opened its creation is taken
    // back too.
    auto table = open<Table>(name);
    // A rollback removes the table from under the open object, which is then closed so that nobody
    // goes on using it. The captured pointer keeps the object alive for as long as the callback is
    // held.
    connection_->on_rollback([table] { table->close_(); });
    transaction->commit();
    return table;
}

std::vector<std::shared_ptr<Table>>
Database::create_geometry_collection_views(const std::string& table) {
    using Shape = Geometry::Geometry;
    std::vector<std::shared_ptr<Table>> views;
    // The result has one entry for each type in this order, so the polylines are at index 2. If
    // one view fails to open, the exception drops those already made.
    for (const auto type : {Shape::GEOMETRY_POINT, Shape::GEOMETRY_MULTI_POINT,
                            Shape::GEOMETRY_POLYLINE, Shape::GEOMETRY_POLYGON})
        views.push_back(Details::Table_schema::open_geometry_view(shared_from_this(), table, type));
    return views;
}

} // namespace Vorl_runtimecore::Geodatabase
