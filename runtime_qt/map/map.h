#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/geometry/envelope.h"
#include "runtime_qt/map/layers/layer.h"
#include "runtime_qt/map/navigation_settings.h"
#include "runtime_qt/map/resolution_list.h"

#include <QKeyEvent>
#include <QRectF>

namespace VorlRuntimeQt {

class Grid;
class Map_impl;
class PositionDisplay;
class TimeExtent;

// A map: its layers, what it shows of them, and how it answers the user. For the GUI thread.
//
// It is initialized once a MapQuickItem shows it; before that it takes no layers. It is ready once
// it has a spatial reference, usually its first layer's, a size and a place to show. Until then
// nothing is animated, and a measure that has not been set is NaN.
//
// Screen points are the item's pixels from its top left corner; a resolution is map units per such
// pixel, a scale a denominator, an angle in degrees.
class Map : public Object, public NavigationSettings {
    Q_OBJECT

public:
    explicit Map(QObject* parent = nullptr);
    // The map's layers live on, and can join another map.
    ~Map() override;

    bool isInitialized() const;
    bool isReady() const;

    // In device pixels.
    int width() const;
    int height() const;

    // Reads tables and draws anew, and asks for what could not be had for want of the network.
    void refresh();

    // Layers, the bottom one first. They stay the caller's. False for a null layer, for one that
    // has no type or is on a map already, and for an index outside 0 to the count.
    bool addLayer(Layer* layer);
    bool insertLayer(Layer* layer, int index);
    // Whether all were taken.
    bool setLayers(const QList<Layer*>& layers);
    bool moveLayer(int from, int to);

    // Names match in any letter case; all layers of the name go.
    void removeLayer(Layer* layer);
    void removeLayer(int index);
    void removeLayer(const QString& name);
    void removeAll();

    // Null if there is none.
    Layer* layer(int index) const;
    Layer* layer(const QString& name) const;
    QList<Layer*> layers() const;
    // Without the empty ones.
    QStringList layerNames() const;
    int layerCount() const;
    bool containsLayer(Layer* layer) const;

    // The percentage of what the view should show that it does. At 100 everything is drawn that can
    // be had, with its labels; what waits for the network does not count.
    int progress() const;

    // The first one stays for good. Throws Exception while there are layers.
    void setSpatialReference(const SpatialReference& reference);
    SpatialReference spatialReference() const;
    QString mapUnits() const;

    // Throws Exception once the map is ready.
    void setHidingNoDataTiles(bool hiding);
    bool isHidingNoDataTiles() const;

    // For the layers that know time; null for all time. It stays the caller's.
    void setTimeInterval(TimeExtent* interval);
    TimeExtent* timeInterval() const;

    // Empty until the map is ready. Neither setter looks at its argument's spatial reference.
    Envelope extent() const;
    void setExtent(const Geometry& geometry);
    // The map shows it, and from then on neither zooms out further nor pans beyond it.
    Envelope fullExtent() const;
    void setFullExtent(const Envelope& extent);

    // At once, about the centre or a screen point.
    double scale() const;
    void setScale(double scale);
    void setScale(double scale, float x, float y);
    double minScale() const;
    void setMinScale(double scale);
    double maxScale() const;
    void setMaxScale(double scale);
    double resolution() const;

    // These follow the animation mode. Points and geometries are projected if need be.

    // From 0 up to 360. Turns the short way, about the centre or a screen point.
    double rotation() const;
    void setRotation(double angle);
    void setRotation(double angle, float x, float y);
    // Multiplies the resolution, so 2 zooms out; the point keeps its place on the screen.
    void zoom(double factor);
    void zoom(double factor, const Point& point);
    // The point becomes the centre; for a scale, only when animated.
    void zoomToResolution(double resolution);
    void zoomToResolution(double resolution, const Point& center);
    void zoomToScale(double scale);
    void zoomToScale(double scale, const Point& center);
    // `zoomTo` fits the geometry's width, and only pans if it has none.
    void zoomTo(const Geometry& geometry);
    void panTo(const Geometry& geometry);

    // Empty until the map is ready. A point of another spatial reference is projected first.
    Point toMapPoint(int x, int y) const;
    Point toScreenPoint(const Point& point) const;

    bool isWrapAroundEnabled() const;
    void setWrapAroundEnabled(bool enabled);

    // What zooms snap to; tiled layers fill it.
    ResolutionList* resolutionList() const;

    // Each is the map's, and is made at the first call.
    Grid* grid() const;
    PositionDisplay* positionDisplay() const;

    bool isVorlLogoVisible() const;
    void setVorlLogoVisible(bool visible);

    Map_impl* getImpl() const { return impl_.get(); }

signals:
    void mapReady();
    // Once at the end of an animation or a drag of the mouse; during an animation that lasts, about
    // once a second too.
    void extentChanged();
    void rectChanged(const QRectF& rect);
    // The mean percentage of all layers.
    void layerProgress(int progress);
    void progressChanged();
    // The layer stays in the map.
    void layerAddError(VorlRuntimeQt::Layer* layer, const QString& error);

    // These come before the map acts on an event; a slot that accepts it keeps the map from that.
    // Touches are also told as mouse events.
    void mousePress(QMouseEvent& event);
    void mouseMove(QMouseEvent& event);
    void mouseRelease(QMouseEvent& event);
    // A click, once it is certain that it is not half of a double one.
    void mousePressRelease(QMouseEvent& event);
    void mousePressAndHold(QMouseEvent& event);
    void mouseDoubleClick(QMouseEvent& event);
    void mouseWheel(QWheelEvent& event);
    void keyPress(QKeyEvent& event);
    void keyRelease(QKeyEvent& event);
    void touch(QTouchEvent& event);

protected:
    void initConnections();

private:
    const std::unique_ptr<Map_impl> impl_;
};

} // namespace VorlRuntimeQt
