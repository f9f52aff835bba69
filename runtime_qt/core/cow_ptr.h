#pragma once

#include <memory>

namespace VorlRuntimeQt {

// Gives a class value semantics at the price of a pointer: copies share one object until one of
// them writes. Holders that share may live in different threads. A T with a `clone()` is copied
// through it, so that it may be polymorphic.
template <class T>
class cow_ptr {
public:
    cow_ptr() = default;
    explicit cow_ptr(T* adopted) : object_(adopted) {}
    explicit cow_ptr(std::shared_ptr<T> object) : object_(std::move(object)) {}

    template <class... Arguments>
    static cow_ptr make(Arguments&&... arguments) {
        return cow_ptr(std::make_shared<T>(std::forward<Arguments>(arguments)...));
    }

    // Null after a move.
    const T* get() const { return object_.get(); }
    const T* operator->() const { return get(); }
    explicit operator bool() const { return object_ != nullptr; }

    // The object for writing, copied first if another holder shares it.
    T* w() {
        if (is_shared(object_)) {
            if constexpr (requires { object_->clone(); })
                object_ = std::shared_ptr<T>(object_->clone());
            else
                object_ = std::make_shared<T>(*object_);
        }
        return object_.get();
    }

    void release() { object_.reset(); }

    // When false, whatever the former sharers did has happened before.
    template <class U>
    static bool is_shared(const std::shared_ptr<U>& pointer) {
        // Taking a share synchronises with those given up; use_count() alone does not.
        return std::shared_ptr<U>(pointer).use_count() > 2;
    }

private:
    std::shared_ptr<T> object_;
};

} // namespace VorlRuntimeQt
