#pragma once

#include "core/map_renderer/grids/grid_renderer.h"
#include "core/map_renderer/grids/utm_grid.h"

namespace Vorl_runtimecore::Map_renderer {

// This renderer draws the outlines and names of the cells of UTM, and on a polar map the two halves
// of the cap.
class UTM_grid_renderer final : public Grid_renderer {
public:
    // Without `ups_grid` there is no cap.
    static std::shared_ptr<UTM_grid_renderer> create(std::string name,
                                                     std::shared_ptr<UTM_grid> utm_grid,
                                                     std::shared_ptr<UPS_grid> ups_grid,
                                                     const Style& style) {
        return std::make_shared<UTM_grid_renderer>(std::move(name), std::move(utm_grid),
                                                   std::move(ups_grid), style);
    }
    UTM_grid_renderer(std::string name, std::shared_ptr<UTM_grid> utm_grid,
                      std::shared_ptr<UPS_grid> ups_grid, const Style& style)
        : Grid_renderer(std::move(name), style), utm_grid_(std::move(utm_grid)),
          ups_grid_(std::move(ups_grid)) {}

    // Also sets the two grids up for this map, for the finer levels as well.
    void init(const Map& map, std::shared_ptr<Projection_cache> cache) override;

private:
    Envelope_2D get_xydomain_() const override { return UTM_grid::get_projected_xydomain(*cache_); }
    void calc_intersecting_geographic_(std::span<const Envelope_2D> extents,
                                       const Request& request) override;
    void calc_intersecting_geographic_(const Envelope_2D& extent, const Request& request) override;

    void add_outline_(int zone, char band, const Envelope_2D& extent, Grid_sequences& collector);
    void add_cap_(const Request& request) const;

    const std::shared_ptr<UTM_grid> utm_grid_;
    const std::shared_ptr<UPS_grid> ups_grid_;
};

} // namespace Vorl_runtimecore::Map_renderer
