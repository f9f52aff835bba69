#include "runtime_qml/module/module_setup.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_service_error.h"
#include "runtime_qml/dk/dk_types.h"
#include "runtime_qml/gdb/gdb_types.h"
#include "runtime_qml/geocode/geocode_types.h"
#include "runtime_qml/geometry/geometry_types.h"
#include "runtime_qml/images/qml_image_provider.h"
#include "runtime_qml/images/qml_swatch_provider.h"
#include "runtime_qml/layers/layer_types.h"
#include "runtime_qml/map/map_types.h"
#include "runtime_qml/module/qml_kartix_runtime.h"
#include "runtime_qml/module/qml_network_retry.h"
#include "runtime_qml/module/qml_picture_download.h"
#include "runtime_qml/module/qml_public_check.h"
#include "runtime_qml/module/qml_renderer_pictures.h"
#include "runtime_qml/portal/portal_types.h"
#include "runtime_qml/position/position_types.h"
#include "runtime_qml/services/service_types.h"
#include "runtime_qml/symbols/symbol_types.h"
#include "runtime_qml/tasks/task_types.h"
#include "utility_qt/plugin_utility.h"

#include <QCoreApplication>

namespace {

QPointer<QmlKartixRuntime> runtimeSingleton;

void registerCoreTypes(const char* uri) {
    using namespace PluginUtility;
    registerUncreatableType<QmlObject>(uri, "RuntimeObject");
    qmlRegisterUncreatableMetaObject(QmlEnums::staticMetaObject, uri, 1, 0, "Enums",
                                     "The Kartix type Enums is not creatable");
    // Of two registrations of one name, QML finds the later.
    registerUncreatableType<QmlKartixRuntime>(uri, "KartixRuntime");
    qmlRegisterSingletonType<QmlKartixRuntime>(uri, 1, 0, "KartixRuntime",
                                               QmlUtils::kartixRuntimeProvider);
    registerUncreatableType<QmlIdentityManager>(uri, "IdentityManager");
    registerUncreatableType<QmlError>(uri, "RuntimeError");
    registerType<QmlServiceError>(uri, "ServiceError");
    registerType<QmlUserCredentials>(uri, "UserCredentials");
    registerType<QmlOAuthClientInfo>(uri, "OAuthClientInfo");
}

} // namespace

void QmlUtils::registerTypes(const char* uri) {
    qCDebug(QML_CORE) << Q_FUNC_INFO << uri;
    registerCoreTypes(uri);
    registerGeometryTypes(uri);
    registerSymbolTypes(uri);
    registerMapTypes(uri);
    registerLayerTypes(uri);
    registerPositionTypes(uri);
    registerServiceTypes(uri);
    registerTaskTypes(uri);
    registerGeocodeTypes(uri);
    registerGeodatabaseTypes(uri);
    registerPortalTypes(uri);
    registerRoutingTypes(uri);
    QmlEnums::registerMetaTypes();
}

// A plugin may not register them earlier, as they are in a module of their own.
void QmlUtils::registerInternalTypes() {
    constexpr auto module = QmlNetworkRetry::module;
    [[maybe_unused]] static const int once =
        qmlRegisterType<QmlNetworkRetry>(module, 1, 0, "NetworkRetry") +
        qmlRegisterType<QmlPictureDownload>(module, 1, 0, "PictureDownload") +
        qmlRegisterType<QmlPublicCheck>(module, 1, 0, "PublicCheck") +
        qmlRegisterType<QmlRendererPictures>(module, 1, 0, "RendererPictures");
}

void QmlUtils::initializeRuntimeLogging() {
    if (runtimeSingleton) // or it would claim that logging is on, and ignore being switched on
                          // again
        runtimeSingleton->setloggingEnabled(false);
    QmlDebug::setAllEnabled(false);
    QmlDebug::loadFilterRules();
}

void QmlUtils::initializeImageProvider(QQmlEngine* engine) {
    qCDebug(QML_CORE) << Q_FUNC_INFO;
    auto* provider = new QmlImageProvider;
    engine->addImageProvider(QmlImageProvider::providerId, provider);
    engine->addImageProvider(QmlSwatchProvider::providerId, new QmlSwatchProvider);
    if (QmlImageProvider::global()) {
        qCDebug(QML_CORE) << Q_FUNC_INFO << "Global image provider already regsitered"
                          << qApp->property(QmlImageProvider::providerId);
        return;
    }
    qCDebug(QML_CORE) << Q_FUNC_INFO << "Setting global image provider"
                      << QVariant::fromValue<void*>(provider);
    provider->makeGlobal();
}

QObject* QmlUtils::kartixRuntimeProvider(QQmlEngine*, QJSEngine*) {
    qCDebug(QML_CORE) << Q_FUNC_INFO << runtimeSingleton.data();
    if (!runtimeSingleton) {
        runtimeSingleton = new QmlKartixRuntime(qApp);
        // Or each engine deletes it.
        QQmlEngine::setObjectOwnership(runtimeSingleton, QQmlEngine::CppOwnership);
    }
    return runtimeSingleton;
}
