#pragma once

#include "core/map_renderer/labels/label_layer.h"
#include "core/raster/bitmap.h"
#include "testing/map/offscreen_map.h"

namespace Vorl_runtimecore::Map_renderer {

struct Label_ink {
    int labels = 0;        // that change any pixel
    int shared_pixels = 0; // that more than one of them changes
};

// Lets the map come to rest, and then draws its labels one at a time.
inline Label_ink measure_label_ink(Testing::Offscreen_map& map) {
    map.settle();
    const std::shared_ptr<Label_layer> layer = map->label_layer();
    std::vector<int> ids = layer->get_graphics_ids();
    std::erase_if(ids, [&](int id) { return !layer->is_graphic_visible(id); });
    const auto picture_with = [&](const std::function<bool(int)>& is_drawn) {
        for (const int id : ids)
            layer->set_graphic_alpha(id, is_drawn(id) ? 255 : 0);
        map.settle();
        return map.picture();
    };

    const auto bare = picture_with([](int) { return false; });
    std::vector<int> coats(bare->pixels().size());
    Label_ink ink;
    for (const int only : ids) {
        const auto picture = picture_with([&](int id) { return id == only; });
        ink.labels += !std::ranges::equal(picture->pixels(), bare->pixels());
        for (std::size_t i = 0; i < coats.size(); ++i)
            ink.shared_pixels += picture->pixels()[i] != bare->pixels()[i] && ++coats[i] == 2;
    }
    picture_with([](int) { return true; });
    return ink;
}

} // namespace Vorl_runtimecore::Map_renderer
