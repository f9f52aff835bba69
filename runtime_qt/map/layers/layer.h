#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/geometry/envelope.h"
#include "runtime_qt/services/map_service/legend_info.h"

#include <QImage>

#include <functional>

namespace VorlRuntimeQt {

class GroupLayerBase;
class Layer_impl;
class Map;
class UserCredentials;

enum class LayerStatus { Errored = 0, Initializing = 1, Initialized = 2, Uninitialized = 3 };

enum class LayerType {
    NoType = 0,
    KartixLocalTiled = 1,
    KartixTiledMapService = 2, // the application's own tiled layers too
    KartixDynamicMapService = 3,
    KartixFeatureService = 4,
    Feature = 5,
    KartixImageService = 6,
    Graphics = 7,
    Group = 8,
    MessageGroup = 9,
    WmsDynamicMapService = 10,
    Position = 13,
    OpenStreetMap = 14,
};

// Something that a map shows. Used on the thread that made it; a map never owns its layers.
//
// A layer starts Uninitialized. `initialize`, which a map calls when it takes the layer, ends
// sooner or later in `layerCreateComplete` or `layerCreateError`. A layer that leaves its map is
// Uninitialized again, keeps what the application has set, and can be added anew.
class Layer : public Object {
    Q_OBJECT

public:
    // Without an implementation: it takes no value, and no map takes it.
    explicit Layer(QObject* parent = nullptr);
    // Owns `impl`.
    Layer(Layer_impl* impl, QObject* parent);
    // Leaves its map or group.
    ~Layer() override;

    // Unique in the process.
    int layerId() const;
    LayerType layerType() const;
    int type() const { return static_cast<int>(layerType()); }

    // The map that shows it, directly or in a group; may be null.
    Map* map() const;
    void setMap(Map* map);
    // The group that holds it directly; may be null.
    GroupLayerBase* group() const;

    virtual void initialize();
    // Starts over with these credentials, unless the layer is Initialized.
    void reinitialize(UserCredentials* credentials);
    // Runs `change`, which gives the layer another source, while it is off its map or group. One
    // that had begun with the former source then begins anew in the same place.
    void changeSource(const std::function<void()>& change);
    LayerStatus status() const;
    bool isReady() const { return status() == LayerStatus::Initialized; }
    // The percentage that `layerProgress` told last.
    int progress() const;
    // Whether something that the map would show is missing for want of the network. The layer goes
    // on asking for it.
    bool isWaitingForNetwork() const;

    virtual QString url() const;

    // The credentials stay the caller's. Ignored unless the layer is Uninitialized or Errored.
    UserCredentials* credentials() const;
    void setCredentials(UserCredentials* credentials);

    QString name() const;
    void setName(const QString& name);
    QString copyrightText() const;
    void setCopyrightText(const QString& text);
    QString description() const;
    void setDescription(const QString& text);
    QString serviceDescription() const;
    void setServiceDescription(const QString& text);
    virtual QImage thumbnail() const;
    virtual void setThumbnail(const QImage& image);

    // May wait for the service in a local event loop, during which the layer can be deleted. Empty
    // if there is none or the request has failed.
    virtual LayerLegendInfoCollection legend();

    bool visible() const;
    void setVisible(bool visible);
    double opacity() const;
    void setOpacity(double opacity);

    // Denominators; 0 is no limit. One that is set here wins over the service's.
    virtual double maxScale() const;
    virtual void setMaxScale(const double& scale);
    virtual double minScale() const;
    virtual void setMinScale(const double& scale);

    // The spatial reference of the data.
    virtual SpatialReference defaultSpatialReference() const;
    void setDefaultSpatialReference(const SpatialReference& reference);
    // The spatial reference in which the layer is drawn: the map's, once that is ready.
    SpatialReference spatialReference() const;

    // These two are the map's.
    Envelope extent() const;
    virtual double resolution() const;

    Envelope fullExtent() const;
    void setFullExtent(const Envelope& extent);
    Envelope initialExtent() const;
    void setInitialExtent(const Envelope& extent);

    // Map units per pixel of each level of a tiled layer.
    QList<double> resolutionList() const;

    Layer_impl* getImpl() const { return impl_; }

signals:
    void layerProgress(int progress);
    void layerCreateComplete();
    void layerCreateError(const QString& error);
    void waitingForNetworkChanged();
    // Why the layer shows nothing while it stays in order: its service refuses the picture of this
    // view, or it has another spatial reference than the map. Empty once that is over. A picture
    // that gets lost on the way is no error: the layer asks again.
    void pictureError(const QString& reason);
    // The network had kept the legend back.
    void legendArrived();

    // Unlike `destroyed`, while the operations declared here still work.
    void aboutToBeDestroyed();

protected:
    void initConnections();

private:
    Layer_impl* const impl_ = nullptr;
};

} // namespace VorlRuntimeQt
