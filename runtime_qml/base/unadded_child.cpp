#include "runtime_qml/base/unadded_child.h"

#include <QQmlListReference>
#include <QQuickItem>

namespace {

// What a script has made, or a property holds, may be meant for later.
bool isDeclaredIn(QObject& owner, const QObject& object) {
    const bool listsNothing = owner.property("contentItem").isValid(); // as a Flickable or a Page
    if (listsNothing || owner.inherits("QQuickLoader") || owner.inherits("QQmlInstantiator"))
        return true;
    const QQmlListReference declared(&owner, "resources");
    for (int i = 0; i < declared.count(); ++i) {
        if (declared.at(i) == &object)
            return true;
    }
    return false;
}

// The delegates of a view have no other parent than the item that shows them.
QObject* mapAround(QObject* object) {
    while (object && !object->inherits("QmlMap")) {
        const auto* const item = qobject_cast<QQuickItem*>(object);
        object = item && item->parentItem() ? item->parentItem() : object->parent();
    }
    return object;
}

} // namespace

void tellOfUnseen(QObject& object, const char* advice) {
    QObject* const owner = object.parent();
    QObject* const map = mapAround(owner);
    if (!map)
        return;
    const QByteArray type = QmlObject::objectType(&object).toUtf8();
    const QByteArray told = "hasToldOfUnseen" + type;
    if (map->property(told).toBool() || !isDeclaredIn(*owner, object))
        return;
    map->setProperty(told, true);
    qWarning("Map: a %s is declared %s", type.constData(), advice);
}
