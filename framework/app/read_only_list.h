#pragma once

#include "utility_qt/list_owner.h"

#include <QQmlListProperty>

// A member of `owner`, a QList of objects, as a list property that QML cannot change. It is empty
// once the owner is gone.
template <auto Elements, class Owner>
auto readOnlyList(Owner* owner) {
    using Element = std::remove_pointer_t<
        typename std::remove_reference_t<decltype(owner->*Elements)>::value_type>;
    using Property = QQmlListProperty<Element>;
    return Property(
        owner, ListOwner::keyOf(owner),
        [](Property* list) {
            const auto* const self = ListOwner::of<Owner>(list);
            return self ? (self->*Elements).size() : 0;
        },
        [](Property* list, int index) -> Element* {
            const auto* const self = ListOwner::of<Owner>(list);
            return self ? (self->*Elements).value(index) : nullptr;
        });
}
