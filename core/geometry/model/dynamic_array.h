#pragma once

#include "core/geometry/model/geometry_exception.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <new>
#include <type_traits>

namespace Vorl_runtimecore::Geometry {

// A growable array of plain values whose first `Inline` elements need no allocation.
//
// Unlike std::vector it leaves new elements uninitialised unless given a value, and grows by
// realloc, which moves the pages of a large array and copies nothing. Elements that own something
// belong in a std::vector.
template <class T, std::int64_t Inline = 4>
class Dynamic_array {
    static_assert(std::is_trivially_copyable_v<T> && Inline > 0);

public:
    Dynamic_array() noexcept {}
    Dynamic_array(const Dynamic_array& other) { *this = other; }
    Dynamic_array(Dynamic_array&& other) noexcept { take_(other); }
    ~Dynamic_array() { release_(); }

    Dynamic_array& operator=(const Dynamic_array& other) {
        if (this != &other) {
            reserve(other.size_);
            std::copy_n(other.data_, other.size_, data_);
            size_ = other.size_;
        }
        return *this;
    }

    Dynamic_array& operator=(Dynamic_array&& other) noexcept {
        if (this != &other) {
            release_();
            take_(other);
        }
        return *this;
    }

    std::int64_t size() const { return size_; }
    std::int64_t capacity() const { return capacity_; }
    bool empty() const { return size_ == 0; }

    T* data() { return data_; }
    const T* data() const { return data_; }
    T* begin() { return data_; }
    const T* begin() const { return data_; }
    T* end() { return data_ + size_; }
    const T* end() const { return data_ + size_; }
    T& operator[](std::int64_t index) { return data_[index]; }
    const T& operator[](std::int64_t index) const { return data_[index]; }
    T& back() { return data_[size_ - 1]; }
    const T& back() const { return data_[size_ - 1]; }

    // Makes room for exactly `count` elements, unless there is more already.
    void reserve(std::int64_t count) {
        if (count > capacity_)
            reallocate_(count);
    }

    // Shrinking keeps the capacity. Throws the invalid-argument error for a negative size.
    void resize(std::int64_t size) {
        if (size < 0)
            throw_invalid_argument_exception();
        if (size > capacity_)
            grow_(size);
        size_ = size;
    }

    void resize(std::int64_t size, T value) {
        const std::int64_t old_size = size_;
        resize(size);
        if (size > old_size)
            std::fill(data_ + old_size, data_ + size, value);
    }

    void clear() { size_ = 0; }
    void pop_back() { --size_; }

    void add(T value) {
        if (size_ == capacity_) [[unlikely]]
            grow_(size_ + 1);
        data_[size_++] = value;
    }

    // `values` may point into this array.
    void add(const T* values, std::int64_t count) {
        if (count <= 0)
            return;
        const std::uintptr_t offset =
            reinterpret_cast<std::uintptr_t>(values) - reinterpret_cast<std::uintptr_t>(data_);
        const bool own = offset < size_ * sizeof(T);
        resize(size_ + count);
        std::copy_n(own ? data_ + offset / sizeof(T) : values, count, end() - count);
    }

private:
    T* inline_data_() { return reinterpret_cast<T*>(inline_buffer_); }
    bool is_inline_() const { return static_cast<const void*>(data_) == inline_buffer_; }

    // One large step gets what it asks for, many small ones grow geometrically.
    void grow_(std::int64_t needed) { reallocate_(std::max(needed, capacity_ * 3 / 2 + 4)); }

    [[gnu::noinline]] void reallocate_(std::int64_t capacity) {
        if (capacity > std::numeric_limits<std::int64_t>::max() / std::int64_t{sizeof(T)})
            throw std::bad_alloc();
        const bool was_inline = is_inline_();
        void* block = std::realloc(was_inline ? nullptr : data_, capacity * sizeof(T));
        if (!block)
            throw std::bad_alloc();
        if (was_inline)
            std::memcpy(block, inline_buffer_, sizeof inline_buffer_);
        data_ = static_cast<T*>(block);
        capacity_ = capacity;
    }

    void release_() noexcept {
        if (!is_inline_())
            std::free(data_);
    }

    void take_(Dynamic_array& other) noexcept {
        if (other.is_inline_())
            std::memcpy(inline_buffer_, other.inline_buffer_, other.size_ * sizeof(T));
        data_ = other.is_inline_() ? inline_data_() : other.data_;
        size_ = std::exchange(other.size_, 0);
        capacity_ = std::exchange(other.capacity_, Inline);
        other.data_ = other.inline_data_();
    }

    T* data_ = inline_data_();
    std::int64_t size_ = 0;
    std::int64_t capacity_ = Inline;
    alignas(T) std::byte inline_buffer_[Inline * sizeof(T)];
};

} // namespace Vorl_runtimecore::Geometry
