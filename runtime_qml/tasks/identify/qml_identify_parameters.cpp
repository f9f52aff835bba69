/*
 * Backs the QML properties that tell where and how to identify features with one runtime value,
 * m_value. Most setters here keep the former value, write the new one, read it back and compare
 * the two, so that a signal stands for a real change. The value holds mere pointers to its time
 * extent, dynamic layers and time options, so the methods for these also store a link or holder
 * beside it and must change both together. rtIdentifyParameters gives the finished value to
 * whoever runs the request.
 */
#include "runtime_qml/tasks/identify/qml_identify_parameters.h"

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/tasks/identify/layer_definitions.h"

using namespace VorlRuntimeQt;

IdentifyParameters QmlIdentifyParameters::rtIdentifyParameters(const QVariant& argument) {
    const auto* const wrapper = JsonUtility::unwrapped(argument).value<QmlIdentifyParameters*>();
    return wrapper ? wrapper->m_value : IdentifyParameters();
}

void QmlIdentifyParameters::setGeometry(QmlGeometry* geometry) {
    m_declared.note("geometry", this, &QmlIdentifyParameters::setGeometry, geometry);
    const auto former = m_value.geometry();
    m_value.setGeometry(geometry ? geometry->rtGeometry() : Geometry());
    tellIfOther(former, m_value.geometry(), &QmlIdentifyParameters::geometryChanged);
}

void QmlIdentifyParameters::setMapExtent(QmlEnvelope* extent) {
    m_declared.note("mapExtent", this, &QmlIdentifyParameters::setMapExtent, extent);
    const auto former = m_value.mapExtent();
    m_value.setMapExtent(extent ? extent->rtEnvelope() : Envelope());
    tellIfOther(former, m_value.mapExtent(), &QmlIdentifyParameters::mapExtentChanged);
}

void QmlIdentifyParameters::setTolerance(double pixels) {
    if (pixels == tolerance())
        return;
    // Written with a negation so that NaN, for which the comparison is false, is refused like the
    // infinities. The bound also keeps the conversion to int below defined.
    if (!(std::abs(pixels) <= INT_MAX))
        return raiseError(QmlEnums::CategoryProperty, "The tolerance is no number of pixels.");
    // The conversion cuts off the fraction: 7.9 is stored as 7.
    m_value.setTolerance(int(pixels));
    emit toleranceChanged();
}

void QmlIdentifyParameters::setLayerMode(QmlEnums::LayerMode mode) {
    if (!acceptEnum(mode))
        return;
    const auto former = m_value.layerMode();
    m_value.setLayerMode(mode);
    tellIfOther(former, m_value.layerMode(), &QmlIdentifyParameters::layerModeChanged);
}

void QmlIdentifyParameters::setLayers(const QList<int>& ids) {
    const auto former = m_value.layers();
    m_value.setLayers(ids);
    tellIfOther(former, m_value.layers(), &QmlIdentifyParameters::layersChanged);
}

// The value has the definitions by layer id, QML has them by expression, so the getter and the
// setter convert in opposite directions.
QVariantMap QmlIdentifyParameters::layerDefinitions() const {
    return LayerDefinitions::byExpression(m_value.layerDefs());
}

void QmlIdentifyParameters::setLayerDefinitions(const QVariantMap& definitions) {
    const auto former = m_value.layerDefs();
    m_value.setLayerDefs(LayerDefinitions::byId(definitions));
    tellIfOther(former, m_value.layerDefs(), &QmlIdentifyParameters::layerDefinitionsChanged);
}

QmlTimeExtent* QmlIdentifyParameters::timeExtent() const {
    return getWrapper<TimeExtent, QmlTimeExtent>(m_value.time());
}

void QmlIdentifyParameters::setTimeExtent(QmlTimeExtent* extent) {
    // Pointers are compared here, so writing the same extent again emits nothing.
    const auto* const former = m_value.time();
    const auto set = [this](TimeExtent* time) { m_value.setTime(time); };
    if (extent) {
        // For an extent, the link puts the pointer into the value through `set`. A former link
        // ends when emplace makes the new one.
        m_time.emplace(
            extent->held(), [this] { return m_value.time(); }, set);
    } else {
        setPropertyNullWarning("timeExtent");
        // Link and pointer go together, or the value would point to an extent that nothing here
        // keeps alive.
        m_time.reset();
        set(nullptr);
    }
    if (m_value.time() != former)
        emit timeExtentChanged();
}

QQmlListProperty<QmlLayerInfo> QmlIdentifyParameters::dynamicLayers() {
    using Self = QmlIdentifyParameters;
    return objectList<&Self::dynamicLayerCount, &Self::dynamicLayerAt, &Self::appendDynamicLayer,
                      &Self::clearDynamicLayers>(this);
}

QmlLayerInfo* QmlIdentifyParameters::dynamicLayerAt(int index) const {
    return getWrapper<LayerInfo, QmlLayerInfo>(m_value.dynamicLayers().at(index));
}

void QmlIdentifyParameters::appendDynamicLayer(QmlLayerInfo* layer) {
    if (!acceptElement("dynamicLayers", layer))
        return;
    // The holder comes first, so the value has no pointer to a layer that is not held.
    m_dynamicLayers.push_back(layer->held());
    m_value.setDynamicLayers(m_value.dynamicLayers() << layer->rtLayerInfo());
    emit dynamicLayersChanged();
}

void QmlIdentifyParameters::clearDynamicLayers() {
    // The reverse order of appending: the value lets go of its pointers before the holders end.
    m_value.setDynamicLayers({});
    m_dynamicLayers.clear();
    emit dynamicLayersChanged();
}

QQmlListProperty<QmlLayerTimeOptions> QmlIdentifyParameters::layerTimeOptions() {
    using Self = QmlIdentifyParameters;
    return objectList<&Self::timeOptionsCount, &Self::timeOptionsAt, &Self::appendTimeOptions,
                      &Self::clearTimeOptions>(this);
}

QmlLayerTimeOptions* QmlIdentifyParameters::timeOptionsAt(int index) const {
    return getWrapper<LayerTimeOptions, QmlLayerTimeOptions>(m_value.layerTimeOptions().at(index));
}

void QmlIdentifyParameters::appendTimeOptions(QmlLayerTimeOptions* options) {
    if (!acceptElement("layerTimeOptions", options))
        return;
    m_timeOptions.push_back(options->held());
    m_value.setLayerTimeOptions(m_value.layerTimeOptions() << options->rtLayerTimeOptions());
    emit layerTimeOptionsChanged();
}

void QmlIdentifyParameters::clearTimeOptions() {
    // As with the dynamic layers, the pointers go before what holds them.
    m_value.setLayerTimeOptions({});
    m_timeOptions.clear();
    emit layerTimeOptionsChanged();
}
