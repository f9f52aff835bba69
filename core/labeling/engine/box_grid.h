#pragma once

#include "core/labeling/layout/footprint.h"

#include <algorithm>
#include <cstdint>

namespace Vorl_runtimecore::Labeling {

// This grid finds the items whose boxes meet an area. Its cells repeat in both directions, so it
// needs no bounds; it is quickest for boxes that lie within 128 cells of each other.
template <class Item>
class Box_grid {
public:
    // Boxes and areas lie in the central world or reach over its edge.
    Box_grid(double cell_size, double wrap_width)
        : cells_per_unit_(1 / cell_size), wrap_width_(wrap_width) {}

    bool empty() const { return entries_.empty(); }

    void insert(const Envelope_2D& box, Item item) {
        if (heads_.empty())
            heads_.assign(side * side, no_entry);
        bounds_.merge(box);
        any_cell_(box, [&](std::size_t cell) {
            entries_.push_back({box, item, heads_[cell]});
            heads_[cell] = std::uint32_t(entries_.size() - 1);
            return false;
        });
    }

    // Around all boxes.
    const Envelope_2D& bounds() const { return bounds_; }

    // Tests the items that meet the area until one passes. An item may come several times.
    template <class Test>
    bool any_of(const Envelope_2D& area, const Test& test) const {
        const auto in_world = [&](double shift) {
            return any_within_({area.xmin + shift, area.ymin, area.xmax + shift, area.ymax}, test);
        };
        return in_world(0) ||
               (wrap_width_ > 0 && (in_world(wrap_width_) || in_world(-wrap_width_)));
    }

private:
    static constexpr std::int64_t side = 128;
    static constexpr std::uint32_t no_entry = ~0u;

    struct Entry {
        Envelope_2D box;
        Item item;
        std::uint32_t next;
    };

    template <class Test>
    bool any_within_(Envelope_2D area, const Test& test) const {
        if (!area.is_intersecting(bounds_))
            return false;
        area.intersect(bounds_);
        return any_cell_(area, [&](std::size_t cell) {
            for (std::uint32_t i = heads_[cell]; i != no_entry; i = entries_[i].next)
                if (entries_[i].box.is_intersecting(area) && test(entries_[i].item))
                    return true;
            return false;
        });
    }

    // Any rising function serves, so it need not round down.
    std::int64_t index_of_(double coordinate) const {
        const double index = coordinate * cells_per_unit_;
        return index > -1e18 ? std::int64_t(std::min(index, 1e18)) : std::int64_t(-1e18);
    }

    template <class Visit>
    bool any_cell_(const Envelope_2D& box, const Visit& visit) const {
        const std::int64_t left = index_of_(box.xmin);
        const std::int64_t bottom = index_of_(box.ymin);
        const std::int64_t right = std::min(index_of_(box.xmax), left + side - 1);
        const std::int64_t top = std::min(index_of_(box.ymax), bottom + side - 1);
        for (std::int64_t y = bottom; y <= top; ++y)
            for (std::int64_t x = left; x <= right; ++x)
                if (visit(std::size_t((y & (side - 1)) * side + (x & (side - 1)))))
                    return true;
        return false;
    }

    double cells_per_unit_;
    double wrap_width_;
    Envelope_2D bounds_;
    std::vector<std::uint32_t> heads_; // of each cell's chain of entries
    std::vector<Entry> entries_;
};

} // namespace Vorl_runtimecore::Labeling
