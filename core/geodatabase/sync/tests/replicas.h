/*
 * Builds both sides of a download for tests: fill() makes a database look like a synced replica,
 * and a Delta collects the changes to bring to it. Both take their columns from definition_of()
 * and carry replica_id, and rows made by row() have the global id guid(key), so a change and the
 * row it concerns agree wherever their keys do. Afterwards rows_of() and id_of() read a table back
 * by key.
 */
#pragma once

// A small replica, and the deltas that its service might send.

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geometry/model/point.h"

namespace Vorl_runtimecore::Geodatabase::Replicas {

inline constexpr Guid replica_id{{1}};
// The quotes of both kinds end an SQL text or name early wherever this name enters a statement
// without proper quoting.
inline constexpr char wells[] = "Well's \"A\"";
// fill() finds the attachment dataset by this text, so it has to stay the name in wells followed
// by the suffix.
inline constexpr char photos[] = "Well's \"A\"__ATTACH";
inline constexpr char notes[] = "notes";

// The global id of the row with this key.
inline Guid guid(int key) {
    // Key 258 gives the bytes 2, 0, 1, 2. The leading 2 keeps rows apart from replica_id, which
    // begins with 1. Bits above the lowest 24 are lost, so keys must stay below 16777216 to be
    // unique.
    return {{2, std::uint8_t(key >> 16), std::uint8_t(key >> 8), std::uint8_t(key)}};
}

inline Table_definition definition_of(const std::string& name) {
    Table_definition table;
    table.set_name(name);
    table.add_field({"Id", Value_type::object_id});
    table.add_field({"GlobalID", Value_type::global_id});
    table.add_field({"Key", Value_type::int32});
    table.add_field({"Depth", Value_type::int32});
    table.add_field(
        {"Shape", Geometry::Geometry::GEOMETRY_POINT, Geometry::Spatial_reference::WGS_1984});
    return table;
}

// A well lies at (key, depth).
inline Row_values row(int key, int depth) {
    return {{"GlobalID", guid(key)},
            {"Key", key},
            {"Depth", depth},
            {"Shape", std::make_shared<Geometry::Point>(key, depth)}};
}

// The depth by key.
using Rows = std::map<int, int>;

inline Rows rows_in(Cursor rows, const std::string& depth = "Depth") {
    Rows found;
    while (rows.next()) {
        // A map keeps the first of two equal keys, so without this check a duplicated row would go
        // unnoticed.
        if (!found.emplace(rows["Key"].as<int>(), rows[depth].as<int>()).second)
            throw std::runtime_error("A key comes twice");
    }
    return found;
}

inline Rows rows_of(Database& database, const std::string& table = wells) {
    return rows_in(database.open<Table>(table)->query());
}

// Returns 0 if no row has the key.
inline std::int64_t id_of(Table& table, int key) {
    Cursor found = table.query({"", "Key = " + std::to_string(key)});
    return found.next() ? found.get_id() : 0;
}

// As a service would make it, a minute ago: layer 0 has three wells, with unique keys and
// attachments, and layer 1 has one note.
inline void fill(Database& database, Sync_model model,
                 const Field_definition& local = {"Local", Value_type::string, 50}) {
    const auto transaction = database.start_transaction();
    const auto then = Common::Date_time::now() - std::chrono::minutes(1);
    database.get_connection_().set_last_upload_time(then);
    // The copy into a std::string makes the comparisons with wells below compare texts and not
    // pointers.
    for (const std::string name : {wells, notes}) {
        Table_definition definition = definition_of(name);
        definition.set_change_tracked(true);
        definition.add_field(local);
        definition.add_index({"", Index_definition::Index_type::unique, "Key"});
        definition.add_index({"", Index_definition::Index_type::spatial, "Shape"});
        if (name == wells)
            definition.enable_attachments();
        const auto table = database.create(definition);
        // The wells get the depths 10, 20 and 30, the note gets 10. Keys start at 1 in both
        // tables, so well 1 and note 1 are given the same global id.
        for (int key = 1; key <= (name == wells ? 3 : 1); ++key)
            table->insert(row(key, 10 * key), true);
    }
    database.get_connection_().clear_last_upload_time();
    database.create_local_replica("service", model);
    database.change_replica_([&](Sync_replica_definition& replica) {
        replica.replica_id = replica_id;
        for (Sync_dataset_definition& dataset : replica.sync_datasets) {
            // The comparison becomes a number: 1 for the notes, 0 for the wells and their
            // attachments.
            dataset.layer_id = dataset.get_name() == notes;
            dataset.is_attachment = dataset.get_name() == photos;
            // Both generations are the moment set as the last upload time above, so the replica
            // begins with no upload that waits for its answer.
            dataset.client_upload_gen = dataset.client_acknowledge_upload_gen =
                then.to_unix_milliseconds();
        }
    });
    transaction->commit();
}

// A Delta is a download of server generation 7.
class Delta {
public:
    explicit Delta(std::shared_ptr<Database> in = Database::create_memory_database())
        : database(std::move(in)) {
        catalog_.create_delta_dataset_tables(database);
        catalog_.create_data_changes_item(replica_id, 7);
    }

    // Call it once for a table and type, as the two determine the name of the delta table. Calls
    // can be chained.
    Delta& add(const std::string& table, DataChangesDelta_type type,
               const std::vector<Row_values>& rows) {
        Table_definition definition = definition_of(table);
        // A new entry starts as 0, which means that the catalog has no item for this table yet.
        // Later calls reuse the id.
        std::int64_t& id = datasets_[table];
        if (id == 0)
            id = catalog_.create_changes_dataset_item(definition,
                                                      table == wells   ? 0
                                                      : table == notes ? 1
                                                                       : 2,
                                                      7, DataChangesDatasets_type::feature_class);
        // Renamed after the dataset item was made, which needs the table's own name. Dataset 3 and
        // type 1 give T_3_1.
        definition.set_name("T_" + std::to_string(id) + '_' + std::to_string(int(type)));
        const auto target = database->create(definition);
        for (const Row_values& values : rows)
            target->insert(values, true);
        catalog_.create_delta_table_item(id, definition.get_name(), type);
        return *this;
    }

    const std::shared_ptr<Database> database;

private:
    Catalog_delta_dataset catalog_;
    std::map<std::string, std::int64_t> datasets_;
};

} // namespace Vorl_runtimecore::Geodatabase::Replicas
