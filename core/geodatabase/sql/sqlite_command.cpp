/*
 * Runs one SQL statement, from building or taking its text to reading its rows as typed values.
 * Settings come first, then prepare, then binding, and then execute or repeated calls of next.
 * Rows come from the statement, or from a stored copy once they were set aside, and next passes
 * over those that the spatial filter turns down. Readers share a cache of the column read last,
 * which has to be emptied whenever the row or its source changes.
 */
#include "core/geodatabase/sql/sqlite_command.h"

#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sql/schema_introspection.h"
#include "core/geodatabase/sql/stored_dates.h"
#include "core/geometry/model/byte_buffer.h"
#include "core/sqlite_files/shared_folder.h"
#include "core/sqlite_rs/handles/long_change.h"

#include <sqlite3.h>

namespace Vorl_runtimecore::Geodatabase {

namespace {

std::string join_fields(const std::vector<std::string>& fields, const auto& item) {
    std::string list;
    // An empty list marks the first item, so no comma is put before it: two fields give "?, ?" for
    // an item of "?".
    for (const std::string& field : fields)
        list.append(list.empty() ? "" : ", ").append(item(field));
    return list;
}

} // namespace

Sqlite_command::Sqlite_command(std::shared_ptr<Database> database)
    : database_(std::move(database)), connection_(database_->get_connection_()) {
    // The connection holds a plain pointer to the command, so the destructor must take it out
    // again.
    connection_.commands_.insert(this);
}

Sqlite_command::~Sqlite_command() {
    connection_.commands_.erase(this);
}

// Applies only to a command in the middle of its rows whose text contains `source`. An empty
// `source` is found in every text and so fits whatever the statement is.
bool Sqlite_command::set_aside(std::string_view source) {
    if (!is_on_row() || stored_rows_ || sql_.find(source) == sql_.npos)
        return false;
    // The columns are looked up while the statement is still on its row. The cached value is
    // dropped because it was read from the statement, and from here on column_ reads from the
    // copy.
    columns_();
    forget_read_value_();
    stored_rows_ = std::make_unique<Stored_rows>(statement_);
    return true;
}

void Sqlite_command::set_fields_to_write(std::vector<std::string> fields) {
    fields_to_write_ = std::move(fields);
}

// Kept without quotes, as write_sql_ puts on its own.
void Sqlite_command::set_oid_field(std::string_view name) {
    special_fields_.oid = unquote_name(name);
}

void Sqlite_command::set_global_id_field(std::string_view name) {
    special_fields_.global_id = unquote_name(name);
}

void Sqlite_command::set_editor_tracking_fields(std::string editor, std::string creator) {
    special_fields_.editor = unquote_name(editor);
    special_fields_.creator = unquote_name(creator);
}

// Null leaves the earlier reference in place.
void Sqlite_command::set_spatial_ref(std::shared_ptr<Spatial_ref> spatial_ref) {
    if (!spatial_ref)
        return;
    // In a GeoPackage, 0 is the id of the undefined geographic system.
    if (spatial_ref->get_srid() == 0 &&
        database_->get_database_type() == Database_type::geodatabase)
        spatial_ref->check_custom_srid(database_);
    codec_.set_spatial_ref(std::move(spatial_ref));
}

void Sqlite_command::set_output_spatial_reference(Reference_ptr reference) {
    output_reference_ = std::move(reference);
}

void Sqlite_command::set_spatial_relation(Spatial_operator op,
                                          std::optional<std::string> relation) {
    filter_.set_relation(op, std::move(relation));
}

// The geometry is projected to the data's reference as it is now, so set_spatial_ref has to come
// first. If the statement is prepared, it is rewound and gets the new boxes at once, and the next
// search needs no new prepare.
void Sqlite_command::set_search_geometry(Geometry_ptr geometry, const Reference_ptr& input) {
    const Reference_ptr& own = codec_.get_reference();
    filter_.set_geometry(input_projector_.project(geometry, input, own), own);
    if (statement_)
        filter_.bind_envelopes(rewound_());
}

// Unlike a search geometry, these are not bound here but by the next call of prepare or
// set_search_geometry.
void Sqlite_command::set_search_envelopes(std::vector<Geometry::Envelope> envelopes) {
    filter_.set_envelopes(std::move(envelopes));
}

// Must be called before prepare, as the name has to stand in the SQL. Further calls return the
// same name.
std::string Sqlite_command::setup_bind_rows() {
    if (!selection_)
        selection_ = connection_.checkout_selection();
    return selection_->get_name();
}

std::string Sqlite_command::write_sql_(Type type) {
    const std::string table = quote_name(table_to_write_);
    const std::string where_id = " where " + Sqlite_rs::quote_bare_name(special_fields_.oid);
    switch (type) {
    case Type::insert:
        return "insert into " + table + " (" + join_fields(fields_to_write_, quote_name) +
               ") values (" + join_fields(fields_to_write_, [](auto&) { return "?"; }) + ')';
    // The row's id is bound after the fields: with two fields to write, it is parameter 3.
    case Type::update:
        return "update " + table + " set " +
               join_fields(fields_to_write_, [](auto& name) { return quote_name(name) + " = ?"; }) +
               where_id + " = ?";
    // One statement deletes many rows; their ids come through bind_rows.
    case Type::delete_rows:
        return "delete from " + table + where_id + " in " + setup_bind_rows();
    default:
        return "";
    }
}

void Sqlite_command::prepare(Type type) {
    // Text that is there is kept, including what an earlier prepare wrote.
    if (sql_.empty())
        sql_ = write_sql_(type);
    // The scope ends with this method, so it covers the compiling of a select and not its later
    // steps.
    std::optional<Sqlite_rs::Connection::Untrusted_scope> untrusted;
    if (type == Type::select)
        untrusted.emplace(connection_.connection());
    // Where what to look for is bound, the same text serves the next search.
    const bool is_repeated =
        type == Type::select && (selection_ || filter_.is_indexed() || sql_.find('?') != sql_.npos);
    // GeoPackages store dates as text, the other databases as Julian dates.
    const bool dates_as_text = database_->get_database_type() == Database_type::geopackage;
    statement_ = is_repeated ? connection_.prepare_repeated(sql_, dates_as_text)
                             : connection_.prepare(sql_, dates_as_text);
    if (has_condition_)
        statement_.let_search_take_long();
    // The columns belonged to the statement that was just replaced. The reset also clears the
    // state, the row count and stored rows, so that the boxes are bound to a fresh start.
    known_columns_.reset();
    reset();
    filter_.bind_envelopes(statement_);
}

// Turns a closed database or a missing prepare into an exception before SQLite is called.
Sqlite_rs::Statement& Sqlite_command::usable_() {
    if (connection_.is_closed())
        throw Common::Sqlite_misuse_exception("The database is closed", this_library);
    if (!statement_)
        throw Common::Sqlite_misuse_exception("The command is not prepared", this_library);
    return statement_;
}

// SQLite refuses to bind to a statement that has been stepped and not reset. A reset keeps the
// bindings, so between two runs only the values that change need binding again.
Sqlite_rs::Statement& Sqlite_command::rewound_() {
    if (state_ != State::ready)
        reset();
    return usable_();
}

bool Sqlite_command::dates_are_text_() const {
    if (database_->get_database_type() == Database_type::none)
        throw Invalid_date_exception("Unknown date format", this_library);
    return database_->get_database_type() == Database_type::geopackage;
}

void Sqlite_command::bind(int index, const Guid& value) {
    bind(index, to_string(value, Guid_option::registry));
}

// An empty blob is stored as NULL, so it reads back as null.
void Sqlite_command::bind(int index, const Blob& value) {
    if (value.empty())
        return bind_null(index);
    rewound_().bind(index, std::as_bytes(std::span(value)));
}

// Outside a GeoPackage the value is a Julian date with its time of day, whatever `with_time` says;
// noon on 1 January 2000 is 2451545.0.
void Sqlite_command::bind(int index, Common::Date_time value, bool with_time) {
    if (!dates_are_text_())
        return bind(index, value.to_julian_date());
    bind(index, with_time ? to_geopackage_time(value) : to_geopackage_day(value));
}

void Sqlite_command::bind_stored(int index, const Stored_value& value) {
    rewound_().bind(index, Sqlite_rs::Value(value.get()));
}

// The envelope is filled in by the encoding. For a null geometry NULL is bound and the envelope
// stays as constructed.
Geometry::Envelope Sqlite_command::bind_geometry(int index, const Geometry_ptr& geometry,
                                                 bool known_simple) {
    Geometry::Envelope envelope;
    if (geometry)
        rewound_().bind(index, codec_.encode(geometry, known_simple, envelope)->bytes());
    else
        bind_null(index);
    return envelope;
}

Geometry::Envelope Sqlite_command::bind_map_geometry(int index,
                                                     const Geometry::Map_geometry& geometry,
                                                     bool known_simple) {
    const Reference_ptr& given = geometry.get_spatial_reference();
    // Projecting can make a simple geometry not simple, so the caller's word counts only if the
    // geometry names no reference of its own.
    return bind_geometry(
        index, input_projector_.project(geometry.get_geometry(), given, codec_.get_reference()),
        known_simple && !given);
}

void Sqlite_command::bind_rows(std::span<const std::int64_t> ids) {
    if (!selection_)
        throw Common::Sqlite_misuse_exception("The command takes no list of rows", this_library);
    // Drops stored rows and rewinds, so that the next scan starts on the new list.
    reset();
    selection_->bind_rows(ids);
}

void Sqlite_command::clear_bindings() {
    reset();
    statement_.clear_bindings();
    // Without a geometry the filter tests no rows. The relation, the envelopes and the row limit
    // stay set.
    filter_.set_geometry(nullptr, nullptr);
}

void Sqlite_command::execute() {
    connection_.check_transaction_is_alive();
    Sqlite_rs::Statement& statement = rewound_();
    // Set before the run, so that the next bind or execute rewinds the statement even if this run
    // throws.
    state_ = State::done;
    connection_.run_writing_(statement);
}

// Goes back to before the first row. Bindings and the filter's settings survive, while the count
// for the row limit starts again.
void Sqlite_command::reset() {
    forget_read_value_();
    statement_.reset();
    stored_rows_.reset();
    state_ = State::ready;
    rows_yielded_ = 0;
    row_geometry_.reset();
}

bool Sqlite_command::next() {
    // With a limit of 3, the fourth call ends the search. The reset lets SQLite end its read
    // early, and the state must be set after it, as reset leaves `ready` and a further call would
    // start over.
    if (row_limit_ > 0 && rows_yielded_ == row_limit_) {
        reset();
        state_ = State::done;
    }
    while (step_()) {
        if (row_passes_()) {
            ++rows_yielded_;
            return true;
        }
    }
    return false;
}

// Moves one row on, whether or not that row passes the filter. After the last row it keeps
// returning false until a reset.
bool Sqlite_command::step_() {
    if (state_ == State::done)
        return false;
    const bool first = state_ == State::ready;
    row_geometry_.reset();
    forget_read_value_();
    if (!first)
        state_ = State::done; // a failure rewinds the statement, whose rows must not come twice
    Sqlite_rs::Statement& statement = usable_();
    state_ = (stored_rows_ ? stored_rows_->step() : statement.step()) ? State::on_row : State::done;
    if (!is_on_row())
        stored_rows_.reset();
    if (first) {
        // SQLite may compile the statement again during its first step if the schema has changed.
        // A new count means that what was known of the columns may no longer hold.
        const int count = sqlite3_stmt_status(statement_.handle(), SQLITE_STMTSTATUS_REPREPARE, 0);
        if (std::exchange(times_compiled_, count) != count)
            known_columns_.reset();
        // Nobody could write until the last row is read.
        if (is_on_row() && !connection_.in_transaction() &&
            Sqlite_files::is_shared(connection_.connection().handle())) {
            const Sqlite_rs::Long_change reading(connection_.get_file(),
                                                 std::stop_source(std::nostopstate));
            // The empty text matches whatever the SQL is, so the remaining rows are read into
            // memory now and the statement no longer holds a read open.
            set_aside("");
        }
    }
    return is_on_row();
}

// The decoded shape stays in row_geometry_, so that get_as_geometry need not decode it again. A
// row whose shape is null does not pass.
bool Sqlite_command::row_passes_() {
    if (!filter_.tests_rows())
        return true;
    if (columns_().shape() == Result_columns::none)
        throw Geometry_field_missing_exception("", this_library);
    try {
        row_geometry_ = codec_.decode(column_(columns_().shape()).blob());
    } catch (const Common::Exception&) {
        return false; // a shape that cannot be read is nowhere, and must not hide the others
    }
    return row_geometry_ && filter_.passes(row_geometry_);
}

Result_columns& Sqlite_command::columns_() {
    if (!known_columns_)
        known_columns_.emplace(usable_(), special_fields_, database_->get_database_type());
    return *known_columns_;
}

// In a GeoPackage, a date column holding something that cannot be read as a date also counts as
// null, in line with get_as_time, which throws for it.
bool Sqlite_command::is_null(int column) {
    return column_(column).is_null() ||
           (database_->get_database_type() == Database_type::geopackage &&
            columns_().type(column) == Value_type::date && !is_date_(column));
}

// Nothing keeps a GeoPackage's date columns free of what is no date.
bool Sqlite_command::is_date_(int column) {
    // Read before read_date_ is set, because moving to another column clears that date.
    const Sqlite_rs::Value value = column_(column);
    if (database_->get_database_type() != Database_type::geopackage)
        return true;
    read_date_ = find_geopackage_time(value);
    return read_date_.has_value();
}

// The copy belongs to the caller and outlives the row. The value duplicated is never a null
// pointer, so a null result means that memory ran out.
Stored_value Sqlite_command::get_stored(int column) {
    Stored_value copy(sqlite3_value_dup(column_(column).handle()), sqlite3_value_free);
    if (!copy)
        throw std::bad_alloc();
    return copy;
}

// SQLite's value is good only until the statement moves or is reset, hence the calls of
// forget_read_value_ in step_ and reset.
Sqlite_rs::Value Sqlite_command::column_(int column) {
    if (column != read_column_) {
        forget_read_value_();
        read_value_ = stored_rows_ ? (*stored_rows_)[column] : statement_[column];
        read_column_ = column;
    }
    return read_value_;
}

void Sqlite_command::forget_read_value_() {
    read_column_.reset();
    read_date_.reset();
}

// For readers that have no way to return null: they throw instead.
Sqlite_rs::Value Sqlite_command::value_(int column) {
    const Sqlite_rs::Value value = column_(column);
    if (value.is_null())
        throw Common::Null_value_exception("", this_library);
    return value;
}

std::string Sqlite_command::get_as_text(int column) {
    const std::string_view text = value_(column).text();
    // In a column that names a user, the placeholder for an anonymous editor reads as an empty
    // text, in any letter case.
    const bool anonymous = columns_().names_a_user(column) &&
                           Common::Ascii::equals_ignoring_case(text, anonymous_editor);
    return anonymous ? std::string() : std::string(text);
}

Blob Sqlite_command::get_as_bytes(int column) {
    const Sqlite_rs::Bytes bytes = value_(column).blob();
    const auto* const first = reinterpret_cast<const std::uint8_t*>(bytes.data());
    return Blob(first, first + bytes.size());
}

Common::Date_time Sqlite_command::get_as_time(int column) {
    const Sqlite_rs::Value value = value_(column);
    // In a GeoPackage is_date_ fills read_date_, or the value is no date and this throws. In other
    // databases it returns true and leaves read_date_ empty, so the steps below decide by the
    // value.
    if (!read_date_ && !is_date_(column))
        throw Common::Null_value_exception("", this_library);
    if (read_date_)
        return *read_date_;
    if (value.is_number())
        return Common::Date_time::from_julian_date(value.real());
    if (const auto time = find_geopackage_time(value.text())) // a shapefile's
        return *time;
    if (database_->get_database_type() == Database_type::none)
        throw Invalid_date_exception("Unknown date format", this_library);
    // Text that is no date is read as a number, so "2451545.0" still gives a Julian date.
    return Common::Date_time::from_julian_date(value.real());
}

Guid Sqlite_command::get_as_guid(int column) {
    return from_string(value_(column).text());
}

Sqlite_command::Geometry_ptr Sqlite_command::get_as_geometry(int column) {
    // The shape kept by the filter stands for the shape column only; another geometry column is
    // decoded here.
    const bool read_already = row_geometry_ && column == columns_().shape();
    return output_projector_.project(read_already ? row_geometry_
                                                  : codec_.decode(column_(column).blob()),
                                     codec_.get_reference(), output_reference_);
}

// Depends on the value in the current row, so it may differ from one row to the next.
Value_type Sqlite_command::get_column_type(int column) {
    return type_that_suits(column_(column), columns_().type(column));
}

Value_type Sqlite_command::get_type_for(int column, Value_type type) {
    const Sqlite_rs::Value value = column_(column);
    if (type == Value_type::date)
        return is_date_(column) ? type : Value_type::null;
    // A field takes texts also if nobody knows what a view will compute.
    const bool is_computed_number = type == Value_type::string && value.is_number() &&
                                    columns_().type(column) == Value_type::null;
    // Passing `null` yields the value's own type: a view's count(*) of 5, read for a text field,
    // stays a number.
    return type_that_suits(value, is_computed_number ? Value_type::null : type);
}

Bound_row_value Sqlite_command::operator[](std::string_view name) {
    return {this, columns_().find(name)};
}

// The types are those that suit the current row's values, so the answer goes with that row.
std::vector<Field_definition> Sqlite_command::describe() {
    std::vector<Field_definition> fields;
    fields.reserve(std::size_t(columns_().size()));
    for (int column = 0; column < columns_().size(); ++column)
        fields.emplace_back(columns_().name(column), get_column_type(column));
    return fields;
}

std::shared_ptr<Spatial_ref> Sqlite_command::get_spatial_ref() const {
    return codec_.get_spatial_ref();
}

Sqlite_command::Reference_ptr Sqlite_command::get_output_spatial_reference() const {
    return output_reference_ ? output_reference_ : codec_.get_reference();
}

// SQLite keeps this per connection, not per statement, so read it before another command inserts.
std::int64_t Sqlite_command::get_inserted_rowid() const {
    return connection_.connection().last_insert_rowid();
}

} // namespace Vorl_runtimecore::Geodatabase
