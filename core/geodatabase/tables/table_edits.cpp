// How a Table inserts and updates rows.

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/schema_checks.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geometry/overlay/missing_heights.h"
#include "core/sqlite_rs/functions/lookups.h"
#include "core/sqlite_rs/handles/schema_limits.h"

#include <sqlite3.h>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Small negative numbers stand for "no row" in too many places.
constexpr std::int64_t least_provisional_id = 10;

// What a GeoPackage's column admits.
Shape_form get_shape_form(Database& database, const std::string& table) {
    // A geodatabase gets the default form, with neither flag set, so the shape types of its tables
    // play no part here.
    if (database.get_database_type() != Database_type::geopackage)
        return {};
    Sqlite_rs::Connection& sql = database.get_connection_().connection();
    // The name is bound as plain data and not as an identifier, which is why it loses its quotes
    // first. The type is put in upper case because the lists below are compared letter for letter.
    auto column = sql.cached("select upper(geometry_type_name) from gpkg_geometry_columns where "
                             "table_name = ? collate nocase");
    if (!column.bind_all(unquote_name(table)).step())
        return {};
    const std::string type(column[0].text());
    constexpr std::string_view single[] = {"LINESTRING",    "POLYGON",        "CURVE",
                                           "COMPOUNDCURVE", "CIRCULARSTRING", "SURFACE",
                                           "CURVEPOLYGON"};
    constexpr std::string_view curved[] = {"CURVE",        "COMPOUNDCURVE", "SURFACE",
                                           "CURVEPOLYGON", "MULTICURVE",    "MULTISURFACE"};
    // COMPOUNDCURVE is in both lists and sets both flags, LINESTRING only asks for a single part,
    // MULTICURVE only admits curves, and a type in neither list leaves both unset.
    return {.single_part = std::ranges::find(single, type) != std::end(single),
            .curves = std::ranges::find(curved, type) != std::end(curved)};
}

// Runs an edit, and tells whether it has changed anything: other programs' triggers can drop it
// without an error. Those of a view do all the work, which SQLite counts apart.
bool run_edit(Database& database, const std::string& table, Database_command& command) {
    Sqlite_rs::Connection& sql = database.get_connection_().connection();
    // Taken before the edit, because this counter runs on for the life of the connection and also
    // includes what triggers write.
    const std::int64_t before = sql.total_changes();
    {
        // The guard spans the execution alone and is gone before the counts are read.
        const Sqlite_rs::Schema_limits::Single_edit edit(sql.schema_limits());
        command.execute();
    }
    // changes() counts the rows that the statement itself wrote, without those of its triggers.
    // One such row is proof enough, and in a geodatabase the question is not asked at all.
    if (database.get_database_type() != Database_type::geopackage || sql.changes() > 0)
        return true;
    if (sql.total_changes() == before)
        return false;
    // Here only triggers have written something. For a view that is the edit itself. For a table
    // it means that the row was dropped after a trigger had written elsewhere, say to a log, so
    // the answer is false.
    const auto source = sql.find_table(unquote_name(table));
    return source && source->kind == Sqlite_rs::Connection::Schema_table::Kind::view;
}

// Whether an insert into the table, or into the view that tracks its changes, has any effect
// besides that of the system's own triggers.
bool has_foreign_triggers(Database& database, const std::string& table, const std::string& source) {
    // Triggers on either name count unless they follow the system's naming. The source's own
    // _insert trigger must also have exactly one semicolon, that is a body of one statement: with
    // a second statement added there are two, and it counts as foreign. Temporary triggers count
    // whatever table they are on.
    return database.get_connection_()
        .connection()
        .cached(
            "select 1 from main.sqlite_master where type = 'trigger' and "
            "tbl_name collate nocase in (?1, ?2) and name not like 'st!_%!_trigger!_%' escape '!' "
            "and not (tbl_name = ?2 collate nocase and (name = ?2 || '_update' collate nocase or "
            "name = ?2 || '_delete' collate nocase or (name = ?2 || '_insert' collate nocase and "
            "length(sql) - length(replace(sql, ';', '')) = 1))) "
            "union all select 1 from temp.sqlite_master where type = 'trigger'")
        .bind_all(table, source)
        .step();
}

