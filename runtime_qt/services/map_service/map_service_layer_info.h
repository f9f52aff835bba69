#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/geometry/geometry.h"

#include <QHash>
#include <QVariant>

namespace VorlRuntimeQt {

// One sub-layer of a map service. It owns its children and its copy of the parent.
class MapServiceLayerInfo : public Object {
    Q_OBJECT

public:
    explicit MapServiceLayerInfo(QObject* parent = nullptr) : Object(parent) {}
    MapServiceLayerInfo(const QString& name, int layerId, bool visible, double minScale,
                        double maxScale, GeometryType geometryType, QObject* parent = nullptr);

    // Deep, and of this object's class.
    virtual MapServiceLayerInfo* clone(QObject* parent = nullptr) const;

    int layerId() const { return values_.id; }
    void setLayerId(int id) { values_.id = id; }
    QString url() const { return values_.url; }
    void setUrl(const QString& url) { values_.url = url; }
    GeometryType geometryType() const { return values_.geometryType; }

    // The setters of these four emit `propertyChanged`, changed or not. Scales are cut to integers.
    virtual QString name() const { return values_.name; }
    void setName(const QString& name);
    bool isVisible() const { return values_.visible; }
    void setVisible(bool visible);
    double minScale() const { return values_.minScale; }
    void setMinScale(double scale);
    double maxScale() const { return values_.maxScale; }
    void setMaxScale(double scale);

    // Takes the child over, and leaves its `parentLayer` alone. Null is ignored.
    void addLayer(MapServiceLayerInfo* child);

    // Keeps a copy. Nothing sets the parent by itself.
    void setParentLayer(const MapServiceLayerInfo* parent);
    MapServiceLayerInfo* parentLayer() const { return parentLayer_; }

    // Null for an index out of range.
    MapServiceLayerInfo* childLayer(int index) const { return children_.value(index); }
    // Of the first child with that layer's id, or -1.
    int childLayerIndex(const MapServiceLayerInfo* layer) const;

    QList<int> subLayerIds() const;
    QList<MapServiceLayerInfo*> subLayerInfosList() const { return children_; }
    QHash<int, MapServiceLayerInfo*> subLayerInfosHashById() const;
    QHash<QString, MapServiceLayerInfo*> subLayerInfosHashByName() const;

    QString toString() const;

signals:
    void propertyChanged(const QString& propertyName, const QVariant& oldValue,
                         const QVariant& newValue);

protected:
    // A deep copy, for the `clone` of derived classes.
    MapServiceLayerInfo(const MapServiceLayerInfo& other, QObject* parent);

private:
    struct Values {
        int id = -1;
        QString name;
        int minScale = 0;
        int maxScale = 0;
        bool visible = true;
        QString url;
        GeometryType geometryType = GeometryType::Geometry;
    } values_;
    MapServiceLayerInfo* parentLayer_ = nullptr;
    QList<MapServiceLayerInfo*> children_;
};

} // namespace VorlRuntimeQt
