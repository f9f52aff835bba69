/*
 * Carries out the rendering device's calls in OpenGL. State changes arrive as typed records:
 * `apply_states` visits the pending ones, and overload resolution picks the `send_state` that
 * turns each into OpenGL calls. The draw methods do not send pending states themselves, so
 * `apply_states` has to run before them. `reset_context` bypasses the records and sets a fixed
 * starting state directly.
 */
#include "core/hal/device_state.h"
#include "core/hal/ogl/gl_functions.h"
#include "core/hal/rendering_device.h"

#include <cstdint>

namespace Vorl_runtimecore::HAL {

namespace {

// The table's order has to follow the enum's, as the value is the index: a `Compare_function` of 3
// gives `GL_LEQUAL`. A negative value becomes a huge `size_t`, so it too ends in `otherwise`.
template <class Enum, std::size_t Size>
GLenum from_table(const GLenum (&table)[Size], Enum value, GLenum otherwise) {
    return std::size_t(value) < Size ? table[std::size_t(value)] : otherwise;
}

GLenum to_gl(Blend_factor factor) {
    return from_table({GL_ZERO, GL_ONE, GL_SRC_COLOR, GL_ONE_MINUS_SRC_COLOR, GL_SRC_ALPHA,
                       GL_ONE_MINUS_SRC_ALPHA, GL_DST_COLOR, GL_ONE_MINUS_DST_COLOR, GL_DST_ALPHA,
                       GL_ONE_MINUS_DST_ALPHA, GL_SRC_ALPHA_SATURATE},
                      factor, GL_ZERO);
}

GLenum to_gl(Compare_function function) {
    return from_table(
        {GL_NEVER, GL_LESS, GL_EQUAL, GL_LEQUAL, GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS},
        function, GL_LESS);
}

GLenum to_gl(Stencil_operation operation) {
    // At 3 and 5 are the operations that wrap around, at 4 and 6 those that stop at the limit.
    return from_table(
        {GL_KEEP, GL_ZERO, GL_REPLACE, GL_INCR_WRAP, GL_INCR, GL_DECR_WRAP, GL_DECR, GL_INVERT},
        operation, GL_KEEP);
}

GLenum to_gl(Primitive_type type) {
    return from_table(
        {GL_POINTS, GL_LINES, GL_LINE_STRIP, GL_TRIANGLES, GL_TRIANGLE_STRIP, GL_TRIANGLE_FAN},
        type, GL_POINTS);
}

void switch_capability(GLenum capability, bool on) {
    on ? glEnable(capability) : glDisable(capability);
}

void send_state(Render_state::Blend_state_enabled state) {
    switch_capability(GL_BLEND, state.enabled);
}

void send_state(Render_state::Blend_function state) {
    // Colour and alpha have factors of their own, so a target's alpha can be built up differently
    // from its colour.
    glBlendFuncSeparate(to_gl(state.source_color), to_gl(state.destination_color),
                        to_gl(state.source_alpha), to_gl(state.destination_alpha));
}

void send_state(Render_state::Color_mask state) {
    glColorMask(state.red, state.green, state.blue, state.alpha);
}

void send_state(Blend_operation operation) {
    // Any other operation counts as addition.
    glBlendEquation(operation == Blend_operation::subtract           ? GL_FUNC_SUBTRACT
                    : operation == Blend_operation::reverse_subtract ? GL_FUNC_REVERSE_SUBTRACT
                                                                     : GL_FUNC_ADD);
}

void send_state(Cull_mode mode) {
    // The mode names the winding that is culled. OpenGL culls back faces unless told otherwise, so
    // to cull counter-clockwise ones, clockwise is declared the front. The front face is set even
    // for `none`, because it also decides which side's stencil settings apply.
    glFrontFace(mode == Cull_mode::counter_clockwise ? GL_CW : GL_CCW);
    switch_capability(GL_CULL_FACE, mode != Cull_mode::none);
}

void send_state(Render_state::Scissor_test_enabled state) {
    switch_capability(GL_SCISSOR_TEST, state.enabled);
}

void send_state(Polygon_mode mode) {
    glPolygonMode(GL_FRONT_AND_BACK, from_table({GL_FILL, GL_LINE, GL_POINT}, mode, GL_FILL));
}

void send_state(Render_state::Depth_test_enabled state) {
    switch_capability(GL_DEPTH_TEST, state.enabled);
}

void send_state(Render_state::Depth_function state) {
    glDepthFunc(to_gl(state.function));
}

void send_state(Render_state::Depth_write_enabled state) {
    // This also governs clearing: while depth writes are off, `glClear` leaves the depth buffer as
    // it is.
    glDepthMask(state.enabled);
}

void send_state(Render_state::Stencil_test_enabled state) {
    switch_capability(GL_STENCIL_TEST, state.enabled);
}

void send_state(Render_state::Stencil_function state) {
    // The sides differ at most in their comparison; reference and mask are shared.
    if (state.front == state.back) {
        glStencilFuncSeparate(GL_FRONT_AND_BACK, to_gl(state.front), state.reference, state.mask);
    } else {
        glStencilFuncSeparate(GL_FRONT, to_gl(state.front), state.reference, state.mask);
        glStencilFuncSeparate(GL_BACK, to_gl(state.back), state.reference, state.mask);
    }
}

void send_state(Render_state::Stencil_write_mask state) {
    // Sets the mask for both sides, and limits stencil clears too.
    glStencilMask(state.mask);
}

void send_state(const Render_state::Stencil_operation& state) {
    for (const auto& [side, face] : {std::pair(GL_FRONT, state.front), {GL_BACK, state.back}})
        glStencilOpSeparate(side, to_gl(face.stencil_fail), to_gl(face.depth_fail),
                            to_gl(face.pass));
}

void send_state(Render_state::Scissor_rect state) {
    // Passed on as it is, so y counts from the bottom, as OpenGL does.
    glScissor(state.x, state.y, state.width, state.height);
}

void reset_pixel_transfers() {
    // While a buffer is bound here, OpenGL takes the pointers given to pixel uploads and reads as
    // offsets into it.
    glBindBuffer(GL_PIXEL_UNPACK_BUFFER, 0);
    glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
    // Rows start at multiples of 4 bytes, which is OpenGL's default; the zeros below mean rows as
    // long as the image and nothing skipped.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    for (const GLenum name : {GL_UNPACK_ROW_LENGTH, GL_UNPACK_SKIP_ROWS, GL_UNPACK_SKIP_PIXELS,
                              GL_PACK_ROW_LENGTH, GL_PACK_SKIP_ROWS, GL_PACK_SKIP_PIXELS})
        glPixelStorei(name, 0);
}

