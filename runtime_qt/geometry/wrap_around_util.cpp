/*
 * Moves coordinates by whole turns of a repeating world, either into its bounds or together across
 * its edge. Shapes usually pass first through by_short_way, so that a jump between the edges is a
 * short step before anything is measured. within_world then folds or cuts what sticks out, and
 * area_to_search builds on that; narrowest_extent and gathered go the other way and bring
 * separated parts back together. Where a reference has no pannable extent, geometries and extents
 * keep their coordinates.
 */
#include "runtime_qt/geometry/wrap_around_util.h"

#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/transformation_2d.h"
#include "core/geometry/projecting/projection_utils.h"
#include "runtime_qt/geometry/engine_frame.h"
#include "runtime_qt/geometry/geometry_engine.h"

#include <algorithm>
#include <cmath>

namespace VorlRuntimeQt {
namespace {

using Range = Core_geometry::Envelope_1D;

// Where the parts of a geometry lie in x, from west to east, each beginning within the world.
std::vector<Range> ranges_of_parts(const Core_geometry::Geometry& geometry,
                                   const Envelope::Box& world) {
    std::vector<Range> ranges;
    const auto add = [&](double west, double east) {
        // Both ends move by the same turns, so the width is kept and the east end may lie beyond
        // the world: -181 to -177 becomes 179 to 183. The world must not be empty, or this divides
        // by zero; narrowest_extent checks that beforehand.
        const double turns = std::floor((west - world.xmin) / world.get_width());
        ranges.push_back({west - turns * world.get_width(), east - turns * world.get_width()});
    };
    if (const auto* points = dynamic_cast<const Core_geometry::Multi_point*>(&geometry)) {
        for (const Core_geometry::Point_2D point : points->get_points())
            add(point.x, point.x);
    } else if (const auto* paths = dynamic_cast<const Core_geometry::Multi_path*>(&geometry)) {
        Envelope::Box box;
        for (std::int64_t path = 0; path < paths->get_path_count(); ++path) {
            paths->query_path_envelope(path, box);
            if (!box.is_empty())
                add(box.xmin, box.xmax);
        }
    }
    // The search for gaps in narrowest_extent runs from west to east and depends on this order.
    // Geometries other than multi-points and paths leave the list empty.
    std::ranges::sort(ranges, {}, &Range::vmin);
    return ranges;
}

} // namespace

double Wrap_around_util::wrap_around_bounds(const SpatialReference& reference) {
    if (reference.isAnyWebMercator())
        return 2 * web_mercator_half_width;
    if (reference.isWGS84())
        return 2 * wgs84_half_width;
    const Envelope world = reference.pannableExtent();
    return world.isEmpty() ? 0 : world.width();
}

bool Wrap_around_util::is_crosses_date_line(double xmin, double xmax,
                                            const SpatialReference& reference) {
    const Envelope world = reference.pannableExtent();
    // Touching an edge is not crossing it.
    return !world.isEmpty() && (xmin < world.xMin() || xmax > world.xMax());
}

Geometry Wrap_around_util::by_short_way(const Geometry& geometry) {
    const Geometry_impl::Core& given = geometry.getImpl()->core();
    if (!given || !geometry.spatialReference().isPannable())
        return geometry;
    const Geometry_impl::Core joined =
        Core_geometry::Projection_utils::by_short_way(given, *geometry.spatialReference().core());
    // If the core hands back the same object, nothing was joined and the caller gets its own
    // geometry.
    return joined == given ? geometry : Geometry_impl::create(joined, geometry.spatialReference());
}

Geometry Wrap_around_util::within_world(const Geometry& given) {
    if (!given.isValid())
        return given;
    // This has to come before the extent is taken. A line from 179.9 to -179.9 seems to lie within
    // the world, and only once joined as 179.9 to 180.1 does it show that it crosses the edge.
    const Geometry geometry = by_short_way(given);
    const SpatialReference& reference = geometry.spatialReference();
    const Envelope::Box box = geometry.queryEnvelope().box();
    if (!is_crosses_date_line(box.xmin, box.xmax, reference))
        return geometry;
    if (geometry.type() == GeometryType::Envelope) {
        const Envelope::Box world = reference.pannableExtent().box();
        if (box.get_width() >= world.get_width())
            return Envelope(world.xmin, box.ymin, world.xmax, box.ymax, reference);
        // The centre decides how many turns to go back: for 181 to 182 it is 181.5 / 360, rounded
        // to 1, which gives -179 to -178.
        const double turns =
            std::round((box.get_center().x - world.get_center().x) / world.get_width());
        const double west = box.xmin - turns * world.get_width();
        const double east = box.xmax - turns * world.get_width();
        const double rounding = 1e-7 * world.get_width(); // by which services miss the edge
        // If it fits after the turn, an envelope stays an envelope, and a tiny overshoot is
        // clamped. One that still lies across the edge goes on to be cut, which no single envelope
        // could express.
        if (west >= world.xmin - rounding && east <= world.xmax + rounding)
            return Envelope(std::max(west, world.xmin), box.ymin, std::min(east, world.xmax),
                            box.ymax, reference);
    }
    const Geometry folded = GeometryEngine::normalizeCentralMeridianOfGeometry(geometry);
    // An empty result would lose the shape, so the uncut one is returned instead.
    return folded.isEmpty() ? geometry : folded;
}

Geometry Wrap_around_util::area_to_search(const Geometry& given) {
    const Geometry geometry = within_world(given);
    const SpatialReference& reference = geometry.spatialReference();
    if (reference.coordinateSystemType() != SpatialReferenceType::Projected)
        return geometry;
    const Envelope::Box world = reference.pannableExtent().box();
    const Envelope::Box box = geometry.queryEnvelope().box();
    const double margin = 1e-10 * world.get_width(); // 4 mm
    // With both sides clear of the edges there is nothing to widen.
    if (world.is_empty() || (box.xmin > world.xmin + margin && box.xmax < world.xmax - margin))
        return geometry;
    const auto beyond_edge = [&](double x) {
        // Pushes a coordinate at or near an edge out to the margin beyond it; min and max keep one
        // that is already further out. Those in between do not change, so the shape moves only
        // along the edge.
        return x <= world.xmin + margin   ? std::min(x, world.xmin - margin)
               : x >= world.xmax - margin ? std::max(x, world.xmax + margin)
                                          : x;
    };
    if (geometry.type() == GeometryType::Envelope)
        return Envelope(beyond_edge(box.xmin), box.ymin, beyond_edge(box.xmax), box.ymax,
                        reference);
    if (geometry.type() != GeometryType::Polygon)
        return geometry;
    // The vertices are changed in place, so this works on a clone and leaves the given geometry
    // alone.
    const Geometry_impl::Core area = geometry.getImpl()->core()->clone();
    auto& vertices = static_cast<Core_geometry::Multi_path&>(*area);
    for (std::int64_t i = 0; i < vertices.get_point_count(); ++i) {
        const Core_geometry::Point_2D point = vertices.get_xy(i);
        if (const double x = beyond_edge(point.x); x != point.x)
            vertices.set_xy(i, x, point.y);
    }
    return Geometry_impl::create(area, reference);
}

Envelope Wrap_around_util::narrowest_extent(const Geometry& given) {
    const Geometry geometry = by_short_way(given);
    const Envelope plain = geometry.queryEnvelope();
    const Envelope::Box world = plain.spatialReference().pannableExtent().box();
    // An extent of at most half a world cannot be beaten: the gap outside it is at least as wide
    // as any gap between its parts.
    if (plain.isEmpty() || world.is_empty() || plain.width() <= world.get_width() / 2)
        return plain;
    const std::vector<Range> parts = ranges_of_parts(*geometry.getImpl()->core(), world);
    if (parts.empty())
        return plain;
    const double rounding = 1e-12 * world.get_width();
    // The gap to beat is the one outside the plain extent. The bit of rounding makes a tie go to
    // the plain extent.
    double widest_gap = world.get_width() - plain.width() + rounding;
    double west = plain.xMin();
    double east = plain.xMax();
    // Round the world once, from the easternmost end.
    double reached = std::ranges::max(parts, {}, &Range::vmax).vmax - world.get_width();
    for (const Range& part : parts) {
        if (const double gap = part.vmin - reached; gap > widest_gap) {
            widest_gap = gap;
            west = part.vmin;
            east = reached + world.get_width();
        }
        // A long part may reach further east than those that begin after it, so the furthest end
        // counts and not the latest.
        reached = std::max(reached, part.vmax);
    }
    return {west, plain.yMin(), east, plain.yMax(), plain.spatialReference()};
}

Geometry Wrap_around_util::gathered(const Geometry& given) {
    const Geometry whole = Engine_frame::in_one_piece(by_short_way(given));
    const Envelope extent = narrowest_extent(whole);
    // Parts are moved only if that makes the whole narrower.
    if (extent.isEmpty() || !(extent.width() < whole.queryEnvelope().width()))
        return whole;
    const double world = whole.spatialReference().pannableExtent().width();
    const auto way_from = [&](double west) {
        constexpr double rounding = 1e-9; // of a world
        // Gives the shift that puts a west end into the one world that starts at the extent's west
        // side. With an extent from 170, a part at -178 gives floor(-0.97) = -1 and moves by +360
        // to 182. Without the rounding, a part starting a hair west of the extent would be sent a
        // whole world away.
        return -std::floor((west - extent.xMin()) / world + rounding) * world;
    };
    const Core_geometry::Geometry& parts = *whole.getImpl()->core();
    Geometry_impl::Core result;
    if (const auto* paths = dynamic_cast<const Core_geometry::Multi_path*>(&parts)) {
        result = parts.create_instance();
        for (std::int64_t path = 0; path < paths->get_path_count(); ++path) {
            const Geometry_impl::Core part = parts.create_instance();
            auto& moved = static_cast<Core_geometry::Multi_path&>(*part);
            moved.add_path(*paths, path, true);
            // The path moves as one, by its west end, so its shape is kept. Shifting single
            // vertices could tear it apart.
            const double way = way_from(moved.get_envelope_2D().xmin);
            moved.apply_transformation(Core_geometry::Transformation_2D{.xd = way});
            static_cast<Core_geometry::Multi_path&>(*result).add(moved, false);
        }
    } else {
        result = parts.clone();
        // narrowest_extent looks for parts only in paths and multi-points, and the cast relies on
        // that.
        auto& points = static_cast<Core_geometry::Multi_point&>(*result);
        for (std::int64_t i = 0; i < points.get_point_count(); ++i) {
            const Core_geometry::Point_2D point = points.get_xy(i);
            points.set_xy(i, point.x + way_from(point.x), point.y);
        }
    }
    return Geometry_impl::create(result, whole.spatialReference());
}

Envelope Wrap_around_util::beside(const Envelope& envelope, const Envelope& other) {
    Envelope::Box box = other.box();
    const SpatialReference& reference = envelope.spatialReference();
    if (envelope.isEmpty() || other.isEmpty() || !reference.isPannable())
        return other;
    const double world = reference.pannableExtent().width();
    // Something as wide as the world meets the envelope wherever that lies, so it is stretched to
    // cover it: beside 179 to 181, the box -180 to 180 becomes -180 to 181.
    if (box.get_width() >= world * (1 - 1e-12)) // which holds every place
        return {std::min(box.xmin, envelope.xMin()), box.ymin, std::max(box.xmax, envelope.xMax()),
                box.ymax, reference};
    const auto width_with = [&](double turn) {
        return std::max(envelope.xMax(), box.xmax + turn) -
               std::min(envelope.xMin(), box.xmin + turn);
    };
    // The turn that brings the centres closest: from 179.5 to -179.5 it is 359 / 360, rounded to
    // 1, so 360.
    const double turn = std::round((envelope.centerX() - box.get_center().x) / world) * world;
    // The box moves only if the two then span clearly less. On a tie it stays where it was given.
    if (turn != 0 && width_with(turn) < width_with(0) * (1 - 1e-12))
        box.move(turn, 0);
    // The result carries the reference of the first envelope, so both have to be in the same
    // coordinates on entry.
    return {box, reference};
}

void Wrap_around_util::normalize(Envelope& extent, double low, double high,
                                 const SpatialReference& reference) {
    // Only high sets the period, so low has to be -high for the result to land between them.
    const double period = 2 * high;
    if (wrap_around_bounds(reference) == 0 || !(period > 0))
        return;
    const double center = extent.centerX();
    // Rounding up takes just enough turns to bring the centre to high or below: 540 is 360 too far
    // and moves one turn, to 180. The width stays, so the sides may still stick out.
    if (center > high)
        extent.offset(-std::ceil((center - high) / period) * period, 0);
    else if (center < low)
        extent.offset(std::ceil((low - center) / period) * period, 0);
}

} // namespace VorlRuntimeQt
