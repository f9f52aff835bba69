/*
 * Tells by type and name which fields of a table hold what people enter, and compares a table with
 * another list of fields on the strength of that one test. The lists keep the order of the fields
 * that are walked, and two of them feed a single line of text. Reading a row's values goes through
 * the same comparison, so a cursor is asked only for fields that it has.
 */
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

std::vector<std::string> fields_given_up(const Table_definition& table,
                                         const std::vector<Field_definition>& listed) {
    std::vector<std::string> names;
    for (const Field_definition& field : table.get_fields()) {
        // With editable text fields A and B in the table and A and C listed, this gives B, and
        // new_fields gives C. A renamed field thus shows up once in each list.
        if (is_entered_field(table, field) && field.get_editable() &&
            field.get_type() != Value_type::geometry && !field_exists(listed, field.get_name()))
            names.push_back(field.get_name());
    }
    return names;
}

std::vector<std::string> new_fields(const Table_definition& table,
                                    const std::vector<Field_definition>& listed) {
    std::vector<std::string> names;
    for (const Field_definition& field : listed) {
        // The names of the editor fields come from this table, though the fields walked are the
        // others'.
        if (is_entered_field(table, field) && field.get_editable() &&
            field.get_type() != Value_type::geometry &&
            !field_exists(table.get_fields(), field.get_name()))
            names.push_back(field.get_name());
    }
    return names;
}

std::string changes_of_fields(const Table_definition& table,
                              const std::vector<Field_definition>& listed) {
    std::string changes;
    const auto add = [&](const std::string& field, const char* change) {
        // The table's name goes before the first change only: for Roads with A new and B given up,
        // the text is "Roads: A is new, B is gone".
        changes += (changes.empty() ? table.get_name() + ": " : ", ") + field + change;
    };
    for (const std::string& field : new_fields(table, listed))
        add(field, " is new");
    for (const std::string& field : fields_given_up(table, listed))
        add(field, " is gone");
    return changes;
}

Row_values entered_values(const Table_definition& table, const Cursor& row) {
    Row_values values;
    for (const std::string& field : entered_fields(table, row.describe()))
        values.emplace(field, Row_value(row[field], {}));
    return values;
}

} // namespace Vorl_runtimecore::Geodatabase
