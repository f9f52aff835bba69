#pragma once

#include "runtime_qml/base/page_completion.h"
#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/images/qml_image_source.h"
#include "runtime_qml/layers/qml_legend_info.h"
#include "runtime_qml/symbols/qml_renderer.h"
#include "runtime_qt/map/layers/layer.h"
#include "utility_qt/number_list.h"

#include <QJSValue>

#include <functional>

class QmlMap;

// The QML type Layer: what all layers share.
//
// A runtime layer has at most one QmlLayer, which never outlives it. A concrete kind has three
// constructors, and is announced to QmlLayerFactory:
//
//     QmlSome(Some* layer, QObject* parent) : QmlLayer(layer, parent) {}
//     explicit QmlSome(QObject* parent = nullptr) : QmlSome(new Some, parent) { ownRtLayer(); }
//     QmlSome(const QVariantMap& json, QObject* parent) : QmlSome(parent) {
//         initializeProperties(json);
//     }
class QmlLayer : public QmlObject, public QmlImageSource {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::LayerType layerType READ layerType CONSTANT)
    Q_PROPERTY(QString layerTypeString READ layerTypeString CONSTANT)
    // Why the layer shows nothing: its initialization has failed, it has another spatial reference
    // than the map, its service refuses the picture or the features of this view, or the device has
    // no room for them. Empty when all is well.
    Q_PROPERTY(QString error READ errorText NOTIFY errorChanged)
    Q_PROPERTY(int layerId READ layerId NOTIFY layerIdChanged)
    Q_PROPERTY(QmlEnums::LayerStatus status READ status NOTIFY statusChanged)
    Q_PROPERTY(QString statusString READ statusString NOTIFY statusChanged)
    // By this name the map finds the layer. A service's layer may bring its own.
    QML_PROPERTY(QString, name, setName, *m_layer)
    // What the layer shows, in words. A service's layer brings its own.
    QML_PROPERTY(QString, description, setDescription, *m_layer)
    // Whom the data belongs to. A service's layer brings its own.
    QML_PROPERTY(QString, copyrightText, setCopyrightText, *m_layer)
    Q_PROPERTY(double opacity READ opacity WRITE setOpacity NOTIFY opacityChanged)
    // True at first. A hidden layer stays in its map.
    QML_PROPERTY(bool, visible, setVisible, *m_layer)
    Q_PROPERTY(double minScale READ minScale WRITE setMinScale NOTIFY minScaleChanged)
    Q_PROPERTY(double maxScale READ maxScale WRITE setMaxScale NOTIFY maxScaleChanged)
    Q_PROPERTY(double resolution READ resolution NOTIFY extentChanged)
    Q_PROPERTY(double progress READ progress NOTIFY progressChanged)
    // Whether something that the map would show is missing, because no answer came, the service is
    // out of order or the device's disk is full. The layer asks again by itself, also for its
    // description after it has failed.
    Q_PROPERTY(bool waitingForNetwork READ isWaitingForNetwork NOTIFY waitingForNetworkChanged)
    Q_PROPERTY(QVariant resolutionList READ resolutionList NOTIFY statusChanged)
    // What the whole service offers, in words.
    QML_PROPERTY(QString, serviceDescription, setServiceDescription, *m_layer)
    Q_PROPERTY(QString url READ url NOTIFY urlChanged)
    Q_PROPERTY(QmlEnvelope* extent READ extent NOTIFY extentChanged)
    Q_PROPERTY(QmlEnvelope* fullExtent READ fullExtent NOTIFY statusChanged)
    Q_PROPERTY(
        QmlSpatialReference* spatialReference READ spatialReference NOTIFY spatialReferenceChanged)
    Q_PROPERTY(QmlSpatialReference* defaultSpatialReference READ defaultSpatialReference NOTIFY
                   statusChanged)
    Q_PROPERTY(QmlMap* map READ map NOTIFY mapChanged)
    Q_PROPERTY(QUrl thumbnail READ thumbnail WRITE setThumbnail NOTIFY thumbnailUrlChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    Q_PROPERTY(QQmlListProperty<QmlLayerLegendInfo> legend READ legend NOTIFY legendChanged)

public:
    static constexpr WrapperCaching wrapperCaching = WrapperCachingEnabled;

    ~QmlLayer() override { unregisterImageSource(); }

    void componentComplete() override;

    // Never null, but some kinds exchange it: don't keep it.
    VorlRuntimeQt::Layer* rtLayer() const { return m_layer; }
    static bool isInMapOrGroup(const QmlLayer& layer) {
        return layer.m_layer->map() || layer.m_layer->group();
    }
    // Also one that has left them again: nobody has forgotten to add it.
    static bool wasAdded(const QmlLayer& layer) {
        return layer.m_wasAdded || isInMapOrGroup(layer);
    }
    QObject* rtObject() const override { return m_layer; }

    // For a map or a group that has taken the layer: owns it from now on, unless it is declared
    // elsewhere or was made with another parent. QML takes all children of an object for gone as
    // soon as that begins to go, so none could be handed back then.
    void joinHolder(QObject& holder);

    // Which kind of layer it is.
    QmlEnums::LayerType layerType() const {
        using VorlRuntimeQt::LayerType;
        return enumCast<QmlEnums::LayerType, LayerType::MessageGroup>(m_layer->layerType());
    }
    // The name of the `layerType`, such as "LayerTypeGraphics".
    QString layerTypeString() const;
    bool isLayerType(VorlRuntimeQt::LayerType type) const { return m_layer->layerType() == type; }
    // A number that no other layer of the running application has.
    int layerId() const { return m_layer->layerId(); }
    // The address of the layer's service. Empty for a layer without one.
    QString url() const { return m_layer->url(); }

    // Prepares the layer, which asks its service for a description if it has one. `status` tells of
    // the outcome. The map does this for its layers. One that has failed is tried again.
    Q_INVOKABLE void initialize();
    // A layer that leaves its map is uninitialized again, and can be added anew.
    QmlEnums::LayerStatus status() const {
        return enumCast<QmlEnums::LayerStatus>(m_layer->status());
    }
    // The name of the `status`, such as "LayerStatusInitialized".
    QString statusString() const;
    QString errorText() const { return m_error; }
    // How much of what the layer is fetching has come, from 0 to 1.
    double progress() const { return m_layer->progress() / 100.0; }
    bool isWaitingForNetwork() const { return m_layer->isWaitingForNetwork(); }

    // With whose rights the service is asked. A layer that has failed tries again with them; one
    // that is initializing or initialized refuses others, and raises an error. Null takes them away
    // at any time.
    QmlUserCredentials* credentials() const;
    void setCredentials(QmlUserCredentials* credentials);

    // From 0, which is invisible, to 1.
    double opacity() const { return shortDecimal(float(m_layer->opacity())); }
    void setOpacity(double value);

    // The layer is hidden when the map is zoomed out beyond 1 : `minScale`. 0 for no limit. What is
    // written wins over the service's own.
    double minScale() const { return m_layer->minScale(); }
    void setMinScale(double scale);
    // The layer is hidden when the map is zoomed in beyond 1 : `maxScale`. 0 for no limit. What is
    // written wins over the service's own.
    double maxScale() const { return m_layer->maxScale(); }
    void setMaxScale(double scale);

    // The resolution of the map: map units per pixel.
    double resolution() const { return m_layer->resolution(); }
    // The map units per pixel of each level of the tiles that the layer or its service has. Empty
    // without any.
    NumberList<double> resolutionList() const { return m_layer->resolutionList(); }
    // What the map shows. Empty while the layer is on none.
    QmlEnvelope* extent() const;
    // The area that the layer's data covers.
    virtual QmlEnvelope* fullExtent() const;
    // In which the layer is drawn: the map's, once that is ready.
    QmlSpatialReference* spatialReference() const;
    // The spatial reference of the layer's data.
    QmlSpatialReference* defaultSpatialReference() const;

    // A small picture of the layer, under an address that an Image can show. To set another, write
    // the address of a file or a resource.
    QUrl thumbnail();
    void setThumbnail(const QUrl& url);
    QImage requestImage(const QString& id, QSize* size, const QSize& requestedSize) override;

    // The symbols of a map service, a WMS or a tile cache, in one entry for each sub-layer; until
    // there are any, a read may wait for the service. Other layers have none: see a feature layer's
    // `renderer`.
    QQmlListProperty<QmlLayerLegendInfo> legend();

    // The map has a spatial reference now.
    virtual void onMapReady() {}

    // The item that shows the layer, or null.
    QmlMap* map() const;

    // Within the map's own layers. False if it is not one of them, or at that end already.
    bool move(QmlEnums::MoveOperation operation);
    // Changes places with the next layer above. False if the layer is the top one, or in a group.
    Q_INVOKABLE bool moveUp() { return move(QmlEnums::MoveOperationUp); }
    // Changes places with the next layer below. False if the layer is the bottom one, or in a
    // group.
    Q_INVOKABLE bool moveDown() { return move(QmlEnums::MoveOperationDown); }
    // Puts the layer above all others of its map. False if it is there already, or in a group.
    Q_INVOKABLE bool moveToTop() { return move(QmlEnums::MoveOperationToTop); }
    // Puts the layer below all others of its map. False if it is there already, or in a group.
    Q_INVOKABLE bool moveToBottom() { return move(QmlEnums::MoveOperationToBottom); }

signals:
    void minScaleChanged();
    void maxScaleChanged();
    void progressChanged();
    void waitingForNetworkChanged();
    void statusChanged();
    void errorChanged();
    void mapChanged();
    // Whenever the map tells of its own.
    void extentChanged();
    void spatialReferenceChanged();
    void layerIdChanged();
    void urlChanged();
    void opacityChanged();
    // The `thumbnail` is another picture.
    void thumbnailUrlChanged();
    void credentialsChanged();
    void legendChanged();

protected:
    // `layer` is not null, and stays its owner's.
    QmlLayer(VorlRuntimeQt::Layer* layer, QObject* parent);

    // For the constructor that has made the runtime layer: it goes with the wrapper.
    void ownRtLayer();

    // For a kind whose runtime layer is bound to its source: `layer` is new, and the caller has
    // given it the settings of that kind. It gets those of all layers, this wrapper and its
    // connections, and the former's place in a map or group. That is deleted later if it is the
    // wrapper's own.
    void exchangeRtLayer(VorlRuntimeQt::Layer* layer);

    // As `VorlRuntimeQt::Layer::changeSource`.
    void changeSource(const std::function<void()>& change);

    // Whether a setting that the layer takes when it begins may still change. If it `hasBegun`,
    // that is so only as long as its page is being completed. Afterwards it raises the error
    // `refusal`.
    bool acceptsStart(bool hasBegun, const QString& refusal);
    // For such a setting that is the runtime layer's own: runs `change`, and has a layer that has
    // begun begin anew. False if it is too late, which raises an error that names the setting.
    bool changeStart(const QString& setting, const std::function<void()>& change);

    // Passes on what the runtime layer tells. Connecting twice does no harm. The constructor has
    // connected the signals of this class.
    virtual void connectSignals();
    // Ends all that, whichever class has connected it.
    void disconnectSignals();

    // Applies the keys that the JSON of any layer may have.
    virtual void initializeProperties(const QVariantMap& properties);

    // The `renderer` of the kinds that have one.
    QmlRenderer* lendRenderer(VorlRuntimeQt::Renderer* renderer) const;
    // Its setter. Without one, `layer`, which is the runtime's, uses its own.
    template <class Layer, class Owner>
    void changeRenderer(Layer& layer, QmlRenderer* renderer, void (Owner::*changed)()) {
        const auto* const former = layer.renderer();
        if (!renderer) {
            setPropertyNullWarning("renderer");
            layer.clearRenderer();
        } else if (succeeds([&] { layer.setRenderer(renderer->rtRenderer()); },
                            QmlEnums::CategoryProperty)) {
            // `renderer` gives this very wrapper, whose signals tell of every change.
            m_renderer.at(
                this, 0, [&](const QmlRenderer& kept) { return &kept == renderer; },
                [&] { return renderer; });
        }
        if (layer.renderer() != former)
            emit(static_cast<Owner*>(this)->*changed)();
    }

    void setError(const QString& text);

    // Emits these, until a receiver has deleted the layer.
    void tell(std::initializer_list<void (QmlLayer::*)()> changes);

    virtual void onLayerCreateComplete();
    void onLayerCreateError(const QString& text);
    void onPictureError(const QString& reason);

private:
    void endWithRtLayer();
    void followMap();
    void updateThumbnail();
    int legendCount() const { return m_legend.size(); }
    QmlLayerLegendInfo* legendAt(int index);

    VorlRuntimeQt::Layer* m_layer;
    PageCompletion m_page{this};
    QPointer<QObject> m_followedMap;
    QString m_pictureError;
    bool m_wasAdded = false;
    QString m_error;
    QJSValue m_credentials; // keeps the collector from those that a script has made
    QList<VorlRuntimeQt::LayerLegendInfo> m_legend;
    KeptWrappers<QmlLayerLegendInfo> m_legendWrappers;
    mutable KeptWrappers<QmlRenderer> m_renderer; // whose lists may be the models of views
    QImage m_thumbnail; // for the image-loading thread, which must not touch the layer
};
