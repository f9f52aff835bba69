/*
 * Builds and searches a static tree of boxes, kept as one flat array of eight-box groups. The
 * constructor sorts the boxes so that neighbours tend to share a group, writes the leaves, then
 * adds level upon level of enclosing boxes until one group is left. Since the groups of a level
 * lie together and are filled in order, a group's index tells how many boxes come before it, which
 * `count` uses to add whole subtrees without visiting them.
 */
#include "core/geometry/indexes/packed_boxes.h"

#include "core/geometry/indexes/bucket_sort.h"

#include <bit>

namespace Vorl_runtimecore::Geometry {
namespace {

std::int64_t group_count_for(std::int64_t item_count) {
    // At least one, so that even an empty set has a group to search.
    return std::max<std::int64_t>(1, (item_count + Packed_boxes::group_size - 1) /
                                         Packed_boxes::group_size);
}

// In slices by x, each sorted by y.
std::vector<Packed_boxes::Index> order_by_place(std::span<const Envelope_2D> boxes) {
    struct Placed {
        float x, y; // from 0 to 1
        Packed_boxes::Index box;
    };
    Envelope_2D all;
    for (const Envelope_2D& box : boxes)
        all.merge(box);
    const auto place = [](double low, double high, double start, double size) {
        const double result = ((low + high) * 0.5 - start) / size;
        // A set without width or height divides by zero. Such results become 0, since NaN would
        // break the ordering that the sort needs.
        return std::isfinite(result) ? static_cast<float>(result) : 0;
    };
    std::vector<Placed> placed;
    placed.reserve(boxes.size());
    for (const Envelope_2D& box : boxes)
        placed.push_back({place(box.xmin, box.xmax, all.xmin, all.get_width()),
                          place(box.ymin, box.ymax, all.ymin, all.get_height()),
                          static_cast<Packed_boxes::Index>(placed.size())});
    const std::int64_t groups = group_count_for(std::ssize(placed));
    // A slice is a whole number of groups, so no group straddles two slices. 1000 boxes make 125
    // groups, hence slices of 12 * 8 = 96 boxes.
    const auto slice =
        static_cast<std::size_t>(std::ceil(std::sqrt(groups))) * Packed_boxes::group_size;
    Bucket_sort::sort_by(
        std::span(placed), [](const Placed& p) { return p.x; },
        [](const Placed& a, const Placed& b) { return a.x < b.x; });
    for (std::size_t i = 0; i < placed.size(); i += slice)
        Bucket_sort::sort_by(
            std::span(placed).subspan(i, std::min(slice, placed.size() - i)),
            [](const Placed& p) { return p.y; },
            [](const Placed& a, const Placed& b) { return a.y < b.y; });
    std::vector<Packed_boxes::Index> order;
    order.reserve(placed.size());
    for (const Placed& p : placed)
        order.push_back(p.box);
    return order;
}

} // namespace

Packed_boxes::Packed_boxes(std::span<const Envelope_2D> boxes) : box_count_(std::ssize(boxes)) {
    // The exact number of groups, found by the same rounding as the levels below, so the array
    // need not regrow while it is filled.
    groups_.reserve(memory_size_for(box_count_) / sizeof(Group));
    const auto add_level = [&](std::int64_t size, const auto& item_at, const auto& box_of) {
        for (std::int64_t first = 0; first == 0 || first < size; first += group_size) {
            Group& group = groups_.emplace_back();
            for (int i = 0; i < group_size; ++i) {
                const Index item = first + i < size ? item_at(first + i) : -1;
                const Envelope_2D box = item == -1 ? Envelope_2D() : box_of(item); // met by none
                group.xmin[i] = box.xmin;
                group.ymin[i] = box.ymin;
                group.xmax[i] = box.xmax;
                group.ymax[i] = box.ymax;
                group.items[i] = item;
            }
        }
    };
    const std::vector<Index> order = order_by_place(boxes);
    add_level(
        box_count_, [&](std::int64_t i) { return order[i]; },
        [&](Index box) -> const Envelope_2D& { return boxes[box]; });
    leaf_count_ = top() + 1;
    // Each pass packs the level that runs from `below` to the current top. 1000 boxes give groups
    // 0 to 124 as leaves, then 125 to 140, then 141 and 142, and 143 as the top.
    for (Index first = 0; top() > first;) {
        const Index below = first;
        first = top() + 1;
        add_level(
            first - below, [&](std::int64_t i) { return static_cast<Index>(below + i); },
            [&](Index group) {
                Envelope_2D around;
                for (int i = 0; i < group_size; ++i)
                    around.merge(groups_[group].box(i));
                return around;
            });
    }
}

std::int64_t Packed_boxes::memory_size_for(std::int64_t box_count) {
    std::int64_t total = 0, level = box_count;
    do {
        level = group_count_for(level);
        total += level;
    } while (level > 1);
    return total * static_cast<std::int64_t>(sizeof(Group));
}

std::int64_t Packed_boxes::count(const Envelope_2D& window, std::int64_t limit) const {
    // All groups of a level but the last are full, so their numbers tell how many boxes they hold.
    struct Level {
        Index first;            // its first group
        std::int64_t item_size; // boxes in each of a group's items
    };
    std::array<Level, max_waiting / group_size> levels;
    int depth = 0;
    // For 1000 boxes the entries become {0, 1}, {125, 8}, {141, 64} and {143, 512}.
    levels[0] = {0, 1};
    for (Index size = leaf_count_; size > 1; ++depth) {
        levels[depth + 1] = {levels[depth].first + size, levels[depth].item_size * group_size};
        size = static_cast<Index>(group_count_for(size));
    }

    struct Waiting {
        Index group;
        int level;
    };
    std::array<Waiting, max_waiting> stack;
    stack[0] = {top(), depth};
    std::int64_t total = 0;
    // The limit is tested between groups, so the total may pass it; get_intersection_count cuts
    // the excess.
    for (int size = groups_.empty() ? 0 : 1; size > 0 && total < limit;) {
        const auto [index, level] = stack[--size];
        const Group& group = groups_[index];
        unsigned hits = group.meeting(window);
        if (level == 0) {
            total += std::popcount(hits);
            continue;
        }
        for (; hits; hits &= hits - 1) {
            const int i = std::countr_zero(hits);
            if (!window.contains(group.box(i))) {
                stack[size++] = {group.items[i], level - 1};
                continue;
            }
            const std::int64_t item_size = levels[level].item_size;
            const std::int64_t before = (group.items[i] - levels[level - 1].first) * item_size;
            // The last item may be short: with 1000 boxes, group 140 has 15 * 64 = 960 boxes
            // before it and holds min(64, 40) = 40.
            total += std::min(item_size, box_count_ - before);
        }
    }
    return total;
}

} // namespace Vorl_runtimecore::Geometry
