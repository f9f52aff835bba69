#include "runtime_qml/symbols/qml_feature.h"

#include "runtime_qml/base/qml_object_factory.h"
#include "runtime_qml/geometry/plain_geometry.h"
#include "runtime_qml/services/qml_field.h"
#include "runtime_qt/symbols/graphics/graphic.h"
#include "utility_qt/json_utility.h"

using namespace VorlRuntimeQt;

namespace {

// An invalid date would be null, and erase the stored one without a word. A table refuses NaN.
QVariant withoutInvalidDate(const Feature& feature, const QVariant& value) {
    const bool isInvalid =
        value.userType() == QMetaType::QDateTime && !value.toDateTime().isValid();
    return isInvalid && !qobject_cast<const Graphic*>(&feature) ? QVariant(qQNaN()) : value;
}

QVariant forScript(const QVariant& value) {
    const bool isWhole =
        value.userType() == QMetaType::LongLong || value.userType() == QMetaType::ULongLong;
    return isWhole && std::abs(value.toDouble()) >= 0x1p53 ? QVariant(value.toString()) : value;
}

QVariantMap forScript(QVariantMap values) {
    for (QVariant& value : values)
        value = forScript(value);
    return values;
}

} // namespace

Feature* QmlFeature::rtFeature(const QVariantMap& json, QObject* parent) {
    auto* feature = new Feature(parent);
    feature->fromVariantMap(json);
    return feature;
}

QVariantMap QmlFeature::toVariantMap(const Feature* feature,
                                     const SpatialReference& spatialReference) {
    QVariantMap json = feature ? feature->toVariantMap(spatialReference) : QVariantMap();
    if (const auto values = json.find(QStringLiteral("attributes")); values != json.end())
        *values = forScript(values->toMap());
    JsonUtility::convertNullValues(json);
    return json;
}

QVariantList QmlFeature::toVariantList(const QList<Feature*>& features) {
    QVariantList list;
    for (const Feature* feature : features) {
        if (feature)
            list.append(toVariantMap(feature, {}));
    }
    return list;
}

QVariantMap QmlFeature::json() const {
    return m_feature ? toVariantMap(m_feature, {}) : QmlObject::json();
}

void QmlFeature::setJson(const QVariantMap& json) {
    const auto read = [&] { m_feature->fromVariantMap(withPlainGeometry(json)); };
    if (m_feature && succeeds(read, QmlEnums::CategoryProperty))
        emitAllChanged();
}

QmlGeometry* QmlFeature::geometry() const {
    return m_feature ? QmlGeometryFactory::create(m_feature->geometry()) : nullptr;
}

void QmlFeature::setGeometry(QmlGeometry* geometry) {
    if (!m_feature)
        return;
    const bool given = acceptObject("geometry", &QmlFeature::setGeometry, geometry);
    if (succeeds([&] { m_feature->setGeometry(given ? geometry->rtGeometry() : Geometry()); }))
        tell(&QmlFeature::geometryChanged);
}

QVariantMap QmlFeature::attributes() const {
    return m_feature ? forScript(m_feature->attributes()) : QVariantMap();
}

void QmlFeature::setAttributes(const QVariantMap& attributes) {
    if (!m_feature)
        return;
    QVariantMap values = attributes;
    for (QVariant& value : values)
        value = withoutInvalidDate(*m_feature, value);
    if (succeeds([&] { m_feature->setAttributes(values); }))
        tell(&QmlFeature::attributesChanged);
}

QVariant QmlFeature::attributeValue(const QString& fieldName) const {
    return m_feature ? forScript(m_feature->attributeValue(fieldName)) : QVariant();
}

void QmlFeature::setAttributeValue(const QString& fieldName, const QVariant& value) {
    const auto set = [&] {
        m_feature->setAttributeValue(fieldName,
                                     withoutInvalidDate(*m_feature, JsonUtility::unwrapped(value)));
    };
    if (m_feature && succeeds(set))
        tell(&QmlFeature::attributesChanged);
}

void QmlFeature::removeAttribute(const QString& fieldName) {
    if (m_feature && succeeds([&] { m_feature->removeAttribute(fieldName); }))
        tell(&QmlFeature::attributesChanged);
}

void QmlFeature::tell(void (QmlFeature::*changed)()) {
    if (!followsRuntime())
        emit(this->*changed)();
}

QVariantMap QmlFeature::typedAttributes() const {
    QVariantMap values = attributes();
    for (auto entry = values.begin(); entry != values.end(); ++entry) {
        if (QVariant typed = *entry; QmlField::convertValueType(typed, field(entry.key())))
            *entry = typed;
    }
    return values;
}

QVariant QmlFeature::typedAttributeValue(const QString& fieldName) const {
    QVariant value = attributeValue(fieldName);
    QmlField::convertValueType(value, field(fieldName));
    return value;
}

Field QmlFeature::field(const QString&) const {
    return {};
}

QmlFeature* QmlFeatureFactory::create(const QString& typeName, const QVariantMap&,
                                      QObject* parent) {
    const Kind* const kind = kindNamed(typeName);
    return kind ? kind->make(parent) : nullptr;
}

QmlFeature* QmlFeatureFactory::create(Feature* feature, QObject* parent) {
    for (const Kind& kind : s_kinds) {
        if (kind.runtime->cast(feature))
            return kind.wrap(feature, parent);
    }
    return QmlObject::getWrapper<Feature, QmlFeature>(feature, parent);
}

const QmlFeatureFactory::Kind* QmlFeatureFactory::kindNamed(const QString& typeName) {
    for (const Kind& kind : s_kinds) {
        if (QmlObjectFactory::typeName(*kind.wrapper) == typeName)
            return &kind;
    }
    return nullptr;
}
