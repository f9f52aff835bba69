/*
 * Builds a spatial reference from its text and turns an invalid argument into null; other
 * exceptions still reach the caller.
 */
#include "core/geocoding/base/spatial_reference_text.h"

#include "core/common/exception.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Geocoding {

std::shared_ptr<Geometry::Spatial_reference> spatial_reference_from_text(std::string_view text) {
    try {
        return Geometry::Spatial_reference::create(text);
    } catch (const Common::Invalid_argument_exception&) {
        return nullptr;
    }
}

} // namespace Vorl_runtimecore::Geocoding
