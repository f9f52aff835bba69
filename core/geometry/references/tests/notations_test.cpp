/*
 * Checks the conversions between points and coordinate notations such as MGRS, UTM and degree
 * texts. A projected system goes through its geographic one in both directions, and a list with
 * one bad item throws as a whole. The kind of exception tells a failed notation from an unusable
 * argument.
 */
#include "core/geometry/references/tests/support.h"

namespace Vorl_runtimecore::Geometry::Reference_tests {
namespace {

using Mgrs_mode = Spatial_reference::Mgrs_conversion_mode;
using Utm_flags = Spatial_reference::Utm_conversion_mode_flags;

TEST(Reference_notations, a_projected_system_converts_through_its_geographic_one) {
    const auto zone_18 = sr(32618);
    const Spatial_reference::Texts expected{"18S UJ 23383 08450"};
    EXPECT_EQ(zone_18->to_military_grid(Mgrs_mode::automatic, 5, false, true, {{323383, 4308450}}),
              expected);
    // The point has whole metres and five digits resolve one metre, so nothing is lost on the way
    // back.
    const Point_2D back = zone_18->from_military_grid(expected, Mgrs_mode::new_style).at(0);
    EXPECT_NEAR(back.x, 323383, 1e-6);
    EXPECT_NEAR(back.y, 4308450, 1e-6);
    // Longitude 180 comes out in zone 1, and precision 0 leaves the zone and the letters alone.
    EXPECT_EQ(sr(4326)->to_military_grid(Mgrs_mode(7), 0, false, false, {{180, 0}}).at(0), "01NAL");
}

TEST(Reference_notations, degree_texts_may_have_typographic_marks) {
    const auto wgs84 = sr(4326);
    // Points have the longitude first although the texts begin with the latitude.
    const Spatial_reference::Points expected{{-120.25, 45.5}};
    EXPECT_EQ(wgs84->from_decimal_degree({"45.5° N 120.25º W"}), expected);
    EXPECT_EQ(wgs84->from_degree_decimal_minute({"45˚30’N 120⁰15´W"}), expected);
    EXPECT_EQ(wgs84->from_degree_minute_second({"45°30′0″N 120°15′0”W"}), expected);
    // A lone byte B0 is the degree sign of Latin-1 but not valid UTF-8.
    EXPECT_THROW(wgs84->from_decimal_degree({"45\xB0 120\xB0"}), Invalid_argument_exception);
}

TEST(Reference_notations, one_bad_item_fails_its_list) {
    const auto wgs84 = sr(4326);
    // UTM ends at 84 degrees north, so the second point spoils the list.
    EXPECT_THROW(
        wgs84->to_universal_transverse_mercator(Utm_flags::no_mode, true, {{0, 0}, {0, 85}}),
        Notation_conversion_exception);
    EXPECT_THROW(wgs84->to_global_area({{quiet_nan, 0}}), Notation_conversion_exception);
    EXPECT_THROW(wgs84->from_world_geographic_reference({"NGAA0000", ""}),
                 Notation_conversion_exception);
    // 105E lies opposite the zone's central meridian, 75W: the text is readable, but the point
    // cannot be projected.
    EXPECT_THROW(sr(32618)->from_decimal_degree({"0N 75W", "0N 105E"}), Invalid_argument_exception);
    EXPECT_THROW(sr(32618)->to_global_area({{1e9, 0}}), Invalid_argument_exception);
    EXPECT_THROW(wgs84->to_military_grid({}, -1, false, false, {{0, 0}}),
                 Invalid_argument_exception);
    // Without points the bad precision goes unnoticed, while a local system, below, throws even
    // for an empty list.
    EXPECT_TRUE(wgs84->to_military_grid({}, -1, false, false, {}).empty());
    EXPECT_THROW(Spatial_reference::create_local()->to_global_area({}), Invalid_call_exception);
}

} // namespace
} // namespace Vorl_runtimecore::Geometry::Reference_tests
