#pragma once

#include "core/geometry/model/geometry.h"

namespace Vorl_runtimecore::Geometry {

class Spatial_reference;

// A Neighbourhood lays other geometries beside one, for the relations between them. Where the world
// repeats from east to west, one place has many x, and the edge of the world parts what belongs
// together: a zone that ends at 180° touches one that begins at -180°.
//
// `reference` is that of all of them; null, or one whose world does not repeat, leaves each
// geometry as it is.
class Neighbourhood {
public:
    using Geometry_ptr = std::shared_ptr<Geometry>;

    Neighbourhood() = default;
    Neighbourhood(Geometry_ptr geometry, std::shared_ptr<Spatial_reference> reference);

    // In one piece, which may reach out beyond the edge of the world, but is not wider than that.
    const Geometry_ptr& geometry() const { return geometry_; }

    // The copy of `other` that lies beside `geometry()`, or `other` itself if that does.
    Geometry_ptr beside(const Geometry_ptr& other) const;

    // 0 where it does not repeat.
    double world_width() const { return world_.is_empty() ? 0 : world_.get_width(); }

private:
    Geometry_ptr in_one_piece_(const Geometry_ptr& geometry) const;
    Geometry_ptr folded_(const Geometry_ptr& geometry, double west) const;

    Geometry_ptr geometry_;
    std::shared_ptr<Spatial_reference> reference_;
    Envelope_2D world_;
    double west_ = 0; // of the world around the geometry
    bool reaches_edge_ = false;
};

} // namespace Vorl_runtimecore::Geometry
