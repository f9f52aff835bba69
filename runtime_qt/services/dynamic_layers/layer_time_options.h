#pragma once

#include "runtime_qt/services/dynamic_layers/layer_info.h"
#include "runtime_qt/services/time/time_options.h"

namespace VorlRuntimeQt {

// This object gives one layer of a map service its time options.
class LayerTimeOptions : public LayerInfo {
    Q_OBJECT

public:
    explicit LayerTimeOptions(QObject* parent = nullptr) : LayerInfo(parent) {}
    explicit LayerTimeOptions(int layerId, QObject* parent = nullptr)
        : LayerInfo(layerId, nullptr, parent) {}
    LayerTimeOptions(int layerId, TimeOptions* options, QObject* parent)
        : LayerInfo(layerId, nullptr, parent), timeOptions_(options) {}

    LayerTimeOptions* clone(QObject* parent = nullptr) const override {
        return new LayerTimeOptions(*this, parent);
    }

    TimeOptions* timeOptions() const { return timeOptions_; }
    void setTimeOptions(TimeOptions* options) { timeOptions_ = options; }

    // The JSON has one member, named by the layer id, and none without time options. Of several,
    // the one whose name sorts first is read.
    void fromVariantMap(const QVariantMap& json) override;
    QVariantMap toVariantMap() const override;

private:
    LayerTimeOptions(const LayerTimeOptions& other, QObject* parent);

    QPointer<TimeOptions> timeOptions_;
};

// This value holds the time options of the layers of one map service.
class LayerTimeOptionsCollection : public Layer_info_collection<LayerTimeOptions> {
public:
    using Layer_info_collection::Layer_info_collection;

    QList<LayerTimeOptions*> timeOptionsList() const { return infos(); }

    // The "layerTimeOptions" item of a request: one object with a member for each of the layers.
    static QVariantMap requestValue(const QList<LayerTimeOptions*>& options);
};

} // namespace VorlRuntimeQt
