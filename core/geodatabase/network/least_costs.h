#pragma once

#include "core/geodatabase/network/index_schema.h"

#include <map>
#include <mutex>
#include <optional>

namespace Vorl_runtimecore::Geodatabase {

// A Network_place is where a junction lies when straight distances count: in the plane of a
// projected system, or on a globe of radius 1 through which they pass. No way round by a third
// place is shorter, not even across 180°.
struct Network_place {
    double x;
    double y;
    double z;
};

double get_distance(const Network_place& a, const Network_place& b);

// Geographic coordinates have so many radians in a unit; for others it is 0.
Network_place to_network_place(double x, double y, double radians_per_unit);

// Least_costs finds, for a cost that the index of a network stores, the least that any edge costs
// for each unit of the distance between the places of its junctions. That takes a look at all edges
// and is remembered; it is 0 when one of them cannot be read. Any thread may ask.
class Least_costs {
public:
    using Schema = Memory_mapped_network_index::Schema;
    using File_sections = Memory_mapped_network_index::File_sections;

    bool has(std::int32_t attribute) const;
    double get(std::int32_t attribute, std::int32_t attribute_count, double radians_per_unit,
               const Schema& schema, const File_sections& sections);

private:
    mutable std::mutex mutex_;
    std::map<std::int32_t, double> known_;
};

} // namespace Vorl_runtimecore::Geodatabase
