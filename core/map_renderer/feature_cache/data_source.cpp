// How a Data_source is set up, read and listened to.

#include "core/map_renderer/feature_cache/data_source.h"

#include "core/common/background_task.h"
#include "core/common/json_object.h"
#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sql/geometry_codec.h"
#include "core/map_renderer/feature_cache/layer_schema.h"
#include "core/map_renderer/feature_cache/service_items.h"
#include "core/map_renderer/feature_cache/shared_by_file.h"
#include "core/map_renderer/view/support.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

[[noreturn]] void throw_undetermined(const char* what) {
    throw Common::Internal_error_exception("Unable to determine the ", what,
                                           Common::Library::map_renderer);
}

} // namespace

Feature_cache::Data_source::Data_source(const std::shared_ptr<Feature_cache>& cache)
    : cache_(cache), database_(cache->database_) {}

// An item that states another type than "Table" is refused before the database is touched. Without
// item_info there is nothing to check, and the table is taken as it is.
std::shared_ptr<Feature_cache::Data_source>
Feature_cache::Data_source::make_(const std::shared_ptr<Feature_cache>& cache,
                                  const Service_info& info, bool create) {
    if (info.item_info && info.item_info->get_string("type") != "Table")
        throw_invalid_service_json();
    std::shared_ptr<Data_source> source(new Data_source(cache));
    source->setup_table_(info, create);
    return source;
}

// Creating needs info.item_info, which create_layer_table gets dereferenced; for opening an
// existing table it may be null, and info.name then serves as the display name too.
void Feature_cache::Data_source::setup_table_(const Service_info& info, bool create) {
    service_id_ = info.id;
    table_name_ = info.name;
    const bool is_named = info.item_info && is_stated(*info.item_info, "name");
    name_ = is_named ? info.item_info->get_string("name") : info.name;
    has_advanced_drawing_info_ = !info.advanced_drawing_info.empty();
    if (info.item_info && is_stated(*info.item_info, "capabilities"))
        capabilities_ = parse_service_capabilities_(info.item_info->get_string("capabilities"));

    // Held to the end of the method, so that the table cannot be made or changed by another holder
    // of this lock between the existence check, the creation and the description.
    const Shared_database::Access database = database_->lock();
    listeners_ = shared_by_file<Listeners>(database->get_file(), table_name_);
    const bool exists = database->exists_(Geodatabase::Item_type::table, table_name_);
    const std::string table = "Table \"" + table_name_ + '"';
    if (create && exists)
        throw Common::Exists_exception(table, " already exist.", Common::Library::map_renderer);
    if (!create && !exists)
        throw Common::Not_found_exception(table, " does not exist.", Common::Library::map_renderer);
    if (create)
        create_layer_table(*database.database(), table_name_, *info.item_info, geometry_type_,
                           spatial_reference_);
    definition_ =
        std::make_shared<Geodatabase::Table_definition>(database.table(table_name_).describe());
    read_fields_(*definition_);
}

// Takes the names of the special columns from the table itself. An object id column is required; a
// geometry column is required only if a geometry type is already known, so a plain table without
// shapes passes.
void Feature_cache::Data_source::read_fields_(const Geodatabase::Table_definition& definition) {
    using Geodatabase::Value_type;
    for (const Geodatabase::Field_definition& field : definition.get_fields()) {
        if (field.get_type() == Value_type::object_id)
            oid_field_ = field.get_name();
        else if (field.get_type() == Value_type::global_id)
            global_id_field_ = field.get_name();
        else if (field.get_type() == Value_type::geometry)
            read_shape_field_(field);
    }
    if (oid_field_.empty())
        throw_undetermined("OID field name.");
    if (geometry_type_ != Geometry::Geometry::GEOMETRY_UNKNOWN && geometry_field_.empty())
        throw_undetermined("geometry field name.");
}

