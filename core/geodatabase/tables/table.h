#pragma once

#include "core/geodatabase/base/difference_cursor.h"
#include "core/geodatabase/base/difference_from.h"
#include "core/geodatabase/base/query_filter.h"
#include "core/geodatabase/definitions/table_definition.h"
#include "core/geodatabase/sql/change_stamp.h"
#include "core/geodatabase/tables/item.h"
#include "core/geodatabase/tables/service_definition.h"

namespace Vorl_runtimecore::Geodatabase {

class Transaction;

namespace Details {
struct Table_schema;
}

// A Table is an open table or feature class; see Database::open. It belongs to its database's
// thread. Of a change-tracked table it reads and edits the current versions.
//
// Every edit happens wholly or not at all. Many edits are much faster inside one Transaction. A
// table that was closed or deleted throws Common::Illegal_state_exception.
class Table final : public Item {
public:
    using Definition_t = Table_definition;
    using Ids = std::vector<std::int64_t>;

    // A Field_error is one finding of a validation.
    class Field_error {
    public:
        enum class Error_code { type_mismatch, null_value, invalid_value, unknown_field };

        Field_error(std::string field, Error_code error)
            : error_(error), field_(std::move(field)) {}

        Error_code get_error() const { return error_; }
        const std::string& get_field() const { return field_; }

        bool operator==(const Field_error&) const = default;

    private:
        Error_code error_;
        std::string field_;
    };

    Table(std::shared_ptr<Database> database, Table_definition definition);
    ~Table() override;

    Item_type get_item_type() const override { return Item_type::table; }
    const Table_definition& describe() const { return definition_; }

    std::int64_t get_row_count();

    // Around every shape that was ever stored; empty, but never null, without any.
    std::shared_ptr<Geometry::Envelope> get_extent();
    bool has_spindex() const;

    Cursor query(const Query_filter& filter = {});

    // The fields' default values, as far as they have any.
    Row_values get_defaults() const;
    Row_values get_defaults(std::int32_t subtype) const;

    // Empty without attachments.
    std::string get_attachment_table_name() const;

    // The rows that a relationship class ties to these rows. It is given by its name, or by the
    // service's id for it; an unknown one throws Item_not_found_exception.
    std::vector<std::string> get_relationship_classes();
    Cursor get_related(const std::string& relationship_class, const Ids& ids,
                       const std::optional<Query_filter>& filter = {});
    Cursor get_related(std::int64_t service_id, const Ids& ids,
                       const std::optional<Query_filter>& filter = {});

    // What is wrong with the values as to subtypes, types, nulls, domains and names. The edits
    // themselves check neither subtypes nor domains.
    std::vector<Field_error> validate_for_insert(const Row_values& values);
    std::vector<Field_error> validate_for_update(const Row_values& values);

    // Whether the service's ownership rules let the database's user edit the row.
    bool can_update(std::int64_t id);
    bool can_delete(std::int64_t id);

    // Returns the object id, which in a local replica is negative until the row has been uploaded.
    // Fields without a value are NULL. Values for editor tracking and read-only fields are ignored,
    // unless the row is an `import`: one taken over from a service as it is, with a simple
    // geometry.
    //
    // `copied` are what columns of the same kind hold, and are written as they are. If the geometry
    // is one of them, the one in `values` only says where it lies.
    std::int64_t insert(const Row_values& values, bool import = false,
                        const Stored_values& copied = {});

    // Changes the given fields. It is no error if there is no such row.
    void update(std::int64_t id, const Row_values& values);

    // Also deletes or detaches what is related to the rows, as their relationship classes demand.
    // Throws No_rows_affected_exception for no ids.
    void delete_rows(const Ids& ids);

    // Removes all rows with their history, attachments and entries in relationship tables.
    void truncate_table();

    // Removes the versions of rows and attachments that no sync can need any more.
    void trim_history();

    // The id that a row has since its upload, if this table object saw it change.
    std::int64_t check_negative_id(std::int64_t id) const;

    // While it is on, edits count as the service's own: they are dated at the last acknowledged
    // upload, and pass the ownership rules.
    void use_last_upload_as_transaction_time(bool use);

