#include "runtime_qt/geometry/wrap_around_util.h"

#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/projecting/operator_project.h"
#include "runtime_qt/geometry/geometry_engine.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace VorlRuntimeQt {
namespace {

using Range = Core_geometry::Envelope_1D;

// Where the parts of a geometry lie in x, from west to east.
std::vector<Range> ranges_of_parts(const Core_geometry::Geometry& geometry) {
    std::vector<Range> ranges;
    if (const auto* points = dynamic_cast<const Core_geometry::Multi_point*>(&geometry)) {
        for (const Core_geometry::Point_2D point : points->get_points())
            ranges.push_back({point.x, point.x});
    } else if (const auto* paths = dynamic_cast<const Core_geometry::Multi_path*>(&geometry)) {
        Envelope::Box box;
        for (std::int64_t path = 0; path < paths->get_path_count(); ++path) {
            paths->query_path_envelope(path, box);
            if (!box.is_empty())
                ranges.push_back({box.xmin, box.xmax});
        }
    }
    std::ranges::sort(ranges, {}, &Range::vmin);
    return ranges;
}

// How many edges go round more than half of a world of that width, how many more of them eastward
// than westward, and the length of the shortest. Those that span all of it are meant so.
struct Long_edges {
    int count = 0;
    int balance = 0;
    double shortest = std::numeric_limits<double>::infinity();
};

Long_edges long_edges_of(std::span<const Core_geometry::Point_2D> points, bool is_ring,
                         double width) {
    Long_edges edges;
    for (std::size_t i = is_ring ? 0 : 1; i < points.size(); ++i) {
        const double step = points[i].x - points[i > 0 ? i - 1 : points.size() - 1].x;
        if (std::abs(step) > width / 2 && std::abs(step) < width * (1 - 1e-9)) {
            ++edges.count;
            edges.shortest = std::min(edges.shortest, std::abs(step));
            edges.balance += step > 0 ? 1 : -1;
        }
    }
    return edges;
}

// A polygon may be a belt round the world, so it has to come within ten degrees of closing that.
bool goes_the_long_way(const Core_geometry::Multi_path& paths, double width) {
    const bool is_polygon = paths.get_geometry_type() == Core_geometry::Geometry::GEOMETRY_POLYGON;
    if (is_polygon && paths.get_envelope_2D().get_height() >= width / 8)
        return false;
    bool any = false;
    for (std::int64_t path = 0; path < paths.get_path_count(); ++path) {
        const Long_edges edges = long_edges_of(paths.get_path_points(path), is_polygon, width);
        const bool goes_round_a_pole = edges.balance != 0;
        if (is_polygon && (goes_round_a_pole || edges.shortest < width * 35 / 36))
            return false;
        any |= edges.count > 0;
    }
    return any;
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
    return !world.isEmpty() && (xmin < world.xMin() || xmax > world.xMax());
}

Geometry Wrap_around_util::by_short_way(const Geometry& geometry) {
    const SpatialReference& reference = geometry.spatialReference();
    const auto paths =
        std::dynamic_pointer_cast<Core_geometry::Multi_path>(geometry.getImpl()->core());
    if (!paths || !reference.isPannable() ||
        !goes_the_long_way(*paths, reference.pannableExtent().width()))
        return geometry;
    return Geometry_impl::create(
        Core_geometry::Operator_project::local()->normalize_geometry(
            paths, reference.core(), std::numeric_limits<double>::quiet_NaN()),
        reference);
}

Geometry Wrap_around_util::within_world(const Geometry& given) {
    if (!given.isValid())
        return given;
    const Geometry geometry = by_short_way(given);
    const SpatialReference& reference = geometry.spatialReference();
    const Envelope::Box box = geometry.queryEnvelope().box();
    if (!is_crosses_date_line(box.xmin, box.xmax, reference))
        return geometry;
    if (geometry.type() == GeometryType::Envelope) {
        const Envelope::Box world = reference.pannableExtent().box();
        if (box.get_width() >= world.get_width())
            return Envelope(world.xmin, box.ymin, world.xmax, box.ymax, reference);
        const double turns =
            std::round((box.get_center().x - world.get_center().x) / world.get_width());
        const double west = box.xmin - turns * world.get_width();
        const double east = box.xmax - turns * world.get_width();
        const double rounding = 1e-7 * world.get_width(); // by which services miss the edge
        if (west >= world.xmin - rounding && east <= world.xmax + rounding)
            return Envelope(std::max(west, world.xmin), box.ymin, std::min(east, world.xmax),
                            box.ymax, reference);
    }
    const Geometry folded = GeometryEngine::normalizeCentralMeridianOfGeometry(geometry);
    return folded.isEmpty() ? geometry : folded;
}

Envelope Wrap_around_util::narrowest_extent(const Geometry& geometry) {
    const Envelope plain = geometry.queryEnvelope();
    const Envelope::Box world = plain.spatialReference().pannableExtent().box();
    if (plain.isEmpty() || world.is_empty())
        return plain;
    const std::vector<Range> parts = ranges_of_parts(*geometry.getImpl()->core());
    double widest_gap = world.get_width() - plain.width();
    double west = plain.xMin();
    double east = plain.xMax();
    for (double reached = west; const Range& part : parts) {
        if (const double gap = part.vmin - reached; gap > widest_gap) {
            widest_gap = gap;
            west = part.vmin;
            east = reached + world.get_width();
        }
        reached = std::max(reached, part.vmax);
    }
    return {west, plain.yMin(), east, plain.yMax(), plain.spatialReference()};
}

void Wrap_around_util::normalize(Envelope& extent, double low, double high,
                                 const SpatialReference& reference) {
    const double period = 2 * high;
    if (wrap_around_bounds(reference) == 0 || !(period > 0))
        return;
    const double center = extent.centerX();
    if (center > high)
        extent.offset(-std::ceil((center - high) / period) * period, 0);
    else if (center < low)
        extent.offset(std::ceil((low - center) / period) * period, 0);
}

} // namespace VorlRuntimeQt
