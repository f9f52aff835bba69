/*
 * Brings coordinates that lie whole worlds to the east or west back into one world, and prepares
 * shapes at a map's edges by splitting long polygon edges and snapping x values. The wrappers for
 * geographic and pannable systems work out where the world starts and how wide it is, then hand
 * over to the two overloads of `fold_geometry`. Points are moved one by one, while paths go
 * through Path_folder, which has to cut them at the world edges before it can move the pieces.
 * There polygons are clipped and united again, but lines are cut segment by segment.
 */
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/model/segment_buffer.h"
#include "core/geometry/overlay/clipper.h"
#include "core/geometry/overlay/operator_union.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/projecting/vertex_editing.h"
#include "core/geometry/references/spatial_reference_impl.h"

namespace Vorl_runtimecore::Geometry::Projection_utils {
namespace {

// Tells how many units of the geographic system make one degree: 1 if it counts in degrees, about
// 0.01745 if it counts in radians. Limits such as 90 or 180 degrees have to be multiplied by it
// before they are compared with coordinates.
double one_degree_of(const Spatial_reference& reference) {
    return Spatial_reference_impl::of(reference).get_value().get_one_degree_GCS_unit();
}

// Cuts polylines and polygons at the edges of the worlds and stacks the pieces. World 0 starts at
// `west`.
class Path_folder {
public:
    // The margin is a tenth of the extent's longer side. It keeps the outer sides of the slices,
    // and their top and bottom, clear of the shape, so that only world edges cut it. `reference`
    // is kept as a reference to the caller's pointer, which must outlive this object.
    Path_folder(const Envelope_2D& extent, double west, double width,
                const std::shared_ptr<Spatial_reference>& reference)
        : margin_(0.1 * std::max(extent.get_width(), extent.get_height())),
          heights_{extent.ymin - margin_, extent.ymax + margin_}, west_(west), width_(width),
          reference_(reference), tolerance_(reference->get_tolerance(Semantics::POSITION)) {}

    std::shared_ptr<Geometry> fold(std::shared_ptr<Geometry> geometry,
                                   double densify_distance) const {
        std::shared_ptr<Geometry> result = geometry->create_instance();
        Envelope_2D extent = geometry->get_envelope_2D();
        // The test is negated so that NaN bounds end here as well. A shape that reaches too many
        // worlds away gives an empty result, not an exception.
        if (!(first_world_(extent) > -max_folded_worlds && end_world_(extent) < max_folded_worlds))
            return result;

        // Laying the eastern half on the western one takes logarithmically many cuts.
        while (end_world_(extent) - first_world_(extent) > 3) {
            // With worlds 0 to 8 the cut is at 4, and the right half moves by 4 - 8 = -4 worlds
            // onto 0 to 4. With worlds 0 to 5 the cut is at 2, and the right part lands on -1 to
            // 2, which leaves three worlds and ends the loop.
            const double middle = std::floor((first_world_(extent) + end_world_(extent)) / 2);
            const double cut = west_ + middle * width_;
            const auto left = slice_(geometry, extent.xmin - margin_, cut, densify_distance);
            const auto right = slice_(geometry, cut, extent.xmax + margin_, densify_distance);
            move_in_x(*right, (middle - end_world_(extent)) * width_);
            geometry = join_(left, right);
            extent = geometry->get_envelope_2D();
        }

        if (!Geometry::is_area(result->get_geometry_type()))
            return cut_lines_(static_cast<const Multi_path&>(*geometry));
        // Each world's strip is moved onto world 0 and joined with what lies there. With `west` =
        // -180 and a width of 360, a polygon from 170 to 200 gives 170 to 180 from world 0 and,
        // moved by -360, -180 to -160 from world 1.
        for (double world = first_world_(extent); extent.xmax > west_ + world * width_; ++world) {
            const auto piece =
                slice_(geometry, west_ + world * width_, west_ + (world + 1) * width_, 0);
            // A strip no wider than the tolerance is dropped, such as the sliver left when
            // rounding puts a side just past a world edge.
            if (piece->get_envelope_2D().get_width() > tolerance_) {
                move_in_x(*piece, -world * width_);
                result = join_(result, piece);
            }
        }
        return result;
    }

private:
    // The shape lies in the worlds from this one up to, but not including, `end_world_`. With
    // `west` = -180 and a width of 360, a box from -170 to 200 gives 0 and 2.
    double first_world_(const Envelope_2D& box) const {
        return std::floor((box.xmin - west_) / width_);
    }
    double end_world_(const Envelope_2D& box) const {
        return std::ceil((box.xmax - west_) / width_);
    }

