#pragma once

#include "runtime_qml/layers/qml_group_layer.h"
#include "runtime_qt/layers/military/message_group_layer.h"

// A message group layer holds the military symbols that the host program has put on the map. An app
// finds it among the map's layers, and cannot make one.
class QmlMessageGroupLayer : public QmlGroupLayerBase {
    Q_OBJECT

public:
    enum DictionaryType { Mil2525C = 0, App6B = 1 };
    Q_ENUM(DictionaryType)

    explicit QmlMessageGroupLayer(QObject* parent = nullptr);
    QmlMessageGroupLayer(VorlRuntimeQt::MessageGroupLayer* group, QObject* parent)
        : QmlGroupLayerBase(group, parent) {}

    VorlRuntimeQt::MessageGroupLayer* rtMessageGroupLayer() const {
        return static_cast<VorlRuntimeQt::MessageGroupLayer*>(rtLayer());
    }
};
