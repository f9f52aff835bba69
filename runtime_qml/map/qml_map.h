#pragma once

#include "runtime_qml/base/declared_values.h"
#include "runtime_qml/base/page_completion.h"
#include "runtime_qml/base/qml_property.h"
#include "runtime_qml/geometry/qml_multi_path.h"
#include "runtime_qml/map/declared_layers.h"
#include "runtime_qml/map/qml_grid.h"
#include "runtime_qml/map/qml_input_events.h"
#include "runtime_qml/map/qml_resolution_list.h"
#include "runtime_qml/position/qml_position_display.h"
#include "runtime_qml/services/qml_time_extent.h"
#include "runtime_qt/map/map.h"
#include "runtime_qt/map/view/map_quick_item.h"

#include <QJsonArray>
#include <QQuickItem>

#include <functional>
#include <map>
#include <optional>
#include <vector>

// The QML type Map: the item that shows a map. Layers declared directly inside it are added, the
// first at the bottom, once it is complete; other items are drawn above it. The layers that a
// Loader or an Instantiator directly inside it makes come and go in its place. A map is ready when
// it has a size and a spatial reference, which is that of its first layer that has one. Calls that
// zoom or pan it before wait for that, in their order.
//
// Items inside it keep their clicks. A drag that begins on one pans the map, unless the item uses
// it itself: by a DragHandler, or a MouseArea with `drag.target` or `preventStealing`.
//
// A pointer handler inside it acts on the map, but its `parent` may be an item within: use the
// map's id.
//
// Screen points are the item's own pixels. Every geometry that it gives is new, and the script's.
class QmlMap : public QQuickItem, public DeclaredOwner {
    Q_OBJECT
    Q_CLASSINFO("DefaultProperty", "objects")
    Q_PROPERTY(QString objectType READ objectType CONSTANT)
    Q_PROPERTY(QQmlListProperty<QObject> objects READ objects)
    Q_PROPERTY(QQmlListProperty<QObject> data READ data DESIGNABLE false)
    Q_PROPERTY(QmlEnums::MapStatus status READ status NOTIFY statusChanged)
    Q_PROPERTY(double progress READ progress NOTIFY progressChanged)
    Q_PROPERTY(QString mapUnits READ mapUnits NOTIFY statusChanged)
    Q_PROPERTY(
        QmlSpatialReference* spatialReference READ spatialReference NOTIFY spatialReferenceChanged)
    Q_PROPERTY(QmlGrid* grid READ grid NOTIFY partsRenewed)
    Q_PROPERTY(QmlResolutionList* resolutionList READ resolutionList NOTIFY partsRenewed)
    Q_PROPERTY(QmlPositionDisplay* positionDisplay READ positionDisplay NOTIFY partsRenewed)
    Q_PROPERTY(QmlTimeExtent* timeInterval READ timeInterval WRITE setTimeInterval NOTIFY
                   timeIntervalChanged)
    Q_PROPERTY(bool hidingNoDataTiles READ hidingNoDataTiles WRITE setHidingNoDataTiles NOTIFY
                   hidingNoDataTilesChanged)

    Q_PROPERTY(QQmlListProperty<QmlLayer> layers READ layers NOTIFY layersChanged)
    Q_PROPERTY(int layerCount READ layerCount NOTIFY layerCountChanged)
    Q_PROPERTY(QVariant layerNames READ layerNames NOTIFY layerNamesChanged)

    Q_PROPERTY(QmlEnvelope* extent READ extent WRITE setExtent NOTIFY extentChanged)
    Q_PROPERTY(QmlEnvelope* fullExtent READ fullExtent WRITE setFullExtent NOTIFY fullExtentChanged)
    Q_PROPERTY(QmlPolygon* visibleExtent READ visibleExtent NOTIFY extentChanged)
    Q_PROPERTY(double resolution READ resolution NOTIFY extentChanged)
    Q_PROPERTY(double mapScale READ mapScale WRITE setMapScale NOTIFY mapScaleChanged)
    Q_PROPERTY(double minMapScale READ minMapScale WRITE setMinMapScale NOTIFY minMapScaleChanged)
    Q_PROPERTY(double maxMapScale READ maxMapScale WRITE setMaxMapScale NOTIFY maxMapScaleChanged)
    Q_PROPERTY(double mapRotation READ mapRotation WRITE setMapRotation NOTIFY mapRotationChanged)

public:
    explicit QmlMap(QQuickItem* parent = nullptr);
    ~QmlMap() override;

