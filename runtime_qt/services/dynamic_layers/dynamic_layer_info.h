#pragma once

#include "runtime_qt/services/dynamic_layers/drawing_info.h"
#include "runtime_qt/services/dynamic_layers/layer_info.h"
#include "runtime_qt/services/time/time_options.h"

namespace VorlRuntimeQt {

// A dynamic layer info asks a map service to draw one of its layers otherwise than it would.
class DynamicLayerInfo : public LayerInfo {
    Q_OBJECT

public:
    explicit DynamicLayerInfo(QObject* parent = nullptr) : LayerInfo(parent) {}

    // Unless one is given, the source is the service's layer of that id.
    explicit DynamicLayerInfo(int layerId, QObject* parent = nullptr)
        : DynamicLayerInfo(layerId, nullptr, nullptr, parent) {}
    DynamicLayerInfo(int layerId, bool visible, QObject* parent = nullptr);
    DynamicLayerInfo(int layerId, DrawingInfo* drawingInfo, QObject* parent = nullptr)
        : DynamicLayerInfo(layerId, drawingInfo, nullptr, parent) {}
    DynamicLayerInfo(int layerId, DrawingInfo* drawingInfo, LayerSource* source, QObject* parent);

    DynamicLayerInfo* clone(QObject* parent = nullptr) const override {
        return new DynamicLayerInfo(*this, parent);
    }

    DrawingInfo* drawingInfo() const { return drawingInfo_; }
    void setDrawingInfo(DrawingInfo* info) { drawingInfo_ = info; }
    TimeOptions* timeOptions() const { return timeOptions_; }
    void setTimeOptions(TimeOptions* options) { timeOptions_ = options; }

    // The flag is no part of the JSON: a hidden layer is not sent at all.
    bool isVisible() const { return visible_; }
    void setVisible(bool visible) { visible_ = visible; }

    // Makes the service's layer of this id the source again. All else stays.
    void resetToDefault();

    // The source, the drawing info and the time options stay where the JSON has no usable one.
    void fromVariantMap(const QVariantMap& json) override;
    QVariantMap toVariantMap() const override;

private:
    DynamicLayerInfo(const DynamicLayerInfo& other, QObject* parent);

    QPointer<DrawingInfo> drawingInfo_;
    QPointer<TimeOptions> timeOptions_;
    bool visible_ = true;
};

// This value holds the dynamic layer infos of one map service layer.
class DynamicLayerInfoCollection : public Layer_info_collection<DynamicLayerInfo> {
public:
    using Layer_info_collection::Layer_info_collection;

    void resetToDefault() { clear(); }

    // In the order of their ids.
    QList<DynamicLayerInfo*> visibleList() const;
};

} // namespace VorlRuntimeQt
