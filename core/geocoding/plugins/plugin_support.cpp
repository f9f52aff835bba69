#include "core/geocoding/plugins/plugin_support.h"

#include "core/common/string_utils.h"
#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/base/wide_text.h"
#include "core/geocoding/plugins/reprojector.h"
#include "core/geometry/model/multi_path.h"

#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

void throw_wrong_argument() {
    throw Common::Internal_error_exception("", Common::Library::geocoding);
}

void throw_wrong_setting() {
    throw Invalid_locator_properties_exception("", Common::Library::geocoding);
}

std::shared_ptr<Geometry::Spatial_reference> locator_spatial_reference(Property_set& settings) {
    Variant value;
    if (settings.get_property("Locator.SpatialReference", value) && value.spatial_reference())
        return value.spatial_reference();
    return create_default_spatial_reference();
}

std::size_t position_of_field(const Field_positions& fields, std::wstring_view name) {
    const auto found = fields.find(to_utf8(name));
    if (name.empty() || found == fields.end())
        throw_wrong_setting();
    return found->second;
}

Variant argument(Value_buffer* parameters, std::size_t index) {
    if (!parameters)
        throw std::out_of_range("Field index is out of range");
    Variant value;
    parameters->get_value(index, value);
    return value;
}

Candidate& as_candidate(const Variant& value) {
    if (!value.candidate())
        throw_wrong_argument();
    return *value.candidate();
}

const Geometry::Point& as_point(const Geometry::Geometry* geometry) {
    if (!geometry || geometry->get_geometry_type() != Geometry::Geometry::GEOMETRY_POINT)
        throw_wrong_argument();
    return static_cast<const Geometry::Point&>(*geometry);
}

const Geometry::Multi_path& as_multi_path(const Geometry::Geometry* geometry) {
    if (!geometry || !Geometry::Geometry::is_multi_path(geometry->get_geometry_type()))
        throw_wrong_argument();
    return static_cast<const Geometry::Multi_path&>(*geometry);
}

std::shared_ptr<Geometry::Geometry> geometry_of_record(const Candidate& candidate) {
    std::shared_ptr<Geometry::Geometry> geometry;
    if (const auto record = candidate.get_record())
        record->get_geometry(geometry);
    return geometry;
}

std::shared_ptr<Candidate> new_candidate_at(const Geometry::Point& point) {
    auto candidate = std::make_shared<Candidate>();
    candidate->set_geometry(std::make_shared<Geometry::Point>(point));
    return candidate;
}

std::wstring format_number(double value, int digits) {
    std::string text;
    Common::String_utils::append_double(value, digits, text);
    return to_wide(text);
}

} // namespace Vorl_runtimecore::Geocoding
