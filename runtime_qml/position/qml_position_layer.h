#pragma once

#include "runtime_qml/layers/qml_graphics_layer.h"
#include "runtime_qml/symbols/qml_line_symbol.h"
#include "runtime_qml/symbols/qml_marker_symbol.h"
#include "runtime_qt/layers/graphics/position_layer.h"

class QmlPositionSource;

// The QML type PositionLayer draws the device's position and its track as graphics. It never
// removes the track. What is set counts from the next position on.
class QmlPositionLayer : public QmlGraphicsLayer {
    Q_OBJECT
    Q_CLASSINFO("DefaultProperty", "positionSource")
    // The PositionSource of Qt Positioning that tells the position, or null.
    Q_PROPERTY(QObject* positionSource READ declarativePositionSource WRITE
                   setDeclarativePositionSource NOTIFY positionSourceChanged)
    // Whether a point marks each earlier position. On at first.
    QML_PROPERTY(bool, showTrackPoints, setShowTrackPoints, *rtPositionLayer())
    // Whether a line joins the positions. On at first.
    QML_PROPERTY(bool, showTrail, setShowTrail, *rtPositionLayer())
    // Whether a device that moves has the `courseSymbol`. On at first.
    QML_PROPERTY(bool, showCourseSymbol, setShowCourseSymbol, *rtPositionLayer())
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
    ~QmlPositionLayer() override;

    // A PositionSource, or null.
    QObject* declarativePositionSource() const;
    void setDeclarativePositionSource(QObject* source);

    // The line between the positions: at first red, 2 points wide. Copied when it is read and when
    // it is written, so set it again after a change. With null the line has no symbol.
    QmlLineSymbol* trailSymbol() const;
    void setTrailSymbol(QmlLineSymbol* symbol);
    // The marker at the last position. Copied like `trailSymbol`.
    QmlMarkerSymbol* defaultSymbol() const;
    void setDefaultSymbol(QmlMarkerSymbol* symbol);
    // The marker while the device moves, which points in its direction. Copied like `trailSymbol`.
    QmlMarkerSymbol* courseSymbol() const;
    void setCourseSymbol(QmlMarkerSymbol* symbol);
    // The marker at each earlier position: at first a green circle. Copied like `trailSymbol`.
    QmlMarkerSymbol* trackPointSymbol() const;
    void setTrackPointSymbol(QmlMarkerSymbol* symbol);

signals:
    void positionSourceChanged();
    void trailSymbolChanged();
    void defaultSymbolChanged();
    void courseSymbolChanged();
    void trackPointSymbolChanged();

    // Never emitted.
    void modeChanged();
    // Never emitted.
    void autoFocusBoundaryChanged();

protected:
    VorlRuntimeQt::GraphicsLayer* createRtLayer(VorlRuntimeQt::RenderingMode mode) const override;

private:
    VorlRuntimeQt::PositionLayer* rtPositionLayer() const {
        return static_cast<VorlRuntimeQt::PositionLayer*>(rtLayer());
    }

    QmlPositionSource* m_adapter = nullptr;
};
