#pragma once

#include "core/geodatabase/definitions/relationship_class_definition.h"

namespace Vorl_runtimecore::Geodatabase::Details {

// Relationship_class_schema holds the operations on a geodatabase's relationship classes. Each
// keeps the catalog, the class's own table and the open class in step, and happens whole or not at
// all. A name that the catalog lacks throws Item_not_found_exception.
struct Relationship_class_schema {
    using Database_ptr = std::shared_ptr<Database>;

    static std::vector<std::string> list(const Database_ptr& database);
    static bool exists(const Database_ptr& database, const std::string& name);
    static Relationship_class_definition describe(const Database_ptr& database,
                                                  const std::string& name);

    // Completes the definition with its primary keys and the fields of its table. Throws
    // Item_already_exists_exception when a class leads from that origin to that destination
    // already.
    static std::shared_ptr<Relationship_class> create(const Database_ptr& database,
                                                      Relationship_class_definition& definition,
                                                      Create_option option);

    // The same object for as long as somebody holds it.
    static std::shared_ptr<Relationship_class> open(const Database_ptr& database,
                                                    const std::string& name);

    // Only the name, the fields, the indexes and change tracking reach the class's table; the
    // relationships between rows stay as they are.
    static void update(const Database_ptr& database, Relationship_class_definition& definition);

    static void delete_item(const Database_ptr& database, const std::string& name);
    static void close(const std::shared_ptr<Relationship_class>& relationship_class);
};

// The table's global id field, or else its object id field, or else "".
std::string get_primary_key(const std::shared_ptr<Database>& database, const std::string& table);

} // namespace Vorl_runtimecore::Geodatabase::Details
