/*
 * Lets QML read and replace the parts of a layer info: its source, time options and drawing info.
 * The getters wrap the part that the runtime object holds now. The setters hand the wrapper to
 * linkPart, along with the runtime object's own getter and setter, and emit their signal only when
 * linkPart returns true.
 */
#include "runtime_qml/services/qml_layer_info.h"

#include "runtime_qml/base/part_link.h"

using namespace VorlRuntimeQt;

// A source comes in more than one kind, so a factory picks the wrapper class by its type.
QmlLayerSource* QmlLayerInfo::layerSource() const {
    return QmlLayerSourceFactory::create(rtObject()->layerSource());
}

void QmlLayerInfo::setLayerSource(QmlLayerSource* value) {
    // Null brings a warning but no early return: linkPart still gets it, and its result decides
    // about the signal.
    if (!value)
        setPropertyNullWarning("layerSource");
    if (linkPart(rtObject(), "layerSource", &LayerInfo::layerSource, &LayerInfo::setLayerSource,
                 value))
        emit layerSourceChanged();
}

QmlTimeOptions* QmlDynamicLayerInfo::timeOptions() const {
    return getWrapper<TimeOptions, QmlTimeOptions>(rtDynamicLayerInfo()->timeOptions());
}

void QmlDynamicLayerInfo::setTimeOptions(QmlTimeOptions* value) {
    if (!value)
        setPropertyNullWarning("timeOptions");
    if (linkPart(rtDynamicLayerInfo(), "timeOptions", &DynamicLayerInfo::timeOptions,
                 &DynamicLayerInfo::setTimeOptions, value))
        emit timeOptionsChanged();
}

QmlDrawingInfo* QmlDynamicLayerInfo::drawingInfo() const {
    return getWrapper<DrawingInfo, QmlDrawingInfo>(rtDynamicLayerInfo()->drawingInfo());
}

void QmlDynamicLayerInfo::setDrawingInfo(QmlDrawingInfo* value) {
    if (!value)
        setPropertyNullWarning("drawingInfo");
    if (linkPart(rtDynamicLayerInfo(), "drawingInfo", &DynamicLayerInfo::drawingInfo,
                 &DynamicLayerInfo::setDrawingInfo, value))
        emit drawingInfoChanged();
}

void QmlDynamicLayerInfo::resetToDefault() {
    rtDynamicLayerInfo()->resetToDefault();
    // The reset works on the runtime object directly and bypasses setLayerSource, so without this
    // signal QML bindings would go on showing the former source.
    emit layerSourceChanged();
}

QmlTimeOptions* QmlLayerTimeOptions::timeOptions() const {
    return getWrapper<TimeOptions, QmlTimeOptions>(rtLayerTimeOptions()->timeOptions());
}

void QmlLayerTimeOptions::setTimeOptions(QmlTimeOptions* value) {
    if (!value)
        setPropertyNullWarning("timeOptions");
    if (linkPart(rtLayerTimeOptions(), "timeOptions", &LayerTimeOptions::timeOptions,
                 &LayerTimeOptions::setTimeOptions, value))
        emit timeOptionsChanged();
}
