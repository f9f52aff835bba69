#pragma once

#include "runtime_qt/core/job_runner.h"
#include "runtime_qt/geocode/locator_find_parameters.h"
#include "runtime_qt/geocode/locator_service_info.h"

namespace VorlRuntimeQt {

class UserCredentials;

// This interface makes the jobs of one kind of locator. They take what they need along.
class Locator_impl {
public:
    // A Batch is the candidates for several addresses, and why some of those failed.
    struct Batch {
        std::optional<Geocode_matches> matches; // none if the batch as a whole has failed
        QStringList failures;
    };

    virtual ~Locator_impl() = default;

    virtual Job<Geocode_matches> geocode(const Text_map& address, const QStringList& out_fields,
                                         const SpatialReference& out) const = 0;
    virtual Job<Batch> batch_geocode(const QList<Text_map>& addresses,
                                     const SpatialReference& out) const = 0;
    virtual Job<Geocode_matches> find(const LocatorFindParameters& parameters) const = 0;

    // The result is null if there is no address.
    virtual Job<std::unique_ptr<LocatorReverseGeocodeResult>>
    reverse_geocode(const Point& point, double distance, const SpatialReference& out) const = 0;

    // Returns what `geocodeError` carries beside the message of a failure.
    virtual ServiceError beside_message(const ServiceError& failure) const = 0;
};

// This is the base of the geocoders, which turn addresses into locations and back. By itself it
// only warns of each call.
//
// Operations may run side by side, and each ends in its own complete or error signal; but a new
// `geocode` or `find` takes the place of the last, which then sends none. A blocking
// form emits the same, and returns what the signal carries. Results have no parent: they are the
// receiver's. An empty `outSR` stands for the locator's own spatial reference.
class Locator : public Object {
    Q_OBJECT

public:
    using Results = QList<LocatorGeocodeResult*>;

    explicit Locator(QObject* parent = nullptr) : Object(parent) {}

    virtual LocatorServiceInfo locatorServiceInfo() const;
    // With which it asks a service. Null for one that asks none.
    virtual UserCredentials* credentials() const { return nullptr; }

    // No `outFields` stand for all.
    void geocode(const Text_map& addressFields, const QStringList& outFields,
                 const SpatialReference& outSR);
    Results geocodeAndWait(const Text_map& addressFields, const QStringList& outFields,
                           const SpatialReference& outSR) const;

    void batchGeocode(const QList<Text_map>& addresses, const SpatialReference& outSR);
    BatchGeocodeResult* batchGeocodeAndWait(const QList<Text_map>& addresses,
                                            const SpatialReference& outSR) const;

    void find(const LocatorFindParameters& parameters);
    Results findAndWait(const LocatorFindParameters& parameters) const;

    // The distance is in metres.
    void reverseGeocode(const Point& point, double distance, const SpatialReference& outSR);
    LocatorReverseGeocodeResult* reverseGeocodeAndWait(const Point& point, double distance,
                                                       const SpatialReference& outSR) const;

signals:
    void geocodeComplete(const QList<VorlRuntimeQt::LocatorGeocodeResult*>& results);
    void batchGeocodeComplete(VorlRuntimeQt::BatchGeocodeResult* result);
    void findComplete(const QList<VorlRuntimeQt::LocatorGeocodeResult*>& result);
    void reverseGeocodeComplete(VorlRuntimeQt::LocatorReverseGeocodeResult* result);

    // This precedes the error signal of any operation, unless that merely found nothing. It also
    // tells of an address that failed within a batch.
    void geocodeError(const QString& message, const VorlRuntimeQt::ServiceError& error);

    void findError(const VorlRuntimeQt::ServiceError& error);
    void geocodeError(const VorlRuntimeQt::ServiceError& error);
    void reverseGeocodeError(const VorlRuntimeQt::ServiceError& error);
    void batchGeocodeError(const VorlRuntimeQt::ServiceError& error);

protected:
    Locator(std::unique_ptr<Locator_impl> impl, QObject* parent)
        : Object(parent), impl_(std::move(impl)) {}

    Locator_impl* impl() const { return impl_.get(); }

private:
    enum class Form { started, blocking };
    using Error_signal = void (Locator::*)(const ServiceError&);

    bool works_(const char* operation) const;
    // The blocking forms are const, though they emit.
    Locator& self_() const { return const_cast<Locator&>(*this); }

    template <class T, class Complete>
    void run_(Form form, Job<T> job, Complete complete, Error_signal failed,
              Job_handle* latest = nullptr);
    // Makes what apps get of the candidates that a find, a geocode or a batch has found, whether on
    // the device or with a service.
    Results results_of_(const Geocode_matches& matches) const;
    Results run_list_(Form form, Job<Geocode_matches> job,
                      void (Locator::*complete)(const Results&), Error_signal failed,
                      Job_handle& latest);

    Results geocode_(Form form, const Text_map& address, const QStringList& out_fields,
                     const SpatialReference& out);
    BatchGeocodeResult* batch_geocode_(Form form, const QList<Text_map>& addresses,
                                       const SpatialReference& out);
    Results find_(Form form, const LocatorFindParameters& parameters);
    LocatorReverseGeocodeResult* reverse_geocode_(Form form, const Point& point, double distance,
                                                  const SpatialReference& out);

    const std::unique_ptr<Locator_impl> impl_;
    Job_handle geocoding_;
    Job_handle search_;
    Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt
