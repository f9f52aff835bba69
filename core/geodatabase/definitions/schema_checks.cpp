/*
 * Guards changes to a table's schema and rows: some functions throw on a change that is not
 * allowed, others answer a question or convert a number for the caller. They share no state and
 * can be called in whatever order suits the caller. Each works from its arguments alone, and the
 * first rule broken decides which exception is thrown.
 */
#include "core/geodatabase/definitions/schema_checks.h"

#include "core/geodatabase/base/exceptions.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Cut towards zero; the lowest integer for what 64 bits cannot hold.
std::int64_t truncated(double value) {
    // The upper bound is exclusive because 2^63 is one past INT64_MAX, while -2^63 itself fits.
    // NaN fails the comparison and so gives INT64_MIN too; casting it directly would be undefined.
    return value >= -0x1p63 && value < 0x1p63 ? std::int64_t(value) : INT64_MIN;
}

} // namespace

void validate_field_update(const Field_definition& existing, const Field_definition& changed) {
    const Value_type type = existing.get_type();
    if (type != changed.get_type())
        throw Cannot_alter_field_type_exception("", this_library);
    if (type == Value_type::string && existing.get_width() != changed.get_width())
        throw Cannot_alter_field_width_exception("", this_library);
    // The flag rules work in one direction: a field that is not nullable may become nullable, and
    // an editable or deletable one may lose that right.
    if (existing.get_nullable() && !changed.get_nullable())
        throw Cannot_alter_field_to_nullable_exception("", this_library);
    if (!existing.get_editable() && changed.get_editable())
        throw Cannot_alter_field_to_editable_exception("", this_library);
    if (!existing.get_deletable() && changed.get_deletable())
        throw Cannot_alter_field_to_deletable_exception("", this_library);
    const auto shape_of = [](const Field_definition& field) {
        return std::tuple(field.get_shape_type(), field.get_spatial_reference_code(),
                          field.get_geometry_storage(), field.get_has_m(), field.get_has_z());
    };
    if (type == Value_type::geometry && shape_of(existing) != shape_of(changed))
        throw Cannot_alter_geometry_properties_exception("", this_library);
}

bool check_data_type_match(const Row_value& value, const Field_definition& field) {
    const Value_type type = value.get_type();
    switch (field.get_type()) {
    // Whole numbers of three widths pass for an object id, but elsewhere the match is exact: an
    // int32 value does not fit an int64 field.
    case Value_type::object_id:
        return type == Value_type::int16 || type == Value_type::int32 || type == Value_type::int64;
    case Value_type::global_id:
        return type == Value_type::guid;
    case Value_type::xml:
        return type == Value_type::string;
    default:
        return type == field.get_type();
    }
}

Row_value number_as(Value_type type, double value) {
    switch (type) {
    case Value_type::int16:
        // The second cast keeps the low 16 bits: 70000.9 is cut to 70000 and ends as 4464.
        return Row_value(std::int16_t(truncated(value)));
    case Value_type::int32:
        return Row_value(std::int32_t(truncated(value)));
    case Value_type::int64:
        return Row_value(truncated(value));
    case Value_type::float32:
        return Row_value(float(value));
    case Value_type::float64:
        return Row_value(value);
    default:
        return {};
    }
}

void if_not_editable_throw(const Table_definition& table) {
    if (!table.get_is_editable())
        throw Table_not_editable_exception(table.get_name(), this_library);
}

std::set<std::string> get_referenced_domains(const Table_definition& table) {
    std::set<std::string> domains;
    for (const Field_definition& field : table.get_fields()) {
        domains.insert(field.get_domain());
        for (const auto& [code, name] : table.get_subtypes())
            domains.insert(field.get_domain_for_subtype(code));
    }
    // Fields without a domain put the empty name in the set, so it is taken out once here.
    domains.erase("");
    return domains;
}

} // namespace Vorl_runtimecore::Geodatabase
