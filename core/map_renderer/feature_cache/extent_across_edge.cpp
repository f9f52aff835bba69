#include "core/map_renderer/feature_cache/extent_across_edge.h"

#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Geometry::Envelope_2D;

// Looks for shapes between two meridians, all along the box.
class Gap_finder {
public:
    Gap_finder(const Feature_cache::Feature_source& shapes, const Envelope_2D& box)
        : shapes_(shapes), box_(box) {}

    // To the index a shape cut at the edge seems to span the world, so its parts are looked at,
    // unless there are very many such shapes.
    bool is_open_at(double middle) {
        constexpr int most_cut_shapes = 1000;
        auto rows = search_(middle, middle);
        int count = 0;
        while (count <= most_cut_shapes && rows.next())
            ++count;
        exactly_ = count > 0;
        return count == 0 || (count <= most_cut_shapes && !has_shapes_between_(middle, middle));
    }

    // How far the gap around `middle`, where nothing lies, reaches towards `edge`.
    double find_end(double middle, double edge) const {
        const double precision = 1e-9 * std::abs(edge - middle);
        double empty = middle;
        double taken = edge;
        while (std::abs(taken - empty) > precision) {
            const double between = (empty + taken) / 2;
            (has_shapes_between_(empty, between) ? taken : empty) = between;
        }
        return taken;
    }

private:
    bool has_shapes_between_(double west, double east) const { return search_(west, east).next(); }

    Source_cursor search_(double west, double east) const {
        Envelope_2D between{std::min(west, east), box_.ymin, std::max(west, east), box_.ymax};
        if (exactly_) // a box without an area has no relations
            between.inflate(1e-9 * box_.get_width(), 1e-9 * box_.get_width());
        Geodatabase::Query_filter
            filter( // a table without a spatial index is searched by its shapes
                Feature_cache::quote_identifier(shapes_.get_geometry_field_name()), "");
        const auto area = std::make_shared<Geometry::Envelope>(between);
        if (exactly_)
            filter.set_search_geometry(Geodatabase::Spatial_operator::intersects, area,
                                       shapes_.get_spatial_reference());
        else
            filter.set_search_envelope(area);
        return shapes_.query(filter);
    }

    const Feature_cache::Feature_source& shapes_;
    const Envelope_2D& box_;
    bool exactly_ = false;
};

} // namespace

Envelope_2D extent_across_edge(const Feature_cache::Feature_source& shapes,
                               const Envelope_2D& box) {
    const auto& reference = shapes.get_spatial_reference();
    if (box.is_empty() || !reference || !reference->is_pannable())
        return box;
    const Envelope_2D world = reference->get_pannable_extent();
    const double middle = world.get_center().x;
    if (box.get_width() <= world.get_width() / 2 || box.xmin >= middle || box.xmax <= middle)
        return box;
    Gap_finder gap(shapes, box);
    if (!gap.is_open_at(middle))
        return box;
    const double west = gap.find_end(middle, box.xmax);
    const double east = gap.find_end(middle, box.xmin) + world.get_width();
    return east - west < box.get_width() ? Envelope_2D{west, box.ymin, east, box.ymax} : box;
}

} // namespace Vorl_runtimecore::Map_renderer