    // Never null; another one after `reset`.
    VorlRuntimeQt::Map* rtMap() const { return m_map; }

    // Starts over without layers, and with all settings at their defaults.
    Q_INVOKABLE void reset();
    // Reads tables and draws anew, and asks at once for what was missing for want of the network,
    // and for the pictures of symbols that a server didn't have.
    Q_INVOKABLE void refresh() { m_map->refresh(); }

    // Always "Map".
    QString objectType() const { return QStringLiteral("Map"); }
    // Takes what is declared inside the map, and reads as empty.
    QQmlListProperty<QObject> objects();
    // Takes what `objects` takes, for an alias in an item around the map. It reads as the items and
    // other objects that are no layers.
    QQmlListProperty<QObject> data();
    // A map begins to initialize with the first layer that is declared in it or given to
    // `addLayer`. It is ready when it has a size and a spatial reference.
    QmlEnums::MapStatus status() const { return m_status; }
    // From 0 to 1: how much the map shows of what it should. At 1 everything is drawn that can be
    // had, with its labels, so that a picture of it is whole; what waits for the network does not
    // count. While something changes with each frame, such as an animated symbol, it is 1 again and
    // again. A script that moves the view or changes a graphic does so some frames before the map
    // shows it: until then, this is below 1, and a picture, such as one by `grabToImage`, is as
    // before.
    double progress() const { return m_map->progress() / 100.0; }
    // The name of the unit in which the map's coordinates count. Empty until there is a spatial
    // reference.
    QString mapUnits() const { return m_map->mapUnits(); }
    // The same object until the map becomes ready, or is reset. Bindings to it follow only after
    // the handlers of `status` have run: in those, read it directly.
    QmlSpatialReference* spatialReference();
    // The coordinate grid over the map; none is drawn until its type is set.
    QmlGrid* grid();
    // A copy, taken at the first read. Changes of it don't reach the map.
    QmlResolutionList* resolutionList();
    // Shows where the device is.
    QmlPositionDisplay* positionDisplay();
    // Only features of this time are shown, by the layers that know of time. Null for all time.
    QmlTimeExtent* timeInterval() const;
    void setTimeInterval(QmlTimeExtent* interval);
    // Whether tiles are left out where a server only says that it has no data. On at first. Cannot
    // be changed once the map is ready.
    bool hidingNoDataTiles() const { return m_map->isHidingNoDataTiles(); }
    void setHidingNoDataTiles(bool hiding);

    // --- Layers, the bottom one first

    // The bottom one first.
    QQmlListProperty<QmlLayer> layers();
    // How many `layers` there are.
    int layerCount() const { return m_map->layerCount(); }
    // The bottom layer's first. Layers without a name are left out.
    QStringList layerNames() const { return m_map->layerNames(); }

    // Puts the layer on top of the others. False if the map cannot take it, as when it is on a map
    // already. The layer goes with the map, also when it has been removed, unless it is declared
    // elsewhere or was made with another parent.
    Q_INVOKABLE bool addLayer(QmlLayer* layer);
    // The layer gets this index among the `layers`, and those above move up. False if the map
    // cannot take it, or has no place with this index.
    Q_INVOKABLE bool insertLayer(QmlLayer* layer, int index);
    // Brings a layer to another index among the `layers`. False if there is none with either index.
    Q_INVOKABLE bool moveLayer(int currentIndex, int newIndex);
    // The layer lives on, and can be added again.
    Q_INVOKABLE void removeLayer(QmlLayer* layer);
    // The layer lives on, and can be added again.
    Q_INVOKABLE void removeLayerByIndex(int index);
    // Takes all layers off the map. They live on, and can be added again.
    Q_INVOKABLE void removeAll();

