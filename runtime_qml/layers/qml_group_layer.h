#pragma once

#include "runtime_qml/layers/qml_layer.h"
#include "runtime_qt/map/layers/group_layer.h"

class LayerChanges;

// The QML type GroupLayerBase: layers that are shown and faded as one. Its `minScale` is the
// smallest and its `maxScale` the largest of its layers', each of which shows within its own. Its
// full extent is that of them all.
class QmlGroupLayerBase : public QmlLayer {
    Q_OBJECT
    Q_CLASSINFO("DefaultProperty", "layers")
    Q_PROPERTY(QQmlListProperty<QmlLayer> layers READ layers NOTIFY layersChanged)
    Q_PROPERTY(double minScale READ minScale NOTIFY minScaleChanged)
    Q_PROPERTY(double maxScale READ maxScale NOTIFY maxScaleChanged)
    Q_PROPERTY(int size READ size NOTIFY layersChanged)
    Q_PROPERTY(int groupLayerId READ groupLayerId CONSTANT)

public:
    VorlRuntimeQt::GroupLayerBase* rtGroupLayerBase() const {
        return static_cast<VorlRuntimeQt::GroupLayerBase*>(rtLayer());
    }

    // The bottom one first. Layers may be declared inside the group.
    QQmlListProperty<QmlLayer> layers();
    // How many `layers` there are.
    int size() const { return rtGroupLayerBase()->size(); }
    // A number of the drawing's own, which no method takes. The `layerId` tells the group from
    // other layers.
    int groupLayerId() const { return rtGroupLayerBase()->groupLayerId(); }
    QmlEnvelope* fullExtent() const override;

    // Whether the layer lies directly in the group.
    Q_INVOKABLE bool contains(QmlLayer* layer) const;

    // Puts the layer on top of the others. Gives its index, or -1 if the group cannot take it, as
    // when it is on a map already.
    Q_INVOKABLE int add(QmlLayer* layer);
    // Puts the layer below the one that has this index, or on top if the index is the `size`. Any
    // other index raises an error.
    Q_INVOKABLE bool addLayerByIndex(QmlLayer* layer, int index);

    // Null if there is none.
    Q_INVOKABLE QmlLayer* layerByIndex(int index) const;
    // Null if there is none. The letter case of the name counts.
    Q_INVOKABLE QmlLayer* layerByName(const QString& layerName) const;

    // An index without a layer changes nothing.
    Q_INVOKABLE void removeLayerByIndex(int index);
    // All layers of that name go. The letter case counts.
    Q_INVOKABLE void removeLayerByName(const QString& layerName);
    // Leaves the group empty.
    Q_INVOKABLE void removeAllLayers();

signals:
    void layersChanged();

protected:
    QmlGroupLayerBase(VorlRuntimeQt::GroupLayerBase* group, QObject* parent);

    void childEvent(QChildEvent* event) override;

private:
    void welcome(QmlLayer& layer, const LayerChanges& changes);
    // Why the group has not taken the layer, which is as it was.
    void tellRefusal(const QmlLayer& layer);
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
