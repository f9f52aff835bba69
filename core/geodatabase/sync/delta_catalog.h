#pragma once

#include "core/geodatabase/sync/sync_records.h"

namespace Vorl_runtimecore::Geodatabase {

class Table_definition;

// What the rows of a delta table are. `data` is a snapshot: all current rows.
enum class DataChangesDelta_type : std::int16_t { inserts = 1, updates = 2, deletes = 3, data = 4 };

// Whether such a table has rows as the service has them.
inline bool lists_present_rows(DataChangesDelta_type type) {
    using enum DataChangesDelta_type;
    return type == inserts || type == updates || type == data;
}

// A service may send other kinds too.
enum class DataChangesDatasets_type : std::int32_t {
    table = 1,
    feature_class = 2,
    attributed_relationship = 3,
    attachments = 7,
};

// A Changed_dataset is one dataset of which a delta holds changes.
struct Changed_dataset {
    std::int32_t id = 0; // within the delta
    std::int64_t layer_id = -1;
    std::string name{};
    DataChangesDatasets_type type = DataChangesDatasets_type::table;
    std::int64_t server_gen = 0;
};

// A Delta_table has the rows of one of the replica's tables to which a delta brings one kind of
// change.
struct Delta_table {
    std::string name; // within the delta
    std::string changed_table;
    DataChangesDelta_type type;
};

// A Catalog_delta_dataset reads and writes the four system tables of a delta database: the
// geodatabase that carries one upload to a feature service, or one download from it. Their schema
// is a file format that the service shares. The catalog does not keep its database open.
class Catalog_delta_dataset {
public:
    // One of these binds it to a database, which is new or a delta already.
    void create_delta_dataset_tables(const std::shared_ptr<Database>& delta);
    void open_catalog_delta_dataset(const std::shared_ptr<Database>& delta) { database_ = delta; }

    static bool is_delta_database(const std::shared_ptr<Database>& database);

    // The kind of a table of the replica.
    static DataChangesDatasets_type get_table_type(const Table_definition& table,
                                                   const std::shared_ptr<Database>& local);

    // The header of the message.
    void create_data_changes_item(const Guid& replica_id, std::int64_t server_gen);

    // Returns the changed dataset's id.
    std::int64_t create_changes_dataset_item(const Table_definition& table, std::int64_t layer_id,
                                             std::int64_t server_gen,
                                             DataChangesDatasets_type type);

    // The delta table must be there: Item_not_found_exception.
    void create_delta_table_item(std::int64_t dataset_id, const std::string& delta_table,
                                 DataChangesDelta_type type);

    std::vector<Changed_dataset> get_changed_datasets() const;
    std::vector<std::pair<std::string, DataChangesDelta_type>>
    get_delta_tables(std::int64_t dataset_id) const;
    // Those of all changed datasets.
    std::vector<Delta_table> get_delta_tables() const;

    // Throws Item_not_found_exception if the delta is for another replica.
    std::int64_t get_server_gen(const Guid& replica_id) const;

    // The service's verdicts on the rows of an upload by this replica. One whose layer neither the
    // delta nor the replica lists has no table name.
    std::vector<Sync_error> get_edit_results(bool only_failures,
                                             const Sync_replica_definition& replica) const;

private:
    std::shared_ptr<Database> delta_() const;

    std::weak_ptr<Database> database_;
};

} // namespace Vorl_runtimecore::Geodatabase
