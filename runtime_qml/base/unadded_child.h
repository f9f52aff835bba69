#pragma once

#include "runtime_qml/base/qml_object.h"

#include <QChildEvent>
#include <QPointer>
#include <QTimer>

// An object that a script makes by `Component.createObject(parent)` becomes a child of its parent,
// but no part of it as a declared one does. For the parent's `childEvent`: says which call adds it,
// unless it has been added a second later.
template <class Child, class IsAdded>
void warnOfUnaddedChild(QObject* parent, const QChildEvent& event, const char* call,
                        IsAdded isAdded) {
    auto* const child = event.added() ? qobject_cast<Child*>(event.child()) : nullptr;
    if (!child || isAdded(*child))
        return;
    QTimer::singleShot(1000, child, [=, owner = QPointer<QObject>(parent)] {
        if (owner && child->parent() == owner && !isAdded(*child))
            qWarning("createObject has made a %s a child of its %s, but not added it: call %s",
                     qUtf8Printable(QmlObject::objectType(child)),
                     qUtf8Printable(QmlObject::objectType(owner)), call);
    });
}

// Says that the object, which QML has made, is not shown, and gives the advice, if it is declared
// in a map or in an item at any depth in one, or a Loader or an Instantiator there has made it. Of
// many objects of a type in a map only the first is told of.
void tellOfUnseen(QObject& object, const char* advice);

// For the object's `componentComplete`: does so unless it has been added a second later.
template <class Object, class IsAdded>
void warnIfUnseen(Object& object, const char* advice, IsAdded isAdded) {
    if (isAdded(object))
        return;
    QTimer::singleShot(1000, &object, [=, &object] {
        if (!isAdded(object))
            tellOfUnseen(object, advice);
    });
}
