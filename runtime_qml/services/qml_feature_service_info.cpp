/*
 * Fills a service's description from JSON, and lists its layers and tables for QML.
 */
#include "runtime_qml/services/qml_feature_service_info.h"

#include "runtime_qml/base/qml_list.h"

void QmlFeatureServiceInfo::setJson(const QVariantMap& json) {
    if (url().isEmpty()) {
        raiseError(QmlEnums::CategoryProperty, QString(S_FROM_JSON_PROPERTY_REQUIRED).arg("url"));
        return;
    }
    // The present URL is passed along, since this class has no setter for it.
    m_value.fromVariantMap(json, url());
    emit changed();
}

QQmlListProperty<QmlFeatureLayerInfo> QmlFeatureServiceInfo::layers() {
    return valueList<QmlFeatureLayerInfo, &QmlFeatureServiceInfo::rtLayers>(this);
}

QQmlListProperty<QmlTable> QmlFeatureServiceInfo::tables() {
    return valueList<QmlTable, &QmlFeatureServiceInfo::rtTables>(this);
}
