#pragma once

#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/core/record.h"
#include "runtime_qt/services/base/json_object.h"
#include "runtime_qt/symbols/renderers/renderer.h"

#include <QPointer>

namespace VorlRuntimeQt {

using LabelPlacement = QmlEnums::LabelPlacement;
using enum QmlEnums::LabelPlacement;

// This object is one class of a layer's labels: which features get them, what they say and how
// they look.
class LabelingInfo : public Json_object {
    Q_OBJECT

public:
    explicit LabelingInfo(QObject* parent = nullptr) : Json_object(parent) {}

    LabelingInfo* clone(QObject* parent = nullptr) const;

    LabelPlacement labelPlacement() const { return values_.placement; }
    void setLabelPlacement(LabelPlacement placement) { values_.placement = placement; }
    QString labelExpression() const { return values_.expression; }
    void setLabelExpression(const QString& expression) { values_.expression = expression; }
    bool isUseCodedValues() const { return values_.useCodedValues; }
    void setUseCodedValues(bool use) { values_.useCodedValues = use; }
    Symbol symbol() const { return values_.symbol; }
    void setSymbol(const Symbol& symbol) { values_.symbol = symbol; }
    QString where() const { return values_.where; }
    void setWhere(const QString& where) { values_.where = where; }

    // 0 for no limit; NaN before anything was set or read.
    double minScale() const { return values_.minScale; }
    void setMinScale(double scale) { values_.minScale = scale; }
    double maxScale() const { return values_.maxScale; }
    void setMaxScale(double scale) { values_.maxScale = scale; }

    // A symbol that cannot be read is logged, and gives way to a plain one.
    void fromVariantMap(const QVariantMap& json) override;
    QVariantMap toVariantMap() const override;

    static LabelPlacement labelPlacementFromString(const QString& literal);
    static QString labelPlacementToString(LabelPlacement placement);

private:
    struct Values {
        LabelPlacement placement = LabelPlacementUnknown;
        QString expression;
        bool useCodedValues = false;
        Symbol symbol;
        double minScale = qQNaN();
        double maxScale = qQNaN();
        QString where;

        static const Record<Values>& record();
    } values_;
};

// This object says how a service draws one of its layers.
class DrawingInfo : public Json_object {
    Q_OBJECT

public:
    explicit DrawingInfo(QObject* parent = nullptr) : Json_object(parent) {}
    DrawingInfo(Renderer* renderer, float opacity, QObject* parent = nullptr)
        : Json_object(parent), renderer_(renderer), opacity_(opacity) {}

    DrawingInfo* clone(QObject* parent = nullptr) const;

    Renderer* renderer() const { return renderer_; }
    void setRenderer(Renderer* renderer) { renderer_ = renderer; }
    QList<LabelingInfo*> labelingInfo() const;
    void setLabelingInfo(const QList<LabelingInfo*>& infos);

    bool scaleSymbols() const { return scaleSymbols_; }
    void setScaleSymbols(bool scale) { scaleSymbols_ = scale; }
    bool showLabels() const { return showLabels_; }
    void setShowLabels(bool show) { showLabels_ = show; }

    // These are one value, from 0 to 1 and from 100 to 0. The setters ignore any other.
    float opacity() const { return opacity_; }
    void setOpacity(float opacity);
    int transparency() const;
    void setTransparency(int percent);

    // The opacity and the renderer stay where the JSON has none. A symbol that cannot be read is
    // logged, and gives way to a plain one.
    void fromVariantMap(const QVariantMap& json) override;
    QVariantMap toVariantMap() const override;

private:
    void readOpacity(const QVariantMap& json);

    QList<QPointer<LabelingInfo>> labelingInfos_;
    QPointer<Renderer> renderer_;
    bool scaleSymbols_ = false;
    bool showLabels_ = true;
    float opacity_ = 1;
};

} // namespace VorlRuntimeQt
