/*
 * Records in a delta database what it carries, and reads that back. An object has to be bound by
 * create_delta_dataset_tables or open_catalog_delta_dataset first, since its other methods reach
 * the database through delta_(). A writer adds the header with a server generation, then a row for
 * each changed dataset, and passes the id of that row on with each delta table that holds its
 * changes. A reader goes the same way from datasets to their delta tables, whose names come from
 * GDB_Items. The verdicts on an upload are read separately, and are matched to tables by layer and
 * kind.
 */
#include "core/geodatabase/sync/delta_catalog.h"

#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/sync/archive_sql.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// RecordsetClassID holds the rowid of a delta table's item in GDB_Items, and ChangedDatasetID the
// ID of a row in GDB_DataChangesDatasets. Neither is declared as a foreign key, so only the
// methods below keep them in step. ServerGen is text: it is written as decimal digits and read as
// an integer.
constexpr char delta_schema[] =
    "CREATE TABLE GDB_DataChanges (ID INTEGER PRIMARY KEY AUTOINCREMENT,"
    " ParentConnectionInfo TEXT(255), ParentID int32, ReplicaGUID uuidtext, ReplicaModelType int32,"
    " Major int32, Minor int32, Bugfix int32, SourceGenStart int32, SourceGenEnd int32,"
    " TargetGen int32, ReplicaState int16, MessageType int16, SourceMyTime realdate,"
    " ServerGen TEXT(20));"
    "CREATE TABLE GDB_DataChangesDatasets (ID INTEGER PRIMARY KEY AUTOINCREMENT, ParentDB "
    "TEXT(255),"
    " ParentOwner TEXT(255), Name TEXT(255) NOT NULL, Type int16 NOT NULL, TopoID int32,"
    " LayerID int32, ServerGen TEXT(20));"
    "CREATE TABLE GDB_DataChangesEditResults (ID INTEGER PRIMARY KEY AUTOINCREMENT, ObjectId int64,"
    " ObjectGuid uuidtext, Success int32, Code int32, Description TEXT(255), ChangeType int32,"
    " SyncedLayerId int32);"
    "CREATE TABLE GDB_DataChangesDeltas (ID INTEGER PRIMARY KEY AUTOINCREMENT,"
    " RecordsetClassID int32 NOT NULL, ChangeType int16 NOT NULL, ChangedDatasetID int32 NOT NULL)";

// A null becomes -1, which is also what a Changed_dataset has for its layer until one is set.
std::int64_t integer_or_none(Sqlite_rs::Value value) {
    return value.is_null() ? -1 : value.integer();
}

} // namespace

// The catalog holds the database weakly, so this throws if none was bound or if its last owner has
// let go of it. Methods that keep only the connection from the result rely on somebody else to own
// the database until they return.
std::shared_ptr<Database> Catalog_delta_dataset::delta_() const {
    if (auto database = database_.lock())
        return database;
    throw Common::Illegal_state_exception("The delta database is not open", this_library);
}

void Catalog_delta_dataset::create_delta_dataset_tables(const std::shared_ptr<Database>& delta) {
    // Unbound first, so that if the schema cannot be created, later calls throw instead of writing
    // to the database bound before.
    database_.reset();
    sql_of(*delta).execute(delta_schema);
    database_ = delta;
}

bool Catalog_delta_dataset::is_delta_database(const std::shared_ptr<Database>& database) {
    try {
        // The statement is only prepared, never stepped: that fails if one of the three tables is
        // missing, but succeeds if they are empty. The table of edit results is not asked for, as
        // get_edit_results can do without it.
        sql_of(*database).prepare(
            "SELECT 1 FROM GDB_DataChanges, GDB_DataChangesDatasets, GDB_DataChangesDeltas");
        return true;
    } catch (const Common::Exception&) {
        return false;
    }
}

