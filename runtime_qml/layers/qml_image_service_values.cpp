/*
 * Takes in an image service's description as JSON, which is refused until the URL is set; a later
 * URL does not parse the JSON again.
 */
#include "runtime_qml/layers/qml_image_service_values.h"

void QmlImageServiceInfo::setJson(const QVariantMap& json) {
    if (m_jsonUrl.isEmpty()) {
        raiseError(QmlEnums::CategoryProperty,
                   QString(S_FROM_JSON_PROPERTY_REQUIRED).arg("jsonUrl"));
        return;
    }
    m_value.fromVariantMap(json, m_jsonUrl);
}

void QmlImageServiceInfo::setJsonUrl(const QString& url) {
    if (std::exchange(m_jsonUrl, url) != url)
        emit jsonUrlChanged();
}
