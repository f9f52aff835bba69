/*
 * Makes the layer classes known to QML under the given module. Base and legend types go in as
 * uncreatable: QML can name them and read their properties, but not declare them. Most of the
 * others go through QmlLayerFactory, which pairs a runtime class with its wrapper under a
 * LayerType value.
 */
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

void registerLayerTypes(const char* uri) {
    using namespace PluginUtility;
    using namespace VorlRuntimeQt;
    using Factory = QmlLayerFactory;
    // Needed even though no script creates one, since properties that have these types can then be
    // used in QML.
    registerUncreatableType<QmlLayer>(uri, "Layer");
    registerUncreatableType<QmlLayerLegendInfo>(uri, "LayerLegendInfo");
    registerUncreatableType<QmlLegendItemInfo>(uri, "LegendItemInfo");
    registerUncreatableType<QmlGroupLayerBase>(uri, "GroupLayerBase");
    registerUncreatableType<QmlDynamicLayer>(uri, "DynamicLayer");
    // Passes neither a runtime class nor a LayerType, unlike the factory calls below, which pair
    // TiledMapServiceLayer with another wrapper.
    registerType<QmlTiledMapServiceLayer>(uri, "TiledMapServiceLayer");
    Factory::registerType<GraphicsLayer, QmlGraphicsLayer>(uri, LayerType::Graphics);
    Factory::registerType<GroupLayer, QmlGroupLayer>(uri, LayerType::Group);
    // Takes no module and no QML name, so this call ties the wrapper to its LayerType without
    // giving QML a type to declare.
    Factory::addWrapper<MessageGroupLayer, QmlMessageGroupLayer>(LayerType::MessageGroup);
    Factory::registerType<TiledMapServiceLayer, QmlKartixTiledMapServiceLayer>(
        uri, LayerType::KartixTiledMapService);
    Factory::registerType<OpenStreetMapLayer, QmlOpenStreetMapLayer>(uri, LayerType::OpenStreetMap);
    Factory::registerType<KartixLocalTiledLayer, QmlKartixLocalTiledLayer>(
        uri, LayerType::KartixLocalTiled);
    Factory::registerType<KartixDynamicMapServiceLayer, QmlKartixDynamicMapServiceLayer>(
        uri, LayerType::KartixDynamicMapService);
    Factory::registerType<KartixImageServiceLayer, QmlKartixImageServiceLayer>(
        uri, LayerType::KartixImageService);
    Factory::registerType<WmsDynamicMapServiceLayer, QmlWmsDynamicMapServiceLayer>(
        uri, LayerType::WmsDynamicMapService);
    Factory::registerType<FeatureLayer, QmlFeatureLayer>(uri, LayerType::Feature);
    Factory::registerType<KartixFeatureLayer, QmlKartixFeatureLayer>(
        uri, LayerType::KartixFeatureService);
}
