// A geodatabase or GeoPackage from anywhere is opened, and each table is read and edited.

#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/database/database.h"

#include <sqlite3.h>

#include <cstring>

namespace {

using namespace Vorl_runtimecore;
using namespace Vorl_runtimecore::Geodatabase;

// The library's errors are the right answer to damage.
void attempt(const auto& work) {
    try {
        work();
    } catch (const Common::Exception&) {
    } catch (const std::runtime_error&) {
    }
}

// The first read leaves its last id and values behind, and the edits below work with them. Where
// no row could be read, id stays 0 and the edits are tried all the same. Each step has an attempt
// of its own, so an error in one does not keep the next from running.
void exercise(Table& table) {
    Row_values values;
    std::int64_t id = 0;
    attempt([&] {
        for (Cursor rows = table.query(); rows.next();) {
            for (const Field_definition& field : rows.describe())
                attempt([&] { values[field.get_name()] = rows[field.get_name()]; });
            id = rows.get_id();
            for (const Attachment& attachment : rows.get_attachments())
                attachment.get_data();
        }
    });
    // With the table's own extent as the filter, this becomes a search by geometry, unlike the
    // plain read above.
    attempt([&] {
        Query_filter filter;
        filter.set_intersects(table.get_extent());
        for (Cursor rows = table.query(filter); rows.next();) {
        }
    });
    attempt([&] { table.validate_for_update(values); });
    attempt([&] { table.update(id, values); });
    attempt([&] { table.delete_rows({id}); });
    attempt([&] { table.insert(values); });
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    attempt([&] {
        const auto database = Sqlite::create_temp_database(true, 512);
        sqlite3* const handle = database->get_connection_().connection().handle();
        // SQLite frees this buffer on close and may resize it, so it has to come from SQLite's
        // allocator. The extra byte keeps the request above zero for empty input, for which
        // sqlite3_malloc64 would return null.
        auto* const copy = static_cast<unsigned char*>(sqlite3_malloc64(size + 1));
        std::copy_n(data, size, copy);
        sqlite3_deserialize(handle, "main", copy, size, size,
                            SQLITE_DESERIALIZE_FREEONCLOSE | SQLITE_DESERIALIZE_RESIZEABLE);
        database->attach_catalog_(make_catalog_for(*database));
        database->get_catalog_dataset_()->open_catalog_dataset(database);
        for (const std::string& name : database->list(Item_type::table))
            attempt([&] { exercise(*database->open<Table>(name)); });
    });
    return 0;
}
