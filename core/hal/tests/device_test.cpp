/*
 * Draws two small triangle strips and reads single pixels back, so that programs, buffers, layouts
 * and render states are judged by what OpenGL really produced. The drawing tests run once for each
 * of three shading languages: the Scene base supplies the device, the fixture's members are
 * created from it, and SetUp activates and binds them before the test body. The remaining tests
 * build their own Scene, or only pass version and extension strings to the support check.
 */
#include "core/common/exception.h"
#include "core/hal/ogl/gl_functions.h"
#include "core/hal/quad.h"
#include "core/hal/tests/scene.h"

namespace Vorl_runtimecore::HAL {
namespace {

// Draws vertices in their own colours plus those of an array of two vec3.
constexpr Program_sources tinted{
    "attribute vec2 place; attribute vec4 tint; uniform vec3 add[2]; uniform mat4 m; varying vec4 "
    "c;"
    "void main() { c = tint + vec4(add[0] + add[1], 0); gl_Position = m * vec4(place, 0, 1); }",
    "varying lowp vec4 c; void main() { gl_FragColor = c; }",
    "!!ARBvp1.0\n TEMP t; ADD t, program.local[0], program.local[1];"
    "ADD result.color, t, vertex.attrib[1]; MAD t, program.local[2], vertex.attrib[0].x, "
    "program.local[5]; MAD result.position, program.local[3], vertex.attrib[0].y, t; END",
    "!!ARBfp1.0\n MOV result.color, fragment.color; END"};

// An unknown name raises an OpenGL error and leaves the value alone, so the answer is then 0.
GLint gl_integer(GLenum name) {
    GLint value = 0;
    glGetIntegerv(name, &value);
    return value;
}

class Drawing : public ::testing::TestWithParam<Language>, public Scene {
protected:
    using Type = Vertex_attributes::Vertex_element_type;

    Drawing() : Scene(GetParam()) {}

    void SetUp() override {
        // A fatal failure in SetUp also keeps the test body from running, so the tests may use
        // these objects unchecked.
        ASSERT_TRUE(program);
        ASSERT_TRUE(layout->initialize(device, program));
        program->activate(device);
        // Row by row, x from 0 to 64 and y from 0 to 32 become -1 to 1: x = 32 gives 32 * 2 / 64 -
        // 1 = 0. The ARB program has the matrix from local 2 on, after the two vectors of "add",
        // hence the 2 below.
        const float rows[16] = {2.0f / 64, 0, 0, -1, 0, 2.0f / 32, 0, -1, 0, 0, 1, 0, 0, 0, 0, 1};
        program->set_uniform_matrix4fTranspose(
            device, Shader_stage::vertex, program->locate_uniform(Shader_stage::vertex, "m", 2),
            rows);
        // Six points in three pairs, at x = 0, 32 and 64. The middle pair belongs to both halves.
        const float corners[] = {0, 0, 0, 32, 32, 0, 32, 32, 64, 0, 64, 32};
        ASSERT_TRUE(places->set_data(device, corners, 0, sizeof corners, false));
        places->bind(device, 8, 0);
        paint(*tints, {255, 0, 0, 255});
        tints->bind(device, 4, 1);
    }

    // Writes six colours, 24 bytes, so the buffer must hold at least that many. A failed lock
    // returns before the null pointer is written to, but does not stop the caller.
    void paint(Vertex_buffer& buffer, Raster::Color color) {
        void* memory = nullptr;
        ASSERT_TRUE(buffer.lock(device, &memory, 0, true, false));
        std::fill_n(static_cast<Raster::Color*>(memory), 6, color);
        ASSERT_TRUE(buffer.unlock(device));
    }

    // The left half, then the right.
    void draw(int half_count = 2) {
        // Vertices 0 to 3 are the left strip and 2 to 5 the right one; a half_count of 1 leaves
        // the right half untouched.
        const int firsts[] = {0, 2}, counts[] = {4, 4};
        layout->enable_attributes(device);
        device->multi_draw_arrays(Primitive_type::triangle_strip, firsts, counts, half_count);
        layout->disable_attributes(device);
    }

