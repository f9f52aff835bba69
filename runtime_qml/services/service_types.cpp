#include "runtime_qml/services/service_types.h"

#include "runtime_qml/services/qml_field.h"
#include "runtime_qml/services/qml_map_service_info.h"
#include "runtime_qml/services/qml_tile_info.h"
#include "runtime_qml/services/qml_time_info.h"
#include "utility_qt/plugin_utility.h"

void registerServiceTypes(const char* uri) {
    using namespace PluginUtility;
    registerType<QmlField>(uri, "Field");
    registerUncreatableType<QmlDomain>(uri, "Domain");
    registerType<QmlCodedValueDomain>(uri, "CodedValueDomain");
    registerType<QmlRangeDomain>(uri, "RangeDomain");
    registerType<QmlInheritedDomain>(uri, "InheritedDomain");
    registerType<QmlMapServiceInfo>(uri, "MapServiceInfo");
    registerType<QmlMapServiceLayerInfo>(uri, "MapServiceLayerInfo");
    registerUncreatableType<QmlTable>(uri, "Table");
    registerType<QmlTileInfo>(uri, "TileInfo");
    registerType<QmlLOD>(uri, "LOD");
    registerType<QmlTimeInfo>(uri, "TimeInfo");
    registerType<QmlTimeExtent>(uri, "TimeExtent");
    registerType<QmlTimeOptions>(uri, "TimeOptions");
    registerType<QmlTimeReference>(uri, "TimeReference");
}
