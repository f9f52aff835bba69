#pragma once

// An example:
//
//     const auto database = Database::open_database("trees.geodatabase");
//     const std::shared_ptr<Table> trees = database->open<Table>("Trees");
//     const auto transaction = database->start_transaction();
//     trees->insert({{"Name", "Old oak"}, {"Height", 21.5}});
//     transaction->commit(); // without it, the transaction's end takes the row back
//     for (Cursor rows = trees->query({"", "Height > 20"}); rows.next();)
//         std::cout << rows["Name"].as<std::string>() << '\n';

#include "core/geodatabase/base/difference_from.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/sql/sqlite_database.h"
#include "core/geodatabase/sql/transaction.h"
#include "core/geodatabase/sync/sync_records.h"
#include "core/geodatabase/tables/table.h"
#include "core/sqlite_rs/handles/virtual_table.h"

namespace Vorl_runtimecore::Geodatabase {

class Catalog_dataset_base;
struct Catalog_item_reference;
class Coded_value_domain;
class Domain;
class Range_domain;
class Relationship_class;
class Relationship_class_definition;
class Workspace_definition;

// What Database::describe gives for a kind of item.
template <class Kind>
using Description =
    std::conditional_t<std::is_same_v<Kind, Table>, Table_definition,
                       std::conditional_t<std::is_same_v<Kind, Relationship_class>,
                                          Relationship_class_definition, std::shared_ptr<Kind>>>;

// A Database is an open geodatabase or GeoPackage.
//
// It, and everything opened from it, is used by one thread at a time. Each thread that opens a file
// gets a connection of its own; they wait for each other's locks, for up to two minutes.
class Database : public std::enable_shared_from_this<Database> {
public:
    static constexpr int default_page_size = 4096;

    // With `keep_existing`, opens whatever database is there. With `fail_existing`, throws
    // Database_already_exists_exception.
    static std::shared_ptr<Database> create_database(const std::string& path, Create_option option,
                                                     int page_size = default_page_size);
    static std::shared_ptr<Database> create_database(bool in_memory,
                                                     int page_size = default_page_size);
    static std::shared_ptr<Database> create_memory_database(int page_size = default_page_size);

    // Replaces the file, and deletes it on closing. An empty path leaves the place to SQLite.
    static std::shared_ptr<Database> create_temp_database(const std::string& path,
                                                          int page_size = default_page_size);

    // The object that this thread has open for the file, or else a new one. Throws
    // Item_not_found_exception for an SQLite file that is neither a geodatabase nor a GeoPackage.
    static std::shared_ptr<Database> open_database(const std::string& path);

    // What is still held of a closed database throws when it is used.
    static void close(const std::shared_ptr<Database>& database);

    // These close it first. They throw Database_does_not_exist_exception if the file is not
    // removed.
    static void delete_database(const std::shared_ptr<Database>& database);
    static void delete_database(const std::string& path);

    // Forgets which files this thread has open, without closing them.
    static void shutdown();

    // Without a catalog; see the namespace Sqlite.
    explicit Database(std::unique_ptr<Sqlite_database> connection);
    virtual ~Database();

    Database_type get_database_type() const { return type_; }
    const std::string& get_file() const { return connection_->get_file(); }
    void set_cache_size(int pages);
    void set_page_size(int bytes);

    // A random one.
    static Guid create_guid();

    // The items. A `Kind` is Table, Relationship_class or Domain. Unknown names throw
    // Item_not_found_exception.
    template <class Kind>
    std::shared_ptr<Kind> open(const std::string& name);
    template <class Kind>
    Description<Kind> describe(const std::string& name);
    template <class Kind>
    void delete_item(const std::string& name);

    // These complete the definition and forget its record of changes.
    std::shared_ptr<Table> create(Table_definition& definition,
                                  Create_option option = Create_option::fail_existing);
    std::shared_ptr<Relationship_class> create(Relationship_class_definition& definition,
                                               Create_option option = Create_option::fail_existing);
    std::shared_ptr<Range_domain> create(Range_domain& domain,
                                         Create_option option = Create_option::fail_existing);
    std::shared_ptr<Coded_value_domain> create(Coded_value_domain& domain,
                                               Create_option option = Create_option::fail_existing);
    void update(Table_definition& definition);
    void update(Relationship_class_definition& definition);
    void update(Domain& domain);

    std::vector<std::string> list(Item_type type);

    // Without the workspace and the folders.
    std::vector<Catalog_item_reference> list_all();

    // As tables, plain SQLite tables and views count too.
    bool exists_(Item_type type, const std::string& name);