    std::shared_ptr<Shader_program> program = Shader_program::create(device, tinted, "tinted");
    // The strides, 8 bytes in stream 0 and 4 in stream 1, must agree with those SetUp passes when
    // it binds the buffers.
    std::shared_ptr<Vertex_attributes> layout = Vertex_attributes::create(
        device, {{Type::color, 1, 4, "tint", 0}, {Type::map_coord, 0, 2, "place", 0}},
        {{0, 8}, {1, 4}});
    std::shared_ptr<Vertex_buffer> places =
        Vertex_buffer::create(device, 48, Buffer_usage::static_write);
    std::shared_ptr<Vertex_buffer> tints =
        Vertex_buffer::create(device, 24, Buffer_usage::dynamic_write);
};

INSTANTIATE_TEST_SUITE_P(
    , Drawing, ::testing::Values(Language::glsl, Language::arb, Language::core), [](auto info) {
        return info.param == Language::arb ? "arb" : info.param == Language::core ? "core" : "glsl";
    });

TEST_P(Drawing, takes_streams_ranges_and_uniform_arrays) {
    // The two vectors add up to (0, 0.5, 1). With the red of the vertices that makes (1, 0.5, 1),
    // which is 0xFFFF80FF, but only if both elements arrive.
    const float add[] = {0, 0.5f, 0, 0, 0, 1};
    program->set_uniform_vector3f(device, Shader_stage::vertex,
                                  program->locate_uniform(Shader_stage::vertex, "add", 0), 2, add);
    draw();
    EXPECT_THAT(pixel(0, 0), Looks_like(0xFFFF80FF));
    EXPECT_THAT(pixel(63, 31), Looks_like(0xFFFF80FF));
}

TEST_P(Drawing, uses_the_index_buffer_bound_last) {
    // The draw starts at index 1, so the leading 9, which lies beyond the six vertices, must be
    // skipped in units of the index type.
    const std::uint16_t left[] = {9, 0, 1, 2, 3};
    const std::uint32_t right[] = {9, 2, 3, 4, 5};
    const auto narrow =
        Index_buffer::create(device, 5, Index_data_type::uint16, Buffer_usage::static_write);
    const auto wide =
        Index_buffer::create(device, 5, Index_data_type::uint32, Buffer_usage::static_write);
    // A vertex array remembers its index buffer. Filling both while the layout is enabled must not
    // decide which one the draws below use.
    layout->enable_attributes(device);
    ASSERT_TRUE(narrow->set_data(device, left, 0, sizeof left, false));
    ASSERT_TRUE(wide->set_data(device, right, 0, sizeof right, false));
    layout->disable_attributes(device);
    for (const auto& buffer : {narrow, wide}) {
        buffer->bind(device);
        layout->enable_attributes(device);
        device->draw_elements(Primitive_type::triangle_strip, buffer->index_type(), nullptr, 1, 4);
        layout->disable_attributes(device);
        EXPECT_EQ(pixel(0, 0), red);
        // Nothing is cleared between the passes: the right half stays black until the wide indexes
        // draw it, while the left keeps its red from the first pass.
        EXPECT_EQ(pixel(63, 0), buffer == wide ? red : black);
    }
}

TEST_P(Drawing, keeps_no_vertex_array_of_a_buffer_that_is_gone) {
    draw();
    // The buffer is set up again but not bound to its stream again; the next draw must still find
    // the new contents.
    ASSERT_TRUE(tints->initialize(device, 24, Buffer_usage::dynamic_write));
    paint(*tints, {0, 255, 0, 255});
    draw();
    EXPECT_EQ(pixel(0, 0), green);

    layout->enable_attributes(device);
    const GLint array = gl_integer(GL_VERTEX_ARRAY_BINDING);
    layout->disable_attributes(device);
    tints->unbind(device);
    tints.reset();
    // OpenGL refuses the name of a deleted vertex array. It would accept 0, so the error also
    // shows that the layout had an array of its own.
    glBindVertexArray(array);
    EXPECT_EQ(get_gl_error(), unsigned{GL_INVALID_OPERATION});
    EXPECT_THROW(draw(), Common::Invalid_argument_exception);
}

TEST_P(Drawing, a_partial_write_keeps_the_rest_and_a_bad_one_everything) {
    const Raster::Color two[] = {{0, 0, 255, 255}, {0, 0, 255, 255}};
    EXPECT_TRUE(tints->set_data(device, two, 0, 8, false));
    // Bytes 20 to 28 would run past the 24 of the buffer, so nothing may be written.
    EXPECT_FALSE(tints->set_data(device, two, 20, 8, true));
    draw();
    // Only the two vertices at x = 0 are blue. The centre of the first pixel is 0.5 / 32 of the
    // way to red, which leaves a blue of about 251.
    EXPECT_GT(pixel(0, 0) & 0xFF, 240u);
    EXPECT_EQ(pixel(63, 0), red);
    EXPECT_FALSE(Vertex_buffer::create(device, 8, Buffer_usage{})->is_valid());
}

TEST_P(Drawing, obeys_stencil_scissor_colour_mask_and_culling) {
    using enum Stencil_operation;
    device->set_enable_stencil_test(true);
    // The first draw shows no colour but puts 1 into the stencil over the left half. Afterwards
    // only places that hold something else, the right half, can be drawn.
    device->set_stencil_func(Compare_function::always, Compare_function::always, 1, 255);
    device->set_stencil_operation(keep, keep, replace, keep, keep, replace);
    device->set_color_mask(false, false, false, false);
    draw(1);
    device->set_stencil_func(Compare_function::not_equal, Compare_function::not_equal, 1, 255);
    device->set_color_mask(true, true, true, true);
    device->set_enable_scissor_test(true);
    device->set_scissor_rect(0, 0, 60, 16);
    // The strips run clockwise, from (0, 0) to (0, 32) to (32, 0), so this mode drops them and the
    // opposite one lets them through.
    device->set_cull_mode(Cull_mode::clockwise);
    draw();
    EXPECT_EQ(pixel(40, 20), black);
    device->set_cull_mode(Cull_mode::counter_clockwise);
    draw();
    EXPECT_EQ(pixel(40, 20), red);
    // In turn these are stopped by the stencil, by the scissor's width of 60, and by its height:
    // row 10 lies outside its 16 rows and row 20 inside, as pixel rows count from the other end.
    for (const auto& [x, y] : {std::pair(20, 20), {62, 20}, {40, 10}})
        EXPECT_EQ(pixel(x, y), black);
}

TEST_P(Drawing, a_broken_program_is_reported_and_leaves_the_active_one) {
    Program_sources broken = tinted;
    // Both are spoilt because the language under test decides which source is compiled.
    broken.glsl_fragment = broken.arb_fragment = "nonsense";
    ::testing::internal::CaptureStderr();
    EXPECT_FALSE(Shader_program::create(device, broken, "broken"));
    EXPECT_THAT(::testing::internal::GetCapturedStderr(),
                ::testing::HasSubstr("Error compiling shader: "));
    draw();
    EXPECT_EQ(pixel(0, 0), red);

    device->unbind_objects();
    EXPECT_THROW(device->multi_draw_arrays(Primitive_type::points, nullptr, nullptr, 0),
                 Common::Internal_error_exception);
}

TEST(Device, sends_a_state_only_when_it_is_new_or_has_changed) {
    Scene scene;
    // Blending is switched off behind the device's back, so OpenGL reports it on only if the
    // device sent the state again.
    const auto blends_after_setting = [&] {
        glDisable(GL_BLEND);
        scene.device->set_enable_blending(true);
        scene.device->clear(0, 0, 0, 0, 0, 0, 0);
        return glIsEnabled(GL_BLEND);
    };
    EXPECT_FALSE(blends_after_setting());
    scene.device->unbind_objects();
    EXPECT_TRUE(blends_after_setting());
    // Off and on again ends at the value sent last, yet it counts as a change.
    scene.device->set_enable_blending(false);
    EXPECT_TRUE(blends_after_setting());
}

TEST(Device, layouts_need_a_stride_for_each_stream) {
    Scene scene;
    // The only element reads stream 1. The first set has no stride for it; the second has one, but
    // also one for stream 0, which no element reads.
    for (const Vertex_attributes::Strides& strides :
         {Vertex_attributes::Strides{{0, 8}}, {{0, 8}, {1, 8}}})
        EXPECT_THROW(Vertex_attributes::create(scene.device, {{{}, 1, 2, "a", 0}}, strides),
                     Common::Invalid_argument_exception);
}

TEST(Capabilities, depend_on_version_and_extensions) {
    const std::string most =
        "GL_ARB_shader_objects GL_ARB_shading_language_100 GL_ARB_vertex_shader "
        "GL_ARB_vertex_program GL_ARB_vertex_buffer_object "
        "GL_EXT_multi_draw_arrays GL_ARB_framebuffer_object";
    EXPECT_NO_THROW(verify_opengl_support("1.3", most));
    EXPECT_NO_THROW(verify_opengl_support("2.0 Mesa 10.1", most));
    // The same extensions that suffice for 1.3 and 2.0 do not suffice for 2.1.
    for (const char* version : {"", "1.2.1", "2.1 Mesa"})
        EXPECT_THROW(verify_opengl_support(version, most), Common::Internal_error_exception);
    for (const Language language : {Language::glsl, Language::core}) {
        const Scene scene(language);
        EXPECT_NO_THROW(verify_open_gl_support());
    }
}

} // namespace
} // namespace Vorl_runtimecore::HAL
