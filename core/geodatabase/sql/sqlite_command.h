/*
 * Carries out the general database command on one prepared SQLite statement. Settings about shapes
 * go to the codec, which turns geometries into blobs and back, and those about the search area go
 * to the filter. A state tells whether the statement is rewound, on a row or finished; binding and
 * executing rewind it first, while next moves it on. Values are read either from the statement or
 * from the stored rows that have taken its place.
 */
#pragma once

#include "core/geodatabase/base/bound_row_value.h"
#include "core/geodatabase/sql/geometry_codec.h"
#include "core/geodatabase/sql/result_columns.h"
#include "core/geodatabase/sql/spatial_filter.h"
#include "core/geodatabase/sql/sqlite_database.h"
#include "core/geodatabase/sql/stored_rows.h"

namespace Vorl_runtimecore::Geodatabase {

// A Sqlite_command is the Database_command over an SQLite statement.
class Sqlite_command final : public Database_command {
public:
    explicit Sqlite_command(std::shared_ptr<Database> database);
    ~Sqlite_command() override;

    // See Sqlite_database::set_cursors_aside. Returns whether there was anything to do.
    bool set_aside(std::string_view source);

    // Takes effect at the next prepare; a statement that is already prepared goes on with its old
    // text.
    void set_sql(std::string sql) override { sql_ = std::move(sql); }
    void set_table_to_write(std::string table) override { table_to_write_ = std::move(table); }
    void set_fields_to_write(std::vector<std::string> fields) override;
    void set_oid_field(std::string_view name) override;
    void set_global_id_field(std::string_view name) override;
    void set_editor_tracking_fields(std::string editor, std::string creator) override;

    void set_spatial_ref(std::shared_ptr<Spatial_ref> spatial_ref) override;
    void set_geometry_storage(Geometry_storage storage) override { codec_.set_storage(storage); }
    void set_output_spatial_reference(Reference_ptr reference) override;
    void set_shape_form(Shape_form form) override { codec_.set_form(form); }
    void set_default_z(std::optional<double> z) override { codec_.set_default_z(z); }

    // Only whether there is a name counts here; the name itself has to be in the SQL.
    void set_spatial_index(std::string name) override { filter_.set_indexed(!name.empty()); }
    void set_spatial_relation(Spatial_operator op, std::optional<std::string> relation) override;
    void set_search_geometry(Geometry_ptr geometry, const Reference_ptr& input) override;
    void set_search_envelopes(std::vector<Geometry::Envelope> envelopes) override;
    // Zero or less means no limit. Rows that the filter turns down do not count.
    void set_row_limit(std::int64_t limit) override { row_limit_ = limit; }
    // With a condition, prepare allows the search to take long.
    void set_has_condition(bool has_condition) override { has_condition_ = has_condition; }

    std::string setup_bind_rows() override;
    void prepare(Type type) override;

    using Database_command::bind;
    // Like the other binds, this rewinds: a bind between two calls of next starts the search again
    // from its first row.
    void bind_null(int index) override { rewound_().bind(index, nullptr); }
    void bind(int index, std::int64_t value) override { rewound_().bind(index, value); }
    void bind(int index, double value) override { rewound_().bind(index, value); }
    void bind(int index, std::string_view value) override { rewound_().bind(index, value); }
    void bind(int index, const Guid& value) override;
    void bind(int index, const Blob& value) override;
    void bind(int index, Common::Date_time value, bool with_time) override;
    void bind_stored(int index, const Stored_value& value) override;
    Geometry::Envelope bind_geometry(int index, const Geometry_ptr& geometry,
                                     bool known_simple) override;
    Geometry::Envelope bind_map_geometry(int index, const Geometry::Map_geometry& geometry,
                                         bool known_simple) override;
    void bind_rows(std::span<const std::int64_t> ids) override;
    void clear_bindings() override;

    void execute() override;
    bool next() override;
    void reset() override;
    bool is_on_row() const override { return state_ == State::on_row; }

