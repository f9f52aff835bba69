#pragma once

#include "runtime_qt/layers/dynamic/dynamic_layer.h"
#include "runtime_qt/layers/wms/wms_layer_info.h"

namespace VorlRuntimeQt {

class Wms_dynamic_map_service_layer_impl;

// Shows the map of an OGC Web Map Service, in the version that the server answers with. What it
// tells about the service is known once it is Initialized.
class WmsDynamicMapServiceLayer : public DynamicLayer {
    Q_OBJECT

public:
    explicit WmsDynamicMapServiceLayer(QObject* parent = nullptr)
        : WmsDynamicMapServiceLayer(QString(), parent) {}
    explicit WmsDynamicMapServiceLayer(const QString& url, QObject* parent = nullptr)
        : WmsDynamicMapServiceLayer(url, true, parent) {}
    WmsDynamicMapServiceLayer(const QString& url, bool checkSupportedSRs, QObject* parent)
        : WmsDynamicMapServiceLayer(url, {}, checkSupportedSRs, {}, nullptr, parent) {}
    WmsDynamicMapServiceLayer(const QString& url, const SpatialReference& reference,
                              QObject* parent = nullptr)
        : WmsDynamicMapServiceLayer(url, reference, true, {}, nullptr, parent) {}
    WmsDynamicMapServiceLayer(const QString& url, const QStringList& layers,
                              QObject* parent = nullptr)
        : WmsDynamicMapServiceLayer(url, {}, true, layers, nullptr, parent) {}

    // `reference`, unless empty, is the layer's own in place of one of the server's. `layers` are
    // the `layerNames`.
    WmsDynamicMapServiceLayer(const QString& url, const SpatialReference& reference,
                              bool checkSupportedSRs, const QStringList& layers,
                              UserCredentials* credentials, QObject* parent = nullptr);

    QString version() const;
    QStringList supportedImageFormats() const;

    // Empty unless they are checked and the server names several; one that is unknown is empty.
    bool isCheckSupportedSRs() const;
    QList<SpatialReference> supportedSpatialReferences() const;

    // At first "image/png" and true.
    QString imageFormat() const;
    void setImageFormat(const QString& format);
    bool isTransparent() const;
    void setTransparent(bool transparent);

    // The root alone. The infos live until the layer is initialised anew or destroyed.
    QList<WmsLayerInfo*> layers() const;

    // The root or one of its direct sub-layers; else null.
    WmsLayerInfo* layer(const QString& name) const;

    // The names of the layers that are shown, the lowest first. A group stands for all below it,
    // and none for all that the server has.
    QStringList layerNames() const;
    void setLayerNames(const QStringList& names);

    // In the order of the tree. Hiding a group does not hide its members.
    QStringList visibleLayers() const;

private:
    Wms_dynamic_map_service_layer_impl& impl() const;
};

} // namespace VorlRuntimeQt
