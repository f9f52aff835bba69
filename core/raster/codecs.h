#pragma once

#include "core/raster/bitmap.h"

#include <cstdint>
#include <filesystem>
#include <memory>
#include <span>
#include <vector>

// Pictures as the bytes of files. Any threads may call at once.
namespace Vorl_runtimecore::Raster {

enum class Image_format { other = 0, jpeg = 1, png = 2 };
enum class Encoder_type { jpeg = 0, png = 1 };

// A few bytes can claim any size, so a larger picture is refused before it is decoded.
inline constexpr std::int64_t max_decoded_pixel_count = std::int64_t{1} << 26;

struct Decoded_image {
    std::shared_ptr<Bitmap> bitmap; // argb_32; null if the picture is unknown, damaged or too large
    Image_format format = Image_format::other;
};

struct Image_header {
    Size size{}; // empty if the picture is unknown
    Image_format format = Image_format::other;
};

// What the first bytes say. The others may still be damaged.
Image_header read_image_header(std::span<const std::uint8_t> bytes);

// Reads PNG, JPEG, BMP and the first frame of GIF, told apart by their first bytes.
Decoded_image decode_image(std::span<const std::uint8_t> bytes,
                           std::int64_t most_pixels = max_decoded_pixel_count);
Decoded_image decode_image_file(const std::filesystem::path& path);

// Empty on failure. `jpeg_quality` runs from 0 to 100; JPEG shows the bitmap as on black.
std::vector<std::uint8_t> encode_image(const Bitmap& bitmap, Encoder_type type,
                                       int jpeg_quality = 100);

// An existing file is replaced only by a complete one.
[[nodiscard]] bool encode_image_file(const std::filesystem::path& path, const Bitmap& bitmap,
                                     Encoder_type type, int jpeg_quality = 100);

} // namespace Vorl_runtimecore::Raster
