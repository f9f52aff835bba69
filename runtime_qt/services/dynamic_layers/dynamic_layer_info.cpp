/*
 * Extends a layer info with drawing info, time options and a visibility flag, and converts the
 * first two to and from JSON. The constructors that take an id end in one that supplies a map
 * layer source when none is given. The flag decides what the collection's visible list returns.
 */
#include "runtime_qt/services/dynamic_layers/dynamic_layer_info.h"

namespace VorlRuntimeQt {

DynamicLayerInfo::DynamicLayerInfo(int layerId, bool visible, QObject* parent)
    : DynamicLayerInfo(layerId, parent) {
    // A delegating constructor cannot initialize members itself, so the flag is set once the other
    // one is done.
    visible_ = visible;
}

DynamicLayerInfo::DynamicLayerInfo(int layerId, DrawingInfo* drawingInfo, LayerSource* source,
                                   QObject* parent)
    : LayerInfo(layerId, source, parent), drawingInfo_(drawingInfo) {
    if (!source)
        resetToDefault();
}

DynamicLayerInfo::DynamicLayerInfo(const DynamicLayerInfo& other, QObject* parent)
    : LayerInfo(other, parent), drawingInfo_(cloneAsChild(other.drawingInfo())),
      timeOptions_(cloneAsChild(other.timeOptions())), visible_(other.visible_) {}

void DynamicLayerInfo::resetToDefault() {
    // The source takes the id of this moment: after a reset at id 3, setLayerId(5) leaves it
    // naming layer 3.
    setLayerSource(new LayerMapSource(layerId(), this));
}

void DynamicLayerInfo::fromVariantMap(const QVariantMap& json) {
    setLayerId(json["id"].toInt());
    setDefinitionExpression(json["definitionExpression"].toString());
    // The type must match in case here, and null keeps the present source. The base class would
    // accept "MAPLAYER", and would drop the source for an unknown type.
    if (auto* const source = LayerSource::create(json["source"].toMap(), Qt::CaseSensitive, this))
        setLayerSource(source);
    if (const QVariantMap options = json["layerTimeOptions"].toMap(); !options.isEmpty())
        timeOptions_ = readChild<TimeOptions>(options);
    if (const QVariantMap drawing = json["drawingInfo"].toMap(); !drawing.isEmpty())
        drawingInfo_ = readChild<DrawingInfo>(drawing);
}

QVariantMap DynamicLayerInfo::toVariantMap() const {
    QVariantMap json = LayerInfo::toVariantMap();
    if (drawingInfo_)
        json["drawingInfo"] = drawingInfo_->toVariantMap();
    if (timeOptions_)
        json["layerTimeOptions"] = timeOptions_->toVariantMap();
    return json;
}

QList<DynamicLayerInfo*> DynamicLayerInfoCollection::visibleList() const {
    QList<DynamicLayerInfo*> visible;
    for (DynamicLayerInfo* const info : infos()) {
        if (info->isVisible())
            visible.append(info);
    }
    return visible;
}

} // namespace VorlRuntimeQt