// When an edit was made, for people to read. Its stamp may be later than the clock.
Common::Date_time time_of_edit(Sqlite_database& connection) {
    // Without a pinned time the clock is read at each call, so insert_ asks once and uses the
    // answer for all time fields of the row.
    return connection.get_pinned_time() ? connection.get_transaction_time()
                                        : Common::Date_time::now();
}

// What an insert is given, and the columns that its statement names. A GeoPackage's columns may
// have defaults, which are for those that are not named at all. In a geodatabase all are named, and
// one statement does for every row.
struct New_row {
    // With defaults the columns start out unnamed and are marked as values arrive; without them
    // all are named from the start.
    New_row(const Table_definition& table, bool has_defaults)
        : definition(table), has_defaults(has_defaults),
          columns(table.get_fields().size(), !has_defaults) {}

    std::size_t index_of(const Field_definition* field) const {
        if (!field)
            throw Field_not_found_exception("Insert values has a non-existent field.",
                                            this_library);
        // The index is the distance from the first field, so the pointer must come from this
        // definition's own list and not from a copy of a field.
        return std::size_t(field - definition.get_fields().data());
    }

    // Only once all columns are known.
    int parameter_of(const Field_definition* field) const {
        // Parameters count from 1. With columns {true, false, true}, the field at index 2 has one
        // named column before it and gets parameter 2. Where all columns are named, its parameter
        // is 3.
        const std::size_t index = index_of(field);
        const auto end = columns.begin() + std::ptrdiff_t(index);
        return int(has_defaults ? std::count(columns.begin(), end, true) : index) + 1;
    }

    // Keeps pointers to the values, which must therefore outlive this object. An unknown name
    // throws even if the field would not have been writable.
    void take(const Row_values& values, const auto& is_writable) {
        for (const auto& [name, value] : values) {
            const Field_definition* field = definition.find_field(name);
            const std::size_t index = index_of(field);
            if (!is_writable(name))
                continue;
            // Marked before the test for null: a null that is given explicitly names its column,
            // and the unbound parameter stores null where the column's default would otherwise
            // step in.
            columns[index] = true;
            if (value.is_null())
                continue;
            given.emplace_back(field, &value);
            // A null key never gets here, so it counts as not given and insert_ sees to a new one.
            if (field->get_type() == Value_type::object_id)
                id = value.get_integer();
            has_global_id |= field->get_type() == Value_type::global_id;
        }
    }

    // Does the same for values in SQLite's own form. A global id that comes only from here does
    // not set has_global_id, so insert_ binds a new one over it.
    void take_stored(const Stored_values& values, const auto& is_writable) {
        for (const auto& [name, value] : values) {
            const Field_definition* field = definition.find_field(name);
            const std::size_t index = index_of(field);
            // A null for a field that must have a value is passed over. In a GeoPackage its column
            // then stays out of the statement, unless something else names it, and the default
            // applies.
            const bool lacks_value =
                sqlite3_value_type(value.get()) == SQLITE_NULL && !field->get_nullable();
            if (is_writable(name) && !lacks_value) {
                columns[index] = true;
                kept.emplace_back(field, value);
            }
        }
    }

    const Table_definition& definition;
    const bool has_defaults;
    std::vector<bool> columns; // in the order of the fields
    // Without the nulls, which need no binding because the command's parameters are cleared for
    // each row.
    std::vector<std::pair<const Field_definition*, const Row_value*>> given;
    std::vector<std::pair<const Field_definition*, Stored_value>> kept;
    // Empty if no id was given or if it was null.
    std::optional<std::int64_t> id;
    bool has_global_id = false;
};

} // namespace

