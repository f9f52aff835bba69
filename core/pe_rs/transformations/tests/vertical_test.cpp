/*
 * Converts heights through offset formulas and through grid files made on the spot, and compares
 * the results with known values. `write` fills a header from a box and a function of position and
 * saves it with one format's own functions. `loaded` then builds a transformation that finds the
 * file by its dataset name, and `correction` runs one point through it in both directions. A grid
 * therefore has to be written before `loaded` is called for it. Expected values come from the same
 * function, from simple weights worked out by hand, or from PROJ.
 */
#include "core/pe_rs/transformations/tests/fixtures.h"
#include "core/pe_rs/transformations/vertical_methods.h"

#include <cstring>
#include <random>

namespace Transformation_tests {

class Vertical : public With_data_home {
protected:
    static constexpr double grs80[] = {6378137, 0.00669438002290};

    // The outcome of loading isn't checked here, so a test can hand in a broken or distant grid
    // and then ask for `pe_verttran_constants_status` itself.
    static pe_object_ptr loaded(const char* method, const std::string& dataset, int in_memory,
                                double type = 0, const pe_gcs_extent_t* extent = nullptr) {
        Values values{{"Dataset_" + dataset, 0}, {"Interpolation_Type", type}};
        pe_object_ptr verttran(pe_verttran_new(
            "Test", pe_factory_geogcs(wgs84), pe_factory_vertcs(5702), pe_factory_vertcs(5703),
            pe_vtmethlist_vtmethod_from_name(method, nullptr), parameters_of(values).data()));
        EXPECT_TRUE(pe_verttran_usable(verttran.get())) << method;
        pe_verttran_load_constants_with_extent(verttran.get(), in_memory, extent);
        return verttran;
    }

    // What the forward direction adds, and the inverse takes away; NaN where it doesn't.
    static double correction(const pe_object_ptr& verttran, double lon, double lat) {
        const double point[1][2] = {{lon, lat}};
        const pe_object_t* method = pe_verttran_vtmethod(verttran.get());
        double height = 100;
        // The count is 1 when the point was converted. The inverse has to return the same count,
        // and the height has to end at 100 either way, so a point without a correction must come
        // back unchanged.
        const int count = pe_vtmethod_forward(method)(verttran.get(), grs80, nullptr, 1, point,
                                                      &height, degree, 0, 1, 1);
        const double added = height - 100;
        EXPECT_EQ(pe_vtmethod_inverse(method)(verttran.get(), grs80, nullptr, 1, point, &height,
                                              degree, 0, 1, 1),
                  count);
        EXPECT_NEAR(height, 100, 1e-12);
        return count == 1 ? added : PE_NAN;
    }

    // What it takes to make a file of one format and read it back. The folder and extension in
    // `path` have to match those the format looks for, or the dataset name "g" won't be found.
    struct Writer {
        const char *method, *path;
        void (*defaults)(vtm_header*, int, int);
        int (*to_file)(vtm_header*);
    };
    static constexpr Writer egm96{"EGM96", "egm/g.grd", pe_vtm_egm96_hdr_default,
                                  pe_vtm_egm96_hdr_to_file};
    static constexpr Writer own{"VTGridFile", "vtgridfiles/g.vtd", pe_vtm_vtgridfile_hdr_default,
                                pe_vtm_vtgridfile_hdr_to_file};

