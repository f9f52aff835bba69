#pragma once

#include "runtime_qt/dk/model/dk_task_parameters.h"
#include "runtime_qt/dk/model/routing_result.h"
#include "runtime_qt/network/jobs/service_task.h"

namespace VorlRuntimeQt {

// A solve reply is a service's answer, not yet read, with the units of its totals.
struct Solve_reply {
    QByteArray text;
    Solve_attributes attributes;
    QString warning;
};

// An analysis service is what the online tasks have in common: one layer of a network analysis
// service, whose description is fetched once for each user.
class Analysis_service : public Service_task {
public:
    Analysis_service(const QString& url, UserCredentials* credentials, QObject* parent)
        : Service_task(url, credentials, parent) {}

    // This waits in a local event loop, for a limited time; the service may have been deleted when
    // it returns. Empty after a failure, which `error` then holds.
    QVariantMap description_and_wait(ServiceError& error) const;

    // Sends the items to `path` behind the URL.
    Job<Solve_reply> solve(const QString& path, const QVariantMap& items) const;

    // The same once the cost attributes of `parameters`, and the items made from them, have been
    // completed from the description. Without one the solve goes on, and gets a warning.
    Job<Solve_reply> solve_with_totals(const QString& path, const QVariantMap& items,
                                       DKTaskParameters* parameters) const;

    // The descriptions, by the names of the users who got them.
    using Descriptions = QMap<QString, QVariantMap>;

private:
    Job<QVariantMap> description_() const;

    const std::shared_ptr<Descriptions> descriptions_ = std::make_shared<Descriptions>();
};

// This step reads the reply of a solve into a new result, on the pool.
template <class Result>
Job<std::unique_ptr<Result>> read_solve_reply(Job<Solve_reply> solve) {
    const Solve_reply answer = co_await solve;
    const auto read = [](const Solve_reply& reply) {
        auto result = std::make_unique<Result>();
        result->fromJsonUtf8(reply.text);
        if constexpr (std::derived_from<Result, Result_with_routes>)
            result->update_convenience(reply.attributes);
        if (!reply.warning.isEmpty())
            result->add_message({DKMessage::warning_type, reply.warning});
        return result;
    };
    co_return co_await on_pool(read, answer);
}

} // namespace VorlRuntimeQt