// While this is on, stamp_after_last_upload_ leaves the transaction time alone, so edits keep the
// moment that is set here. The flag changes last, so a lookup that throws leaves it as it was.
void Table::use_last_upload_as_transaction_time(bool use) {
    Sqlite_database& connection = open_database_()->get_connection_();
    if (use)
        connection.set_last_upload_time(database_->get_last_upload_time_(
            definition_.get_name(), Difference_from::last_acknowledged_upload));
    else
        connection.clear_last_upload_time();
    use_last_upload_as_transaction_time_ = use;
}

bool Table::is_at_last_upload_() const {
    const Common::Date_time moment = open_database_()->get_last_upload_time_(
        definition_.get_name(), Difference_from::default_moment);
    // The distance counts in both directions, because the moment of the upload may also lie ahead
    // of the clock.
    return std::chrono::abs(Common::Date_time::now() - moment) < moment_separation;
}

// The upload moments are read inside the new transaction. The caller has to commit it once all its
// work has succeeded.
std::unique_ptr<Transaction> Table::start_edit_() {
    auto transaction = open_database_()->start_transaction();
    stamp_after_last_upload_();
    return transaction;
}

void Table::stamp_after_last_upload_() {
    // Without change tracking there is no upload to stay clear of, and a time that was chosen on
    // purpose must not be moved.
    if (!definition_.get_change_tracked() || use_last_upload_as_transaction_time_)
        return;
    // An upload that is still on its way will be acknowledged without this edit too.
    for (const auto moment :
         {Difference_from::last_upload, Difference_from::last_acknowledged_upload})
        database_->get_connection_().move_transaction_time_past(
            database_->get_last_upload_time_(definition_.get_name(), moment));
}

// Tells which of the caller's values are used; insert_ and update skip the others without an
// error.
bool Table::is_writable_(const std::string& field, bool import) {
    const auto system = system_fields_.find(field);
    // Relies on the order of System_field: an import may write the kinds before archive_start,
    // while that kind and those after it are refused even then. Outside an import no system field
    // is taken from the caller, and insert_ fills in user and time itself.
    if (system != system_fields_.end())
        return import && system->second < System_field::archive_start;
    return import || !get_read_only_fields_().contains(field);
}

// Writes go to the source, which may be the view that tracks changes, while the form of the shapes
// is looked up under the table's own name.
std::unique_ptr<Database_command> Table::create_write_command_() const {
    auto command = create_command_();
    command->set_table_to_write(get_source_name_());
    if (definition_.find_field(Value_type::geometry))
        command->set_shape_form(get_shape_form(*database_, definition_.get_name()));
    return command;
}

std::shared_ptr<Geometry::Geometry> Table::get_stored_shape_(std::int64_t id,
                                                             const Field_definition& field) {
    Cursor row = query({quote_name(field.get_name()),
                        quote_name(definition_.get_field_name(Value_type::object_id)) + " = " +
                            std::to_string(id)});
    // Null if there is no such row. Otherwise this is the shape as it was before the edit that is
    // being prepared.
    return row.next() ? row[0].get_geometry() : nullptr;
}

// The z of a shape that comes without any, where the field needs one.
std::optional<double> Table::get_default_height_(const Geometry::Geometry& shape,
                                                 const Field_definition& field) {
    if (!field.get_has_z() || shape.has_attribute(Geometry::Semantics::Z))
        return std::nullopt;
    // The service's default comes first. If it has none, a z that is not optional becomes 0, and
    // an optional one stays missing, which the empty result tells bind_field_.
    std::optional<double> height = read_service_definition_().default_z;
    if (!height && !is_optional_("z"))
        height = 0;
    return height;
}

// Without a z that the field has no room for, and with the m that it needs.
std::shared_ptr<Geometry::Geometry> Table::fitted_shape_(std::shared_ptr<Geometry::Geometry> shape,
                                                         const Field_definition& field) {
    using enum Geometry::Semantics;
    // Both questions are settled before the copy is made. If neither applies, the caller's own
    // object is returned, so the result must not be altered further. A missing z is left to
    // get_default_height_.
    const bool has_useless_z = shape->has_attribute(Z) && !field.get_has_z();
    const bool lacks_m = field.get_has_m() && !shape->has_attribute(M) && !is_optional_("m");
    if (has_useless_z || lacks_m)
        shape = shape->clone(); // the caller's may be shared
    if (has_useless_z)
        shape->drop_attribute(Z);
    if (lacks_m)
        shape->add_attribute(M);
    return shape;
}

