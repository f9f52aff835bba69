#include "core/map_renderer/view/north.h"

#include "core/geometry/references/spatial_reference.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Map_renderer {
namespace {

TEST(North, only_southing_before_westing_makes_a_mirror_image) {
    const struct {
        int code;
        Geometry::Point_2D place;
        bool is_mirrored;
    } cases[] = {
        {5513, {1044492, 741817}, true},    // Prague
        {2065, {1044492, 741817}, true},    // and its degrees from Ferro
        {5514, {-741817, -1044492}, false}, // and to the north and east
        {2053, {50000, 2900000}, false},    // westing and southing
        {3031, {1e6, 1e6}, false},          {3031, {0, 0}, false},
        {3857, {20037508, 0}, false},       {4326, {0, 0}, false},
        {5513, {1e12, 1e12}, false}, // nowhere
    };
    for (const auto& [code, place, is_mirrored] : cases)
        EXPECT_EQ(is_mirror_image(Geometry::Spatial_reference::create(code), place), is_mirrored)
            << code;
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