    // One statement each. A query may hold text from outside, and so cannot call the SQL functions
    // that change the database. Its cursor reads no geometries: query a Table for those.
    Command create_command(std::string sql);
    Cursor query(std::string sql, const std::optional<std::string>& oid_field = {},
                 const std::optional<std::string>& global_id_field = {});
    Cursor query(const Query_definition& definition);

    // One that is not started yet, and one that is.
    std::unique_ptr<Transaction> create_transaction();
    std::unique_ptr<Transaction> start_transaction();
    bool in_transaction() const { return connection_->in_transaction(); }

    // Who editor tracking records, as "user@realm". They are stored in the geodatabase.
    void set_user(const std::string& user);
    void set_realm(const std::string& realm);

    // A table whose rows come from a module that was registered with this object.
    void register_virtual_table_module(const std::string& name,
                                       Sqlite_rs::Virtual_table_factory factory);
    std::shared_ptr<Table> create_virtual_table(const Table_definition& definition,
                                                const std::string& module,
                                                const std::string& arguments);

    // The points, multipoints, polylines and polygons of a table that mixes them.
    std::vector<std::shared_ptr<Table>> create_geometry_collection_views(const std::string& table);

    // Makes the table's next generated object id greater than `oid`.
    void update_oid_generator(const std::string& table, std::int64_t oid);

    // Sync. What needs a replica throws Replica_does_not_exist_exception without one, and what is
    // for one sync model only throws Replica_model_error_exception in the other.

    // Makes this a replica of its change-tracked tables, whose present rows count as uploaded.
    // Throws Item_already_exists_exception if it is a replica already.
    void create_local_replica(const std::string& service_name, Sync_model model);

    // Without a replica the record is empty, with a nil id.
    Sync_replica_info get_sync_replica_info();
    void update_sync_replica_info(const Sync_replica_info& info);

    // From now on deltas are made only at this path and with this device id. Throws
    // Cannot_sync_copy_exception if it is locked already.
    void lock_for_sync(const Blob& device_id);

    // Turns a copy into a replica of its own. An empty device id or user stays as it was.
    void reregister_replica(const Guid& replica_id, const Blob& device_id, const std::string& user);

    // A delta of all edits since the last acknowledged upload, which is stamped as the latest
    // upload. Throws Database_does_not_have_changes_exception, and Cannot_sync_copy_exception if
    // the lock is for another place. A failure leaves no new file.
    std::shared_ptr<Database> create_delta_database(bool in_memory, const Blob& device_id,
                                                    bool exclude_read_only_fields);
    std::shared_ptr<Database> create_delta_database(const std::string& path, const Blob& device_id,
                                                    Create_option option,
                                                    bool exclude_read_only_fields);
    std::shared_ptr<Database> create_delta_database(bool in_memory, bool exclude_read_only_fields) {
        return create_delta_database(in_memory, Blob(), exclude_read_only_fields);
    }
    std::shared_ptr<Database> create_delta_database(const std::string& path, Create_option option,
                                                    bool exclude_read_only_fields) {
        return create_delta_database(path, Blob(), option, exclude_read_only_fields);
    }

    // The same with all current rows of the tables that have edits, whatever the lock.
    std::shared_ptr<Database> create_snapshot_database(bool in_memory);
    std::shared_ptr<Database> create_snapshot_database(const std::string& path,
                                                       Create_option option);

    // Applies a delta from the service. Rows with edits that are not acknowledged yet stay as they
    // are, and are listed in `errors`; so are, in the per-layer model, the rows and datasets that
    // fail. If it throws, nothing has changed.
    void sync_replica_database(const std::shared_ptr<Database>& delta,
                               std::vector<Sync_error>& errors);
    void sync_replica_database(const std::shared_ptr<Database>& delta);

    // What such a delta says of the rows that were uploaded.
    std::vector<Sync_error> get_data_changes_edit_results(const std::shared_ptr<Database>& delta,
                                                          bool only_failures);

    // For an upload without a delta: stamps the replica, or in the per-layer model one table, and
    // returns the generation. Read the edits in the same Transaction, or some may be in neither
    // this upload nor the next.
    std::int64_t start_upload();
    std::int64_t start_upload(const std::string& table);

    // The service has the latest upload. Throws Replica_no_upload_to_acknowledge_exception.
    void acknowledge_upload();
    void acknowledge_upload_per_layer(const std::vector<std::int64_t>& layer_ids);

    // The service has answered the upload of this generation. Rows take its object ids, in related
    // tables too, and the changes of the rows that it refused stay pending.
    using Id_changes = std::vector<std::pair<std::int64_t, std::int64_t>>; // old, new
    void acknowledge_upload(std::int64_t generation, const std::string& table,
                            const Id_changes& id_changes, const Table::Ids& failed_ids);
    void acknowledge_upload(std::int64_t generation,
                            const std::map<std::string, Id_changes>& id_changes,
                            const std::map<std::string, Table::Ids>& failed_ids);

