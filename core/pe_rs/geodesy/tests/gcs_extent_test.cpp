/*
 * Tests extents bounded by meridians and parallels: recognising the whole world, locating a point,
 * and intersecting two extents. Every extent carries its own prime meridian and angular unit, so
 * the cases mix these to show that they are reconciled before anything is compared. A west bound
 * greater than the east one means that the extent crosses the antimeridian.
 */
#include "core/pe_rs/geodesy/gcs_extent.h"

#include "core/pe_rs/geodesy/angles.h"

#include <gtest/gtest.h>

namespace Extent_tests {

constexpr double degree = PE_RADIANS_PER_DEGREE;

pe_gcs_extent_t box(double west, double south, double east, double north, double primem = 0) {
    return {west, south, east, north, primem, degree};
}

const pe_gcs_extent_t world = box(-180, -90, 180, 90);

TEST(Gcs_extent, TheWorldInAnyUnit) {
    // The second extent is in units of which 200 make 180 degrees; the third has a degree rounded
    // to 15 digits, which must still count as the world.
    for (const pe_gcs_extent_t extent : {world,
                                         {-200, -100, 200, 100, 0, PE_PI / 200},
                                         {-180, -90, 180, 90, 0, 0.0174532925199433}}) {
        EXPECT_TRUE(pe_gcs_extent_is_world(&extent));
        EXPECT_NEAR(pe_gcs_extent_area_wgs1984(&extent), 510065621724088.4, 2);
    }
    // A full turn that starts at 0 is not taken for the world, and the last intersection case
    // reports it as degenerate.
    const pe_gcs_extent_t from_zero = box(0, -90, 360, 90);
    EXPECT_FALSE(pe_gcs_extent_is_world(&from_zero));
}

TEST(Gcs_extent, PlacesPointsAcrossTheAntimeridian) {
    const pe_gcs_extent_t extent = box(170, 0, -170, 10);
    EXPECT_EQ(pe_gcs_extent_relation(&extent, -180, 5, degree, 0), PE_EXTENT_INSIDE);
    EXPECT_EQ(pe_gcs_extent_relation(&extent, -170, 5, degree, 0), PE_EXTENT_ON_EDGE);
    EXPECT_EQ(pe_gcs_extent_relation(&extent, 170, 10, degree, 0), PE_EXTENT_ON_CORNER);
    EXPECT_EQ(pe_gcs_extent_relation(&extent, 0, 5, degree, 0), PE_EXTENT_OUTSIDE);
    // 100 units are 90 degrees, and the point's prime meridian adds 85, which makes 175 and lies
    // between 170 and -170.
    EXPECT_TRUE(pe_gcs_extent_inside(&extent, 100, 5, PE_PI / 200, 85));
    EXPECT_FALSE(pe_gcs_extent_inside(nullptr, 175, 5, degree, 0));
}

TEST(Gcs_extent, Intersections) {
    // Pieces are expressed from the first extent's prime meridian: -12 to 8 from meridian 2 is -10
    // to 10, which meets 5 to 20 in 5 to 10, written as 3 to 8.
    const struct {
        pe_gcs_extent_t first, second;
        pe_extent_overlap_t overlap;
        pe_gcs_extent_t pieces[2];
    } cases[] = {
        {box(170, 0, -170, 10), world, PE_EXTENTS_FIRST_WITHIN, {box(170, 0, -170, 10), {}}},
        {world, box(170, 0, -170, 10), PE_EXTENTS_ONE_PIECE, {box(170, 0, -170, 10), {}}},
        {box(180, 0, -170, 10), world, PE_EXTENTS_FIRST_WITHIN, {box(-180, 0, -170, 10), {}}},
        {box(-12, 0, 8, 10, 2), box(5, 5, 20, 20), PE_EXTENTS_ONE_PIECE, {box(3, 5, 8, 10, 2), {}}},
        {box(170, 0, -170, 10),
         box(-175, 0, 175, 10),
         PE_EXTENTS_TWO_PIECES,
         {box(-175, 0, -170, 10), box(170, 0, 175, 10)}},
        {box(170, 0, -170, 10),
         box(175, 0, -160, 10),
         PE_EXTENTS_ONE_PIECE,
         {box(175, 0, -170, 10), {}}},
        {box(0, 0, 10, 10), box(10, 0, 20, 10), PE_EXTENTS_DISJOINT, {}},
        {box(0, -90, 360, 90), world, PE_EXTENTS_DEGENERATE, {}},
    };
    for (const auto& c : cases) {
        // Filled with the world beforehand, so that a piece left unwritten would not pass for the
        // empty one expected.
        pe_gcs_extent_t pieces[2] = {world, world};
        EXPECT_EQ(pe_gcs_extent_intersect(&c.first, &c.second, pieces), c.overlap) << &c - cases;
        EXPECT_TRUE(pe_gcs_extent_eq(&pieces[0], &c.pieces[0])) << &c - cases;
        EXPECT_TRUE(pe_gcs_extent_eq(&pieces[1], &c.pieces[1])) << &c - cases;
    }
}

} // namespace Extent_tests
