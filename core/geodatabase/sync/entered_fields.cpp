#include "core/geodatabase/sync/entered_fields.h"

#include "core/geodatabase/base/change_tracking_names.h"
#include "core/geodatabase/sync/change_history.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Whether the field says who has made or last changed a row, or when.
bool is_editor_field(const Table_definition& table, const std::string& name) {
    return same_name(name, table.get_creator_field()) ||
           same_name(name, table.get_creation_time_field()) ||
           same_name(name, table.get_editor_field()) ||
           same_name(name, table.get_edit_time_field());
}

} // namespace

bool is_entered_field(const Table_definition& table, const Field_definition& field) {
    const Value_type type = field.get_type();
    return type != Value_type::object_id && type != Value_type::global_id &&
           type != Value_type::raster && !is_change_tracking_field(field.get_name()) &&
           !is_editor_field(table, field.get_name());
}

std::vector<std::string> entered_fields(const Table_definition& table,
                                        const std::vector<Field_definition>& listed) {
    std::vector<std::string> names;
    for (const Field_definition& field : table.get_fields()) {
        if (is_entered_field(table, field) && field_exists(listed, field.get_name()))
            names.push_back(field.get_name());
    }
    return names;
}

Row_values entered_values(const Table_definition& table, const Cursor& row) {
    Row_values values;
    for (const std::string& field : entered_fields(table, row.describe()))
        values.emplace(field, Row_value(row[field], {}));
    return values;
}

} // namespace Vorl_runtimecore::Geodatabase
