/*
 * Opens, creates and keeps up to date a geodatabase whose tables are offered as sources, those
 * with geometry in one list and the rest in another. Where there is a table of service items, it
 * decides which tables are opened and how they are described; without it, the tables are taken as
 * the file lists them. A change to a list needs the database's lock first and sources_mutex_
 * second, the latter just for the moment of the change. A hash of the descriptions tells whether
 * the sources have to be renewed.
 */
#include "core/map_renderer/feature_cache/feature_cache.h"

#include "core/common/background_task.h"
#include "core/common/sqlite_exceptions.h"
#include "core/data_sources/shape_file_module.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/database/database.h"
#include "core/map_renderer/feature_cache/feature_source.h"
#include "core/map_renderer/feature_cache/layer_schema.h"
#include "core/map_renderer/feature_cache/service_items.h"

#include <sqlite3.h>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Source_kind = Feature_cache::Service_info::Kind;

// Goes by the definition alone: a single geometry field makes a feature layer, even if the table
// has no rows.
Source_kind kind_of_table(Geodatabase::Database& database, const std::string& name) {
    const Geodatabase::Table_definition table = database.describe<Geodatabase::Table>(name);
    return table.find_field(Geodatabase::Value_type::geometry) ? Source_kind::feature_layer
                                                               : Source_kind::table;
}

std::string text_in(const Geodatabase::Cursor& row, std::string_view column) {
    const Geodatabase::Bound_row_value value = row[column];
    return value.is_null() ? "" : value.as<std::string>();
}

// Of all that describes the tables, and changes when their rows do only by chance.
std::size_t hash_of_descriptions(Geodatabase::Database& database) {
    // Multiplying by 31 before each addition makes the order of the values count, so that two
    // values that change places give another hash.
    Sqlite_rs::Connection& connection = database.get_connection_().connection();
    std::size_t hash = 0;
    const auto add_rows = [&](const std::string& query) {
        for (Sqlite_rs::Statement row = connection.prepare(query); row.step();) {
            for (int column = 0; column < row.column_count(); ++column)
                hash = hash * 31 + std::hash<std::string_view>()(row[column].text());
        }
    };
    // SQLite raises this number with every change of the schema, which covers new, altered and
    // dropped tables without reading their definitions.
    add_rows("PRAGMA schema_version");
    if (const Service_items* const items = Service_items::find(database))
        add_rows(std::string("select * from ") + items->table);
    if (database.get_database_type() != Geodatabase::Database_type::geopackage)
        return hash;
    // Two columns only, because gpkg_contents also holds the time of the last change and the
    // extent, which ordinary edits may alter.
    add_rows("select table_name, data_type from gpkg_contents");
    for (const char* table :
         {"gpkg_geometry_columns", "gpkg_data_columns", "gpkg_data_column_constraints"}) {
        // A GeoPackage need not have these tables, and a select from a missing one would fail.
        if (connection.table_exists(table))
            add_rows(std::string("select * from ") + table);
    }
    return hash;
}

} // namespace

// The deferred task runs in the thread that first asks for the result, and takes the database's
// lock there. It uses `this`, so it may be asked for only while the cache lives. database_ is
// declared before replica_extent_ and thus is ready for it.
Feature_cache::Feature_cache(std::shared_ptr<Shared_database> database)
    : database_(std::move(database)),
      replica_extent_(std::async(std::launch::deferred, [this] {
                          const auto replica = get_database()->get_sync_replica_info();
                          return replica.replica_id.is_nil() ? nullptr : replica.geometry;
                      }).share()) {}

Feature_cache::~Feature_cache() = default;

std::shared_ptr<Feature_cache> Feature_cache::create(const std::string& path, bool temporary) {
    using Geodatabase::Database;
    Data_sources::register_shape_file_as_database_extension();
    return create_in_(
        temporary ? Database::create_temp_database(path)
                  : Database::create_database(path, Geodatabase::Create_option::fail_existing));
}

std::shared_ptr<Feature_cache> Feature_cache::create() {
    Data_sources::register_shape_file_as_database_extension();
    return create_in_(Geodatabase::Database::create_memory_database());
}

