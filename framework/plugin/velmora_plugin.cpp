#include "framework/plugin/velmora_plugin.h"

#include "framework/app/app.h"
#include "framework/app/app_info_list.h"
#include "framework/app/app_package.h"
#include "framework/base/debug.h"
#include "framework/core/environment.h"
#include "framework/core/property_set.h"
#include "framework/core/velmora.h"
#include "framework/core/velmora_error.h"
#include "framework/exif/exif_info.h"
#include "framework/files/file.h"
#include "framework/files/file_folder.h"
#include "framework/files/local_storage.h"
#include "framework/files/standard_paths.h"
#include "framework/files/storage_info.h"
#include "framework/image/image_object.h"
#include "framework/image/image_provider.h"
#include "framework/network/network_request.h"
#include "framework/player/applets_player.h"
#include "framework/portal/portal_retry.h"
#include "framework/settings/settings.h"
#include "framework/settings/settings_base.h"
#include "framework/utility/binary_data.h"
#include "framework/zip/zip_reader.h"
#include "framework/zip/zip_writer.h"
#include "utility_qt/engine_session.h"
#include "utility_qt/plugin_utility.h"
#include "utility_qt/script_lists.h"
#include "utility_qt/variant_objects.h"

#include <QNetworkProxyFactory>

namespace {

using PluginUtility::registerType;
using PluginUtility::registerUncreatableType;

// Of two registrations of one name, QML finds the later.

void registerCoreTypes(const char* uri) {
    registerUncreatableType<Velmora>(uri, "Velmora");
    qmlRegisterSingletonType<Velmora>(uri, 1, 0, "Velmora", VelmoraPlugin::velmoraProvider);
    registerUncreatableType<Device>(uri, "Device");
    registerUncreatableType<Logging>(uri, "Logging");
    registerUncreatableType<VelmoraObject>(uri, "VelmoraObject");
    registerUncreatableType<VelmoraError>(uri, "VelmoraError");
    registerUncreatableType<Environment>(uri, "Environment");
    registerType<PropertySet>(uri, "PropertySet");
    registerType<BinaryData>(uri, "BinaryData");
}

void registerFileTypes(const char* uri) {
    registerType<File>(uri, "File");
    registerType<FileInfo>(uri, "FileInfo");
    registerType<FileFolder>(uri, "FileFolder");
    registerUncreatableType<SettingsBase>(uri, "Settings");
    registerType<Settings>(uri, "Settings");
    registerType<ExifInfo>(uri, "ExifInfo");
    registerType<StorageInfo>(uri, "StorageInfo");
    registerType<ZipReader>(uri, "ZipReader");
    registerType<ZipWriter>(uri, "ZipWriter");
    registerType<ZipFileInfo>(uri, "ZipFileInfo");
    registerUncreatableType<StandardPaths>(uri, "StandardPaths");
    registerType<ImageObject>(uri, "ImageObject");
}

void registerNetworkTypes(const char* uri) {
    registerUncreatableType<Network>(uri, "Network");
    registerUncreatableType<NetworkProxy>(uri, "NetworkProxy");
    registerType<NetworkRequest>(uri, "NetworkRequest");
    registerType<NetworkRequestHeaders>(uri, "NetworkRequestHeaders");
    registerType<UrlInfo>(uri, "UrlInfo");
}

void registerAppTypes(const char* uri) {
    registerUncreatableType<AppletsPlayer>(uri, "AppPlayer");
    registerUncreatableType<AppletsPlayerSettings>(uri, "AppPlayerSettings");
    qmlRegisterRevision<QQuickItem, 15>(uri, 1, 0); // else App lacks what came after the first
    registerType<App>(uri, "App");
    registerType<AppInfo>(uri, "AppInfo");
    registerType<AppInfoList>(uri, "AppInfoList");
    registerUncreatableType<AppFilter>(uri, "AppFilter");
    registerType<AppPackage>(uri, "AppPackage");
    registerUncreatableType<AppDependency>(uri, "AppDependency");
    registerType<ItemPackage>(uri, "ItemPackage");
}

} // namespace

QObject* VelmoraPlugin::velmoraProvider(QQmlEngine* engine, QJSEngine*) {
    static QPointer<Velmora> instance;
    qCDebug(FRAMEWORK_PLUGIN) << Q_FUNC_INFO << instance.data();
    if (!instance) {
        instance = new Velmora(qApp);
        QQmlEngine::setObjectOwnership(instance,
                                       QQmlEngine::CppOwnership); // or each engine deletes it
    }
    instance->addEngine(engine);
    return instance;
}

void VelmoraPlugin::registerTypes(const char* uri) {
    qCDebug(FRAMEWORK_PLUGIN) << Q_FUNC_INFO << uri;
    guardLocalStorage();
    registerCoreTypes(uri);
    registerFileTypes(uri);
    registerNetworkTypes(uri);
    registerAppTypes(uri);
}

void VelmoraPlugin::initializeEngine(QQmlEngine* engine, const char* uri) {
    qCDebug(FRAMEWORK_PLUGIN) << Q_FUNC_INFO << uri;
    qCDebug(FRAMEWORK_PLUGIN) << Q_FUNC_INFO
                              << "Offline storage path:" << engine->offlineStoragePath();
    // Not earlier, as it is in a module of its own.
    [[maybe_unused]] static const int once =
        qmlRegisterType<PortalRetry>(PortalRetry::module, 1, 0, "PortalRetry");
    initializeNetwork();
    EngineSession::prepare(*engine);
    ScriptLists::protect(*engine);
    VariantObjects::protect(*engine);
    ImageProvider::initialize(engine);
    PluginUtility::installTranslator(engine, "VelmoraPlugin", FRAMEWORK_PLUGIN());
    QQmlExtensionPlugin::initializeEngine(engine, uri);
}

void VelmoraPlugin::initializeNetwork() {
    qCDebug(FRAMEWORK_PLUGIN) << Q_FUNC_INFO << "Using system network proxy configuration";
    QNetworkProxyFactory::setUseSystemConfiguration(true);
}
