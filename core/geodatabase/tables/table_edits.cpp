// How a Table inserts and updates rows.

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/schema_checks.h"
#include "core/geodatabase/sync/change_tracking.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Small negative numbers stand for "no row" in too many places.
constexpr std::int64_t least_provisional_id = 10;

bool has_single_part_column(Database& database, const std::string& table) {
    return database.get_database_type() == Database_type::geopackage &&
           database.get_connection_()
               .connection()
               .cached("select 1 from gpkg_geometry_columns where table_name = ? collate nocase "
                       "and upper(geometry_type_name) in ('LINESTRING', 'POLYGON')")
               .bind_all(unquote_name(table))
               .step();
}

// The caller's geometry may be shared, so it is a copy that gains what the field demands.
std::shared_ptr<Geometry::Geometry> with_m_if_needed(std::shared_ptr<Geometry::Geometry> geometry,
                                                     const Field_definition& field) {
    if (geometry && field.get_has_m() && !geometry->has_attribute(Geometry::Semantics::M)) {
        geometry = geometry->clone();
        geometry->add_attribute(Geometry::Semantics::M);
    }
    return geometry;
}

} // namespace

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
    return std::chrono::abs(Common::Date_time::now() - moment) < moment_separation;
}

std::unique_ptr<Transaction> Table::start_edit_() {
    auto transaction = open_database_()->start_transaction();
    stamp_after_last_upload_();
    return transaction;
}

void Table::stamp_after_last_upload_() {
    if (!definition_.get_change_tracked() || use_last_upload_as_transaction_time_)
        return;
    // An upload that is still on its way will be acknowledged without this edit too.
    for (const auto moment :
         {Difference_from::last_upload, Difference_from::last_acknowledged_upload})
        database_->get_connection_().move_transaction_time_past(
            database_->get_last_upload_time_(definition_.get_name(), moment));
}

bool Table::is_writable_(const std::string& field, bool import) {
    const auto system = system_fields_.find(field);
    if (system != system_fields_.end())
        return import && system->second < System_field::archive_start;
    return import || !get_read_only_fields_().contains(field);
}

std::unique_ptr<Database_command> Table::create_write_command_() const {
    auto command = create_command_();
    command->set_table_to_write(get_source_name_());
    if (definition_.find_field(Value_type::geometry))
        command->set_single_part(has_single_part_column(*database_, definition_.get_name()));
    return command;
}

// Returns the envelope of a geometry.
Geometry::Envelope Table::bind_field_(Database_command& command, int index,
                                      const Field_definition& field, const Row_value& value,
                                      bool known_simple) {
    if (!value.is_null() && !check_data_type_match(value, field))
        throw Data_type_mismatch_exception(field.get_name(), this_library);
    if (value.get_type() != Value_type::geometry) {
        bind_value(command, index, value, field.get_width() != day_field_width);
        return {};
    }
    const auto& given = value.as<Geometry::Map_geometry>();
    auto geometry = with_m_if_needed(given.get_geometry(), field);
    validate_geometry_properties_(geometry);
    command.set_default_z(field.get_has_z() ? read_service_definition_().default_z : std::nullopt);
    return command.bind_map_geometry(index, {std::move(geometry), given.get_spatial_reference()},
                                     known_simple);
}

void Table::touch_geopackage_contents_() {
    if (database_->get_database_type() != Database_type::geopackage)
        return;
    database_->get_connection_()
        .connection()
        .cached("update gpkg_contents set last_change = strftime('%Y-%m-%dT%H:%M:%fZ', 'now') "
                "where table_name = ? collate nocase")
        .bind_all(unquote_name(definition_.get_name()))
        .run();
}

std::int64_t Table::insert(const Row_values& values, bool import) {
    if_not_editable_throw(definition_);
    if (open_database_()->in_transaction()) { // a savepoint for each row would double the time
        stamp_after_last_upload_();
        return insert_(values, import);
    }
    const auto transaction = start_edit_();
    const std::int64_t id = insert_(values, import);
    transaction->commit();
    return id;
}

// Parameter i + 1 is field i.
Database_command& Table::cleared_insert_command_() {
    if (!insert_command_) {
        std::vector<std::string> names;
        for (const Field_definition& field : definition_.get_fields())
            names.push_back(field.get_name());
        auto command = create_write_command_();
        command->set_fields_to_write(std::move(names));
        command->prepare(Database_command::Type::insert);
        insert_command_ = std::move(command);
    }
    insert_command_->clear_bindings();
    return *insert_command_;
}

