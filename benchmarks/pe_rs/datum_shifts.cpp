// A million points from DHDN to WGS 84 and back, by seven parameters and by an NTv2 grid, against
// PROJ; and the search for a transformation.

#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/support/datahome.h"
#include "core/pe_rs/transformations/geog_to_geog.h"
#include "core/pe_rs/transformations/gtlist.h"
#include "testing/temporary_folder.h"

#include <benchmark/benchmark.h>
#include <proj.h>

#include <random>
#include <vector>

namespace {

constexpr int count = 1'000'000;

// One transformation in two forms: the code for our factory and the equivalent pipeline for PROJ.
struct Shift {
    int code;
    const char* pipeline; // over radians, which spares PROJ the conversion that we make
};

// The pipeline goes from Bessel coordinates to geocentric ones, applies the seven parameters, and
// returns to longitude and latitude on WGS 84. Shifts are in metres, rotations in arc seconds and
// the scale in parts per million: 6.7 of them lengthen the earth's radius by about 43 metres.
constexpr Shift helmert{1777,
                        "+proj=pipeline +step +proj=cart +ellps=bessel +step +proj=helmert +exact "
                        "+convention=position_vector +x=598.1 +y=73.7 +z=418.2 +rx=0.202 +ry=0.045 "
                        "+rz=-2.455 +s=6.7 +step +inv +proj=cart +ellps=WGS84"};
constexpr Shift grid{15949, "+proj=hgridshift +grids=BETA2007.gsb"};

// Times `work` on a million points between 6 and 15 degrees east and 47.5 and 55 north. The fixed
// seed gives both libraries the same places, and `per_degree` converts them to the unit that the
// library takes. Points lie as longitude, latitude, longitude, latitude in one array.
template <class Work>
void on_points(benchmark::State& state, double per_degree, Work work) {
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> lon(6, 15), lat(47.5, 55);
    std::vector<double> original, points;
    for (int i = 0; i < count; ++i)
        original.insert(original.end(), {lon(random) * per_degree, lat(random) * per_degree});
    for (auto _ : state) {
        // The work overwrites its points, so each round starts from a new copy; otherwise the
        // shifts would add up. Both libraries pay for this copy alike.
        points = original;
        if (work(points.data()) != count)
            state.SkipWithError("not all points were shifted");
    }
}

void shift_ours(benchmark::State& state, Shift shift, int direction) {
    proj_log_level(nullptr, PJ_LOG_NONE); // it tries every grid format in turn, and says so
    const Testing::Temporary_folder home;
    // Copies the grid that PROJ finds on this machine to the path that our library looks for under
    // its data home, so both read the same file.
    home.write("ntv2/germany/BETA2007.gsb",
               Testing::read_file(proj_grid_info("BETA2007.gsb").filename));
    pe_datahome_setdir(home.path().c_str());
    const pe_object_ptr geogtran(pe_factory_geogtran(shift.code));
    on_points(state, 1, [&](double* points) {
        return pe_geog_to_geog(geogtran.get(), count, reinterpret_cast<double(*)[2]>(points),
                               nullptr, direction);
    });
    // The setting is withdrawn before the temporary folder is deleted at the end of the function.
    pe_datahome_setdir(nullptr);
}

void shift_proj(benchmark::State& state, Shift shift, PJ_DIRECTION direction) {
    const std::unique_ptr<PJ, decltype(&proj_destroy)> pipeline(
        proj_create(nullptr, shift.pipeline), proj_destroy);
    // PROJ gets radians here, where our library gets degrees with a factor of 1.
    on_points(state, PE_RADIANS_PER_DEGREE, [&](double* points) -> int {
        // The coordinates are interleaved, so x starts at the first double, y at the second, and
        // both advance by 16 bytes, the size of two doubles. Heights and times are absent. The
        // result is the number of points transformed, which on_points() checks.
        return proj_trans_generic(pipeline.get(), direction, points, 16, count, points + 1, 16,
                                  count, nullptr, 0, 0, nullptr, 0, 0);
    });
}

void search_ours(benchmark::State& state) {
    const pe_object_ptr from(pe_factory_geogcs(4326)), to(pe_factory_geogcs(4230));
    // The list is freed within the timed round, just as the PROJ case destroys its result.
    for (auto _ : state)
        pe_factory_gtlist_ext_del(pe_factory_gtlist_extended(from.get(), to.get(), 2,
                                                             PE_GTLIST_USABLE | PE_GTLIST_PARTIAL,
                                                             nullptr, nullptr, nullptr));
}

void search_proj(benchmark::State& state) {
    for (auto _ : state)
        proj_destroy(proj_create_crs_to_crs(nullptr, "EPSG:4326", "EPSG:4230", nullptr));
}

// The direction 0 is forward and 1 is inverse, matching PJ_FWD and PJ_INV in the PROJ case beside
// it. The case name is left empty because Name() replaces the whole name.
BENCHMARK_CAPTURE(shift_ours, , helmert, 0)->Name("helmert_forward/ours");
BENCHMARK_CAPTURE(shift_proj, , helmert, PJ_FWD)->Name("helmert_forward/proj");
BENCHMARK_CAPTURE(shift_ours, , helmert, 1)->Name("helmert_inverse/ours");
BENCHMARK_CAPTURE(shift_proj, , helmert, PJ_INV)->Name("helmert_inverse/proj");
BENCHMARK_CAPTURE(shift_ours, , grid, 0)->Name("ntv2_forward/ours");
BENCHMARK_CAPTURE(shift_proj, , grid, PJ_FWD)->Name("ntv2_forward/proj");
BENCHMARK_CAPTURE(shift_ours, , grid, 1)->Name("ntv2_inverse/ours");
BENCHMARK_CAPTURE(shift_proj, , grid, PJ_INV)->Name("ntv2_inverse/proj");
BENCHMARK(search_ours)->Name("find_transformations/ours");
BENCHMARK(search_proj)->Name("find_transformations/proj");

} // namespace