    // Changes. All but `is_edited` and `trim_history` throw Change_tracking_not_enabled_exception
    // for a table that keeps none. The `Moment` is that of Difference_from::given_moment; if it is
    // missing or before the last acknowledged upload, they throw Invalid_date_exception.
    using Moment = std::optional<Common::Date_time>;
    Common::Date_time get_query_moment(Difference_from from = {}, const Moment& moment = {}) const;
    bool has_changes(Difference_from from = {}, const Moment& moment = {});

    // With `parent_ids`, an attachment has the object id of its feature as "REL_OBJECTID", and is
    // left out if that is deleted.
    Difference_cursor get_inserted_rows(Difference_from from = {}, const Moment& moment = {},
                                        bool parent_ids = false);
    Difference_cursor get_changed_rows(Difference_from from = {}, const Moment& moment = {},
                                       bool parent_ids = false);
    Difference_cursor get_deleted_rows(Difference_from from = {}, const Moment& moment = {},
                                       bool parent_ids = false);
    std::int64_t get_inserted_rows_count(Difference_from from = {}, const Moment& moment = {});
    std::int64_t get_changed_rows_count(Difference_from from = {}, const Moment& moment = {});
    std::int64_t get_deleted_rows_count(Difference_from from = {}, const Moment& moment = {});

    // Whether the row was edited since the moment, or one of its attachments since their last
    // acknowledged upload. Without a moment, that of the row's table counts.
    bool is_edited(std::int64_t id, const Moment& since = {});

    // Of this table alone, without its attachments or related rows.
    void revert_changes(Difference_from from = {}, const Moment& moment = {});

    // Removes the versions that neither began nor ended after the moment, or else after the last
    // acknowledged upload, unless an attachment of their row did. Returns the ids of their rows,
    // ascending.
    Ids delete_non_edited_rows(const Moment& since = {});

    // The rest is for this library and the feature cache.

    // The last version of each row edited since the moment. No fields, and no ids, stand for all.
    Cursor get_all_edited_rows_(Difference_from from, const Moment& moment,
                                const std::vector<std::string>& fields,
                                const std::vector<Guid>& global_ids);

    // The deleted rows with their object ids and these fields alone; empty names are left out. All
    // fields would have SQLite read the bytes of each photo.
    Difference_cursor get_deleted_rows_(Difference_from from, const Moment& moment = {},
                                        std::vector<std::string> fields = {});

    // Null once closed; the second throws then.
    const std::shared_ptr<Database>& get_database() const { return database_; }
    const std::shared_ptr<Database>& open_database_() const;
    void close_();

    // Null without attachments.
    const std::shared_ptr<Attachment_manager>& get_attachment_manager_() const {
        return attachments_;
    }

    // Quoted: the table itself, or the editing view if it is change tracked.
    std::string get_source_name_() const;

    // A query of `source`, which is quoted already. Without `add_special_fields` it is a join in
    // which this table goes by its own name, and the select list stays as it is.
    Cursor query_(Query_filter filter, const std::string& source, bool add_special_fields);

    // Makes the filter's where clause mean what people expect; see `rewrite_clause`.
    void rewrite_clause_(Query_filter& filter) const;
    bool may_hold_text_(std::string_view column) const;

    // A command, not yet prepared, that knows this table's id, shape and editor fields.
    std::unique_ptr<Database_command> create_command_() const;

    const std::set<std::string, iless>& get_read_only_fields_();
    bool allow_others_to_query_();

    // Whether all of the rows may be deleted.
    bool can_delete_(const Ids& ids);

    // Without the ownership check. Unless `change_tracked`, the rows' history goes too.
    void delete_rows_(const Ids& ids, bool change_tracked);

    // The part of that which concerns related rows.
    void cascade_deletes(const Ids& ids, bool change_tracked);

    // Throws if the geometry has not the type, z and m of the shape field. It may lack z if it
    // `gets_z` on being written.
    void validate_geometry_properties_(const std::shared_ptr<Geometry::Geometry>& geometry,
                                       bool gets_z = false);

