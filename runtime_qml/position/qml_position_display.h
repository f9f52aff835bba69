#pragma once

#include "runtime_qml/geometry/qml_point.h"
#include "runtime_qml/symbols/qml_fill_symbol.h"
#include "runtime_qml/symbols/qml_marker_symbol.h"
#include "runtime_qt/map/position/position_display.h"

class QmlPositionSource;

namespace VorlRuntimeQt {
class Map;
}

// The QML type PositionDisplay shows the device's position on the map that it belongs to. After
// that map has been reset, it only keeps settings.
class QmlPositionDisplay : public QmlObject {
    Q_OBJECT
    Q_CLASSINFO("DefaultProperty", "positionSource")
    Q_PROPERTY(QObject* positionSource READ declarativePositionSource WRITE
                   setDeclarativePositionSource NOTIFY positionSourceChanged)
    Q_PROPERTY(QObject* compass READ compass WRITE setCompass NOTIFY compassChanged)
    Q_PROPERTY(QmlEnums::AutoPanMode mode READ mode WRITE setMode NOTIFY modeChanged)
    Q_PROPERTY(bool showAccuracy READ showAccuracy WRITE setShowAccuracy NOTIFY showAccuracyChanged)
    Q_PROPERTY(bool showPing READ showPing WRITE setShowPing NOTIFY showPingChanged)
    Q_PROPERTY(bool showPosition READ showPosition WRITE setShowPosition NOTIFY showPositionChanged)
    Q_PROPERTY(float navigationPointHeightFactor READ navigationPointHeightFactor WRITE
                   setNavigationPointHeightFactor NOTIFY navigationPointHeightFactorChanged)
    Q_PROPERTY(float opacity READ opacity WRITE setOpacity NOTIFY opacityChanged)
    Q_PROPERTY(float wanderExtentFactor READ wanderExtentFactor WRITE setWanderExtentFactor NOTIFY
                   wanderExtentFactorChanged)
    Q_PROPERTY(float zoomScale READ zoomScale WRITE setZoomScale NOTIFY zoomScaleChanged)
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

    // A PositionSource, or null. While it is not active nothing shows, and the mode becomes off.
    QObject* declarativePositionSource() const;
    void setDeclarativePositionSource(QObject* source);

    // A Compass of Qt Sensors; anything else is refused.
    QObject* compass() const { return m_compass; }
    void setCompass(QObject* compass);

    QmlEnums::AutoPanMode mode() const {
        return enumCast<QmlEnums::AutoPanMode>(m_display->mode());
    }
    void setMode(QmlEnums::AutoPanMode mode);

    bool showAccuracy() const { return m_showAccuracy; }
    void setShowAccuracy(bool show);
    bool showPing() const { return m_showPing; }
    void setShowPing(bool show);
    bool showPosition() const { return m_showPosition; }
    void setShowPosition(bool show);

    float navigationPointHeightFactor() const { return m_display->navigationPointHeightFactor(); }
    void setNavigationPointHeightFactor(float value);
    float opacity() const { return m_display->opacity(); }
    void setOpacity(float value);
    float wanderExtentFactor() const { return m_display->wanderExtentFactor(); }
    void setWanderExtentFactor(float value);
    float zoomScale() const { return m_display->zoomScale(); }
    void setZoomScale(float value);

    // All copy. Null leaves the symbol as it is.
    QmlMarkerSymbol* courseSymbol() const;
    void setCourseSymbol(QmlMarkerSymbol* symbol);
    QmlMarkerSymbol* defaultSymbol() const;
    void setDefaultSymbol(QmlMarkerSymbol* symbol);
    QmlMarkerSymbol* headingSymbol() const;
    void setHeadingSymbol(QmlMarkerSymbol* symbol);
    QmlMarkerSymbol* pingSymbol() const;
    void setPingSymbol(QmlMarkerSymbol* symbol);
    QmlFillSymbol* accuracySymbol() const;
    void setAccuracySymbol(QmlFillSymbol* symbol);

    // The last fix, on WGS 84 and in the map's spatial reference; null without one. Each is one
    // object, which follows the later fixes.
    QmlPoint* geoPoint();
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
    void navigationPointHeightFactorChanged();
    void opacityChanged();
    void wanderExtentFactorChanged();
    void zoomScaleChanged();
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
    QmlPoint* refreshed(QPointer<QmlPoint>& held, const VorlRuntimeQt::Point& point);

    const QPointer<VorlRuntimeQt::Map> m_map;
    VorlRuntimeQt::PositionDisplay* m_display = nullptr; // never null afterwards
    QmlPositionSource* m_adapter = nullptr;
    QPointer<QObject> m_compass;

    // The map keeps the last position, which must not pass for the present one. Before the first
    // source, a host program may have given the runtime display one of its own.
    bool m_isActive = true;

    // What the application wants while the source is active.
    bool m_showAccuracy = true;
    bool m_showPing = true;
    bool m_showPosition = true;

    QGeoPositionInfo m_lastPosition;
    QPointer<QmlPoint> m_geoPoint;
    QPointer<QmlPoint> m_mapPoint;
};