// A type that is still unknown is taken from the column, while one already set has to match it.
// The column's spatial reference wins over the one set before, which stays if the column has none;
// with neither, setup fails.
void Feature_cache::Data_source::read_shape_field_(const Geodatabase::Field_definition& field) {
    if (geometry_type_ == Geometry::Geometry::GEOMETRY_UNKNOWN)
        geometry_type_ = field.get_shape_type();
    else if (geometry_type_ != field.get_shape_type())
        throw Common::Invalid_argument_exception("Geometry type does not match the geometry field.",
                                                 Common::Library::map_renderer);
    geometry_field_ = field.get_name();
    if (auto stored = field.get_spatial_reference())
        spatial_reference_ = std::move(stored);
    if (!spatial_reference_)
        throw_undetermined("spatial reference.");
}

// Reads the table's definition again and adopts it if the columns this source relies on are
// unchanged. Other columns may have come or gone. On false the former definition stays in place.
bool Feature_cache::Data_source::follow_definition_(Shared_database::Access& access) {
    using Geodatabase::Value_type;
    std::shared_ptr<const Geodatabase::Table_definition> present;
    try {
        present =
            std::make_shared<Geodatabase::Table_definition>(access.table(table_name_).describe());
    } catch (const Common::Sqlite_busy_exception&) {
        // A busy database says nothing about the table, so this must not end up as the false
        // below, which means that the source no longer fits.
        throw;
    } catch (const Common::Exception&) { // what is still asked of it fails for the same reason
        return false;
    }
    const std::lock_guard guard(mutex_);
    const auto has_same = [&](Value_type type) {
        const Geodatabase::Field_definition* const field = present->find_field(type);
        const Geodatabase::Field_definition* const former = definition_->find_field(type);
        // If either is null the pointers themselves are compared: two nulls are equal, so a table
        // that never had a global id still matches, while a column that was added or dropped does
        // not.
        return field && former ? field->get_name() == former->get_name() : field == former;
    };
    const auto* const shape = present->find_field(Value_type::geometry);
    const auto* const former = definition_->find_field(Value_type::geometry);
    // The order matters: has_same for the geometry comes before former is dereferenced, and it has
    // made sure that former is there whenever shape is.
    if (!has_same(Value_type::object_id) || !has_same(Value_type::global_id) ||
        !has_same(Value_type::geometry) ||
        (shape && (shape->get_shape_type() != former->get_shape_type() ||
                   !are_spatial_references_equivalent(shape->get_spatial_reference(),
                                                      former->get_spatial_reference()))))
        return false;
    definition_ = std::move(present);
    return true;
}

// "Editing" stands for all three edits unless one of them is named. "Query,Editing" gives query,
// create, update and delete, but "Create,Editing" gives create alone. Words that are not in the
// table add nothing.
std::uint32_t Feature_cache::Data_source::parse_service_capabilities_(std::string_view text) {
    constexpr std::uint32_t all_edits = create_capability | update_capability | delete_capability;
    // A marker for use inside this method, removed from the result; no capability may use this
    // bit.
    constexpr std::uint32_t editing = 1u << 31;
    constexpr std::pair<std::string_view, std::uint32_t> tokens[] = {
        {"query", query_capability},
        {"create", create_capability},
        {"update", update_capability},
        {"delete", delete_capability},
        {"uploads", uploads_capability},
        {"sync", sync_capability},
        {"editing", editing}};
    std::uint32_t flags = 0;
    for (const std::string_view word : Geodatabase::split_outside_quotes(text, ',')) {
        for (const auto& [token, flag] : tokens)
            flags |= Common::Ascii::equals_ignoring_case(word, token) ? flag : 0;
    }
    if ((flags & editing) && !(flags & all_edits))
        flags |= all_edits;
    return flags & ~editing;
}

// follow_definition_ swaps the pointer and leaves the old object alone, so a caller can go on
// using what it got here without the mutex.
std::shared_ptr<const Geodatabase::Table_definition> Feature_cache::Data_source::describe() const {
    const std::lock_guard guard(mutex_);
    return definition_;
}

