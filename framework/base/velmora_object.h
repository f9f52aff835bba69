#pragma once

#include "framework/base/export.h"

#include <QObject>
#include <QQmlEngine>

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
};
