#pragma once

#include "runtime_qml/base/kept_parts.h"
#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/base/value_conversions.h"
#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/geometry/qml_point.h"
#include "runtime_qml/geometry/qml_spatial_reference.h"
#include "runtime_qt/geocode/locator_service_info.h"

// This is the base of the wrappers that share a locator's result. Their JSON can only be written.
template <class Result>
class QmlLocatorResult : public QmlObject {
public:
    explicit QmlLocatorResult(QObject* parent = nullptr) : QmlObject(parent) {}
    explicit QmlLocatorResult(std::shared_ptr<Result> result, QObject* parent = nullptr)
        : QmlObject(parent), m_result(std::move(result)) {}

    Result* rtObject() const override { return m_result.get(); }

    QmlSpatialReference* spatialReference() const {
        return newScriptObject<QmlSpatialReference>(m_result->spatialReference());
    }

    void setJson(const QVariantMap& json) override {
        if (succeeds([&] { m_result->fromVariantMap(json); }, QmlEnums::CategoryProperty))
            emitPropertiesChanged();
    }

protected:
    const std::shared_ptr<Result> m_result = std::make_shared<Result>();
};

// The QML type LocatorGeocodeResult is one candidate for an address, with its place and its score
// from 0 to 100. Its JSON can only be written.
class QmlLocatorGeocodeResult : public QmlLocatorResult<VorlRuntimeQt::LocatorGeocodeResult> {
    Q_OBJECT
    Q_PROPERTY(QString address READ address NOTIFY objectChanged)
    Q_PROPERTY(QVariantMap attributes READ attributes NOTIFY objectChanged)
    Q_PROPERTY(QmlEnvelope* extent READ extent NOTIFY objectChanged)
    Q_PROPERTY(QmlPoint* location READ location NOTIFY objectChanged)
    Q_PROPERTY(int score READ score NOTIFY objectChanged)
    // The one that `location` and `extent` are in.
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference NOTIFY objectChanged)
    // Can only be written, with a part of a service's reply.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlLocatorResult::QmlLocatorResult;

    // The whole address as a text.
    QString address() const { return m_result->address(); }
    // The values of the locator's fields, all as texts.
    QVariantMap attributes() const { return Utility::toVariantMap(m_result->attributes()); }
    // The area that a map should show for it. A local locator gives the area that was searched
    // instead.
    QmlEnvelope* extent() const {
        return keptPart(this, newScriptObject<QmlEnvelope>(m_result->extent()));
    }
    // The place of the address.
    QmlPoint* location() const {
        return keptPart(this, newScriptObject<QmlPoint>(m_result->location()));
    }
    // How well the address fits: 100 is a perfect match.
    int score() const { return m_result->score(); }
    QString toText() const override { return m_result->toString(); }
};

// The QML type LocatorReverseGeocodeResult is the address that a locator has found at a point. Its
// JSON can only be written.
class QmlLocatorReverseGeocodeResult
    : public QmlLocatorResult<VorlRuntimeQt::LocatorReverseGeocodeResult> {
    Q_OBJECT
    Q_PROPERTY(QVariantMap addressFields READ addressFields NOTIFY objectChanged)
    Q_PROPERTY(QmlPoint* location READ location NOTIFY objectChanged)
    // The one that `location` is in.
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference NOTIFY objectChanged)
    // Can only be written, with a service's reply.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlLocatorResult::QmlLocatorResult;

    // The parts of the address by the names of the locator's fields, all as texts.
    QVariantMap addressFields() const { return Utility::toVariantMap(m_result->addressFields()); }
    // The place of the address, which may lie beside the point that was asked about.
    QmlPoint* location() const {
        return keptPart(this, newScriptObject<QmlPoint>(m_result->location()));
    }
    QString toText() const override { return m_result->toString(); }
};

// The QML type BatchGeocodeResult holds the candidates for several addresses in one list. Its JSON
// can only be written.
class QmlBatchGeocodeResult : public QmlLocatorResult<VorlRuntimeQt::BatchGeocodeResult> {
    Q_OBJECT
    Q_PROPERTY(
        QQmlListProperty<QmlLocatorGeocodeResult> locations READ locations NOTIFY objectChanged)
    // The one that the candidates' places are in.
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference NOTIFY objectChanged)
    // Can only be written, with a service's reply.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlLocatorResult::QmlLocatorResult;

    // A local locator gives them in the order of the addresses.
    QQmlListProperty<QmlLocatorGeocodeResult> locations() {
        return objectList<&QmlBatchGeocodeResult::count, &QmlBatchGeocodeResult::at>(this);
    }