std::int64_t Table::generate_id_() {
    const std::string& name = definition_.get_name();
    const std::int64_t id = generate_oid_for_base_table(database_, name);
    const bool provisional =
        database_->determine_if_has_local_replica_() && database_->belongs_to_replica_(name);
    return provisional ? -std::max(id, least_provisional_id) : id;
}

std::int64_t Table::insert_(const Row_values& values, bool import) {
    Database_command& command = cleared_insert_command_();
    const auto parameter_of = [&](const Field_definition* field) {
        if (!field)
            throw Field_not_found_exception("Insert values has a non-existent field.",
                                            this_library);
        return int(field - definition_.get_fields().data()) + 1;
    };

    Geometry::Envelope envelope;
    std::optional<std::int64_t> id;
    bool has_global_id = false;
    for (const auto& [name, value] : values) {
        const Field_definition* field = definition_.find_field(name);
        const int parameter = parameter_of(field);
        if (value.is_null() || !is_writable_(name, import))
            continue;
        const Geometry::Envelope bounds = bind_field_(command, parameter, *field, value, import);
        if (field->get_type() == Value_type::geometry)
            envelope = bounds;
        else if (field->get_type() == Value_type::object_id)
            id = value.get_integer();
        has_global_id |= field->get_type() == Value_type::global_id;
    }

    if (!id && definition_.get_change_tracked()) {
        id = generate_id_();
        command.bind(parameter_of(definition_.find_field(Value_type::object_id)), *id);
    }
    if (const auto* field = definition_.find_field(Value_type::global_id); field && !has_global_id)
        command.bind(parameter_of(field), Database::create_guid());
    for (const auto& [name, kind] : system_fields_) {
        if (!import && kind == System_field::user)
            command.bind(parameter_of(definition_.find_field(name)),
                         database_->get_editor_tracking_name_());
        else if (!import && kind == System_field::time)
            command.bind(parameter_of(definition_.find_field(name)),
                         database_->get_connection_().get_transaction_time(), true);
    }

    if (!envelope.is_empty() && definition_.get_extent_().is_empty())
        get_extent(); // its scan may meet a damaged shape, which must come before the row is there

    command.execute();
    if (!id)
        id = command.get_inserted_rowid();
    try {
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

void Table::update(std::int64_t id, const Row_values& values) {
    if_not_editable_throw(definition_);
    const auto transaction = start_edit_();
    if (!can_update(id))
        throw Access_control_denied(
            "Feature is owned by a different user and allow others to update is false.",
            this_library);

    Changes changes;
    const bool takes_shapes = read_service_definition_().allow_geometry_updates &&
                              definition_.find_field(Value_type::geometry);
    for (const auto& [name, value] : values) {
        const Field_definition* field = definition_.find_field(name);
        const Value_type type = field ? field->get_type() : value.get_type();
        if (!is_writable_(name, false) || (type == Value_type::geometry && !takes_shapes))
            continue;
        if (!field)
            throw Field_not_found_exception(name, this_library);
        changes.emplace_back(field, &value);
    }
    Row_value editor;
    Row_value edit_time;
    if (const auto* field = definition_.find_field(definition_.get_editor_field())) {
        editor = database_->get_editor_tracking_name_();
        changes.emplace_back(field, &editor);
    }
    if (const auto* field = definition_.find_field(definition_.get_edit_time_field())) {
        edit_time = database_->get_connection_().get_transaction_time();
        changes.emplace_back(field, &edit_time);
    }
    if (!changes.empty())
        write_changes_(current_ids_({id}).front(), changes);
    transaction->commit();
}

void Table::write_changes_(std::int64_t id, const Changes& changes) {
    // A cursor would meet the row again in its new version, and an editing loop would never end.
    if (definition_.get_change_tracked())
        database_->get_connection_().set_cursors_aside(get_source_name_());
    std::vector<std::string> names;
    for (const auto& [field, value] : changes)
        names.push_back(field->get_name());
    const auto command = create_write_command_();
    command->set_fields_to_write(std::move(names));
    command->prepare(Database_command::Type::update);

    Geometry::Envelope envelope;
    int parameter = 0;
    for (const auto& [field, value] : changes) {
        const Geometry::Envelope bounds = bind_field_(*command, ++parameter, *field, *value, false);
        if (field->get_type() == Value_type::geometry)
            envelope = bounds;
    }
    command->bind(++parameter, id);
    command->execute();
    include_in_extent_(envelope);
    touch_geopackage_contents_();
}

} // namespace Vorl_runtimecore::Geodatabase
