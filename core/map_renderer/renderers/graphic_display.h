#pragma once

namespace Vorl_runtimecore::Map_renderer {

// What an application sets of how a graphic shows beside the others of its layer.
struct Graphic_display {
    bool operator==(const Graphic_display&) const = default;

    int draw_index = 0; // higher ones are drawn later
    bool visible = true;
    bool selected = false;
};

} // namespace Vorl_runtimecore::Map_renderer
