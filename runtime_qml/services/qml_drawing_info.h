#pragma once

#include "runtime_qml/base/qml_json_object.h"
#include "runtime_qml/symbols/qml_renderer.h"
#include "runtime_qt/services/dynamic_layers/drawing_info.h"

#include <QQmlListProperty>

// The QML type LabelingInfo is one class of a layer's labels.
class QmlLabelingInfo : public QmlJsonObject<VorlRuntimeQt::LabelingInfo> {
    Q_OBJECT
    QML_PROPERTY(QmlEnums::LabelPlacement, labelPlacement, setLabelPlacement, *m_object)
    QML_PROPERTY(QString, labelExpression, setLabelExpression, *m_object)
    QML_PROPERTY(QString, where, setWhere, *m_object)
    QML_PROPERTY_OF(bool, useCodedValues, setUseCodedValues, *m_object, isUseCodedValues)
    QML_PROPERTY(double, minScale, setMinScale, *m_object)
    QML_PROPERTY(double, maxScale, setMaxScale, *m_object)
    Q_PROPERTY(QString labelPlacementString READ labelPlacementString NOTIFY labelPlacementChanged)
    Q_PROPERTY(QmlSymbol* symbol READ symbol WRITE setSymbol NOTIFY symbolChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlJsonObject::QmlJsonObject;

    QString labelPlacementString() const;

    // Both take a copy.
    QmlSymbol* symbol() const;
    void setSymbol(QmlSymbol* symbol);

signals:
    void symbolChanged();
};

// The QML type DrawingInfo says how a service draws one of its layers.
class QmlDrawingInfo : public QmlJsonObject<VorlRuntimeQt::DrawingInfo> {
    Q_OBJECT
    Q_PROPERTY(QmlRenderer* renderer READ renderer WRITE setRenderer NOTIFY rendererChanged)
    QML_PROPERTY(bool, scaleSymbols, setScaleSymbols, *m_object)
    QML_PROPERTY(bool, showLabels, setShowLabels, *m_object)
    Q_PROPERTY(double opacity READ opacity WRITE setOpacity NOTIFY opacityChanged)
    Q_PROPERTY(
        QQmlListProperty<QmlLabelingInfo> labelingInfo READ labelingInfo NOTIFY labelingInfoChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlJsonObject::QmlJsonObject;

    // It is shared: later changes of the renderer count.
    QmlRenderer* renderer() const;
    void setRenderer(QmlRenderer* renderer);

    double opacity() const { return m_object->opacity(); }
    void setOpacity(double opacity);
    QQmlListProperty<QmlLabelingInfo> labelingInfo();

signals:
    void rendererChanged();
    void opacityChanged();
    void labelingInfoChanged();

private:
    QList<VorlRuntimeQt::LabelingInfo*> rtLabelingInfo() const { return m_object->labelingInfo(); }
};
