#pragma once

#include "core/map_renderer/grids/grid_util.h"

#include <map>

namespace Vorl_runtimecore::Map_renderer {

// A grid cell is the outline of a box of longitudes and latitudes, in map coordinates.
struct Grid_cell {
    using Point_2D = Geometry::Point_2D;

    // Empty if the map cannot show all of the outline.
    static Grid_cell construct(const Geometry::Envelope_2D& box, const Projection_cache& cache);
    static const Grid_cell empty_cell;

    bool is_empty() const { return west.empty(); }

    // Halfway between the corners; NaN for an empty cell.
    Point_2D centre_point() const;

    // Clockwise, from the south-west corner.
    std::vector<Point_2D> west, north, east, south;
};

// The UTM grid is the layout of the cells that 60 zones and the bands from 'C' to 'X' make between
// 80° south and 84° north, with their exceptions around Norway and Svalbard. It keeps the cells
// that it has projected, and serves one thread at a time.
class UTM_grid {
public:
    struct Cell_range {
        int zone_min, zone_max;
        char band_min, band_max;
    };

    // The sides of a cell beyond which the grid does not go on.
    struct Edges {
        bool west, south, north, east;
    };

    static std::shared_ptr<UTM_grid> create() { return std::make_shared<UTM_grid>(); }
    virtual ~UTM_grid() = default;

    // These step over 'I' and 'O', which are no bands.
    static char next_band(char band);
    static char previous_band(char band);

    // In degrees, of one cell or of several that can coalesce.
    static Geometry::Envelope_2D geographic_box(int zone, char lowest_band, char highest_band);

    // A range that holds all cells in a geographic extent, and may hold others.
    virtual std::optional<Cell_range> intersecting_cells(const Geometry::Envelope_2D& extent) const;

    // Whether these cells of a zone are equally wide, and so may be drawn as one.
    virtual bool can_coalesce_bands(int zone, char lowest_band, char highest_band) const;

    // A cell that has turned out empty on the map is no longer valid.
    virtual bool is_valid(int zone, char band) const;
    Edges is_edge(int zone, char band) const;
    virtual int cell_count() const { return 1197; }

    // Empty unless it is valid. All calls until `clear_cells` must pass the same map's cache.
    const Grid_cell& get_projected_cell(int zone, char band, const Projection_cache& cache);
    void clear_cells() { cell_cache_.clear(); }

    // What the grid covers of a map that can wrap; empty for all others.
    static Geometry::Envelope_2D get_projected_xydomain(const Projection_cache& cache);

private:
    std::map<std::pair<int, char>, Grid_cell> cell_cache_;
};

// The United States National Grid is the part of the UTM grid that covers that country.
class USN_grid final : public UTM_grid {
public:
    static std::shared_ptr<USN_grid> create() { return std::make_shared<USN_grid>(); }

    std::optional<Cell_range>
    intersecting_cells(const Geometry::Envelope_2D& extent) const override;
    bool can_coalesce_bands(int zone, char lowest_band, char highest_band) const override;
    bool is_valid(int zone, char band) const override;
    int cell_count() const override { return 123; }
};

} // namespace Vorl_runtimecore::Map_renderer
