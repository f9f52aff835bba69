#include "core/geodatabase/sync/row_copier.h"

#include "core/geodatabase/sync/change_history.h"

namespace Vorl_runtimecore::Geodatabase {

Row_copier::Row_copier(Table& target, const Cursor& source, Mode mode)
    : target_(target), command_(target.create_command_()) {
    const std::vector<Field_definition> offered = source.describe();
    std::vector<std::string> names;
    for (const Field_definition& field : target.describe().get_fields()) {
        if (field.get_type() == Value_type::object_id || field.get_type() == Value_type::raster ||
            !field_exists(offered, field.get_name()))
            continue;
        names.push_back(field.get_name());
        columns_.push_back({source[field.get_name()], field.get_type()});
    }
    if (mode == Mode::insert)
        names.push_back(target.describe().get_field_name(Value_type::object_id));
    command_->set_table_to_write(target.get_source_name_());
    command_->set_fields_to_write(std::move(names));
    command_->prepare(mode == Mode::insert ? Database_command::Type::insert
                                           : Database_command::Type::update);
}

void Row_copier::copy_row(std::int64_t object_id) {
    int index = 0;
    for (const Column& column : columns_)
        copy_field_value_(column, ++index);
    command_->bind(++index, object_id);
    command_->execute();
}

void Row_copier::copy_field_value_(const Column& column, int index) {
    const Bound_row_value& value = column.value;
    if (value.is_null())
        return command_->bind_null(index);
    switch (column.type) {
    case Value_type::int16:
    case Value_type::int32:
    case Value_type::int64:
        return command_->bind(index, value.as<std::int64_t>());
    case Value_type::float32:
        return command_->bind(index, double(value.as<float>()));
    case Value_type::float64:
        return command_->bind(index, value.as<double>());
    case Value_type::guid:
    case Value_type::global_id:
        return command_->bind(index, value.as<Guid>());
    case Value_type::date:
        return command_->bind(index, value.as<Common::Date_time>(), true);
    case Value_type::string:
    case Value_type::xml:
        return command_->bind(index, std::string_view(value.as<std::string>()));
    case Value_type::blob:
        return command_->bind(index, value.as<Blob>());
    case Value_type::geometry: // was simplified when it was first stored
        return extent_.merge(command_->bind_geometry(index, value.get_geometry(), true));
    default:
        return bind_value(*command_, index, Row_value(value));
    }
}

} // namespace Vorl_runtimecore::Geodatabase
