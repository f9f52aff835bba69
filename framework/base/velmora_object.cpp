/*
 * Turns the properties that one class declares into a map for scripts, read from this object
 * through Qt's meta-object system.
 */
#include "framework/base/velmora_object.h"

#include <QMetaProperty>
#include <QUrl>

VelmoraObject::VelmoraObject(QObject* parent) : QObject(parent) {}

QVariantMap VelmoraObject::propertiesOf(const QMetaObject& type, const QStringList& leftOut) const {
    QVariantMap map;
    // Starting at propertyOffset skips what base classes declare, such as QObject's objectName.
    for (int i = type.propertyOffset(); i < type.propertyCount(); ++i) {
        const QString name = type.property(i).name();
        if (leftOut.contains(name))
            continue;
        const QVariant value = type.property(i).read(this);
        map[name] = value.userType() == QMetaType::QUrl ? value.toUrl().toString() : value;
    }
    return map;
}
