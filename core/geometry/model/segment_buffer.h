#pragma once

#include "core/geometry/curves/cubic_bezier.h"
#include "core/geometry/curves/elliptic_arc.h"
#include "core/geometry/model/line.h"

#include <optional>

namespace Vorl_runtimecore::Geometry {

// Room for one segment of any kind, into which paths build the segments that they hand out.
//
// Nothing is allocated, and a curve is only constructed once one is asked for. Each kind keeps what
// it held last: whoever activates it sets the description, the ends and the shape.
class Segment_buffer {
public:
    Segment_buffer() {}
    Segment_buffer(const Segment_buffer& other) { other.copy_to(*this); }
    Segment_buffer& operator=(const Segment_buffer& other) {
        other.copy_to(*this);
        return *this;
    }
    void copy_to(Segment_buffer& destination) const;

    // The active segment, which lives as long as the buffer; null if there is none.
    Segment* get() { return active_; }
    const Segment* get() const { return active_; }

    Line* create_line() { return activate_(line_); }
    Cubic_bezier* create_cubic_bezier() {
        return activate_(cubic_bezier_ ? *cubic_bezier_ : cubic_bezier_.emplace());
    }
    Elliptic_arc* create_elliptic_arc() {
        return activate_(elliptic_arc_ ? *elliptic_arc_ : elliptic_arc_.emplace());
    }

    // Throws the invalid-argument error for a type that is no segment.
    Segment* create(Geometry_type type);

    // A copy of the active segment, or null; afterwards none is active.
    std::shared_ptr<Segment> release_segment();

private:
    template <class Kind>
    Kind* activate_(Kind& segment) {
        active_ = &segment;
        return &segment;
    }

    Segment* active_ = nullptr;
    Line line_;
    std::optional<Elliptic_arc> elliptic_arc_;
    std::optional<Cubic_bezier> cubic_bezier_;
};

} // namespace Vorl_runtimecore::Geometry
