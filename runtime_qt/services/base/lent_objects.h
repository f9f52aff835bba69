#pragma once

#include <QList>
#include <QPointer>

#include <atomic>
#include <memory>
#include <utility>

namespace VorlRuntimeQt {

// The QObjects that a value owns and lends to its callers. A copy gets clones. Objects that were
// replaced live as long as the holder, so that lent pointers stay good; one that a caller has given
// a Qt parent is left to that parent, and a graphic to the layer that it was added to.
template <class T>
class Lent_objects {
public:
    Lent_objects() = default;
    Lent_objects(const Lent_objects& other) {
        for (const T* object : other.all())
            add(object->clone(nullptr));
    }
    Lent_objects(Lent_objects&& other) noexcept { swap(other); }
    Lent_objects& operator=(const Lent_objects& other) {
        return this == &other ? *this : *this = Lent_objects(other);
    }
    Lent_objects& operator=(Lent_objects&& other) noexcept {
        Lent_objects(std::move(other)).swap(*this);
        return *this;
    }
    ~Lent_objects() {
        for (const QPointer<T>& object : current_ + retired_) {
            if (object && !is_taken(*object))
                delete object;
        }
    }

    // A script asks for the whole list for each element that it reads, and a service may have
    // thousands. So the list is at hand unless somebody has deleted one.
    QList<T*> all() const {
        if (!*has_lost_any_)
            return listed_;
        QList<T*> objects;
        for (const QPointer<T>& object : current_) {
            if (object)
                objects.append(object);
        }
        return objects;
    }

    // For holders of a single object; null without one.
    T* get() const { return current_.value(0); }

    void add(T* object) {
        current_.append(object);
        listed_.append(object);
        if (object)
            QObject::connect(object, &QObject::destroyed, object,
                             [lost = has_lost_any_] { *lost = true; });
        else
            *has_lost_any_ = true;
    }
    void retire() {
        retired_ += std::exchange(current_, {});
        listed_.clear();
        has_lost_any_ = std::make_shared<std::atomic<bool>>(false);
    }
    void replace(T* object) {
        retire();
        add(object);
    }

private:
    static bool is_taken(const T& object) {
        if constexpr (requires { object.holder(); })
            return object.parent() || object.holder();
        else
            return object.parent();
    }

    void swap(Lent_objects& other) noexcept {
        current_.swap(other.current_);
        retired_.swap(other.retired_);
        listed_.swap(other.listed_);
        has_lost_any_.swap(other.has_lost_any_);
    }

    QList<QPointer<T>> current_;
    QList<QPointer<T>> retired_;
    QList<T*> listed_; // the current ones
    std::shared_ptr<std::atomic<bool>> has_lost_any_ = std::make_shared<std::atomic<bool>>(false);
};

// This is a value's pointer to a QObject that is either the caller's or its own. A copy owns a
// clone in both cases. It reads as null once the object has been deleted.
template <class T>
class Linked_object {
public:
    Linked_object() = default;
    Linked_object(const Linked_object& other) {
        if (other.object_)
            own(other.object_->clone(nullptr));
    }
    Linked_object(Linked_object&&) noexcept = default;
    Linked_object& operator=(const Linked_object& other) { return *this = Linked_object(other); }
    Linked_object& operator=(Linked_object&&) noexcept = default;

    T* get() const { return object_; }

    void point_to(T* object) { object_ = object; }
    void own(T* object) {
        own_.add(object);
        object_ = object;
    }

private:
    QPointer<T> object_;
    Lent_objects<T> own_;
};

// This is the same for a list, from which null and deleted objects drop out. Its own objects live
// as long as it does, listed or not.
template <class T>
class Linked_objects {
public:
    Linked_objects() = default;
    Linked_objects(const Linked_objects& other) {
        for (const T* object : other.all())
            own(object->clone(nullptr));
    }
    Linked_objects(Linked_objects&&) noexcept = default;
    Linked_objects& operator=(const Linked_objects& other) { return *this = Linked_objects(other); }
    Linked_objects& operator=(Linked_objects&&) noexcept = default;

    QList<T*> all() const {
        QList<T*> objects(objects_.begin(), objects_.end());
        objects.removeAll(nullptr);
        return objects;
    }

    void point_to(const QList<T*>& objects) { objects_ = {objects.begin(), objects.end()}; }
    // Appends it.
    T* own(T* object) {
        own_.add(object);
        objects_.append(object);
        return object;
    }

private:
    QList<QPointer<T>> objects_;
    Lent_objects<T> own_;
};

} // namespace VorlRuntimeQt
