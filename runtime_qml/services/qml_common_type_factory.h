#pragma once

#include <QObject>
#include <QVariantMap>

// This factory makes a UserCredentials, a FeatureServiceInfo or a MapServiceInfo by that name.
class QmlCommonTypeFactory {
public:
    static bool isCommonType(const QString& typeName);

    // A new, empty one, which is the script's; null for any other name. The JSON is not read.
    static QObject* create(const QString& typeName, const QVariantMap& json, QObject* parent);
};
