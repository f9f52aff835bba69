/*
 * Shows a runtime feature set to QML, with an empty one in its place when there is none. The
 * getters reach the set through rtFeatureSet, which makes that substitute on demand. m_graphics
 * caches the set's graphics and has to be cleared when the set or its content is replaced.
 */
#include "runtime_qml/tasks/qml_feature_set.h"

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/value_conversions.h"
#include "runtime_qt/geometry/geometry_engine.h"

using namespace VorlRuntimeQt;

FeatureSet* QmlFeatureSet::rtFeatureSet() const {
    // Also true once the owner of a foreign set has deleted it, as m_set is a QPointer.
    if (!m_set) {
        m_owner = std::make_shared<FeatureSet>();
        m_set = m_owner.get();
        m_graphics.clear();
    }
    return m_set;
}

QVariantMap QmlFeatureSet::toVariantMap(const FeatureSet* set) {
    return set ? JsonUtility::toVariantMap(set->toJson()) : QVariantMap();
}

void QmlFeatureSet::setJson(const QVariantMap& json) {
    m_graphics.clear();
    if (succeeds([&] { rtFeatureSet()->fromVariantMap(json); }, QmlEnums::CategoryProperty))
        emitPropertiesChanged();
}

QQmlListProperty<QmlField> QmlFeatureSet::fields() {
    return valueList<QmlField, &QmlFeatureSet::rtFields>(this);
}

QString QmlFeatureSet::geometryTypeString() const {
    return GeometryEngine::toStringfromGeometryType(rtFeatureSet()->geometryType());
}

QQmlListProperty<QmlGraphic> QmlFeatureSet::graphics() {
    return objectList<&QmlFeatureSet::graphicCount, &QmlFeatureSet::graphicAt>(this);
}

int QmlFeatureSet::graphicCount() const {
    const FeatureSet* const set = rtFeatureSet();
    if (m_graphics.isEmpty())
        std::ranges::copy(set->graphics(), std::back_inserter(m_graphics));
    return m_graphics.size();
}

QmlGraphic* QmlFeatureSet::graphicAt(int index) const {
    // Reads the cache alone, so graphicCount must have filled it since it was last cleared.
    return getWrapper<Graphic, QmlGraphic>(m_graphics[index]);
}

int QmlFeatureSet::count() const {
    const int graphics = rtFeatureSet()->graphics().size();
    // Without graphics, a count of 12 gives 12 and a negative one gives 0.
    return graphics > 0 ? graphics : std::max(rtFeatureSet()->count(), 0);
}

QStringList QmlFeatureSet::objectIds() const {
    return m_objectIds.of(rtFeatureSet()->objectIds());
}
