#include "runtime_qml/position/position_types.h"

#include "runtime_qml/layers/qml_layer_factory.h"
#include "runtime_qml/position/qml_position_display.h"
#include "runtime_qml/position/qml_position_layer.h"
#include "utility_qt/plugin_utility.h"

void registerPositionTypes(const char* uri) {
    using namespace PluginUtility;
    registerUncreatableType<QmlPositionDisplay>(uri, "PositionDisplay");
    QmlLayerFactory::registerType<VorlRuntimeQt::PositionLayer, QmlPositionLayer>(
        uri, VorlRuntimeQt::LayerType::Position);
}
