/*
 * Shows a layer's description to QML. The getters read the held info afresh and wrap its parts for
 * the script, while writing the JSON or the URL changes that info in place. For an info that was
 * lent, its owner therefore sees the change too.
 */
#include "runtime_qml/services/qml_feature_layer_info.h"

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/symbols/qml_renderer_factory.h"
#include "runtime_qt/geometry/geometry_engine.h"

using namespace VorlRuntimeQt;

void QmlFeatureLayerInfo::setJson(const QVariantMap& json) {
    // The JSON is read together with the URL, so `url` must be set first. Otherwise the info stays
    // as it was, and no change is signalled.
    if (url().isEmpty()) {
        raiseError(QmlEnums::CategoryProperty, QString(S_FROM_JSON_PROPERTY_REQUIRED).arg("url"));
        return;
    }
    m_info->fromVariantMap(json, url());
    emit layerInfoChanged();
}

void QmlFeatureLayerInfo::setUrl(const QString& url) {
    // Writing the same URL again signals nothing, which also ends a loop of bindings that write it
    // back.
    if (url == m_info->url())
        return;
    m_info->setUrl(url);
    emit urlChanged();
    emit layerInfoChanged(); // or bindings to the URL would keep the old one
}

QString QmlFeatureLayerInfo::geometryTypeString() const {
    return GeometryEngine::toStringfromGeometryType(m_info->geometryType());
}

QmlEnvelope* QmlFeatureLayerInfo::extent() const {
    return newScriptObject<QmlEnvelope>(Envelope(m_info->extent()));
}

QmlRenderer* QmlFeatureLayerInfo::renderer() const {
    return QmlRendererFactory::create(m_info->renderer());
}

QmlDrawingInfo* QmlFeatureLayerInfo::drawingInfo() const {
    return getWrapper<DrawingInfo, QmlDrawingInfo>(m_info->drawingInfo());
}

QmlTimeInfo* QmlFeatureLayerInfo::timeInfo() const {
    return getWrapper<TimeInfo, QmlTimeInfo>(m_info->timeInfo());
}

QQmlListProperty<QmlField> QmlFeatureLayerInfo::fields() {
    return valueList<QmlField, &QmlFeatureLayerInfo::rtFields>(this);
}

QQmlListProperty<QmlFeatureType> QmlFeatureLayerInfo::subTypes() {
    return valueList<QmlFeatureType, &QmlFeatureLayerInfo::rtSubTypes>(this);
}

QQmlListProperty<QmlLayerRelationship> QmlFeatureLayerInfo::relationships() {
    return valueList<QmlLayerRelationship, &QmlFeatureLayerInfo::rtRelationships>(this);
}
