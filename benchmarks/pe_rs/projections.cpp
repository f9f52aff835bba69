// The most used projections, there and back, against PROJ: a million points in one call, and the
// same one at a time.

#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/projections/geog_to_proj.h"

#include <benchmark/benchmark.h>
#include <proj.h>

#include <random>
#include <vector>

namespace Projection_cases {
namespace {

// Times projections in both directions over a million random points per iteration, in our code and
// in PROJ. For each row of systems, four benchmarks are registered at program start: ours and the
// peer's, forward and inverse. Each hands on_batches a callable that converts n interleaved points
// in place and returns how many it converted. on_batches makes the points, passes them on in
// batches and checks the total.
constexpr int count = 1'000'000;

struct System {
    const char* name;
    int code;
    const char* peer; // over radians, which spares PROJ the conversion that we make
    double west, east, south, north;
    // Points per call. It must divide count, because on_batches passes a full batch each time and
    // would otherwise run past the last point.
    int batch = count;
};

constexpr const char* web = "+proj=webmerc +ellps=WGS84";
constexpr const char* utm = "+proj=utm +zone=33 +ellps=WGS84";

constexpr System systems[] = {
    {"web_mercator", 3857, web, -180, 180, -85, 85},
    {"web_mercator_single", 3857, web, -180, 180, -85, 85, 1},
    {"utm", 32633, utm, 12, 18, 0, 84},
    {"utm_single", 32633, utm, 12, 18, 0, 84, 1},
    {"lambert_conic", 2154,
     "+proj=lcc +lat_0=46.5 +lon_0=3 +lat_1=49 +lat_2=44 +x_0=700000 +y_0=6600000 +ellps=GRS80", -5,
     10, 41, 51},
    {"albers", 5070, "+proj=aea +lat_0=23 +lon_0=-96 +lat_1=29.5 +lat_2=45.5 +ellps=GRS80", -125,
     -67, 24, 49},
    {"polar_stereographic", 3031, "+proj=stere +lat_0=-90 +lat_ts=-71 +ellps=WGS84", -180, 180, -90,
     -60},
};

// Views a flat run of numbers as pairs: point i is at points[2 * i] and points[2 * i + 1].
double (*pairs(double* points))[2] {
    return reinterpret_cast<double(*)[2]>(points);
}

template <class Work>
void on_batches(benchmark::State& state, const System& system, bool forward, double per_degree,
                Work work) {
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> lon(system.west, system.east),
        lat(system.south, system.north);
    // Only forward input is in angles for the contestant. For the inverse, degrees are made first
    // and then projected below, so no factor applies.
    const double unit = forward ? per_degree : 1;
    std::vector<double> original, points;
    for (int i = 0; i < count; ++i)
        original.insert(original.end(), {lon(random) * unit, lat(random) * unit});
    // Our code makes the input of both inverse contestants, so they start from the same
    // coordinates, and this work stays outside the timed loop.
    if (!forward)
        pe_geog_to_proj(pe_object_ptr(pe_factory_projcs(system.code)).get(), count,
                        pairs(original.data()));
    for (auto _ : state) {
        // Work overwrites its points, so each iteration needs a fresh copy. These 16 MB are copied
        // within the timed loop, for both contestants alike.
        points = original;
        int converted = 0;
        for (int i = 0; i < count; i += system.batch)
            converted += work(points.data() + 2 * i, system.batch);
        if (converted != count)
            state.SkipWithError("not all points were projected");
    }
}

void ours(benchmark::State& state, System system, bool forward) {
    const pe_object_ptr projcs(pe_factory_projcs(system.code));
    on_batches(state, system, forward, 1, [&](double* points, int n) {
        return pe_proj_geog(projcs.get(), n, pairs(points),
                            forward ? PE_TRANSFORM_G_TO_P : PE_TRANSFORM_P_TO_G);
    });
}

void peer(benchmark::State& state, System system, bool forward) {
    const std::unique_ptr<PJ, decltype(&proj_destroy)> projection(proj_create(nullptr, system.peer),
                                                                  proj_destroy);
    on_batches(state, system, forward, PE_RADIANS_PER_DEGREE, [&](double* points, int n) -> int {
        // The first coordinates start at points and the second ones a double later, both with a
        // stride of 16 bytes, the size of a pair. Heights and times are absent, hence null with a
        // count of 0.
        return proj_trans_generic(projection.get(), forward ? PJ_FWD : PJ_INV, points, 16, n,
                                  points + 1, 16, n, nullptr, 0, 0, nullptr, 0, 0);
    });
}

// Initializing this constant does the registering before main runs, so a new row in systems needs
// no further code.
[[maybe_unused]] const bool registered = [] {
    for (const System& system : systems) {
        for (const bool forward : {true, false}) {
            const std::string work = system.name + std::string(forward ? "_forward" : "_inverse");
            benchmark::RegisterBenchmark((work + "/ours").c_str(), ours, system, forward);
            benchmark::RegisterBenchmark((work + "/proj").c_str(), peer, system, forward);
        }
    }
    return true;
}();

} // namespace
} // namespace Projection_cases
