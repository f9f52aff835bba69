/*
 * Passes parameters and search geometries on to the prepared command. Row values go through the
 * free `bind_value`, which picks the overload by the type the value has at run time; the searches
 * by envelope and by intersection set their relation first and then share `bind_search_geometry`.
 */
#include "core/geodatabase/base/binding.h"

#include "core/geodatabase/base/exceptions.h"

namespace Vorl_runtimecore::Geodatabase {

void Binding::bind_geometry(int index, const Geometry_ptr& geometry) {
    command_->bind_geometry(index, geometry, false);
}

void Binding::bind_map_geometry(int index, const Geometry::Map_geometry& geometry) {
    command_->bind_map_geometry(index, geometry, false);
}

void Binding::bind_value(int index, const Row_value& value) {
    // The qualification is needed, because the member of the same name hides the free function.
    // Dates are bound with their time, the default.
    Geodatabase::bind_value(*command_, index, value);
}

void Binding::bind_search_geometry(Geometry_ptr geometry,
                                   const Database_command::Reference_ptr& reference) {
    command_->set_search_geometry(std::move(geometry), reference);
}

void Binding::bind_search_envelope(std::shared_ptr<Geometry::Envelope> envelope) {
    // Replaces the relation that the command had, which `bind_search_geometry` alone would keep.
    command_->set_spatial_relation(Spatial_operator::envelope_intersects, {});
    bind_search_geometry(std::move(envelope));
}

void Binding::bind_intersects(Geometry_ptr geometry) {
    command_->set_spatial_relation(Spatial_operator::intersects, {});
    bind_search_geometry(std::move(geometry));
}

void Binding::bind_search_point(const std::shared_ptr<Geometry::Point>&, int) {
    throw Common::Not_implemented_exception("", this_library);
}

// Integers of the three widths are bound as one type, and a float is widened to double, which is
// exact.
void bind_value(Database_command& command, int index, const Row_value& value, bool with_time) {
    switch (value.get_type()) {
    case Value_type::int16:
    case Value_type::int32:
    case Value_type::int64:
        return command.bind(index, value.get_integer());
    case Value_type::guid:
        return command.bind(index, value.as<Guid>());
    case Value_type::float32:
        return command.bind(index, double(value.as<float>()));
    case Value_type::float64:
        return command.bind(index, value.as<double>());
    case Value_type::date:
        return command.bind(index, value.as<Common::Date_time>(), with_time);
    case Value_type::string:
        return command.bind(index, value.as<std::string>());
    case Value_type::blob:
        return command.bind(index, value.as<Blob>());
    case Value_type::geometry:
        command.bind_map_geometry(index, value.as<Geometry::Map_geometry>(), false);
        return;
    // Null ends up here, but so does a type without a case above: it is bound as NULL, with no
    // error.
    default:
        return command.bind_null(index);
    }
}

} // namespace Vorl_runtimecore::Geodatabase
