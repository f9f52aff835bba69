/*
 * Builds the requests to a geocode service and reads its replies in coroutines.
 * Service_locator_impl makes one request for each operation and passes it to a fetch function;
 * input that cannot be sent becomes a job that fails, so that both kinds of error take the same
 * path. ServiceLocator adds the service's description, which it waits for under a deadline and
 * then keeps for the user who asked.
 */
#include "runtime_qt/geocode/service_locator.h"

#include "runtime_qt/network/jobs/service_task.h"
#include "runtime_qt/tasks/request_values.h"
#include "utility_qt/string_utility.h"

#include <QPointer>

namespace VorlRuntimeQt {
namespace {

constexpr std::chrono::seconds c_longest_wait_for_description{10};

// The arguments are taken by value on purpose: the coroutine keeps its own copies while it is
// suspended, whereas references could outlive what the caller passed.
Job<Geocode_matches> fetch_matches(Service_request request, QString list_key) {
    const QVariantMap reply = co_await request_json(request);
    // The matches are plain values, so a large reply can be read on the pool.
    co_return co_await on_pool(Geocode_matches::read, reply, list_key);
}

Job<Locator_impl::Batch> fetch_batch(Service_request request) {
    Locator_impl::Batch batch;
    batch.matches = co_await fetch_matches(request, "locations");
    co_return batch;
}

Job<std::unique_ptr<LocatorReverseGeocodeResult>> fetch_address(Service_request request) {
    const QVariantMap reply = co_await request_json(request);
    // The result is a QObject and belongs to the thread that makes it, so it is not made through
    // on_pool like the matches.
    auto result = std::make_unique<LocatorReverseGeocodeResult>();
    result->fromVariantMap(reply);
    co_return result;
}

Job<LocatorServiceInfo> fetch_locator_info(Service_request request) {
    LocatorServiceInfo info;
    try {
        const QVariantMap reply = co_await request_json(request);
        info.fromVariantMap(reply);
    } catch (const Job_cancelled&) {
        // The deadline of locatorServiceInfo cancels this job. Turned into a failure, the
        // cancellation gets a message that can be reported.
        throw Job_failure("The service has not described itself in time.");
    }
    co_return info;
}

template <class T>
Job<T> refuse_request(QString message) {
    throw Job_failure(message);
    // This line is never reached, but it makes the function a coroutine. Without it the exception
    // would fly straight at the caller of geocode or find instead of ending up in the job.
    co_return T();
}

QVariantMap batch_records_of(const QList<Text_map>& addresses) {
    QVariantList records;
    int next_id = 0;
    for (const Text_map& address : addresses) {
        QVariantMap attributes;
        for (auto field = address.begin(); field != address.end(); ++field)
            attributes[field.key()] =
                field->isNull() ? QString("") : StringUtility::plainInput(*field);
        // The number replaces the text that the loop copied. Only addresses without an id advance
        // the counter: none, "7", none give 0, 7, 1.
        attributes["OBJECTID"] =
            address.contains("OBJECTID") ? address["OBJECTID"].toInt() : next_id++;
        records.append(QVariantMap{{"attributes", attributes}});
    }
    return {{"records", records}};
}

// Joins the interface that Locator works with to the network side of Service_task. It makes
// request() public, because ServiceLocator needs it for the description.
class Service_locator_impl : public Locator_impl, public Service_task {
public:
    Service_locator_impl(const QString& url, UserCredentials* credentials)
        : Service_task(url, credentials, nullptr) {}

    using Service_task::request;

    Job<Geocode_matches> geocode(const Text_map& address, const QStringList& out_fields,
                                 const SpatialReference& out) const override {
        Service_request query = request("/findAddressCandidates");
        query.light();
        // Each part of the address becomes a request item of its own. Its value is normalized, its
        // key goes out as it is.
        for (auto field = address.begin(); field != address.end(); ++field)
            query.add(field.key(), StringUtility::plainInput(*field));
        query.add("outFields", out_fields_item(out_fields));
        return fetch_matches(answered_in(out, query), "candidates");
    }

    Job<Batch> batch_geocode(const QList<Text_map>& addresses,
                             const SpatialReference& out) const override {
        return fetch_batch(answered_in(
            out, request("/geocodeAddresses").add("addresses", batch_records_of(addresses))));
    }

