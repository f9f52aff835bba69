#include "core/geodatabase/database/database.h"

#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/definitions/workspace_definition.h"
#include "core/geodatabase/sql/sqlite_command.h"
#include "core/geodatabase/sync/change_tracking.h"

#include <sqlite3.h>

namespace Vorl_runtimecore::Geodatabase {

namespace {

Workspace_definition stored_workspace(Catalog_dataset_base& catalog) {
    Workspace_definition workspace;
    catalog.get_item_definition({Item_type::workspace, Workspace_definition::item_name})
        .get_item_definition(workspace);
    return workspace;
}

// "minx = …, maxx = …" for the parameters `first` and the one after it. SQLite's min and max are
// NULL if either the stored or the given bound is.
std::string widen_bounds(const std::string& low, const std::string& high, int first) {
    const auto widen = [](const std::string& column, const char* function, int number) {
        const std::string given = '?' + std::to_string(number);
        return column + " = coalesce(" + function + '(' + given + ", " + column + "), " + given +
               ", " + column + ')';
    };
    return widen(low, "min", first) + ", " + widen(high, "max", first + 1);
}

} // namespace

Database::Database(std::unique_ptr<Sqlite_database> connection)
    : connection_(std::move(connection)) {
    connection_->set_last_write_time_source([this] {
        return type_ == Database_type::geodatabase ? get_maximum_write_time(this)
                                                   : Common::Date_time();
    });
}

Database::~Database() = default;

void Database::attach_catalog_(std::unique_ptr<Catalog_dataset_base> catalog) {
    type_ = catalog->is_geodatabase() ? Database_type::geodatabase : Database_type::geopackage;
    catalog_ = std::move(catalog);
}

void Database::close_() {
    const auto self = shared_from_this(); // which the commands may have been the last to hold
    get_item_cache_<Table>(Item_type::table).for_each([](const auto& table) {
        table->release_commands_();
    });
    connection_->close();
}

void Database::set_cache_size(int pages) {
    execute_sql_("PRAGMA cache_size = " + std::to_string(pages));
}

void Database::set_page_size(int bytes) {
    execute_sql_("PRAGMA page_size = " + std::to_string(bytes));
}

int get_page_size(const std::shared_ptr<Database>& database) {
    Cursor answer = database->query("PRAGMA page_size");
    answer.next();
    return answer[0].as<std::int32_t>();
}

Guid Database::create_guid() {
    Guid guid;
    sqlite3_randomness(int(guid.size()), guid.data);
    guid.data[6] = (guid.data[6] & 0x0F) | 0x40; // version 4 of RFC 4122
    guid.data[8] = (guid.data[8] & 0x3F) | 0x80;
    return guid;
}

std::unique_ptr<Database_command> Database::create_database_command_() {
    return std::make_unique<Sqlite_command>(shared_from_this());
}

Command Database::create_command(std::string sql) {
    auto command = create_database_command_();
    command->set_sql(std::move(sql));
    command->prepare(Database_command::Type::other);
    return Command(std::move(command));
}

Cursor Database::query(std::string sql, const std::optional<std::string>& oid_field,
                       const std::optional<std::string>& global_id_field) {
    auto command = create_database_command_();
    command->set_sql(std::move(sql));
    if (oid_field)
        command->set_oid_field(*oid_field);
    if (global_id_field)
        command->set_global_id_field(*global_id_field);
    command->prepare(Database_command::Type::select);
    return Cursor(std::move(command));
}

Cursor Database::query(const Query_definition& definition) {
    Query_definition plain = definition;
    plain.set_will_bind_spatial(false); // it knows no shape field, and SQL must keep the limit
    return query(plain.get_sql_());
}

std::unique_ptr<Transaction> Database::create_transaction() {
    return std::make_unique<Transaction>(
        std::shared_ptr<Sqlite_database>(shared_from_this(), connection_.get()));
}

std::unique_ptr<Transaction> Database::start_transaction() {
    auto transaction = create_transaction();
    transaction->start();
    return transaction;
}

std::string make_editor_tracking_name(const Workspace_definition& workspace) {
    if (workspace.get_user().empty())
        return std::string(anonymous_editor);
    return workspace.get_user() +
           (workspace.get_realm().empty() ? "" : '@' + workspace.get_realm());
}

const std::string& Database::get_editor_tracking_name_() {
    const Change_stamp stamp = connection_->get_change_stamp();
    if (editor_tracking_name_.empty() || stamp != editor_tracking_stamp_) {
        editor_tracking_name_ = make_editor_tracking_name(stored_workspace(*catalog_));
        editor_tracking_stamp_ = stamp;
    }
    return editor_tracking_name_;
}

void Database::change_workspace_(const std::function<void(Workspace_definition&)>& change) {
    const auto transaction = start_transaction();
    Workspace_definition workspace = stored_workspace(*catalog_);
    change(workspace);
    catalog_->update_item({Item_type::workspace, Workspace_definition::item_name}, workspace);
    transaction->commit();
    editor_tracking_name_changed_();
}

void Database::set_user(const std::string& user) {
    change_workspace_([&](Workspace_definition& workspace) { workspace.set_user(user); });
}

void Database::set_realm(const std::string& realm) {
    change_workspace_([&](Workspace_definition& workspace) { workspace.set_realm(realm); });
}

bool Database::is_obac_enabled_() {
    if (!obac_enabled_)
        obac_enabled_ = read_ownership_access_control(*this);
    return *obac_enabled_;
}

void Database::update_extent_(const std::string& table, const Geometry::Envelope& envelope) {
    if (envelope.is_empty())
        return;
    connection_->check_transaction_is_alive();
    Sqlite_rs::Insert_run& run = connection_->connection().insert_run();
    if (run.hold_extent(unquote_name(table), [=, this] { write_extent_(table, envelope); }))
        return;
    const Sqlite_rs::Insert_run::Part part(run);
    write_extent_(table, envelope);
}

void Database::write_extent_(const std::string& table, const Geometry::Envelope& envelope) {
    static const std::string& for_geodatabase = *new std::string(
        "update GDB_Layers set " + widen_bounds("minx", "maxx", 2) + ", " +
        widen_bounds("miny", "maxy", 4) + ", " + widen_bounds("minz", "maxz", 6) + ", " +
        widen_bounds("minm", "maxm", 8) + " where table_name = ?1 collate nocase");
    static const std::string& for_geopackage = *new std::string(
        "update gpkg_contents set " + widen_bounds("min_x", "max_x", 2) + ", " +
        widen_bounds("min_y", "max_y", 4) + " where table_name = ?1 collate nocase");
    const bool geopackage = type_ == Database_type::geopackage;
    auto update = connection_->connection().cached(geopackage ? for_geopackage : for_geodatabase);
    const Geometry::Envelope_2D& box = envelope.get_box();
    update.bind_all(unquote_name(table), box.xmin, box.xmax, box.ymin, box.ymax);
    for (const auto& [semantics, parameter] :
         {std::pair(Geometry::Semantics::Z, 6), {Geometry::Semantics::M, 8}}) {
        if (geopackage || !envelope.has_attribute(semantics))
            continue;
        const Geometry::Envelope_1D range = envelope.query_interval(semantics, 0);
        update.bind(parameter, range.vmin);
        update.bind(parameter + 1, range.vmax);
    }
    update.run();
}

void Database::update_oid_generator(const std::string& table, std::int64_t oid) {
    connection_->check_transaction_is_alive();
    Sqlite_rs::Insert_run& run = connection_->connection().insert_run();
    if (run.hold_next_id(unquote_name(table), oid,
                         [=, this](std::int64_t highest) { write_next_id_(table, highest); }))
        return;
    const Sqlite_rs::Insert_run::Part part(run);
    write_next_id_(table, oid);
}

void Database::write_next_id_(const std::string& table, std::int64_t highest_id) {
    connection_->connection()
        .cached(
            "update GDB_RowIDGenerators set base_id = ?1 where base_id < ?1 and _rowid_ = "
            "(select _rowid_ from GDB_RowIDGenerators where registration_id = "
            "(select registration_id from GDB_TableRegistry where table_name = ?2 collate nocase))")
        .bind_all(std::min(highest_id, INT64_MAX - 1) + 1, unquote_name(table))
        .run();
}

} // namespace Vorl_runtimecore::Geodatabase
