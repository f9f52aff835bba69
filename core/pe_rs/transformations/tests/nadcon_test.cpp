/*
 * Writes small pairs of NADCON files, one for latitudes and one for longitudes, and checks the
 * shifts read from them. The shift at a node follows from its row and column, so an expected value
 * can be worked out from the position alone. `write_pair` puts the files into the data folder,
 * `over` makes a transformation that names them, and `expect_shift` goes there and back. The last
 * tests cover damaged pairs and the cutting out of a smaller grid.
 */
#include "core/pe_rs/transformations/nadcon.h"

#include "core/pe_rs/transformations/tests/fixtures.h"

namespace Transformation_tests {

class Nadcon : public With_data_home {
protected:
    // Nodes a degree apart from (west, 10°), which shift their column + 1 seconds west and their
    // row
    // + 1 seconds north.
    void write_pair(const std::string& path, float west, bool swap = false, int columns = 30,
                    float step = 1) {
        for (const bool longitudes : {false, true}) {
            std::string bytes(64, ' ');
            for (const std::int32_t count : {columns, 8, 1})
                Pe_grids::append_number(bytes, swap, count);
            for (const float value : {west, step, 10.0f, step, 0.0f})
                Pe_grids::append_number(bytes, swap, value);
            // The header fills one record, as long as a row: a leading number and one for each
            // column. Its fields take 96 bytes, so fewer than 23 columns would cut them off.
            bytes.resize(4 * (columns + 1));
            for (int row = 0; row < 8; ++row) {
                // Column -1 is the number that leads each row and belongs to no node.
                for (int column = -1; column < columns; ++column)
                    Pe_grids::append_number<float>(bytes, swap, (longitudes ? column : row) + 1);
            }
            home.write(path + (longitudes ? ".los" : ".las"), bytes);
        }
    }

    static pe_object_ptr over(const std::string& name, int method = PE_MTH_NADCON,
                              double on_demand = 0) {
        return transformation(4267, 4269, method, {{"Dataset_" + name, on_demand}});
    }

    static void expect_shift(const pe_object_ptr& geogtran, double lon, double lat, double west,
                             double north) {
        const Moved there = moved(geogtran, lon, lat),
                    back = moved(geogtran, there.lon, there.lat, 1);
        // The counts add up to 2 only if both directions moved the point, as a failure gives 0 or
        // less.
        EXPECT_EQ(there.count + back.count, 2) << lon << ' ' << lat;
        EXPECT_NEAR(there.lon, lon - west * second, 1e-12);
        EXPECT_NEAR(there.lat, lat + north * second, 1e-12);
        EXPECT_NEAR(back.lon, lon, 1e-12);
        EXPECT_NEAR(back.lat, lat, 1e-12);
    }
};

TEST_F(Nadcon, InterpolatesAndFadesInEitherByteOrder) {
    // Bit 0 of the layout swaps the bytes and bit 1 sets the on-demand value.
    for (const int layout : {0, 1, 2, 3}) {
        write_pair("nadcon/conus", -100, layout & 1);
        const pe_object_ptr geogtran = over("CONUS", PE_MTH_NADCON, layout & 2);
        // 2.5 columns from -100 and 2.25 rows from 10 give 2.5 + 1 = 3.5 and 2.25 + 1 = 3.25. The
        // next point is the last node, 29 + 1 and 7 + 1.
        expect_shift(geogtran, -97.5, 12.25, 3.5, 3.25);
        expect_shift(geogtran, -71, 17, 30, 8);
        // Half a step outside, half the shift of the edge remains: the edge has 1 and 3 here,
        // which leaves 0.5 and 1.5. Beyond a full step the point is refused.
        expect_shift(geogtran, -100.5, 12, 0.5, 1.5);
        EXPECT_EQ(moved(geogtran, -101.1, 12).count, 0);
    }
    write_pair("nadcon/wide", -100, true, 256); // reads as 65536 columns in the wrong order
    expect_shift(over("wide"), -97.5, 12.25, 3.5, 3.25);
}

TEST_F(Nadcon, PacificGrids) {
    write_pair("harn/samoa", -175);
    // Samoa's rows count southwards: 14° south lies in row 4, whose shift of 5 is applied with its
    // sign reversed. The file is in the harn folder, yet the NADCON method finds it.
    expect_shift(over("samoa"), -170, -14, 6, -5);
    write_pair("harn/guam", -220);
    write_pair("nadcon/guam", 139);
    // Each method prefers its own folder. 145° is -215°, five columns from -220, and six columns
    // from 139, so the shifts of 6 and 7 tell which file was read.
    expect_shift(over("guam", PE_MTH_HARN), 145, 13, 6, 4);
    expect_shift(over("guam", PE_MTH_NADCON), 145, 13, 7, 4);
}

TEST_F(Nadcon, RefusesWhatIsIncompleteOrSenseless) {
    write_pair("nadcon/cut", -100);
    // A whole file has 9 records of 124 bytes, 1116 in all, so the last row is incomplete.
    std::filesystem::resize_file(home.file("nadcon/cut.los"), 1000);
    write_pair("nadcon/backwards", -90, false, 30, -1);
    write_pair("nadcon/half", -100);
    std::filesystem::remove(home.file("nadcon/half.los"));
    for (const char* name : {"cut", "backwards", "half"})
        EXPECT_FALSE(pe_geogtran_load_constants_with_extent(over(name).get(), 0, nullptr)) << name;
    // Being usable takes just the presence of both files, so the cut pair passes here although it
    // does not load.
    EXPECT_TRUE(pe_geogtran_usable(over("cut", PE_MTH_HARN).get()));
    EXPECT_FALSE(pe_geogtran_usable(over("half").get()));
}

TEST_F(Nadcon, ANarrowSubsetReadsBack) {
    write_pair("nadcon/conus", -100, true);
    const std::unique_ptr<nadcon_grid> grid(pe_mth_nh_open("conus", "harn,nadcon"));
    // 262.5 and 265 mean -97.5 and -95. The area is widened to whole nodes, -98 to -95 and 11 to
    // 14, which makes four rows and four columns.
    const pe_gcs_extent_t part = area(262.5, 11.5, 265, 13.5);
    ASSERT_EQ(pe_mth_nh_hdr_from_file(grid.get()), 0);
    // Nothing can be written before the data has been read, so this order is refused.
    EXPECT_EQ(pe_mth_nh_write_files(grid.get(), home.path().c_str(), false), -1);
    ASSERT_EQ(pe_mth_nh_data_from_file(grid.get(), &part), PE_CONSTANTS_LOADED);
    EXPECT_EQ(printed([&](std::FILE* out) { pe_mth_nh_dump_hdr(grid.get(), out, false); }),
              "conus             4    4  -98.000   11.000  -95.000   14.000    1.000    1.000\n");
    EXPECT_EQ(pe_mth_nh_write_files(grid.get(), home.file("missing").c_str(), true), -1);
    ASSERT_EQ(pe_mth_nh_write_files(grid.get(), home.file("nadcon").c_str(), true), 0);
    expect_shift(over("conus_-98_11_-94_14"), -97.5, 12.25, 3.5, 3.25);
}

} // namespace Transformation_tests
