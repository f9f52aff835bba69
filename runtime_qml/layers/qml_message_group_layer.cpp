/*
 * Creates its own runtime layer, then calls `ownRtLayer` for it.
 */
#include "runtime_qml/layers/qml_message_group_layer.h"

QmlMessageGroupLayer::QmlMessageGroupLayer(QObject* parent)
    : QmlMessageGroupLayer(new VorlRuntimeQt::MessageGroupLayer, parent) {
    ownRtLayer();
}