    // Lines are cut in the order in which they run, so that a track can be carried on at its end.
    // What runs along an edge stays with what comes before it.
    std::shared_ptr<Geometry> cut_lines_(const Multi_path& lines) const {
        const auto result = std::static_pointer_cast<Multi_path>(
            std::shared_ptr<Geometry>(lines.create_instance()));
        std::vector<double> worlds; // of each path of the result; NaN for one along an edge
        std::vector<std::pair<double, double>> cuts; // the parameter, and the edge's x
        Segment_buffer segment, piece;
        for (std::int64_t path = 0; path < lines.get_path_count(); ++path) {
            const std::int64_t start = lines.get_path_start(path);
            for (std::int64_t i = 0; i < lines.get_segment_count(path); ++i) {
                lines.get_segment(start + i, segment);
                find_cuts_(*segment.get(), cuts);
                for (std::size_t cut = 0; cut + 1 < cuts.size(); ++cut) {
                    segment.get()->cut(cuts[cut].first, cuts[cut + 1].first, piece);
                    Point_2D from = piece.get()->get_start_xy(), to = piece.get()->get_end_xy();
                    // The point computed from a cut's parameter can miss the edge by rounding, so
                    // it gets the edge's exact x. NaN marks an end of the segment itself, which
                    // keeps its own x.
                    from.x = std::isnan(cuts[cut].second) ? from.x : cuts[cut].second;
                    to.x = std::isnan(cuts[cut + 1].second) ? to.x : cuts[cut + 1].second;
                    piece.get()->set_ends_xy(from, to);
                    const double world = world_of_(*piece.get());
                    // A piece starts a new path if it is the first of its source path or lies in
                    // another world than the path so far. One along an edge fits both sides, and a
                    // path that began with such pieces takes the world of the first piece that has
                    // one. The test of `i` and `cut` also keeps `worlds.back()` from being read
                    // while the list is empty.
                    const bool goes_on =
                        (i > 0 || cut > 0) &&
                        (std::isnan(world) || std::isnan(worlds.back()) || world == worlds.back());
                    result->add_segment(*piece.get(), !goes_on);
                    if (!goes_on)
                        worlds.push_back(world);
                    else if (std::isnan(worlds.back()))
                        worlds.back() = world;
                }
            }
        }
        // Runs backwards because removing a path shifts the indices of those after it, while
        // `worlds` keeps its entries.
        for (std::int64_t path = std::ssize(worlds) - 1; path >= 0; --path) {
            Envelope_2D box;
            result->query_path_envelope(path, box);
            // A path that runs along an edge for its whole length is moved by that edge's number
            // of worlds, so it ends up on the western edge.
            const double world = std::isnan(worlds[path])
                                     ? std::round((box.get_center().x - west_) / width_)
                                     : worlds[path];
            // Takes away leftovers of cuts, and also a source path that was this small from the
            // start.
            if (box.get_width() <= tolerance_ && box.get_height() <= tolerance_)
                result->remove_path(path);
            else
                result->get_impl_()->apply_transformation({.xd = -world * width_}, path);
        }
        edit_positions(*result, [this](std::span<Point_2D> points) {
            for (Point_2D& point : points) // rounding errors
                point.x = std::clamp(point.x, west_, west_ + width_);
        });
        return result;
    }

