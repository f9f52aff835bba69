/*
 * Gives a bitmap its memory and copies, flips, converts and overwrites its pixels. The methods
 * that return a new bitmap get it from `create`, which hands one out only after `allocate` has
 * succeeded, and then write over its zeroed bytes. `allocate` sets the size last and only with
 * memory in hand, so the spans, built from pointer and size, are empty for a bitmap without
 * pixels.
 */
#include "core/raster/bitmap.h"

#include "core/common/exception.h"

#include <malloc.h>

#include <algorithm>
#include <cstring>
#include <utility>

namespace Vorl_runtimecore::Raster {

std::shared_ptr<Bitmap> Bitmap::create(int width, int height, Format format) {
    auto bitmap = std::make_shared<Bitmap>();
    return bitmap->allocate(width, height, format) ? bitmap : nullptr;
}

Bitmap::Bitmap(Bitmap&& other) noexcept {
    *this = std::move(other);
}

Bitmap& Bitmap::operator=(Bitmap&& other) noexcept {
    data_ = std::move(other.data_);
    // The other bitmap must become 0 by 0 as it loses its data, or its spans would have a length
    // but no memory.
    size_ = std::exchange(other.size_, {});
    format_ = other.format_;
    return *this;
}

bool Bitmap::allocate(int width, int height, Format format) {
    std::unique_ptr<std::uint8_t, Free> former = std::move(data_);
    size_ = {};
    format_ = format;
    // In 64 bits the product of two ints can't overflow, so it may come before the check of the
    // sides.
    const std::int64_t count = std::int64_t{width} * height;
    if (width < 1 || height < 1 || width > max_side || height > max_side || count > max_pixel_count)
        return false;
    const std::size_t size = std::size_t(count) * bytes_per_pixel();
    const std::size_t at_hand = former ? malloc_usable_size(former.get()) : 0;
    // Old memory is kept if it suffices and is not much too large: for 1000 bytes, 4003 at hand
    // pass, as 4003 / 4 is 1000, but 4004 do not.
    if (at_hand >= size && at_hand / 4 <= size) {
        data_ = std::move(former);
        std::memset(data_.get(), 0, size);
    } else { // calloc, because the system's fresh pages need no clearing
        former.reset();
        data_.reset(static_cast<std::uint8_t*>(std::calloc(count, bytes_per_pixel())));
    }
    if (data_)
        size_ = {width, height};
    return !is_empty();
}

std::shared_ptr<Bitmap> Bitmap::clone() const {
    auto copy = create(width(), height(), format_);
    if (copy)
        std::ranges::copy(bytes(), copy->bytes().begin());
    return copy;
}

std::shared_ptr<Bitmap> Bitmap::flipped() const {
    auto copy = create(width(), height(), format_);
    for (int y = 0; copy && y < height(); ++y)
        std::memcpy(&copy->bytes()[y * row_bytes()], &bytes()[(height() - 1 - y) * row_bytes()],
                    row_bytes());
    return copy;
}

std::shared_ptr<Bitmap> Bitmap::to_argb_32() const {
    if (format_ == Format::argb_32)
        return clone();
    auto copy = create(width(), height());
    if (copy)
        std::ranges::transform(bytes(), copy->pixels().begin(),
                               [](std::uint8_t alpha) { return pack_pixel(alpha, 0, 0, 0); });
    return copy;
}

void Bitmap::fill(Color color) {
    if (format_ == Format::argb_32)
        std::ranges::fill(pixels(), color.premultiplied());
    else
        std::ranges::fill(bytes(), color.alpha);
}

void Bitmap::copy_from(const Bitmap& source, int x, int y) {
    if (source.format_ != format_ || &source == this)
        throw Common::Invalid_argument_exception(
            "Pixels are copied from another bitmap of the same format.", Common::Library::hal);
    const std::int64_t left = std::max(x, 0);
    const std::int64_t top = std::max(y, 0);
    // A source 10 wide at x = -3 gives left 0 and right 7, and is read from its column 3 on.
    const auto right = std::min<std::int64_t>(width(), std::int64_t{x} + source.width());
    const auto bottom = std::min<std::int64_t>(height(), std::int64_t{y} + source.height());
    for (std::int64_t line = top; left < right && line < bottom; ++line)
        std::memcpy(
            &bytes()[line * row_bytes() + left * bytes_per_pixel()],
            &source.bytes()[(line - y) * source.row_bytes() + (left - x) * bytes_per_pixel()],
            (right - left) * bytes_per_pixel());
}

} // namespace Vorl_runtimecore::Raster