    template <class Value>
    void write(const Writer& writer, Pe_grids::Box box, double step, bool big_endian, Value value) {
        vtm_header h;
        h.fp.reset(
            std::fopen(home.write(std::string("vertical/") + writer.path, "").c_str(), "wb"));
        // The defaults replace nearly the whole header but keep `fp`, so the file may be opened
        // before this call, while byte order, edges and size have to be set after it.
        writer.defaults(&h, 0, 0);
        // The defaults leave `qbyteflip` true on a little-endian machine, which means a big-endian
        // file. Comparing it with `big_endian` keeps it for such a file and inverts it for a
        // little-endian one, whatever the machine.
        h.qbyteflip = h.qbyteflip == big_endian;
        std::tie(h.lon_min, h.lat_min, h.lon_max, h.lat_max) =
            std::tie(box.west, box.south, box.east, box.north);
        h.cm = (box.west + box.east) / 2;
        h.delta_lon = h.delta_lat = step;
        // Both edges carry nodes, hence the 1: from 230 to 300 in steps of 2 there are 36 columns.
        h.ncols = (box.east - box.west) / step + 1;
        h.nrows = (box.north - box.south) / step + 1;
        // Nodes go in from the south-west corner, eastward along each row and then northward, even
        // for a format whose file starts in the north.
        for (int k = 0; k < h.nrows * h.ncols; ++k)
            h.data.push_back(value(box.west + k % h.ncols * step, box.south + k / h.ncols * step));
        ASSERT_EQ(writer.to_file(&h), 0);
        ASSERT_EQ(pe_vtm_std_write_data(&h), 0);
    }
};

TEST_F(Vertical, OffsetAndSlopeInAnyUnit) {
    // LN02 to EVRF2000, from IOGP Guidance Note 7-2.
    double parm[PE_PARM_MAX] = {};
    parm[PE_SLOT_VERTICAL_OFFSET] = -0.245;
    parm[PE_SLOT_LATITUDE_OF_EVALUATION] = (46 + 55 / 60.0) * degree;
    parm[PE_SLOT_LONGITUDE_OF_EVALUATION] = (8 + 11 / 60.0) * degree;
    parm[PE_SLOT_INCLINATION_NORTH] = -0.210 * second * degree;
    parm[PE_SLOT_INCLINATION_EAST] = -0.032 * second * degree;
    const double point[1][2] = {{9 + 40 / 60.0, 47 + 20 / 60.0}}, foot = 0.3048;
    // The offset alone gives 473 - 0.245 = 472.755; the two slopes take off another 0.065 at this
    // distance from the evaluation point.
    for (const auto& [method, metres] : {std::pair(pe_vtm_vertical_offset_slope_vector, 472.690),
                                         {pe_vtm_vertical_offset_vector, 472.755}}) {
        double height = 473;
        // The last factor turns the result into feet, so it is multiplied by `foot` before the
        // comparison. The inverse starts from those feet and gets `foot` as its factor to end in
        // metres.
        EXPECT_EQ(method.fwd(nullptr, grs80, parm, 1, point, &height, degree, 0, 1, 1 / foot), 1);
        EXPECT_NEAR(height * foot, metres, 5e-4);
        EXPECT_EQ(method.inv(nullptr, grs80, parm, 1, point, &height, degree, 0, 1, foot), 1);
        EXPECT_NEAR(height, 473, 1e-12);
    }
}

TEST_F(Vertical, EveryFormatReadsWhatItWrote) {
    const Writer writers[] = {
        egm96,
        own,
        {"GEOID", "geoid/g.bin", pe_vtm_geoid_hdr_default, pe_vtm_geoid_hdr_to_file},
        {"VERTCON", "vertcon/g", pe_vtm_vertcon_hdr_default, pe_vtm_vertcon_hdr_to_file}};
    const pe_gcs_extent_t texas = area(-100, 25, -90, 35), europe = area(0, 25, 10, 35);
    for (const Writer& writer : writers) {
        // The sign is picked by position, so VERTCON has to stay fourth and the loop has to go by
        // reference. Its shifts are added, while the other three formats give heights that are
        // subtracted.
        const double sign = &writer == &writers[3] ? 1 : -1;
        // Bit 0 picks the byte order of the file and bit 1 whether the grid is held in memory,
        // which makes four combinations.
        for (const int layout : {0, 1, 2, 3}) {
            write(writer, {230, 20, 300, 50}, 2, layout & 1, [](double lon, double lat) {
                return lon == 240 && lat == 30 ? 9999 : lon / 4 + lat;
            });
            const pe_object_ptr verttran = loaded(writer.method, "g", layout & 2, 0, &texas);
            // Longitude -127 is 233 in the grid's 230 to 300. The function is linear, so
            // interpolation between nodes reproduces it.
            EXPECT_NEAR(correction(verttran, -127, 47.5), sign * (233 / 4.0 + 47.5), 1e-5)
                << writer.method;
            // This is the north-east corner, 300 / 4 + 50 = 125, with a latitude a rounding error
            // beyond the edge that must still count as inside.
            EXPECT_NEAR(correction(verttran, -60, 50 + 1e-14), sign * 125, 1e-5) << writer.method;
            // -59.9 lies just east of the grid, and -119 is 241, in the cell that has the empty
            // node (240, 30) as a corner.
            for (const double lon : {-59.9, -119.0, PE_INFINITY})
                EXPECT_TRUE(std::isnan(correction(verttran, lon, 31))) << writer.method << lon;
        }
        EXPECT_EQ(pe_verttran_constants_status(loaded(writer.method, "g", 1, 0, &europe).get()),
                  PE_CONSTANTS_OUTSIDE_EXTENT);
        const std::string path = home.file(std::string("vertical/") + writer.path);
        // One byte short is enough to make the load fail, even when the grid isn't held in memory.
        std::filesystem::resize_file(path, std::filesystem::file_size(path) - 1);
        EXPECT_EQ(pe_verttran_constants_status(loaded(writer.method, "g", 0).get()),
                  PE_CONSTANTS_FAILED);
    }
}

TEST_F(Vertical, LargerBlocksFitPolynomialsAndFallBack) {
    // A quadratic, which both kinds of polynomial reproduce exactly, also close to the west and
    // east edges, where a block can't be centred on the point.
    const auto surface = [](double x, double y) { return x * x - 2 * x * y + y * y / 2; };
    write(own, {0, 0, 8, 8}, 1, false,
          [&](double x, double y) { return x == 8 && y == 8 ? 9999 : surface(x, y); });
    for (const int type : {PE_VTM_BIQUADRATIC, PE_VTM_BICUBIC}) {
        for (const double x : {0.3, 4.5, 7.9})
            EXPECT_NEAR(correction(loaded("VTGridFile", "g", 0, type), x, 2.25), -surface(x, 2.25),
                        1e-12);
    }
    // A bicubic block here would take in the empty node (8, 8), so the cell's bilinear value is
    // expected: the mean of -18 and -17 is -17.5, where the surface itself has -17.75.
    EXPECT_NEAR(correction(loaded("VTGridFile", "g", 1, PE_VTM_BICUBIC), 6.5, 6),
                -(surface(6, 6) + surface(7, 6)) / 2, 1e-12);
    // Three rows are too few for a bicubic block.
    write(own, {0, 0, 8, 2}, 1, false, surface);
    EXPECT_EQ(pe_verttran_constants_status(loaded("VTGridFile", "g", 1, PE_VTM_BICUBIC).get()),
              PE_CONSTANTS_FAILED);
}

TEST_F(Vertical, Egm84HasNoHeaderAndStartsInTheNorth) {
    std::string bytes;
    for (int k = 0; k < 19 * 37; ++k)
        Pe_grids::append_number<float>(bytes, std::endian::native == std::endian::little, k);
    home.write("vertical/egm/old.grd", bytes);
    // Each node holds its own index. Latitude 80 is the second row, starting at 37, and -17.5 is
    // 342.5, or column 34.25.
    EXPECT_NEAR(correction(loaded("EGM84", "old", 1), -17.5, 80), -(37 + 34.25), 1e-12);
    // The spline's weight a quarter of the way across is 3t² - 2t³ = 0.1875 - 0.03125 = 0.15625.
    EXPECT_NEAR(correction(loaded("EGM84_Natural_Spline", "old", 0), -17.5, 80),
                -(37 + 34 + 0.15625), 1e-12);
}

TEST_F(Vertical, TheEgm96GeoidAgreesWithProj) {
    const std::string published =
        published_grid("egm96_15.gtx"); // 40 bytes, then rows from (-180°, -90°)
    const auto node = [&](double lon, double lat) {
        float value;
        std::memcpy(&value,
                    &published[40 + 4 * (int((lat + 90) * 4) * 1440 + int((lon + 180) * 4) % 1440)],
                    4);
        return Pe_grids::swapped_if(std::endian::native == std::endian::little, value);
    };
    write(egm96, {0, -90, 360, 90}, 0.25, true, node);
    const Peer peer("+proj=vgridshift +grids=egm96_15.gtx");
    const pe_object_ptr bilinear = loaded("EGM96", "g", 1),
                        reduced = loaded("EGM96_Natural_Spline", "g", 0);
    // A fixed seed gives the same points on each run.
    std::mt19937 random(2);
    for (int i = 0; i < 500; ++i) {
        const double lon = std::uniform_real_distribution(-180.0, 180.0)(random),
                     lat = std::uniform_real_distribution(-90.0, 90.0)(random);
        ASSERT_NEAR(correction(bilinear, lon, lat), peer(lon, lat).height, 1e-5);
    }
    // Halfway across cells of half a degree, of one and of two.
    EXPECT_NEAR(correction(reduced, 92.25, 27), -(node(92, 27) + node(92.5, 27)) / 2, 1e-5);
    EXPECT_NEAR(correction(reduced, -0.5, 0), -(node(359, 0) + node(0, 0)) / 2, 1e-5);
    EXPECT_NEAR(correction(reduced, 10, 71), -(node(10, 70) + node(10, 72)) / 2, 1e-5);
    EXPECT_NEAR(correction(reduced, 0, 90), -node(0, 90), 1e-5);
}

TEST_F(Vertical, ToolsClipAndPrint) {
    write(egm96, {230, 20, 300, 50}, 2, true,
          [](double lon, double lat) { return lon + lat / 100; });
    const std::unique_ptr<vtm_header> h(pe_vtm_egm96_hdr_open("g", nullptr));
    // In the grid's longitudes this is 260.5 to 261, inside a single cell, so clipping leaves the
    // four nodes around it.
    const pe_gcs_extent_t cell = area(-99.5, 24.5, -99, 25);
    ASSERT_EQ(pe_vtm_egm96_hdr_from_file(h.get(), PE_VTM_BILINEAR, 0), 0);
    ASSERT_EQ(pe_vtm_std_read_data(h.get(), &cell), PE_CONSTANTS_LOADED);
    EXPECT_EQ(printed([&](std::FILE* out) {
                  pe_vtm_dump_hdr(out, h.get(), false, false);
                  pe_vtm_dump_data(out, h.get(), true, true, 0, 1);
              }),
              "g.grd               2     2  260.000  262.000   24.000   26.000   2.000   2.000\n"
              "-------- Record      1 Row      1 - ( 260.000,   26.000)\n 260.260 262.260\n\n");
}

} // namespace Transformation_tests
