/*
 * Holds horizons and the coordinate system summary to known numbers: box limits, part sizes and
 * order, relation codes, flags and domains. Most tests are a table of cases and one loop, which
 * builds a system from a projection name, a flattening and a few parameter values, then compares
 * what is generated from it. Region and outline are generated separately from the same system, so
 * several tests check that the two fit together. Parameters that a case leaves out keep their
 * defaults, and some expected values depend on those.
 */
#include "core/pe_rs/horizons/builders.h"
#include "core/pe_rs/horizons/horizon_list.h"
#include "core/pe_rs/horizons/tests/systems.h"
#include "core/pe_rs/projections/geog_to_proj.h"

namespace Test_horizons {
namespace {

// An angle of 2e-7 radians is about 1.15e-5 degrees.
constexpr double margin_degrees = 2e-7 / PE_RADIANS_PER_DEGREE;

TEST(Horizon_registry, FollowsTheProjections) {
    // The two tables are matched by index, so a projection added to one needs its entry at the
    // same place in the other. The horizon table also holds a null after its last counted entry.
    ASSERT_EQ(pe_horzlist_tbl_cnt, pe_projlist_count());
    for (int i = 0; i < pe_horzlist_tbl_cnt; ++i)
        EXPECT_EQ(pe_horzlist_tbl[i]->code, pe_projlist_tbl[i]->code) << pe_projlist_tbl[i]->name;
    EXPECT_EQ(pe_horzlist_tbl[pe_horzlist_tbl_cnt], nullptr);
}

TEST(Horizon_registry, DefaultsLeaveNoParameterMissing) {
    for (const pe_prj_vector_t* entry : pe_projlist_tbl) {
        const pe_object_ptr projection(pe_projlist_projection_from_code(entry->code, nullptr));
        pe_object_t* parameters[PE_PARM_MAX];
        const int count = pe_projection_defaults(projection.get(), parameters);
        // The returned count must equal the number of slots filled, and the projection's own check
        // must accept its defaults as they are. The objects belong to the caller, hence the
        // deletion below.
        EXPECT_EQ(count, PE_PARM_MAX - std::ranges::count(parameters, nullptr)) << entry->name;
        EXPECT_EQ(entry->valid(parameters, entry->name, nullptr), 1) << entry->name;
        for (pe_object_t* parameter : parameters)
            pe_object_del(parameter);
    }
}

TEST(Horizon_relation, TellsVerticesEdgesCopiesAndHoles) {
    using namespace Pe_horizons;
    const pe_object_ptr system = make_system("Mercator", sphere);
    const Points triangle{{170, 0}, {170, 20}, {190, 0}};
    const Part cases[] = {box({0, -90}, {360, 60}, PE_REPLICATE_WEST),
                          ring(triangle, PE_REPLICATE_WEST), hole(triangle, PE_REPLICATE_WEST),
                          ring(triangle)};
    // Column i of `relation` belongs to cases[i], with 0 for outside, 1 for an edge, 3 for a
    // vertex and 4 for inside. The point (185, 2) is first wrapped to -175. The ring marked for a
    // western copy finds it again at 185 and answers 4, the hole turns the same hit into 0, and
    // the ring without the mark never sees it. The point (160, 0) touches no triangle, so the ring
    // says 0 and the hole says 4.
    const struct {
        double x, y;
        int relation[4];
    } points[] = {
        {175, 5, {4, 4, 0, 4}}, {170, 20, {4, 3, 3, 3}},   {175, 15, {4, 1, 1, 1}},
        {175, 0, {4, 1, 1, 1}}, {-175, 2, {4, 4, 0, 0}},   {185, 2, {4, 4, 0, 0}},
        {160, 0, {4, 0, 4, 0}}, {0, 60, {3, 0, 4, 0}},     {10, 60, {1, 0, 4, 0}},
        {10, 61, {0, 0, 4, 0}}, {PE_NAN, 5, {0, 0, 0, 0}},
    };
    for (int i = 0; i < 4; ++i) {
        // The fold line comes first to show that a part that is neither box nor ring is passed
        // over and does not decide what counts as elsewhere.
        const Part parts[] = {fold_line({0, 0}, {180, 5}), cases[i]};
        const pe_horizon_ptr horizon(publish(parts));
        for (const auto& [x, y, relation] : points)
            EXPECT_EQ(
                pe_point_to_horizon_relation(system.get(), horizon.get(), PE_HORIZON_GCS, x, y),
                relation[i])
                << i << ": " << x << ", " << y;
    }

    // With no horizon given, the relation has to generate one. The latitude 89.5 lies beyond the
    // limit of 89 that the Mercator box has in the next test. The last two lines keep apart a
    // missing system, which is merely outside, and an unknown type, which is an error.
    EXPECT_EQ(pe_point_to_horizon_relation(system.get(), nullptr, PE_HORIZON_GCS, 0, 89.5), 0);
    EXPECT_EQ(pe_point_to_horizon_relation(system.get(), nullptr, PE_HORIZON_PCS, 1e6, 1e6), 4);
    EXPECT_EQ(pe_point_to_horizon_relation(nullptr, nullptr, PE_HORIZON_PCS, 0, 0), 0);
    EXPECT_EQ(pe_point_to_horizon_relation(system.get(), nullptr, 3, 0, 0), -1);
}

TEST(Horizon, GeographicBoxes) {
    // `m` is the strip left free beside a cut. `all` reaches a full turn to either side, so a box
    // from -all to all covers any wrapped longitude by itself and is expected to have no copies.
    // In the perspective case the eye is one radius up and sees acos(1/2) = 60 degrees from the
    // pole, down to latitude 30, from where the box stays 50 margins away.
    constexpr double m = margin_degrees, all = 360 + m;
    const struct {
        const char* projection;
        double flattening;
        Values values;
        double west, south, east, north;
        int replicate;
    } cases[] = {
        {"Robinson", spheroid, {{cm, 90}}, -90 + m, -90, 270 - m, 90, 3},
        {"Mercator", spheroid, {{cm, 180}}, m, -89, 360 - m, 89, 1},
        {"Transverse_Mercator", spheroid, {{cm, -60}}, -105, -90, -15, 90, 2},
        {"Transverse_Mercator_Complex", spheroid, {{cm, 100}}, 20, -89, 180, 89, 1},
        {"Stereographic_South_Pole", spheroid, {{sp1, -90}}, -all, -90, all, 45, 0},
        {"Lambert_Azimuthal_Equal_Area", spheroid, {{lat0, 90}}, -all, -90 + m, all, 90, 0},
        {"Lambert_Conformal_Conic",
         sphere,
         {{sp1, 33}, {sp2, 45}},
         -180 + m,
         -69.9333333333,
         180 - m,
         90,
         3},
        {"Lambert_Conformal_Conic",
         sphere,
         {{sp1, 90}, {sp2, 90}, {scale, 0.5}},
         -all,
         -67.5,
         all,
         90,
         0},
        {"Ney_Modified_Conic", spheroid, {{sp1, -60}, {sp2, -30}}, -all, -90, all, 67, 0},
        {"Equidistant_Conic",
         sphere,
         {{sp1, 30}, {sp2, 60}},
         -180 + m / 100,
         -90,
         180 - m / 100,
         1.5707961039102005 / PE_RADIANS_PER_DEGREE,
         3},
        {"Vertical_Near_Side_Perspective",
         sphere,
         {{latc, 90}, {height, radius}},
         -all,
         30 + 50 * m,
         all,
         90,
         0},
        {"Hotine_Oblique_Mercator_Azimuth_Center",
         spheroid,
         {{lonc, 0}, {latc, 0}, {azimuth, 270}},
         -179,
         -89,
         179,
         89,
         3},
        {"Cube", sphere, {{option, 902}}, -all, -90, all, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.projection);
        const pe_horizon_ptr horizon =
            gcs_horizon(make_system(c.projection, c.flattening, c.values));
        ASSERT_TRUE(horizon);
        // Only a box keeps its low corner in coord[0] and its high corner in coord[1], so the
        // limits below mean nothing for another kind.
        ASSERT_EQ(horizon->kind, PE_HORIZON_BOX);
        EXPECT_EQ(horizon->replicate, c.replicate);
        // The tolerance is far below the margin, even below the hundredth of it used for
        // Equidistant_Conic, so a lost or doubled margin fails here.
        EXPECT_NEAR(horizon->coord[0][0], c.west, 1e-9);
        EXPECT_NEAR(horizon->coord[0][1], c.south, 1e-9);
        EXPECT_NEAR(horizon->coord[1][0], c.east, 1e-9);
        EXPECT_NEAR(horizon->coord[1][1], c.north, 1e-9);
    }
}

// Readers take the parts by position.
TEST(Horizon, PartsComeInTheirOrder) {
    const struct {
        const char* projection;
        double flattening;
        Values values;
        // One entry for each part of the region, in order, with the number of points and the flags
        // for copies; a box counts 2 points, its corners. `outline_size` is the size of the first
        // part on the projected side. A change in how densely a curve is sampled shows up in these
        // numbers.
        std::vector<int> sizes, replicates;
        int outline_size;
    } cases[] = {
        {"Mollweide", sphere, {}, {2}, {3}, 1465},
        {"Loximuthal", sphere, {}, {2}, {3}, 3363},
        {"Albers", sphere, {{sp1, 90}, {sp2, 30}}, {2}, {3}, 1443},
        {"Gauss_Kruger", spheroid, {}, {2}, {3}, 1681},
        {"Gauss_Kruger", sphere, {}, {2883}, {2}, 2883},
        {"Two_Point_Equidistant", sphere, {{lon2, 90}, {lat2, 0}}, {1473}, {2}, 1473},
        {"Two_Point_Equidistant", sphere, {{lon1, 10}, {lat1, 90}}, {1480}, {3}, 1478},
        {"Rectified_Skew_Orthomorphic_Center",
         sphere,
         {{lonc, 0}, {latc, 0}, {azimuth, 90}},
         {2},
         {3},
         4289},
        {"Krovak", spheroid, {{lonc, 20}, {azimuth, 0}}, {5, 5}, {0, 2}, 1443},
        {"Goode_Homolosine",
         sphere,
         {{option, 0.9995}},
         {1443, 722, 722, 722, 722},
         {1, 2, 2, 2, 1},
         4321},
        {"Berghaus_Star", sphere, {{lat0, -90}}, {722, 722, 722, 722, 722}, {3, 1, 2, 1, 2}, 3601},
        {"Berghaus_Star",
         sphere,
         {{lat0, -45}},
         {902, 1802, 1802, 1802, 1802, 901, 724, 361},
         {3, 1, 2, 1, 2, 3, 0, 1},
         9001},
        {"Cube",
         sphere,
         {{option, -1}},
         {19, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2},
         {3, 3, 1, 1, 2, 3, 1, 1, 2, 2, 2},
         15},
        {"Cube",
         sphere,
         {{option, 6}},
         {19, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2},
         {1, 3, 1, 1, 2, 3, 1, 1, 2, 3, 3},
         15},
        {"Cube",
         sphere,
         {{option, 2}},
         {9, 13, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2},
         {3, 3, 3, 1, 1, 2, 3, 1, 1, 2, 3, 2},
         15},
        {"Fuller",
         sphere,
         {{option, 105}},
         {543, 543, 543, 543, 543, 543, 531, 531, 531, 531, 531, 531, 531},
         {3, 2, 1, 1, 1, 1, 2, 1, 1, 3, 1, 1, 1},
         167},
        {"Fuller", sphere, {{option, 15}}, {1556}, {0}, 4},
        {"Fuller", sphere, {{option, 117}}, {1037}, {1}, 5},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.projection << ", case " << &c - cases);
        const pe_object_ptr system = make_system(c.projection, c.flattening, c.values);
        const pe_horizon_ptr region = gcs_horizon(system), outline = pcs_horizon(system);
        std::vector<int> sizes, replicates;
        for (const pe_horizon_t& part : parts_of(region)) {
            sizes.push_back(part.size);
            replicates.push_back(part.replicate);
        }
        // Whole lists are compared, so a part that is missing, added or swapped with another fails
        // even if the rest are right.
        EXPECT_EQ(sizes, c.sizes);
        EXPECT_EQ(replicates, c.replicates);
        // A missing outline reads as size 0 and fails the comparison instead of being
        // dereferenced.
        EXPECT_EQ(outline ? outline->size : 0, c.outline_size);
    }
}

TEST(Horizon, ImpossibleParametersGiveNoOutline) {
    // Each set makes the projection degenerate. A standard parallel of 90 gives
    // Cylindrical_Equal_Area a width of cos 90 = 0, parallels of 90 and -90 give Albers a cone
    // constant of (1 - 1) / 2 = 0, and a height of 0 puts the eye on the surface, where it sees no
    // area.
    const std::pair<const char*, Values> cases[] = {
        {"Cylindrical_Equal_Area", {{sp1, 90}}},
        {"Albers", {{sp1, 90}, {sp2, -90}}},
        {"Lambert_Conformal_Conic", {{sp1, 90}, {sp2, 45}}},
        {"Ney_Modified_Conic", {{sp1, 30}, {sp2, -30}}},
        {"Vertical_Near_Side_Perspective", {{height, 0}}},
        {"IGAC_Plano_Cartesiano", {{latc, 89.95}}},
        {"Two_Point_Equidistant", {{lon2, 180}, {lat2, 0}}},
        {"Hotine_Oblique_Mercator_Two_Point_Center", {{lon2, 0}, {lat2, 0}}},
        {"Krovak", {{pseudo_sp, 0}}},
    };
    for (const auto& [projection, values] : cases) {
        const pe_object_ptr system = make_system(projection, spheroid, values);
        EXPECT_FALSE(pcs_horizon(system)) << projection;
        // The summary may be absent or may come without a domain; it must not claim a domain that
        // no outline supports.
        const auto info = info_of(system);
        EXPECT_FALSE(info && (info->flags & PE_PCSINFO_DOMAIN_PRESENT)) << projection;
    }
}

TEST(Horizon, CircleThroughOrAroundAPole) {
    using namespace Pe_horizons;
    const auto circle = [](double latitude, double angle) {
        return pe_horizon_gcs_circle_setup(1, 0, degrees(100), degrees(latitude), degrees(angle),
                                           0.25);
    };
    // The radius is just what is left to the pole, 30 + 60 = 90. The circle meets the pole at
    // right angles to its central meridian 100, hence the longitudes 100 + 90 = 190 and 100 - 90 =
    // 10 for points that share the latitude of the pole.
    const Part through = circle(30, 60);
    EXPECT_NEAR(through.points.front().x, degrees(190), 1e-12);
    EXPECT_NEAR(through.points.end()[-2].x, degrees(10), 1e-12);
    EXPECT_EQ(through.points.front().y, PE_HALF_PI);

    const Part around = circle(30, 100); // the hole around the antipode holds the south pole
    EXPECT_FALSE(around.inclusive);
    EXPECT_EQ(around.points.front().x, -PE_TWO_PI);
    EXPECT_EQ(around.points.front().y, -PE_HALF_PI);
    // The first point and the last two are left out, since the ring starts on the south pole,
    // which is 120 degrees from the centre and not 100. The points between must lie on the circle
    // and run eastwards without turning back.
    for (std::size_t i = 1; i + 2 < around.points.size(); ++i) {
        EXPECT_NEAR(Sphere{1}.distance({degrees(100), degrees(30)}, around.points[i]), degrees(100),
                    1e-5);
        EXPECT_GE(around.points[i].x, around.points[i - 1].x);
    }
}

TEST(Pcsinfo, DescribesPolesAndShape) {
    const struct {
        const char* projection;
        double flattening;
        Values values;
        std::uint32_t flags;
        // Cases that leave this out expect 0. The -75 in others comes from the defaults, as those
        // cases set no longitude of centre. For two points at longitudes 0 and 90 on the equator
        // it is the middle, 45.
        double central_meridian = 0;
    } cases[] = {
        {"Mollweide", sphere, {{cm, 11}}, 0x1655, 11},
        {"Eckert_IV_Auxiliary_Sphere", spheroid, {}, 0x1e99},
        {"Plate_Carree", spheroid, {}, 0x11699},
        {"Bonne", spheroid, {{sp1, 45}}, 0x1455},
        {"Winkel_Tripel", sphere, {{sp1, 90}}, 0x1655},
        {"Mercator_Auxiliary_Sphere", spheroid, {}, 0x11200},
        {"Transverse_Mercator", spheroid, {{cm, 9}}, 0x1855, 9},
        {"Cassini", sphere, {}, 0x1666},
        {"Stereographic_South_Pole", spheroid, {}, 0x1260},
        {"Stereographic", sphere, {{lat0, 45}}, 0x1256},
        {"Stereographic", sphere, {{lat0, -50}}, 0x1260},
        {"Azimuthal_Equidistant", spheroid, {}, 0x1666},
        {"Azimuthal_Equidistant", spheroid, {{lat0, 90}}, 0x1606},
        {"Orthographic", sphere, {{latc, 0}}, 0x1200, -75},
        {"Local", spheroid, {{latc, 90}, {azimuth, 30}}, 0x1206, 150},
        {"Local", spheroid, {{azimuth, 10}}, 0x0206, -75},
        {"Albers", spheroid, {{sp1, 90}, {sp2, 90}}, 0x16d6},
        {"Albers", sphere, {{sp1, 90}, {sp2, 0}}, 0x1ed5},
        {"Albers", spheroid, {{sp1, -90}, {sp2, -30}}, 0x1c5d},
        {"Equidistant_Conic", spheroid, {{sp1, 30}}, 0x1cdd},
        {"Lambert_Conformal_Conic", spheroid, {{sp1, 33}, {sp2, 45}}, 0x1805},
        {"Lambert_Conformal_Conic", spheroid, {{sp1, -10}, {sp2, -30}}, 0x1a50},
        {"Ney_Modified_Conic", spheroid, {{sp1, -60}, {sp2, -30}}, 0x1a60},
        {"New_Zealand_Map_Grid", spheroid, {{lat0, -75}}, 0x60},
        {"Two_Point_Equidistant", sphere, {{lon2, 90}, {lat2, 0}}, 0x66, 45},
        {"Two_Point_Equidistant", sphere, {{lat1, 45}, {lon2, 180}, {lat2, 45}}, 0x06, -90},
        {"Hotine_Oblique_Mercator_Azimuth_Center", sphere, {{lonc, 20}, {latc, 0}}, 0x66, 20},
        {"Hotine_Oblique_Mercator_Azimuth_Center",
         sphere,
         {{lonc, 20}, {latc, 0}, {azimuth, 90}},
         0x1000,
         20},
        {"Krovak", spheroid, {{pseudo_sp, 78.5}, {azimuth, 30.3}}, 0, -75},
        {"Krovak", spheroid, {{azimuth, 0}, {x_scale, -1}, {rotation, 90}}, 0x1005, -75},
        {"Laborde_Oblique_Mercator", spheroid, {{latc, -31}}, 0x60, -75},
        {"Goode_Homolosine", sphere, {{option, 2}}, 0x555},
        {"Cube", sphere, {}, 0x4d66},
        {"Fuller", sphere, {}, 0x8d66, 85},
        {"Fuller", sphere, {{option, 117}}, 0x866, 85},
        {"Berghaus_Star", sphere, {{lat0, 90}}, 0x1556},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.projection << ", case " << &c - cases);
        // The 0 asks for no domain, so the domain flag is absent from the expected values; the
        // next test adds it to the same 0x11200.
        const auto info = info_of(make_system(c.projection, c.flattening, c.values), 0);
        ASSERT_TRUE(info);
        EXPECT_EQ(info->flags, c.flags);
        EXPECT_NEAR(info->central_meridian, c.central_meridian, 1e-9);
    }
}

