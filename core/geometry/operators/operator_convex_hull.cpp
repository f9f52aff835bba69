/*
 * Builds convex hulls, either one for each geometry or one for all. The first kind asks
 * `is_convex_` and hands back what passes; the rest is converted, joined into a line or given to
 * `Convex_hull`. The merging cursor instead feeds its whole input to a single `Convex_hull` on the
 * first call of `next` and has nothing more to give after that.
 */
#include "core/geometry/operators/operator_convex_hull.h"

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/operators/convex_hull.h"

namespace Vorl_runtimecore::Geometry {
namespace {

bool is_convex_(const Geometry& geometry, Progress_tracker* tracker) {
    const Geometry_type type = geometry.get_geometry_type();
    // Points and envelopes are convex as they stand. Segments answer false, which sends them on to
    // be converted into polylines.
    if (geometry.is_empty() || !Geometry::is_multi_vertex(type))
        return !Geometry::is_segment(type);
    if (type == Geometry::GEOMETRY_MULTI_POINT)
        return geometry.get_impl_()->get_point_count() == 1;
    const auto& paths = static_cast<const Multi_path&>(geometry);
    if (paths.get_path_count() != 1)
        return false;
    // A line of two vertices cannot bend, so only rings need the test of their turns.
    return type == Geometry::GEOMETRY_POLYLINE ? paths.get_point_count() < 3
                                               : Convex_hull::is_path_convex(paths, 0, tracker);
}

std::shared_ptr<Geometry> calculate_convex_hull_(const std::shared_ptr<Geometry>& geometry,
                                                 Progress_tracker* tracker) {
    if (is_convex_(*geometry, tracker))
        return geometry;
    if (Geometry::is_segment(geometry->get_geometry_type()))
        return Internal_utils::convert_geometry(geometry);
    // The cast holds because points and envelopes have left through `is_convex_`, and segments
    // just above.
    const auto& vertices = static_cast<const Multi_vertex_geometry&>(*geometry);
    if (vertices.get_dimension() > 0 || vertices.get_point_count() != 2)
        return Convex_hull::construct(vertices);

    // Two points span no area, so they are joined by a line. It is made with the input's
    // description and from whole points, not bare coordinates, to keep their attributes.
    const auto line = std::make_shared<Polyline>(vertices.get_description());
    Point end;
    vertices.get_point_by_val(0, end);
    line->start_path(end);
    vertices.get_point_by_val(1, end);
    line->line_to(end);
    return line;
}

class Operator_convex_hull_cursor final : public Mapping_cursor {
public:
    Operator_convex_hull_cursor(std::shared_ptr<Geometry_cursor> input, Progress_tracker* tracker)
        : Mapping_cursor(std::move(input)), tracker_(tracker) {}

private:
    std::shared_ptr<Geometry> map_(const std::shared_ptr<Geometry>& geometry) override {
        return calculate_convex_hull_(geometry, &tracker_);
    }

    Progress_tracker tracker_;
};

class Merging_convex_hull_cursor final : public Geometry_cursor {
public:
    explicit Merging_convex_hull_cursor(std::shared_ptr<Geometry_cursor> input)
        : input_(std::move(input)) {}

    std::shared_ptr<Geometry> next() override {
        // Moving the member out leaves it null, so a second call ends the cursor, even if the
        // first one threw while reading. The input is released on return.
        const std::shared_ptr<Geometry_cursor> input = std::move(input_);
        if (!input)
            return nullptr;
        Convex_hull hull;
        while (const std::shared_ptr<Geometry> geometry = input->next())
            hull.add_geometry(*geometry);
        return hull.get_bounding_geometry();
    }
    std::int64_t get_geometry_ID() const override { return -1; }

private:
    std::shared_ptr<Geometry_cursor> input_; // null once it is read
};

} // namespace

std::shared_ptr<Geometry_cursor>
Operator_convex_hull_local::execute(std::shared_ptr<Geometry_cursor> input, bool merge,
                                    Progress_tracker* tracker) const {
    // Has to come first: the merging cursor takes a null input for one already read and would end
    // without an error.
    if (!input)
        throw_invalid_argument_exception();
    if (merge)
        return std::make_shared<Merging_convex_hull_cursor>(std::move(input));
    return std::make_shared<Operator_convex_hull_cursor>(std::move(input), tracker);
}

std::shared_ptr<Geometry>
Operator_convex_hull_local::execute(const std::shared_ptr<Geometry>& geometry,
                                    Progress_tracker* tracker) const {
    if (!geometry)
        throw_invalid_argument_exception();
    return calculate_convex_hull_(geometry, tracker);
}

bool Operator_convex_hull_local::is_convex(const Geometry& geometry,
                                           Progress_tracker* tracker) const {
    return is_convex_(geometry, tracker);
}

} // namespace Vorl_runtimecore::Geometry