std::shared_ptr<Feature_cache>
Feature_cache::create_in_(std::shared_ptr<Geodatabase::Database> empty) {
    // The constructor is private, which rules out std::make_shared.
    std::shared_ptr<Feature_cache> cache(
        new Feature_cache(Shared_database::adopt(std::move(empty))));
    const Shared_database::Access database = cache->get_database();
    // The replica and the service items are committed together. The transaction is declared after
    // the lock and so ends before the lock is released.
    const auto transaction = database->start_transaction();
    database->create_local_replica("", Geodatabase::Sync_model::per_layer);
    Service_items::create(*database.database());
    transaction->commit();
    return cache;
}

std::shared_ptr<Feature_cache> Feature_cache::open(const std::string& path,
                                                   bool use_advanced_drawing_info) {
    Data_sources::register_shape_file_as_database_extension();
    std::shared_ptr<Feature_cache> cache(new Feature_cache(Shared_database::open(path)));
    // This cannot be part of the constructor: open_source_ calls shared_from_this, which works
    // only once a shared_ptr owns the cache.
    cache->rehydrate_(use_advanced_drawing_info);
    return cache;
}

// Fills the lists under one lock from start to end. Without service items, sources get the id -1
// and no description, and their kind comes from the table itself.
void Feature_cache::rehydrate_(bool use_advanced_drawing_info) {
    const Shared_database::Access access = get_database();
    Geodatabase::Database& database = *access.database();
    const Service_items* const items = Service_items::find(database);
    if (!items) {
        for (const std::string& name : database.list(Geodatabase::Item_type::table)) {
            // The kind is found inside the guarded call, so that a table whose definition cannot
            // be read is passed over like one that cannot be opened.
            passing_over_unusable_(name, true, [&] {
                open_source_({-1, name, "", "", kind_of_table(database, name)});
            });
        }
        return;
    }
    struct Item {
        std::int32_t id;
        std::string name;
        std::string info;
        std::string advanced_drawing_info;
    };
    // The rows are all read before the first source is opened, so that no cursor is still open on
    // the items while other tables are being read.
    std::vector<Item> listed;
    for (Geodatabase::Cursor row = access.table(items->table).query(); row.next();) {
        const auto id = row[items->id_column].as<std::int32_t>();
        // A negative id marks the row of the service itself, which has no table to open.
        if (id < 0)
            service_description_ = text_in(row, items->info_column);
        else
            listed.push_back(
                {id, text_in(row, "DatasetName"), text_in(row, items->info_column),
                 use_advanced_drawing_info ? text_in(row, "AdvancedDrawingInfo") : ""});
    }
    for (const Item& item : listed) {
        passing_over_unusable_(item.name, false, [&] {
            Service_info info(item.id, item.name, item.info, item.advanced_drawing_info,
                              Source_kind::undetermined);
            // A description names its own type. Without one the table has to be looked at, as
            // undetermined would make open_source_ take it for a feature layer.
            if (info.item_info)
                info.setup_type_();
            else
                info.kind = kind_of_table(database, info.name);
            open_source_(info);
        });
    }
}

// One table that cannot be used must not keep people from their other data. A file that cannot be
// read now is not safe to go on with, nor is a damaged one whose tables belong together.
void Feature_cache::passing_over_unusable_(const std::string& table, bool even_if_damaged,
                                           const std::function<void()>& open) {
    // Errors that do not come from SQLite, and SQLite's general error, are noted for this table
    // alone. Other SQLite errors concern the whole file and go on to the caller, except for damage
    // where even_if_damaged is set: a corrupt table is noted in a file without service items, but
    // ends the opening of one that has them. Exceptions of other families are not caught here at
    // all.
    try {
        open();
    } catch (const Common::Exception& error) {
        const bool is_damaged = dynamic_cast<const Common::Sqlite_corrupt_exception*>(&error);
        if (dynamic_cast<const Common::Sqlite_exception*>(&error) &&
            !dynamic_cast<const Common::Sqlite_error_exception*>(&error) &&
            !(is_damaged && even_if_damaged))
            throw;
        unusable_tables_.emplace_back(table,
                                      error.message().empty() ? error.what() : error.message());
    }
}

void Feature_cache::open_source_(const Service_info& info) {
    // The source is made before this is entered, as it is an argument, so sources_mutex_ is not
    // held while make_ works.
    const auto add = [this](auto& sources, auto source) {
        const std::lock_guard guard(sources_mutex_);
        sources.push_back(std::move(source));
    };
    // The false goes with a table that exists already; the insert functions pass true for one that
    // is made from a description.
    if (info.kind == Source_kind::table)
        add(data_sources_, Data_source::make_(shared_from_this(), info, false));
    else
        add(feature_sources_, Feature_source::make_(shared_from_this(), info, false, nullptr));
}

