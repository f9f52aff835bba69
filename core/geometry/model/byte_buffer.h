#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <utility>

namespace Vorl_runtimecore::Geometry {

// The bytes of a binary geometry format, owned or borrowed, with typed access at any offset in
// either byte order. Access is not checked: a reader compares its offsets with `size` first.
class Byte_buffer {
    static_assert(std::endian::native == std::endian::little);

public:
    // The codes of well-known binary.
    enum class Byte_order { big_endian = 0, little_endian = 1 };

    Byte_buffer() = default;

    // Owns that many zero bytes. Throws the out-of-range error for a negative size.
    explicit Byte_buffer(std::int64_t size);

    // Borrows memory that must outlive the buffer. Throws the out-of-range error for a negative
    // size and the invalid-argument error for bytes without an address.
    Byte_buffer(std::int64_t size, char* data);

    Byte_buffer(Byte_buffer&& other) noexcept { *this = std::move(other); }
    Byte_buffer& operator=(Byte_buffer&& other) noexcept {
        owned_ = std::move(other.owned_);
        bytes_ = std::exchange(other.bytes_, {});
        order_ = other.order_;
        return *this;
    }

    // Keeps the byte order.
    void clear() {
        owned_.reset();
        bytes_ = {};
    }

    std::int64_t size() const { return std::ssize(bytes_); }
    char* data() { return bytes_.data(); }
    const char* data() const { return bytes_.data(); }
    std::span<const std::byte> bytes() const { return std::as_bytes(bytes_); }

    Byte_order get_byte_order() const { return order_; }
    void set_byte_order(Byte_order order) { order_ = order; }
    bool is_native_byte_order() const { return order_ == Byte_order::little_endian; }
    void set_native_byte_order() { order_ = Byte_order::little_endian; }

    // Converts a number between the machine's byte order and the buffer's.
    template <class T>
    T swap_bytes(T value) const {
        if (is_native_byte_order()) [[likely]]
            return value;
        auto bytes = std::bit_cast<std::array<char, sizeof(T)>>(value);
        std::reverse(bytes.begin(), bytes.end());
        return std::bit_cast<T>(bytes);
    }

    double read_double(std::int64_t offset) const { return read_<double>(offset); }
    std::int64_t read_int64(std::int64_t offset) const { return read_<std::int64_t>(offset); }
    std::int32_t read_int32(std::int64_t offset) const { return read_<std::int32_t>(offset); }
    std::int16_t read_int_16(std::int64_t offset) const { return read_<std::int16_t>(offset); }
    float read_float(std::int64_t offset) const { return read_<float>(offset); }
    std::int8_t read_byte(std::int64_t offset) const { return read_<std::int8_t>(offset); }

    void write_double(std::int64_t offset, double value) { write_(offset, value); }
    void write_int64(std::int64_t offset, std::int64_t value) { write_(offset, value); }
    void write_int32(std::int64_t offset, std::int32_t value) { write_(offset, value); }
    void write_int_16(std::int64_t offset, std::int16_t value) { write_(offset, value); }
    void write_float(std::int64_t offset, float value) { write_(offset, value); }
    void write_byte(std::int64_t offset, std::int8_t value) { write_(offset, value); }

private:
    template <class T>
    T read_(std::int64_t offset) const {
        T value;
        std::memcpy(&value, data() + offset, sizeof value);
        return swap_bytes(value);
    }

    template <class T>
    void write_(std::int64_t offset, T value) {
        value = swap_bytes(value);
        std::memcpy(data() + offset, &value, sizeof value);
    }

    std::unique_ptr<char[]> owned_;
    std::span<char> bytes_;
    Byte_order order_ = Byte_order::little_endian;
};

} // namespace Vorl_runtimecore::Geometry
