// Military grid references in metres, for places all over the world, against GeographicLib.

#include "core/pe_rs/notations/notations.h"

#include <GeographicLib/MGRS.hpp>
#include <GeographicLib/UTMUPS.hpp>
#include <benchmark/benchmark.h>

#include <random>

namespace {

// Times the writing and reading of grid references for 2,000 random places. All four benchmarks
// start from Mgrs_samples, whose constructor draws the places from a fixed seed, points each entry
// of texts at its own row of buffers and then writes, so that the readers find finished
// references. Our functions convert the whole array in one call, while GeographicLib goes place by
// place through UTM or UPS coordinates. As texts points into the object itself, a copy would still
// refer to the buffers of its source.
struct Mgrs_samples {
    static constexpr int count = 2'000;

    Mgrs_samples() {
        std::mt19937_64 random(1);
        std::uniform_real_distribution<double> unit(-1, 1);
        for (int i = 0; i < count; ++i) {
            points[i][0] = 180 * unit(random);
            points[i][1] = 90 * unit(random);
            texts[i] = buffers[i];
        }
        write();
    }

    int write() { return pe_geog_to_mgrs(nullptr, count, points, 5, 0, texts); }

    double points[count][2];
    char buffers[count][PE_MGRS_BUFFER_SIZE];
    char* texts[count];
};

void mgrs_write_ours(benchmark::State& state) {
    Mgrs_samples samples;
    for (auto _ : state)
        benchmark::DoNotOptimize(samples.write());
}

void mgrs_write_peer(benchmark::State& state) {
    const Mgrs_samples samples;
    std::string text;
    for (auto _ : state) {
        for (const auto& [lon, lat] : samples.points) {
            int zone;
            bool north;
            double x, y;
            GeographicLib::UTMUPS::Forward(lat, lon, zone, north, x, y);
            // The latitude is handed on because it decides the letter of the band.
            GeographicLib::MGRS::Forward(zone, north, x, y, lat, 5, text);
        }
    }
}

void mgrs_read_ours(benchmark::State& state) {
    // Not const, since reading writes the places back into points. The texts stay as they are, so
    // each iteration reads the same input.
    Mgrs_samples samples;
    for (auto _ : state) {
        benchmark::DoNotOptimize(
            pe_mgrs_to_geog(nullptr, samples.count, samples.texts, samples.points));
    }
}

void mgrs_read_peer(benchmark::State& state) {
    const Mgrs_samples samples;
    // Reverse takes a std::string, so the strings are made before the loop and their construction
    // is not timed.
    const std::vector<std::string> texts(samples.texts, samples.texts + samples.count);
    for (auto _ : state) {
        for (const std::string& text : texts) {
            int zone, precision;
            bool north;
            double x, y, lat, lon;
            // The final false asks for the south-west corner of the square instead of its centre.
            GeographicLib::MGRS::Reverse(text, zone, north, x, y, precision, false);
            GeographicLib::UTMUPS::Reverse(zone, north, x, y, lat, lon);
        }
    }
}

BENCHMARK(mgrs_write_ours)->Name("mgrs_write/ours");
BENCHMARK(mgrs_write_peer)->Name("mgrs_write/geographiclib");
BENCHMARK(mgrs_read_ours)->Name("mgrs_read/ours");
BENCHMARK(mgrs_read_peer)->Name("mgrs_read/geographiclib");

} // namespace
