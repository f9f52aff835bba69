#pragma once

#include "core/geodatabase/definitions/sync_replica_definition.h"
#include "core/geodatabase/tables/table.h"
#include "core/map_renderer/feature_cache/feature_cache.h"
#include "core/map_renderer/feature_cache/source_cursor.h"

#include <atomic>
#include <span>

namespace Vorl_runtimecore::Common {
class JSON_parser;
}

namespace Vorl_runtimecore::Map_renderer {

// A Data_source is one table of a Feature_cache. It imports the rows that a service sends, makes
// the user's edits as far as the service allows them, and tells its listeners what has changed.
//
// Any thread may use it. Every edit and every import happens wholly or not at all.
class Feature_cache::Data_source {
public:
    using Ids = std::vector<std::int64_t>;

    enum Capability : std::uint32_t {
        query_capability = 1,
        create_capability = 2,
        update_capability = 4,
        delete_capability = 8,
        uploads_capability = 16,
        sync_capability = 32,
    };

    // A Data_changed_callback hears of committed changes, on the thread that made them. The source
    // holds no lock meanwhile, so the callback may query it.
    class Data_changed_callback {
    public:
        enum class Change_type { inserted = 0, updated = 1, deleted = 2 };
        using Changes = std::vector<std::pair<std::int64_t, Change_type>>;

        virtual ~Data_changed_callback() = default;

        // The envelope covers the rows where they were and where they are. With no changes, any
        // row within it may have changed.
        virtual void on_rows_changed_(const Changes& changes,
                                      const Geometry::Envelope& envelope) = 0;
    };
    using Change_type = Data_changed_callback::Change_type;
    using Changes = Data_changed_callback::Changes;

    class Change_log;

    Data_source(const Data_source&) = delete;
    Data_source& operator=(const Data_source&) = delete;
    virtual ~Data_source() = default;

    // Of a text such as "Query,Create".
    static std::uint32_t parse_service_capabilities_(std::string_view text);

    // -1 without a service.
    std::int32_t get_service_id() const { return service_id_; }
    const std::string& get_name() const { return name_; }
    const std::string& get_table_name() const { return table_name_; }

    // Bare names; the last two may be empty.
    const std::string& get_oid_field_name() const { return oid_field_; }
    const std::string& get_global_id_field_name() const { return global_id_field_; }
    const std::string& get_geometry_field_name() const { return geometry_field_; }

    // Null once the cache is gone.
    std::shared_ptr<Feature_cache> get_cache() const { return cache_.lock(); }

    // The table's definition, without waiting for the database. Its extent is not kept up.
    std::shared_ptr<const Geodatabase::Table_definition> describe() const;

    // The table on a connection for queries, and on the one for edits. Listeners hear nothing of
    // what is changed through the second.
    Source_table read_table() const { return {database_->read(), table_name_}; }
    Source_table lock_table() const { return {database_->lock(), table_name_}; }

    // The attachment table, locked. Throws Internal_error_exception if there is none.
    Source_table check_attachment_table_() const;

    // The layer's description, and its advanced drawing information if the cache was opened with
    // that. Without a description the first returns false, and the second throws
    // Internal_error_exception.
    bool query_schema_info(std::string& item_info, std::string& advanced_drawing_info) const;
    std::string get_schema() const;

    Source_cursor query(const Geodatabase::Query_filter& filter) const;
    Source_cursor query(std::span<const std::int64_t> ids) const;

    // The shape of a row of this source. Null if it has none, and also if that cannot be read,
    // which is reported once: a damaged shape must not hide the other rows, nor keep its own row
    // from being edited.
    std::shared_ptr<Geometry::Geometry>
    read_shape(const Geodatabase::Bound_row_value& column) const;

    // For the handler of whoever reads a shape by itself.
    void report_damaged_shape() const;

    // This also finds a row by the id that it had before its upload.
    std::string get_row_id_where_clause(std::span<const std::int64_t> ids) const;

    std::int64_t get_row_count();

    // Around every shape that was ever stored.
    Geometry::Envelope get_extent() const;

    // When the last upload was acknowledged, of the rows and of their attachments. A reply that the
    // service was asked for then knows nothing of what was sent since, and the functions that take
    // such a moment spare that. Without one they spare what has yet to be acknowledged.
    using Moment = std::optional<Common::Date_time>;
    struct Last_uploads {
        Moment of_rows;
        Moment of_attachments;
    };
    Last_uploads get_last_uploads() const;

    // The features of a reply to a query, and one such feature, as the service's own rows. With
    // `replace` they take the place of the rows of the same ids, unless those have local edits. The
    // first returns the ids of the rows that it has put there, without any attachments.
    Ids import_rows(Common::JSON_parser& reply, bool replace, const Moment& asked = {});
    std::int64_t import_row(const std::shared_ptr<Common::JSON_object>& feature, bool replace);

    // These throw Access_control_denied without the capability, which neither an `import` nor a
    // change of a row that was added locally needs, and Geometry_outside_replica_extent.
    // Geometries are in the source's spatial reference.
    std::int64_t insert_row_(const Geodatabase::Row_values& values, bool import,
                             const Geodatabase::Stored_values& copied = {});
    void update_row(std::int64_t id, const Geodatabase::Row_values& values);
    void delete_rows_(const Ids& ids, bool import);

