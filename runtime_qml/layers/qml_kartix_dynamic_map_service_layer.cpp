/*
 * Presents a map service's sublayers, drawing options and times to QML as wrappers of the runtime
 * layer's objects. The getters ask the runtime layer at each call, so this class stores no copy
 * that could grow stale. The lists reach their data through private accessors that are passed to
 * `valueList` as member pointers. What comes from the service shares one change signal, while the
 * writable time interval has its own.
 */
#include "runtime_qml/layers/qml_kartix_dynamic_map_service_layer.h"

#include "runtime_qml/base/kept_parts.h"
#include "runtime_qml/base/part_link.h"
#include "runtime_qml/base/qml_list.h"

using VorlRuntimeQt::MapServiceLayerInfo;
using VorlRuntimeQt::TimeExtent;
using VorlRuntimeQt::TimeInfo;

QmlKartixDynamicMapServiceLayer::QmlKartixDynamicMapServiceLayer(Runtime* layer, QObject* parent)
    : QmlDynamicLayer(layer, parent) {
    // Any change of status counts as a change of the description, so bindings that ran before the
    // layer was initialized read the lists and times again afterwards.
    connect(this, &QmlLayer::statusChanged, this, &QmlKartixDynamicMapServiceLayer::serviceChanged);
}

QQmlListProperty<QmlMapServiceLayerInfo> QmlKartixDynamicMapServiceLayer::layers() {
    return valueList<QmlMapServiceLayerInfo, &QmlKartixDynamicMapServiceLayer::rtSubLayers>(this);
}

QmlMapServiceLayerInfo* QmlKartixDynamicMapServiceLayer::subLayerById(int layerId) const {
    return keptPart(
        this, getWrapper<MapServiceLayerInfo, QmlMapServiceLayerInfo>(rt()->subLayer(layerId)));
}

QmlMapServiceLayerInfo*
QmlKartixDynamicMapServiceLayer::subLayerByName(const QString& layerName) const {
    return keptPart(
        this, getWrapper<MapServiceLayerInfo, QmlMapServiceLayerInfo>(rt()->subLayer(layerName)));
}

QQmlListProperty<QmlDynamicLayerInfo> QmlKartixDynamicMapServiceLayer::dynamicLayerInfos() {
    return valueList<QmlDynamicLayerInfo, &QmlKartixDynamicMapServiceLayer::rtDynamicLayerInfos>(
        this);
}

QQmlListProperty<QmlLayerTimeOptions> QmlKartixDynamicMapServiceLayer::layerTimeOptions() {
    return valueList<QmlLayerTimeOptions, &QmlKartixDynamicMapServiceLayer::rtLayerTimeOptions>(
        this);
}

QmlTimeInfo* QmlKartixDynamicMapServiceLayer::timeInfo() const {
    return getWrapper<TimeInfo, QmlTimeInfo>(rt()->timeInfo());
}

QmlTimeExtent* QmlKartixDynamicMapServiceLayer::timeExtent() const {
    return getWrapper<TimeExtent, QmlTimeExtent>(rt()->timeExtent());
}

QmlTimeExtent* QmlKartixDynamicMapServiceLayer::timeInterval() const {
    return getWrapper<TimeExtent, QmlTimeExtent>(rt()->timeInterval());
}

void QmlKartixDynamicMapServiceLayer::setTimeInterval(QmlTimeExtent* interval) {
    acceptObject("timeInterval", &QmlKartixDynamicMapServiceLayer::setTimeInterval, interval);
    // The signal depends on what `linkPart` returns, so an assignment that it reports as no change
    // wakes no bindings.
    if (linkPart(rt(), "timeInterval", &Runtime::timeInterval, &Runtime::setTimeInterval, interval))
        emit timeIntervalChanged();
}