// Returns false if the source has no service id, or if the items table or its row is not found. On
// true, a column that is null leaves its argument as the caller passed it.
bool Feature_cache::Data_source::query_schema_info(std::string& item_info,
                                                   std::string& advanced_drawing_info) const {
    if (service_id_ < 0)
        return false;
    const Shared_database::Access access = database_->read();
    const Service_items* items = Service_items::find(*access.database());
    if (!items)
        return false;
    // The key joins the id and the table name with a space: service 3 with table Roads is looked
    // up as "3 Roads". The result is used as a rowid for the query below.
    const auto rows = access->get_connection_().find_rows(
        items->table, items->key, std::to_string(service_id_) + ' ' + table_name_);
    if (rows.empty())
        return false;
    Geodatabase::Cursor row = access.table(items->table).query({"", "rowid = ?"});
    row.bind_all(rows.front());
    if (!row.next())
        return false;
    if (const auto value = row[items->info_column]; !value.is_null())
        item_info = value.as<std::string>();
    if (has_advanced_drawing_info_ && !row["AdvancedDrawingInfo"].is_null())
        advanced_drawing_info = row["AdvancedDrawingInfo"].as<std::string>();
    return true;
}

std::string Feature_cache::Data_source::get_schema() const {
    std::string item_info;
    std::string advanced_drawing_info;
    if (!query_schema_info(item_info, advanced_drawing_info))
        throw Common::Internal_error_exception("Schema info not found.",
                                               Common::Library::map_renderer);
    return item_info;
}

Source_cursor Feature_cache::Data_source::query(const Geodatabase::Query_filter& filter) const {
    Source_table table = read_table();
    Geodatabase::Cursor rows = table->query(filter);
    // The cursor takes the access along, which keeps the database readable while rows are fetched.
    // The query has to come first, as it needs the table with its access still in place.
    return {std::move(table.access()), std::move(rows)};
}

Source_cursor Feature_cache::Data_source::query(std::span<const std::int64_t> ids) const {
    return query(Geodatabase::Query_filter("", get_row_id_where_clause(ids)));
}

// A shape that cannot be decoded comes back as nullptr, so one bad row does not end a reader's
// loop; callers have to expect null.
std::shared_ptr<Geometry::Geometry>
Feature_cache::Data_source::read_shape(const Geodatabase::Bound_row_value& column) const {
    try {
        return column.get_geometry();
    } catch (const Common::Exception&) {
        report_damaged_shape();
        return nullptr;
    }
}

// Call it from a catch block, since it reports the exception being handled. The flag is never
// cleared here, so a table full of bad shapes gives one report and not one for each row.
void Feature_cache::Data_source::report_damaged_shape() const {
    if (!has_reported_shape_.test_and_set())
        Common::report_current_exception(("A shape in \"" + name_ + '"').c_str());
}

std::string
Feature_cache::Data_source::get_row_id_where_clause(std::span<const std::int64_t> ids) const {
    // Only the connection that made the upload knows the new ids.
    std::optional<Source_table> renumbering;
    std::string list;
    for (const std::int64_t id : ids) {
        // The lock is taken at the first negative id and kept for the rest; a list without
        // negative ids never waits for it.
        if (id < 0 && !renumbering)
            renumbering.emplace(lock_table());
        list.append(list.empty() ? "" : ", ")
            .append(std::to_string(id < 0 ? (*renumbering)->check_negative_id(id) : id));
    }
    // Ids 4 and 7 end up as "in (4, 7)". An empty span gives "in ()", which SQLite accepts and
    // which matches no row.
    return quote_identifier(oid_field_) + " in (" + list + ')';
}

Geometry::Envelope Feature_cache::Data_source::get_extent() const {
    return *read_table()->get_extent();
}

// The kept count is used only under the lock. If someone else holds that, the rows are counted
// through a read access instead of waiting, and the result is not kept.
std::int64_t Feature_cache::Data_source::get_row_count() {
    std::optional<Shared_database::Access> access = database_->try_lock();
    if (!access)
        return read_table()->get_row_count();
    const Source_table table(std::move(*access), table_name_);
    if (!is_row_count_current_(*table)) {
        const Geodatabase::Database& database = *table->open_database_();
        // Braces evaluate from left to right, so both marks are read before the counting. A change
        // that slips in between makes the kept count look outdated, and the next call counts
        // again.
        row_count_ = {database.get_connection_().get_change_stamp(), total_changes_of(database),
                      table->get_row_count()};
    }
    return row_count_.rows;
}

bool Feature_cache::Data_source::is_row_count_current_(Geodatabase::Table& table) const {
    const Geodatabase::Database& database = *table.open_database_();
    return row_count_.total_changes == total_changes_of(database) &&
           row_count_.stamp == database.get_connection_().get_change_stamp();
}