// Returns the envelope of a geometry. The id is that of a row that is stored already.
Geometry::Envelope Table::bind_field_(Database_command& command, int index,
                                      const Field_definition& field, const Row_value& value,
                                      bool known_simple, std::optional<std::int64_t> id) {
    // A null passes without a check of its type, whatever the field.
    if (!value.is_null() && !check_data_type_match(value, field))
        throw Data_type_mismatch_exception(field.get_name(), this_library);
    if (value.get_type() != Value_type::geometry) {
        bind_value(command, index, value, field.get_width() != day_field_width);
        // The empty envelope says nothing about the row, so callers use the result only for a
        // geometry field.
        return {};
    }
    const auto& given = value.as<Geometry::Map_geometry>();
    auto geometry = given.get_geometry();
    std::optional<double> height;
    // A value of geometry type may still hold no geometry, and the steps below have to bear that.
    if (geometry) {
        geometry = fitted_shape_(std::move(geometry), field);
        // What is redrawn on a map has no heights, and must not cost the row its own.
        if (id && field.get_has_z() && !geometry->has_attribute(Geometry::Semantics::Z))
            geometry = Geometry::with_heights_of(geometry, get_stored_shape_(*id, field));
        // Comes after the stored heights have been taken over: a shape that has its z by now gets
        // no default, so only one that is still flat is raised to the default height.
        height = get_default_height_(*geometry, field);
    }
    // A missing z is no error if a default is about to fill it, so the check is told whether there
    // is one.
    validate_geometry_properties_(geometry, height.has_value());
    // Set for each geometry, even without a height, because insert commands are used again and the
    // height of an earlier row must not carry over.
    command.set_default_z(height);
    // Has to be worked out before the geometry is moved away in the next statement. Points have
    // dimension 0 and are exempt from the check below.
    const bool has_outline = geometry && geometry->get_dimension() > 0 && !geometry->is_empty();
    const Geometry::Envelope stored = command.bind_map_geometry(
        index, {std::move(geometry), given.get_spatial_reference()}, known_simple);
    // A ring that leads back on itself, or a line that stays on one spot, would erase the outline
    // that the row has. What a service has stored is taken as it is.
    if (!known_simple && has_outline && stored.is_empty())
        throw Common::Invalid_argument_exception(
            "The shape is empty once it is cleaned up: an area needs three corners that are not in "
            "one line, and a line needs two different points.",
            this_library);
    // The bounds of what was bound after the clean-up, which can differ from those of the shape
    // that was given.
    return stored;
}

void Table::touch_geopackage_contents_() {
    // Only a GeoPackage keeps this list of contents with the time of their last change.
    if (database_->get_database_type() != Database_type::geopackage)
        return;
    database_->get_connection_()
        .connection()
        .cached("update gpkg_contents set last_change = strftime('%Y-%m-%dT%H:%M:%fZ', 'now') "
                "where table_name = ? collate nocase")
        .bind_all(unquote_name(definition_.get_name()))
        .run();
}

// A field that is in `copied` is never bound from `values`; of a shape given in both, `values`
// only supplies the bounds for the extent.
std::int64_t Table::insert(const Row_values& values, bool import, const Stored_values& copied) {
    if_not_editable_throw(definition_);
    if (open_database_()->in_transaction()) { // a savepoint for each row would double the time
        stamp_after_last_upload_();
        return insert_(values, import, copied);
    }
    // Without a transaction of the caller's, the row gets one of its own. If insert_ throws, the
    // commit is never reached.
    const auto transaction = start_edit_();
    const std::int64_t id = insert_(values, import, copied);
    transaction->commit();
    return id;
}

