#pragma once

#include "core/geodatabase/base/value_type.h"
#include "core/map_renderer/feature_cache/shared_database.h"

#include <functional>
#include <future>
#include <string_view>

namespace Vorl_runtimecore::Common {
class JSON_object;
}

namespace Vorl_runtimecore::Geometry {
class Geometry;
class Spatial_reference;
} // namespace Vorl_runtimecore::Geometry

namespace Vorl_runtimecore::Geodatabase {
struct Sync_error;
}

namespace Vorl_runtimecore::Map_renderer {

// A Feature_cache keeps the layers and tables of a feature service in a local geodatabase, with
// their descriptions. It also opens geodatabases and GeoPackages that have no descriptions. Unless
// it is temporary, what it holds is the user's own, and nothing to be thrown away.
//
// Any thread may use it and its sources. The sources may outlive it.
class Feature_cache : public std::enable_shared_from_this<Feature_cache> {
public:
    class Data_source;
    class Feature_source;
    class Transaction;

    // A Service_info is one row of the table in which the cache lists its sources.
    struct Service_info {
        enum class Kind : std::int32_t { undetermined = 0, table = 1, feature_layer = 2 };

        explicit Service_info(std::shared_ptr<Common::JSON_object> description);
        Service_info(std::int32_t id, std::string name, std::string_view item_info_text,
                     std::string advanced_drawing_info, Kind kind);

        // Takes the kind from the description's "type". Throws Internal_error_exception.
        void setup_type_();
        void store(Geodatabase::Database& database) const;

        std::int32_t id; // -1 for a source that no service knows
        Kind kind;
        std::string name; // of the table
        std::string advanced_drawing_info;
        std::shared_ptr<Common::JSON_object> item_info; // may be null
    };

    // A temporary cache replaces the file, and deletes it on closing. Without a path the cache is
    // in memory, where a query keeps edits waiting until it ends.
    static std::shared_ptr<Feature_cache> create(const std::string& path, bool temporary);
    static std::shared_ptr<Feature_cache> create();

    static std::shared_ptr<Feature_cache> open(const std::string& path,
                                               bool use_advanced_drawing_info);

    virtual ~Feature_cache();

    // Where SQLite puts temporary files, for the whole process; empty for its own choice.
    static void set_temp_folder(const std::string& path);

    // The name as it enters SQL: in quotes, unless it is a plain word and no keyword.
    static std::string quote_identifier(std::string_view name);

    // With braces and hyphens.
    static std::string guid_to_string(const Geodatabase::Guid& guid);

    // The tables without and with geometry.
    std::vector<std::shared_ptr<Data_source>> get_data_sources() const;
    std::vector<std::shared_ptr<Feature_source>> get_feature_sources() const;

    // The names of the tables that it had to leave out when it was opened, and why.
    const std::vector<std::pair<std::string, std::string>>& get_unusable_tables() const {
        return unusable_tables_;
    }

    // Locked while the result lives. Sources tell nobody of what is changed through it.
    Shared_database::Access get_database() const { return database_->lock(); }

    // For queries, which then wait for no edit.
    Shared_database::Access read_database() const { return database_->read(); }

    // Notices what others have changed in the file since the last call, and tells the database's
    // listeners; see Shared_database. If they have changed tables, the sources describe them as
    // they are now. One whose table is gone, or has got another key or other shapes, is listed no
    // longer, and one of a new table is.
    bool follow_others();

    // Stores what the service says of a table's layer now; see renew_layer_description.
    void renew_description(const std::string& table, const std::string& description);

    // Grows when a sync or others may have changed how the tables are described.
    std::uint64_t get_description_count() const { return description_count_; }

    // The source of the table of that name; null if there is none.
    std::shared_ptr<Data_source> find_source(std::string_view table) const;

    // What the sources keep open, even without the cache.
    std::weak_ptr<Shared_database> get_shared_database() const { return database_; }

    // See Shared_database.
    bool merge_log(std::string* failure = nullptr) { return database_->merge_log(failure); }
    bool await_merge(std::string& failure) { return database_->await_merge(failure); }
    bool leave_log() { return database_->leave_log(); }
    bool has_lost_file() const { return database_->has_lost_file(); }

    // The JSON of the service itself, or empty.
    const std::string& get_service_description() const { return service_description_; }

    // These make a table from a layer's description, and return its source. A failure leaves
    // nothing behind. A null `reference` stands for that of the description's extent.
    std::shared_ptr<Data_source>
    insert_data_source(const std::shared_ptr<Common::JSON_object>& description, std::size_t index);
    std::shared_ptr<Feature_source>
    insert_feature_source(const std::shared_ptr<Common::JSON_object>& description,
                          std::size_t index,
                          const std::shared_ptr<Geometry::Spatial_reference>& reference);

    // A cache that is opened again does not list it.
    std::shared_ptr<Feature_source> insert_shapefile(const std::string& path, std::size_t index);

    // Applies a delta from the service, and tells the feature sources' listeners. Returns the rows
    // that could not be synced.
    std::vector<Geodatabase::Sync_error> sync_replica_database(const std::string& delta_path);

private:
    explicit Feature_cache(std::shared_ptr<Shared_database> database);
    static std::shared_ptr<Feature_cache> create_in_(std::shared_ptr<Geodatabase::Database> empty);

    void rehydrate_(bool use_advanced_drawing_info);
    void passing_over_unusable_(const std::string& table, bool even_if_damaged,
                                const std::function<void()>& open);
    void open_source_(const Service_info& info);
    bool renew_sources_(Shared_database::Access& access);

    template <class Source>
    std::shared_ptr<Source> insert_(std::vector<std::shared_ptr<Source>>& sources,
                                    std::size_t index, const char* bad_index, const auto& make);

    const std::shared_ptr<Shared_database> database_;
    std::string service_description_;

    // Of the area that was downloaded, or null. Read once, on first need, whether that fails or
    // not.
    const std::shared_future<std::shared_ptr<Geometry::Geometry>> replica_extent_;
    std::vector<std::pair<std::string, std::string>> unusable_tables_;
    std::size_t descriptions_ = 0; // a hash of what was read last; the database's lock guards it
    std::atomic<std::uint64_t> description_count_ = 0;

    mutable std::mutex sources_mutex_; // the lists change only with this and the database's lock
    std::vector<std::shared_ptr<Data_source>> data_sources_;
    std::vector<std::shared_ptr<Feature_source>> feature_sources_;
};

} // namespace Vorl_runtimecore::Map_renderer
