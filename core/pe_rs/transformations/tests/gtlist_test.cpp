/*
 * Checks which transformations, or chains of them, are found between two coordinate systems, how
 * they are ranked, and how a chain moves points. Most tests call `ways`, which reduces the list to
 * signed codes for easy comparison and leaves the full list in `found` for a closer look at
 * coverage, accuracy or direction. The data folder starts out empty, so a grid counts as usable
 * only after a test has written its file.
 */
#include "core/pe_rs/transformations/gtlist.h"

#include "core/pe_rs/text/wkt.h"
#include "core/pe_rs/transformations/tests/fixtures.h"

#include <gmock/gmock.h>

namespace Transformation_tests {

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

class Gtlist : public With_data_home {
protected:
    using List = std::unique_ptr<pe_gtlist_entry_t[], decltype(&pe_factory_gtlist_ext_del)>;
    using Way = std::vector<int>; // codes, negative for a step taken backwards

    // Leaves the list in `found`.
    std::vector<Way> ways(int from, int to, int steps, int flags,
                          std::optional<pe_gcs_extent_t> extent = {}, int count = 0) {
        // The count goes in as a limit and comes out as the number of entries. A limit of 1 yields
        // just the best entry, while 0 sets none.
        const pe_object_ptr source(pe_factory_coordsys(from)), target(pe_factory_coordsys(to));
        found.reset(pe_factory_gtlist_extended(source.get(), target.get(), steps, flags,
                                               home.path().c_str(), extent ? &*extent : nullptr,
                                               &count));
        std::vector<Way> all;
        // The list ends with an entry of no steps. Objects without a code become 0 and lose their
        // sign, so their direction has to be read from `found`.
        for (const pe_gtlist_entry_t* entry = found.get(); entry && entry->steps; ++entry) {
            Way& way = all.emplace_back();
            for (const pe_gtlist_step_t& step : std::span(entry->entries, entry->steps))
                way.push_back(std::max(0, pe_object_code(step.geogtran)) *
                              (step.direction ? -1 : 1));
        }
        EXPECT_EQ(count, std::ssize(all));
        return all;
    }

