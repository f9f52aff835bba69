/*
 * Turns the fields of a database row into attribute variants by their stored type, so that
 * renderers can treat rows like the attributes of graphics. A number is found by way of the
 * variant, so both ways of reading a field share one mapping.
 */
#include "core/map_renderer/renderers/row_attributes.h"

#include "core/geodatabase/base/cursor.h"
#include "core/geodatabase/base/row_value.h"

namespace Vorl_runtimecore::Map_renderer {

Values::Variant to_variant(const Geodatabase::Row_value& value) {
    using Geodatabase::Value_type;
    switch (value.get_type()) {
    case Value_type::null:
        return Values::Variant::Null{};
    case Value_type::int16:
        return value.as<std::int16_t>();
    case Value_type::int32:
        return value.as<std::int32_t>();
    case Value_type::int64:
        return value.as<std::int64_t>();
    case Value_type::guid:
        return value.as<Geodatabase::Guid>();
    case Value_type::float32:
        return value.as<float>();
    case Value_type::float64:
        return value.as<double>();
    case Value_type::date:
        // A date becomes its Unix time in milliseconds as a double, wrapped to keep it apart from
        // a plain number.
        return Values::Variant::Date_wrapper{
            double(value.as<Common::Date_time>().to_unix_milliseconds())};
    case Value_type::string:
        return value.as<std::string>();
    // Unknown and not Null, so that a type without a case stays distinct from an empty field.
    default:
        return Values::Variant::Unknown{};
    }
}

Values::Variant value_of_field(const Geodatabase::Cursor& cursor, const std::string& name) {
    return to_variant(Geodatabase::Row_value(cursor[name]));
}

std::optional<double> number_of_field(const Geodatabase::Cursor& cursor, const std::string& name) {
    return value_of_field(cursor, name).number_if_any();
}

} // namespace Vorl_runtimecore::Map_renderer
