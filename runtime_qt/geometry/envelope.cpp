/*
 * Backs the rectangle with a core envelope: reading copies its box out, and each change works on
 * such a copy and puts it back whole through setBox.
 */
#include "runtime_qt/geometry/envelope.h"

#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"

namespace VorlRuntimeQt {

using Core_envelope = Core_geometry::Envelope;

Envelope::Envelope(const Box& box, const SpatialReference& reference)
    : Geometry(std::make_shared<Core_envelope>(box), reference) {}

Envelope::Envelope(const Point& center, double width, double height)
    : Envelope(center.spatialReference()) {
    // The delegated constructor has set only the reference, with an empty box; the extent comes
    // from here.
    centerAt(center, width, height);
}

Envelope::Box Envelope::box() const {
    const auto* envelope = read<Core_envelope>();
    return envelope ? envelope->get_box() : Box();
}

void Envelope::setBox(const Box& box) {
    if (auto* envelope = edit<Core_envelope>())
        envelope->set_envelope(box);
}

Point Envelope::queryCornerByVal(int index) const {
    Core_geometry::Point corner;
    if (const auto* envelope = read<Core_envelope>())
        envelope->query_corner_by_val(index, corner);
    return {corner, spatialReference()};
}

bool Envelope::intersect(const Envelope& other) {
    Box common = box();
    // The core's intersect works on `common` itself, so the box is written back whether or not the
    // two meet.
    const bool meets = common.intersect(other.box());
    setBox(common);
    return meets;
}

void Envelope::centerAt(const Point& center, double width, double height) {
    Box around;
    around.set_coords({center.x(), center.y()}, width, height);
    setBox(around);
}

void Envelope::merge(const Envelope& other) {
    Box both = box();
    both.merge(other.box());
    setBox(both);
}

} // namespace VorlRuntimeQt
