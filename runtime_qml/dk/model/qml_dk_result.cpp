/*
 * Loads a service's reply into the result and hands scripts wrappers of its feature sets.
 */
#include "runtime_qml/dk/model/qml_dk_result.h"

using VorlRuntimeQt::FeatureSet;

void QmlDKResult::setJson(const QVariantMap& json) {
    if (succeeds([&] { m_result->fromVariantMap(json); }, QmlEnums::CategoryProperty))
        emitPropertiesChanged();
}

QmlFeatureSet* QmlDKResult::wrap(FeatureSet* set) const {
    if (!set)
        return nullptr;
    if (!m_wrappedSets.contains(set))
        m_wrappedSets.append(set);
    // This pointer names the set but shares ownership of the whole result, which therefore lives
    // as long.
    return m_sets.at(this, m_wrappedSets.indexOf(set), std::shared_ptr<FeatureSet>(m_result, set));
}

void QmlResultWithRoutes::setJson(const QVariantMap& json) {
    m_routes.clear();
    QmlDKResult::setJson(json);
}
