#pragma once

#include "core/common/support.h"
#include "core/hal/graphics_abstraction.h"
#include "core/raster/shapes.h"

#include <memory>

namespace Vorl_runtimecore::HAL {

class Device_state;

// What a clear affects, to be combined with |.
enum Clear_flags : unsigned { clear_depth = 1, clear_stencil = 2, clear_color = 4 };

// The back end of a Device: turns its states, draws and clears into calls of a graphics interface.
class Rendering_device {
public:
    // Null for an interface that has no back end. OpenGL uses the current context, not `context`.
    static std::unique_ptr<Rendering_device> create(Common::Graphics_API api, void* context);

    virtual ~Rendering_device() = default;

    // Undoes what other users of the context may have left, but for target and viewport.
    virtual void reset_context() = 0;

    virtual void apply_states(const Device_state& state) = 0;
    virtual void multi_draw_arrays(Primitive_type type, const int* firsts, const int* counts,
                                   int range_count) = 0;
    virtual void draw_elements(Primitive_type type, Index_data_type index_type, const void* indices,
                               unsigned first_index, unsigned index_count) = 0;
    virtual void set_viewport(int x, int y, unsigned width, unsigned height) = 0;
    virtual void clear(unsigned flags, float red, float green, float blue, float alpha, float depth,
                       int stencil) = 0;
    virtual Raster::Size get_back_buffer_dimentions() = 0;
};

} // namespace Vorl_runtimecore::HAL
