#pragma once

#include "core/map_renderer/renderers/graphic.h"
#include "runtime_qt/geometry/point.h"
#include "runtime_qt/symbols/symbol.h"

#include <functional>

namespace VorlRuntimeQt {

class GraphicsLayer;

// A graphics layer implements this interface for the graphics that it holds. Other threads draw
// their core graphics, so a held `Graphic` writes nothing to its own: it asks the holder, which
// changes that very core graphic under its lock and redraws. It must not call the graphic's setters
// in turn. `id` is the core graphic's.
class Graphic_holder {
public:
    virtual GraphicsLayer* graphics_layer() = 0;

    // The public graphic is being destroyed: the layer removes it, and does not delete it again.
    virtual void release_held(int id) = 0;

    // Draws another core graphic, which takes the id, in the place of that one.
    virtual void replace_held(int id, const std::shared_ptr<Core_renderer::Graphic>& graphic) = 0;

    // The geometry is never null. A null symbol leaves the choice to the layer's renderer.
    virtual void set_held_geometry(int id, const Geometry& geometry) = 0;
    virtual void set_held_symbol(int id, const Symbol& symbol) = 0;

    // Replaces all of them.
    virtual void set_held_attributes(int id,
                                     Vorl_runtimecore::Values::Attribute_map attributes) = 0;

    virtual void set_held_display(int id, const Core_renderer::Graphic::Display& display) = 0;

    // Runs `change`, which may call the others. Then the graphic and the layer tell how it has
    // changed the display.
    virtual void change_held_display(int id, const std::function<void()>& change) = 0;

    virtual void bring_held_to_front(int id) = 0;
    virtual void send_held_to_back(int id) = 0;
    virtual void move_held(int id, const Point& target) = 0;

protected:
    ~Graphic_holder() = default;
};

} // namespace VorlRuntimeQt