// The callback is given the access that Shared_database holds, and its answer says whether the
// sources were renewed.
bool Feature_cache::follow_others() {
    return database_->follow_others(
        [this](Shared_database::Access& access) { return renew_sources_(access); });
}

void Feature_cache::renew_description(const std::string& table, const std::string& description) {
    Shared_database::Access access = get_database();
    // The lock is kept over both steps, so nobody can come between the new text and the renewal.
    // The service items are part of the hash, which is how renew_sources_ notices the text.
    renew_layer_description(*access.database(), table, description);
    renew_sources_(access);
}

// Whether anything may be described otherwise. The tables of a service's layers stay as that has
// made them.
bool Feature_cache::renew_sources_(Shared_database::Access& access) {
    Geodatabase::Database& database = *access.database();
    const std::size_t present = hash_of_descriptions(database);
    // descriptions_ is 0 until the first renewal stores a hash, so the first check after opening
    // goes on even if nothing has changed.
    if (present == descriptions_)
        return false;
    database_->schema_changed_by_others();
    if (!Service_items::find(database)) {
        std::set<std::string, Geodatabase::iless> known;
        // Besides choosing what to drop, this collects the names that stay. A table whose source
        // is dropped because its definition no longer fits is missing from them, so the loop below
        // opens it anew and puts it at the end of a list.
        const auto is_other = [&](const auto& source) {
            if (!source->follow_definition_(access))
                return true;
            known.insert(source->get_table_name());
            return false;
        };
        const auto keep = [&](auto& sources) {
            // The copy needs no sources_mutex_, because the caller holds the database's lock and
            // the lists change only with both. Readers see the old list or the new one, never one
            // half cleared, and an exception from follow_definition_ leaves the list as it was.
            // Dropped sources are released after the mutex, since `kept` outlives the guard.
            auto kept = sources;
            std::erase_if(kept, is_other);
            const std::lock_guard guard(sources_mutex_);
            sources.swap(kept);
        };
        keep(feature_sources_);
        keep(data_sources_);
        for (const std::string& name : database.list(Geodatabase::Item_type::table)) {
            if (known.contains(name))
                continue;
            // A busy file leaves before descriptions_ is stored, so the next call tries again, and
            // sources added so far are then known. After other failures the hash is stored, and
            // the table gets its next chance when the descriptions change again.
            try {
                open_source_({-1, name, "", "", kind_of_table(database, name)});
            } catch (const Common::Sqlite_busy_exception&) {
                throw;
            } catch (const Common::Exception&) { // such as one that is listed, but not there yet
                Common::report_current_exception(("The table \"" + name + '"').c_str());
            }
        }
    }
    descriptions_ = present;
    ++description_count_;
    return true;
}

std::shared_ptr<Feature_cache::Data_source>
Feature_cache::find_source(std::string_view table) const {
    // Feature sources are searched first, so they win if a table of the same name is in both
    // lists.
    const std::lock_guard guard(sources_mutex_);
    const auto has_name = [&](const auto& source) {
        return Geodatabase::same_name(source->get_table_name(), table);
    };
    if (const auto found = std::ranges::find_if(feature_sources_, has_name);
        found != feature_sources_.end())
        return *found;
    const auto found = std::ranges::find_if(data_sources_, has_name);
    return found == data_sources_.end() ? nullptr : *found;
}

void Feature_cache::set_temp_folder(const std::string& path) {
    // SQLite reads the setting under this mutex, and frees it with its own allocator.
    sqlite3_initialize();
    // An empty path gives null, which hands the choice back to SQLite.
    char* folder = path.empty() ? nullptr : sqlite3_mprintf("%s", path.c_str());
    sqlite3_mutex* const mutex = sqlite3_mutex_alloc(SQLITE_MUTEX_STATIC_VFS1);
    sqlite3_mutex_enter(mutex);
    // After the swap `folder` holds the former setting, which is freed outside the mutex;
    // sqlite3_free ignores null.
    std::swap(folder, sqlite3_temp_directory);
    sqlite3_mutex_leave(mutex);
    sqlite3_free(folder);
}

