#pragma once

#include "runtime_qml/base/qml_json_object.h"
#include "runtime_qml/symbols/qml_renderer.h"
#include "runtime_qt/services/dynamic_layers/drawing_info.h"

#include <QQmlListProperty>

// The QML type LabelingInfo is one class of a layer's labels.
class QmlLabelingInfo : public QmlJsonObject<VorlRuntimeQt::LabelingInfo> {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::LabelPlacement labelPlacement READ labelPlacement WRITE setLabelPlacement
                   NOTIFY labelPlacementChanged)
    Q_PROPERTY(QString labelExpression READ labelExpression WRITE setLabelExpression NOTIFY
                   labelExpressionChanged)
    Q_PROPERTY(QString where READ where WRITE setWhere NOTIFY whereChanged)
    Q_PROPERTY(bool useCodedValues READ useCodedValues WRITE setUseCodedValues NOTIFY
                   useCodedValuesChanged)
    Q_PROPERTY(double minScale READ minScale WRITE setMinScale NOTIFY minScaleChanged)
    Q_PROPERTY(double maxScale READ maxScale WRITE setMaxScale NOTIFY maxScaleChanged)
    Q_PROPERTY(QString labelPlacementString READ labelPlacementString NOTIFY labelPlacementChanged)
    Q_PROPERTY(QmlSymbol* symbol READ symbol WRITE setSymbol NOTIFY symbolChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlJsonObject::QmlJsonObject;

    QmlEnums::LabelPlacement labelPlacement() const {
        return enumCast<QmlEnums::LabelPlacement>(m_object->labelPlacement());
    }
    void setLabelPlacement(QmlEnums::LabelPlacement value);
    QString labelExpression() const { return m_object->labelExpression(); }
    void setLabelExpression(const QString& value);
    QString where() const { return m_object->where(); }
    void setWhere(const QString& value);
    bool useCodedValues() const { return m_object->isUseCodedValues(); }
    void setUseCodedValues(bool value);
    double minScale() const { return m_object->minScale(); }
    void setMinScale(double value);
    double maxScale() const { return m_object->maxScale(); }
    void setMaxScale(double value);
    QString labelPlacementString() const;

    // Both take a copy.
    QmlSymbol* symbol() const;
    void setSymbol(QmlSymbol* symbol);

signals:
    void labelPlacementChanged();
    void labelExpressionChanged();
    void useCodedValuesChanged();
    void symbolChanged();
    void minScaleChanged();
    void maxScaleChanged();
    void whereChanged();
};

// The QML type DrawingInfo says how a service draws one of its layers.
class QmlDrawingInfo : public QmlJsonObject<VorlRuntimeQt::DrawingInfo> {
    Q_OBJECT
    Q_PROPERTY(QmlRenderer* renderer READ renderer WRITE setRenderer NOTIFY rendererChanged)
    Q_PROPERTY(bool scaleSymbols READ scaleSymbols WRITE setScaleSymbols NOTIFY scaleSymbolsChanged)
    Q_PROPERTY(bool showLabels READ showLabels WRITE setShowLabels NOTIFY showLabelsChanged)
    Q_PROPERTY(double opacity READ opacity WRITE setOpacity NOTIFY opacityChanged)
    Q_PROPERTY(
        QQmlListProperty<QmlLabelingInfo> labelingInfo READ labelingInfo NOTIFY labelingInfoChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlJsonObject::QmlJsonObject;

    // It is shared: later changes of the renderer count.
    QmlRenderer* renderer() const;
    void setRenderer(QmlRenderer* renderer);

    bool scaleSymbols() const { return m_object->scaleSymbols(); }
    void setScaleSymbols(bool value);
    bool showLabels() const { return m_object->showLabels(); }
    void setShowLabels(bool value);
    double opacity() const { return m_object->opacity(); }
    void setOpacity(double opacity);
    QQmlListProperty<QmlLabelingInfo> labelingInfo();

signals:
    void rendererChanged();
    void scaleSymbolsChanged();
    void showLabelsChanged();
    void opacityChanged();
    void labelingInfoChanged();

private:
    QList<VorlRuntimeQt::LabelingInfo*> rtLabelingInfo() const { return m_object->labelingInfo(); }
};
