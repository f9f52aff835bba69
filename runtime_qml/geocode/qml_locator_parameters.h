#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/geometry/qml_point.h"
#include "runtime_qml/geometry/qml_spatial_reference.h"
#include "runtime_qt/geocode/local_locator.h"

// The QML type LocatorSettings trades a local locator's memory, in megabytes, against its speed.
// The locator takes a copy, so a change counts once the settings are assigned again.
class QmlLocatorSettings : public QmlValue<VorlRuntimeQt::LocatorSettings> {
    Q_OBJECT
    // Whether to load its word lists when it is opened, and not as they are needed. At first false.
    QML_PROPERTY(bool, preloadDictionaries, setPreloadDictionaries, m_value)
    // Whether to remember combinations of words that no record has. At first false.
    QML_PROPERTY(bool, cacheRelations, setCacheRelations, m_value)
    // Whether to skip links between its records that others make redundant. At first true.
    QML_PROPERTY(bool, excludeRedundantRelations, setExcludeRedundantRelations, m_value)
    // How many megabytes its caches may take. At first 200.
    QML_PROPERTY(int, memoryLimit, setMemoryLimit, m_value)

public:
    using Value = VorlRuntimeQt::LocatorSettings;
    using QmlValue::QmlValue;
};

// The QML type LocatorFindParameters says what text a locator is to find, and where. Only services
// heed `sourceCountry`, and `location` together with `distance`. Its JSON holds the request's
// items.
class QmlLocatorFindParameters : public QmlValue<VorlRuntimeQt::LocatorFindParameters> {
    Q_OBJECT
    // The address or the name to look for.
    QML_PROPERTY(QString, text, setText, m_value)
    QML_PROPERTY(QString, sourceCountry, setSourceCountry, m_value)
    // The most candidates that are wanted. At first 10.
    QML_PROPERTY(int, maxLocations, setMaxLocations, m_value)
    QML_PROPERTY(double, distance, setDistance, m_value)
    // The attributes that the candidates should have; none stands for all.
    QML_PROPERTY(QStringList, outFields, setOutFields, m_value)
    Q_PROPERTY(QmlSpatialReference* outSR READ outSR WRITE setOutSR NOTIFY outSRChanged)
    Q_PROPERTY(QmlPoint* location READ location WRITE setLocation NOTIFY locationChanged)
    Q_PROPERTY(QmlEnvelope* searchExtent READ searchExtent WRITE setSearchExtent NOTIFY
                   searchExtentChanged)
    Q_PROPERTY(QVariantMap json READ followedJson NOTIFY objectChanged)

public:
    using Value = VorlRuntimeQt::LocatorFindParameters;
    using QmlValue::QmlValue;

    // As it is sent to a service.
    QVariantMap json() const override { return m_value.generateRequestParams(); }

    // The spatial reference of the candidates' places. An empty one stands for the locator's own.
    QmlSpatialReference* outSR() const {
        return writablePart(this, "outSR", newScriptObject<QmlSpatialReference>(m_value.outSR()));
    }
    void setOutSR(QmlSpatialReference* value) {
        const bool given = acceptObject("outSR", &QmlLocatorFindParameters::setOutSR, value);
        const auto former = m_value.outSR();
        m_value.setOutSR(given ? value->rtSpatialReference() : VorlRuntimeQt::SpatialReference());
        tellIfOther(former, m_value.outSR(), &QmlLocatorFindParameters::outSRChanged);
    }
    QmlPoint* location() const {
        return writablePart(this, "location", newScriptObject<QmlPoint>(m_value.location()));
    }
    void setLocation(QmlPoint* value) {
        const bool given = acceptObject("location", &QmlLocatorFindParameters::setLocation, value);
        const auto former = m_value.location();
        m_value.setLocation(given ? value->rtPoint() : VorlRuntimeQt::Point());
        tellIfOther(former, m_value.location(), &QmlLocatorFindParameters::locationChanged);
    }
    // The area to look in; everywhere while it is empty.
    QmlEnvelope* searchExtent() const {
        return writablePart(this, "searchExtent",
                            newScriptObject<QmlEnvelope>(m_value.searchExtent()));
    }
    void setSearchExtent(QmlEnvelope* value) {
        const bool given =
            acceptObject("searchExtent", &QmlLocatorFindParameters::setSearchExtent, value);
        const auto former = m_value.searchExtent();
        m_value.setSearchExtent(given ? value->rtEnvelope() : VorlRuntimeQt::Envelope());
        tellIfOther(former, m_value.searchExtent(), &QmlLocatorFindParameters::searchExtentChanged);
    }

signals:
    void outSRChanged();
    void locationChanged();
    void searchExtentChanged();
};
