#pragma once

#include "runtime_qml/layers/qml_layer.h"
#include "runtime_qt/map/layers/group_layer.h"

// The QML type GroupLayerBase: layers that are shown and faded as one, the bottom one first. Its
// scale range and its full extent are those of its layers.
class QmlGroupLayerBase : public QmlLayer {
    Q_OBJECT
    Q_CLASSINFO("DefaultProperty", "layers")
    Q_PROPERTY(QQmlListProperty<QmlLayer> layers READ layers NOTIFY layersChanged)
    Q_PROPERTY(double minScale READ minScale)
    Q_PROPERTY(double maxScale READ maxScale)
    Q_PROPERTY(int size READ size NOTIFY layersChanged)
    Q_PROPERTY(int groupLayerId READ groupLayerId)

public:
    VorlRuntimeQt::GroupLayerBase* rtGroupLayerBase() const {
        return static_cast<VorlRuntimeQt::GroupLayerBase*>(rtLayer());
    }

    QQmlListProperty<QmlLayer> layers();
    int size() const { return rtGroupLayerBase()->size(); }
    int groupLayerId() const { return rtGroupLayerBase()->groupLayerId(); }
    QmlEnvelope* fullExtent() const override;

    Q_INVOKABLE bool contains(QmlLayer* layer) const;

    // On top. Gives the index, or -1 if the group cannot take the layer.
    Q_INVOKABLE int add(QmlLayer* layer);
    // An index outside 0 to the size raises an error.
    Q_INVOKABLE bool addLayerByIndex(QmlLayer* layer, int index);

    // Null if there is none. Names match exactly.
    Q_INVOKABLE QmlLayer* layerByIndex(int index) const;
    Q_INVOKABLE QmlLayer* layerByName(const QString& layerName) const;

    Q_INVOKABLE void removeLayerByIndex(int index);
    // All of that name.
    Q_INVOKABLE void removeLayerByName(const QString& layerName);
    Q_INVOKABLE void removeAllLayers();

signals:
    void layersChanged();

protected:
    QmlGroupLayerBase(VorlRuntimeQt::GroupLayerBase* group, QObject* parent)
        : QmlLayer(group, parent) {}

    // While the group is on no map, it takes a layer without a parent itself: the script's
    // collector would delete it.
    void setLayerParentToMap(QmlLayer* layer);
};

// A group of layers that the app puts together.
class QmlGroupLayer : public QmlGroupLayerBase {
    Q_OBJECT

public:
    explicit QmlGroupLayer(QObject* parent = nullptr);
    QmlGroupLayer(VorlRuntimeQt::GroupLayer* group, QObject* parent)
        : QmlGroupLayerBase(group, parent) {}
    // The JSON carries no layers.
    QmlGroupLayer(const QVariantMap& json, QObject* parent);
};
