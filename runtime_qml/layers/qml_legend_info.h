#pragma once

#include "runtime_qml/base/script_references.h"
#include "runtime_qt/services/map_service/legend_info.h"

#include <QQmlListProperty>

// The QML type LegendItemInfo: a copy of one symbol of a legend, with its `label`.
class QmlLegendItemInfo : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString contentType READ contentType CONSTANT)
    Q_PROPERTY(QString label READ label CONSTANT)
    Q_PROPERTY(QVariant values READ values CONSTANT)
    Q_PROPERTY(QUrl image READ image CONSTANT)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    explicit QmlLegendItemInfo(const VorlRuntimeQt::LegendItemInfo& item, QObject* parent = nullptr)
        : QmlObject(parent), m_item(item) {}

    QString toJsonString() const override { return m_item.toJson(); }
    void setJson(const QVariantMap& json) override { m_item.fromVariantMap(json); }

    // The kind of the picture that the service has sent, such as "image/png".
    QString contentType() const { return m_item.contentType(); }
    QString label() const { return m_item.label(); }
    // The attribute values that the symbol stands for. Often there are none.
    QStringList values() const { return m_item.values(); }
    // The address of the symbol's picture, for an Image. If there is none, that gets the status
    // `Image.Error`. A large one is scaled down.
    QUrl image() const;

private:
    VorlRuntimeQt::LegendItemInfo m_item;
};

// The QML type LayerLegendInfo: a copy of the legend of one sub-layer, with its `layerId`,
// `layerName` and `layerType` as the service gives them.
class QmlLayerLegendInfo : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(int layerId READ layerId NOTIFY legendItemsChanged)
    Q_PROPERTY(QString layerName READ layerName NOTIFY legendItemsChanged)
    Q_PROPERTY(QString layerType READ layerType NOTIFY legendItemsChanged)
    Q_PROPERTY(double minScale READ minScale NOTIFY legendItemsChanged)
    Q_PROPERTY(double maxScale READ maxScale NOTIFY legendItemsChanged)
    Q_PROPERTY(
        QQmlListProperty<QmlLegendItemInfo> legendItems READ legendItems NOTIFY legendItemsChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    explicit QmlLayerLegendInfo(const VorlRuntimeQt::LayerLegendInfo& info,
                                QObject* parent = nullptr)
        : QmlObject(parent), m_info(info) {}

    QString toJsonString() const override { return m_info.toJson(); }
    void setJson(const QVariantMap& json) override;

    int layerId() const { return m_info.layerId(); }
    QString layerName() const { return m_info.layerName(); }
    QString layerType() const { return m_info.layerType(); }
    // The sub-layer is hidden when the map is zoomed out beyond 1 : `minScale`. 0 for no limit, NaN
    // if it is unknown.
    double minScale() const { return m_info.minScale(); }
    // The sub-layer is hidden when the map is zoomed in beyond 1 : `maxScale`. 0 for no limit, NaN
    // if it is unknown.
    double maxScale() const { return m_info.maxScale(); }
    // One for each symbol, in the service's order.
    QQmlListProperty<QmlLegendItemInfo> legendItems();

signals:
    void legendItemsChanged();

private:
    int legendItemCount() const { return m_items.size(); }
    QmlLegendItemInfo* legendItemAt(int index) {
        return m_wrappers.at(this, index, m_items[index]);
    }

    VorlRuntimeQt::LayerLegendInfo m_info;
    QList<VorlRuntimeQt::LegendItemInfo> m_items;
    KeptWrappers<QmlLegendItemInfo> m_wrappers;
};
