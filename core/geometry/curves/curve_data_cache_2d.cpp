/*
 * Keeps shared derived data for Béziers and elliptic arcs under a key made of the bits of their
 * geometry. A list holds the entries in order of use and a hash map points into it, so a lookup
 * moves its entry to the back and trimming takes from the front. One mutex guards both containers,
 * which must change together; the private find_ and trim_ expect it to be held already.
 */
#include "core/geometry/curves/curve_data_cache_2d.h"

#include "core/geometry/curves/cubic_bezier.h"
#include "core/geometry/curves/elliptic_arc.h"

namespace Vorl_runtimecore::Geometry {

Curve_data_cache_2d* Curve_data_cache_2d::get_instance() {
    static auto* const instance = new Curve_data_cache_2d;
    return instance;
}

std::size_t Curve_data_cache_2d::Hasher::operator()(const Key& key) const noexcept {
    std::uint64_t hash = 0;
    // The rotation makes the order of the words count, so a curve and its reverse generally hash
    // differently.
    for (const std::uint64_t word : key)
        hash = (std::rotl(hash, 27) ^ word) * 0x9E3779B97F4A7C15;
    return hash;
}

Curve_data_cache_2d::Key Curve_data_cache_2d::key_of_(const Segment& curve) {
    const auto key = [&curve](auto... parameters) {
        const Point_2D start = curve.get_start_xy(), end = curve.get_end_xy();
        // The type keeps a Bézier and an arc with the same eight numbers apart, which matters
        // because the stored values carry no type.
        return Key{std::uint64_t(curve.get_geometry_type()),
                   canonical_bits(start.x),
                   canonical_bits(start.y),
                   canonical_bits(end.x),
                   canonical_bits(end.y),
                   canonical_bits(parameters)...};
    };
    if (curve.get_geometry_type() == Geometry::GEOMETRY_CUBIC_BEZIER) {
        const auto points = static_cast<const Cubic_bezier&>(curve).get_points();
        return key(points[1].x, points[1].y, points[2].x, points[2].y);
    }
    if (curve.get_geometry_type() != Geometry::GEOMETRY_ELLIPTIC_ARC)
        throw_internal_error_exception();
    // The start, the middle and the sweep leave an ellipse of a given ratio no freedom.
    const Elliptic_arc::Shape& shape = static_cast<const Elliptic_arc&>(curve).get_shape();
    return key(shape.middle_point.x, shape.middle_point.y, shape.sweep_angle, shape.axis_ratio);
}

// A miss leaves `value` alone: add_value relies on that to keep the caller's data, and find_value
// clears it beforehand.
bool Curve_data_cache_2d::find_(const Key& key, Value& value) {
    const auto found = positions_.find(key);
    if (found == positions_.end())
        return false;
    // Splicing relinks the node without moving it, so the iterators in the map stay valid.
    entries_.splice(entries_.end(), entries_, found->second);
    value = found->second->value;
    return true;
}

bool Curve_data_cache_2d::find_value(const Segment& curve, Value& value) {
    const Key key = key_of_(curve);
    value = nullptr;
    const std::lock_guard lock(mutex_);
    return find_(key, value);
}

bool Curve_data_cache_2d::add_value(const Segment& curve, Value& value) {
    // Building the node before locking keeps its allocation outside the lock; if it proves
    // redundant, it is also destroyed after the unlock.
    std::list<Entry> added{{key_of_(curve), value}};
    const std::lock_guard lock(mutex_);
    // Trimming comes before the insertion, so the new entry can't be dropped at once.
    trim_();
    if (find_(added.front().key, value))
        return true;
    positions_.emplace(added.front().key, added.begin());
    entries_.splice(entries_.end(), added);
    return false;
}

void Curve_data_cache_2d::trim_excess() {
    const std::lock_guard lock(mutex_);
    trim_();
}

void Curve_data_cache_2d::trim_() {
    // A negative count would become huge as an unsigned size, hence the floor of 0.
    const std::size_t live =
        std::max<std::int64_t>(st_total_curve_count.load(std::memory_order_relaxed), 0);
    // The margin avoids trimming on each addition: with 100 live curves, 120 entries may stay, and
    // the 121st brings the next trim down to 100.
    if (double(entries_.size()) <= 1.1 * double(live) + 10)
        return;
    // The map entry goes first, since its key is read from the list node that is then removed.
    for (; entries_.size() > live; entries_.pop_front())
        positions_.erase(entries_.front().key);
}

} // namespace Vorl_runtimecore::Geometry
