#pragma once

#include <atomic>
#include <cstdint>
#include <utility>

namespace Vorl_runtimecore::Common {

// A limit that all things of a kind share, such as the memory of what a map can do without. Its
// unit is up to them. For any thread.
class Shared_room {
public:
    // What one of them has taken, until this goes. The room must outlive it.
    class Part {
    public:
        Part() = default;
        Part(Part&& other) noexcept
            : room_(std::exchange(other.room_, nullptr)), size_(other.size_) {}
        Part& operator=(Part&& other) noexcept {
            std::swap(room_, other.room_);
            std::swap(size_, other.size_);
            return *this;
        }
        ~Part() {
            if (room_)
                room_->left_ += size_;
        }

        explicit operator bool() const { return room_ != nullptr; }

    private:
        friend class Shared_room;
        Part(Shared_room& room, std::int64_t size) : room_(&room), size_(size) {}

        Shared_room* room_ = nullptr;
        std::int64_t size_ = 0;
    };

    explicit constexpr Shared_room(std::int64_t size) : left_(size) {}
    Shared_room(const Shared_room&) = delete;
    Shared_room& operator=(const Shared_room&) = delete;

    // Empty if less than `rest` would be left.
    Part take(std::int64_t size, std::int64_t rest = 0) {
        std::int64_t left = left_;
        while (left - size >= rest)
            if (left_.compare_exchange_weak(left, left - size))
                return Part(*this, size);
        return {};
    }

    std::int64_t left() const { return left_; }

private:
    std::atomic<std::int64_t> left_;
};

} // namespace Vorl_runtimecore::Common
