#pragma once

#include "core/geometry/model/envelope.h"
#include "core/geometry/references/spatial_reference.h"

#include <optional>

namespace Vorl_runtimecore::Geocoding {

// An Envelope_filter lets pass the geometries whose bounds meet a search extent. In a geographic
// system, it also looks one turn to the east and to the west.
class Envelope_filter {
public:
    Envelope_filter() = default;

    // Either may be null.
    Envelope_filter(const Geometry::Envelope* extent, const Geometry::Spatial_reference* reference);

    // Without an extent, everything passes.
    void set_envelope(const Geometry::Envelope* extent);
    bool has_envelope() const { return extent_.has_value(); }

    bool filter(const Geometry::Geometry& geometry) const;

private:
    bool geographic_ = false;
    std::optional<Geometry::Envelope_2D> extent_;
};

} // namespace Vorl_runtimecore::Geocoding
