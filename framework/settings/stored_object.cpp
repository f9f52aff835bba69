/*
 * Makes QML objects anew from stored maps. The property's type is looked up among QML's registered
 * types, and a document with one empty object of it is compiled in the owner's engine and given
 * the map as `json`.
 */
#include "framework/settings/stored_object.h"

#include <QQmlComponent>
#include <QQmlEngine>

#include <private/qhashedstring_p.h>
#include <private/qqmlmetatype_p.h>

namespace {

QQmlType typeOf(const QMetaProperty& property) {
    return QQmlMetaType::qmlType(property.userType());
}

} // namespace

bool StoredObject::isHeldBy(const QMetaProperty& property) {
    return QMetaType::typeFlags(property.userType()) & QMetaType::PointerToQObject;
}

bool StoredObject::canMake(const QMetaProperty& property) {
    const QQmlType type = typeOf(property);
    const QMetaObject* const members = type.isValid() ? type.metaObject() : nullptr;
    // Without a `json` property the index is -1, which yields an invalid property that is not
    // writable, so this needs no check of its own.
    return members && type.isCreatable() && members->indexOfMethod("toJSON()") >= 0 &&
           members->property(members->indexOfProperty("json")).isWritable();
}

QObject* StoredObject::make(const QMetaProperty& property, const QVariantMap& json,
                            QObject& owner) {
    QQmlEngine* const engine = qmlEngine(&owner);
    if (!engine || !canMake(property))
        return nullptr;
    const QQmlType type = typeOf(property);
    // For a type Oak of a module Trees 1.0 this gives "import Trees 1.0", then "Oak {}" on the
    // next line.
    const QString text = QString("import %1 %2.%3\n%4 {}")
                             .arg(type.module())
                             .arg(type.majorVersion())
                             .arg(type.minorVersion())
                             .arg(type.elementName());
    QQmlComponent component(engine);
    component.setData(text.toUtf8(), {});
    QObject* const object = component.createWithInitialProperties({{"json", json}});
    if (object)
        object->setParent(&owner);
    else
        qWarning().noquote() << "A setting is not read:" << component.errorString();
    return object;
}
