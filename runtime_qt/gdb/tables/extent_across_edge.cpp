/*
 * Narrows the box of shapes that lie on both sides of the world's edge. It starts from the middle
 * of the world, which must be free of shapes, and widens that gap by halving towards each side of
 * the box. What remains, with its western part moved east by one world width, is the result.
 */
#include "runtime_qt/gdb/tables/extent_across_edge.h"

#include "runtime_qt/gdb/tables/geodatabase_table_util.h"

namespace VorlRuntimeQt {

namespace {

using Feature_source = Core_cache::Feature_source;

bool has_shapes_between(const Feature_source& shapes, Envelope::Box box, double west, double east) {
    // The ends come in either order, since the search also runs westwards.
    box.xmin = std::min(west, east);
    box.xmax = std::max(west, east);
    Core_gdb::Query_filter filter( // a table without a spatial index is searched by its shapes
        Core_cache::quote_identifier(shapes.get_geometry_field_name()), "");
    filter.set_search_envelope(std::make_shared<Core_geometry::Envelope>(box));
    filter.set_limit(1);
    return shapes.query(filter).next();
}

// How far the gap around `middle`, where nothing lies, reaches towards `edge`.
double end_of_gap(const Feature_source& shapes, const Envelope::Box& box, double middle,
                  double edge) {
    // A billionth of the distance takes about 30 halvings, with one query each.
    const double precision = 1e-9 * std::abs(edge - middle);
    double empty = middle;
    double taken = edge;
    while (std::abs(taken - empty) > precision) {
        const double between = (empty + taken) / 2;
        (has_shapes_between(shapes, box, empty, between) ? taken : empty) = between;
    }
    return taken;
}

} // namespace

Envelope::Box extent_across_edge(const Feature_source& shapes, const Envelope::Box& box,
                                 const SpatialReference& reference) {
    if (box.is_empty() || !reference.isPannable())
        return box;
    const Envelope::Box world = reference.pannableExtent().box();
    const double middle = world.get_center().x;
    // The query comes last, as the comparisons before it cost nothing.
    if (box.get_width() <= world.get_width() / 2 || box.xmin >= middle || box.xmax <= middle ||
        has_shapes_between(shapes, box, middle, middle))
        return box;
    const double west = end_of_gap(shapes, box, middle, box.xmax);
    // In a world from -180 to 180, a gap from -170 to 170 gives a box from 170 to 190, 20 wide
    // instead of 360.
    const double east = end_of_gap(shapes, box, middle, box.xmin) + world.get_width();
    return east - west < box.get_width() ? Envelope::Box{west, box.ymin, east, box.ymax} : box;
}

} // namespace VorlRuntimeQt
