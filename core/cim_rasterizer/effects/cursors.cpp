/*
 * Feeds effects and marker placements one path at a time. Path_source pulls geometries from its
 * input when it needs them, drops those it does not accept and steps through the paths of the
 * rest. The two base cursors hand each path to process_path until it gives a result, and stay on
 * the path while `repeat_path_` is set. Drawing_limit is asked in each round, and once it refuses,
 * the output ends early as if the input were used up.
 */
#include "core/cim_rasterizer/effects/cursors.h"

#include "core/cim_rasterizer/effects/drawing_limit.h"
#include "core/geometry/base/straightened.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// Other types, such as points, get kind 0 and are refused whatever the options. An infinite or NaN
// length is refused too.
bool Path_source::accepts_(const Geometry::Geometry& geometry) const {
    const Geometry_type type = geometry.get_geometry_type();
    const unsigned kind = type == Geometry_type::GEOMETRY_POLYLINE   ? polylines
                          : type == Geometry_type::GEOMETRY_POLYGON  ? polygons
                          : type == Geometry_type::GEOMETRY_ENVELOPE ? envelopes
                                                                     : 0u;
    return (options_ & kind) && !geometry.is_empty() &&
           std::isfinite(geometry.calculate_length_2D());
}

// A hole runs the other way round than its ring, and lies within that ring's box.
std::int64_t Path_source::count_holes_() const {
    const auto* polygon = dynamic_cast<const Polygon*>(current_.get());
    if (!polygon || index_ + 1 == polygon->get_path_count())
        return 0;
    const auto box_of = [polygon](std::int64_t ring) {
        Envelope_2D box;
        polygon->query_path_envelope(ring, box);
        return box;
    };
    const Envelope_2D box = box_of(index_);
    const double area = polygon->calculate_ring_area_2D(index_);
    // Ring areas of 100, -4, -9 and 50 give the first ring two holes if both lie in its box; the
    // 50 has the same sign and starts a new ring.
    std::int64_t end = index_ + 1;
    while (end < polygon->get_path_count() && polygon->calculate_ring_area_2D(end) * area < 0 &&
           box.contains(box_of(end)))
        ++end;
    return end - index_ - 1;
}

bool Path_source::advance() {
    constexpr double curve_deviation = 0.05; // points

    // Steps over the holes that went with the last path: index 0 with two holes becomes 2, and the
    // increment below makes it 3.
    index_ += std::exchange(hole_count_, 0);
    while (!current_ || ++index_ >= current_->get_path_count()) {
        current_.reset();
        const Geometry_ptr geometry = input_ ? input_->next() : nullptr;
        if (!geometry)
            return false;
        if (!accepts_(*geometry))
            continue;
        current_ =
            to_multi_path(options_ & keep_curves
                              ? geometry
                              : Geometry::straighten_curves(geometry, curve_deviation * scale_));
        // The loop condition raises this to 0. A geometry without paths fails it at once and is
        // passed over.
        index_ = -1;
    }
    hole_count_ = options_ & with_holes ? count_holes_() : 0;
    // The cost grows with the path, so a size of 80 costs 10. A refusal ends the walk even though
    // a path is at hand.
    return Drawing_limit::spend(current_->get_path_size(index_) / 8);
}

Geometry_ptr Path_geometry_cursor::next() {
    while (Drawing_limit::spend() && (repeat_path_ || source_.advance())) {
        const Multi_path& paths = source_.get_paths();
        const std::int64_t path = source_.get_index();
        Geometry_ptr result = process_path(paths, path);
        // If the ring gives nothing, its holes are dropped with it.
        if (const std::int64_t holes = source_.get_hole_count(); result && holes > 0)
            result = process_holes(std::move(result), paths, path + 1, path + 1 + holes);
        if (result)
            return result;
    }
    return nullptr;
}

// Runs each hole through process_path like a ring of its own. If that left `repeat_path_` set, the
// next round would get the ring again and not the hole.
Geometry_ptr Path_geometry_cursor::process_holes(Geometry_ptr area, const Multi_path& paths,
                                                 std::int64_t first, std::int64_t end) {
    for (std::int64_t path = first; path < end && Drawing_limit::spend(); ++path)
        if (const Geometry_ptr hole = process_path(paths, path))
            to_multi_path(area)->add(*to_multi_path(hole), false);
    return area;
}

std::optional<Transformation_2D> Path_transformation_cursor::next() {
    while (Drawing_limit::spend() && (repeat_path_ || source_.advance()))
        if (const auto result = process_path(source_.get_paths(), source_.get_index()))
            return result;
    return {};
}

} // namespace Vorl_runtimecore::Cim_rasterizer
