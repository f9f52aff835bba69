#pragma once

#include <string>

namespace Vorl_runtimecore::Geodatabase {
class Database;
}

namespace Vorl_runtimecore::Map_renderer {

// Service_items names the table in which a geodatabase describes its service's layers, and the
// columns in which its two forms differ.
struct Service_items {
    const char* table;
    const char* id_column;
    const char* info_column;
    const char* key; // an expression, as layers of different services may have the same id

    // Null if the database has neither form.
    static const Service_items* find(Geodatabase::Database& database);

    // Creates the present form.
    static void create(Geodatabase::Database& database);
};

inline constexpr Service_items present_service_items{"GDB_ServiceItems", "ItemId", "ItemInfo",
                                                     "ItemId || ' ' || DatasetName"};

} // namespace Vorl_runtimecore::Map_renderer
