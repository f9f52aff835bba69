/*
 * Gives QML a feature type's domains as a map of wrappers by field name, made anew on each read,
 * and its templates as a list property.
 */
#include "runtime_qml/services/qml_feature_type.h"

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/services/qml_domain.h"

using namespace VorlRuntimeQt;

QVariantMap QmlFeatureType::domains() const {
    QVariantMap wrappers;
    for (const auto& [field, domain] : m_value.domains().toStdMap())
        wrappers[field] = QVariant::fromValue(QmlDomainFactory::create(domain));
    return wrappers;
}

QQmlListProperty<QmlFeatureTemplate> QmlFeatureType::templates() {
    return valueList<QmlFeatureTemplate, &QmlFeatureType::rtTemplates>(this);
}
