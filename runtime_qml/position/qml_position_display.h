#pragma once

#include "runtime_qml/base/lent_parts.h"
#include "runtime_qml/base/script_references.h"
#include "runtime_qml/geometry/qml_point.h"
#include "runtime_qml/symbols/qml_fill_symbol.h"
#include "runtime_qml/symbols/qml_marker_symbol.h"
#include "runtime_qt/map/position/position_display.h"

#include <QTimer>

class QmlPositionSource;

namespace VorlRuntimeQt {
class Map;
}

// The QML type PositionDisplay shows the device's position on the map that it belongs to. After
// that map has been reset, it only keeps settings.
class QmlPositionDisplay : public QmlObject {
    Q_OBJECT
    Q_CLASSINFO("DefaultProperty", "positionSource")
    // The PositionSource of Qt Positioning that tells the position, or null. While it is not active
    // nothing shows. When it stops, the mode becomes off, and so it does a second after the source
    // has gone. If there is another one by then, the map goes on with that.
    Q_PROPERTY(QObject* positionSource READ declarativePositionSource WRITE
                   setDeclarativePositionSource NOTIFY positionSourceChanged)
    Q_PROPERTY(QObject* compass READ compass WRITE setCompass NOTIFY compassChanged)
    Q_PROPERTY(QmlEnums::AutoPanMode mode READ mode WRITE setMode NOTIFY modeChanged)
    Q_PROPERTY(bool showAccuracy READ showAccuracy WRITE setShowAccuracy NOTIFY showAccuracyChanged)
    Q_PROPERTY(bool showPing READ showPing WRITE setShowPing NOTIFY showPingChanged)
    Q_PROPERTY(bool showPosition READ showPosition WRITE setShowPosition NOTIFY showPositionChanged)
    // How far up the view the position lies in navigation mode, as a part of its height: 0.125 at
    // first.
    QML_PROPERTY(double, navigationPointHeightFactor, setNavigationPointHeightFactor, *m_display)
    // From 0, which is invisible, to 1.
    QML_PROPERTY(double, opacity, setOpacity, *m_display)
    // In the default mode, the part of the view in which the position may move before the map
    // centres it: from 0 to 1, at first 0.5.
    QML_PROPERTY(double, wanderExtentFactor, setWanderExtentFactor, *m_display)
    // When a mode is chosen, a map that is zoomed out further than 1 : `zoomScale` zooms in to it
    // once. 10000 at first; 0 stands for never.
    QML_PROPERTY(double, zoomScale, setZoomScale, *m_display)
    Q_PROPERTY(QmlMarkerSymbol* courseSymbol READ courseSymbol WRITE setCourseSymbol NOTIFY
                   courseSymbolChanged)
    Q_PROPERTY(QmlMarkerSymbol* defaultSymbol READ defaultSymbol WRITE setDefaultSymbol NOTIFY
                   defaultSymbolChanged)
    Q_PROPERTY(QmlMarkerSymbol* headingSymbol READ headingSymbol WRITE setHeadingSymbol NOTIFY
                   headingSymbolChanged)
    Q_PROPERTY(
        QmlMarkerSymbol* pingSymbol READ pingSymbol WRITE setPingSymbol NOTIFY pingSymbolChanged)
    Q_PROPERTY(QmlFillSymbol* accuracySymbol READ accuracySymbol WRITE setAccuracySymbol NOTIFY
                   accuracySymbolChanged)
    Q_PROPERTY(QmlPoint* geoPoint READ geoPoint NOTIFY geoPointChanged)
    Q_PROPERTY(QmlPoint* mapPoint READ mapPoint NOTIFY geoPointChanged)

public:
    QmlPositionDisplay(VorlRuntimeQt::Map* map, QObject* parent);
    ~QmlPositionDisplay() override;

    QObject* declarativePositionSource() const;
    void setDeclarativePositionSource(QObject* source);

    // The Compass of Qt Sensors for the compass mode. Anything else is refused. Its azimuth counts
    // from magnetic north. Once the position is known, the map turns by true north.
    QObject* compass() const { return LentParts::lend(this, "compass", m_compass.data()); }
    void setCompass(QObject* compass);

