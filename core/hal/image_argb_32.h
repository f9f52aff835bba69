#pragma once

#include "core/common/md5.h"
#include "core/raster/bitmap.h"
#include "core/raster/codecs.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::HAL {

class Encoded_picture;

// The runtime's image in memory: a 32-bit bitmap, which it may share, and what is done to symbol
// images. It touches no GPU. Any threads may read one that nobody changes.
//
// Nothing throws: what fails returns false, or an image without data, and most of it also says so
// on standard error.
class Image_ARGB_32 {
    struct Private_key {};

public:
    struct color {
        std::uint8_t alpha, red, green, blue;
    };

    // The bytes of a pixel in their order in memory, colours not multiplied by alpha.
    enum class Input_color_format {
        bgr,
        bgra,
        abgr,
        rgb,
        rgba,
        argb,
        grey,
        grey_alpha,
        alpha_grey
    };

    // Without data.
    static std::shared_ptr<Image_ARGB_32> create();

    // Transparent.
    static std::shared_ptr<Image_ARGB_32> create(int width, int height);

    // Shares the bitmap; one of coverage is converted.
    static std::shared_ptr<Image_ARGB_32> create(std::shared_ptr<Raster::Bitmap> bitmap);

    // From an encoded image.
    static std::shared_ptr<Image_ARGB_32> create(std::span<const std::uint8_t> encoded);

    // From the base64 text of one. It is decoded once somebody needs the pixels, so a thousand
    // symbols neither halt the window that reads them nor fill the memory.
    static std::shared_ptr<Image_ARGB_32> create(std::string_view base64);

    // From rows that start `stride` bytes apart. Null if there are too few bytes, for an unknown
    // format, and for a size that cannot be allocated.
    static std::shared_ptr<Image_ARGB_32> create(int width, int height, int stride,
                                                 Input_color_format format,
                                                 std::span<const std::uint8_t> pixels);

    explicit Image_ARGB_32(Private_key) {}

    // Copies have pixels of their own. Copying an image without data changes nothing.
    Image_ARGB_32(const Image_ARGB_32& other) { copy(other); }
    Image_ARGB_32& operator=(const Image_ARGB_32& other);
    void copy(const Image_ARGB_32& other);
    std::shared_ptr<Image_ARGB_32> clone() const { return std::make_shared<Image_ARGB_32>(*this); }

    // May be null or empty. A change made through it does not reach a checksum computed before, and
    // gets lost if the image was made from base64.
    std::shared_ptr<Raster::Bitmap> bitmap() const;

    // -1 without a bitmap.
    int width() const { return size_().width; }
    int height() const { return size_().height; }

    // How many pixels, in either direction, stand for one of the picture's own size: 1 but for a
    // drawing that was made for a fine screen.
    float density() const { return density_; }
    void set_density(float density) { density_ = density; }

    // Makes the picture anew at about that density; null if it can't. For any thread.
    using Drawing = std::function<std::shared_ptr<Image_ARGB_32>(float density)>;

    // What the present pixels were made by, until they change.
    void set_drawing(Drawing drawing);

    // With as many pixels, as far as a drawing gives them; null if the image has them itself.
    std::shared_ptr<Image_ARGB_32> drawn_larger(int width, int height) const;

    bool has_data() const { return width() > 0; }
    std::size_t byte_count() const;

    // Known only for an image made from encoded bytes.
    Raster::Image_format source_format() const { return source_format_; }

    // The MD5 of the pixels' bytes, hence blind to width and height, or that of the file of an
    // image that was made from base64; all zero without data. Kept until they change. Any threads
    // may ask for it at once.
    Common::MD5::Digest checksum();

    // From and to the first bytes of the pixels; false if the image has fewer.
    bool copy_pixel_data(std::span<std::uint8_t> destination) const;
    bool set_pixel_data(std::span<const std::uint8_t> source);

    // Shares the bitmap; false if it is null or empty.
    bool set_from_sk_bitmap(std::shared_ptr<Raster::Bitmap> bitmap);

    // Needs an image that has a bitmap, if only an empty one.
    bool load(const std::string& path);

    // Always as PNG.
    bool save(const std::string& path) const;

    // As base64 text; a JPEG has the lowest quality. An image that was made from such a text of the
    // same type gives its own.
    bool get_encoded_data(Raster::Encoder_type type, std::string& out) const;

    // Empty on failure.
    std::vector<std::uint8_t> get_raw_encoded_data(Raster::Encoder_type type) const;
    void set_jpeg_compression_quality(int quality) { jpeg_compression_quality_ = quality; }

    // Interpolated. Asking for the present size counts as a failure.
    bool scale(int width, int height);

    // Upside down.
    bool flip();

    void fill(std::uint8_t red, std::uint8_t green, std::uint8_t blue, std::uint8_t alpha);

    // Blends `other` over this image, with its top left corner at that row and column.
    bool draw_other_image_into_image(const std::shared_ptr<Image_ARGB_32>& other, int top,
                                     int left);

    // Copies all bytes of `other` to a byte offset; false unless they fit.
    bool copy_other_image_data_into_image(const std::shared_ptr<Image_ARGB_32>& other,
                                          std::int64_t offset);

    // `from` is compared with the pixels as they are stored, multiplied by alpha; `to` is not.
    void substitute_colors(color from, color to);

    // Exchange red and blue. The second also forgets this image's checksum.
    static void convert_to_BGRA(const std::shared_ptr<Raster::Bitmap>& bitmap);
    void swap_red_and_blue_(const std::shared_ptr<Raster::Bitmap>& bitmap);

    // Becomes white, with its silhouette as alpha, grown by half of `halo_size` pixels and blurred
    // by as much. What leaves at one edge enters at the other. False for a size of -2 or less.
    bool convert_to_halo(float halo_size);

private:
    Raster::Size size_() const;

    // For a change of the pixels; may be null or empty.
    Raster::Bitmap* own_bitmap_();

    // False, and no change, for null.
    bool replace_bitmap_(std::shared_ptr<Raster::Bitmap> bitmap);
    void note_change_();

    struct Larger_drawings;

    std::shared_ptr<Raster::Bitmap> bitmap_;
    std::shared_ptr<Encoded_picture> encoded_; // in place of the bitmap
    std::shared_ptr<Larger_drawings> larger_;  // shared by copies; null without a drawing
    std::optional<Common::MD5::Digest> digest_;
    Raster::Image_format source_format_ = Raster::Image_format::other;
    int jpeg_compression_quality_ = 100;
    float density_ = 1;
};

// Filters for images that repeat. `destination` is allocated anew. False for a source that is empty
// or not 32-bit, and for a negative radius.
class Image_ARGB_32_helper {
public:
    using Bitmap = Raster::Bitmap;

    // The mean of the pixels at most that far away.
    static bool blur_wrap_repeat(const Bitmap& source, Bitmap& destination, int radius_x,
                                 int radius_y);
    static bool blur_x_wrap_repeat(const Bitmap& source, Bitmap& destination, int radius);
    static bool blur_y_wrap_repeat(const Bitmap& source, Bitmap& destination, int radius);

    // Their maximum. The first is also false if only one radius is 0.
    static bool dilate_wrap_repeat(const Bitmap& source, Bitmap& destination, int radius_x,
                                   int radius_y);
    static bool dilate_x_wrap_repeat(const Bitmap& source, Bitmap& destination, int radius);
    static bool dilate_y_wrap_repeat(const Bitmap& source, Bitmap& destination, int radius);
};

} // namespace Vorl_runtimecore::HAL