TEST(Pcsinfo, WidensAndRoundsTheDomainInTheSystemsUnit) {
    // The web map's world is 20,037,508.34 m to each side.
    const pe_object_ptr metres =
        make_system("Mercator_Auxiliary_Sphere", spheroid, {{sp1, 0}, {cm, 30}});
    EXPECT_NEAR(info_of(metres, 3)->domain_maxx, 20037508.34, 0.01);
    // Limits move outwards and land on a round number: 20,037,508.34 becomes 20,037,700, a
    // multiple of 100. The central meridian of 30 does not shift them, since x is measured from
    // it.
    EXPECT_EQ(info_of(metres, 1)->domain_minx, -20037700);
    EXPECT_EQ(info_of(metres, 1)->domain_maxy, 30241100);
    EXPECT_EQ(info_of(metres, 1)->flags, 0x11200 | PE_PCSINFO_DOMAIN_PRESENT);

    const pe_object_ptr kilometres = make_system("Plate_Carree", spheroid, {{fe, 500}}, 1000);
    // The false easting counts in the system's unit, so the edge is at 500 + 20,037.508 =
    // 20,537.508 km. It comes out as 20,537.7, which is the same widening and the same step of 100
    // m as above, now in kilometres.
    EXPECT_EQ(info_of(kilometres, 1)->domain_maxx, 20537.7);
}

