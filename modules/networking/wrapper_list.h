#pragma once

#include "utility_qt/list_owner.h"

#include <QQmlEngine>
#include <QQmlListProperty>

#include <algorithm>

// A new wrapper of a Qt value, for the scripts' garbage collector.
template <class Wrapper, class Value>
Wrapper* newWrapper(const Value& value) {
    auto* wrapper = new Wrapper(value);
    QQmlEngine::setObjectOwnership(wrapper, QQmlEngine::JavaScriptOwnership);
    return wrapper;
}

// The one that `owner` keeps for the value. A view over a list does not keep the objects of its
// rows from the collector.
template <class Wrapper, class Value>
Wrapper* keptWrapper(QObject* owner, const Value& value) {
    const auto known = owner->findChildren<Wrapper*>(QString(), Qt::FindDirectChildrenOnly);
    const auto same = std::ranges::find_if(known, [&](auto* one) { return one->standsFor(value); });
    return same != known.end() ? *same : new Wrapper(value, owner);
}

// A read-only list of what `values`, a member function of the owner, returns at each access. An
// element that has gone meanwhile is an empty one, and a list whose owner has gone is empty.
template <class Wrapper, auto values, class Owner>
QQmlListProperty<Wrapper> wrapperList(Owner* owner) {
    using Property = QQmlListProperty<Wrapper>;
    return Property(
        owner, ListOwner::keyOf(owner),
        [](Property* list) {
            auto* const self = ListOwner::of<Owner>(list);
            return self ? (self->*values)().size() : 0;
        },
        [](Property* list, int index) -> Wrapper* {
            auto* const self = ListOwner::of<Owner>(list);
            return self ? keptWrapper<Wrapper>(self, (self->*values)().value(index)) : nullptr;
        });
}
