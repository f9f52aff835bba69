#include "runtime_qml/layers/layer_types.h"

#include "runtime_qml/layers/qml_dynamic_layer.h"
#include "runtime_qml/layers/qml_feature_layer.h"
#include "runtime_qml/layers/qml_graphics_layer.h"
#include "runtime_qml/layers/qml_group_layer.h"
#include "runtime_qml/layers/qml_kartix_dynamic_map_service_layer.h"
#include "runtime_qml/layers/qml_kartix_feature_layer.h"
#include "runtime_qml/layers/qml_kartix_local_tiled_layer.h"
#include "runtime_qml/layers/qml_layer_factory.h"
#include "runtime_qml/layers/qml_message_group_layer.h"
#include "runtime_qml/layers/qml_open_street_map_layer.h"
#include "utility_qt/plugin_utility.h"

namespace {

void announceLayers() {
    using namespace VorlRuntimeQt;
    using Factory = QmlLayerFactory;
    Factory::addWrapper<GraphicsLayer, QmlGraphicsLayer>(LayerType::Graphics);
    Factory::addWrapper<GroupLayer, QmlGroupLayer>(LayerType::Group);
    Factory::addWrapper<MessageGroupLayer, QmlMessageGroupLayer>(LayerType::MessageGroup);
    Factory::addWrapper<KartixLocalTiledLayer, QmlKartixLocalTiledLayer>(
        LayerType::KartixLocalTiled);
    Factory::addWrapper<TiledMapServiceLayer, QmlKartixTiledMapServiceLayer>(
        LayerType::KartixTiledMapService);
    Factory::addWrapper<OpenStreetMapLayer, QmlOpenStreetMapLayer>(LayerType::OpenStreetMap);
    Factory::addWrapper<KartixDynamicMapServiceLayer, QmlKartixDynamicMapServiceLayer>(
        LayerType::KartixDynamicMapService);
    Factory::addWrapper<KartixImageServiceLayer, QmlKartixImageServiceLayer>(
        LayerType::KartixImageService);
    Factory::addWrapper<WmsDynamicMapServiceLayer, QmlWmsDynamicMapServiceLayer>(
        LayerType::WmsDynamicMapService);
    Factory::addTypeName<QmlKartixDynamicMapServiceLayer>();
    Factory::addWrapper<FeatureLayer, QmlFeatureLayer>(LayerType::Feature);
    Factory::addTypeName<QmlFeatureLayer>();
    Factory::addWrapper<KartixFeatureLayer, QmlKartixFeatureLayer>(LayerType::KartixFeatureService);
    Factory::addTypeName<QmlKartixFeatureLayer>();
    Factory::addTypeName<QmlKartixImageServiceLayer>();
    Factory::addTypeName<QmlWmsDynamicMapServiceLayer>();
    Factory::addTypeName<QmlGraphicsLayer>();
    Factory::addTypeName<QmlGroupLayer>();
    Factory::addTypeName<QmlKartixLocalTiledLayer>();
    Factory::addTypeName<QmlKartixTiledMapServiceLayer>();
}

} // namespace

void registerLayerTypes(const char* uri) {
    using namespace PluginUtility;
    registerUncreatableType<QmlLayer>(uri, "Layer");
    registerUncreatableType<QmlLayerLegendInfo>(uri, "LayerLegendInfo");
    registerUncreatableType<QmlLegendItemInfo>(uri, "LegendItemInfo");
    registerType<QmlGraphicsLayer>(uri, "GraphicsLayer");
    registerUncreatableType<QmlGroupLayerBase>(uri, "GroupLayerBase");
    registerType<QmlGroupLayer>(uri, "GroupLayer");
    registerType<QmlTiledMapServiceLayer>(uri, "TiledMapServiceLayer");
    registerType<QmlKartixTiledMapServiceLayer>(uri, "KartixTiledMapServiceLayer");
    registerType<QmlOpenStreetMapLayer>(uri, "OpenStreetMapLayer");
    registerType<QmlKartixLocalTiledLayer>(uri, "KartixLocalTiledLayer");
    registerUncreatableType<QmlDynamicLayer>(uri, "DynamicLayer");
    registerType<QmlKartixDynamicMapServiceLayer>(uri, "KartixDynamicMapServiceLayer");
    registerType<QmlKartixImageServiceLayer>(uri, "KartixImageServiceLayer");
    registerType<QmlWmsDynamicMapServiceLayer>(uri, "WmsDynamicMapServiceLayer");
    registerType<QmlFeatureLayer>(uri, "FeatureLayer");
    registerType<QmlKartixFeatureLayer>(uri, "KartixFeatureLayer");
    announceLayers();
}
