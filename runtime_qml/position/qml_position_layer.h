#pragma once

#include "runtime_qml/layers/qml_graphics_layer.h"
#include "runtime_qml/symbols/qml_line_symbol.h"
#include "runtime_qml/symbols/qml_marker_symbol.h"
#include "runtime_qt/layers/graphics/position_layer.h"

class QmlPositionSource;

// The QML type PositionLayer draws the device's position and its track as graphics.
class QmlPositionLayer : public QmlGraphicsLayer {
    Q_OBJECT
    Q_CLASSINFO("DefaultProperty", "positionSource")
    Q_PROPERTY(QObject* positionSource READ declarativePositionSource WRITE
                   setDeclarativePositionSource NOTIFY positionSourceChanged)
    Q_PROPERTY(bool showTrackPoints READ showTrackPoints WRITE setShowTrackPoints NOTIFY
                   showTrackPointsChanged)
    Q_PROPERTY(bool showTrail READ showTrail WRITE setShowTrail NOTIFY showTrailChanged)
    Q_PROPERTY(bool showCourseSymbol READ showCourseSymbol WRITE setShowCourseSymbol NOTIFY
                   showCourseSymbolChanged)
    Q_PROPERTY(
        QmlLineSymbol* trailSymbol READ trailSymbol WRITE setTrailSymbol NOTIFY trailSymbolChanged)
    Q_PROPERTY(QmlMarkerSymbol* defaultSymbol READ defaultSymbol WRITE setDefaultSymbol NOTIFY
                   defaultSymbolChanged)
    Q_PROPERTY(QmlMarkerSymbol* courseSymbol READ courseSymbol WRITE setCourseSymbol NOTIFY
                   courseSymbolChanged)
    Q_PROPERTY(QmlMarkerSymbol* trackPointSymbol READ trackPointSymbol WRITE setTrackPointSymbol
                   NOTIFY trackPointSymbolChanged)

public:
    QmlPositionLayer(VorlRuntimeQt::PositionLayer* layer, QObject* parent)
        : QmlGraphicsLayer(layer, parent) {}
    explicit QmlPositionLayer(QObject* parent = nullptr);
    QmlPositionLayer(const QVariantMap& json, QObject* parent);

    // A PositionSource, or null.
    QObject* declarativePositionSource() const;
    void setDeclarativePositionSource(QObject* source);

    bool showTrackPoints() const { return rtPositionLayer()->showTrackPoints(); }
    void setShowTrackPoints(bool show);
    bool showTrail() const { return rtPositionLayer()->showTrail(); }
    void setShowTrail(bool show);
    bool showCourseSymbol() const { return rtPositionLayer()->showCourseSymbol(); }
    void setShowCourseSymbol(bool show);

    // All copy. With null, that part of the track gets no symbol.
    QmlLineSymbol* trailSymbol() const;
    void setTrailSymbol(QmlLineSymbol* symbol);
    QmlMarkerSymbol* defaultSymbol() const;
    void setDefaultSymbol(QmlMarkerSymbol* symbol);
    QmlMarkerSymbol* courseSymbol() const;
    void setCourseSymbol(QmlMarkerSymbol* symbol);
    QmlMarkerSymbol* trackPointSymbol() const;
    void setTrackPointSymbol(QmlMarkerSymbol* symbol);

signals:
    void positionSourceChanged();
    void showTrackPointsChanged();
    void showTrailChanged();
    void showCourseSymbolChanged();
    void trailSymbolChanged();
    void defaultSymbolChanged();
    void courseSymbolChanged();
    void trackPointSymbolChanged();

    // These two are never emitted.
    void modeChanged();
    void autoFocusBoundaryChanged();

protected:
    VorlRuntimeQt::GraphicsLayer* createRtLayer(VorlRuntimeQt::RenderingMode mode) const override;

private:
    VorlRuntimeQt::PositionLayer* rtPositionLayer() const {
        return static_cast<VorlRuntimeQt::PositionLayer*>(rtLayer());
    }

    QmlPositionSource* m_adapter = nullptr;
};