    // The datasets of the service's layers that have changes.
    std::vector<std::string>
    get_changed_tables(Difference_from from = Difference_from::default_moment,
                       const Table::Moment& moment = {});

    // Removes the versions that no sync needs any more, from these tables or from all. Outside a
    // transaction it then compacts the file.
    void trim_history(const std::vector<std::string>& tables = {});

    // Reverts each change-tracked table by itself, and then throws the first failure, if any.
    void revert_database(Difference_from from = Difference_from::default_moment,
                         const Table::Moment& moment = {});

    // The rest is for this library and the feature cache.

    // Without a replica these do nothing, or give false or the epoch.
    void add_to_replica_(const Item_definition& item, Item_type type);
    void remove_from_replica_(const std::string& name, Item_type type);
    bool belongs_to_replica_(const std::string& name);
    bool determine_if_has_local_replica_();
    Common::Date_time get_last_upload_time_(const std::string& table, Difference_from from);

    Sync_replica_definition get_sync_replica_definition_();
    void update_replica_definition_(const Sync_replica_definition& replica);

    // Reads, changes and stores the replica in one transaction.
    void change_replica_(const std::function<void(Sync_replica_definition&)>& change);

    Sqlite_database& get_connection_() const { return *connection_; }
    bool is_closed_() const { return connection_->is_closed(); }

    // Null until one is attached.
    Catalog_dataset_base* get_catalog_dataset_() const { return catalog_.get(); }
    void attach_catalog_(std::unique_ptr<Catalog_dataset_base> catalog);

    // The open items of one type, which must always be asked for as the same class.
    template <class T>
    Cache<T>& get_item_cache_(Item_type type) {
        std::unique_ptr<Item_cache>& cache = item_caches_[type];
        if (!cache)
            cache = std::make_unique<Cache<T>>();
        return static_cast<Cache<T>&>(*cache);
    }

    std::unique_ptr<Database_command> create_database_command_();
    void execute_sql_(const std::string& sql) { connection_->execute_sql(sql); }
    std::int64_t get_rows_affected_by_last_command_() const {
        return connection_->get_rows_affected_by_last_command();
    }

    const std::string& get_editor_tracking_name_();

    // To be called after the workspace's user or realm was changed.
    void editor_tracking_name_changed_() { editor_tracking_name_.clear(); }

    // Whether the service that the geodatabase came from has ownership-based access control.
    bool is_obac_enabled_();

    // Widens the extent in the system tables.
    void update_extent_(const std::string& table, const Geometry::Envelope& envelope);

private:
    void write_extent_(const std::string& table, const Geometry::Envelope& envelope);
    void write_next_id_(const std::string& table, std::int64_t highest_id);
    void close_();
    void change_workspace_(const std::function<void(Workspace_definition&)>& change);

    std::unique_ptr<Sqlite_database> connection_;
    std::unique_ptr<Catalog_dataset_base> catalog_;
    Database_type type_ = Database_type::none;
    std::map<Item_type, std::unique_ptr<Item_cache>> item_caches_;
    std::string editor_tracking_name_;
    Change_stamp editor_tracking_stamp_;
    std::optional<bool> obac_enabled_;
};

template <>
std::shared_ptr<Table> Database::open<Table>(const std::string& name);
template <>
std::shared_ptr<Relationship_class> Database::open<Relationship_class>(const std::string& name);
template <>
Table_definition Database::describe<Table>(const std::string& name);
template <>
Relationship_class_definition Database::describe<Relationship_class>(const std::string& name);
template <>
std::shared_ptr<Domain> Database::describe<Domain>(const std::string& name);
template <>
void Database::delete_item<Table>(const std::string& name);
template <>
void Database::delete_item<Relationship_class>(const std::string& name);
template <>
void Database::delete_item<Domain>(const std::string& name);

int get_page_size(const std::shared_ptr<Database>& database);

// "user@realm", the user alone without a realm, or the anonymous editor without a user.
std::string make_editor_tracking_name(const Workspace_definition& workspace);

// Databases without a catalog, which the threads' records of open files know nothing of.
namespace Sqlite {

std::shared_ptr<Database> create_temp_database(bool in_memory, int page_size);
std::shared_ptr<Database> create_database(const std::string& path, bool delete_on_close,
                                          int page_size);
std::shared_ptr<Database> open_database(const std::string& path);
bool database_exists(const std::string& path);

// With its journals. The first throws Database_does_not_exist_exception if the file is not removed.
void delete_database(const std::string& path);
void delete_if_exists(const std::string& path);

} // namespace Sqlite

} // namespace Vorl_runtimecore::Geodatabase
