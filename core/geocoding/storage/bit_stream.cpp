#include "core/geocoding/storage/bit_stream.h"

#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/base/wide_text.h"

#include <algorithm>

namespace Vorl_runtimecore::Geocoding {

Bit_stream::Bit_stream(std::shared_ptr<Input_stream> input) : input_(std::move(input)) {
    if (!input_ || !input_->is_open())
        throw Common::Invalid_argument_exception("The stream is not open",
                                                 Common::Library::geocoding);
    size_ = 8 * static_cast<std::uint64_t>(input_->size());
    set_position(input_->get_position());
}

std::uint64_t Bit_stream::read_bits(void* buffer, std::uint64_t count) {
    require_bits(count);
    auto* bytes = static_cast<std::byte*>(buffer);
    for (std::uint64_t done = 0; done < count; done += max_peek) {
        const auto width = static_cast<unsigned>(std::min<std::uint64_t>(count - done, max_peek));
        const std::uint64_t bits = read_number(width);
        std::memcpy(bytes + done / 8, &bits, (width + 7) / 8);
    }
    return count;
}

std::wstring Bit_stream::read_text() {
    const std::uint64_t length = read_uint32();
    require_bits(16 * length);
    std::u16string units(length, u'\0');
    read_bits(units.data(), 16 * length);
    return from_utf16(units);
}

void Bit_stream::set_position(std::int64_t position) {
    if (static_cast<std::uint64_t>(position) > size_ / 8)
        throw_end_();
    position_ = 8 * static_cast<std::uint64_t>(position);
}

void Bit_stream::set_bit_position(std::uint64_t position) {
    if (position > size_)
        throw_end_();
    position_ = position;
}

void Bit_stream::require_plausible(std::uint64_t count) const {
    if (count > std::max<std::uint64_t>(size_, 1 << 20))
        throw_unsupported_format("A count in the locator's data is too large for its item");
}

void Bit_stream::throw_end_() {
    throw_unsupported_format("An item of the locator's data ends unexpectedly");
}

void Bit_stream::fill_window_() {
    const std::uint64_t start = position_ / 8;
    const auto length = std::min<std::uint64_t>(window_.size(), size_ / 8 - start);
    window_start_ = no_window; // in case the read fails
    input_->set_position(static_cast<std::int64_t>(start));
    input_->read_exactly(window_.data(), static_cast<std::int64_t>(length));
    std::fill(window_.begin() + length, window_.end(), std::byte{0});
    window_start_ = start;
}

std::uint64_t Bit_stream::read_groups_(unsigned width, unsigned number_width) {
    std::uint64_t value = 0;
    for (unsigned shift = 0; shift < number_width; shift += width) {
        value |= read_number(width) << shift;
        if (!read_bit())
            return value;
    }
    throw_unsupported_format("A number in the locator's data is too long");
}

} // namespace Vorl_runtimecore::Geocoding
