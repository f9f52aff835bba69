#pragma once

#include "framework/base/export.h"

#include <QObject>
#include <QQmlEngine>
#include <QVariantMap>

// The base of the framework's objects.
class VELMORA_EXPORT VelmoraObject : public QObject {
    Q_OBJECT

public:
    explicit VelmoraObject(QObject* parent = nullptr);

    // Leaves an object, which may be null, to the scripts' garbage collector.
    template <class Object>
    static Object* setJavaScriptOwnership(Object* object) {
        if (object)
            QQmlEngine::setObjectOwnership(object, QQmlEngine::JavaScriptOwnership);
        return object;
    }

protected:
    // For a `toJSON`: the properties that this class declares, without those that are left out. A
    // URL is a text there.
    QVariantMap propertiesOf(const QMetaObject& type, const QStringList& leftOut) const;
};
