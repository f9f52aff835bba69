/*
 * Turns geographic extents into cell outlines and labels, and adds the two halves of the polar cap
 * once per request. The grid supplies a range of candidate cells; the valid ones are drawn,
 * clipped to the extent, and labelled at their centre. Setup must come before drawing, because
 * both grids hold results that belong to one map. When one extent takes in the entire grid, the
 * collector is told that its lines or labels are complete.
 */
#include "core/map_renderer/grids/utm_grid_renderer.h"

#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// In degrees: by this much an extent that has been to the map and back may miss a cell's edge.
constexpr double cell_edge_slack = 2e-4;

} // namespace

void UTM_grid_renderer::init(const Map& map, std::shared_ptr<Projection_cache> cache) {
    // The base goes first, since the UPS grid below is set up from cache_.
    Grid_renderer::init(map, std::move(cache));
    // The kept outlines are in the coordinates of the map before.
    utm_grid_->clear_cells();
    if (ups_grid_)
        ups_grid_->initialize(*cache_->spatial_reference());
}

void UTM_grid_renderer::calc_intersecting_geographic_(std::span<const Envelope_2D> extents,
                                                      const Request& request) {
    Grid_renderer::calc_intersecting_geographic_(extents, request);
    if (ups_grid_ && ups_grid_->pole_type() != UPS_grid::Pole_type::none)
        add_cap_(request);
}

void UTM_grid_renderer::calc_intersecting_geographic_(const Envelope_2D& extent,
                                                      const Request& request) {
    const auto range = utm_grid_->intersecting_cells(extent);
    if (!range)
        return;
    const Envelope_2D loose_extent = extent.get_inflated(cell_edge_slack, cell_edge_slack);
    int whole_cells = 0;
    for (int zone = range->zone_min; zone <= range->zone_max; ++zone)
        for (char band = range->band_min; band <= range->band_max;
             band = UTM_grid::next_band(band)) {
            if (!utm_grid_->is_valid(zone, band))
                continue;
            // Counts the cells that lie wholly in this extent; the slack keeps a rounding error at
            // the edge from losing one.
            whole_cells += loose_extent.contains(UTM_grid::geographic_box(zone, band, band));
            if (request.lines)
                add_outline_(zone, band, extent, request.collector);
            // The zone takes two digits, so zone 7 in band 'Q' is labelled 07Q.
            if (request.labels)
                request.collector.add_to_buffer(
                    utm_grid_->get_projected_cell(zone, band, *cache_).centre_point(),
                    {char('0' + zone / 10), char('0' + zone % 10), band}, {}, style());
        }
    // The count starts afresh with each extent, so several extents that cover the grid between
    // them do not make it complete. For UTM it must reach 60 * 20 - 3 = 1197.
    if (whole_cells == utm_grid_->cell_count()) {
        request.collector.lines_complete = request.lines;
        request.collector.labels_complete = request.labels;
    }
}

// A cell draws its west and south sides, and the others only where no neighbour does.
//
// Only what lies in the extent is projected. The straight pieces of a whole side can stray from it
// by hundreds of metres, and its far end may lie beyond the map's horizon.
void UTM_grid_renderer::add_outline_(int zone, char band, const Envelope_2D& extent,
                                     Grid_sequences& collector) {
    const Envelope_2D box = UTM_grid::geographic_box(zone, band, band);
    const Envelope_2D loose_extent = extent.get_inflated(cell_edge_slack, cell_edge_slack);
    const auto add_side = [&](Point_2D from, Point_2D to) {
        // A side has no width, so without the slack a tiny error could lose one that runs along
        // the edge of the extent.
        if (!loose_extent.is_intersecting(Envelope_2D::from_corners(from, to)))
            return;
        from = extent.snap_clip(from);
        to = extent.snap_clip(to);
        // A side that meets the extent in a single point clips to two equal ends and is dropped.
        if (from != to)
            collector.add_to_buffer(
                Grid_util::project_and_densify_line_from_wgs84(from, to, *cache_), style());
    };
    const UTM_grid::Edges edges = utm_grid_->is_edge(zone, band);
    // The east side of zone 60 and the west side of zone 1 are the same meridian, 180°. Across the
    // world edge zone 1 draws it, and a second line on top would spoil a dashed style.
    const bool zone_1_draws_east = zone == 60 && collector.crosses_world_edge;
    add_side({box.xmin, box.ymin}, {box.xmin, box.ymax});
    add_side({box.xmin, box.ymin}, {box.xmax, box.ymin});
    if (edges.east && !zone_1_draws_east)
        add_side({box.xmax, box.ymin}, {box.xmax, box.ymax});
    if (edges.north)
        add_side({box.xmin, box.ymax}, {box.xmax, box.ymax});
}

void UTM_grid_renderer::add_cap_(const Request& request) const {
    if (request.lines) {
        // A copy, so that the labels below keep the plain style.
        Style dashed = style();
        dashed.line_style = Simple_line_symbol_style::Dash;
        request.collector.add_to_buffer(ups_grid_->get_0_180_line(*cache_), dashed);
    }
    if (request.labels) {
        const bool is_north = ups_grid_->pole_type() == UPS_grid::Pole_type::north;
        // The 0° to 180° line parts the cap into a western and an eastern half. A quarter of the
        // way in from either end of the cross axis is about the middle of a half.
        const auto [west, east] = ups_grid_->get_90_90_line(*cache_);
        request.collector.add_to_buffer(west * 0.75 + east * 0.25, is_north ? "Y" : "A", {},
                                        style());
        request.collector.add_to_buffer(west * 0.25 + east * 0.75, is_north ? "Z" : "B", {},
                                        style());
    }
}

} // namespace Vorl_runtimecore::Map_renderer
