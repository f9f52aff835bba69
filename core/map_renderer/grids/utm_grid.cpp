/*
 * Works out which UTM cells exist, which longitudes and latitudes they span, and how their
 * outlines run on the map. An extent is first turned into a range of zones and bands, which may
 * include cells that do not exist, so a caller has to ask is_valid about the cells in it.
 * Projected outlines are kept in a cache that UTM_grid::is_valid also consults, so its answer can
 * turn from true to false once a cell has been projected. The national grid narrows the same
 * results to a fixed list of cells.
 */
#include "core/map_renderer/grids/utm_grid.h"

#include "core/geometry/references/spatial_reference.h"
#include "core/map_renderer/grids/utm_math.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Envelope_2D;
using Geometry::Point_2D;

namespace {

constexpr std::string_view utm_bands = "CDEFGHJKLMNPQRSTUVWX";
constexpr int last_usng_zone = 22;

struct Irregular_cell {
    int zone;
    char band;
    double west, east;
};
constexpr Irregular_cell irregular_cells[] = {{31, 'V', 0, 3},   {32, 'V', 3, 12},
                                              {31, 'X', 0, 9},   {33, 'X', 9, 21},
                                              {35, 'X', 21, 33}, {37, 'X', 33, 42}};

struct Zone_run {
    char band;
    int first, last;
};
// The runs add up to the 123 cells that USN_grid::cell_count reports, so a change here needs one
// there.
constexpr Zone_run usng_zones[] = {{'P', 12, 12}, {'P', 14, 21}, {'Q', 2, 5},   {'Q', 11, 20},
                                   {'R', 1, 3},   {'R', 11, 18}, {'S', 10, 20}, {'T', 9, 22},
                                   {'U', 1, 5},   {'U', 8, 22},  {'V', 1, 22},  {'W', 1, 22}};

// Around Svalbard the odd zones have taken the place of three even ones.
bool is_absorbed_cell(int zone, char band) {
    return band == 'X' && (zone == 32 || zone == 34 || zone == 36);
}

int utm_zone_at(double longitude) {
    // Longitude 3 gives floor(30.5) + 1 = 31. The clamp keeps 180, which would give 61, in zone
    // 60.
    return int(std::clamp(std::floor((longitude + 180) / 6) + 1, 1.0, 60.0));
}

char utm_band_at(double latitude) {
    // Band 'X' is 12 degrees high, so latitude 82 gives index 20 and the clamp brings it back to
    // 19.
    return utm_bands[std::size_t(std::clamp(std::floor((latitude + 80) / 8), 0.0, 19.0))];
}

} // namespace

const Grid_cell Grid_cell::empty_cell;

Grid_cell Grid_cell::construct(const Envelope_2D& box, const Projection_cache& cache) {
    Grid_cell cell;
    int corner = 0;
    for (std::vector<Point_2D>* side : {&cell.west, &cell.north, &cell.east, &cell.south}) {
        *side = Grid_util::project_and_densify_line_from_wgs84(box.query_corner(corner),
                                                               box.query_corner(corner + 1), cache);
        // One missing side empties the whole cell, which is why is_empty can look at the west side
        // alone.
        if (side->empty())
            return {};
        ++corner;
    }
    return cell;
}

Point_2D Grid_cell::centre_point() const {
    // The first point of a side is the corner it starts from, so each corner counts once.
    return is_empty() ? Grid_util::missing_point
                      : (west.front() + north.front() + east.front() + south.front()) * 0.25;
}

char UTM_grid::next_band(char band) {
    // 'X' steps to 'Y', which is no band: a loop up to 'X' ends there, and UTM_grid::is_valid
    // refuses it.
    return char(band + (band == 'H' || band == 'N' ? 2 : 1));
}

char UTM_grid::previous_band(char band) {
    return char(band - (band == 'J' || band == 'P' ? 2 : 1));
}

Envelope_2D UTM_grid::geographic_box(int zone, char lowest_band, char highest_band) {
    // The place in the list gives the latitude: 'V' has index 17 and so starts at -80 + 136 = 56.
    const auto south_of = [](char band) { return -80 + 8 * double(utm_bands.find(band)); };
    Envelope_2D box{std::max(central_meridian_of(zone) - 3, Grid_util::c_min_lon_degrees),
                    south_of(lowest_band),
                    std::min(central_meridian_of(zone) + 3, Grid_util::c_max_lon_degrees),
                    south_of(highest_band) + (highest_band == 'X' ? 12 : 8)};
    // Only the lowest band is looked up, so bands must pass can_coalesce_bands before they share a
    // box.
    for (const Irregular_cell& cell : irregular_cells)
        if (cell.zone == zone && cell.band == lowest_band) {
            box.xmin = cell.west;
            box.xmax = cell.east;
        }
    return box;
}