// The command's parameters stand for the fields of `columns`, in the table's order.
Database_command& Table::cleared_insert_command_(const std::vector<bool>& columns) {
    // Each set of named columns needs its own statement. A geodatabase has just one set, but rows
    // of a GeoPackage that leave out different columns could add up without end. The 17th set
    // empties the whole cache and starts again, so a returned reference must not be kept across
    // another call.
    constexpr std::size_t most_commands = 16;
    auto known = insert_commands_.find(columns);
    if (known == insert_commands_.end()) {
        // Names follow the order of the fields, which parameter_of counts on.
        std::vector<std::string> names;
        for (std::size_t i = 0; i < columns.size(); ++i) {
            if (columns[i])
                names.push_back(definition_.get_fields()[i].get_name());
        }
        auto command = create_write_command_();
        command->set_fields_to_write(std::move(names));
        command->prepare(Database_command::Type::insert);
        if (insert_commands_.size() >= most_commands)
            insert_commands_.clear();
        known = insert_commands_.emplace(columns, std::move(command)).first;
    }
    // SQLite keeps bindings from one run to the next. Without this, a field that is null in this
    // row would get the value of the row before.
    known->second->clear_bindings();
    return *known->second;
}

// SQLite itself gives values only to an INTEGER PRIMARY KEY.
bool Table::has_generated_keys_() {
    // Looked up once and then remembered for the life of this table object. A geodatabase counts
    // as having them without a look.
    if (!generated_keys_)
        generated_keys_ = database_->get_database_type() != Database_type::geopackage ||
                          Sqlite_rs::find_rowid_alias(database_->get_connection_().connection(),
                                                      "main", unquote_name(definition_.get_name()));
    return *generated_keys_;
}

std::int64_t Table::generate_id_() {
    const std::string& name = definition_.get_name();
    if (database_->get_database_type() == Database_type::geopackage) {
        // An aggregate gives one row even for an empty table, where max is null and the result is
        // 0 + 1 = 1. With the ids 3 and 7 it is 8.
        Cursor next = database_->query(
            "select coalesce(max(" + quote_name(definition_.get_field_name(Value_type::object_id)) +
            "), 0) + 1 as next from " + quote_name(name));
        next.next();
        return next[0].as<std::int64_t>();
    }
    const std::int64_t id = generate_oid_for_base_table(database_, name);
    const bool provisional =
        database_->determine_if_has_local_replica_() && database_->belongs_to_replica_(name);
    // Ids in a replica are negative until then unused numbers: 25 becomes -25, while 3 is first
    // raised to 10 and becomes -10. insert_ afterwards hands the positive number back to the
    // generator.
    return provisional ? -std::max(id, least_provisional_id) : id;
}

