#pragma once

#include "core/geometry/model/polygon.h"
#include "core/geometry/overlay/clip_side.h"
#include "core/geometry/topology/edit_shape.h"

namespace Vorl_runtimecore::Geometry {

// The polygon case of `Clipper`. Cuts the rings side by side (Sutherland and Hodgman, "Reentrant
// polygon clipping", 1974), then removes the bridges of no width that this leaves along the box.
// An object serves one call.
class Polygon_clipper {
public:
    // The box must have an area.
    Polygon_clipper(const Polygon& source, const Envelope_2D& box) : source_(source), box_(box) {}

    std::shared_ptr<Geometry> clip(double densify_distance);

private:
    using Handle = Edit_shape::Handle;

    // Source vertices that were left out of the shape and return in the result.
    struct Gap {
        std::int64_t first, count;
    };

    // A segment along a side, between two positions that have no other between them.
    struct Step {
        int side;
        double low; // the smaller coordinate along the side
        bool rises;
        Handle vertex;
    };

    void load_ring_(std::int64_t ring);
    std::shared_ptr<Geometry> fill_gaps_(const Polygon& thinned) const;

    template <class Visitor>
    void for_each_ring_(Visitor visit);
    bool is_degenerate_(Handle ring) const;
    bool runs_along_(Handle vertex, const Clip_side& side) const;
    bool split_at_side_(Handle ring, const Clip_side& side);
    void remove_outside_(Handle ring, const Clip_side& side);

    void resolve_boundary_overlaps_();
    void split_segments_(int side, std::vector<Step>& steps);
    void remove_overlap_(Handle a, Handle b);
    void fix_paths_(const std::vector<Step>& steps);
    void densify_along_clip_extent_(double distance);

    const Polygon& source_;
    Envelope_2D box_;
    Edit_shape shape_;
    Handle geometry_ = -1;
    std::vector<Gap> gaps_;

    int gap_index_ = shape_.create_user_index();       // the gap behind a vertex
    int auxiliary_index_ = shape_.create_user_index(); // set where only overlaps needed a vertex
    int successor_index_ = shape_.create_user_index(); // of a vertex that went with an overlap
};

} // namespace Vorl_runtimecore::Geometry
