/*
 * Switches one pointer between in-place members, so that a copy or release has to deal with the
 * segment and never just with the pointer.
 */
#include "core/geometry/model/segment_buffer.h"

namespace Vorl_runtimecore::Geometry {

void Segment_buffer::copy_to(Segment_buffer& destination) const {
    // The pointer leads into this buffer, so the destination activates its own member of the same
    // kind and receives the contents there.
    if (active_)
        active_->copy_to(*destination.create(active_->get_geometry_type()));
    else
        destination.active_ = nullptr;
}

Segment* Segment_buffer::create(Geometry_type type) {
    switch (type) {
    case Geometry::GEOMETRY_LINE:
        return create_line();
    case Geometry::GEOMETRY_CUBIC_BEZIER:
        return create_cubic_bezier();
    case Geometry::GEOMETRY_ELLIPTIC_ARC:
        return create_elliptic_arc();
    default:
        throw_invalid_argument_exception("Segment_buffer::create");
    }
}

std::shared_ptr<Segment> Segment_buffer::release_segment() {
    const Segment* segment = std::exchange(active_, nullptr);
    if (!segment)
        return nullptr;
    if (segment == &line_)
        return std::make_shared<Line>(line_);
    // The member stays in the buffer; the caller gets a separate clone.
    return std::static_pointer_cast<Segment>(std::shared_ptr<Geometry>(segment->clone()));
}

} // namespace Vorl_runtimecore::Geometry
