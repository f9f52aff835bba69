#pragma once

#include "runtime_qt/geometry/envelope.h"
#include "runtime_qt/services/map_service/map_service_layer_info.h"

namespace VorlRuntimeQt {

// One layer of a WMS server. Whether it is visible decides whether it is asked for.
class WmsLayerInfo : public MapServiceLayerInfo {
    Q_OBJECT

public:
    struct Details {
        QString title;
        QString legendURL;
        Envelope extent;
        QList<QPointer<WmsLayerInfo>> subLayers;
    };

    explicit WmsLayerInfo(QObject* parent = nullptr)
        : WmsLayerInfo(QString(), -1, false, {}, parent) {}
    WmsLayerInfo(const QString& name, int layerId, bool visible, Details details, QObject* parent)
        : MapServiceLayerInfo(name, layerId, visible, 0, 0, GeometryType::Geometry, parent),
          details_(std::move(details)) {}

    // The sub-layers are shared, not copied.
    WmsLayerInfo* clone(QObject* parent = nullptr) const override {
        return new WmsLayerInfo(*this, parent);
    }

    QString title() const { return details_.title; }
    QString legendURL() const { return details_.legendURL; }
    Envelope extent() const { return details_.extent; }
    SpatialReference spatialReference() const { return details_.extent.spatialReference(); }

    // The direct ones, which belong to the WMS layer. Null for a name that none has.
    QList<WmsLayerInfo*> subLayers() const {
        QList<WmsLayerInfo*> living(details_.subLayers.begin(), details_.subLayers.end());
        living.removeAll(nullptr);
        return living;
    }
    WmsLayerInfo* subLayer(const QString& name) const {
        for (WmsLayerInfo* info : subLayers()) {
            if (info->name() == name)
                return info;
        }
        return nullptr;
    }

private:
    WmsLayerInfo(const WmsLayerInfo& other, QObject* parent)
        : MapServiceLayerInfo(other, parent), details_(other.details_) {}

    Details details_;
};

} // namespace VorlRuntimeQt
