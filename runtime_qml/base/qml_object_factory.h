#pragma once

#include <QObject>
#include <QVariant>

// Makes the objects whose class depends on their JSON, for KartixRuntime.createObject.
class QmlObjectFactory {
public:
    // Gives null for a type name that is not its own.
    using Factory = QObject* (*)(const QString& typeName, const QVariantMap& json, QObject* parent);

    // For the registration function of a group of types.
    static void addFactory(Factory factory);

    // What the first factory makes of it; null if none knows the name.
    static QObject* create(const QString& typeName, const QVariant& parameters, QObject* parent);

    // The QML name of a wrapper class: its own without "Qml".
    static QString typeName(const QMetaObject& metaObject) { return metaObject.className() + 3; }
};