    // False for null.
    Q_INVOKABLE bool containsLayer(QmlLayer* layer) const;
    // Null if there is none. The bottom layer has the index 0.
    Q_INVOKABLE QmlLayer* layerByIndex(int index) const { return layer(m_map->layer(index)); }
    // Null if there is none. The name may be in any letter case.
    Q_INVOKABLE QmlLayer* layerByName(const QString& layerName) const {
        return layer(m_map->layer(layerName));
    }
    static QmlLayer* layer(VorlRuntimeQt::Layer* rtLayer);
    int layerIndex(const VorlRuntimeQt::Layer* layer) const;

    // --- The view

    // What the map shows, or shall show; `extentChanged` comes once the map rests. One in another
    // spatial reference is projected, one from before the map is ready waits. Null is ignored.
    QmlEnvelope* extent() const;
    void setExtent(QmlEnvelope* extent);
    // The map zooms out as far as this area, and pans until its centre is on the edge. Writing it
    // also shows it. One that is written before the map is ready waits for that. Null is ignored.
    QmlEnvelope* fullExtent() const;
    void setFullExtent(QmlEnvelope* extent);
    // What the map shows, as a polygon of the item's four corners. They differ from the `extent`
    // when the map is rotated.
    QmlPolygon* visibleExtent() const { return toMapPolygon(0, 0, width(), height()); }
    // Map units per pixel of the item.
    double resolution() const { return m_map->resolution(); }
    // 5000 stands for 1 : 5000. Writing it zooms at once, about the centre. Declared beside an
    // `extent`, it zooms about the middle of that. 0 until it is set or the map is ready.
    double mapScale() const;
    void setMapScale(double value);
    // How far the map zooms out: 1000000 stands for 1 : 1000000. 0 is no limit. Until it is set,
    // that of the first layer counts.
    double minMapScale() const { return m_map->minScale(); }
    void setMinMapScale(double value);
    // How far the map zooms in: 1000 stands for 1 : 1000. 0 is no limit. Until it is set, that of
    // the first layer counts.
    double maxMapScale() const { return m_map->maxScale(); }
    void setMaxMapScale(double value);
    // How far the map is turned anticlockwise, in degrees from 0 up to 360. At 90, east is at the
    // top. While the map glides there, bindings and handlers of its signal follow it frame by
    // frame. Elsewhere it reads as the angle to which that leads, so that `mapRotation += 10`,
    // clicked twice, adds up.
    double mapRotation() const;
    void setMapRotation(double degrees);

    // Turns the map to this `mapRotation` about a point of the item.
    Q_INVOKABLE void setMapRotation(double degrees, float x, float y);
    // Multiplies the `resolution`: 2 zooms out, and 0.5 zooms in. A point, which may be a Point or
    // its JSON, keeps its place on the screen.
    Q_INVOKABLE void zoom(double factor);
    Q_INVOKABLE void zoom(double factor, const QVariant& point);
    // 5000 stands for 1 : 5000. A point, which may be a Point or its JSON, becomes the centre.
    Q_INVOKABLE void zoomToScale(double scale);
    Q_INVOKABLE void zoomToScale(double scale, const QVariant& point);
    // In map units per pixel. A point, which may be a Point or its JSON, becomes the centre.
    Q_INVOKABLE void zoomToResolution(double resolution);
    Q_INVOKABLE void zoomToResolution(double resolution, const QVariant& point);
    // Shows the whole of a geometry, which may be in its JSON form, and with `zoomSnapEnabled` what
    // else the next level has room for. A point only becomes the centre.
    Q_INVOKABLE void zoomTo(const QVariant& geometry);
    // Brings the middle of a geometry, which may be in its JSON form, to the centre.
    Q_INVOKABLE void panTo(const QVariant& geometry);

