/*
 * Checks the drawing classes by drawing small pictures into a frame of 64 by 32 pixels and reading
 * single pixels back. Each parameterised test runs once with GLSL and once with ARB programs, on a
 * context, device and black frame that its fixture makes anew. A batch goes begin, quads, finish;
 * positions count y upwards, while pixels are read from the top left corner. The last test draws
 * one picture in three languages and compares the results, so that the programs stay alike.
 */
#include "core/geometry/model/polygon.h"
#include "core/hal/image_renderers.h"
#include "core/hal/magnifier.h"
#include "core/hal/offscreen_buffer.h"
#include "core/hal/ogl/gl_functions.h"
#include "core/hal/tests/scene.h"
#include "core/hal/tex_quad_shader_program.h"

#include <random>

namespace Vorl_runtimecore::HAL {
namespace {

// Lower left, upper left, lower right, upper right; draw_quad reads only the first and the last
// pair.
constexpr double whole_frame[8] = {0, 0, 0, 32, 64, 0, 64, 32};

std::shared_ptr<Geometry::Polygon> polygon_of(std::initializer_list<Geometry::Point_2D> corners) {
    const auto polygon = std::make_shared<Geometry::Polygon>();
    polygon->start_path(*corners.begin());
    for (const Geometry::Point_2D corner : std::span(corners).subspan(1))
        polygon->line_to(corner);
    return polygon;
}

// Draws one whole batch over the frame. An ASSERT in here leaves this function only, so the
// calling test goes on after a failure.
void draw_tile(Scene& scene, Tex_quad_shader_program& tiles,
               const std::shared_ptr<Texture>& texture, float opacity = 1,
               float batch_opacity = 1) {
    ASSERT_TRUE(tiles.begin_draw(scene.device, Scene::projection, batch_opacity));
    ASSERT_TRUE(tiles.draw_quad(scene.device, texture, opacity, Texture_sampling_mode::nearest,
                                whole_frame));
    tiles.finish_draw(scene.device);
}

// Scene is a base, so its device exists before tiles and quarters need it, and its context
// outlives them.
class Renderers : public ::testing::TestWithParam<Language>, public Scene {
protected:
    Renderers() : Scene(GetParam()) {}
    void SetUp() override { ASSERT_TRUE(tiles.init(device)); }
    // OpenGL keeps an error until it is asked for, so one look here covers the whole test.
    void TearDown() override { EXPECT_EQ(get_gl_error(), 0u); }

    // Looks at the corner pixels, top row first: i = 2 gives (0, 31), the lower left one.
    void expect_quarters(std::array<Raster::Pixel, 4> expected) const {
        for (int i = 0; i < 4; ++i)
            EXPECT_THAT(pixel(i % 2 * 63, i / 2 * 31), Looks_like(expected[i])) << i;
    }

