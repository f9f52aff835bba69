// Well-known text to object and back, against libproj.

#include "core/pe_rs/text/wkt.h"

#include <benchmark/benchmark.h>
#include <proj.h>

namespace {

// Times the parsing of one UTM definition into an object and the writing of that object back to
// text, in our code and in PROJ. The readers build and destroy an object in each iteration and
// report an error when none results. The writers parse once before the loop, so only the writing
// is timed.
constexpr const char* utm_text =
    R"(PROJCS["WGS_1984_UTM_Zone_33N",GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",)"
    R"(SPHEROID["WGS_1984",6378137.0,298.257223563]],PRIMEM["Greenwich",0.0],)"
    R"(UNIT["Degree",0.0174532925199433]],PROJECTION["Transverse_Mercator"],)"
    R"(PARAMETER["False_Easting",500000.0],PARAMETER["False_Northing",0.0],)"
    R"(PARAMETER["Central_Meridian",15.0],PARAMETER["Scale_Factor",0.9996],)"
    R"(PARAMETER["Latitude_Of_Origin",0.0],UNIT["Meter",1.0]])";

using Peer_object = std::unique_ptr<PJ, decltype(&proj_destroy)>;

void read_wkt_ours(benchmark::State& state) {
    for (auto _ : state) {
        if (!pe_object_ptr(pe_coordsys_from_string(utm_text)))
            state.SkipWithError("not read");
    }
}

void read_wkt_peer(benchmark::State& state) {
    for (auto _ : state) {
        if (!Peer_object(proj_create(nullptr, utm_text), proj_destroy))
            state.SkipWithError("not read");
    }
}

void write_wkt_ours(benchmark::State& state) {
    const pe_object_ptr system(pe_coordsys_from_string(utm_text));
    // The call below passes no length, so the buffer takes its size from the constant that comes
    // with the function.
    char text[PE_WKT_DEFAULT_SIZE];
    for (auto _ : state)
        benchmark::DoNotOptimize(pe_coordsys_to_string(system.get(), text));
}

void write_wkt_peer(benchmark::State& state) {
    const Peer_object system(proj_create(nullptr, utm_text), proj_destroy);
    // The list ends with a null pointer. The option puts the text on a single line.
    const char* const options[] = {"MULTILINE=NO", nullptr};
    for (auto _ : state)
        benchmark::DoNotOptimize(proj_as_wkt(nullptr, system.get(), PJ_WKT1_GDAL, options));
}

BENCHMARK(read_wkt_ours)->Name("read_wkt/ours");
BENCHMARK(read_wkt_peer)->Name("read_wkt/proj");
BENCHMARK(write_wkt_ours)->Name("write_wkt/ours");
BENCHMARK(write_wkt_peer)->Name("write_wkt/proj");

} // namespace