    // --- Between the screen and the map. What cannot be read gives null.

    // Which place on the map lies at this point of the item. Two numbers lose their fractions; a
    // point, or an object with x and y, is rounded to whole pixels.
    Q_INVOKABLE QmlPoint* toMapPoint(double x, double y) const;
    Q_INVOKABLE QmlPoint* toMapPoint(const QVariant& object) const;
    QmlPolygon* toMapPolygon(double x1, double y1, double x2, double y2) const;
    // A Point for a point of the item, and a Polygon for a rectangle. An object with their members
    // does too. Null for anything else.
    Q_INVOKABLE QmlGeometry* toMapGeometry(const QVariant& geometry) const;
    // Where a Point, or one in its JSON form, lies in the map item. (0, 0) for what is no point.
    Q_INVOKABLE QPointF toScreenPoint(const QVariant& point) const;
    // Where a Point lies in the map item. Undefined for anything else.
    Q_INVOKABLE QVariant fromMapGeometry(const QVariant& geometry) const;

signals:
    void progressChanged();
    void statusChanged();
    void extentChanged();
    void fullExtentChanged();
    void layersChanged();
    void layerNamesChanged();
    void spatialReferenceChanged();
    // `reset` has given the map another `grid`, `resolutionList` and `positionDisplay`.
    void partsRenewed();

    // For each button, which `mouse.button` names. Also for the first finger on the map, like all
    // signals of the mouse. Once it is accepted, neither a click nor a hold follows.
    void mousePressed(QmlMouseEvent* mouse);
    // Also while no button is held.
    void mousePositionChanged(QmlMouseEvent* mouse);
    // Follows each press of any button, whether that was a click or not, also when something else
    // has taken the pointer meanwhile or the map was hidden.
    void mouseReleased(QmlMouseEvent* mouse);
    // For each button, also the right one: where only the left one counts, ask for
    // `mouse.button === Qt.LeftButton`. Comes a moment after the release, when it is certain that
    // no double click follows. Of the left button, a click whose pointer has strayed by a pixel
    // counts only with `panToleranceEnabled`.
    void mouseClicked(QmlMouseEvent* mouse);
    // For each button. Unless it is accepted, the map zooms in for the left one, and out for the
    // right one.
    void mouseDoubleClicked(QmlMouseEvent* mouse);
    // The mouse with its left button held, or the finger, has rested on the map for a while.
    void mousePressAndHold(QmlMouseEvent* mouse);
    // Unless it is accepted, the map zooms.
    void mouseWheel(QmlWheelEvent* wheel);
    // Only while the map has the focus.
    void keyPressed(QmlKeyEvent* key);
    // Only while the map has the focus.
    void keyReleased(QmlKeyEvent* key);

    void layerCountChanged();
    void mapScaleChanged();
    void minMapScaleChanged();
    void maxMapScaleChanged();
    void mapRotationChanged();
    void hidingNoDataTilesChanged();
    void timeIntervalChanged();

private:
    // --- The switches. They follow the signals for keys, which `keyboardEnabled` depends on.

