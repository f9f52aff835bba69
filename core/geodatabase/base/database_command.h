#pragma once

#include "core/common/date_time.h"
#include "core/geodatabase/base/spatial_operator.h"
#include "core/geodatabase/base/value_type.h"
#include "core/geometry/formats/map_geometry.h"
#include "core/geometry/model/envelope.h"
#include "core/sqlite_rs/handles/value.h"

#include <span>
#include <string_view>

namespace Vorl_runtimecore::Geodatabase {

class Bound_row_value;
class Database;
class Field_definition;
class Shape_reader;
class Spatial_ref;

// A Database_command is one SQL statement, with what it takes to read and write a table's rows
// through it. It is set up, prepared once, and then run any number of times. It keeps its database
// alive and belongs to that database's thread.
//
// Parameters count from 1 and columns from 0. Most callers want a Command or a Cursor instead.
class Database_command {
public:
    using Geometry_ptr = std::shared_ptr<Geometry::Geometry>;
    using Reference_ptr = std::shared_ptr<Geometry::Spatial_reference>;

    // The three kinds of edit write their own SQL unless they were given some. A `select` may hold
    // text from outside: it cannot call the functions that change the database.
    enum class Type : std::int8_t { select, insert, update, delete_rows, other };

    virtual ~Database_command() = default;

    virtual void set_sql(std::string sql) = 0;
    virtual void set_table_to_write(std::string table) = 0;

    // Parameter i + 1 is field i. An update takes the object id as its last parameter.
    virtual void set_fields_to_write(std::vector<std::string> fields) = 0;
    virtual void set_oid_field(std::string_view name) = 0;
    virtual void set_global_id_field(std::string_view name) = 0;

    // In these two the anonymous editor reads as an empty text.
    virtual void set_editor_tracking_fields(std::string editor, std::string creator) = 0;

    // The geometry column's reference and encoding; needed before any geometry is given or read.
    virtual void set_spatial_ref(std::shared_ptr<Spatial_ref> spatial_ref) = 0;
    virtual void set_geometry_storage(Geometry_storage storage) = 0;
    virtual void set_output_spatial_reference(Reference_ptr reference) = 0;

    virtual void set_shape_form(Shape_form form) = 0;

    // The z that a geometry without one is written with.
    virtual void set_default_z(std::optional<double> z) = 0;

    // The statement's index clause is given the envelopes, and its rows are then tested against
    // the geometry. A row without a geometry never matches. A null `input` is the data's reference.
    virtual void set_spatial_index(std::string name) = 0;
    virtual void set_spatial_relation(Spatial_operator op, std::optional<std::string> relation) = 0;
    virtual void set_search_geometry(Geometry_ptr geometry, const Reference_ptr& input) = 0;
    virtual void set_search_envelopes(std::vector<Geometry::Envelope> envelopes) = 0;

    // How many rows `next` yields at most in one run; 0 or less for all.
    virtual void set_row_limit(std::int64_t limit) = 0;

    // Whether the SQL holds a condition of the application's, which may take long by itself.
    virtual void set_has_condition(bool has_condition) = 0;

    // The name of a one-column table that holds the ids given to `bind_rows`, for use after " in ".
    virtual std::string setup_bind_rows() = 0;

    // Throws No_sql_statements_exception or Multiple_sql_statements_exception unless there is
    // exactly one statement. Dates may be written as `date '2014-01-31'`.
    virtual void prepare(Type type) = 0;

    // Binding to a command that has run rewinds it. An empty blob is NULL.
    virtual void bind_null(int index) = 0;
    virtual void bind(int index, std::int64_t value) = 0;
    virtual void bind(int index, double value) = 0;
    virtual void bind(int index, std::string_view value) = 0;
    virtual void bind(int index, const Guid& value) = 0;
    virtual void bind(int index, const Blob& value) = 0;
    virtual void bind(int index, Common::Date_time value, bool with_time) = 0;
    void bind(int index, std::int32_t value) { bind(index, std::int64_t(value)); }
    virtual void bind_stored(int index, const Stored_value& value) = 0;

    // These store the geometry simplified, and return its envelope as stored. A null one is NULL.
    virtual Geometry::Envelope bind_geometry(int index, const Geometry_ptr& geometry,
                                             bool known_simple) = 0;
    virtual Geometry::Envelope bind_map_geometry(int index, const Geometry::Map_geometry& geometry,
                                                 bool known_simple) = 0;

    // The ids are copied.
    virtual void bind_rows(std::span<const std::int64_t> ids) = 0;

    // Rewinds, sets every parameter to NULL and drops the search geometry.
    virtual void clear_bindings() = 0;

    // Runs the statement from its start, discarding rows.
    virtual void execute() = 0;

    // Until it has returned false or the command is reset, a query keeps writers from committing.
    virtual bool next() = 0;
    virtual void reset() = 0;
    virtual bool is_on_row() const = 0;

    // The readers convert as SQLite does, and throw Common::Null_value_exception for NULL.
    virtual bool is_null(int column) = 0;
    virtual Stored_value get_stored(int column) = 0;
    virtual std::int64_t get_as_int64(int column) = 0;
    virtual double get_as_float64(int column) = 0;
    virtual std::string get_as_text(int column) = 0;
    virtual Blob get_as_bytes(int column) = 0;
    virtual Common::Date_time get_as_time(int column) = 0;
    virtual Guid get_as_guid(int column) = 0;
    std::int16_t get_as_int16(int column) { return std::int16_t(get_as_int64(column)); }
    std::int32_t get_as_int32(int column) { return std::int32_t(get_as_int64(column)); }
    float get_as_float32(int column) { return float(get_as_float64(column)); }

    // In the output reference; null for NULL.
    virtual Geometry_ptr get_as_geometry(int column) = 0;

    // As it is stored, until the cursor moves. A geometry's bytes are for the shape reader, which
    // does what `get_as_geometry` does, and also after the end of the query.
    virtual Sqlite_rs::Value get_value(int column) = 0;
    virtual Shape_reader get_shape_reader() const = 0;

    virtual std::int64_t get_row_id() = 0;
    virtual bool has_global_id() = 0;
    virtual Guid get_global_id() = 0;

    // SQLite lets any column have any value. The current one is read as what it is if the declared
    // type would cut it, and if there is none.
    virtual Value_type get_column_type(int column) = 0;

    // The same for a field's `type`, which the column need not have declared. `null` for a value
    // that is no date where one is wanted.
    virtual Value_type get_type_for(int column, Value_type type) = 0;

    // Finds a column whatever the name's case and quoting, or throws Field_not_found_exception.
    virtual Bound_row_value operator[](std::string_view name) = 0;
    virtual std::vector<Field_definition> describe() = 0;

    virtual std::shared_ptr<Spatial_ref> get_spatial_ref() const = 0;
    virtual Reference_ptr get_output_spatial_reference() const = 0;
    virtual std::int64_t get_inserted_rowid() const = 0;
    virtual std::shared_ptr<Database> get_database() const = 0;
};

} // namespace Vorl_runtimecore::Geodatabase
