/*
 * Finds ids by area with a quad tree, and keeps a map from id to tree handle so that a box can be
 * replaced or removed. The two must change together. Setting a box first drops the id's old
 * handle, and growing builds a new tree, which gives every id a new handle.
 */
#include "core/map_renderer/graphics/graphic_index.h"

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Map_renderer {

void Graphic_index::set(int id, const Geometry::Envelope_2D& box) {
    constexpr double farthest = 1e150; // so that no sum or product of coordinates overflows
    remove(id);
    // The negated comparison also catches NaN, for which `<` is false. The id's former box is
    // already gone by then, so the id is simply not indexed.
    if (!(std::abs(box.xmin) + std::abs(box.ymin) + std::abs(box.xmax) + std::abs(box.ymax) <
          farthest))
        return;
    if (handles_.empty() || !tree_.get_quad_tree_extent().contains(box))
        grow_to_hold_(box);
    handles_[id] = tree_.insert(id, box);
}

void Graphic_index::remove(int id) {
    if (const auto entry = handles_.extract(id))
        tree_.remove_element(entry.mapped());
}

// To three times what is needed, so that even a track that heads away rebuilds it rarely.
void Graphic_index::grow_to_hold_(const Geometry::Envelope_2D& box) {
    Geometry::Envelope_2D extent = box;
    if (!handles_.empty())
        extent.merge(tree_.get_data_extent());
    // A box 10 wide and 4 high gets a margin of 10 and an extent of 30 by 24. A lone point has no
    // size, so the 1.0 gives it room.
    const double margin = std::max({extent.get_width(), extent.get_height(), 1.0});
    Geometry::Quad_tree_impl grown(extent.get_inflated(margin, margin), 28);
    for (auto& [id, handle] : handles_)
        handle = grown.insert(id, tree_.get_element_extent(handle));
    tree_ = std::move(grown);
}

std::vector<int> Graphic_index::find(std::span<const Geometry::Envelope_2D> areas,
                                     double world_width) const {
    constexpr double most_worlds = 16;
    std::vector<int> ids;
    if (handles_.empty())
        return ids;
    const Geometry::Envelope_2D& all = tree_.get_data_extent();
    const auto search = [&](const Geometry::Envelope_2D& area) {
        auto hits = tree_.get_iterator(area, 0.0);
        for (std::int64_t handle = hits.next(); handle != -1; handle = hits.next())
            ids.push_back(int(tree_.get_element(handle)));
    };
    for (const Geometry::Envelope_2D& area : areas) {
        if (!(world_width > 0)) {
            search(area);
            continue;
        }
        // With a world 360 wide, data from 170 to 190 and an area from -180 to -170, `first` is
        // ceil(340 / 360) = 1 and `count` is floor(370 / 360) - 1 + 1 = 1. The one search runs
        // from 180 to 190. A count of zero or less searches nothing.
        const double first = std::ceil((all.xmin - area.xmax) / world_width);
        const double count = std::floor((all.xmax - area.xmin) / world_width) - first + 1;
        if (count > most_worlds) {
            // One strip across all the data replaces many narrow searches, and may also yield
            // boxes that lie between the copies.
            search({all.xmin, area.ymin, all.xmax, area.ymax});
            continue;
        }
        for (int world = 0; world < count; ++world) {
            const double shift = (first + world) * world_width;
            search({area.xmin + shift, area.ymin, area.xmax + shift, area.ymax});
        }
    }
    std::ranges::sort(ids);
    // Several areas or world copies can hit the same id; sorting has put its duplicates side by
    // side.
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    return ids;
}

} // namespace Vorl_runtimecore::Map_renderer
