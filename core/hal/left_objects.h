#pragma once

#include "core/hal/graphics_hardware_resource.h"

#include <functional>
#include <mutex>
#include <utility>
#include <vector>

namespace Vorl_runtimecore::HAL {

// GPU objects that were given up where their context is not current, as when a map has moved to
// another window. They wait here for the thread that has it.
class Left_objects {
public:
    // While it lives, what the calling thread gives up goes to `left`.
    class Scope {
    public:
        explicit Scope(Left_objects& left) { current_ = &left; }
        Scope(const Scope&) = delete;
        Scope& operator=(const Scope&) = delete;
        ~Scope() { current_ = nullptr; }
    };

    Left_objects() = default;
    Left_objects(const Left_objects&) = delete;
    Left_objects& operator=(const Left_objects&) = delete;

    // `free` deletes an object of the context that is current, but for a Scope.
    template <class Free>
    static void free_or_leave(Free free) {
        if (current_)
            current_->add(std::move(free));
        else
            free();
    }

    void add(std::function<void()> free);

    // With the context current.
    void free_all();

private:
    static thread_local Left_objects* current_;

    std::mutex mutex_;
    std::vector<std::function<void()>> waiting_;
};

} // namespace Vorl_runtimecore::HAL