// Takes over a count that the caller already knows. The stamp is left alone on purpose of the
// check above: if it has moved since the last full count, is_row_count_current_ still says no.
void Feature_cache::Data_source::keep_row_count_(Geodatabase::Table& table, std::int64_t rows) {
    row_count_.total_changes = total_changes_of(*table.open_database_());
    row_count_.rows = rows;
}

// The list does not keep a callback alive, so its owner must. Null is ignored, and a callback
// added twice is called twice.
void Feature_cache::Data_source::add_data_changed_callback(
    const std::shared_ptr<Data_changed_callback>& callback) {
    const std::lock_guard guard(listeners_->mutex);
    if (callback)
        listeners_->callbacks.push_back(callback);
}

void Feature_cache::Data_source::remove_data_changed_callback(
    const std::shared_ptr<Data_changed_callback>& callback) {
    // Locking an entry could end in a listener's destructor under the mutex.
    const std::lock_guard guard(listeners_->mutex);
    // Entries are matched by ownership, which works without locking them: neither sorts before the
    // other only if both share one owner. Every entry of the callback goes, along with expired
    // ones.
    std::erase_if(listeners_->callbacks, [&](const auto& entry) {
        return entry.expired() || (!entry.owner_before(callback) && !callback.owner_before(entry));
    });
}

void Feature_cache::Data_source::dispatch_data_changed_(const Changes& changes,
                                                        const Geometry::Envelope& envelope,
                                                        bool full_change) {
    // An empty list is how listeners and outer logs are told that any row may have changed.
    static const Changes unknown;
    Shared_database::Access access = database_->lock();
    publish_(access, full_change ? unknown : changes, envelope);
}

// The caller must hold the access, which also guards change_logs_. With a log open, the innermost
// one collects the change and the access stays; otherwise it is released here, before listeners
// run.
void Feature_cache::Data_source::publish_(Shared_database::Access& access, const Changes& changes,
                                          const Geometry::Envelope& envelope) {
    if (!change_logs_.empty())
        return change_logs_.back()->add_changes(changes, envelope);
    access.release();

    std::unique_lock guard(listeners_->mutex);
    std::erase_if(listeners_->callbacks, [](const auto& entry) { return entry.expired(); });
    // Calling from a copy, without the mutex, lets a callback add or remove callbacks. One removed
    // meanwhile by another thread may still be called this once.
    const auto callbacks = listeners_->callbacks;
    guard.unlock();
    for (const auto& entry : callbacks) {
        if (const auto callback = entry.lock())
            callback->on_rows_changed_(changes, envelope);
    }
}

// The source keeps a pointer to the log, so a log must not move while open; Transaction holds its
// logs in a std::list for that. The access taken here keeps other threads' edits out until close.
Feature_cache::Data_source::Change_log::Change_log(Data_source& source)
    : source_(source), access_(source.database_->lock()) {
    source_.change_logs_.push_back(this);
}

void Feature_cache::Data_source::Change_log::add_changes(const Changes& changes,
                                                         const Geometry::Envelope& envelope) {
    // One change with unknown rows makes the whole log a full change, whatever ids were or will be
    // collected: rows 3 and 4 followed by an empty list are sent as an empty list.
    full_change_ |= changes.empty();
    changes_.insert(changes_.end(), changes.begin(), changes.end());
    envelope_.merge(envelope);
}

// A second call does nothing, as the access is gone by then. The entry is removed before the
// access, because the source's list may only be touched under it.
void Feature_cache::Data_source::Change_log::close() noexcept {
    if (access_)
        std::erase(source_.change_logs_, this);
    access_.reset();
}

void Feature_cache::Data_source::Change_log::send() {
    // Were this log still listed, the dispatch would put the changes straight back into it. Once
    // it is closed, they go to an enclosing log if there is one, or else to the listeners.
    close();
    if (!changes_.empty() || !envelope_.is_empty())
        source_.dispatch_data_changed_(std::exchange(changes_, {}), std::exchange(envelope_, {}),
                                       full_change_);
}

} // namespace Vorl_runtimecore::Map_renderer
