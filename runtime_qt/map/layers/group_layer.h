#pragma once

#include "runtime_qt/map/layers/layer.h"

namespace VorlRuntimeQt {

class Group_layer_base_impl;
class Group_layer_impl;

// A layer that consists of other layers, the bottom one first, which are shown and faded as one.
// They stay the caller's, and stay in the group when that leaves its map.
//
// `initialize` initializes them all. The group is Initialized when the last of those that were
// Uninitialized or Errored has completed, and Errored as soon as one of those fails; if there are
// none, it stays as it is. A layer that is added later is the caller's to initialize.
class GroupLayerBase : public Layer {
    Q_OBJECT

public:
    explicit GroupLayerBase(QObject* parent = nullptr);
    GroupLayerBase(Group_layer_base_impl* impl, QObject* parent);

    // On top. Returns the index, or -1 for a layer that the group cannot take: null, one that it
    // holds already or that is on a map, one that has left a map and not been initialized since.
    int add(Layer* layer);
    void addAll(const QList<Layer*>& layers);

    // Below the layer at `index`. Throws the core's Invalid_argument_exception if there is none,
    // and for a group that would contain itself.
    bool addLayerAt(Layer* layer, int index);

    // These do nothing where there is no such layer. Names match exactly; all of the name go.
    void remove(int index);
    void remove(const QString& name);
    void removeAllLayers();

    int size() const { return getLayers().size(); }
    bool contains(Layer* layer) const { return getLayers().contains(layer); }
    QList<Layer*> getLayers() const;

    // Null if there is none.
    Layer* get(int index) const { return getLayers().value(index); }
    Layer* getLayer(const QString& name) const;

    // The core layer's id.
    int groupLayerId() const;

    // The extent of all its layers, in the default spatial reference.
    Envelope fullExtent() const;

    // A group has no use for either.
    void init(bool visible, const QList<int>& ids, const QString& name, float opacity);
    void initializeNativeLayer();

private:
    Group_layer_base_impl& group() const;
};

// The group that applications make.
class GroupLayer : public GroupLayerBase {
    Q_OBJECT

public:
    explicit GroupLayer(QObject* parent = nullptr);
    GroupLayer(Group_layer_impl* impl, QObject* parent);
};

} // namespace VorlRuntimeQt
