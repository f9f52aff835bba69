#pragma once

#include <QQmlEngine>
#include <QVariant>

class QmlUtility {
public:
    // A value as QML would declare it, for people to read. Never compile it: a backslash in a
    // string is not escaped.
    static QString toQmlString(const QVariant& value);
    static QString toQmlString(const QVariantMap& properties);
    static QString toQmlString(const QVariantList& list);

    // Logs an object's name, owner and properties at debug level, with secrets masked.
    static void dumpObject(const QObject* object);

    // An object of a type from `imports` ("QtQuick 2.2"), made in the engine's root context, with
    // the properties of the map `parameters` set as in a declaration. Without a parent it is the
    // script's. Null, with the reason logged, if the type or a property is unknown or a value does
    // not fit.
    static QObject* createObject(QQmlEngine* engine, const QStringList& imports,
                                 const QString& typeName, const QVariant& parameters,
                                 QObject* parent);
    // Whether it is setting them.
    static inline bool isSettingProperties = false;
};
