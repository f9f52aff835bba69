/*
 * Registers the locator wrappers with QML under the caller's module URI, so that scripts can use
 * them by the names given here.
 */
#include "runtime_qml/geocode/geocode_types.h"

#include "runtime_qml/geocode/qml_local_locator.h"
#include "runtime_qml/geocode/qml_service_locator.h"
#include "utility_qt/plugin_utility.h"

void registerGeocodeTypes(const char* uri) {
    using namespace PluginUtility;
    // Scripts can name this type, for instance for a property that holds either kind of locator,
    // but create only the two kinds below.
    registerUncreatableType<QmlLocator>(uri, "Locator");
    registerType<QmlLocalLocator>(uri, "LocalLocator");
    registerType<QmlServiceLocator>(uri, "ServiceLocator");
    registerType<QmlLocatorSettings>(uri, "LocatorSettings");
    registerType<QmlLocatorFindParameters>(uri, "LocatorFindParameters");
    registerType<QmlLocatorGeocodeResult>(uri, "LocatorGeocodeResult");
    registerType<QmlLocatorReverseGeocodeResult>(uri, "LocatorReverseGeocodeResult");
    registerType<QmlBatchGeocodeResult>(uri, "BatchGeocodeResult");
    registerType<QmlLocatorServiceInfo>(uri, "LocatorServiceInfo");
    registerType<QmlLocatorFieldInfo>(uri, "LocatorFieldInfo");
}