    // Whether the world goes on beyond its eastern and western edges, if the spatial reference
    // allows it. Off at first.
    QML_PROPERTY_OF(bool, wrapAroundEnabled, setWrapAroundEnabled, *m_map, isWrapAroundEnabled)
    // Whether the map shows the logo.
    QML_PROPERTY_OF(bool, vorlLogoVisible, setVorlLogoVisible, *m_map, isVorlLogoVisible)
    // Whether the map glides when it is told to zoom, pan or turn. On at first.
    QML_PROPERTY(QmlEnums::AnimationMode, animationMode, setAnimationMode, *m_map)
    // Whether turning the mouse wheel forward zooms in, as at first, or out.
    QML_PROPERTY_OF(QmlEnums::MouseWheelZoomDirection, wheelZoomDirection,
                    setMouseWheelZoomDirection, *m_map, mouseWheelZoomDirection)
    // Whether the map glides when it is told to pan, if `animationMode` is on. On at first.
    QML_PROPERTY_OF(bool, panAnimationEnabled, setPanAnimationEnabled, *m_map,
                    isPanAnimationEnabled)
    // How long the map glides, in seconds. 0.5 at first. One that is moved frame by frame follows
    // at once, but for the way to where that began.
    QML_PROPERTY(double, animationDuration, setAnimationDuration, *m_map)
    // In pixels, at first 5, or 10 on a screen with more than 300 dots per inch: a press that
    // strays less pans nothing, and is a click. For the left mouse button only with
    // `panToleranceEnabled`.
    QML_PROPERTY(int, panTolerance, setPanTolerance, *m_map)
    // Whether the `panTolerance` counts for the left mouse button. Off at first: then its clicks
    // must not stray at all.
    QML_PROPERTY_OF(bool, panToleranceEnabled, setPanToleranceEnabled, *m_map,
                    isPanToleranceEnabled)
    // Whether `zoom`, `zoomTo`, the wheel, the keys and double clicks end where the levels of the
    // tiled layers lie, which look sharpest. Fingers and other calls don't. Off at first.
    QML_PROPERTY_OF(bool, zoomSnapEnabled, setZoomSnapEnabled, *m_map, isZoomSnapEnabled)
    // Whether two fingers can turn the map. Off at first.
    QML_PROPERTY_OF(bool, rotationByPinchingEnabled, setRotationByPinchingEnabled, *m_map,
                    isRotationByPinchingEnabled)
    // Whether two fingers can zoom the map. On at first.
    QML_PROPERTY(bool, zoomByPinchingEnabled, enableZoomByPinching, *m_map)
    // Whether a magnifier appears above a finger, or the mouse with its left button held, that
    // rests on the map. Letting go is then a click. Off at first.
    QML_PROPERTY(bool, magnifierOnPressAndHoldEnabled, enableMagnifierOnPressAndHold, *m_map)
    // Whether the map pans when the magnifier comes to its edge. On at first.
    QML_PROPERTY(bool, mapPanningByMagnifierEnabled, enableMapPanningByMagnifier, *m_map)
    // Whether the plus and minus keys zoom the map, and the arrow keys pan it, while it has the
    // focus. No other item gets them then, nor does `KeyNavigation` see the arrow keys, unless its
    // `priority` is `KeyNavigation.BeforeItem`. On at first. Handlers of `keyPressed` and
    // `keyReleased` switch it on, and off when the last one goes.
    QML_PROPERTY_OF(bool, keyboardEnabled, setKeyboardEnabled, *m_map, isKeyboardEnabled)

protected:
    void classBegin() override;
    void componentComplete() override;
    void childEvent(QChildEvent* event) override;
    void geometryChanged(const QRectF& geometry, const QRectF& oldGeometry) override;
    void connectNotify(const QMetaMethod& signal) override;
    void disconnectNotify(const QMetaMethod& signal) override;
    void hoverEnterEvent(QHoverEvent* event) override { hoverMoveEvent(event); }
    void hoverMoveEvent(QHoverEvent* event) override;
    void hoverLeaveEvent(QHoverEvent* event) override;
    bool childMouseEventFilter(QQuickItem* child, QEvent* event) override {
        if (m_view)
            m_view->noteChildEvent(*child, *event);
        return QQuickItem::childMouseEventFilter(child, event);
    }
    void keyPressEvent(QKeyEvent* event) override { forwardKey(event); }
    void keyReleaseEvent(QKeyEvent* event) override { forwardKey(event); }

