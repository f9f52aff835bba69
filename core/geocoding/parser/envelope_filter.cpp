/*
 * Decides whether a geometry's bounding box overlaps a search extent; boxes that merely touch it
 * count as well.
 */
#include "core/geocoding/parser/envelope_filter.h"

namespace Vorl_runtimecore::Geocoding {

Envelope_filter::Envelope_filter(const Geometry::Envelope* extent,
                                 const Geometry::Spatial_reference* reference)
    : geographic_(reference && reference->get_coordinate_system_type() ==
                                   Geometry::Spatial_reference::geographic) {
    set_envelope(extent);
}

void Envelope_filter::set_envelope(const Geometry::Envelope* extent) {
    extent_ = extent ? std::optional(extent->get_box()) : std::nullopt;
}

bool Envelope_filter::filter(const Geometry::Geometry& geometry) const {
    if (!extent_)
        return true;
    const Geometry::Envelope_2D box = geometry.get_envelope_2D();
    const auto meets = [&](double shift) {
        return box.xmin + shift <= extent_->xmax && box.xmax + shift >= extent_->xmin &&
               box.ymin <= extent_->ymax && box.ymax >= extent_->ymin;
    };
    // Longitudes repeat every 360 degrees: with an extent from 170 to 190, a box from -175 to -172
    // misses as it stands, but meets it as 185 to 188.
    return meets(0) || (geographic_ && (meets(-360) || meets(360)));
}

} // namespace Vorl_runtimecore::Geocoding
