#include "framework/plugin/velmora_plugin.h"

#include "framework/app/environment.h"
#include "framework/app/property_set.h"
#include "framework/app/velmora_error.h"
#include "framework/base/debug.h"
#include "framework/exif/exif_info.h"
#include "framework/files/file.h"
#include "framework/files/file_folder.h"
#include "framework/files/standard_paths.h"
#include "framework/files/storage_info.h"
#include "framework/image/image_object.h"
#include "framework/image/image_provider.h"
#include "framework/settings/settings.h"
#include "framework/settings/settings_base.h"
#include "framework/utility/binary_data.h"
#include "framework/zip/zip_reader.h"
#include "framework/zip/zip_writer.h"
#include "utility_qt/plugin_utility.h"

#include <QNetworkProxyFactory>

namespace {

using PluginUtility::registerType;
using PluginUtility::registerUncreatableType;

// Of two registrations of one name, QML finds the later.

void registerCoreTypes(const char* uri) {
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

} // namespace

void VelmoraPlugin::registerTypes(const char* uri) {
    qCDebug(FRAMEWORK_PLUGIN) << Q_FUNC_INFO << uri;
    registerCoreTypes(uri);
    registerFileTypes(uri);
}

void VelmoraPlugin::initializeEngine(QQmlEngine* engine, const char* uri) {
    qCDebug(FRAMEWORK_PLUGIN) << Q_FUNC_INFO << uri;
    qCDebug(FRAMEWORK_PLUGIN) << Q_FUNC_INFO
                              << "Offline storage path:" << engine->offlineStoragePath();
    initializeNetwork();
    ImageProvider::initialize(engine);
    PluginUtility::installTranslator(engine, "VelmoraPlugin", FRAMEWORK_PLUGIN());
    QQmlExtensionPlugin::initializeEngine(engine, uri);
}

void VelmoraPlugin::initializeNetwork() {
    qCDebug(FRAMEWORK_PLUGIN) << Q_FUNC_INFO << "Using system network proxy configuration";
    QNetworkProxyFactory::setUseSystemConfiguration(true);
}
