/*
 * Checks images by comparing their premultiplied pixels, alpha in the top byte, with values worked
 * out beforehand. Images are made from raw bytes, bitmaps, encoded files and base64 text, then
 * changed, cloned or saved and read back through bitmap(). Two of the tests fill memory with large
 * pictures to find where decoding is refused or earlier bitmaps are dropped. The last one checks
 * the table that maps each channel value for brightness, contrast and gamma.
 */
#include "core/hal/image_argb_32.h"
#include "core/hal/image_modify.h"
#include "core/hal/tests/scene.h"
#include "testing/temporary_folder.h"

#include <random>

namespace Vorl_runtimecore::HAL {
namespace {

using ::testing::ElementsAre;

// The two iterators come from separate calls of bitmap(), which must therefore return the same
// bitmap.
std::vector<Raster::Pixel> pixels_of(const std::shared_ptr<Image_ARGB_32>& image) {
    return {image->bitmap()->pixels().begin(), image->bitmap()->pixels().end()};
}

TEST(Image_ARGB_32, converts_each_raw_layout) {
    using enum Image_ARGB_32::Input_color_format;
    const struct {
        Image_ARGB_32::Input_color_format format;
        std::vector<std::uint8_t> bytes;
        Raster::Pixel expected;
    } cases[] = {
        {bgr, {50, 100, 200}, 0xFFC86432},
        {rgb, {200, 100, 50}, 0xFFC86432},
        {bgra, {50, 100, 200, 128}, 0x80643219},
        {abgr, {128, 50, 100, 200}, 0x80643219},
        {rgba, {200, 100, 50, 128}, 0x80643219},
        {argb, {128, 200, 100, 50}, 0x80643219},
        {grey_alpha, {200, 128}, 0x80646464},
        {alpha_grey, {128, 200}, 0x80646464},
        {grey, {77}, 0xFF4D4D4D},
    };
    // Taken by value, since the padding is inserted into the bytes. Colours come out multiplied by
    // alpha: 200 * 128 / 255 is about 100, or 0x64.
    for (auto [format, bytes, expected] : cases) {
        bytes.insert(bytes.begin(), 7, 0); // a first row and its padding
        EXPECT_EQ(pixels_of(Image_ARGB_32::create(1, 2, 7, format, bytes))[1], expected);
        // A row length of 8 puts the second row one byte further on, so the data is one byte too
        // short.
        EXPECT_FALSE(Image_ARGB_32::create(1, 2, 8, format, bytes));
    }
}

TEST(Image_ARGB_32, survives_files_and_base64) {
    const Testing::Temporary_folder folder;
    const auto image = Image_ARGB_32::create(bitmap_of(2, {red, 0x80008000, 0, white}));
    ASSERT_TRUE(image->save(folder.file("bäume.jpg")));
    // The content is PNG in spite of the file's ending, so the half-transparent pixel survives.
    EXPECT_TRUE(Testing::read_file(folder.file("bäume.jpg")).starts_with("\x89PNG"));
    EXPECT_FALSE(image->save(folder.file("missing/a.png")));

    const auto loaded = Image_ARGB_32::create();
    ASSERT_TRUE(loaded->load(folder.file("bäume.jpg")));
    // A failed load must leave the pixels loaded before, which the next line compares.
    EXPECT_FALSE(loaded->load(folder.write("text.png", "text")));
    EXPECT_EQ(pixels_of(loaded), pixels_of(image));

    std::string text;
    ASSERT_TRUE(image->get_encoded_data(Raster::Encoder_type::png, text));
    EXPECT_EQ(pixels_of(Image_ARGB_32::create(text)), pixels_of(image));
    // Valid base64, but its three zero bytes are no picture. The result is an image without data,
    // not a null pointer.
    EXPECT_FALSE(Image_ARGB_32::create("AAAA")->has_data());
}

TEST(Image_ARGB_32, few_bytes_bring_few_pixels) {
    const auto encoded = [](int side, bool is_flat) {
        const auto bitmap = Raster::Bitmap::create(side, side);
        // Without a seed the noise is the same on each run. It compresses badly, which gives the
        // photo many bytes for its pixels.
        std::minstd_rand noise;
        for (Raster::Pixel& pixel : bitmap->pixels())
            pixel = is_flat ? white : 0xFF000000 | (noise() >> 8 & 0xFFFFFF);
        return Raster::encode_image(
            *bitmap, is_flat ? Raster::Encoder_type::png : Raster::Encoder_type::jpeg, 50);
    };
    // At four bytes a pixel, side 2100 takes 17,640,000 bytes and side 2000 takes 16,000,000. The
    // flat picture is refused at the larger size, while the noisy one of that size is accepted.
    const auto huge = encoded(2100, true), photo = encoded(2100, false), flat = encoded(2000, true);
    EXPECT_FALSE(Image_ARGB_32::create(std::span(huge))->has_data());
    std::vector<std::shared_ptr<Image_ARGB_32>> images;
    while (images.size() < 100 && (images.empty() || images.back()->has_data()))
        images.push_back(Image_ARGB_32::create(std::span(flat)));
    EXPECT_EQ(images.size(), 17u); // 256 MB, and the one that found no room
    // The sixteen flat images are still held here, so a picture with many encoded bytes is not
    // subject to their limit.
    EXPECT_TRUE(Image_ARGB_32::create(std::span(photo))->has_data());
    // Destroying the images gives their room back, so the same flat picture can be decoded again.
    images.clear();
    EXPECT_TRUE(Image_ARGB_32::create(std::span(flat))->has_data());
}

TEST(Image_ARGB_32, from_base64_it_is_decoded_at_need_and_makes_room_for_others) {
    std::string text;
    ASSERT_TRUE(
        Image_ARGB_32::create(2000, 2000)->get_encoded_data(Raster::Encoder_type::png, text));
    std::vector<std::shared_ptr<Image_ARGB_32>> images;
    std::vector<std::weak_ptr<Raster::Bitmap>> bitmaps;
    for (int i = 0; i < 20; ++i) {
        images.push_back(Image_ARGB_32::create(text));
        // Asked before bitmap(), so the size has to be known without the pixels having been
        // requested.
        EXPECT_EQ(images.back()->byte_count(), 16'000'000u);
        bitmaps.push_back(images.back()->bitmap());
    }
    const auto is_kept = [](const auto& bitmap) { return !bitmap.expired(); };
    // Eight bitmaps of 16,000,000 bytes make 128 MB; the other twelve were dropped although their
    // images still exist. The weak pointers keep none alive.
    EXPECT_EQ(std::ranges::count_if(bitmaps, is_kept), 8);
    EXPECT_FALSE(images[0]->bitmap()->is_empty());
    images.clear();
    EXPECT_TRUE(std::ranges::none_of(bitmaps, is_kept));

    // Its size is known, but no pixel.
    const auto damaged = Image_ARGB_32::create(std::string_view(text).substr(0, 400));
    ASSERT_EQ(damaged->width(), 2000);
    EXPECT_EQ(damaged->bitmap()->pixel(1999, 1999), 0u);
}

TEST(Image_ARGB_32, every_change_shows_in_pixels_and_checksum_but_not_in_a_clone) {
    using Image = Image_ARGB_32;
    const auto half_green = Image::create(bitmap_of(1, {0x80008000}));
    const struct {
        // Each change starts from red above blue. Drawing half green over blue at row 1 leaves 255
        // * (1 - 128 / 255) = 127 of the blue, hence 0xFF00807F. The copy's 4 is an offset in
        // bytes, that of the second pixel.
        std::function<void(Image&)> change;
        std::vector<Raster::Pixel> expected;
    } cases[] = {
        {[](Image& i) { i.flip(); }, {blue, red}},
        {[](Image& i) { i.fill(0, 255, 0, 128); }, {0x80008000, 0x80008000}},
        {[](Image& i) { i.scale(2, 2); }, {red, red, blue, blue}},
        {[](Image& i) { i.swap_red_and_blue_(i.bitmap()); }, {blue, red}},
        {[](Image& i) {
             // Alpha comes first here, whereas fill takes it last.
             i.substitute_colors({255, 255, 0, 0}, {128, 0, 0, 255});
         },
         {0x8000007F, blue}},
        {[](Image& i) { i.set_pixel_data(std::vector<std::uint8_t>(4)); }, {0, blue}},
        {[](Image& i) { i.convert_to_halo(0); }, {white, white}},
        {[&](Image& i) { i.draw_other_image_into_image(half_green, 1, 0); }, {red, 0xFF00807F}},
        {[&](Image& i) { i.copy_other_image_data_into_image(half_green, 4); }, {red, 0x80008000}},
    };
    const auto original = Image::create(bitmap_of(1, {red, blue}));
    const auto checksum = original->checksum();
    for (const auto& c : cases) {
        const auto image = original->clone();
        c.change(*image);
        EXPECT_THAT(pixels_of(image),
                    ::testing::Pointwise(::testing::Truly([](auto pair) {
                                             // Allows for rounding: half of 255 may come out as
                                             // 0x7F or 0x80.
                                             return Testing::pixel_difference(get<0>(pair),
                                                                              get<1>(pair)) <= 1;
                                         }),
                                         c.expected))
            << &c - cases;
        EXPECT_NE(image->checksum(), checksum) << &c - cases;
    }
    // The image has 8 bytes: four from offset 5 would end at 9, and nine are too many as well.
    // Both calls must leave it unchanged.
    EXPECT_FALSE(original->copy_other_image_data_into_image(half_green, 5));
    EXPECT_FALSE(original->set_pixel_data(std::vector<std::uint8_t>(9)));
    EXPECT_THAT(pixels_of(original), ElementsAre(red, blue));
}

TEST(Image_ARGB_32, a_halo_is_grown_blurred_and_wraps) {
    const auto image = Image_ARGB_32::create(bitmap_of(7, {red, 0, 0, 0, 0, 0, 0}));
    ASSERT_TRUE(image->convert_to_halo(1.5));
    // The values fit a pixel grown by one to each side, then averaged over three: its neighbour
    // gets 2/3 of 255, or 0xAA, and the next 1/3, or 0x55. The last two pixels show the wrap
    // around the left edge.
    EXPECT_THAT(pixels_of(image),
                ElementsAre(white, 0xAAAAAAAA, 0x55555555, 0, 0, 0x55555555, 0xAAAAAAAA));
}

TEST(Image_modify, maps_values) {
    const struct {
        float brightness, contrast, gamma;
        // Brightness 50 adds about 64 and stops at 255; -150 acts as -100. Contrast -100 turns
        // everything to 128, and 100 leaves only 0 or 255. Gamma 50 gives a square root: 255 *
        // sqrt(4 / 255) is about 32. NAN changes nothing.
        int from, to;
    } cases[] = {{50, 0, 0, 0, 64},    {50, 0, 0, 255, 255}, {-150, 0, 0, 255, 128},
                 {0, -100, 0, 3, 128}, {0, 100, 0, 126, 0},  {0, 100, 0, 129, 255},
                 {0, 0, 50, 1, 16},    {0, 0, 50, 4, 32},    {NAN, 0, 0, 77, 77}};
    for (const auto& c : cases) {
        Image_modify table;
        table.set_brightness(c.brightness);
        table.set_contrast(c.contrast);
        table.set_gamma(c.gamma);
        EXPECT_THAT(table.pixel_data()[c.from], ElementsAre(c.to, c.to, c.to, 255)) << &c - cases;
    }

    Image_modify neutral;
    // A new table counts as changed, so the first take has a value. Taking it clears that mark,
    // and setting gamma to the 0 it already has does not raise it again.
    const auto identity = neutral.take_changed_pixel_data().value();
    for (int i = 0; i < 256; ++i)
        ASSERT_THAT(identity[i], ElementsAre(i, i, i, 255));
    neutral.set_gamma(0);
    EXPECT_FALSE(neutral.take_changed_pixel_data());
}

} // namespace
} // namespace Vorl_runtimecore::HAL
