#pragma once

#include "runtime_qml/base/qml_operation.h"
#include "runtime_qml/geocode/qml_locator_parameters.h"
#include "runtime_qml/geocode/qml_locator_results.h"

// The QML type Locator turns addresses into places and places into addresses; LocalLocator and
// ServiceLocator are its kinds. A new find or geocode takes the place of the last; the other two
// may overlap, and never show InProgress.
//
// Each operation has a status that ends as `Completed`, with a result, or as `Errored`, with an
// error: `findStatus`, `geocodeStatus`, `reverseGeocodeStatus` and `batchGeocodeStatus`. A failure
// leaves the last result as it is, and a success the last error.
class QmlLocator : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::FindStatus findStatus READ findStatus NOTIFY findStatusChanged)
    Q_PROPERTY(QVariant findResults READ findResults NOTIFY findStatusChanged)
    Q_PROPERTY(QmlServiceError* findError READ findError NOTIFY findStatusChanged)
    Q_PROPERTY(QmlEnums::GeocodeStatus geocodeStatus READ geocodeStatus NOTIFY geocodeStatusChanged)
    Q_PROPERTY(QVariant geocodeResults READ geocodeResults NOTIFY geocodeStatusChanged)
    Q_PROPERTY(QmlServiceError* geocodeError READ geocodeError NOTIFY geocodeStatusChanged)
    Q_PROPERTY(QmlEnums::ReverseGeocodeStatus reverseGeocodeStatus READ reverseGeocodeStatus NOTIFY
                   reverseGeocodeStatusChanged)
    Q_PROPERTY(QmlLocatorReverseGeocodeResult* reverseGeocodeResult READ reverseGeocodeResult NOTIFY
                   reverseGeocodeStatusChanged)
    Q_PROPERTY(QmlServiceError* reverseGeocodeError READ reverseGeocodeError NOTIFY
                   reverseGeocodeStatusChanged)
    Q_PROPERTY(QmlEnums::BatchGeocodeStatus batchGeocodeStatus READ batchGeocodeStatus NOTIFY
                   batchGeocodeStatusChanged)
    Q_PROPERTY(QmlBatchGeocodeResult* batchGeocodeResult READ batchGeocodeResult NOTIFY
                   batchGeocodeStatusChanged)
    Q_PROPERTY(
        QmlServiceError* batchGeocodeError READ batchGeocodeError NOTIFY batchGeocodeStatusChanged)
    Q_PROPERTY(QmlLocatorServiceInfo* locatorServiceInfo READ locatorServiceInfo NOTIFY
                   locatorServiceInfoChanged)

public:
    VorlRuntimeQt::Locator* rtLocator() const { return m_locator; }
    QObject* rtObject() const override { return m_locator; }

    // Looks for a text, as somebody types it. `findResults` follow.
    Q_INVOKABLE void find(QmlLocatorFindParameters* findParams);
    // Looks for an address, an object such as {Street: "1 High Street", City: "York"}:
    // `locatorServiceInfo` lists the names. No `outFields` stand for all, and a null `outSR` for
    // the locator's own spatial reference.
    Q_INVOKABLE void geocode(const QVariantMap& addressFields, const QStringList& outFields,
                             QmlSpatialReference* outSR);
    // Each address is an object as `geocode` takes it. An address that fails is left out.
    Q_INVOKABLE void batchGeocode(const QVariantList& addresses, QmlSpatialReference* outSR);
    // Looks for an address within `distance` metres.
    Q_INVOKABLE void reverseGeocode(QmlPoint* point, double distance, QmlSpatialReference* outSR);

    QmlEnums::FindStatus findStatus() const { return m_find.status<QmlEnums::FindStatus>(); }
    // An array of LocatorGeocodeResults, which is empty where nothing was found.
    QVariant findResults() const { return m_find.keptElements<QmlLocatorGeocodeResult>(); }
    // Why the last find that failed did so.
    QmlServiceError* findError() const { return m_find.error(); }

    QmlEnums::GeocodeStatus geocodeStatus() const {
        return m_geocode.status<QmlEnums::GeocodeStatus>();
    }
    // An array of LocatorGeocodeResults, which is empty where nothing was found.
    QVariant geocodeResults() const { return m_geocode.keptElements<QmlLocatorGeocodeResult>(); }
    // Why the last geocode that failed did so.
    QmlServiceError* geocodeError() const { return m_geocode.error(); }

    QmlEnums::ReverseGeocodeStatus reverseGeocodeStatus() const {
        return m_reverse.status<QmlEnums::ReverseGeocodeStatus>();
    }
    // The address that was last found; null before. Where there is none, the status is
    // `Enums.ReverseGeocodeStatusErrored`, and this stays.
    QmlLocatorReverseGeocodeResult* reverseGeocodeResult() const {
        return m_reverse.wrappedResult<QmlLocatorReverseGeocodeResult>();
    }
    // Why the last attempt that failed did so.
    QmlServiceError* reverseGeocodeError() const { return m_reverse.error(); }

    QmlEnums::BatchGeocodeStatus batchGeocodeStatus() const {
        return m_batch.status<QmlEnums::BatchGeocodeStatus>();
    }
    // The candidates for all addresses of the last batch.
    QmlBatchGeocodeResult* batchGeocodeResult() const {
        return m_batch.keptResult<QmlBatchGeocodeResult>();
    }
    // Why the last batch that failed did so.
    QmlServiceError* batchGeocodeError() const { return m_batch.error(); }

    // What the locator takes and gives. The first read waits for a service's answer.
    QmlLocatorServiceInfo* locatorServiceInfo();

signals:
    void findStatusChanged();
    void geocodeStatusChanged();
    void reverseGeocodeStatusChanged();
    void batchGeocodeStatusChanged();
    // The locator has another file, service or account.
    void locatorServiceInfoChanged();

protected:
    using QmlObject::QmlObject;

    // Gives up the operations in progress. Each kind calls this first in its constructor.
    void useLocator(VorlRuntimeQt::Locator* locator);

private:
    using Candidates = OwnedObjects<VorlRuntimeQt::LocatorGeocodeResult>;

    VorlRuntimeQt::Locator* m_locator = nullptr;
    KeptWrappers<QmlLocatorServiceInfo> m_info; // whose lists may be the models of views
    QmlOperation<Candidates> m_find{this, &QmlLocator::findStatusChanged,
                                    OperationRules::replacing()};
    QmlOperation<Candidates> m_geocode{this, &QmlLocator::geocodeStatusChanged,
                                       OperationRules::replacing()};
    QmlOperation<std::shared_ptr<VorlRuntimeQt::LocatorReverseGeocodeResult>> m_reverse{
        this, &QmlLocator::reverseGeocodeStatusChanged, OperationRules::silent()};
    QmlOperation<std::shared_ptr<VorlRuntimeQt::BatchGeocodeResult>> m_batch{
        this, &QmlLocator::batchGeocodeStatusChanged, OperationRules::silent()};
};
