#pragma once

#include "runtime_qml/layers/qml_layer.h"
#include "runtime_qt/layers/dynamic/kartix_image_service_layer.h"
#include "runtime_qt/layers/wms/wms_dynamic_map_service_layer.h"

// The QML type DynamicLayer: the base of the layers whose picture a server draws for each view. Its
// `brightness`, `contrast` and `gamma` go from -100 to 100. 0, as at first, changes nothing, and
// other numbers are ignored.
class QmlDynamicLayer : public QmlLayer {
    Q_OBJECT
    // The service's address. A layer without one waits for it, and another one starts it afresh.
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(float brightness READ brightness WRITE setBrightness NOTIFY brightnessChanged)
    Q_PROPERTY(float contrast READ contrast WRITE setContrast NOTIFY contrastChanged)
    Q_PROPERTY(float gamma READ gamma WRITE setGamma NOTIFY gammaChanged)

public:
    VorlRuntimeQt::DynamicLayer* rtDynamicLayer() const {
        return static_cast<VorlRuntimeQt::DynamicLayer*>(rtLayer());
    }

    // A layer without one waits for it, and another one starts it afresh.
    void setUrl(const QString& url);

    float brightness() const { return rtDynamicLayer()->brightness(); }
    void setBrightness(float value);
    float contrast() const { return rtDynamicLayer()->contrast(); }
    void setContrast(float value);
    float gamma() const { return rtDynamicLayer()->gamma(); }
    void setGamma(float value);

    // Asks the server for a new picture of the present view.
    Q_INVOKABLE void refresh() { rtDynamicLayer()->refresh(); }

signals:
    void urlChanged();
    void brightnessChanged();
    void contrastChanged();
    void gammaChanged();

protected:
    QmlDynamicLayer(VorlRuntimeQt::DynamicLayer* layer, QObject* parent)
        : QmlLayer(layer, parent) {}

    void initializeProperties(const QVariantMap& properties) override;
};

// Shows the pictures of an image service.
class QmlKartixImageServiceLayer : public QmlDynamicLayer {
    Q_OBJECT

public:
    QmlKartixImageServiceLayer(VorlRuntimeQt::KartixImageServiceLayer* layer, QObject* parent)
        : QmlDynamicLayer(layer, parent) {}
    explicit QmlKartixImageServiceLayer(QObject* parent = nullptr)
        : QmlKartixImageServiceLayer(new VorlRuntimeQt::KartixImageServiceLayer, parent) {
        ownRtLayer();
    }
    QmlKartixImageServiceLayer(const QVariantMap& json, QObject* parent)
        : QmlKartixImageServiceLayer(parent) {
        initializeProperties(json);
    }
};

// Shows the pictures of a Web Map Service.
class QmlWmsDynamicMapServiceLayer : public QmlDynamicLayer {
    Q_OBJECT
    Q_PROPERTY(QStringList layerNames READ layerNames WRITE setLayerNames NOTIFY layerNamesChanged)

public:
    QmlWmsDynamicMapServiceLayer(VorlRuntimeQt::WmsDynamicMapServiceLayer* layer, QObject* parent)
        : QmlDynamicLayer(layer, parent) {}
    explicit QmlWmsDynamicMapServiceLayer(QObject* parent = nullptr)
        : QmlWmsDynamicMapServiceLayer(new VorlRuntimeQt::WmsDynamicMapServiceLayer, parent) {
        ownRtLayer();
    }
    QmlWmsDynamicMapServiceLayer(const QVariantMap& json, QObject* parent)
        : QmlWmsDynamicMapServiceLayer(parent) {
        initializeProperties(json);
    }

    // The names of the server's layers that are shown, the lowest first. An empty list means all,
    // which some servers refuse if they have many.
    QStringList layerNames() const { return rtWmsLayer()->layerNames(); }
    void setLayerNames(const QStringList& names) {
        change(*rtWmsLayer(), &VorlRuntimeQt::WmsDynamicMapServiceLayer::layerNames,
               &VorlRuntimeQt::WmsDynamicMapServiceLayer::setLayerNames, names,
               &QmlWmsDynamicMapServiceLayer::layerNamesChanged);
    }

signals:
    void layerNamesChanged();

private:
    VorlRuntimeQt::WmsDynamicMapServiceLayer* rtWmsLayer() const {
        return static_cast<VorlRuntimeQt::WmsDynamicMapServiceLayer*>(rtLayer());
    }
};