    Tex_quad_shader_program tiles;
    const std::shared_ptr<Texture> quarters = texture(2, {red, green, blue, white});
};

INSTANTIATE_TEST_SUITE_P(, Renderers, ::testing::Values(Language::glsl, Language::arb),
                         [](auto info) { return info.param == Language::arb ? "arb" : "glsl"; });

TEST_P(Renderers, tiles_stand_upright_with_both_opacities_unless_suppressed) {
    EXPECT_FALSE(tiles.draw_quad(device, quarters, 1, Texture_sampling_mode::nearest, whole_frame));
    // 0.5 of the quad times 0.5 of the batch is 0.25, and 255 * 0.25 is about 0x40 over black.
    draw_tile(*this, tiles, quarters, 0.5, 0.5);
    expect_quarters({0xFF400000, 0xFF004000, 0xFF000040, 0xFF404040});

    tiles.set_brightness(50);
    // This switches off not only the brightness but both opacities too, so the colours come out
    // full.
    tiles.set_supprerss_effects(true);
    draw_tile(*this, tiles, quarters, 0.5, 0.5);
    expect_quarters({red, green, blue, white});
}

TEST_P(Renderers, tiles_are_adjusted_channel_by_channel_and_follow_changes) {
    const auto tile = texture(1, {0xFF204060});
    // Runs of 256 entries for red, green and blue: 0x20 becomes 255 - 32 = 0xDF, 0x40 stays, and
    // 0x60 is halved to 0x30.
    Image_modify::Renderer_buffer table{};
    for (int i = 0; i < 256; ++i) {
        table[i] = 255 - i;
        table[256 + i] = i;
        table[512 + i] = i / 2;
    }
    tiles.set_renderer_buffer(table);
    tiles.set_force_using_advanced_shader(true);
    draw_tile(*this, tiles, tile);
    EXPECT_THAT(pixel(5, 5), Looks_like(0xFFDF4030));

    // Works on top of the table set before and halves its results, 0xDF to 0x70, which shows only
    // if the lookup texture is refreshed.
    tiles.set_brightness(-100);
    draw_tile(*this, tiles, tile);
    EXPECT_THAT(pixel(5, 5), Looks_like(0xFF702018));
}

TEST_P(Renderers, a_tile_between_pixels_keeps_its_contrast_when_sharpened) {
    std::vector<Raster::Pixel> texels(64 * 32);
    for (int i = 0; i < 64 * 32; ++i)
        texels[i] = i % 64 == 10 || i % 64 >= 40 ? white : 0;
    const auto tile = texture(64, texels);
    // Each pixel centre now falls on the border of two texels, which linear sampling mixes
    // equally: pixels 10 and 11 both take half of the white texel 10 and come out near 127.
    const double half_a_pixel_aside[] = {0.5, 0, 0.5, 32, 64.5, 0, 64.5, 32};
    // Draws in the batch the caller has opened and closes it, so one has to be begun before each
    // call. The colours are grey, so the blue byte is enough.
    const auto brightness_at = [&](std::initializer_list<int> columns) {
        tiles.draw_quad(device, tile, 1, Texture_sampling_mode::linear, half_a_pixel_aside);
        tiles.finish_draw(device);
        std::vector<int> found;
        for (const int x : columns)
            found.push_back(int(pixel(x, 15) & 255));
        return found;
    };
    tiles.begin_draw(device, Scene::projection, 1);
    const auto plain = brightness_at({9, 10, 11, 25, 50});
    // A fresh black frame, or the second tile would blend with the first.
    begin();
    tiles.begin_sharpened_draw(device, Scene::projection, 1);
    const auto sharpened = brightness_at({9, 10, 11, 25, 50});
    EXPECT_THAT(plain,
                testing::ElementsAre(0, testing::AllOf(testing::Gt(120), testing::Lt(135)),
                                     testing::AllOf(testing::Gt(120), testing::Lt(135)), 0, 255));
    EXPECT_THAT(sharpened, testing::ElementsAre(0, testing::Gt(140), testing::Gt(140), 0, 255));
}

TEST_P(Renderers, an_edge_keeps_its_colour_when_sharpened) {
    constexpr Raster::Pixel colour = 0xFF50A050;
    std::vector<Raster::Pixel> texels(64 * 32);
    for (int i = 0; i < 64 * 32; ++i)
        texels[i] = i % 64 >= 40 ? colour : 0;
    const double half_a_pixel_aside[] = {0.5, 0, 0.5, 32, 64.5, 0, 64.5, 32};
    tiles.begin_sharpened_draw(device, Scene::projection, 1);
    tiles.draw_quad(device, texture(64, texels), 1, Texture_sampling_mode::linear,
                    half_a_pixel_aside);
    tiles.finish_draw(device);
    // Pixel 40 still mixes texels 39 and 40; from 41 on both texels have the colour, and the
    // transparent side must not tint it.
    for (const int x : {41, 42, 50})
        EXPECT_THAT(pixel(x, 15), Looks_like(colour)) << x;
}

TEST_P(Renderers, no_pixel_is_left_out_between_neighbouring_tiles) {
    const auto tile = texture(1, {white});
    std::mt19937 random(7);
    for (int i = 0; i < 300; ++i) {
        const double unit = std::exp(std::uniform_real_distribution(-2.0, 8.0)(random));
        // At 16000 pixels from the origin a float resolves about a thousandth of a pixel.
        const double edge = std::uniform_real_distribution(-16000.0, 16000.0)(random) * unit;
        const double size = 256 * unit;
        // The centre of column 32 lies at 32.5, so within this hundredth rounding can decide which
        // tile covers the pixel.
        const double column = 32.5 + std::uniform_real_distribution(-0.01, 0.01)(random);
        std::array<float, 16> matrix{}; // the edge runs by the middle of column 32
        std::ranges::copy(Scene::projection, matrix.begin());
        matrix[0] = float(2 / (64 * unit));
        // Solved from edge * matrix[0] + matrix[12] = column / 32 - 1, the clip coordinate of that
        // column.
        matrix[12] = float(column / 32 - 1 - edge * 2 / (64 * unit));
        begin();
        tiles.begin_draw(device, matrix, 1);
        // The tiles meet at edge; a pixel that neither covers stays black.
        for (const double x : {edge - size, edge})
            tiles.draw_quad(device, tile, 1, Texture_sampling_mode::nearest,
                            std::array{x, 0.0, x, 32.0, x + size, 0.0, x + size, 32.0});
        tiles.finish_draw(device);
        for (const int x : {31, 32, 33})
            ASSERT_EQ(pixel(x, 15), white) << "edge at " << edge << ", unit " << unit;
    }
}

TEST_P(Renderers, a_screen_image_lies_on_its_pixels_without_dark_edges) {
    const auto image = Image_ARGB_32::create(bitmap_of(1, {red, 0x80808080}));
    // y = 4 counts from below, so the two rows land 26 and 27 from the top. The premultiplied
    // 0x80808080 gives 0x80 over black; multiplied by its alpha once more it would give 0x40.
    Screen_image_renderer::create(image)->draw(device, 10, 4, 1, 2, 64, 32, 1);
    EXPECT_EQ(pixel(10, 26), red);
    EXPECT_THAT(pixel(10, 27), Looks_like(0xFF808080));
    for (const auto& [x, y] : {std::pair(9, 26), {11, 26}, {10, 25}, {10, 28}})
        EXPECT_EQ(pixel(x, y), black);
}

TEST_P(Renderers, a_map_image_is_placed_in_double_precision_and_can_be_flipped) {
    // At 2e7 a float steps by 2, so the image lands on its pixels only if the origin passed to
    // draw is subtracted in double precision.
    constexpr double far = 2e7 + 0.25;
    const auto corners =
        polygon_of({{far, far}, {far, far + 32}, {far + 64, far + 32}, {far + 64, far}});
    Image_renderer renderer;
    renderer.draw(device, projection, {far, far}, quarters, corners, 1, 1, false, 1);
    expect_quarters({red, green, blue, white});
    // With 0.25 the polygon spans only the left column of the image, and the flip puts its blue
    // above its red.
    renderer.draw(device, projection, {far, far}, quarters, corners, 0.25, 1, true, 1);
    expect_quarters({blue, blue, red, red});
}

TEST_P(Renderers, an_offscreen_layer_has_one_opacity_however_it_overlaps) {
    const auto offscreen = Offscreen_buffer::create({});
    const auto layer = Screen_image_renderer::create();
    for (const bool copy_display : {false, true}) {
        device->set_viewport(0, 0, 50, 20); // no powers of two
        device->clear(clear_color, 0, 0, 1, 1, 0, 0);
        ASSERT_TRUE(offscreen->bind(device, 50, 20, copy_display));
        layer->draw(device, texture(1, {green}), 0, 0, 30, 10, 50, 20, 1);
        // Covers columns 20 to 29 of the green image. The layer is plain red there, so at half
        // opacity over blue it gives 0xFF800080 with no trace of green.
        layer->draw(device, texture(1, {red}), 20, 0, 30, 10, 50, 20, 1);
        offscreen->un_bind(device);
        offscreen->draw(device, Texture_sampling_mode::nearest, 0.5);
        EXPECT_THAT(pixel(19, 22), Looks_like(0xFF008080));
        EXPECT_THAT(pixel(20, 22), Looks_like(0xFF800080));
        EXPECT_THAT(pixel(49, 31), Looks_like(0xFF800080));
        EXPECT_EQ(pixel(20, 21), blue);
    }
    EXPECT_FALSE(offscreen->bind(device, 0, 0, false));
}

TEST_P(Renderers, the_magnifier_enlarges_through_its_mask_and_under_its_overlay) {
    draw_tile(*this, tiles, quarters);
    const auto mask = Image_ARGB_32::create(17, 17); // half of it is just above a power of two
    const auto overlay = Image_ARGB_32::create(17, 17);
    // White keeps the lens out: this pixel falls on (18, 18), where the frame's own blue remains,
    // while (17, 18) shows enlarged white.
    mask->bitmap()->row(16)[16] = white;
    overlay->bitmap()->row(0)[0] = 0x80000080;
    Magnifier magnifier;
    ASSERT_TRUE(magnifier.initialize(2, mask, overlay));
    magnifier.set_position(30.5, 16.5); // from 26 to 34.5, of which red ends at 32
    magnifier.set_offset_x(-20);
    magnifier.set_offset_y(-6);
    magnifier.draw(device, 64, 32);
    // The lens is not visible yet; if it were drawn, this pixel would be green.
    EXPECT_EQ(pixel(17, 4), red);

    magnifier.set_visible(true);
    EXPECT_TRUE(magnifier.is_dirty());
    magnifier.draw(device, 64, 32); // from (2, 2) to (19, 19)
    EXPECT_FALSE(magnifier.is_dirty());
    EXPECT_THAT(pixel(2, 2), Looks_like(0xFF7F0080));
    // Pixel x of the frame shows about 26 + (x + 0.5 - 2) / 2: 31.25 for 12, still red, and 32.75
    // for 15, already green.
    EXPECT_THAT(pixel(12, 4), Looks_like(red));
    EXPECT_THAT(pixel(15, 4), Looks_like(green));
    EXPECT_THAT(pixel(4, 13), Looks_like(blue));
    EXPECT_THAT(pixel(17, 18), Looks_like(white));
    EXPECT_THAT(pixel(18, 18), Looks_like(blue));
}

TEST_P(Renderers, a_frame_is_drawn_alike_after_others_have_used_the_context) {
    tiles.set_force_using_advanced_shader(true);
    draw_tile(*this, tiles, quarters);

    // Changes OpenGL without telling the device; what begin does not set again would spoil the
    // frame below.
    glActiveTexture(GL_TEXTURE3);
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glUseProgram(0);
    glDisable(GL_FRAGMENT_PROGRAM_ARB);
    glDisable(GL_BLEND);
    glScissor(0, 0, 1, 1);
    glDepthFunc(GL_NEVER);
    glStencilFunc(GL_NEVER, 0, 0);
    for (const GLenum test : {GL_SCISSOR_TEST, GL_DEPTH_TEST, GL_STENCIL_TEST})
        glEnable(test);
    // With this left on, the rows of the two texel wide texture below would be read from the wrong
    // places.
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 1);