std::optional<UTM_grid::Cell_range> UTM_grid::intersecting_cells(const Envelope_2D& extent) const {
    if (extent.is_empty())
        return std::nullopt;
    Cell_range range{utm_zone_at(extent.xmin), utm_zone_at(extent.xmax), utm_band_at(extent.ymin),
                     utm_band_at(extent.ymax)};
    if (range.band_min <= 'V' && range.band_max >= 'V') {
        // In band 'V' zone 32 begins at 3°, not at 6°. The west limit may move up only if 'V' is
        // the sole band, since the others still need zone 31 there.
        if (range.band_min == range.band_max && range.zone_min == 31 && extent.xmin > 3)
            range.zone_min = 32;
        // An extent from 2° to 5° at latitude 60 thus gives zones 31 to 32, though both ends
        // compute as 31.
        if (range.zone_max == 31 && extent.xmax > 3)
            range.zone_max = 32;
    }
    // Zone 32 in band 'X' is shared out between 31 and 33, so an extent from 7° to 8° at latitude
    // 75 widens to zones 31 to 33.
    if (is_absorbed_cell(range.zone_min, range.band_max))
        --range.zone_min;
    if (is_absorbed_cell(range.zone_max, range.band_max))
        ++range.zone_max;
    return range;
}

bool UTM_grid::can_coalesce_bands(int zone, char, char highest_band) const {
    // Joining stops short of band 'V' in zones 31 and 32, and of band 'X' in zones 33 to 37,
    // because widths change there.
    return highest_band < 'V' || zone < 31 || zone > 37 || (zone > 32 && highest_band < 'X');
}

bool UTM_grid::is_valid(int zone, char band) const {
    if (zone < 1 || zone > 60 || utm_bands.find(band) == utm_bands.npos ||
        is_absorbed_cell(zone, band))
        return false;
    const auto found = cell_cache_.find({zone, band});
    // A cell that has not been projected yet counts as valid.
    return found == cell_cache_.end() || !found->second.is_empty();
}

UTM_grid::Edges UTM_grid::is_edge(int zone, char band) const {
    const auto is_outside = [this](int other_zone, char other_band) {
        return !is_valid(other_zone + is_absorbed_cell(other_zone, other_band), other_band);
    };
    // Zones do not wrap round here: 0 and 61 are invalid, so zone 1 has a west edge and zone 60 an
    // east edge.
    return {.west = is_outside(zone - 1, band),
            .south = is_outside(zone, previous_band(band)),
            .north = is_outside(zone, next_band(band)),
            .east = is_outside(zone + 1, band)};
}

const Grid_cell& UTM_grid::get_projected_cell(int zone, char band, const Projection_cache& cache) {
    if (!is_valid(zone, band))
        return Grid_cell::empty_cell;
    if (const auto found = cell_cache_.find({zone, band}); found != cell_cache_.end())
        return found->second;
    // An empty result is kept too, which spares a second attempt. The returned reference lasts
    // until clear_cells, as adding to a std::map does not move its entries.
    return cell_cache_[{zone, band}] =
               Grid_cell::construct(geographic_box(zone, band, band), cache);
}

// The whole width, since the antimeridian need not lie on the map's edge.
Envelope_2D UTM_grid::get_projected_xydomain(const Projection_cache& cache) {
    if (!cache.spatial_reference()->is_pannable())
        return {};
    Envelope_2D domain = cache.spatial_reference()->get_pannable_extent();
    const Point_2D south = Grid_util::from_wgs84(0, -80, cache);
    const Point_2D north = Grid_util::from_wgs84(0, 84, cache);
    // Unless both limits can be projected, the pannable extent keeps its own height.
    if (!south.is_NAN() && !north.is_NAN())
        domain.set_coords(domain.xmin, south.y, domain.xmax, north.y);
    return domain;
}

std::optional<UTM_grid::Cell_range> USN_grid::intersecting_cells(const Envelope_2D& extent) const {
    const auto range = UTM_grid::intersecting_cells(extent);
    // Bands can be compared as characters because their order follows the alphabet.
    if (!range || range->zone_min > last_usng_zone || range->band_min > 'W' ||
        range->band_max < 'P')
        return std::nullopt;
    return Cell_range{range->zone_min, std::min(range->zone_max, last_usng_zone),
                      std::max(range->band_min, 'P'), std::min(range->band_max, 'W')};
}

bool USN_grid::can_coalesce_bands(int zone, char lowest_band, char highest_band) const {
    // The list has gaps: zone 13 has 'Q' but no 'P', so those two cannot be joined. Widths need no
    // check, since these zones end at 22, well before the irregular ones.
    for (char band = lowest_band; band <= highest_band; band = next_band(band))
        if (!is_valid(zone, band))
            return false;
    return true;
}

bool USN_grid::is_valid(int zone, char band) const {
    const auto holds_cell = [&](const Zone_run& run) {
        return run.band == band && run.first <= zone && zone <= run.last;
    };
    return std::ranges::any_of(usng_zones, holds_cell) &&
           (band < 'V' || UTM_grid::is_valid(zone, band));
}

} // namespace Vorl_runtimecore::Map_renderer