    // Where the segment crosses edges of the worlds, between its ends.
    void find_cuts_(const Segment& segment, std::vector<std::pair<double, double>>& cuts) const {
        // The entries 0 and 1 bound the first and the last piece, so a segment without crossings
        // still gives one piece. With `west` = -180 and a width of 360, a segment from x = 100 to
        // 600 starts at world ceil(280 / 360) = 1, meets the edges 180 and 540, and ends up with
        // 0, 0.16, 0.88 and 1.
        cuts.assign({{0, quiet_nan}, {1, quiet_nan}});
        const Envelope_1D range = segment.query_interval(Semantics::POSITION, 0);
        std::vector<double> parameters;
        for (double world = std::ceil((range.vmin - west_) / width_);
             west_ + world * width_ < range.vmax; ++world) {
            const double edge = west_ + world * width_;
            // A curve can cross the same edge more than once. Crossings at the very ends are left
            // out, since 0 and 1 are in the list already.
            const int count = segment.intersection_with_axis_2D(false, edge, nullptr, &parameters);
            for (int i = 0; i < count; ++i) {
                if (parameters[i] > 0 && parameters[i] < 1)
                    cuts.emplace_back(parameters[i], edge);
            }
        }
        // The loop goes from west to east, but a segment may run west or turn back, so the
        // parameters need not come in order.
        std::ranges::sort(cuts, {}, &std::pair<double, double>::first);
    }

    // NaN for a piece that runs along an edge.
    double world_of_(const Segment& piece) const {
        const Envelope_1D range = piece.query_interval(Semantics::POSITION, 0);
        const double edge = west_ + std::round((range.get_center() - west_) / width_) * width_;
        const bool is_along_edge =
            std::max(std::abs(range.vmin - edge), std::abs(range.vmax - edge)) <= tolerance_;
        // The middle of the range decides, not an end, because the ends of a piece often lie right
        // on an edge, where rounding could name the world on either side.
        return is_along_edge ? quiet_nan : std::floor((range.get_center() - west_) / width_);
    }

    // Always a new geometry.
    std::shared_ptr<Geometry> slice_(const std::shared_ptr<Geometry>& geometry, double from,
                                     double to, double densify_distance) const {
        const auto piece = Clipper::clip(geometry, {from, heights_.vmin, to, heights_.vmax},
                                         tolerance_, densify_distance);
        // The clipper can hand back its input. `fold` moves and extends the slices in place, which
        // would change the shape it was given if this were not a copy.
        return piece == geometry ? geometry->clone() : piece;
    }

    // Uses up both.
    std::shared_ptr<Geometry> join_(const std::shared_ptr<Geometry>& a,
                                    const std::shared_ptr<Geometry>& b) const {
        if (a->is_empty())
            return b;
        // Polygons that meet within the tolerance are united, because rings that merely lie on top
        // of each other do not describe the joint area. For polygons that are apart, and for
        // lines, it is enough to append the paths.
        const Envelope_2D reach = a->get_envelope_2D().get_inflated(tolerance_, tolerance_);
        if (Geometry::is_area(a->get_geometry_type()) &&
            reach.is_intersecting(b->get_envelope_2D()))
            return Operator_union::local()->execute(a, b, reference_, nullptr);
        static_cast<Multi_path&>(*a).add(static_cast<const Multi_path&>(*b), false);
        return a;
    }