    begin();
    draw_tile(*this, tiles, texture(2, {white, blue, 0, red}));
    expect_quarters({white, blue, black, red});
}

// Every program of this library over translucent noise, turned and interpolated.
std::shared_ptr<Raster::Bitmap> picture_of_everything(Language language) {
    Scene scene(language);
    const Device_ptr& device = scene.device;
    EXPECT_EQ(is_glsl_supported(), language != Language::arb);
    // The same seed gives each language the same noise, as long as the calls of noise keep their
    // order.
    std::mt19937 random(7);
    const auto noise = [&] {
        std::vector<Raster::Pixel> pixels(144);
        for (Raster::Pixel& pixel : pixels)
            pixel = Raster::Color::from_word(random()).premultiplied();
        return pixels;
    };
    const auto noisy_image = [&] { return Image_ARGB_32::create(bitmap_of(12, noise())); };
    // Column by column: x becomes 0.03x - 0.005y - 0.9 and y becomes 0.01x + 0.06y - 1.
    const float turned[16] = {0.03f, 0.01f, 0, 0, -0.005f, 0.06f, 0, 0,
                              0,     0,     1, 0, -0.9f,   -1,    0, 1};

    Tex_quad_shader_program tiles;
    EXPECT_TRUE(tiles.init(device));
    // 0 leaves the effects off and draws with the simple program; 30 brings in the advanced one
    // and moves the tile aside.
    for (const float setting : {0, 30}) {
        tiles.set_gamma(setting);
        tiles.set_contrast(-setting);
        tiles.begin_draw(device, turned, 0.9f);
        const double corners[8] = {setting, 0, setting, 30, setting + 35, 0, setting + 35, 30};
        tiles.draw_quad(device, scene.texture(12, noise()), 0.8f, Texture_sampling_mode::linear,
                        corners);
        tiles.finish_draw(device);
    }
    // With an effect left on, the advanced program would take the place of the sharpening one.
    tiles.set_gamma(0);
    tiles.set_contrast(0);
    tiles.begin_sharpened_draw(device, turned, 1);
    tiles.draw_quad(device, scene.texture(12, noise()), 0.8f, Texture_sampling_mode::linear,
                    std::array<double, 8>{20, 5, 20, 17, 32, 5, 32, 17});
    tiles.finish_draw(device);
    const auto offscreen = Offscreen_buffer::create({});
    EXPECT_TRUE(offscreen->bind(device, 64, 32, false));
    Image_renderer().draw(device, turned, {}, scene.texture(12, noise()),
                          polygon_of({{5, 2}, {8, 20}, {40, 25}, {35, 1}}), 1, 1, false, 0.7f);
    offscreen->un_bind(device);
    offscreen->draw(device, Texture_sampling_mode::nearest, 0.6f);
    Screen_image_renderer::create(noisy_image())->draw(device, 3, 3, 20, 25, 64, 32, 0.8f);

    Magnifier magnifier;
    const auto mask = noisy_image();
    magnifier.initialize(1.5, mask, noisy_image());
    magnifier.set_visible(true);
    magnifier.set_position(40, 15);
    magnifier.draw(device, 64, 32);
    end_scene(device);
    EXPECT_EQ(get_gl_error(), 0u);
    return scene.context.picture();
}

TEST(Programs, glsl_and_arb_draw_the_same_picture) {
    const auto glsl = picture_of_everything(Language::glsl);
    for (const Language other : {Language::arb, Language::core})
        EXPECT_LE(Testing::picture_difference(*glsl, *picture_of_everything(other)), 1);
    // Two empty pictures would agree as well, so fewer than 682 of the 2048 pixels may be black.
    EXPECT_LT(std::ranges::count(glsl->pixels(), black), 64 * 32 / 3);
}

} // namespace
} // namespace Vorl_runtimecore::HAL