    // Each call of `ways` frees the previous list, and with it whatever still points into it.
    List found{nullptr, pe_factory_gtlist_ext_del};
};

// Both codes lead from DHDN to WGS 84, so the first search shows them negative. Without flags the
// grid comes first although its file is missing; PE_GTLIST_USABLE drops it and keeps the Helmert
// transformation.
TEST_F(Gtlist, RanksByCoverageThenAccuracyAndPassesOverMissingGrids) {
    constexpr int dhdn = 4314, grid = 15949, helmert = 1777;
    const pe_gcs_extent_t hesse = area(8, 50, 9, 51);
    const std::vector<Way> all = ways(wgs84, dhdn, 1, 0, hesse);
    EXPECT_EQ(all.at(0), Way{-grid});
    EXPECT_THAT(all, Contains(Way{-helmert}));
    EXPECT_EQ(found[0].intersect_mode, PE_EXTENTS_FIRST_WITHIN);
    EXPECT_EQ(found[0].percent, 100);
    EXPECT_EQ(found[0].accuracy, 1);
    EXPECT_THAT(ways(31467, wgs84, 2, PE_GTLIST_USABLE, hesse),
                testing::AllOf(Contains(Way{helmert}), Not(Contains(Way{grid}))));
    // An empty file is enough, since the search asks whether the grid is there and does not load
    // it.
    home.write("ntv2/germany/beta2007.gsb", "");
    EXPECT_THAT(ways(31467, wgs84, 1, PE_GTLIST_USABLE, hesse, 1), ElementsAre(Way{grid}));
}

TEST_F(Gtlist, PartialCoverageIsAskedFor) {
    constexpr int nad27 = 4267, nad83 = 4269, conus = 1241;
    const pe_gcs_extent_t border = area(-110, 45, -100, 55);
    EXPECT_THAT(ways(nad27, nad83, 1, 0, border), Not(Contains(Way{conus})));
    EXPECT_THAT(ways(nad27, nad83, 1, PE_GTLIST_PARTIAL | PE_GTLIST_NO_PARTIAL_GRIDS, border),
                Not(Contains(Way{conus})));
    const std::vector<Way> all = ways(nad27, nad83, 1, PE_GTLIST_PARTIAL, border);
    ASSERT_THAT(all, Contains(Way{conus}));
    // `ways` adds one element for each entry, so a position in `all` is also one in `found`. The
    // reference must be used up before the next call of `ways` replaces the list.
    const pe_gtlist_entry_t& entry = found[std::ranges::find(all, Way{conus}) - all.begin()];
    EXPECT_EQ(entry.intersect_mode, PE_EXTENTS_ONE_PIECE);
    // The share is one of true area, not of degrees: (sin 49.38° − sin 45°) / (sin 55° − sin 45°)
    // is 0.0519 / 0.1120, about 46 %, whereas 4.38° of 10° would be 43.8 %.
    EXPECT_NEAR(entry.percent, 46.4, 0.2); // up to 49.38°

    const int count =
        ways(nad27, wgs84, 2, PE_GTLIST_PARTIAL | PE_GTLIST_NO_AREA_ORDER, border).size();
    for (int i = 1; i < count; ++i) {
        EXPECT_GT(found[i].percent, 0);
        // With PE_GTLIST_NO_AREA_ORDER the entries still come by falling coverage. The small
        // allowance keeps rounding from upsetting equal shares.
        EXPECT_LE(found[i].percent, found[i - 1].percent + 1e-9);
    }
}

TEST_F(Gtlist, ChainsLeadThroughAThirdSystemAndBack) {
    constexpr int amersfoort = 4289, belge = 4313;
    const pe_gcs_extent_t border = area(4.5, 51.2, 5, 51.4);
    EXPECT_THAT(ways(amersfoort, belge, 1, 0, border), testing::IsEmpty());
    // 4833 starts from the first system and 15929 from the second, and both end in the same third
    // one. The chain therefore runs the second step backwards.
    EXPECT_THAT(ways(amersfoort, belge, 2, 0, border), Contains(Way{4833, -15929}));
    // This list replaces the one above because its first chain must run without grid files.
    ways(amersfoort, belge, 2, PE_GTLIST_USABLE, border);
    double point[1][2] = {{4.7, 51.3}}, height = 0;
    EXPECT_EQ(pe_factory_gtlist_geog_to_geog(found.get(), 1, point, &height, 0), 1);
    EXPECT_GT(std::abs(point[0][0] - 4.7), 1e-3);
    EXPECT_EQ(pe_factory_gtlist_geog_to_geog(found.get(), 1, point, &height, 1), 1);
    EXPECT_NEAR(point[0][0], 4.7, 1e-12);
}

// Both projected systems rest on WGS 84, so there is no datum to change. The flag asks for a
// single null step instead of an empty list.
TEST_F(Gtlist, OneSystemGivesNothingOrTheNullTransformation) {
    EXPECT_THAT(ways(32632, 3857, 2, 0), testing::IsEmpty());
    ASSERT_EQ(ways(32632, 3857, 2, PE_GTLIST_SAME_GIVES_NULL).size(), 1u);
    EXPECT_STREQ(found[0].entries[0].geogtran->name, "null-gt");
}

TEST_F(Gtlist, ReadsTransformationFiles) {
    char text[PE_BUFFER_MAX];
    // The files lead from 4289 to 4202 and the search goes the other way, hence direction 1. They
    // are found in a subfolder, with an ending in capitals and behind 22 zero bytes, while the
    // broken one is passed over. An accuracy that the text does not give is listed as 999.
    pe_geogtran_to_string(transformation(4289, 4202, PE_MTH_NULL, {}).get(), text);
    home.write("own/plain.GTF", text);
    home.write("prefixed.gtf", std::string(22, '\0') + text);
    home.write("broken.gtf", "GEOGTRAN[");
    EXPECT_THAT(ways(4202, 4289, 1, 0), ElementsAre(Way{0}, Way{0}));
    EXPECT_EQ(found[0].entries[0].direction, 1);
    EXPECT_EQ(found[0].accuracy, 999);
}

TEST_F(Gtlist, AFailedStepFailsTheChainButKeepsItsUnits) {
    const auto missing = transformation(ntf_paris, ntf, PE_MTH_NTV2, {{"Dataset_missing", 0}});
    const auto onwards = transformation(wgs84, ntf, PE_MTH_NULL, {});
    const pe_object_t *steps[] = {missing.get(), onwards.get()},
                      *from = pe_geogtran_geogcs1(steps[0]), *to = pe_geogtran_geogcs1(steps[1]);
    // The first step alone ends in NTF, not in the wanted WGS 84, so no chain is made.
    EXPECT_EQ(pe_factory_gtlist_construct(from, to, steps, 1), nullptr);
    const List chain(pe_factory_gtlist_construct(from, to, steps, 2),
                     pe_factory_gtlist_ext_entry_del);
    ASSERT_TRUE(chain);
    EXPECT_EQ(chain[0].entries[1].direction, 1);
    // The first run tries to load the grid and moves 0 points; later runs know of the failure and
    // return -1. Either way 50 grads arrive as 45 degrees, so the caller gets the units of the
    // target system.
    for (const int result : {0, -1}) {
        double point[1][2] = {{0, 50}};
        EXPECT_EQ(pe_factory_gtlist_geog_to_geog(chain.get(), 1, point, nullptr, 0), result);
        EXPECT_NEAR(point[0][1], 45, 1e-12);
    }
}

TEST_F(Gtlist, TheFlatListNamesItsSteps) {
    const pe_object_ptr from(pe_factory_geogcs(ntf_paris)), to(pe_factory_geogcs(ntf));
    int count = 0;
    const std::unique_ptr<pe_gtlist_t[], decltype(&pe_factory_gtlist_del)> list(
        pe_factory_gtlist(from.get(), to.get(), 1, &count), pe_factory_gtlist_del);
    ASSERT_GT(count, 0);
    EXPECT_EQ(list[0].codes[0], 1763);
    EXPECT_STREQ(list[0].names[0], list[0].geogtrans[0]->name);
    // A direction of -1 marks a slot beyond the last step, and an entry of no steps follows the
    // `count` real ones.
    EXPECT_EQ(list[0].directions[1], -1);
    EXPECT_EQ(list[count].steps, 0);
}

} // namespace Transformation_tests
