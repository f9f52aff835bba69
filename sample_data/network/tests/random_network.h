#pragma once

#include "sample_data/network/network_description.h"

#include <random>

namespace Sample_data::Network {

// Dice are seeded, and roll the same with every standard library.
struct Dice {
    double real(double low, double high) { return low + (high - low) * (engine() / 0x1p32); }
    int below(std::size_t count) { return int(engine() % count); }
    bool one_in(int count) { return below(count) == 0; }

    std::mt19937 engine;
};

// A crooked grid of `side` by `side` junctions some 100 metres apart, with all that makes routes
// hard: gaps, dead ends, loops, parallel edges, hyperedges, short and long turns, and costs and
// restrictions on every kind of element. It lies in two time zones. Its attributes are "Minutes",
// "Closed" (prohibited), "Toll" (avoided), "Hierarchy", "Zone" and "Traffic", which is "Minutes"
// scaled by the time of day and the day of the week.
Description make_random_network(unsigned seed, int side);

} // namespace Sample_data::Network
