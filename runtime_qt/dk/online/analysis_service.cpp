/*
 * Sends solves to a network analysis service and fetches the description of its layer, which is
 * kept by user name. A plain solve sends its items at once. A solve with totals first awaits the
 * description, completes the cost attributes from it, adjusts the items and then sends them; the
 * attributes travel in the reply beside the text. Scripts can instead wait for the description in
 * a local event loop.
 */
#include "runtime_qt/dk/online/analysis_service.h"

#include "runtime_qt/dk/model/route_task_parameters.h"

#include <QNetworkReply>

namespace VorlRuntimeQt {
namespace {

// A script that reads a task's defaults stands still meanwhile.
constexpr std::chrono::seconds longest_wait_for_description{30};

// The arguments are values, and the descriptions are shared, so that the job can still use them
// after it has been suspended, even if the service is gone by then.
Job<QVariantMap> fetch_layer_description(Service_request layer, QString user,
                                         std::shared_ptr<Analysis_service::Descriptions> known) {
    if (known->contains(user))
        co_return known->value(user);
    const QVariantMap description = co_await request_json(layer);
    // An empty description is not kept, so a later call asks the service again.
    if (!description.isEmpty())
        known->insert(user, description);
    co_return description;
}

// `reply` arrives with the attributes and warning already set; only its text is filled in here.
Job<Solve_reply> send_solve(Service_request request, QVariantMap items, Solve_reply reply) {
    request.add(items);
    reply.text = co_await request_json_text(request);
    co_return reply;
}

// The parameters may be changed or deleted while the description is on its way, so this has the
// attributes as they were at the start.
struct Attributes_to_complete {
    explicit Attributes_to_complete(DKTaskParameters* given)
        : parameters(given), impedance(given->impedanceAttributeName()),
          accumulate(given->accumulateAttributeNames()),
          is_route(qobject_cast<RouteTaskParameters*>(given)) {}

    Solve_attributes complete(const QVariantMap& description, QVariantMap& items) const {
        NetworkDescription network;
        network.fromVariantMap(description);
        const Solve_attributes attributes = network.augment_attributes(impedance, accumulate);
        // Incomplete attributes change neither the parameters nor the items, so the solve is sent
        // with what the caller gave.
        if (!attributes.are_complete())
            return attributes;
        // The completed names are written back only if the parameters still exist and still have
        // the names from the start. Otherwise a change made during the wait would be overwritten.
        if (parameters && parameters->impedanceAttributeName() == impedance &&
            parameters->accumulateAttributeNames() == accumulate)
            parameters->take_attributes(attributes);
        if (items.isEmpty()) // as they are for a route without stops
            return attributes;
        items["impedanceAttributeName"] = attributes.impedance;
        items["accumulateAttributeNames"] = attributes.accumulate.join(',');
        if (is_route && !attributes.time.isEmpty())
            items["directionsTimeAttributeName"] = attributes.time;
        return attributes;
    }

    QPointer<DKTaskParameters> parameters;
    QString impedance;
    QStringList accumulate;
    bool is_route;
};

Job<Solve_reply> complete_and_send_solve(Job<QVariantMap> description, Service_request request,
                                         QVariantMap items, Attributes_to_complete given) {
    Solve_reply reply;
    try {
        // Only a failure to get the description becomes a warning. The solve is sent outside the
        // `try`, so its own failure reaches the caller; a `co_await` is not allowed inside a
        // handler anyway.
        const QVariantMap json = co_await description;
        reply.attributes = given.complete(json, items);
    } catch (const Job_failure& failure) {
        reply.warning = "The totals are not converted, since the service's description could not "
                        "be read: " +
                        failure.error().message();
    }
    co_return co_await send_solve(request, items, reply);
}

} // namespace

Job<QVariantMap> Analysis_service::description_() const {
    return fetch_layer_description(request(), credentials()->userName(), descriptions_);
}

QVariantMap Analysis_service::description_and_wait(ServiceError& error) const {
    // A known description is returned without entering an event loop, and `error` is left as it
    // was.
    if (const QString user = credentials()->userName(); descriptions_->contains(user))
        return descriptions_->value(user);

    QTimer limit;
    Job_runner runner(&limit);
    connect(&limit, &QTimer::timeout, [&] { runner.cancel_all(); });
    // The service can be deleted while the loop runs. Canceling ends the wait, and nothing after
    // it touches a member.
    connect(this, &QObject::destroyed, &limit, [&] { runner.cancel_all(); });
    limit.setSingleShot(true);
    limit.start(longest_wait_for_description);
    const auto note_failure = [&](const ServiceError& failure) {
        // A single-shot timer is no longer active once it has fired, which tells a timeout from a
        // failure of the request.
        error = limit.isActive() ? failure
                                 : ServiceError(QNetworkReply::TimeoutError,
                                                "The service did not answer in time.", {});
    };
    return runner
        .wait(
            description_(), [](const QVariantMap&) {}, note_failure)
        .value_or(QVariantMap());
}

Job<Solve_reply> Analysis_service::solve(const QString& path, const QVariantMap& items) const {
    return send_solve(request(path), items, {});
}

Job<Solve_reply> Analysis_service::solve_with_totals(const QString& path, const QVariantMap& items,
                                                     DKTaskParameters* parameters) const {
    // The attributes are copied during this call, before the job can wait for anything.
    return complete_and_send_solve(description_(), request(path), items,
                                   Attributes_to_complete(parameters));
}

} // namespace VorlRuntimeQt