    virtual void setPropertyNullWarning(const char* propertyName) const;

private:
    // What a call changes of the view; `Relative` depends on what the view is.
    enum class Aspect { Place, Scale, Everything, Relative };
    // What the application has been told.
    struct View {
        double scale;
        double minScale;
        double maxScale;
        double rotation;
        VorlRuntimeQt::Envelope fullExtent;
    };
    // While a map tells of its view, `mapRotation` reads as what is shown.
    struct TellingScope {
        TellingScope() { ++s_depth; }
        ~TellingScope() { --s_depth; }
        Q_DISABLE_COPY_MOVE(TellingScope)
        static inline int s_depth = 0;
    };
    // Each signal that tells of properties, with what these read as.
    using Readings = std::map<int, QJsonArray>;
    struct PendingMove {
        Aspect aspect;
        std::function<void()> change;
    };

    // For QML_PROPERTY, as QmlObject has it: unless `target` has the value already, sets it and
    // emits `changed`.
    template <class Target, class Getter, class Setter, class Value>
    void change(Target& target, Getter get, Setter set, const Value& value,
                void (QmlMap::*changed)()) {
        const auto current = get(target);
        if (readsAlike(scriptValue<Value>(current), value))
            return;
        if constexpr (std::is_enum_v<Value>)
            set(target, enumCast<std::remove_const_t<decltype(current)>>(value));
        else
            set(target, value);
        emit(this->*changed)();
    }

    void create();
    void tearDown();
    void forgetSpatialReference();
    Readings readings() const;
    void setStatus(QmlEnums::MapStatus status);
    void onMapReady();
    void warnOfGraphicsAlone() const;
    void onExtentChanged();
    void tellView();
    void tellMove();
    void tellTurn();

    void appendObject(QObject* object);
    QmlLayer* layerAt(int index);
    void appendLayer(QmlLayer* layer);
    void followLayer(QmlLayer* layer);
    void warnOfRefusal(const QmlLayer& layer, bool wasInMap, int index) const;
    void emitLayersChanged();

    void takeExtent(QmlEnvelope* extent);
    void takeFullExtent(QmlEnvelope* extent);
    View view() const;
    void moveView(Aspect aspect, const std::function<void()>& change);
    void applyPendingView();
    void forgetPendingMoves();
    void forgetMovesBefore(const char* extent);
    VorlRuntimeQt::Envelope inMapReference(const VorlRuntimeQt::Envelope& envelope) const;
    VorlRuntimeQt::Envelope comingExtent() const {
        return m_pendingExtent ? m_pendingExtent->queryEnvelope() : m_map->extent();
    }
    void showExtent(const VorlRuntimeQt::Geometry& subject);

    void connectInput();
    void forwardKey(QKeyEvent* event);

    VorlRuntimeQt::Map* m_map = nullptr;
    VorlRuntimeQt::MapQuickItem* m_view = nullptr; // null where the map cannot be shown
    QmlEnums::MapStatus m_status = QmlEnums::MapStatusUninitialized;

    DeclaredLayers m_declaredLayers{*this};
    PageCompletion m_page{this};
    QList<QPointer<QObject>> m_handlers; // between two views
    // An envelope, or its `rtSubject`.
    std::optional<VorlRuntimeQt::Geometry> m_pendingExtent;
    std::optional<VorlRuntimeQt::Envelope> m_pendingFullExtent;
    std::vector<PendingMove> m_pendingMoves; // for after those extents
    std::optional<double> m_pendingScale;    // of the last of these that is a `mapScale`
    View m_toldView{};
    double m_scaleOfExtent = 0; // what the map would have begun with but for that

    QPointer<QmlSpatialReference> m_spatialReference;
    QPointer<QmlGrid> m_grid;
    QPointer<QmlResolutionList> m_resolutionList;
    QPointer<QmlPositionDisplay> m_positionDisplay;
    std::optional<QmlTimeExtent::Held> m_timeInterval; // the runtime map only points to it
    std::optional<VorlRuntimeQt::TimeExtent::Core> m_toldInterval;

    // Counted here: Qt may hold the lock that `receivers` needs while it tells of a disconnection.
    int m_moveHandlers = 0;
    int m_keyHandlers = 0;
    std::optional<QPointF> m_hoverPosition;
};