// Collects the values, picks the command for their columns, binds them, adds keys and stamps, runs
// the command and then brings the generator, the extent and the contents up to date. It expects
// the caller to have opened the transaction.
std::int64_t Table::insert_(const Row_values& values, bool import, const Stored_values& copied) {
    New_row row(definition_, database_->get_database_type() == Database_type::geopackage);
    const Common::Date_time now = time_of_edit(database_->get_connection_());
    const auto is_writable = [&](const std::string& field) { return is_writable_(field, import); };
    row.take(values, is_writable);
    row.take_stored(copied, is_writable);
    std::optional<std::int64_t> id = row.id;
    const Field_definition* const oid_field = definition_.find_field(Value_type::object_id);
    const Field_definition* const global_id_field = definition_.find_field(Value_type::global_id);
    // Key columns are named even if no value was given, since one may be generated below. This has
    // to precede the choice of command and the calls of parameter_of, which depend on the marks.
    // An id that stays unbound is null, and SQLite then assigns one.
    for (const Field_definition* field : {oid_field, global_id_field}) {
        if (field)
            row.columns[row.index_of(field)] = true;
    }

    Database_command& command = cleared_insert_command_(row.columns);
    Geometry::Envelope envelope;
    for (const auto& [field, value] : row.given) {
        if (copied.contains(field->get_name())) {
            // The stored form is bound further down, so all that is needed of the shape here is
            // its bounds.
            if (const auto shape = value->get_geometry())
                shape->query_envelope(envelope);
            continue;
        }
        // An import counts as known to be simple, so a shape that ends up empty is accepted. No id
        // is passed, as there is no earlier row to take heights from.
        const Geometry::Envelope bounds =
            bind_field_(command, row.parameter_of(field), *field, *value, import);
        // Other fields return an empty envelope, which must not replace that of the shape.
        if (field->get_type() == Value_type::geometry)
            envelope = bounds;
    }
    for (const auto& [field, value] : row.kept)
        command.bind_stored(row.parameter_of(field), value);
    // With change tracking the id is always made here. Otherwise it is left to SQLite if the key
    // can generate itself, and read back after the insert.
    if (!id && oid_field && (definition_.get_change_tracked() || !has_generated_keys_())) {
        id = generate_id_();
        command.bind(row.parameter_of(oid_field), *id);
    }
    if (global_id_field && !row.has_global_id)
        command.bind(row.parameter_of(global_id_field), Database::create_guid());
    // An import keeps the names and times it brought along. Any other insert is stamped with the
    // current editor and one common time.
    for (const auto& [name, kind] : system_fields_) {
        if (!import && kind == System_field::user)
            command.bind(row.parameter_of(definition_.find_field(name)),
                         database_->get_editor_tracking_name_());
        else if (!import && kind == System_field::time)
            command.bind(row.parameter_of(definition_.find_field(name)), now, true);
    }

    const std::string& name = definition_.get_name();
    // Starts as false, so the insert counts as dropped unless run_edit has reported an effect.
    bool is_stored = false;
    database_->get_connection_().connection().insert_run().insert_into(
        unquote_name(name),
        [&] {
            return has_foreign_triggers(*database_, unquote_name(name),
                                        unquote_name(get_source_name_()));
        },
        [&] { is_stored = run_edit(*database_, name, command); });
    // Thrown before the generator or the extent has heard of the row.
    if (!is_stored)
        throw No_rows_affected_exception("A trigger has dropped the new row.", this_library);
    if (!id)
        id = command.get_inserted_rowid();
    // From here on the row is stored, and the rest must follow or nothing may stay. A failure ends
    // the whole transaction, including earlier rows that the caller put into it.
    try {
        // The generator deals in positive numbers, so -25 is reported as 25. The lowest 64-bit
        // integer has no positive counterpart and is raised by one before its sign is dropped.
        if (database_->get_database_type() == Database_type::geodatabase)
            database_->update_oid_generator(definition_.get_name(),
                                            std::abs(std::max(*id, -INT64_MAX)));
        include_in_extent_(envelope);
        touch_geopackage_contents_();
    } catch (...) {
        // The disk has failed, and the row cannot be taken back alone.
        if (Sqlite_rs::Connection& connection = database_->get_connection_().connection();
            connection.in_transaction())
            connection.execute("rollback");
        throw;
    }
    return *id;
}

// Whether the row, if there is one, has that id of either kind.
bool Table::has_key_(std::int64_t id, const Field_definition& key, const Row_value& value) {
    // A null or a value of the wrong type matches no key, so update refuses it.
    if (value.is_null() || !check_data_type_match(value, key))
        return false;
    if (key.get_type() == Value_type::object_id)
        return value.get_integer() == id;
    Cursor row = query(
        {quote_name(key.get_name()), quote_name(definition_.get_field_name(Value_type::object_id)) +
                                         " = " + std::to_string(id)});
    // A missing row counts as a match, so that an update of it is not refused on account of its
    // keys.
    return !row.next() || Row_value(row[0]) == value;
}