TEST(Horizon, RasterPiecesMatchInBothPlanes) {
    const struct {
        const char* projection;
        double option;
        std::size_t pieces;
    } cases[] = {{"Cube", 1, 9},   {"Cube", 2, 0},    {"Fuller", 0, 29},
                 {"Fuller", 6, 2}, {"Fuller", 17, 1}, {"Mercator", 0, 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.projection << ' ' << c.option);
        const pe_object_ptr system =
            make_system(c.projection, sphere, {{option, c.option}, {fe, 3e7}, {fn, -2e7}}, 0.3048);
        const pe_horizon_ptr regions(pe_horizon_gcs_raster_generate(system.get()));
        const pe_horizon_ptr images(pe_horizon_pcs_raster_generate(system.get()));
        // Both counts have to be right before the loop, which takes piece i from each list and
        // treats the two as the same piece. The false origin and the unit of 0.3048 m apply to the
        // images alone.
        ASSERT_EQ(parts_of(regions).size(), c.pieces);
        ASSERT_EQ(parts_of(images).size(), c.pieces);

        double covered = 0;
        for (std::size_t i = 0; i < c.pieces; ++i) {
            pe_horizon_t region = parts_of(regions)[i], image = parts_of(images)[i];
            // Two neighbouring points a third of the way round. The step to the right is a tenth
            // of the edge's length: from (0, 0) to (0, 10) the inner point is (1, 5). This relies
            // on the ring having its inside on the right.
            covered += area_of(region);
            // A little to the right of one of its edges, and so inside.
            const double *p = region.coord[region.size / 3], *q = region.coord[region.size / 3 + 1];
            double inner[1][2] = {
                {(p[0] + q[0]) / 2 + (q[1] - p[1]) / 10, (p[1] + q[1]) / 2 - (q[0] - p[0]) / 10}};
            ASSERT_EQ(pe_geog_to_proj(system.get(), 1, inner), 1) << i;
            // The relation reads `nump` elements from the address it gets, and `image` is a copy
            // of a single part, so the count must be 1.
            image.nump = 1;
            EXPECT_GT(area_of(image), 0) << i;
            EXPECT_EQ(pe_point_to_horizon_relation(system.get(), &image, PE_HORIZON_PCS,
                                                   inner[0][0], inner[0][1]),
                      PE_HORIZON_INSIDE)
                << i;
        }
        if (c.pieces > 2) {
            // In square degrees the whole globe is 360 * 180 = 64,800. Layouts with one or two
            // pieces show only part of it and are not held to this sum.
            EXPECT_NEAR(covered, 360 * 180, 0.01);
        }
    }
}

} // namespace
} // namespace Test_horizons
