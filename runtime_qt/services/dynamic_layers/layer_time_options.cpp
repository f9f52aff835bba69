#include "runtime_qt/services/dynamic_layers/layer_time_options.h"

namespace VorlRuntimeQt {

LayerTimeOptions::LayerTimeOptions(const LayerTimeOptions& other, QObject* parent)
    : LayerInfo(other, parent), timeOptions_(cloneAsChild(other.timeOptions())) {}

void LayerTimeOptions::fromVariantMap(const QVariantMap& json) {
    if (json.isEmpty())
        return;
    setLayerId(json.firstKey().toInt());
    timeOptions_ = readChild<TimeOptions>(json.first().toMap());
}

QVariantMap LayerTimeOptions::toVariantMap() const {
    if (!timeOptions_)
        return {};
    return {{QString::number(layerId()), timeOptions_->toVariantMap()}};
}

QVariantMap LayerTimeOptionsCollection::requestValue(const QList<LayerTimeOptions*>& options) {
    QVariantMap json;
    for (const LayerTimeOptions* const layer : options) {
        if (!layer)
            continue;
        const QString id = QString::number(layer->layerId());
        json.insert(id, layer->toVariantMap().value(id).toMap());
    }
    return json;
}

} // namespace VorlRuntimeQt