DataChangesDatasets_type
Catalog_delta_dataset::get_table_type(const Table_definition& table,
                                      const std::shared_ptr<Database>& local) {
    // The order of the checks decides where more than one applies: a table with a geometry field
    // is a feature class whatever relationships it has, and a relationship's own table is never
    // looked at for attachments.
    if (table.find_field(Value_type::geometry))
        return DataChangesDatasets_type::feature_class;
    Catalog_dataset_base& catalog = *local->get_catalog_dataset_();
    if (catalog.item_exists({Item_type::relationship_class, table.get_name()}))
        return DataChangesDatasets_type::attributed_relationship;
    auto type = DataChangesDatasets_type::table;
    catalog.for_each_relationship_class(
        {Item_type::table, table.get_name()},
        [&](const Relationship_class_definition& relationship) {
            // Only the destination holds the attachments. The origin of the same relationship
            // stays a plain table here.
            if (relationship.get_is_attachment_relationship() &&
                same_name(relationship.get_destination_table(), table.get_name()))
                type = DataChangesDatasets_type::attachments;
            return false;
        });
    return type;
}

// The replica's id must be written in the same form that get_server_gen looks for, registry style.
// Only its case may differ.
void Catalog_delta_dataset::create_data_changes_item(const Guid& replica_id,
                                                     std::int64_t server_gen) {
    sql_of(*delta_()).run("insert into GDB_DataChanges (ReplicaGUID, ServerGen) values (?, ?)",
                          to_string(replica_id, Guid_option::registry), std::to_string(server_gen));
}

std::int64_t Catalog_delta_dataset::create_changes_dataset_item(const Table_definition& table,
                                                                std::int64_t layer_id,
                                                                std::int64_t server_gen,
                                                                DataChangesDatasets_type type) {
    // A reader takes what stands before a bare dot for a qualifier.
    const std::string& name = table.get_name();
    Sqlite_rs::Connection& sql = sql_of(*delta_());
    sql.run(
        "insert into GDB_DataChangesDatasets (Name, Type, LayerID, ServerGen) values (?, ?, ?, ?)",
        name.find('.') == name.npos ? name : quote_name(name), int(type), layer_id,
        std::to_string(server_gen));
    // To be read before anything else is inserted through this connection, or it would be the id
    // of another row.
    return sql.last_insert_rowid();
}

void Catalog_delta_dataset::create_delta_table_item(std::int64_t dataset_id,
                                                    const std::string& delta_table,
                                                    DataChangesDelta_type type) {
    const std::vector<Guid> kinds = map_type_to_guid(Item_type::table);
    Sqlite_rs::Connection& sql = sql_of(*delta_());
    // The id is looked up and stored by one statement, so the delta table has to be in GDB_Items
    // before this is called. Its item is found by the name with "main." in front, under either of
    // the two types that a table can have.
    sql.run("insert into GDB_DataChangesDeltas (RecordsetClassID, ChangeType, ChangedDatasetID)"
            " select rowid, ?, ? from GDB_Items where Name = ? and Type in (?, ?) limit 1",
            int(type), dataset_id, "main." + quote_only_if_required(delta_table),
            to_string(kinds.at(0), Guid_option::registry),
            to_string(kinds.at(1), Guid_option::registry));
    // With no such item the select yields nothing, so nothing is inserted and the count is 0.
    // Without this check the dataset would silently lack a delta table.
    if (sql.changes() == 0)
        throw Item_not_found_exception(delta_table, this_library);
}

// The type is taken over unchecked, so a kind that the enumeration does not name comes through as
// its number. sort_datasets leaves such datasets out.
std::vector<Changed_dataset> Catalog_delta_dataset::get_changed_datasets() const {
    std::vector<Changed_dataset> datasets;
    for (auto row = sql_of(*delta_()).query(
             "select ID, LayerID, Name, Type, ServerGen from GDB_DataChangesDatasets");
         row.step();)
        datasets.push_back({std::int32_t(row[0].integer()), integer_or_none(row[1]),
                            unqualify(row[2].text()), DataChangesDatasets_type(row[3].integer()),
                            row[4].integer()});
    return datasets;
}

