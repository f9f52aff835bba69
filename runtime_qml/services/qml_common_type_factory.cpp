/*
 * Looks up a type name in a fixed table and calls the function stored there to make an empty
 * object.
 */
#include "runtime_qml/services/qml_common_type_factory.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qml/services/qml_feature_service_info.h"
#include "runtime_qml/services/qml_map_service_info.h"
#include "utility_qt/secret_utility.h"

namespace {

// Gives each wrapper class a function of the same signature, so that a plain pointer to it fits in
// the table.
template <class Wrapper>
QObject* newCommonObject(QObject* parent) {
    return QmlObject::newScriptObject<Wrapper>(parent);
}

const QMap<QString, QObject* (*)(QObject*)> commonTypes{
    {"UserCredentials", newCommonObject<QmlUserCredentials>},
    {"FeatureServiceInfo", newCommonObject<QmlFeatureServiceInfo>},
    {"MapServiceInfo", newCommonObject<QmlMapServiceInfo>},
};

} // namespace

bool QmlCommonTypeFactory::isCommonType(const QString& typeName) {
    return commonTypes.contains(typeName);
}

QObject* QmlCommonTypeFactory::create(const QString& typeName, const QVariantMap& json,
                                      QObject* parent) {
    // For an unknown name `value` gives a null pointer, which leads to the warning.
    if (const auto make = commonTypes.value(typeName))
        return make(parent);
    // Masked, as JSON meant for credentials may hold secrets.
    qWarning() << "Unhandled common type:" << typeName
               << SecretUtility::masked("json", json).toMap();
    return nullptr;
}
