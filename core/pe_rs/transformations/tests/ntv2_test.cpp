/*
 * Builds NTv2 files in memory and checks how they are read, searched, validated, clipped and
 * written back. `ntv2_bytes` turns a list of `Subfile` descriptions into a file whose shifts can
 * be worked out by hand. The tests then either use the file functions directly through `open`,
 * where headers are read before data, or go through a transformation made by `over`. Real grids
 * are compared with PROJ, and the remaining tests cover faults, areas of interest and threads.
 */
#include "core/pe_rs/transformations/ntv2.h"

#include "core/pe_rs/transformations/tests/fixtures.h"

#include <gmock/gmock.h>

#include <random>
#include <thread>

namespace Transformation_tests {

// In degrees. Every node shifts `north` seconds north, and as many west as its column counts.
struct Subfile {
    // Longitudes are positive to the east here and parents are given by name, with NONE at the
    // top. Columns count from the east edge, so a point lies (east − lon) / step columns in: 8.5
    // in a grid that ends at 10 with step 1 is shifted 1.5 seconds west.
    std::string name, parent;
    double west, south, east, north_edge, step;
    float north = 0;
};

std::string ntv2_bytes(const std::vector<Subfile>& grids, bool swap = false, bool padded = true) {
    std::string bytes;
    // Labels and texts fill exactly eight bytes, so a longer value is an error here.
    const auto text = [&](std::string value) { bytes += value.append(8 - value.size(), ' '); };
    const auto integer = [&](const char* label, std::int32_t value) {
        text(label);
        Pe_grids::append_number(bytes, swap, value);
        // With padding an integer takes 16 bytes like every other header record, without it 12.
        bytes.append(padded ? 4 : 0, '\0');
    };
    const auto real = [&](const char* label, double value) {
        text(label);
        Pe_grids::append_number(bytes, swap, value);
    };
    // There are 11 records in the file header and 11 in each subfile header: 176 bytes each when
    // padded.
    integer("NUM_OREC", 11);
    integer("NUM_SREC", 11);
    integer("NUM_FILE", grids.size());
    for (const char* word :
         {"GS_TYPE", "SECONDS", "VERSION", "NTv2.0", "SYSTEM_F", "A", "SYSTEM_T", "B"})
        text(word);
    for (const char* label : {"MAJOR_F", "MINOR_F", "MAJOR_T", "MINOR_T"})
        real(label, 6378137);
    for (const Subfile& g : grids) {
        for (const char* word :
             {"SUB_NAME", g.name.c_str(), "PARENT", g.parent.c_str(), "CREATED", "", "UPDATED", ""})
            text(word);
        real("S_LAT", g.south * 3600);
        real("N_LAT", g.north_edge * 3600);
        // The file counts longitudes positive to the west and in seconds, hence the negative
        // factor.
        real("E_LONG", g.east * -3600);
        real("W_LONG", g.west * -3600);
        real("LAT_INC", g.step * 3600);
        real("LONG_INC", g.step * 3600);
        // Both edges have nodes, so 0 to 10 with step 1 makes 11 columns. The conversion to int
        // drops fractions, so the step should divide the extent evenly.
        const int columns = (g.east - g.west) / g.step + 1,
                  rows = (g.north_edge - g.south) / g.step + 1;
        integer("GS_COUNT", rows * columns);
        // Nodes run from east to west within a row, the first column being the eastern one. The
        // last two of the four numbers are the accuracies.
        for (int k = 0; k < rows * columns; ++k) {
            for (const float value : {g.north, float(k % columns), 0.25f, 0.5f})
                Pe_grids::append_number(bytes, swap, value);
        }
    }
    // The closing record is the label and eight more bytes, 16 in all.
    text("END");
    return bytes.append(8, '\0');
}

// Children before their parents, as some files have them.
const std::vector<Subfile> family = {{"fine", "sub_1", 3, 43, 4, 44, 0.25, 30},
                                     {"TOP", "NONE", 0, 40, 10, 50, 1, 10},
                                     {"SUB-1", "TOP", 2, 42, 6, 45, 0.5, 20},
                                     {"SUB2", "top", 2, 45, 4, 47, 0.5, 40},
                                     {"ALASKA", "NONE", -194, 50, -170, 56, 2, 50}};

class Ntv2 : public With_data_home {
protected:
    // Each call overwrites the same file, so data still needed from an earlier one must have been
    // read by then.
    std::unique_ptr<ntv2_file> open(const std::string& bytes) {
        return std::unique_ptr<ntv2_file>(
            pe_ntv2_open(home.write("file.gsb", bytes).c_str(), false));
    }

