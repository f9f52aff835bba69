#pragma once

#include "core/geometry/model/envelope_2d.h"

#include <array>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Geometry {

// Boxes that don't change, to be searched fast: sorted by place and packed in groups of eight,
// whose own boxes are packed in the same way, up to a single group at the top.
class Packed_boxes {
public:
    using Index = std::int32_t;
    static constexpr int group_size = 8;

    // Twelve levels hold every index, and each leaves at most seven groups waiting.
    static constexpr int max_waiting = 12 * group_size;

    // By coordinate, so that one instruction compares several boxes.
    struct Group {
        std::array<double, group_size> xmin, ymin, xmax, ymax;
        std::array<Index, group_size> items; // boxes in a leaf, elsewhere the groups below

        Envelope_2D box(int i) const { return {xmin[i], ymin[i], xmax[i], ymax[i]}; }

        // A bit for each box that meets the window.
        unsigned meeting(const Envelope_2D& window) const {
            using Pair [[gnu::vector_size(16)]] = double;
            using Mask [[gnu::vector_size(16)]] = long long;
            Mask met{};
            for (int i = 0; i < group_size; i += 2) {
                const Mask bits{1LL << i, 2LL << i};
                const auto pair = [i](const auto& values) {
                    return Pair{values[i], values[i + 1]};
                };
                met |= bits & (pair(xmin) <= window.xmax) & (pair(xmax) >= window.xmin) &
                       (pair(ymin) <= window.ymax) & (pair(ymax) >= window.ymin);
            }
            return static_cast<unsigned>(met[0] | met[1]);
        }
    };

    Packed_boxes() = default;
    explicit Packed_boxes(std::span<const Envelope_2D> boxes);

    Index top() const { return static_cast<Index>(groups_.size()) - 1; }
    bool is_leaf(Index group) const { return group < leaf_count_; }
    const Group& operator[](Index group) const { return groups_[group]; }

    // How many boxes meet the window; the count may stop once it has reached `limit`.
    std::int64_t count(const Envelope_2D& window, std::int64_t limit) const;

    static std::int64_t memory_size_for(std::int64_t box_count);

private:
    std::vector<Group> groups_; // the leaves first, the top last
    Index leaf_count_ = 0;
    std::int64_t box_count_ = 0;
};

} // namespace Vorl_runtimecore::Geometry
