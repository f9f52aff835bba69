/*
 * Implements the wrappers for a map service's description and its sub-layers. Lists reach QML
 * through valueList, while single sub-layers are wrapped and passed through keptPart. Writing JSON
 * replaces the service's value and then sends the one signal that nearly all its properties share.
 */
#include "runtime_qml/services/qml_map_service_info.h"

#include "runtime_qml/base/kept_parts.h"
#include "runtime_qml/base/qml_list.h"
#include "runtime_qt/geometry/geometry_engine.h"

QString QmlMapServiceLayerInfo::geometryTypeString() const {
    return VorlRuntimeQt::GeometryEngine::toStringfromGeometryType(m_info->geometryType());
}

QmlMapServiceLayerInfo* QmlMapServiceLayerInfo::parentLayer() const {
    return keptPart(this, getWrapper<Info, QmlMapServiceLayerInfo>(m_info->parentLayer()));
}

void QmlMapServiceLayerInfo::setParentLayer(QmlMapServiceLayerInfo* layer) {
    const bool given = acceptObject("parentLayer", &QmlMapServiceLayerInfo::setParentLayer, layer);
    // The former parent must be fetched before the write, since tellIfOther is given the parents
    // from before and after.
    const auto former = m_info->parentLayer();
    // A layer that acceptObject turns down is written as null, which clears the parent.
    m_info->setParentLayer(given ? layer->rtObject() : nullptr);
    tellIfOther(former, m_info->parentLayer(), &QmlMapServiceLayerInfo::parentLayerChanged);
}

QQmlListProperty<QmlMapServiceLayerInfo> QmlMapServiceLayerInfo::subLayerInfos() {
    return valueList<QmlMapServiceLayerInfo, &QmlMapServiceLayerInfo::rtSubLayers>(this);
}

QmlMapServiceLayerInfo* QmlMapServiceLayerInfo::childLayer(int index) const {
    return keptPart(this, getWrapper<Info, QmlMapServiceLayerInfo>(m_info->childLayer(index)));
}

int QmlMapServiceLayerInfo::childLayerIndex(QmlMapServiceLayerInfo* child) const {
    return child ? m_info->childLayerIndex(child->rtObject()) : -1;
}

void QmlMapServiceLayerInfo::addLayer(QmlMapServiceLayerInfo* layer) {
    if (!layer)
        return;
    Info* const child = layer->m_info->clone();
    m_info->addLayer(child);
    // From here on the wrapper holds the clone in the group, so changes made through it reach the
    // member. A layer added to itself is left out, or this wrapper would stop standing for the
    // group and become its own member.
    if (layer->rtObject() != rtObject())
        layer->m_info = HeldObject<Info>::lent(child);
    emit subLayerInfosChanged();
}

void QmlMapServiceInfo::setJson(const QVariantMap& json) {
    // The url isn't taken from the JSON but from the present value. Without one, an error is
    // raised, the value stays as it was and no signal is sent.
    if (url().isEmpty()) {
        raiseError(QmlEnums::CategoryProperty, QString(S_FROM_JSON_PROPERTY_REQUIRED).arg("url"));
        return;
    }
    m_value.fromVariantMap(json, url());
    emit changed();
}

QmlTimeInfo* QmlMapServiceInfo::timeInfo() const {
    return getWrapper<VorlRuntimeQt::TimeInfo, QmlTimeInfo>(m_value.timeInfo());
}

QQmlListProperty<QmlMapServiceLayerInfo> QmlMapServiceInfo::layers() {
    return valueList<QmlMapServiceLayerInfo, &QmlMapServiceInfo::rtLayers>(this);
}

QQmlListProperty<QmlTable> QmlMapServiceInfo::tables() {
    return valueList<QmlTable, &QmlMapServiceInfo::rtTables>(this);
}
