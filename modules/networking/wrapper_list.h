#pragma once

#include <QQmlEngine>
#include <QQmlListProperty>

// A new wrapper of a Qt value, for the scripts' garbage collector.
template <class Wrapper, class Value>
Wrapper* newWrapper(const Value& value) {
    auto* wrapper = new Wrapper(value);
    QQmlEngine::setObjectOwnership(wrapper, QQmlEngine::JavaScriptOwnership);
    return wrapper;
}

// A read-only list of new wrappers of what `values`, a member function of the owner, returns at
// each access. An element that has gone meanwhile is an empty one.
template <class Wrapper, auto values, class Owner>
QQmlListProperty<Wrapper> wrapperList(Owner* owner) {
    using Property = QQmlListProperty<Wrapper>;
    return Property(
        owner, nullptr,
        [](Property* list) { return (static_cast<Owner*>(list->object)->*values)().size(); },
        [](Property* list, int index) {
            return newWrapper<Wrapper>((static_cast<Owner*>(list->object)->*values)().value(index));
        });
}
