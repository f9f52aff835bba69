/*
 * Checks textures and frame buffers by reading their contents back through OpenGL. The texture
 * tests cover row order, updates in place and the refusal of data that does not fit. The frame
 * buffer tests bind one or two targets, draw red below blue into them and check where the colours
 * arrive, both in the target and in the frame that becomes current again after un_bind.
 */
#include "core/common/exception.h"
#include "core/hal/frame_buffer.h"
#include "core/hal/ogl/gl_functions.h"
#include "core/hal/ogl/texture_ogl.h"
#include "core/hal/tests/scene.h"

namespace Vorl_runtimecore::HAL {
namespace {

using ::testing::ElementsAre;

class Textures : public ::testing::Test, public Scene {
protected:
    // From t = 0 on.
    std::vector<Raster::Pixel> texels(const std::shared_ptr<Texture>& texture) const {
        // Takes the size from the description, so a resized texture must have its description
        // updated for this to fit.
        std::vector<Raster::Pixel> texels(texture->desc().width * texture->desc().height);
        texture->bind(device, 0);
        glGetTexImage(GL_TEXTURE_2D, 0, GL_BGRA, GL_UNSIGNED_BYTE, texels.data());
        return texels;
    }
};

TEST_F(Textures, are_flipped_as_described_and_updated_in_place) {
    const auto bitmap = bitmap_of(1, {red, green, blue});
    const Texture_desc desc{.width = 1, .height = 3};
    // Flipping is the default, so the last row of the bitmap comes to lie at t = 0.
    EXPECT_THAT(texels(Texture::create(device, bitmap->bytes(), desc)),
                ElementsAre(blue, green, red));
    const auto flipped = Texture::create(device, bitmap, desc);
    EXPECT_THAT(texels(flipped), ElementsAre(blue, green, red));

    EXPECT_THAT(texels(texture(1, {red, green})), ElementsAre(red, green)); // binds another
    // Rows 1 and 2 from t = 0 are replaced, and the new bitmap is flipped too, so black comes
    // before white. At row 2 the same two rows would end beyond the height of 3.
    EXPECT_TRUE(flipped->load_sub_texture(device, bitmap_of(1, {white, black}), 0, 1));
    EXPECT_FALSE(flipped->load_sub_texture(device, bitmap_of(1, {red, red}), 0, 2));
    EXPECT_THAT(texels(flipped), ElementsAre(blue, black, white));

    // These bytes are taken as they are, without flipping. Three pixels need 12 bytes, so 11 are
    // too few.
    EXPECT_TRUE(flipped->update_texture_data(device, bitmap->bytes()));
    EXPECT_THAT(texels(flipped), ElementsAre(red, green, blue));
    EXPECT_THROW(flipped->update_texture_data(device, bitmap->bytes().first(11)),
                 Common::Out_of_range_exception);
}

TEST_F(Textures, refuse_too_few_bytes_and_what_opengl_refuses) {
    const std::vector<std::uint8_t> bytes(240);
    const auto first = [&](std::size_t count) { return std::span(bytes).first(count); };
    // DXT1 takes 8 bytes for each block of 4 by 4 texels. The levels 10 by 6, 5 by 3 and 2 by 1
    // need 6, 2 and 1 blocks, which makes 72 bytes.
    Texture_desc desc{
        .pixel_format = Pixel_format::dxt1, .width = 10, .height = 6, .mip_levels = 3};
    EXPECT_TRUE(Texture::create_compressed(device, first(72), desc)->is_valid());
    EXPECT_FALSE(Texture::create_compressed(device, first(71), desc)->is_valid());
    EXPECT_FALSE(Texture::create(device, first(239), desc)->is_valid());
    // Two bytes a texel: 10 * 6 * 2 = 120.
    desc.pixel_format = Pixel_format::r16;
    EXPECT_TRUE(Texture::create(device, first(120), desc)->is_valid());
    EXPECT_FALSE(Texture::create(device, first(119), desc)->is_valid());

    EXPECT_FALSE(
        Texture::create(device, bitmap_of(1, {red}), {.width = 1, .height = 2})->is_valid());
    EXPECT_FALSE(Texture::create(device, {.width = 1 << 19, .height = 1})->is_valid());
}

class Frame_buffers : public Textures {
protected:
    using Order = Frame_buffer::Color_byte_order;
    using Usage = Frame_buffer::Usage;
    using Depth = Frame_buffer::Use_depth_stencil_buffer;

