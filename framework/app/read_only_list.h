#pragma once

#include <QQmlListProperty>

// A member of `owner` as a list property that QML cannot change.
template <class Element>
QQmlListProperty<Element> readOnlyList(QObject* owner, QList<Element*>& elements) {
    using Property = QQmlListProperty<Element>;
    return Property(
        owner, &elements,
        [](Property* list) { return static_cast<QList<Element*>*>(list->data)->size(); },
        [](Property* list, int index) {
            return static_cast<QList<Element*>*>(list->data)->value(index);
        });
}
