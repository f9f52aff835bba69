// Geodesics on WGS 84, against GeographicLib.

#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/geodesy/geodesic_line.h"
#include "core/pe_rs/geodesy/lines.h"

#include <GeographicLib/Geodesic.hpp>
#include <GeographicLib/GeodesicLine.hpp>
#include <benchmark/benchmark.h>

#include <random>
#include <vector>

namespace {

// Times the inverse problem, the direct problem and positions along one fixed geodesic, in our
// code and in GeographicLib. Both sides of a pair get the same trips, because trips() seeds its
// generator with a constant. each_trip runs a callable over the whole list in one iteration, so a
// reported time stands for 10,000 solutions. Trips are kept in degrees, so where our functions
// take radians the multiplications are timed too.
constexpr double a = 6378137, e2 = 0.0066943799901413165, degree = PE_RADIANS_PER_DEGREE;
const GeographicLib::Geodesic& peer = GeographicLib::Geodesic::WGS84();

struct Trip { // degrees and metres
    double lon1, lat1, lon2, lat2, azimuth, distance;
};

// Every other trip is of the size of a map feature.
std::vector<Trip> trips() {
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> unit(-1, 1);
    std::vector<Trip> all(10'000);
    for (std::size_t i = 0; i < all.size(); ++i) {
        // Odd trips keep the full reach. Even ones shrink to 1e-4 of it, which leaves at most
        // 0.018 degrees of longitude and 2 km of distance.
        const double reach = i % 2 ? 1 : 1e-4;
        const double lon = 180 * unit(random), lat = 90 * unit(random);
        // The second latitude is interpolated between the first and another random one, so it
        // stays within 90 degrees at either reach. The second longitude may pass 180, and a
        // negative distance runs backwards along the azimuth.
        all[i] = {lon,
                  lat,
                  lon + 180 * unit(random) * reach,
                  lat + (90 * unit(random) - lat) * reach,
                  180 * unit(random),
                  2e7 * unit(random) * reach};
    }
    return all;
}

template <class Work>
void each_trip(benchmark::State& state, Work work) {
    const std::vector<Trip> all = trips();
    for (auto _ : state) {
        // DoNotOptimize keeps each result in use; without it the compiler could drop the work.
        for (const Trip& trip : all)
            benchmark::DoNotOptimize(work(trip));
    }
}

void geodesic_inverse_ours(benchmark::State& state) {
    each_trip(state, [](const Trip& t) {
        double distance, az12, az21;
        pe_geodesic_distance(a, e2, t.lon1 * degree, t.lat1 * degree, t.lon2 * degree,
                             t.lat2 * degree, &distance, &az12, &az21);
        return distance;
    });
}

void geodesic_inverse_peer(benchmark::State& state) {
    each_trip(state, [](const Trip& t) {
        double distance, az1, az2;
        // The value returned is the arc length in degrees, not the distance, and only serves to
        // keep the call alive. Asking for both azimuths matches what our function computes.
        return peer.Inverse(t.lat1, t.lon1, t.lat2, t.lon2, distance, az1, az2);
    });
}

void geodesic_direct_ours(benchmark::State& state) {
    each_trip(state, [](const Trip& t) {
        double lam, phi;
        pe_geodesic_coordinate(a, e2, t.lon1 * degree, t.lat1 * degree, t.distance,
                               t.azimuth * degree, &lam, &phi);
        return lam;
    });
}

void geodesic_direct_peer(benchmark::State& state) {
    each_trip(state, [](const Trip& t) {
        double lat, lon;
        return peer.Direct(t.lat1, t.lon1, t.azimuth, t.distance, lat, lon);
    });
}

void geodesic_positions_ours(benchmark::State& state) {
    // Set up once, outside the timed loop, so only the step from a distance to a position counts.
    const Pe_geodesic_line line(a, e2, 10 * degree, 50 * degree, 70 * degree);
    each_trip(state, [&](const Trip& t) { return line.position(t.distance); });
}

void geodesic_positions_peer(benchmark::State& state) {
    const GeographicLib::GeodesicLine line = peer.Line(50, 10, 70);
    each_trip(state, [&](const Trip& t) {
        double lat, lon;
        return line.Position(t.distance, lat, lon);
    });
}

BENCHMARK(geodesic_inverse_ours)->Name("geodesic_inverse/ours");
BENCHMARK(geodesic_inverse_peer)->Name("geodesic_inverse/geographiclib");
BENCHMARK(geodesic_direct_ours)->Name("geodesic_direct/ours");
BENCHMARK(geodesic_direct_peer)->Name("geodesic_direct/geographiclib");
BENCHMARK(geodesic_positions_ours)->Name("geodesic_positions/ours");
BENCHMARK(geodesic_positions_peer)->Name("geodesic_positions/geographiclib");

} // namespace