    // The scissor rectangle keeps the second clear to the lowest row; its width of 100 exceeds
    // every target used here. The test is switched off again because it would also cut later
    // clears.
    void draw_red_under_blue() const {
        device->clear(clear_color, 0, 0, 1, 1, 0, 0);
        device->set_enable_scissor_test(true);
        device->set_scissor_rect(0, 0, 100, 1);
        device->clear(clear_color, 1, 0, 0, 1, 0, 0);
        device->set_enable_scissor_test(false);
    }
};

TEST_F(Frame_buffers, are_read_top_row_first_in_their_byte_order) {
    const auto buffer = Frame_buffer::create(Order::rgba, Usage::read_pixel_data, Depth::yes);
    ASSERT_TRUE(buffer->bind(device, 1, 2));
    draw_red_under_blue();
    ASSERT_TRUE(buffer->read_pixels(device));
    // Blue comes first, as the top row, and each pixel is in the order red, green, blue, alpha.
    EXPECT_THAT(std::vector(buffer->bits().begin(), buffer->bits().end()),
                ElementsAre(0, 0, 255, 255, 255, 0, 0, 255));
    std::uint8_t room[8];
    // Rows 1 and 2 are asked for where only 0 and 1 exist. In the next call 1 + INT_MAX would
    // overflow if it were added up to check the range.
    EXPECT_FALSE(buffer->read_pixels(device, 0, 1, 1, 2, room));
    EXPECT_FALSE(buffer->read_pixels(device, 1, 0, INT_MAX, 1, room));
    buffer->un_bind(device);
    // Nothing of the drawing above may have reached the frame itself.
    EXPECT_EQ(pixel(0, 31), black);
}

TEST_F(Frame_buffers, return_to_the_target_before_even_after_a_failure) {
    const auto outer = Frame_buffer::create(Order::bgra, Usage::render_to_texture, Depth::no);
    const auto inner = Frame_buffer::create(Order::bgra, Usage::render_to_texture, Depth::no);
    ASSERT_TRUE(outer->bind(device, 1, 2));
    ASSERT_TRUE(inner->bind(device, 4, 4));
    inner->un_bind(device);
    // Too large to be created. The target must still be outer afterwards, which the copy below
    // proves by finding the colours there.
    EXPECT_FALSE(inner->bind(device, 1 << 19, 4));
    draw_red_under_blue();

    const auto copy = texture(1, {white, white, white});
    // Copies both rows to row 1 and above, so the white at t = 0 stays. From row 2 on they would
    // not fit into three rows.
    EXPECT_TRUE(outer->copy_to_texture(device, 0, 0, 1, 2, 0, 1, copy));
    EXPECT_THAT(texels(copy), ElementsAre(white, red, blue));
    EXPECT_THROW(outer->copy_to_texture(device, 0, 0, 1, 2, 0, 2, copy),
                 Common::Invalid_argument_exception);
    outer->un_bind(device);
    draw_red_under_blue();
    EXPECT_EQ(pixel(0, 31), red);
}

TEST_F(Frame_buffers, leave_a_texture_its_name_and_resize_it) {
    auto color = Texture::create(device, {.render_target = true, .width = 4, .height = 4});
    auto buffer = Frame_buffer::create(Order::bgra, Usage::render_to_texture, color, nullptr);
    ASSERT_TRUE(buffer->bind(device, 4, 4));
    buffer->un_bind(device);
    // Another size resizes the texture that was handed in, so two texels are read from it below
    // instead of 16.
    ASSERT_TRUE(buffer->bind(device, 1, 2));
    draw_red_under_blue();
    buffer->un_bind(device);
    buffer.reset();
    EXPECT_THAT(texels(color), ElementsAre(red, blue));

    // Fetched while the object still exists; the texture outlives the buffer and is deleted with
    // its last owner.
    const GLuint name = static_cast<Texture_ogl&>(*color).texture_gl();
    color.reset();
    EXPECT_FALSE(glIsTexture(name));
}

} // namespace
} // namespace Vorl_runtimecore::HAL