    Job<Geocode_matches> find(const LocatorFindParameters& parameters) const override {
        if (parameters.isEmpty())
            return refuse_request<Geocode_matches>("Required search text string is missing.");
        LocatorFindParameters plain = parameters;
        plain.setText(StringUtility::plainInput(parameters.text()));
        // The parameters bring their own outSR, so answered_in is not needed here.
        return fetch_matches(request("/find").light().add(plain.generateRequestParams()),
                             "locations");
    }

    Job<std::unique_ptr<LocatorReverseGeocodeResult>>
    reverse_geocode(const Point& point, double distance,
                    const SpatialReference& out) const override {
        if (point.isEmpty())
            return refuse_request<std::unique_ptr<LocatorReverseGeocodeResult>>(
                "Required location is missing.");
        // A point with a reference goes out as JSON, which carries the reference along. A bare one
        // goes as "x,y" with 17 digits, enough to restore a double exactly; the usual six would
        // turn 1469417.28 into 1.46942e+06.
        const QString location =
            point.spatialReference().isEmpty()
                ? QString::number(point.x(), 'g', 17) + ',' + QString::number(point.y(), 'g', 17)
                : Request_values::Shape::write(point).toString();
        return fetch_address(answered_in(out, request("/reverseGeocode")
                                                  .light()
                                                  .add("location", location)
                                                  .add("distance", QString::number(distance))));
    }

    ServiceError beside_message(const ServiceError& failure) const override { return failure; }

private:
    // Works on its own copy of the request and returns it. For an empty reference the request has
    // no outSR.
    static Service_request answered_in(const SpatialReference& out, Service_request query) {
        if (!out.isEmpty())
            query.add("outSR", Request_values::Reference::write(out));
        return query;
    }
};

// The cast is unchecked. It holds because the constructor of ServiceLocator passes a
// Service_locator_impl to its base.
const Service_locator_impl& service_of(const Locator_impl* impl) {
    return *static_cast<const Service_locator_impl*>(impl);
}

} // namespace

ServiceLocator::ServiceLocator(const QString& url, UserCredentials* credentials, QObject* parent)
    : Locator(std::make_unique<Service_locator_impl>(url, credentials), parent) {
    static_cast<Service_locator_impl*>(impl())->setParent(this); // to change threads along with it
}

QString ServiceLocator::url() const {
    return service_of(impl()).url();
}

UserCredentials* ServiceLocator::credentials() const {
    return service_of(impl()).credentials();
}

// Somebody without a name is known by the token.
QStringList ServiceLocator::user_() const {
    const QString name = credentials()->userName();
    // The token counts only where there is no name. A named user who gets a new token therefore
    // remains the same user, and the description is not fetched again.
    return {name, name.isEmpty() ? credentials()->token() : QString()};
}

LocatorServiceInfo ServiceLocator::locatorServiceInfo() const {
    if (info_ && user_of_info_ == user_())
        return *info_;

    // The locator may be deleted while this waits.
    const QPointer<ServiceLocator> self(const_cast<ServiceLocator*>(this));
    // The user is read when the reply is there, not before the wait. The const_cast above is
    // needed for the signal, which is not const; the kept values are mutable anyway.
    const auto keep = [self](const LocatorServiceInfo& info) {
        if (self) {
            self->info_ = info;
            self->user_of_info_ = self->user_();
        }
    };
    const auto fail = [self](const ServiceError& error) {
        if (self)
            emit self->geocodeError(error.message(), error);
    };
    // The runner is given the timer's address, so the timer is declared first and destroyed last.
    QTimer deadline;
    Job_runner runner(&deadline);
    deadline.callOnTimeout([&] { runner.cancel_all(); });
    deadline.start(c_longest_wait_for_description);
    // Once the wait has begun, this object may be gone, so nothing but locals and the guarded self
    // is used. A failure leaves info_ as it was, and the next call asks again.
    return runner.wait(fetch_locator_info(service_of(impl()).request()), keep, fail)
        .value_or(LocatorServiceInfo());
}

} // namespace VorlRuntimeQt
