#pragma once

#include "core/geodatabase/tables/table.h"

namespace Vorl_runtimecore::Geodatabase::Details {

// Table_schema holds the operations on tables that Database offers. Each keeps SQLite's schema,
// the catalog and the open Table objects in step, and happens wholly or not at all.
struct Table_schema {
    using Database_ptr = std::shared_ptr<Database>;

    static std::vector<std::string> list(const Database_ptr& database);

    // Plain SQLite tables and views count too.
    static bool exists(const Database_ptr& database, const std::string& name);
    static Table_definition describe(const Database_ptr& database, const std::string& name);

    // The same object for as long as anybody holds it.
    static std::shared_ptr<Table> open(const Database_ptr& database, const std::string& name);

    // Adds the field "ObjectID" to a definition that has no object id.
    static std::shared_ptr<Table> create(const Database_ptr& database, Table_definition& definition,
                                         Create_option option);

    // Alters the table from which the definition was read. The fields of a table that stays change
    // tracked cannot change: Cannot_update_schema_if_change_tracking_exception.
    static void update(const Database_ptr& database, Table_definition& definition);

    // With its attachments and relationship classes.
    static void delete_item(const Database_ptr& database, const std::string& name);

    // The rows of one geometry type, for reading. The view lasts while the database is open.
    static std::shared_ptr<Table> open_geometry_view(const Database_ptr& database,
                                                     const std::string& table,
                                                     Geometry::Geometry_type type);

    static void close(const std::shared_ptr<Table>& table);

private:
    static std::shared_ptr<Table> take_from_cache_(const Database_ptr& database,
                                                   const std::string& name);
    static std::shared_ptr<Table> add_to_cache_(const Database_ptr& database,
                                                Table_definition definition);
    static void close_on_rollback_(const Database_ptr& database, const std::string& name);
    static void drop_geometry_views_(const Database_ptr& database, const std::string& table);
};

} // namespace Vorl_runtimecore::Geodatabase::Details
