/*
 * Turns the shape and the symbol of a feature into what the label engine has to know of them. A
 * shape is broken into points, paths or rings, each part is moved into the central world, and only
 * then is it tested against the view. Lines lose the vertices that are too close to see on the
 * way, while points and rings keep theirs. A symbol is measured once, and the result can be
 * written to as many records as use it.
 */
#include "core/map_renderer/labels/label_features.h"

#include "core/cim_rasterizer/model/is_invisible.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/labeling/layout/footprint.h"
#include "core/map_renderer/view/support.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Leaves out the vertices that lie no farther than that from the last one before them that stays.
void thin(std::vector<Geometry::Point_2D>& path, double distance) {
    // The path must not be empty. Its end is copied now, as the loop moves the vertices that stay
    // to the front and resize() cuts off the rest.
    const Geometry::Point_2D end = path.back();
    // The first vertex always stays. With a distance of 1, the x values 0, 0.5, 1.2, 1.9 and 2
    // leave 0 and 1.2, and then the end, 2, is put back. So the last step may be shorter than the
    // distance.
    std::size_t count = 1;
    for (const Geometry::Point_2D point : path)
        if (Geometry::Point_2D::sqr_distance(point, path[count - 1]) > distance * distance)
            path[count++] = point;
    path.resize(count);
    // A closed path that shrinks to its first vertex already ends at the right place, but gets it
    // twice, so that a path has at least two points.
    if (path.size() == 1 || path.back() != end)
        path.push_back(end);
}

// The paths of a line keep what can be seen at that resolution.
void add_label_parts(Labeling::Feature_data_2D_& record, const Geometry::Geometry& geometry,
                     double units_per_pixel) {
    using enum Labeling::Label_feature_type;
    record.set_type(geometry.get_dimension() == 0   ? feature_point
                    : geometry.get_dimension() == 1 ? feature_line
                                                    : feature_polygon);
    if (const auto* point = dynamic_cast<const Geometry::Point*>(&geometry)) {
        record.add_point(point->get_xy());
    } else if (const auto* points = dynamic_cast<const Geometry::Multi_point*>(&geometry)) {
        for (std::int64_t i = 0; i < points->get_point_count(); ++i)
            record.add_point(points->get_xy(i));
    } else if (const auto* paths = dynamic_cast<const Geometry::Multi_path*>(&geometry)) {
        for (std::int64_t path = 0; path < paths->get_path_count(); ++path) {
            const std::int64_t start = paths->get_path_start(path);
            const std::int64_t count = paths->get_path_end(path) - start;
            if (count < 2 || paths->has_non_linear_segments(path))
                continue;
            if (geometry.get_dimension() != 1) {
                // Rings are written straight into the record's own storage, without thinning.
                paths->query_coordinates(record.get_new_begin(count), count, start, start + count);
                continue;
            }
            std::vector<Geometry::Point_2D> points(count);
            paths->query_coordinates(points.data(), count, start, start + count);
            // Half a pixel is the limit: at 10 units per pixel, vertices within 5 units of the
            // last kept one go.
            thin(points, units_per_pixel / 2);
            points.shrink_to_fit();
            record.add_geometry(std::move(points));
            record.set_resolution(units_per_pixel);
        }
    }
}

// Returns the box of the part as it then lies.
Geometry::Envelope_2D move_to_central_world(Labeling::Points& part, double wrap_width) {
    Geometry::Envelope_2D box;
    box.set_from_points(part.points());
    // The whole part moves by one shift, chosen from the centre of its box, so a part that lies
    // across the edge of the world is not torn.
    if (const double shift = Labeling::shift_to_central_world(box.get_center().x, wrap_width);
        shift != 0) {
        box.move(shift, 0);
        for (Geometry::Point_2D& point : part.edit_points())
            point.x += shift;
    }
    return box;
}

// The box around a turned view has points that this does not show.
bool reaches_into(const Geometry::Envelope_2D& box, const Label_extent_2D& view) {
    // A single point can be tested exactly, even in a turned view.
    if (box.get_width() == 0 && box.get_height() == 0)
        return view.contains(box.get_center());
    // Without wrapping the width becomes 0, and the three shifts below are the same test. In a
    // world 360 wide, a box from -179 to -175 meets an area from 175 to 185 only after a shift to
    // 181 to 185.
    const double world = std::max(view.get_wrap_around_width(), 0.0);
    const Normalized_extent_2D& areas = view.normalized_extent();
    for (const Geometry::Envelope_2D& area : std::span(areas.envelopes, areas.count))
        for (const double shift : {0.0, world, -world})
            if (area.is_intersecting({box.xmin + shift, box.ymin, box.xmax + shift, box.ymax}))
                return true;
    return false;
}

} // namespace

bool set_label_geometry(Labeling::Feature_data_2D_& record, const Geometry::Geometry& geometry,
                        const Label_extent_2D& view) {
    record.clear();
    record.set_resolution(0);
    if (!geometry.is_empty())
        add_label_parts(record, geometry, view.get_units_per_pixel());
    bool is_in_view = false;
    // The operator does not stop at the first hit as || would. Each part has to be moved, also
    // after one has been found in view.
    for (Labeling::Points& part : record.parts())
        is_in_view |= reaches_into(move_to_central_world(part, view.get_wrap_around_width()), view);
    return is_in_view;
}

Label_clearance::Label_clearance(const Symbol& symbol) {
    const Geometry::Envelope_2D reach = symbol.get_inflate_envelope();
    width_pixel = reach.is_empty()
                      ? 0
                      : std::max(reach.get_width(), reach.get_height()) * coarse_pixels_per_point();

    Cim_symbol_list drawn;
    symbol.push_symbols(drawn, 0, Symbol::Internal_symbol_use_case::drawing);
    // A picture marker with nothing to draw yet is taken to have ink, so labels keep off the
    // place.
    const bool is_awaited = drawn.empty() && symbol.type() == Symbol_type::picture_marker;
    has_ink = is_awaited || std::ranges::any_of(drawn, [](const auto& part) {
                  // A part that has something in its second member counts as visible, whatever its
                  // first looks like by itself.
                  const bool may_be_recolored = part.second != nullptr;
                  return may_be_recolored || !Cim_rasterizer::is_invisible(*part.first);
              });
}

void Label_clearance::write_to(Labeling::Feature_data_2D_& record) const {
    record.set_width_pixel(width_pixel);
    record.set_has_ink(has_ink);
}

} // namespace Vorl_runtimecore::Map_renderer
