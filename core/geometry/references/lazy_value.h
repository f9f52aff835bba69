#pragma once

#include <atomic>
#include <mutex>
#include <optional>

namespace Vorl_runtimecore::Geometry {

// A value that its first reader computes while other threads wait. Afterwards reading takes no
// lock. When the computation throws, the next reader tries again.
template <class T>
class Lazy_value {
public:
    template <class Compute>
    const T& get(Compute compute) const {
        if (!ready_.load(std::memory_order_acquire)) [[unlikely]] {
            const std::lock_guard lock(mutex_);
            if (!value_)
                value_.emplace(compute());
            ready_.store(true, std::memory_order_release);
        }
        return *value_;
    }

private:
    mutable std::atomic<bool> ready_ = false;
    mutable std::mutex mutex_;
    mutable std::optional<T> value_;
};

} // namespace Vorl_runtimecore::Geometry