// Values that may not be written are dropped, keys may be repeated but not changed, and the
// editor's stamps are added before write_changes_ does the work. Throwing at any point leaves the
// transaction without a commit.
void Table::update(std::int64_t id, const Row_values& values) {
    if_not_editable_throw(definition_);
    const auto transaction = start_edit_();
    if (!can_update(id))
        throw Access_control_denied(
            "Feature is owned by a different user and allow others to update is false.",
            this_library);

    // Holds pointers to the values, both the caller's and the two stamps declared below.
    Changes changes;
    const bool takes_shapes = read_service_definition_().allow_geometry_updates &&
                              definition_.find_field(Value_type::geometry);
    for (const auto& [name, value] : values) {
        const Field_definition* field = definition_.find_field(name);
        // An unknown field has no type of its own, so that of the value stands in. A shape under
        // an unknown name is thus skipped where shapes are not taken, while other unknown names
        // throw below.
        const Value_type type = field ? field->get_type() : value.get_type();
        if (!is_writable_(name, false) || (type == Value_type::geometry && !takes_shapes))
            continue;
        if (!field)
            throw Field_not_found_exception(name, this_library);
        // Callers often send a whole row back, keys included. That is accepted as long as the key
        // equals the one that the row has now.
        if (type == Value_type::object_id || type == Value_type::global_id) {
            if (!has_key_(current_ids_({id}).front(), *field, value))
                throw Cannot_update_field_type_exception(name, this_library);
            continue;
        }
        changes.emplace_back(field, &value);
    }
    // Declared out here because the list keeps pointers to them until the changes are written;
    // inside the conditions they would be gone too early.
    Row_value editor;
    Row_value edit_time;
    if (const auto* field = definition_.find_field(definition_.get_editor_field())) {
        editor = database_->get_editor_tracking_name_();
        changes.emplace_back(field, &editor);
    }
    if (const auto* field = definition_.find_field(definition_.get_edit_time_field())) {
        edit_time = time_of_edit(database_->get_connection_());
        changes.emplace_back(field, &edit_time);
    }
    // Without any change no statement is run. Where the editor or the time is tracked there is
    // always one, even if no value was taken.
    if (!changes.empty())
        write_changes_(current_ids_({id}).front(), changes);
    transaction->commit();
}

// Takes the row's current id, and changes that are already filtered. Each call prepares a command
// of its own, unlike insert_.
void Table::write_changes_(std::int64_t id, const Changes& changes) {
    // A cursor would meet the row again in its new version, and an editing loop would never end.
    if (definition_.get_change_tracked())
        database_->get_connection_().set_cursors_aside(get_source_name_());
    std::vector<std::string> names;
    for (const auto& [field, value] : changes)
        names.push_back(field->get_name());
    const bool moves = std::ranges::any_of(changes, [](const auto& change) {
        return change.first->get_type() == Value_type::geometry;
    });
    // The extent has to be current before the next step compares the row with its border.
    if (moves)
        refresh_extent_();
    // Asked before the update, while the row still has its old shape; afterwards only the new one
    // could be found.
    const bool reached_border = moves && reach_border(*this, definition_.get_extent_(), {id});
    const auto command = create_write_command_();
    command->set_fields_to_write(std::move(names));
    command->prepare(Database_command::Type::update);

    Geometry::Envelope envelope;
    // Parameters follow the order of the changes, with the id last: three changes take 1 to 3, and
    // the id is 4.
    int parameter = 0;
    for (const auto& [field, value] : changes) {
        // Passing the id lets a shape without heights take those of the stored row. Shapes are not
        // taken as simple here, so one that the clean-up empties is refused.
        const Geometry::Envelope bounds =
            bind_field_(*command, ++parameter, *field, *value, false, id);
        if (field->get_type() == Value_type::geometry)
            envelope = bounds;
    }
    command->bind(++parameter, id);
    // The edit runs first. If it had no effect, only a row that exists is an error, and an id
    // without a row passes quietly.
    if (!run_edit(*database_, definition_.get_name(), *command) && exists_({id}))
        throw No_rows_affected_exception("A trigger has dropped the change.", this_library);
    // Adding the new bounds cannot make an extent smaller, so a row that lay at the border calls
    // for a fresh one, now that its new shape is stored.
    if (reached_border) {
        state_extent_anew(*this);
        extent_stamp_ = {};
    }
    include_in_extent_(envelope);
    touch_geopackage_contents_();
}

} // namespace Vorl_runtimecore::Geodatabase