    // The dataset is named with a capital and the file is not, so the name is matched in lower
    // case. The file is replaced on each call; use one transformation before making the next.
    pe_object_ptr over(const std::string& bytes, double on_demand = 0, int from = ntf) {
        home.write("ntv2/some/grid.gsb", bytes);
        return transformation(from, wgs84, PE_MTH_NTV2, {{"Dataset_some/Grid", on_demand}});
    }
};

TEST_F(Ntv2, PublishedGridsAgreeWithProj) {
    const struct {
        std::string name;
        double west, south, east, north;
    } grids[] = {{"BETA2007.gsb", 6, 47.5, 15, 55},
                 {"ntf_r93.gsb", -5, 41.5, 9.5, 51.5},
                 {"nzgd2kgrid0005.gsb", 166.5, -47.5, 179.5, -34.5}};
    // The fixed seed repeats the same points on every run.
    std::mt19937 random(5);
    for (const auto& grid : grids) {
        const Peer peer("+proj=hgridshift +grids=" + grid.name);
        for (const int on_demand : {0, 1}) {
            const pe_object_ptr geogtran = over(published_grid(grid.name.c_str()), on_demand);
            for (int i = 0; i < 400; ++i) {
                const double lon = std::uniform_real_distribution(grid.west, grid.east)(random);
                const double lat = std::uniform_real_distribution(grid.south, grid.north)(random);
                // Odd points go backwards. The second check returns from our own result and so can
                // be far stricter than the comparison with PROJ.
                const Moved ours = moved(geogtran, lon, lat, i % 2), theirs = peer(lon, lat, i % 2);
                ASSERT_NEAR(ours.lon, theirs.lon, 1e-9)
                    << grid.name; // PROJ keeps radians as floats
                ASSERT_NEAR(ours.lat, theirs.lat, 1e-9) << grid.name;
                ASSERT_NEAR(moved(geogtran, ours.lon, ours.lat, 1 - i % 2).lon, lon, 2e-13)
                    << grid.name;
            }
        }
    }
}

TEST_F(Ntv2, TheFinestGridDecidesInEveryLayout) {
    // At (5, 43) SUB-1 decides: (6 − 5) / 0.5 = 2 columns. At (3.5, 43.5) it is the still finer
    // grid: (4 − 3.5) / 0.25 = 2. Half a step outside TOP half the shift is left, and a quarter
    // off its corner, 10 · 0.5 · 0.5 = 2.5. For 173° the grid counts (-170 + 187) / 2 = 8.5.
    const struct {
        double lon, lat, west, north;
    } cases[] = {
        {8.5, 41, 1.5, 10}, {5, 43, 2, 20},         {3.5, 43.5, 2, 30},
        {10.5, 45, 0, 5},   {-0.5, 50.5, 2.5, 2.5}, // fading around the edge
        {173, 53, 8.5, 50},                         // known to its grid as -187°
    };
    // Bit 0 swaps the bytes, bit 1 leaves out the padding and bit 2 sets the on-demand value. The
    // family also names parents as sub_1 and top, so letter case and the kind of dash must not
    // matter.
    for (const int layout : {0, 1, 2, 3, 4, 7}) {
        const pe_object_ptr geogtran =
            over(ntv2_bytes(family, layout & 1, !(layout & 2)), layout & 4);
        for (const auto& c : cases) {
            const Moved result = moved(geogtran, c.lon, c.lat);
            EXPECT_EQ(result.count, 1);
            EXPECT_NEAR(result.lon, c.lon - c.west * second, 1e-12) << c.lon;
            EXPECT_NEAR(result.lat, c.lat + c.north * second, 1e-12) << c.lon;
        }
        // The margin of TOP is one step wide and ends at 11, so 11.01 is just outside. NaN must
        // not match a grid either.
        for (const double outside : {11.01, PE_NAN})
            EXPECT_EQ(moved(geogtran, outside, 45).count + moved(geogtran, outside, 45, 1).count,
                      0);
    }
    // Grids count from Greenwich: 6 grads east of Paris lies in TOP, where 5.4° would not.
    EXPECT_NEAR(moved(over(ntv2_bytes(family), 0, ntf_paris), 6, 48).lat, 43.2 + 10 * second,
                1e-12);
}

TEST_F(Ntv2, CoversPlacesForWhichItHasData) {
    const pe_object_ptr geogtran = over(ntv2_bytes({{"top", "NONE", 0, 40, 10, 50, 1}}));
    ASSERT_EQ(moved(geogtran, 5, 45).count, 1); // loads it
    // Longitude 365 is the same place as 5 and counts as covered. The margin does not, although
    // points there can be moved, and neither does the east edge itself.
    const double places[][2] = {{5, 45}, {365, 45}, {-0.5, 45}, {5, 50.1}, {10, 45}};
    // The flags start at 1 because the function only clears those of uncovered places.
    char covered[] = {1, 1, 1, 1, 1};
    pe_geogtran_clear_uncovered(geogtran.get(), 5, places, covered);
    EXPECT_THAT(covered, testing::ElementsAre(1, 1, 0, 0, 0));
}

TEST_F(Ntv2, SubGridsOwnTheirEdges) {
    const auto file = open(ntv2_bytes(family));
    ASSERT_EQ(pe_ntv2_hdrs_read(file.get(), false), NTV2_OK);
    // The grid numbers are positions in `family`. Latitude 45 is the north edge of SUB-1 and the
    // south edge of SUB2: at longitude 3 SUB2 takes the point as interior, at 5 it does not reach
    // and SUB-1 keeps it as its north edge.
    const struct {
        double lon, lat;
        int grid;
        ntv2_case where;
    } cases[] = {{5, 42, 2, NTV2_INTERIOR},          {3, 45, 3, NTV2_INTERIOR},
                 {5, 45, 2, NTV2_NORTH_EDGE},        {2, 43, 2, NTV2_WEST_EDGE},
                 {2, 47, 3, NTV2_NORTH_WEST_CORNER}, {10, 40, 1, NTV2_MARGIN}};
    for (const auto& c : cases) {
        ntv2_case where;
        EXPECT_EQ(pe_ntv2_find_rec(file.get(), &where, c.lon, c.lat), &file->grids[c.grid])
            << c.lon << ' ' << c.lat;
        EXPECT_EQ(where, c.where) << c.lon << ' ' << c.lat;
    }
    EXPECT_EQ(
        pe_ntv2_calculate_shift(file.get(), file->parents, NTV2_MARGIN, 9, 3, -1, 0.25, 0, 0, 0),
        7.5);
}

TEST_F(Ntv2, FaultyFilesAreToldApartAndRefused) {
    const Subfile top = family[1];
    const std::string good = ntv2_bytes({top});
    // Overwrites bytes in a copy and keeps the length, so other offsets stay valid.
    const auto patched = [&](std::size_t offset, std::string_view bytes) {
        return std::string(good).replace(offset, bytes.size(), bytes);
    };
    // In a padded file the value of NUM_OREC is at byte 8, NUM_FILE at 40, GS_TYPE at 56 and the
    // first GS_COUNT at 344. Cutting 16 bytes removes just the closing record, which may be
    // absent; 17 reach into the last node. `loads` tells whether points can still be moved.
    const struct {
        std::string bytes;
        ntv2_result result;
        bool loads = false;
    } cases[] = {
        {patched(56, "seconds"), NTV2_OK, true},
        {good.substr(0, good.size() - 16), NTV2_OK, true},
        {ntv2_bytes({{"A", "", 0, 40, 10, 50, 1}, {"B", "NONE", 10, 40, 12, 50, 1}}), NTV2_OK,
         true},
        {ntv2_bytes({top, {"A", "TOP", 2.5, 42, 4, 44, 0.5}}), NTV2_SUBGRID_WEST, true},
        {good.substr(0, good.size() - 17), NTV2_IO_ERROR},
        {patched(40, "\xff\xff\xff\x7f"), NTV2_IO_ERROR},
        {patched(8, "\x0c"), NTV2_BAD_NUM_OREC},
        {patched(56, "FURLONGS"), NTV2_BAD_GS_TYPE},
        {patched(344, "\x05"), NTV2_COUNT_MISMATCH},
        {ntv2_bytes({{"A", "NONE", 0, 40, 10, 50, -1}}), NTV2_COUNT_MISMATCH},
        {ntv2_bytes({{"A", "NONE", 10, 50, 0, 40, -1}}), NTV2_LON_REVERSED},
        {ntv2_bytes({{"A", "NONE", 0, 40, 10, 40, 1}}), NTV2_LAT_REVERSED},
        {ntv2_bytes({top, {"A_b", "a-B", 2, 42, 4, 44, 1}}), NTV2_OWN_PARENT},
        {ntv2_bytes({top, {"A", "B", 2, 42, 4, 44, 1}}), NTV2_PARENT_NOT_FOUND},
        {ntv2_bytes({top, {"A", "B", 2, 42, 4, 44, 1}, {"B", "A", 2, 42, 4, 44, 1}}),
         NTV2_PARENT_LOOP},
        {ntv2_bytes({top, {"A", "NONE", 9, 42, 12, 44, 1}}), NTV2_PARENT_OVERLAP},
    };
    for (const auto& c : cases) {
        const auto file = open(c.bytes);
        const ntv2_result read = pe_ntv2_hdrs_read(file.get(), true);
        // Validation needs headers that were read, so it is asked only if reading succeeded. A
        // subgrid off its parent's nodes is a finding of validation alone, and such a file still
        // moves points.
        EXPECT_EQ(read ? read : pe_ntv2_validate(file.get(), nullptr), c.result) << &c - cases;
        EXPECT_EQ(moved(over(c.bytes), 5, 40.5).count, c.loads) << &c - cases;
    }
}

TEST_F(Ntv2, AMissingGridFailsAndIsNamed) {
    const auto geogtran =
        transformation(ntf_paris, wgs84, PE_MTH_NTV2, {{"Dataset_some/other", 0}});
    EXPECT_FALSE(pe_geogtran_usable(geogtran.get()));
    // The first call tries to load the grid and moves nothing. The failure is remembered, so the
    // second returns -1 without a count.
    EXPECT_EQ(moved(geogtran, 5, 50).count, 0);
    EXPECT_EQ(moved(geogtran, 5, 50).count, -1);
    // The name is relative to the data folder, in lower case and with its ending.
    EXPECT_EQ(pe_geogtran_grid_files(geogtran.get()), "ntv2/some/other.gsb");
}

TEST_F(Ntv2, AnAreaOfInterestOnlyDecidesWhetherToLoad) {
    // The first area crosses the 180° meridian and meets ALASKA, which the file places between
    // -194° and -170°.
    const pe_gcs_extent_t across = area(175, 51, -175, 52), elsewhere = area(20, 0, 30, 10);
    const pe_object_ptr geogtran = over(ntv2_bytes(family));
    EXPECT_FALSE(pe_geogtran_load_constants_with_extent(geogtran.get(), 1, &elsewhere));
    EXPECT_EQ(pe_geogtran_constants_status(geogtran.get()), PE_CONSTANTS_OUTSIDE_EXTENT);
    // Unloading clears the recorded status, so that loading can be tried again with another area.
    pe_geogtran_unload_constants(geogtran.get());
    EXPECT_TRUE(pe_geogtran_load_constants_with_extent(geogtran.get(), 0, &across));
    // This point lies far from the area asked for, so the whole file has been loaded and not just
    // the part inside.
    EXPECT_NEAR(moved(geogtran, 8, 41).lat, 41 + 10 * second, 1e-12);
}

TEST_F(Ntv2, ThreadsShareTheFirstLoad) {
    for (const int on_demand : {0, 1}) {
        const pe_object_ptr geogtran = over(ntv2_bytes(family), on_demand);
        // The threads are declared after the transformation and join when the vector is destroyed,
        // so it outlives them all. Nothing has been loaded before they start, which lets them meet
        // in the first load.
        std::vector<std::jthread> threads;
        for (int t = 0; t < 4; ++t) {
            // `t` is captured by value because the loop goes on changing it while the threads run.
            // At longitude 9 − t the shift is t + 1 seconds, different for each thread.
            threads.emplace_back([&, t] {
                for (int i = 0; i < 200; ++i)
                    ASSERT_NEAR(moved(geogtran, 9 - t, 41).lon, 9 - t - (t + 1) * second, 1e-12);
            });
        }
    }
}

TEST_F(Ntv2, AClippedFileIsWrittenInItsOwnByteOrder) {
    const auto file = open(ntv2_bytes(family, true, false));
    const std::string path = home.file("out.gsb");
    const pe_gcs_extent_t part = area(4.2, 42.6, 7.5, 44.2), elsewhere = area(20, 0, 30, 10);
    ASSERT_EQ(pe_ntv2_hdrs_read(file.get(), true), NTV2_OK);
    // Clipping comes between headers and data. TOP is widened to whole nodes, 4 to 8 and 42 to 45,
    // and SUB-1 is cut at nodes of its parent, so it starts at 42 rather than 42.5. The other
    // subfiles do not meet the area and are left out.
    ASSERT_EQ(pe_ntv2_process_ext(file.get(), &part), NTV2_OK);
    // Writing is refused until the data has been read.
    EXPECT_EQ(pe_ntv2_file_write(file.get(), path.c_str()), NTV2_DATA_NOT_READ);
    ASSERT_EQ(pe_ntv2_data_read(file.get(), true), NTV2_OK);
    EXPECT_EQ(pe_ntv2_file_write(file.get(), home.file("no/folder.gsb").c_str()),
              NTV2_CANNOT_CREATE);
    ASSERT_EQ(pe_ntv2_file_write(file.get(), path.c_str()), NTV2_OK);
    EXPECT_EQ(pe_ntv2_process_ext(file.get(), &elsewhere), NTV2_OUTSIDE_EXTENT);

    // This reuses the name of the source file, which is possible because the data of `file` is
    // already in memory.
    const auto written = open(Testing::read_file(path));
    ASSERT_EQ(pe_ntv2_hdrs_read(written.get(), true), NTV2_OK);
    EXPECT_EQ(pe_ntv2_validate(written.get(), nullptr), NTV2_OK);
    EXPECT_TRUE(written->swap_bytes && written->padded_ints && !written->headers_fixed);
    EXPECT_EQ(printed([&](std::FILE* out) { pe_ntv2_list(written.get(), out, false); }),
              written->path +
                  "\n"
                  "    0 TOP       --    4.000   42.000    8.000   45.000  1.000  1.000    4    5\n"
                  "    1 SUB-1      0    4.000   42.000    6.000   45.000  0.500  0.500    7    5\n"
                  "  tot --------        4.000   42.000    8.000   45.000\n\n");
    ASSERT_EQ(pe_ntv2_data_read(written.get(), false), NTV2_OK);
    // The first node is now at 8°, two columns from the old east edge at 10°, so its shift of 2
    // shows that clipping took the right columns.
    EXPECT_THAT(
        printed([&](std::FILE* out) { pe_ntv2_dump(written.get(), out, 1 | 2 | 16 | 32); }),
        testing::HasSubstr(
            "     0       0     10.00000000      2.00000000      0.25000000      0.50000000\n"));
}

TEST_F(Ntv2, TheReportNamesEachFinding) {
    const auto file = open(ntv2_bytes({family[1], {"A", "TOP", 8, 42, 11, 44, 0.5}}));
    ASSERT_EQ(pe_ntv2_hdrs_read(file.get(), false), NTV2_OK);
    // The subfile reaches 11° while its parent ends at 10°. The headers still read without error,
    // and only the start of the report is compared, so further findings may follow.
    EXPECT_THAT(printed([&](std::FILE* out) { pe_ntv2_validate(file.get(), out); }),
                testing::StartsWith(
                    file->path + ":\n  record   1: parent   0: subfile LON_MAX > parent LON_MAX\n"
                                 "    par lon_max = 10\n    sub lon_max = 11\n\n"));
}

} // namespace Transformation_tests
