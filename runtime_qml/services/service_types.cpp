/*
 * Makes the classes that describe services known to QML under the module `uri`. Those passed to
 * `registerType` can be declared in QML, while those passed to `registerUncreatableType` can only
 * be named there and received from other objects. The texts are the names that QML documents use,
 * so a changed one breaks the documents that have it.
 */
#include "runtime_qml/services/service_types.h"

#include "runtime_qml/services/qml_feature_service_info.h"
#include "runtime_qml/services/qml_field.h"
#include "runtime_qml/services/qml_layer_info.h"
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
    // `tableId` and `tableName` are constant properties, so a binding would not notice if a script
    // filled a table of its own.
    registerUncreatableType<QmlTable>(uri, "Table");
    registerType<QmlFeatureServiceInfo>(uri, "FeatureServiceInfo");
    registerUncreatableType<QmlFeatureLayerInfo>(uri, "FeatureLayerInfo");
    registerUncreatableType<QmlSyncCapabilities>(uri, "SyncCapabilities");
    registerUncreatableType<QmlEditorTrackingInfo>(uri, "EditorTrackingInfo");
    // Can be created although its single properties have no setters: `json` is what fills it.
    registerType<QmlLayerRelationship>(uri, "LayerRelationship");
    registerType<QmlFeatureType>(uri, "FeatureType");
    registerType<QmlFeatureTemplate>(uri, "FeatureTemplate");
    registerType<QmlEditCapabilities>(uri, "EditCapabilities");
    registerType<QmlEditFieldsInfo>(uri, "EditFieldsInfo");
    registerType<QmlEditInfo>(uri, "EditInfo");
    registerType<QmlOwnershipBasedAccessControlForFeatures>(
        uri, "OwnershipBasedAccessControlForFeatures");
    registerType<QmlLayerInfo>(uri, "LayerInfo");
    registerType<QmlDynamicLayerInfo>(uri, "DynamicLayerInfo");
    registerType<QmlLayerTimeOptions>(uri, "LayerTimeOptions");
    registerType<QmlDrawingInfo>(uri, "DrawingInfo");
    registerType<QmlLabelingInfo>(uri, "LabelingInfo");
    // Registered without being creatable, so that a property of this type is known to QML; the two
    // sources below can be created.
    registerUncreatableType<QmlLayerSource>(uri, "LayerSource");
    registerType<QmlLayerDataSource>(uri, "LayerDataSource");
    registerType<QmlLayerMapSource>(uri, "LayerMapSource");
    registerUncreatableType<QmlDataSource>(uri, "DataSource");
    registerType<QmlJoinTableDataSource>(uri, "JoinTableDataSource");
    registerType<QmlQueryTableDataSource>(uri, "QueryTableDataSource");
    registerType<QmlTableDataSource>(uri, "TableDataSource");
    registerType<QmlTileInfo>(uri, "TileInfo");
    registerType<QmlLOD>(uri, "LOD");
    registerType<QmlTimeInfo>(uri, "TimeInfo");
    registerType<QmlTimeExtent>(uri, "TimeExtent");
    registerType<QmlTimeOptions>(uri, "TimeOptions");
    // Like LayerRelationship, it has no setter but that of `json`.
    registerType<QmlTimeReference>(uri, "TimeReference");
}
