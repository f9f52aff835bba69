// What a Table checks before an edit: the values, the geometry and whose row it is.

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/schema_checks.h"
#include "core/geodatabase/tables/domain_schema.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

using Finding = Table::Field_error::Error_code;

// The code of the row's subtype, unless there is a finding about it.
std::optional<std::int32_t> extract_subtype_info(const Row_values& values,
                                                 const Table_definition& table,
                                                 std::vector<Table::Field_error>& findings) {
    // Without subtypes there is neither a code nor a finding, and fields use their general
    // domains. With them, an empty result means that one finding was added.
    if (!table.get_subtypes_enabled())
        return std::nullopt;
    const std::string& field = table.get_subtype_field();
    const auto given = values.find(field);
    if (given == values.end() || given->second.is_null()) {
        findings.emplace_back(field, Finding::null_value);
    } else if (given->second.get_type() > Value_type::int64) {
        findings.emplace_back(field, Finding::type_mismatch);
    } else {
        const std::int64_t code = given->second.get_integer();
        // The range is tested before the cast. Otherwise 4294967297 would be cut down to 1 and
        // could pass as subtype 1.
        if (std::in_range<std::int32_t>(code) && table.get_subtype_exists(std::int32_t(code)))
            return std::int32_t(code);
        findings.emplace_back(field, Finding::invalid_value);
    }
    return std::nullopt;
}

// Stops at the first finding, from null through type to domain. Null is judged by the field alone
// and never reaches the domain.
std::optional<Finding> check_value(Database& database, const Field_definition& field,
                                   const Row_value& value, std::optional<std::int32_t> subtype) {
    if (value.is_null())
        return field.get_nullable() ? std::nullopt : std::optional(Finding::null_value);
    if (!check_data_type_match(value, field))
        return Finding::type_mismatch;
    // A valid subtype selects its own domain for the field; without one the field's general domain
    // applies.
    const std::string domain =
        subtype ? field.get_domain_for_subtype(*subtype) : field.get_domain();
    const auto known = domain.empty()
                           ? nullptr
                           : Details::Domain_schema::find(database.shared_from_this(), domain);
    // A domain judges only values of its own field type. No domain, or one that is not found, sets
    // no limit.
    if (known && known->get_field_type() == value.get_type() && !known->is_valid(value))
        return Finding::invalid_value;
    return std::nullopt;
}

} // namespace

std::vector<Table::Field_error> Table::validate_for_insert(const Row_values& values) {
    return validate_(values, true);
}

std::vector<Table::Field_error> Table::validate_for_update(const Row_values& values) {
    return validate_(values, false);
}

std::vector<Table::Field_error> Table::validate_(const Row_values& values, bool for_insert) {
    std::vector<Field_error> findings;
    // Comes first because the subtype decides which domains the fields are checked against.
    const auto subtype = extract_subtype_info(values, definition_, findings);
    // Stands in for a missing value and must outlive the loop, which refers to it.
    const Row_value nothing;
    for (const Field_definition& field : definition_.get_fields()) {
        const auto given = values.find(field.get_name());
        const Row_value& value = given == values.end() ? nothing : given->second;
        const bool generated =
            field.get_type() == Value_type::object_id || field.get_type() == Value_type::global_id;
        // An insert treats a missing field as null, so a missing required field is a finding,
        // except for object and global ids that are left to be generated. An update checks only
        // what is given: a missing required field keeps its stored value.
        const bool left_alone = for_insert ? generated && value.is_null() : given == values.end();
        // The subtype field has been dealt with by extract_subtype_info, and checking it again
        // could report it twice.
        if (left_alone || same_name(field.get_name(), definition_.get_subtype_field()))
            continue;
        if (const auto finding = check_value(*open_database_(), field, value, subtype))
            findings.emplace_back(field.get_name(), *finding);
    }
    // The loop above goes through the table's fields, so names that the table does not have only
    // show up here.
    for (const auto& [name, value] : values) {
        if (!definition_.find_field(name))
            findings.emplace_back(name, Finding::unknown_field);
    }
    return findings;
}