private:
    int count() const { return m_result->locations().size(); }

    // A candidate keeps the whole batch, which owns it.
    QmlLocatorGeocodeResult* at(int index) {
        const std::shared_ptr<VorlRuntimeQt::LocatorGeocodeResult> location(
            m_result, m_result->locations().at(index));
        if (!location)
            return nullptr;
        const auto isCurrent = [&](const QmlLocatorGeocodeResult& wrapper) {
            return wrapper.rtObject() == location.get();
        };
        return m_locations.at(this, index, isCurrent,
                              [&] { return newScriptObject<QmlLocatorGeocodeResult>(location); });
    }

    KeptWrappers<QmlLocatorGeocodeResult> m_locations;
};

// The QML type LocatorFieldInfo describes one input or output of a locator. Its JSON can only be
// written.
class QmlLocatorFieldInfo : public QmlValue<VorlRuntimeQt::LocatorFieldInfo> {
    Q_OBJECT
    Q_PROPERTY(QString alias READ alias NOTIFY objectChanged)
    Q_PROPERTY(QString name READ name NOTIFY objectChanged)
    Q_PROPERTY(QString type READ type NOTIFY objectChanged)
    Q_PROPERTY(bool isRequired READ isRequired NOTIFY objectChanged)
    // Can only be written, with a part of a service's description.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    // The name to show to people.
    QString alias() const { return m_value.alias(); }
    // The name to use in an address or among `outFields`.
    QString name() const { return m_value.name(); }
    // Such as "vorlFieldTypeString".
    QString type() const { return m_value.type(); }
    // Whether an address must have it.
    bool isRequired() const { return m_value.isRequired(); }

private:
    bool hasJsonForm() const override { return false; }
};

// The QML type LocatorServiceInfo says which address fields a locator takes and which fields its
// candidates have. Its JSON can only be written.
class QmlLocatorServiceInfo : public QmlValue<VorlRuntimeQt::LocatorServiceInfo> {
    Q_OBJECT
    Q_PROPERTY(
        QQmlListProperty<QmlLocatorFieldInfo> addressFields READ addressFields NOTIFY objectChanged)
    Q_PROPERTY(QQmlListProperty<QmlLocatorFieldInfo> candidateFields READ candidateFields NOTIFY
                   objectChanged)
    Q_PROPERTY(QQmlListProperty<QmlLocatorFieldInfo> intersectionCandidateFields READ
                   intersectionCandidateFields NOTIFY objectChanged)
    Q_PROPERTY(QVariantMap locatorProperties READ locatorProperties NOTIFY objectChanged)
    Q_PROPERTY(QString serviceDescription READ serviceDescription NOTIFY objectChanged)
    Q_PROPERTY(QmlLocatorFieldInfo* singleLineAddressField READ singleLineAddressField NOTIFY
                   objectChanged)
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference NOTIFY objectChanged)
    // Can only be written, with a service's description.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Value = VorlRuntimeQt::LocatorServiceInfo;
    using QmlValue::QmlValue;

    // What an address for `geocode` can have.
    QQmlListProperty<QmlLocatorFieldInfo> addressFields() { return list<&Value::addressFields>(); }
    // The attributes of a candidate.
    QQmlListProperty<QmlLocatorFieldInfo> candidateFields() {
        return list<&Value::candidateFields>();
    }
    // The attributes of a candidate that is a crossing of two streets.
    QQmlListProperty<QmlLocatorFieldInfo> intersectionCandidateFields() {
        return list<&Value::intersectionCandidateFields>();
    }
    // Further settings of the locator, all as texts.
    QVariantMap locatorProperties() const {
        return Utility::toVariantMap(m_value.locatorProperties());
    }
    // What its makers say of it.
    QString serviceDescription() const { return m_value.serviceDescription(); }
    // The field that takes a whole address as one text.
    QmlLocatorFieldInfo* singleLineAddressField() const {
        return newScriptObject<QmlLocatorFieldInfo>(m_value.singleLineAddressField());
    }
    // The one that places are in unless another is asked for.
    QmlSpatialReference* spatialReference() const {
        return newScriptObject<QmlSpatialReference>(m_value.spatialReference());
    }

private:
    bool hasJsonForm() const override { return false; }

    template <auto Getter>
    Value::Fields fields() const {
        return (m_value.*Getter)();
    }
    template <auto Getter>
    QQmlListProperty<QmlLocatorFieldInfo> list() {
        return valueList<QmlLocatorFieldInfo, &QmlLocatorServiceInfo::fields<Getter>>(this);
    }
};