    // Whether the map follows the position: not at all, as at first; by centring it whenever it
    // comes near the edge; or always, with the course or the compass's heading at the top. It
    // becomes off when the user pans the map, or the app calls a method that pans or zooms it, and
    // in the last two modes also when the map is turned. Writing the `extent` leaves it on: the map
    // comes back as soon as the device moves. Without a compass that works, the map only follows in
    // compass mode.
    QmlEnums::AutoPanMode mode() const {
        return enumCast<QmlEnums::AutoPanMode>(m_display->mode());
    }
    void setMode(QmlEnums::AutoPanMode mode);

    // Whether a circle shows how accurate the position is. On at first.
    bool showAccuracy() const { return m_showAccuracy; }
    void setShowAccuracy(bool show);
    // Whether a ring grows and fades with each new position. On at first.
    bool showPing() const { return m_showPing; }
    void setShowPing(bool show);
    // Whether the marker shows. On at first.
    bool showPosition() const { return m_showPosition; }
    void setShowPosition(bool show);

    // The marker while the device moves, which points in its direction. Copied like
    // `defaultSymbol`.
    QmlMarkerSymbol* courseSymbol() const;
    void setCourseSymbol(QmlMarkerSymbol* symbol);
    // The marker while the device rests. Copied when it is read and when it is written, so set it
    // again after a change. Null is ignored.
    QmlMarkerSymbol* defaultSymbol() const;
    void setDefaultSymbol(QmlMarkerSymbol* symbol);
    // The marker in compass mode, once the compass has told a heading. Copied like `defaultSymbol`.
    QmlMarkerSymbol* headingSymbol() const;
    void setHeadingSymbol(QmlMarkerSymbol* symbol);
    // The ring of `showPing`. Copied like `defaultSymbol`.
    QmlMarkerSymbol* pingSymbol() const;
    void setPingSymbol(QmlMarkerSymbol* symbol);
    // The circle of `showAccuracy`. Copied like `defaultSymbol`.
    QmlFillSymbol* accuracySymbol() const;
    void setAccuracySymbol(QmlFillSymbol* symbol);

    // The source's last position in longitude and latitude, on WGS 84. Null before its first. It is
    // one object, which follows the later positions.
    QmlPoint* geoPoint();
    // The same as `geoPoint` in the map's spatial reference. It moves on, too: `project` gives a
    // copy.
    QmlPoint* mapPoint();

signals:
    void positionSourceChanged();
    void compassChanged();
    // Never emitted, since a map's display always has its map. The position source tells its own
    // errors.
    void positionDisplayError(const QString& error);
    void modeChanged();
    void showAccuracyChanged();
    void showPingChanged();
    void showPositionChanged();
    void courseSymbolChanged();
    void defaultSymbolChanged();
    void headingSymbolChanged();
    void pingSymbolChanged();
    void accuracySymbolChanged();
    void geoPointChanged();

private:
    void follow(VorlRuntimeQt::PositionDisplay* display);
    void showWhile(bool active);
    void onActiveChanged(bool active);
    void onPositionUpdated(const QGeoPositionInfo& update);
    void tellPosition();
    QmlPoint* refreshed(QPointer<QmlPoint>& held, const VorlRuntimeQt::Point& point);

    const QPointer<VorlRuntimeQt::Map> m_map;
    VorlRuntimeQt::PositionDisplay* m_display = nullptr; // never null afterwards
    QmlPositionSource* m_adapter = nullptr;
    QPointer<QObject> m_locatingSource; // told the last position, or may tell the first
    QPointer<QObject> m_compass;
    ScriptReferences m_keptCompass;

    // The map keeps the last position, which must not pass for the present one. Before the first
    // source, a host program may have given the runtime display one of its own.
    bool m_isActive = true;

    // A receiver that has fallen silent is heard again by a new source, for which the old one has
    // to end first.
    QTimer m_untilModeEnds;

    // What the application wants while the source is active.
    bool m_showAccuracy = true;
    bool m_showPing = true;
    bool m_showPosition = true;

    QGeoPositionInfo m_lastPosition;
    QPointer<QmlPoint> m_geoPoint;
    QPointer<QmlPoint> m_mapPoint;
};