// A GeoPackage can leave it to each shape whether it has "z" or "m" values.
bool Table::is_optional_(const char* dimension) const {
    // In gpkg_geometry_columns, 0 prohibits the dimension, 1 demands it and 2 leaves it open. The
    // argument becomes a column name in the SQL text and cannot be bound, so it must be exactly
    // "z" or "m".
    return database_->get_database_type() == Database_type::geopackage &&
           database_->get_connection_()
               .connection()
               .cached("select 1 from gpkg_geometry_columns where table_name = ? collate nocase "
                       "and " +
                       std::string(dimension) + " = 2")
               .bind_all(unquote_name(definition_.get_name()))
               .step();
}

// Throws at the first mismatch. A table without a geometry field is refused even when the geometry
// is null; with such a field, a null geometry passes. The flag gets_z excuses a missing z, but not
// a missing m.
void Table::validate_geometry_properties_(const std::shared_ptr<Geometry::Geometry>& geometry,
                                          bool gets_z) {
    const Field_definition* field = definition_.find_field(Value_type::geometry);
    if (!field)
        throw Field_not_found_exception("", this_library);
    if (!geometry)
        return;
    const bool has_z = geometry->has_attribute(Geometry::Semantics::Z);
    const bool has_m = geometry->has_attribute(Geometry::Semantics::M);
    if (field->get_has_z() && !has_z && !gets_z && !is_optional_("z"))
        throw Shape_requires_z_exception("", this_library);
    if (field->get_has_m() && !has_m && !is_optional_("m"))
        throw Shape_requires_m_exception("", this_library);
    if (has_z && !field->get_has_z())
        throw Shape_no_z_exception("", this_library);
    if (has_m && !field->get_has_m())
        throw Shape_no_m_exception("", this_library);
    // A GeoPackage's column may be for geometries of any type.
    if (field->get_shape_type() != Geometry::Geometry::GEOMETRY_UNKNOWN &&
        field->get_shape_type() != geometry->get_geometry_type())
        throw Shape_wrong_type_exception("", this_library);
}

bool Table::can_update(std::int64_t id) {
    // If the service lets others update, the query for the row's creator is not run.
    return read_service_definition_().allow_others_to_update || is_users_({id});
}

bool Table::can_delete(std::int64_t id) {
    return can_delete_({id});
}

// Takes several ids at once, and a single row of somebody else's is enough to refuse them all.
bool Table::can_delete_(const Ids& ids) {
    return read_service_definition_().allow_others_to_delete || is_users_(ids);
}

// Whether there is any of these rows. The ids are the present ones.
bool Table::exists_(const Ids& ids) {
    auto row = open_database_()->create_database_command_();
    // The placeholders for the ids are part of the SQL text, so setup_bind_rows comes before
    // prepare and the values are bound after it.
    row->set_sql("select 1 from " + get_source_name_() + " where " +
                 quote_name(definition_.get_field_name(Value_type::object_id)) + " in " +
                 row->setup_bind_rows() + " limit 1");
    row->prepare(Database_command::Type::select);
    row->bind_rows(ids);
    return row->next();
}

// Whether there are such rows, and each was made by the user or by nobody in particular.
bool Table::is_users_(const Ids& ids) {
    // Returns true without a query, even if no such row exists.
    if (definition_.get_creator_field().empty() || use_last_upload_as_transaction_time_)
        return true;
    const std::string creator = qualify("t", definition_.get_creator_field());
    auto owned = open_database_()->create_database_command_();
    // Each row yields 1 or 0 and min finds the worst: one own row and one of another user give 0,
    // so false. A null creator makes the comparison null, which min would skip; ifnull turns it
    // into 0.
    owned->set_sql("select min(ifnull(" + creator + " = ? collate nocase or " + creator +
                   " in (?, ''), 0)) from " + get_source_name_() + " t where " +
                   qualify("t", definition_.get_field_name(Value_type::object_id)) + " in " +
                   owned->setup_bind_rows());
    owned->prepare(Database_command::Type::select);
    owned->bind(1, database_->get_editor_tracking_name_());
    owned->bind(2, anonymous_editor);
    owned->bind_rows(current_ids_(ids));
    // Over no rows min gives null, so ids that match nothing give false.
    return owned->next() && !owned->is_null(0) && owned->get_as_int64(0) != 0;
}

} // namespace Vorl_runtimecore::Geodatabase
