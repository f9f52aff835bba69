#pragma once

#include <memory>
#include <string_view>

namespace Vorl_runtimecore::Geometry {
class Spatial_reference;
}

namespace Vorl_runtimecore::Geocoding {

// Null for a well-known text that cannot be read: a locator reports that only when it has no
// spatial reference from elsewhere, and needs one.
std::shared_ptr<Geometry::Spatial_reference> spatial_reference_from_text(std::string_view text);

} // namespace Vorl_runtimecore::Geocoding
