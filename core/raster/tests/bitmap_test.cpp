/*
 * Checks bitmaps, filters and codecs against results that can be worked out by other means: short
 * pixel lists, a slow filter written from the definition, the normal distribution, and image files
 * put together byte by byte. Each test makes its own data. The codec tests also ask for refusal,
 * which shows as a result without a bitmap.
 */
#include "core/raster/bitmap.h"
#include "core/raster/codecs.h"
#include "core/raster/filters.h"

#include <gtest/gtest.h>

#include <climits>
#include <cmath>
#include <numbers>
#include <random>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

namespace Vorl_runtimecore::Raster {
namespace {

TEST(Bitmap, refuses_impossible_sizes) {
    // 40000 by 1 is few pixels but too wide, 30000 by 30000 would take 3.6 billion bytes, and the
    // product of the last two sides does not fit in an int.
    for (const Size size : {Size{0, 1}, {-1, -1}, {40000, 1}, {30000, 30000}, {INT_MAX, INT_MAX}})
        EXPECT_FALSE(Bitmap::create(size.width, size.height));
}

TEST(Bitmap, copies_only_the_overlap) {
    const auto source = Bitmap::create(3, 2);
    std::ranges::copy(std::vector<Pixel>{1, 2, 3, 4, 5, 6}, source->pixels().begin());
    const auto target = Bitmap::create(2, 2);
    // Puts the source's third column, 3 and 6, into the target's first.
    target->copy_from(*source, -2, 0);
    // Here the source's first pixel, 1, lands in the target's last corner. The one pixel that
    // neither copy reaches stays 0.
    target->copy_from(*source, 1, 1);
    // Nothing overlaps here, and adding the width to INT_MAX would overflow.
    target->copy_from(*source, INT_MAX, INT_MIN);
    EXPECT_TRUE(std::ranges::equal(target->pixels(), std::vector<Pixel>{3, 0, 6, 1}));
}

TEST(Codecs, read_no_named_pipe) {
    const std::string path = ::testing::TempDir() + "pipe_" + std::to_string(::getpid());
    // The process number in the name keeps test runs at the same time apart. Opening a pipe to
    // read waits for a writer, so a decoder that tried would hang the test instead of failing it.
    ASSERT_EQ(::mkfifo(path.c_str(), 0600), 0);
    EXPECT_FALSE(decode_image_file(path).bitmap); // would wait for ever
    std::remove(path.c_str());
}

// One pass of a filter, by its definition.
std::shared_ptr<Bitmap> filtered_slowly(const Bitmap& in, int rx, int ry, Edge edge, bool maximum) {
    // One of the radii must be 0, since the divisor counts the pixels of a single row or column:
    // radius 2 gives 5.
    auto out = in.clone();
    const int w = in.width(), h = in.height();
    // Goes byte by byte: i / 4 is the pixel, from which come its row and column, and i % 4 the
    // channel.
    for (int i = 0; i < w * h * 4; ++i) {
        int sum = 0, highest = 0;
        for (int y = i / 4 / w - ry; y <= i / 4 / w + ry; ++y)
            for (int x = i / 4 % w - rx; x <= i / 4 % w + rx; ++x)
                if (edge == Edge::wrap || (x >= 0 && x < w && y >= 0 && y < h)) {
                    // Adding nine sides keeps the remainder from going negative. That is enough
                    // for radius 7 on a side of 1, where the lowest place is -7.
                    const int value =
                        in.bytes()[((y + 9 * h) % h * w + (x + 9 * w) % w) * 4 + i % 4];
                    sum += value;
                    highest = std::max(highest, value);
                }
        // Pixels beyond a transparent edge add 0 to the sum but still count in the divisor, so the
        // blur fades there. The division rounds down.
        out->bytes()[i] = maximum ? highest : sum / (2 * (rx + ry) + 1);
    }
    return out;
}

TEST(Filters, dilation_and_box_blur_follow_their_definitions) {
    // The fixed seed repeats the same cases, so the round printed on failure is enough to find one
    // again.
    std::mt19937 random(1);
    for (int round = 0; round < 200; ++round) {
        // Sides go from 1 to 12 and radii from 0 to 7, so a window is often wider than the bitmap
        // and wraps more than once.
        const auto bitmap = Bitmap::create(1 + random() % 12, 1 + random() % 12);
        std::ranges::generate(bitmap->pixels(), std::ref(random));
        const int rx = random() % 8, ry = random() % 8;
        // The two lowest bits of the round go through the four pairings of edge and filter.
        const Edge edge = round & 1 ? Edge::wrap : Edge::transparent;
        const bool maximum = round & 2;
        // Across first, then down. The order matters for the blur, as each pass rounds.
        const auto expected =
            filtered_slowly(*filtered_slowly(*bitmap, rx, 0, edge, maximum), 0, ry, edge, maximum);
        ASSERT_TRUE((maximum ? dilate : box_blur)(*bitmap, rx, ry, edge));
        ASSERT_TRUE(std::ranges::equal(bitmap->bytes(), expected->bytes())) << round;
    }
}

TEST(Filters, blur_turns_a_corner_into_the_normal_distribution) {
    const auto bitmap = Bitmap::create(30, 30);
    bitmap->fill(Color::white());
    ASSERT_TRUE(blur(*bitmap, 2.5));
    // The part of a normal distribution with deviation 2.5 that lies within i + 0.5 pixels beyond
    // the edge or before it. In the corner pixel it is 0.579 each way, so alpha is near 255 *
    // 0.579 * 0.579 = 86.
    const auto share = [](int i) {
        return 0.5 * std::erfc(-(i + 0.5) / 2.5 / std::numbers::sqrt2);
    };
    // One quarter is enough, and there the far edges are more than six deviations away and add
    // nothing.
    for (int y = 0; y < 15; ++y)
        for (int x = 0; x < 15; ++x)
            ASSERT_NEAR(bitmap->pixel(x, y) >> 24, 255 * share(x) * share(y), 1.5);
}

TEST(Codecs, png_keeps_pixels_and_jpeg_nearly) {
    const auto bitmap = Bitmap::create(16, 8);
    bitmap->fill({200, 100, 50, 128});
    const Decoded_image png = decode_image(encode_image(*bitmap, Encoder_type::png));
    ASSERT_TRUE(png.bitmap);
    EXPECT_EQ(png.format, Image_format::png);
    EXPECT_TRUE(std::ranges::equal(png.bitmap->pixels(), bitmap->pixels()));

    const Decoded_image jpeg = decode_image(encode_image(*bitmap, Encoder_type::jpeg));
    ASSERT_TRUE(jpeg.bitmap);
    EXPECT_EQ(jpeg.format, Image_format::jpeg);
    // JPEG has no alpha, so the picture comes back opaque. Red 200 at alpha 128 is stored as 200 *
    // 128 / 255 = 100, and that is what returns.
    EXPECT_EQ(jpeg.bitmap->pixel(3, 3) >> 24, 255u);
    EXPECT_NEAR(jpeg.bitmap->pixel(3, 3) >> 16 & 0xFF, 100, 2);
}

TEST(Codecs, refuse_what_is_cut_off_foreign_or_huge) {
    const auto bytes_of = [](std::string_view text) {
        return std::vector<std::uint8_t>(text.begin(), text.end());
    };
    auto cut = encode_image(*Bitmap::create(64, 64), Encoder_type::png);
    // A PNG's closing chunk takes 12 bytes, so this cut reaches into the chunk before it.
    cut.resize(cut.size() - 30);
    EXPECT_FALSE(decode_image(cut).bitmap);
    EXPECT_FALSE(decode_image({}).bitmap);
    EXPECT_FALSE(decode_image(bytes_of("<svg width='4' height='4'/>")).bitmap);

    // A run-length coded BMP that ends at once is valid at any size.
    const auto bmp = [](std::uint8_t side_high_byte) {
        std::vector<std::uint8_t> bytes(60);
        for (const auto& [at, value] : {std::pair(0, 66),
                                        {1, 77},
                                        {2, 60},
                                        {10, 58},
                                        {14, 40},
                                        {26, 1},
                                        {28, 8},
                                        {30, 1},
                                        {46, 1},
                                        {59, 1}})
            bytes[at] = value;
        bytes[19] = bytes[23] = side_high_byte;
        return bytes;
    };
    // The byte counts in 256s: the sides are 256 here and 10240 below, which would make about 105
    // million pixels out of 60 bytes.
    EXPECT_TRUE(decode_image(bmp(1)).bitmap);
    EXPECT_FALSE(decode_image(bmp(40)).bitmap);

    // A GIF's frame of one pixel on a screen of any size.
    const auto gif = [&](std::string_view side) {
        using namespace std::string_literals;
        // `side` goes in twice, for width and height. The suffix makes a string that keeps the
        // zero bytes, where a plain literal would end at the first.
        return bytes_of("GIF89a" + std::string(side).append(side) +
                        "\x80\0\0\0\0\0\xFF\xFF\xFF,\0\0\0\0\1\0\1\0\0\2\2D\1\0;"s);
    };
    // Low byte first, so the sides are 257 here and 1 + 64 * 256 = 16385 below.
    EXPECT_TRUE(decode_image(gif("\1\1")).bitmap);
    EXPECT_FALSE(decode_image(gif("\1\x40")).bitmap);

    // A kilobyte of compressed text within a PNG stands for a million letters.
    const std::string letters(1'000'000, 'a');
    std::vector<std::uint8_t> chunk(10'000);
    uLongf size = chunk.size();
    const std::string_view head = "....zTXta..";
    std::ranges::copy(head, chunk.begin());
    // A zero ends the keyword "a", and the next names the compression method.
    chunk[9] = chunk[10] = 0;
    compress(&chunk[head.size()], &size, reinterpret_cast<const Bytef*>(letters.data()),
             letters.size());
    // A chunk's length leaves out its length and type fields, 8 bytes, but includes the 3 bytes of
    // keyword, zero and method before the compressed text.
    size += head.size() - 8;
    for (int i = 0; i < 4; ++i)
        chunk[i] = size >> (24 - 8 * i);
    // The checksum covers the type and the data, not the length. Both numbers are stored with the
    // highest byte first.
    const auto crc = crc32(0, &chunk[4], size + 4);
    for (int i = 0; i < 4; ++i)
        chunk[8 + size + i] = crc >> (24 - 8 * i);
    chunk.resize(size + 12);
    const auto with_texts = [&](int count) {
        auto png = encode_image(*Bitmap::create(8, 8), Encoder_type::png);
        // 33 is the signature's 8 bytes and the header chunk's 25, so the texts come right after
        // the header.
        for (; count > 0; --count)
            png.insert(png.begin() + 33, chunk.begin(), chunk.end());
        return png;
    };
    // One text of a million letters is accepted, and five of them in one file are too much.
    EXPECT_TRUE(decode_image(with_texts(1)).bitmap);
    EXPECT_FALSE(decode_image(with_texts(5)).bitmap);
}

} // namespace
} // namespace Vorl_runtimecore::Raster
