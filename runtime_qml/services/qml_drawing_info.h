#pragma once

#include "runtime_qml/base/qml_json_object.h"
#include "runtime_qml/symbols/qml_renderer.h"
#include "runtime_qt/services/dynamic_layers/drawing_info.h"

#include <QQmlListProperty>

// The QML type LabelingInfo is one class of a layer's labels: which features get them, what they
// say and how they look.
class QmlLabelingInfo : public QmlJsonObject<VorlRuntimeQt::LabelingInfo> {
    Q_OBJECT
    // Where the label stands beside its feature. `Enums.LabelPlacementUnknown`, as at first, leaves
    // it to the service.
    QML_PROPERTY(QmlEnums::LabelPlacement, labelPlacement, setLabelPlacement, *m_object)
    // What the label says, with fields in brackets, such as "[NAME]".
    QML_PROPERTY(QString, labelExpression, setLabelExpression, *m_object)
    // Which features get these labels, as an SQL condition. Empty for all.
    QML_PROPERTY(QString, where, setWhere, *m_object)
    // Whether the label shows the name of a coded value, rather than its code.
    QML_PROPERTY_OF(bool, useCodedValues, setUseCodedValues, *m_object, isUseCodedValues)
    // The labels are hidden when the map is zoomed out beyond 1 : `minScale`. 0 for no limit.
    QML_PROPERTY(double, minScale, setMinScale, *m_object)
    // The labels are hidden when the map is zoomed in beyond 1 : `maxScale`. 0 for no limit.
    QML_PROPERTY(double, maxScale, setMaxScale, *m_object)
    // The `labelPlacement` as services write it.
    Q_PROPERTY(QString labelPlacementString READ labelPlacementString NOTIFY labelPlacementChanged)
    Q_PROPERTY(QmlSymbol* symbol READ symbol WRITE setSymbol NOTIFY symbolChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlJsonObject::QmlJsonObject;

    void setJson(const QVariantMap& json) override {
        QmlJsonObject::setJson(QmlSymbol::readableJson(json));
    }

    QString labelPlacementString() const;

    // Copied when it is read and when it is written, so set it again after a change.
    QmlSymbol* symbol() const;
    void setSymbol(QmlSymbol* symbol);

signals:
    void symbolChanged();
};

// The QML type DrawingInfo says how a service draws one of its layers.
class QmlDrawingInfo : public QmlJsonObject<VorlRuntimeQt::DrawingInfo> {
    Q_OBJECT
    Q_PROPERTY(QmlRenderer* renderer READ renderer WRITE setRenderer NOTIFY rendererChanged)
    // Whether the symbols grow and shrink with the map. Off at first.
    QML_PROPERTY(bool, scaleSymbols, setScaleSymbols, *m_object)
    // On at first.
    QML_PROPERTY(bool, showLabels, setShowLabels, *m_object)
    // From 0, which is invisible, to 1. Other numbers are ignored.
    Q_PROPERTY(double opacity READ opacity WRITE setOpacity NOTIFY opacityChanged)
    // One for each class of labels. They are set through `json`.
    Q_PROPERTY(
        QQmlListProperty<QmlLabelingInfo> labelingInfo READ labelingInfo NOTIFY labelingInfoChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlJsonObject::QmlJsonObject;

    void setJson(const QVariantMap& json) override {
        QmlJsonObject::setJson(QmlSymbol::readableJson(json));
    }

    // The renderer is shared: later changes of the renderer count.
    QmlRenderer* renderer() const;
    void setRenderer(QmlRenderer* renderer);

    double opacity() const { return shortDecimal(m_object->opacity()); }
    void setOpacity(double opacity);
    QQmlListProperty<QmlLabelingInfo> labelingInfo();

signals:
    void rendererChanged();
    void opacityChanged();
    void labelingInfoChanged();

private:
    QList<VorlRuntimeQt::LabelingInfo*> rtLabelingInfo() const { return m_object->labelingInfo(); }
};