    // Rows with local edits stay, unless `edited_rows_too`.
    void delete_all_rows(bool edited_rows_too, const Moment& asked = {});

    // What such a reply says of each row, which stays out of the cache. Throws if it lacks any of
    // the fields that people fill in.
    std::vector<Geodatabase::Row_values> read_rows(Common::JSON_parser& reply) const;

    // Lists the attachments that a reply names for a row, as far as they are not listed yet, and
    // gives one of them its bytes. Both throw Not_found_exception.
    void import_attachment_infos(Common::JSON_parser& reply, std::int64_t id,
                                 const Moment& asked = {});
    void import_attachment_data(std::int64_t id, std::int64_t attachment_id,
                                Geodatabase::Blob data);

    // The name and the model are for a database that is no replica yet.
    void enable_change_tracking(bool enable, const std::string& replica_name,
                                Geodatabase::Sync_model model);
    // Brings back the related rows that a delete took along, too.
    void revert_changes(Geodatabase::Difference_from from,
                        const std::optional<Common::Date_time>& moment);

    // They also hear of what is changed through other sources of this table, as when an app has
    // opened the file twice, though not of other programs' changes. Callbacks are held weakly. One
    // that is removed may still hear of a change under way.
    void add_data_changed_callback(const std::shared_ptr<Data_changed_callback>& callback);
    void remove_data_changed_callback(const std::shared_ptr<Data_changed_callback>& callback);

    // Tells the listeners, or the open Transaction. With `full_change`, more rows may have changed
    // than are listed, and so they get no list.
    void dispatch_data_changed_(const Changes& changes, const Geometry::Envelope& envelope,
                                bool full_change = false);

protected:
    explicit Data_source(const std::shared_ptr<Feature_cache>& cache);

    // Creates or opens the table, and takes the geometry type and the reference from its shapes.
    void setup_table_(const Service_info& info, bool create);

    Geometry::Geometry_type geometry_type_ = Geometry::Geometry::GEOMETRY_UNKNOWN;
    std::shared_ptr<Geometry::Spatial_reference> spatial_reference_;
    std::shared_ptr<Geometry::Geometry> replica_extent_;

private:
    friend Feature_cache;
    class Importer;

    struct Listeners {
        std::mutex mutex;
        std::vector<std::weak_ptr<Data_changed_callback>> callbacks;
    };

    // A Row_count is true for as long as nothing at all has changed in the database.
    struct Row_count {
        Geodatabase::Change_stamp stamp;
        std::int64_t total_changes = -1;
        std::int64_t rows = 0;
    };

    static std::shared_ptr<Data_source> make_(const std::shared_ptr<Feature_cache>& cache,
                                              const Service_info& info, bool create);
    void read_fields_(const Geodatabase::Table_definition& definition);
    void read_shape_field_(const Geodatabase::Field_definition& field);

    // After others have changed tables. False if this one is gone, or its rows have another key or
    // other shapes.
    bool follow_definition_(Shared_database::Access& access);

    void read_features_(Common::JSON_parser& reply,
                        const std::function<void(const Common::JSON_object&)>& read) const;
    void require_(Capability capability, const char* name) const;
    Geometry::Envelope check_geometry_(const Geodatabase::Row_values& values,
                                       const char* outside_message) const;
    Ids find_rows_(Geodatabase::Table& table, std::span<const std::int64_t> ids,
                   Geometry::Envelope& envelope) const;

    bool is_row_count_current_(Geodatabase::Table& table) const;

    // After an edit whose effect on a count that was current before it is known.
    void keep_row_count_(Geodatabase::Table& table, std::int64_t rows);

    // Ends the access before it calls the listeners.
    void publish_(Shared_database::Access& access, const Changes& changes,
                  const Geometry::Envelope& envelope);

    const std::weak_ptr<Feature_cache> cache_;
    const std::shared_ptr<Shared_database> database_;
    std::int32_t service_id_ = -1;
    std::string name_;
    std::string table_name_;
    std::uint32_t capabilities_ = create_capability | update_capability | delete_capability;
    bool has_advanced_drawing_info_ = false;
    std::string oid_field_;
    std::string global_id_field_;
    std::string geometry_field_;
    mutable std::atomic_flag has_reported_shape_;

    // The database's lock guards these two.
    std::vector<Change_log*> change_logs_; // the newest last
    Row_count row_count_;

    mutable std::mutex mutex_; // guards the next one
    std::shared_ptr<const Geodatabase::Table_definition> definition_;
    std::shared_ptr<Listeners> listeners_; // never null once it is set up
};

// A Change_log holds back the changes of a source for as long as it lives, and keeps the database
// locked. Changes that it has not sent by then are forgotten.
class Feature_cache::Data_source::Change_log {
public:
    explicit Change_log(Data_source& source);
    Change_log(const Change_log&) = delete;
    Change_log& operator=(const Change_log&) = delete;
    ~Change_log() { close(); }

    void add_changes(const Changes& changes, const Geometry::Envelope& envelope);

    // Stops collecting, and gives up its hold on the database.
    void close() noexcept;

    // Closes it, and hands the changes to the next older log or else to the listeners.
    void send();

private:
    Data_source& source_;
    std::optional<Shared_database::Access> access_;
    Changes changes_;
    Geometry::Envelope envelope_;
    bool full_change_ = false;
};

} // namespace Vorl_runtimecore::Map_renderer
