/*
 * Translates between what scripts write and what the runtime's search parameters hold. The list
 * methods keep two things in step: the pointers in the value and the shares that keep their
 * targets alive.
 */
#include "runtime_qml/tasks/identify/qml_find_parameters.h"

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/tasks/identify/layer_definitions.h"

using namespace VorlRuntimeQt;

void QmlFindParameters::setOutputSpatialRef(QmlSpatialReference* reference) {
    const bool given =
        acceptObject("outputSpatialRef", &QmlFindParameters::setOutputSpatialRef, reference);
    const auto former = m_value.outputSpatialRef();
    // An object that is not accepted resets the reference to a default one, so the former one does
    // not linger.
    m_value.setOutputSpatialRef(given ? reference->rtSpatialReference() : SpatialReference());
    tellIfOther(former, m_value.outputSpatialRef(), &QmlFindParameters::outputSpatialRefChanged);
}

QVariantMap QmlFindParameters::layerDefinitions() const {
    return LayerDefinitions::byExpression(m_value.layerDefs());
}

void QmlFindParameters::setLayerDefinitions(const QVariantMap& definitions) {
    const auto former = m_value.layerDefs();
    // {"A > 1": [3, 5]} becomes an entry for 3 and one for 5. If an id stands under two
    // expressions, the one that sorts last wins.
    m_value.setLayerDefs(LayerDefinitions::byId(definitions));
    tellIfOther(former, m_value.layerDefs(), &QmlFindParameters::layerDefinitionsChanged);
}

QQmlListProperty<QmlLayerInfo> QmlFindParameters::dynamicLayers() {
    using Self = QmlFindParameters;
    return objectList<&Self::dynamicLayersCount, &Self::dynamicLayersAt, &Self::dynamicLayersAppend,
                      &Self::dynamicLayersClear>(this);
}

QmlLayerInfo* QmlFindParameters::dynamicLayersAt(int index) const {
    return getWrapper<LayerInfo, QmlLayerInfo>(m_value.dynamicLayers().at(index));
}

void QmlFindParameters::dynamicLayersAppend(QmlLayerInfo* layer) {
    if (!acceptElement("dynamicLayers", layer))
        return;
    // The share comes first, so the value never points to a layer that nothing here holds.
    m_dynamicLayers.push_back(layer->held());
    m_value.setDynamicLayers(m_value.dynamicLayers() << layer->rtLayerInfo());
    emit dynamicLayersChanged();
}

void QmlFindParameters::dynamicLayersClear() {
    // The pointers go before the shares, for the same reason.
    m_value.setDynamicLayers({});
    m_dynamicLayers.clear();
    emit dynamicLayersChanged();
}
