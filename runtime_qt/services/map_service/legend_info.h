#pragma once

#include <QImage>
#include <QStringList>
#include <QVariantMap>

namespace VorlRuntimeQt {

// One swatch of a legend.
class LegendItemInfo {
public:
    bool isEmpty() const;
    void clear() { *this = {}; }

    QString label() const { return label_; }
    QString imageUrl() const { return imageUrl_; }
    QString contentType() const { return contentType_; }
    // As the service has sent it.
    QByteArray imageData() const { return imageData_; }
    // Decoded anew for each call: a legend can have thousands of swatches, of which few are shown.
    QImage image() const;

    // The attribute values that the swatch stands for.
    QStringList values() const;

    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);

    // Without the members that are empty; the image always as PNG.
    QString toJson() const;
    QVariantMap toVariantMap() const;

private:
    QString contentType_;
    QString imageUrl_;
    QString label_;
    QVariantList values_;
    QByteArray imageData_;
};

// The legend of one sub-layer.
class LayerLegendInfo {
public:
    bool isEmpty() const;
    void clear() { *this = {}; }

    int layerId() const { return layerId_; }
    QString layerName() const { return layerName_; }
    QString layerType() const { return layerType_; }
    QString serviceUrl() const { return serviceUrl_; }
    QList<LegendItemInfo> legendItemInfos() const { return items_; }
    double minScale() const { return minScale_; }
    double maxScale() const { return maxScale_; }

    // Empty items are dropped.
    void fromJson(const QString& json, const QString& serviceUrl);
    void fromVariantMap(const QVariantMap& json, const QString& serviceUrl);
    QString toJson() const;

private:
    int layerId_ = -1;
    QString layerName_;
    QString layerType_;
    QList<LegendItemInfo> items_;
    double maxScale_ = qQNaN();
    double minScale_ = qQNaN();
    QString serviceUrl_;
};

// The legends of all sub-layers of a service, as its "legend" resource gives them.
class LayerLegendInfoCollection {
public:
    bool isEmpty() const { return legends_.isEmpty(); }
    void clear() { legends_.clear(); }

    QList<LayerLegendInfo> layerLegendInfos() const { return legends_; }

    // An empty one for an unknown id.
    LayerLegendInfo layerLegendInfo(int layerId) const;

    void fromJson(const QString& json, const QString& serviceUrl);
    void fromVariantMap(const QVariantMap& json, const QString& serviceUrl);

private:
    QList<LayerLegendInfo> legends_;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::LegendItemInfo)
Q_DECLARE_METATYPE(VorlRuntimeQt::LayerLegendInfo)
Q_DECLARE_METATYPE(VorlRuntimeQt::LayerLegendInfoCollection)