std::string Feature_cache::quote_identifier(std::string_view name) {
    using namespace Common::Ascii;
    // The first character must be a letter, so roads_2 stays as it is, while 2roads, _id and my
    // roads are quoted, as is the keyword order. An empty name counts as plain, which also keeps
    // front() from being called on it.
    const bool plain =
        name.empty() || (is_alpha(name.front()) && !Sqlite_rs::is_keyword(name) &&
                         std::ranges::all_of(name, [](char c) { return is_alnum(c) || c == '_'; }));
    return plain ? std::string(name) : Sqlite_rs::quote_bare_name(name);
}

std::string Feature_cache::guid_to_string(const Geodatabase::Guid& guid) {
    return Geodatabase::to_string(guid, Geodatabase::Guid_option::registry);
}

std::vector<std::shared_ptr<Feature_cache::Data_source>> Feature_cache::get_data_sources() const {
    // The caller gets a copy, and can go through it while others change the list.
    const std::lock_guard guard(sources_mutex_);
    return data_sources_;
}

std::vector<std::shared_ptr<Feature_cache::Feature_source>>
Feature_cache::get_feature_sources() const {
    const std::lock_guard guard(sources_mutex_);
    return feature_sources_;
}

// Runs `make` in a transaction and lists the source only after the commit, so a failure in either
// leaves the list as it was. An index equal to the size appends.
template <class Source>
std::shared_ptr<Source> Feature_cache::insert_(std::vector<std::shared_ptr<Source>>& sources,
                                               std::size_t index, const char* bad_index,
                                               const auto& make) {
    const Shared_database::Access database = get_database();
    // The size can be read without sources_mutex_, and the index stays valid until the insertion,
    // because the database's lock is held throughout and no list changes without it.
    if (index > sources.size())
        throw Common::Invalid_argument_exception(bad_index, Common::Library::map_renderer);
    const auto transaction = database->start_transaction();
    std::shared_ptr<Source> source = make(database.database());
    transaction->commit();
    const std::lock_guard guard(sources_mutex_);
    sources.insert(sources.begin() + std::ptrdiff_t(index), source);
    return source;
}

std::shared_ptr<Feature_cache::Data_source>
Feature_cache::insert_data_source(const std::shared_ptr<Common::JSON_object>& description,
                                  std::size_t index) {
    // The table and its row among the service items are made in the one transaction of insert_, so
    // neither is committed without the other.
    return insert_(data_sources_, index, "Invalid data source index.", [&](const auto& database) {
        const Service_info info(description);
        auto source = Data_source::make_(shared_from_this(), info, true);
        info.store(*database);
        return source;
    });
}

std::shared_ptr<Feature_cache::Feature_source> Feature_cache::insert_feature_source(
    const std::shared_ptr<Common::JSON_object>& description, std::size_t index,
    const std::shared_ptr<Geometry::Spatial_reference>& reference) {
    return insert_(
        feature_sources_, index, "Invalid feature source index.", [&](const auto& database) {
            const Service_info info(description);
            auto source = Feature_source::make_(shared_from_this(), info, true, reference);
            info.store(*database);
            return source;
        });
}

std::shared_ptr<Feature_cache::Feature_source>
Feature_cache::insert_shapefile(const std::string& path, std::size_t index) {
    return insert_(feature_sources_, index, "Invalid feature source index.",
                   [&](const auto& database) {
                       const auto table = Data_sources::add_shapefile(database, path);
                       // The table's name is taken from its definition, not from the path. The
                       // kind is given outright, as there is no description to take it from.
                       const Service_info info(-1, table->describe().get_name(), "", "",
                                               Source_kind::feature_layer);
                       return Feature_source::make_(shared_from_this(), info, false, nullptr);
                   });
}

std::vector<Geodatabase::Sync_error>
Feature_cache::sync_replica_database(const std::string& delta_path) {
    std::vector<Geodatabase::Sync_error> errors;
    database_->make_long_change([&](Geodatabase::Database& replica) {
        // Should the change be run more than once, only the errors of the last run count, and no
        // row is reported twice.
        errors.clear();
        replica.sync_replica_database(Geodatabase::Database::open_database(delta_path), errors);
    });
    // Listeners are told after the change has ended, and from a copy of the list, so they can call
    // the cache without meeting a held sources_mutex_. If the change throws, nobody is told.
    for (const auto& source : get_feature_sources())
        source->send_data_changed();
    return errors;
}

} // namespace Vorl_runtimecore::Map_renderer
