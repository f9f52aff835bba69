#pragma once

#include "core/raster/color.h"
#include "core/raster/shapes.h"

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <span>

namespace Vorl_runtimecore::Raster {

// Pixels in memory: the top row first, no padding between rows.
//
// A bitmap is empty, 0 by 0, until `allocate` succeeds. Any number of threads may read one that
// nobody changes.
class Bitmap {
public:
    enum class Format {
        argb_32, // one Pixel each
        alpha_8, // one byte of coverage each
    };

    // What `allocate` refuses to exceed.
    static constexpr int max_side = 32767;
    static constexpr std::int64_t max_pixel_count = std::int64_t{1} << 28;

    // A new transparent bitmap, or null where `allocate` would fail.
    static std::shared_ptr<Bitmap> create(int width, int height, Format format = Format::argb_32);

    Bitmap() = default;
    Bitmap(Bitmap&& other) noexcept;
    Bitmap& operator=(Bitmap&& other) noexcept;

    // Replaces the pixels with transparent ones. Fails, leaving the bitmap empty, for a side below
    // 1, beyond the limits above, and without memory.
    [[nodiscard]] bool allocate(int width, int height, Format format = Format::argb_32);

    // These make a new bitmap; null for an empty one and without memory.
    std::shared_ptr<Bitmap> clone() const;
    std::shared_ptr<Bitmap> flipped() const;    // upside down
    std::shared_ptr<Bitmap> to_argb_32() const; // coverage becomes the alpha of black

    bool is_empty() const { return !data_; }
    int width() const { return size_.width; }
    int height() const { return size_.height; }
    Size size() const { return size_; }
    Format format() const { return format_; }
    std::size_t bytes_per_pixel() const { return format_ == Format::argb_32 ? 4 : 1; }
    std::size_t row_bytes() const { return bytes_per_pixel() * width(); }

    std::span<std::uint8_t> bytes() { return {data_.get(), row_bytes() * height()}; }
    std::span<const std::uint8_t> bytes() const { return {data_.get(), row_bytes() * height()}; }

    // Empty unless the format is argb_32.
    std::span<Pixel> pixels() { return {reinterpret_cast<Pixel*>(data_.get()), word_count_()}; }
    std::span<const Pixel> pixels() const {
        return {reinterpret_cast<const Pixel*>(data_.get()), word_count_()};
    }

    // Of an argb_32 bitmap; the place is not checked.
    std::span<Pixel> row(int y) { return pixels().subspan(std::size_t(y) * width(), width()); }
    std::span<const Pixel> row(int y) const {
        return pixels().subspan(std::size_t(y) * width(), width());
    }
    Pixel pixel(int x, int y) const { return row(y)[x]; }

    void fill(Color color);

    // Replaces, without blending, the pixels that `source` covers when its top left corner lies at
    // (x, y); to cut a piece out of a larger bitmap, place that at a negative offset. `source` is
    // another bitmap of the same format, or Invalid_argument_exception is thrown.
    void copy_from(const Bitmap& source, int x, int y);

private:
    struct Free {
        void operator()(std::uint8_t* data) const { std::free(data); }
    };

    std::size_t word_count_() const { return format_ == Format::argb_32 ? bytes().size() / 4 : 0; }

    std::unique_ptr<std::uint8_t, Free> data_;
    Size size_;
    Format format_ = Format::argb_32;
};

} // namespace Vorl_runtimecore::Raster