    // `heights_` is computed from `margin_`, and members are initialised in the order of their
    // declaration, so this one has to stay first.
    double margin_;
    Envelope_1D heights_;
    double west_;
    double width_;
    const std::shared_ptr<Spatial_reference>& reference_;
    double tolerance_;
};

} // namespace

// Points inside keep their exact coordinates, and NaN fails the tests and stays too. With `west` =
// -180 and a width of 360, x = 190 gives ceil(-370 / 360) = -1 and becomes -170. A point at
// exactly 180 becomes -180 if `close_right` is set and otherwise stays, while 540 becomes -180 in
// both cases.
void fold_geometry(Point_2D* points, std::size_t count, double west, double width,
                   bool close_right) {
    const Envelope_1D world{west, west + width};
    for (Point_2D& point : std::span(points, count)) {
        if (point.x < world.vmin || point.x > world.vmax || (close_right && point.x == world.vmax))
            point.x = world.snap_clip(point.x + std::ceil((west - point.x) / width) * width);
    }
}

// Callers have to go on with the result, whatever `in_place` says: a shape that lies in the world
// already is returned itself, and paths that do not are returned as a new geometry.
std::shared_ptr<Geometry> fold_geometry(const std::shared_ptr<Geometry>& geometry, double west,
                                        double width,
                                        const std::shared_ptr<Spatial_reference>& reference,
                                        bool in_place, double densify_distance, bool close_right) {
    const Geometry_type type = geometry->get_geometry_type();
    const Envelope_2D extent = geometry->get_envelope_2D();
    const double east = west + width;
    // Points at the eastern edge go on, since `close_right` may send them to the western one.
    // Other shapes may touch that edge; moving just the vertices there would stretch them across
    // the whole world.
    if (extent.is_empty() || (extent.xmin >= west && extent.xmax < east) ||
        (!Geometry::is_point(type) && extent.xmin >= west && extent.xmax == east))
        return geometry;
    if (Geometry::is_multi_path(type))
        return Path_folder(extent, west, width, reference).fold(geometry, densify_distance);
    // A single segment cannot hold the pieces of a cut, so one that leaves the world is refused.
    if (Geometry::is_segment(type))
        throw_invalid_argument_exception();

    const std::shared_ptr<Geometry> result = in_place ? geometry : geometry->clone();
    if (type == Geometry::GEOMETRY_POINT) {
        Point_2D xy{extent.xmin, extent.ymin};
        fold_geometry(&xy, 1, west, width, close_right);
        static_cast<Point&>(*result).set_x(xy.x);
    } else if (type == Geometry::GEOMETRY_MULTI_POINT) {
        edit_positions(static_cast<Multi_point&>(*result), [&](auto points) {
            fold_geometry(points.data(), points.size(), west, width, close_right);
        });
    }
    return result;
}

// `center` is in units of the system and becomes the middle of the range: 10 degrees give a range
// from -170 to 190.
std::shared_ptr<Geometry>
fold_into_360_degree_range(const std::shared_ptr<Geometry>& geometry,
                           const std::shared_ptr<Spatial_reference>& geographic, double center,
                           bool in_place, double densify_distance) {
    const double degree = one_degree_of(*geographic);
    return fold_geometry(geometry, center - 180 * degree, 360 * degree, geographic, in_place,
                         densify_distance, true);
}

void fold_into_360_degree_range(Point_2D* points, std::size_t count,
                                const Spatial_reference& geographic, double center) {
    const double degree = one_degree_of(geographic);
    fold_geometry(points, count, center - 180 * degree, 360 * degree, true);
}

// `center` counts only for systems that are not projected. A projected one has its world fixed by
// the pannable extent.
std::shared_ptr<Geometry>
fold_into_360_degree_PCS_range(const std::shared_ptr<Geometry>& geometry,
                               const std::shared_ptr<Spatial_reference>& reference, double center,
                               bool in_place, double densify_distance) {
    if (!reference->is_pannable())
        throw_invalid_argument_exception();
    if (reference->get_coordinate_system_type() != Spatial_reference::projected)
        return fold_into_360_degree_range(geometry, reference, center, in_place, densify_distance);
    const Envelope_2D world = reference->get_pannable_extent();
    return fold_geometry(geometry, world.xmin, world.get_width(), reference, in_place,
                         densify_distance, true);
}

// Relies on the caller for the extent and, unlike the overload for geometries, does not check that
// the system is pannable.
void fold_into_360_degree_PCS_range(Point_2D* points, std::size_t count, const Envelope_2D& extent,
                                    const Spatial_reference& reference, double center) {
    if (reference.get_coordinate_system_type() == Spatial_reference::projected)
        fold_geometry(points, count, extent.xmin, extent.get_width(), true);
    else
        fold_into_360_degree_range(points, count, reference, center);
}

// Looks for polygon edges that cross most of the world between two sides along meridians, like the
// top of a box. The copy is made only when the first such edge turns up; without one, `paths`
// itself is returned. `piece_count` must give at least 1, and 1 inserts nothing.
std::shared_ptr<Multi_path>
split_edges_across_world(const std::shared_ptr<Multi_path>& paths,
                         const Spatial_reference& geographic, double least_degrees,
                         const std::function<std::int64_t(Point_2D, Point_2D)>& piece_count) {
    const double degree = one_degree_of(geographic);
    const double slack = 1e-4 * degree; // more than horizons take off the edges of a map
    const double least_span = least_degrees * degree - slack, pole = 90 * degree - slack;
    if (!Geometry::is_area(paths->get_geometry_type()) ||
        !(paths->get_envelope_2D().get_width() >= least_span))
        return paths;

    std::shared_ptr<Multi_path> result = paths;
    Segment_buffer edge;
    Point vertex;
    for (std::int64_t ring = 0; ring < paths->get_path_count(); ++ring) {
        const std::span<const Point_2D> points = paths->get_path_points(ring);
        const std::int64_t count = std::ssize(points);

        // How far north the ring goes from a vertex, or 0 if it leaves the vertex's meridian.
        const auto rise = [&](std::int64_t from, std::int64_t step) {
            // Repeated vertices give no direction and are skipped; the test against `from` ends
            // the walk if all points are equal. A step of `count - 1` goes back by one without a
            // negative index.
            std::int64_t to = (from + step) % count;
            while (to != from && points[to] == points[from])
                to = (to + step) % count;
            const Point_2D way = points[to] - points[from];
            return std::abs(way.x) <= slack ? way.y : 0;
        };
        for (std::int64_t i = count - 1; i >= 0; --i) { // insertions move later vertices only
            const Point_2D from = points[i], to = points[(i + 1) % count];
            const double span = std::abs(to.x - from.x);
            // In the ring (-180, -50), (-180, 50), (180, 50), (180, -50), the edge at 50 spans 360
            // degrees and both neighbours lead 100 south, so the product is positive. Four pieces
            // then put vertices at -90, 0 and 90. An edge along a pole is left out, and so is one
            // whose neighbours go opposite ways.
            if (!(span >= least_span && span <= 360 * degree + slack) ||
                std::abs(from.y + to.y) >= 2 * pole ||
                !(rise(i, count - 1) * rise((i + 1) % count, 1) > 0))
                continue;
            if (result == paths)
                result = std::make_shared<Polygon>(static_cast<const Polygon&>(*paths));
            // Edges are read from `paths`, which does not change, so `i` and `points` stay valid
            // while `result` grows.
            paths->get_segment(paths->get_path_start(ring) + i, edge);
            const std::int64_t pieces = piece_count(from, to);
            Polyline between(paths->get_description());
            between.add_path(std::vector<Point_2D>(pieces - 1));
            for (std::int64_t piece = 1; piece < pieces; ++piece) {
                edge.get()->query_coord(double(piece) / pieces, vertex);
                between.set_point_by_val(piece - 1, vertex);
            }
            result->insert_points(ring, i + 1, between, 0, 0, pieces - 1, true);
        }
    }
    return result;
}

// Changes x only. Segments are refused before the test for emptiness, so even an empty one throws.
void snap_to_horizon_envelope(Geometry& geometry, const Envelope_2D& box, double tolerance) {
    const Geometry_type type = geometry.get_geometry_type();
    if (Geometry::is_segment(type))
        throw_internal_error_exception();
    if (type == Geometry::GEOMETRY_POLYGON || geometry.is_empty())
        return;

    if (type == Geometry::GEOMETRY_POINT) {
        auto& point = static_cast<Point&>(geometry);
        point.set_x(snap_x_(point.get_x(), box, tolerance));
    } else if (type == Geometry::GEOMETRY_ENVELOPE) {
        const Envelope_2D old = geometry.get_envelope_2D();
        static_cast<Envelope&>(geometry).set_coords(snap_x_(old.xmin, box, tolerance), old.ymin,
                                                    snap_x_(old.xmax, box, tolerance), old.ymax);
    } else {
        edit_positions(static_cast<Multi_vertex_geometry&>(geometry), [&](auto points) {
            for (Point_2D& point : points)
                point.x = snap_x_(point.x, box, tolerance);
        });
    }
}

} // namespace Vorl_runtimecore::Geometry::Projection_utils
