#pragma once

#include "runtime_qml/map/qml_map.h"

// The entry of one layer in a QmlMapLegend.
class QmlMapLegendItem : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QmlLayer* layer READ layer CONSTANT)
    Q_PROPERTY(QString section READ section CONSTANT)

public:
    explicit QmlMapLegendItem(QmlLayer* layer, QObject* parent = nullptr)
        : QmlObject(parent), m_layer(layer) {}

    // Null once it is deleted.
    QmlLayer* layer() const { return m_layer; }
    // Layers are not sorted into sections.
    QString section() const { return {}; }

private:
    const QPointer<QmlLayer> m_layer;
};

// One entry for each layer of a map, the bottom one first. For host code: it is no QML type.
class QmlMapLegend : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QmlMap* map READ map WRITE setMap NOTIFY mapChanged)
    Q_PROPERTY(QQmlListProperty<QmlMapLegendItem> items READ items NOTIFY itemsChanged)

public:
    explicit QmlMapLegend(QObject* parent = nullptr) : QmlObject(parent) {}

    QmlMap* map() const { return m_map; }
    void setMap(QmlMap* map);

    // The entries are deleted soon after the map's layers change.
    QQmlListProperty<QmlMapLegendItem> items();

signals:
    void mapChanged();
    void itemsChanged();

private:
    int itemCount() const { return m_items.size(); }
    QmlMapLegendItem* itemAt(int index) const { return m_items[index]; }
    void onLayersChanged();
    void discardItems();

    QPointer<QmlMap> m_map;
    QList<QmlMapLegendItem*> m_items;
};