    bool is_null(int column) override;
    Stored_value get_stored(int column) override;
    // A NULL throws, where SQLite alone would read it as 0.
    std::int64_t get_as_int64(int column) override { return value_(column).integer(); }
    double get_as_float64(int column) override { return value_(column).real(); }
    std::string get_as_text(int column) override;
    Blob get_as_bytes(int column) override;
    Common::Date_time get_as_time(int column) override;
    Guid get_as_guid(int column) override;
    Geometry_ptr get_as_geometry(int column) override;
    // Bypasses the cache and the check for null, so a NULL comes back as a value. It also leaves a
    // date kept for another column untouched.
    Sqlite_rs::Value get_value(int column) override {
        return stored_rows_ ? (*stored_rows_)[column] : statement_[column];
    }
    Shape_reader get_shape_reader() const override { return {codec_, output_reference_}; }

    std::int64_t get_row_id() override { return get_as_int64(columns_().oid()); }
    // Ask this before get_global_id, which reads the column without checking that there is one.
    bool has_global_id() override { return columns_().global_id() != Result_columns::none; }
    Guid get_global_id() override { return get_as_guid(columns_().global_id()); }
    Value_type get_column_type(int column) override;
    Value_type get_type_for(int column, Value_type type) override;
    Bound_row_value operator[](std::string_view name) override;
    std::vector<Field_definition> describe() override;

    std::shared_ptr<Spatial_ref> get_spatial_ref() const override;
    Reference_ptr get_output_spatial_reference() const override;
    std::int64_t get_inserted_rowid() const override;
    std::shared_ptr<Database> get_database() const override { return database_; }

private:
    // In `ready` the statement is rewound and takes bindings. In `done` it has ended, failed or
    // been executed, and yields no rows until a reset.
    enum class State { ready, on_row, done };

    std::string write_sql_(Type type);
    // Checks only that there is an open, prepared statement, and leaves its position alone, as
    // stepping needs.
    Sqlite_rs::Statement& usable_();
    // The same for binding and executing, after a reset if the statement has moved.
    Sqlite_rs::Statement& rewound_();
    bool step_();
    bool row_passes_();
    Result_columns& columns_();
    // Returns NULL as a value; value_ is the one that throws.
    Sqlite_rs::Value column_(int column);
    void forget_read_value_();
    Sqlite_rs::Value value_(int column);
    bool dates_are_text_() const;
    bool is_date_(int column);

    std::shared_ptr<Database> database_; // first, so that it goes last
    // The constructor gets this from database_, so it must stay declared after it.
    Sqlite_database& connection_;
    // Null until setup_bind_rows. Declared before the statement, so that the statement which reads
    // the list is destroyed first.
    std::unique_ptr<Sqlite_selection> selection_;
    Sqlite_rs::Statement statement_;
    State state_ = State::ready;
    std::unique_ptr<Stored_rows> stored_rows_; // in place of the statement's, once set aside

    std::string sql_;
    bool has_condition_ = false;
    std::string table_to_write_;
    std::vector<std::string> fields_to_write_;
    // Names without quotes.
    Special_fields special_fields_;

    // Empty means that columns_ has to look again, as after a prepare or a recompiling.
    std::optional<Result_columns> known_columns_;
    int times_compiled_ = 0; // SQLite compiles a statement again after a change of the schema

    Geometry_codec codec_;
    Spatial_filter filter_;
    // One projector for each direction: from the caller's reference to the data's, and from the
    // data's to the output.
    Projector input_projector_;
    Projector output_projector_;
    Reference_ptr output_reference_;
    Geometry_ptr row_geometry_; // if the filter has read it

    // What was read last on this row, as most readers first ask whether a value is null.
    std::optional<int> read_column_;
    // Meaningful only while read_column_ is set.
    Sqlite_rs::Value read_value_{nullptr};
    // Filled by is_date_ in a GeoPackage only, and empty there too if the value is no date.
    std::optional<Common::Date_time> read_date_;

    std::int64_t row_limit_ = 0;
    // Rows returned by next since the last reset, for comparison with row_limit_.
    std::int64_t rows_yielded_ = 0;
};

} // namespace Vorl_runtimecore::Geodatabase