void reset_bindings() {
    // Comes first, because the attribute switches and the index buffer binding belong to the bound
    // vertex array object. Otherwise the lines below would alter whichever one was left bound.
    if (supports_vertex_array_objects())
        glBindVertexArray(0);
    constexpr GLuint attribute_count = 16; // the least that OpenGL has
    for (GLuint location = 0; location < attribute_count; ++location)
        glDisableVertexAttribArray(location);
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
    glUseProgram(0); // it would take the place of any ARB program
    glActiveTexture(GL_TEXTURE0);
}

class Device_ogl final : public Rendering_device {
public:
    Device_ogl() { load_GL_functions(); }

    void reset_context() override {
        // A scissor test or colour mask left on would restrict clears as well as draws.
        for (const GLenum test : {GL_SCISSOR_TEST, GL_DEPTH_TEST, GL_STENCIL_TEST, GL_CULL_FACE})
            glDisable(test);
        glDepthMask(GL_FALSE);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glBlendEquation(GL_FUNC_ADD);
        reset_pixel_transfers();
        reset_bindings();
        clear_gl_errors(); // an old context does not know all of the above
    }

    void apply_states(const Device_state& state) override {
        // The lambda is generic, so a new kind of record needs its own `send_state` to compile.
        state.visit_pending([](const auto& record) { send_state(record); });
    }

    void multi_draw_arrays(Primitive_type type, const int* firsts, const int* counts,
                           int range_count) override {
        // The function pointer is null where the driver lacks the extension. The loop then draws
        // the same ranges in the same order; it also handles a single range, and does nothing for
        // a count of 0.
        if (glMultiDrawArraysEXT && range_count > 1)
            return glMultiDrawArraysEXT(to_gl(type), firsts, counts, range_count);
        for (int i = 0; i < range_count; ++i)
            glDrawArrays(to_gl(type), firsts[i], counts[i]);
    }

    void draw_elements(Primitive_type type, Index_data_type index_type, const void* indices,
                       unsigned first_index, unsigned index_count) override {
        const bool narrow = index_type == Index_data_type::uint16;
        // `indices` may be an offset into the bound index buffer, even 0, so the sum is done on
        // integers instead of on a possibly null pointer. Index 6 lies 12 bytes further on with 16
        // bit indices and 24 with 32 bit ones. The index is widened before it is multiplied.
        const auto first = std::uintptr_t(indices) + std::uintptr_t{first_index} * (narrow ? 2 : 4);
        glDrawElements(to_gl(type), index_count, narrow ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT,
                       reinterpret_cast<const void*>(first));
    }

    void set_viewport(int x, int y, unsigned width, unsigned height) override {
        glViewport(x, y, width, height);
    }

    void clear(unsigned flags, float red, float green, float blue, float alpha, float depth,
               int stencil) override {
        // A clear value reaches OpenGL only if its flag is set, so the others keep what they had.
        // Without flags the mask stays 0 and nothing is cleared.
        GLbitfield mask = 0;
        if (flags & clear_depth) {
            glClearDepth(depth);
            mask |= GL_DEPTH_BUFFER_BIT;
        }
        if (flags & clear_stencil) {
            glClearStencil(stencil);
            mask |= GL_STENCIL_BUFFER_BIT;
        }
        if (flags & clear_color) {
            glClearColor(red, green, blue, alpha);
            mask |= GL_COLOR_BUFFER_BIT;
        }
        glClear(mask);
    }

    Raster::Size get_back_buffer_dimentions() override {
        // The size is that of the current viewport, so it follows the last `glViewport` call.
        // Elements 0 and 1 are the viewport's corner.
        GLint viewport[4] = {};
        glGetIntegerv(GL_VIEWPORT, viewport);
        return {viewport[2], viewport[3]};
    }
};

} // namespace

std::unique_ptr<Rendering_device> Rendering_device::create(Common::Graphics_API api, void*) {
    // Null for any other API, which the caller has to check.
    return api == Common::Graphics_API::opengl ? std::make_unique<Device_ogl>() : nullptr;
}

} // namespace Vorl_runtimecore::HAL