    // Whether an edit made now could not be told from the last upload.
    bool is_at_last_upload_() const;

    // Starts the transaction of an edit, whose time is later than this table's last upload. Any
    // SQL that edits the rows as the user belongs inside one.
    std::unique_ptr<Transaction> start_edit_();

    // Grows the stored extent.
    void include_in_extent_(const Geometry::Envelope& envelope);

    // Pairs of a provisional id and the id that the service gave the row.
    void row_ids_changed_(const std::vector<std::pair<std::int64_t, std::int64_t>>& ids);
    const std::map<std::int64_t, std::int64_t>& get_changed_row_ids_() const { return row_id_map_; }
    void update_definition_(Table_definition definition);

    // Lets go of the statements that it keeps prepared.
    void release_commands_();

private:
    friend struct Details::Table_schema;
    class Cascade;

    using Changes = std::vector<std::pair<const Field_definition*, const Row_value*>>;
    enum class System_field { user, time, archive_start, archive_end };

    void setup_system_fields_();
    void refresh_extent_();
    Geometry::Envelope scan_extent_();
    void use_spatial_index_(Query_filter& filter, Database_command& command, bool joined) const;
    const Service_definition& read_service_definition_();
    std::vector<Field_error> validate_(const Row_values& values, bool for_insert);
    bool is_users_(const Ids& ids);
    bool exists_(const Ids& ids);
    bool has_key_(std::int64_t id, const Field_definition& key, const Row_value& value);
    Ids current_ids_(Ids ids) const;

    Difference_cursor get_changes_(Difference_cursor::Difference_type type,
                                   Common::Date_time moment, bool parent_ids);
    Difference_cursor get_rows_(std::string sql, Common::Date_time moment,
                                Difference_cursor::Difference_type type);

    void stamp_after_last_upload_();
    bool is_writable_(const std::string& field, bool import);
    std::unique_ptr<Database_command> create_write_command_() const;
    Database_command& cleared_insert_command_(const std::vector<bool>& columns);
    std::int64_t insert_(const Row_values& values, bool import, const Stored_values& copied);
    bool has_generated_keys_();
    std::int64_t generate_id_();
    void write_changes_(std::int64_t id, const Changes& changes);
    Geometry::Envelope bind_field_(Database_command& command, int index,
                                   const Field_definition& field, const Row_value& value,
                                   bool known_simple, std::optional<std::int64_t> id = {});
    std::shared_ptr<Geometry::Geometry> fitted_shape_(std::shared_ptr<Geometry::Geometry> shape,
                                                      const Field_definition& field);
    std::optional<double> get_default_height_(const Geometry::Geometry& shape,
                                              const Field_definition& field);
    std::shared_ptr<Geometry::Geometry> get_stored_shape_(std::int64_t id,
                                                          const Field_definition& field);
    bool is_optional_(const char* dimension) const;
    void delete_own_rows_(const Ids& ids, bool change_tracked);
    void touch_geopackage_contents_();

    Table_definition definition_;
    std::shared_ptr<Database> database_;
    std::shared_ptr<Attachment_manager> attachments_;
    bool use_last_upload_as_transaction_time_ = false;
    std::map<std::string, System_field, iless> system_fields_;
    std::optional<Service_definition> service_; // read on first need
    std::map<std::int64_t, std::int64_t> row_id_map_;

    // By the fields that they name.
    std::map<std::vector<bool>, std::unique_ptr<Database_command>> insert_commands_;
    std::optional<bool> generated_keys_; // found out on first need
    std::unique_ptr<Database_command> is_edited_command_;

    Change_stamp extent_stamp_; // as of which the definition's extent is the stored one

    // For a view of one geometry type: the table that has the rows and the spatial index.
    std::optional<Table_definition> viewed_table_;
};

// Select lists of all fields, each ending in a blank: `qualifier"name" AS "prefixname"`, and
// `"prefixname"` alone.
std::string select_fields(const Table_definition& table, std::string_view qualifier,
                          std::string_view prefix);
std::string select_join_fields(const Table_definition& table, std::string_view prefix);

} // namespace Vorl_runtimecore::Geodatabase
