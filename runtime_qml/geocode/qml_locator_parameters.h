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
    Q_PROPERTY(bool preloadDictionaries READ preloadDictionaries WRITE setPreloadDictionaries NOTIFY
                   preloadDictionariesChanged)
    Q_PROPERTY(bool cacheRelations READ cacheRelations WRITE setCacheRelations NOTIFY
                   cacheRelationsChanged)
    Q_PROPERTY(bool excludeRedundantRelations READ excludeRedundantRelations WRITE
                   setExcludeRedundantRelations NOTIFY excludeRedundantRelationsChanged)
    Q_PROPERTY(int memoryLimit READ memoryLimit WRITE setMemoryLimit NOTIFY memoryLimitChanged)

public:
    using Value = VorlRuntimeQt::LocatorSettings;
    using QmlValue::QmlValue;

    bool preloadDictionaries() const { return m_value.preloadDictionaries(); }
    void setPreloadDictionaries(bool value) {
        change(m_value, &Value::preloadDictionaries, &Value::setPreloadDictionaries, value,
               &QmlLocatorSettings::preloadDictionariesChanged);
    }
    bool cacheRelations() const { return m_value.cacheRelations(); }
    void setCacheRelations(bool value) {
        change(m_value, &Value::cacheRelations, &Value::setCacheRelations, value,
               &QmlLocatorSettings::cacheRelationsChanged);
    }
    bool excludeRedundantRelations() const { return m_value.excludeRedundantRelations(); }
    void setExcludeRedundantRelations(bool value) {
        change(m_value, &Value::excludeRedundantRelations, &Value::setExcludeRedundantRelations,
               value, &QmlLocatorSettings::excludeRedundantRelationsChanged);
    }
    int memoryLimit() const { return m_value.memoryLimit(); }
    void setMemoryLimit(int value) {
        change(m_value, &Value::memoryLimit, &Value::setMemoryLimit, value,
               &QmlLocatorSettings::memoryLimitChanged);
    }

signals:
    void preloadDictionariesChanged();
    void cacheRelationsChanged();
    void excludeRedundantRelationsChanged();
    void memoryLimitChanged();
};

// The QML type LocatorFindParameters says what text a locator is to find, and where. Only services
// heed `sourceCountry`, and `location` together with `distance`. Its JSON holds the request's
// items.
class QmlLocatorFindParameters : public QmlValue<VorlRuntimeQt::LocatorFindParameters> {
    Q_OBJECT
    Q_PROPERTY(QString text READ text WRITE setText NOTIFY textChanged)
    Q_PROPERTY(
        QString sourceCountry READ sourceCountry WRITE setSourceCountry NOTIFY sourceCountryChanged)
    Q_PROPERTY(int maxLocations READ maxLocations WRITE setMaxLocations NOTIFY maxLocationsChanged)
    Q_PROPERTY(double distance READ distance WRITE setDistance NOTIFY distanceChanged)
    Q_PROPERTY(QStringList outFields READ outFields WRITE setOutFields NOTIFY outFieldsChanged)
    Q_PROPERTY(QmlSpatialReference* outSR READ outSR WRITE setOutSR NOTIFY outSRChanged)
    Q_PROPERTY(QmlPoint* location READ location WRITE setLocation NOTIFY locationChanged)
    Q_PROPERTY(QmlEnvelope* searchExtent READ searchExtent WRITE setSearchExtent NOTIFY
                   searchExtentChanged)
    Q_PROPERTY(QVariantMap json READ json)

public:
    using Value = VorlRuntimeQt::LocatorFindParameters;
    using QmlValue::QmlValue;

    QVariantMap json() const override { return m_value.generateRequestParams(); }

    QString text() const { return m_value.text(); }
    void setText(const QString& value) {
        change(m_value, &Value::text, &Value::setText, value,
               &QmlLocatorFindParameters::textChanged);
    }
    QString sourceCountry() const { return m_value.sourceCountry(); }
    void setSourceCountry(const QString& value) {
        change(m_value, &Value::sourceCountry, &Value::setSourceCountry, value,
               &QmlLocatorFindParameters::sourceCountryChanged);
    }
    int maxLocations() const { return m_value.maxLocations(); }
    void setMaxLocations(int value) {
        change(m_value, &Value::maxLocations, &Value::setMaxLocations, value,
               &QmlLocatorFindParameters::maxLocationsChanged);
    }
    double distance() const { return m_value.distance(); }
    void setDistance(double value) {
        change(m_value, &Value::distance, &Value::setDistance, value,
               &QmlLocatorFindParameters::distanceChanged);
    }
    QStringList outFields() const { return m_value.outFields(); }
    void setOutFields(const QStringList& value) {
        change(m_value, &Value::outFields, &Value::setOutFields, value,
               &QmlLocatorFindParameters::outFieldsChanged);
    }
    QmlSpatialReference* outSR() const {
        return newScriptObject<QmlSpatialReference>(m_value.outSR());
    }
    void setOutSR(QmlSpatialReference* value) {
        const bool given = acceptObject("outSR", &QmlLocatorFindParameters::setOutSR, value);
        m_value.setOutSR(given ? value->rtSpatialReference() : VorlRuntimeQt::SpatialReference());
        emit outSRChanged();
    }
    QmlPoint* location() const { return newScriptObject<QmlPoint>(m_value.location()); }
    void setLocation(QmlPoint* value) {
        const bool given = acceptObject("location", &QmlLocatorFindParameters::setLocation, value);
        m_value.setLocation(given ? value->rtPoint() : VorlRuntimeQt::Point());
        emit locationChanged();
    }
    QmlEnvelope* searchExtent() const {
        return newScriptObject<QmlEnvelope>(m_value.searchExtent());
    }
    void setSearchExtent(QmlEnvelope* value) {
        const bool given =
            acceptObject("searchExtent", &QmlLocatorFindParameters::setSearchExtent, value);
        m_value.setSearchExtent(given ? value->rtEnvelope() : VorlRuntimeQt::Envelope());
        emit searchExtentChanged();
    }

signals:
    void textChanged();
    void sourceCountryChanged();
    void maxLocationsChanged();
    void distanceChanged();
    void outFieldsChanged();
    void outSRChanged();
    void locationChanged();
    void searchExtentChanged();
};
