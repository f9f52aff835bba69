/*
 * Runs the geocoding operations in a started and a blocking form over one shared path. A public
 * method picks the form, a private one checks that there is an implementation and has it make a
 * job, and run_ gives that job to the runner with a handler for success and one for failure. The
 * handlers emit the signals and store the result where the blocking form can return it. Since a
 * slot may delete the locator during a signal, handlers that go on to use it afterwards check
 * first that it is still there.
 */
#include "runtime_qt/geocode/locator.h"

#include <QPointer>

namespace VorlRuntimeQt {

// Each operation must call this before it touches impl_, which is null in a plain Locator.
bool Locator::works_(const char* operation) const {
    if (!impl_)
        qWarning("Locator::%s() called", operation);
    return impl_ != nullptr;
}

// The base has nothing to describe, so it warns and returns a default info.
LocatorServiceInfo Locator::locatorServiceInfo() const {
    works_("locatorServiceInfo");
    return {};
}

// A receiver of any signal may delete the locator.
template <class T, class Complete>
void Locator::run_(Form form, Job<T> job, Complete complete, Error_signal failed,
                   Job_handle* latest) {
    // A failure emits two signals, the general one with the message and then that of the
    // operation. The guard between them keeps the second from being emitted on a locator that a
    // slot has just deleted.
    const auto fail = [this, failed](const ServiceError& error) {
        const QPointer<Locator> alive(this);
        emit geocodeError(error.message(), impl_->beside_message(error));
        if (alive)
            emit(this->*failed)(error);
    };
    if (form == Form::blocking) {
        // The blocking form ignores the latest handle, so it neither drops a started job nor can
        // be dropped by a later one.
        jobs_.wait(std::move(job), complete, fail);
    } else {
        // Only geocode and find pass a handle. The earlier job is dropped before the new one
        // starts, so that its results cannot arrive among the newer ones. Batches and reverse
        // lookups pass none and run side by side.
        if (latest)
            jobs_.drop(*latest);
        const Job_handle started = jobs_.start(std::move(job), complete, fail);
        if (latest)
            *latest = started;
    }
}

Locator::Results Locator::results_of_(const Geocode_matches& matches) const {
    Results results;
    for (const Geocode_match& match : matches.list)
        results.append(new LocatorGeocodeResult(match));
    return results;
}

Locator::Results Locator::run_list_(Form form, Job<Geocode_matches> job,
                                    void (Locator::*complete)(const Results&), Error_signal failed,
                                    Job_handle& latest) {
    // The started form returns before its job ends, so the handler must share ownership of the
    // list; a captured reference to a local would dangle. If a blocking job fails, the list is
    // still empty and is returned so.
    const auto results = std::make_shared<Results>();
    const auto deliver = [this, complete, results](const Geocode_matches& matches) {
        *results = results_of_(matches);
        emit(this->*complete)(*results);
    };
    run_(form, std::move(job), deliver, failed, &latest);
    return *results;
}

Locator::Results Locator::geocode_(Form form, const Text_map& address,
                                   const QStringList& out_fields, const SpatialReference& out) {
    if (!works_("geocodeAndWait"))
        return {};
    // The handle is separate from that of find, so a new geocode never displaces a running find.
    return run_list_(form, impl_->geocode(address, out_fields, out), &Locator::geocodeComplete,
                     &Locator::geocodeError, geocoding_);
}

Locator::Results Locator::find_(Form form, const LocatorFindParameters& parameters) {
    if (!works_("findAndWait"))
        return {};
    return run_list_(form, impl_->find(parameters), &Locator::findComplete, &Locator::findError,
                     search_);
}

BatchGeocodeResult* Locator::batch_geocode_(Form form, const QList<Text_map>& addresses,
                                            const SpatialReference& out) {
    if (!works_("batchGeocodeAndWait"))
        return nullptr;
    // The pointer inside starts as null, which is what a blocking caller gets if the batch fails.
    const auto result = std::make_shared<BatchGeocodeResult*>();
    const auto deliver = [this, result](const Locator_impl::Batch& batch) {
        const QPointer<Locator> alive(this);
        // Messages of single addresses go out before the batch's own signal. A slot may delete the
        // locator at any of them, and then the rest of the batch is given up, since all that
        // follows needs the locator.
        for (const QString& failure : batch.failures) {
            emit geocodeError(failure, {});
            if (!alive)
                return;
        }
        // This is emitted directly and not through the failure handler of run_, so no general
        // error precedes it for the batch as a whole.
        if (!batch.matches)
            return emit batchGeocodeError({-1, "Unable to batch geocode.", {}});
        *result = new BatchGeocodeResult;
        (*result)->setLocations(results_of_(*batch.matches));
        (*result)->setSpatialReference(batch.matches->reference);
        emit batchGeocodeComplete(*result);
    };
    run_(form, impl_->batch_geocode(addresses, out), deliver, &Locator::batchGeocodeError);
    return *result;
}

LocatorReverseGeocodeResult* Locator::reverse_geocode_(Form form, const Point& point,
                                                       double distance,
                                                       const SpatialReference& out) {
    if (!works_("reverseGeocodeAndWait"))
        return nullptr;
    const auto result = std::make_shared<LocatorReverseGeocodeResult*>();
    // The pointer is stored before the signal, so the blocking form returns the same object that
    // the receivers got.
    const auto deliver = [this, result](LocatorReverseGeocodeResult* found) {
        *result = found;
        // A null result comes from a job that succeeded but found nothing, so only the operation's
        // own error is emitted.
        if (found)
            emit reverseGeocodeComplete(found);
        else
            emit reverseGeocodeError({-1, "Unable to find the address.", {}});
    };
    run_(form, impl_->reverse_geocode(point, distance, out), deliver,
         &Locator::reverseGeocodeError);
    return *result;
}

void Locator::geocode(const Text_map& addressFields, const QStringList& outFields,
                      const SpatialReference& outSR) {
    // The return value is dropped, as the results reach the caller through the signal.
    geocode_(Form::started, addressFields, outFields, outSR);
}

Locator::Results Locator::geocodeAndWait(const Text_map& addressFields,
                                         const QStringList& outFields,
                                         const SpatialReference& outSR) const {
    // Emitting and running jobs need a non-const locator, which self_ provides.
    return self_().geocode_(Form::blocking, addressFields, outFields, outSR);
}

void Locator::batchGeocode(const QList<Text_map>& addresses, const SpatialReference& outSR) {
    batch_geocode_(Form::started, addresses, outSR);
}

BatchGeocodeResult* Locator::batchGeocodeAndWait(const QList<Text_map>& addresses,
                                                 const SpatialReference& outSR) const {
    // Null if no address gave a match or the job failed.
    return self_().batch_geocode_(Form::blocking, addresses, outSR);
}

void Locator::find(const LocatorFindParameters& parameters) {
    find_(Form::started, parameters);
}

Locator::Results Locator::findAndWait(const LocatorFindParameters& parameters) const {
    // A find started earlier goes on and still sends its own signal.
    return self_().find_(Form::blocking, parameters);
}

void Locator::reverseGeocode(const Point& point, double distance, const SpatialReference& outSR) {
    reverse_geocode_(Form::started, point, distance, outSR);
}

LocatorReverseGeocodeResult* Locator::reverseGeocodeAndWait(const Point& point, double distance,
                                                            const SpatialReference& outSR) const {
    // Null stands both for a failure and for no address nearby; the signals tell them apart, as
    // only a failure emits the general error too.
    return self_().reverse_geocode_(Form::blocking, point, distance, outSR);
}

} // namespace VorlRuntimeQt
