/*
 * Searches the edges of a network for the least cost for each unit of straight distance, and
 * remembers it by attribute. The first call of get for an attribute runs the search in sixteen
 * parallel parts, each with its own range of junctions and its own Network_index, and takes the
 * smallest result. The search measures with Quick_distance, while to_network_place and
 * get_distance give the straight distance itself.
 */
#include "core/geodatabase/network/least_costs.h"

#include "core/common/background_task.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/network/element_ids.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace Vorl_runtimecore::Geodatabase {

using Memory_mapped_network_index::Network_index;

namespace {

// At most a little longer than `get_distance`, for a fraction of the time.
class Quick_distance {
public:
    Quick_distance(Geometry::Point_2D from, double radians_per_unit)
        : from_(from), radians_per_unit_(radians_per_unit),
          cosine_(radians_per_unit == 0 ? 1 : std::cos(from.y * radians_per_unit)) {}

    // A cosine changes by no more than its angle does, so cosine_ + y is at least the cosine at
    // the other end. The result is thus no shorter than the straight distance, and the cost for
    // each unit comes out too low rather than too high. From 179° to -179°, x counts as 2° and not
    // as 358°.
    double get_square(Geometry::Point_2D to) const {
        double x = std::abs(to.x - from_.x);
        double y = std::abs(to.y - from_.y);
        if (radians_per_unit_ != 0) {
            x *= radians_per_unit_;
            y *= radians_per_unit_;
            // Parallels are longest where the way comes nearest to the equator.
            x = std::min(x, std::abs(2 * std::numbers::pi - x)) * std::min(1.0, cosine_ + y);
        }
        return x * x + y * y;
    }

private:
    Geometry::Point_2D from_;
    double radians_per_unit_;
    double cosine_;
};

double find_least_cost(std::int32_t attribute, std::int32_t attribute_count,
                       double radians_per_unit, const Least_costs::Schema& schema,
                       const Least_costs::File_sections& sections) {
    constexpr int parts = 16;
    std::array<double, parts> least;
    const std::int64_t junction_count = schema.of(Element_type::junction).count;
    Common::run_in_parallel(parts, [&](int part) {
        // Queries write to buffers inside the index, so the parts cannot share one.
        const Network_index index(schema, sections);
        const auto place_of = [&](std::int32_t junction) {
            const auto read = [&](int slot) {
                return index.get_weight_value(Element_type::junction, junction,
                                              2 * attribute_count + slot);
            };
            return Geometry::Point_2D{read(Network_ids::x_slot), read(Network_ids::y_slot)};
        };
        double square = std::numeric_limits<double>::max();
        const std::int64_t end = junction_count * (part + 1) / parts;
        // Junctions count from 1. Of 40, part 0 takes 1 and 2, and part 1 takes 3 to 5.
        for (std::int64_t junction = junction_count * part / parts + 1; junction <= end;
             ++junction) {
            const Quick_distance distance(place_of(std::int32_t(junction)), radians_per_unit);
            for (const Network_index::Fast_adjacency& exit :
                 index.query_adjacencies(std::int32_t(junction), {}, {}, true, INT32_MAX)) {
                // Each attribute has two columns, one for each direction: attribute 3 is in column
                // 6 along the edge and in 7 against it.
                const double cost = index.get_weight_value(Element_type::edge, exit.edge,
                                                           2 * attribute + !exit.along);
                const double length = distance.get_square(place_of(exit.junction));
                // Comparing squares spares a root for each edge. A distance of 0 does not pass,
                // which also keeps it out of the division.
                if (cost >= 0 && cost * cost < square * length)
                    square = cost * cost / length;
            }
        }
        least[part] = std::sqrt(square);
    });
    return *std::ranges::min_element(least);
}

} // namespace

double get_distance(const Network_place& a, const Network_place& b) {
    const double x = a.x - b.x;
    const double y = a.y - b.y;
    const double z = a.z - b.z;
    return std::sqrt(x * x + y * y + z * z);
}

Network_place to_network_place(double x, double y, double radians_per_unit) {
    if (radians_per_unit == 0)
        return {x, y, 0};
    const double longitude = x * radians_per_unit;
    const double latitude = y * radians_per_unit;
    return {std::cos(longitude) * std::cos(latitude), std::sin(longitude) * std::cos(latitude),
            std::sin(latitude)};
}

bool Least_costs::has(std::int32_t attribute) const {
    const std::lock_guard lock(mutex_);
    return known_.contains(attribute);
}

double Least_costs::get(std::int32_t attribute, std::int32_t attribute_count,
                        double radians_per_unit, const Schema& schema,
                        const File_sections& sections) {
    // Held during the search, so that threads asking for the same attribute don't repeat it; has
    // waits meanwhile too.
    const std::lock_guard lock(mutex_);
    if (const auto known = known_.find(attribute); known != known_.end())
        return known->second;

    // A damaged place concerns only the routes that come there.
    try {
        return known_[attribute] =
                   find_least_cost(attribute, attribute_count, radians_per_unit, schema, sections);
    } catch (const Common::Exception&) {
        // A bound of 0 holds for any cost that is not negative, and remembering it avoids another
        // failing search.
        return known_[attribute] = 0;
    }
}

} // namespace Vorl_runtimecore::Geodatabase