std::vector<std::pair<std::string, DataChangesDelta_type>>
Catalog_delta_dataset::get_delta_tables(std::int64_t dataset_id) const {
    std::vector<std::pair<std::string, DataChangesDelta_type>> tables;
    // In SQLite a cross join keeps the order of the tables: the few entries of the dataset are
    // read first, and each item is then found by its rowid. An entry without an item is left out.
    for (auto row = sql_of(*delta_()).query(
             "select A.Name, B.ChangeType from GDB_DataChangesDeltas B cross join GDB_Items A"
             " on A.rowid = B.RecordsetClassID where B.ChangedDatasetID = ?",
             dataset_id);
         row.step();)
        tables.emplace_back(unqualify(row[0].text()), DataChangesDelta_type(row[1].integer()));
    return tables;
}

std::vector<Delta_table> Catalog_delta_dataset::get_delta_tables() const {
    std::vector<Delta_table> tables;
    for (const Changed_dataset& dataset : get_changed_datasets()) {
        for (const auto& [name, type] : get_delta_tables(dataset.id))
            tables.push_back({name, dataset.name, type});
    }
    return tables;
}

std::int64_t Catalog_delta_dataset::get_server_gen(const Guid& replica_id) const {
    Sqlite_rs::Statement row = sql_of(*delta_()).query(
        "select ServerGen from GDB_DataChanges where ReplicaGUID = ? collate nocase",
        to_string(replica_id, Guid_option::registry));
    // For a replica with one generation for all layers, copy_delta_tables asks this before it
    // applies anything, so a delta for another replica is turned away early.
    if (!row.step())
        throw Item_not_found_exception("Replica", this_library);
    return row[0].integer();
}

std::vector<Sync_error>
Catalog_delta_dataset::get_edit_results(bool only_failures,
                                        const Sync_replica_definition& replica) const {
    std::vector<Sync_error> results;
    Sqlite_rs::Connection& sql = sql_of(*delta_());
    if (!sql.table_exists("GDB_DataChangesEditResults"))
        return results;
    const std::vector<Changed_dataset> datasets = get_changed_datasets();
    // The named columns come first, which fixes their positions at 0 to 6. The star adds whatever
    // else the table has, so that ObjectType can be found if it is there; delta_schema has no such
    // column, and without it no verdict is about an attachment.
    Sqlite_rs::Statement row =
        sql.prepare("select Success, SyncedLayerId, ObjectGuid, Code, Description,"
                    " ObjectId, ChangeType, * from GDB_DataChangesEditResults");
    const std::optional<int> object_type = row.find_column("ObjectType");
    while (row.step()) {
        // Anything but 1 counts as a failure.
        if (only_failures && row[0].integer() == 1)
            continue;
        const bool is_attachment = object_type && row[*object_type].integer() == 1;
        // The layer alone is not enough, as a table and its attachments share it. If layer 3 has
        // both in the delta, a verdict with ObjectType 1 gets the name of the attachment table,
        // any other that of the features.
        const auto dataset = std::ranges::find_if(datasets, [&](const Changed_dataset& changed) {
            return changed.layer_id == row[1].integer() &&
                   (changed.type == DataChangesDatasets_type::attachments) == is_attachment;
        });
        // The replica's own datasets serve where the delta does not list the layer with that kind.
        const auto own =
            std::ranges::find_if(replica.sync_datasets, [&](const Sync_dataset_definition& synced) {
                return synced.layer_id == row[1].integer() && synced.is_attachment == is_attachment;
            });
        const std::string table = dataset != datasets.end()            ? dataset->name
                                  : own != replica.sync_datasets.end() ? own->get_name()
                                                                       : "";
        // A verdict without a global id gets an empty Guid, and one without an object id or change
        // type gets -1 there.
        results.push_back({row[2].text().empty() ? Guid() : from_string(row[2].text()),
                           row[3].integer(), std::string(row[4].text()), table,
                           integer_or_none(row[5]), std::int16_t(integer_or_none(row[6])),
                           is_attachment});
    }
    return results;
}

} // namespace Vorl_runtimecore::Geodatabase
