#pragma once

#include <QPointer>

#include <memory>

// The runtime object behind a wrapper; never null, in whatever order the script's collector works.
// Copies stand for the same object. `T` is a QObject; one that is lent has `clone()`.
template <class T>
class HeldObject {
public:
    // The object lives as long as any copy of this.
    explicit HeldObject(std::shared_ptr<T> own = std::make_shared<T>()) : m_own(std::move(own)) {}

    // The object stays its owner's. Once that has deleted it, a copy of how it was now takes its
    // place.
    static HeldObject lent(T* object) {
        HeldObject held(std::shared_ptr<T>(object->clone()));
        held.m_lent = object;
        return held;
    }

    // The object belongs to `owner`, which lives as long as any copy of this: a stop of a shared
    // result.
    template <class Owner>
    static HeldObject partOf(const std::shared_ptr<Owner>& owner, T* object) {
        return HeldObject(std::shared_ptr<T>(owner, object));
    }

    T* get() const { return m_lent ? m_lent.data() : m_own.get(); }
    T* operator->() const { return get(); }
    T& operator*() const { return *get(); }

private:
    std::shared_ptr<T> m_own;
    QPointer<T> m_lent;
};
