#pragma once

#include "runtime_qt/dk/model/route_task.h"
#include "runtime_qt/dk/online/analysis_service.h"
#include "runtime_qt/dk/online/online_route_task_parameters.h"

namespace VorlRuntimeQt {

// This task has a service find routes. Its solves may run side by side.
class OnlineRouteTask : public RouteTask {
    Q_OBJECT

public:
    explicit OnlineRouteTask(QObject* parent = nullptr) : OnlineRouteTask({}, nullptr, parent) {}
    explicit OnlineRouteTask(const QString& url, QObject* parent = nullptr)
        : OnlineRouteTask(url, nullptr, parent) {}
    OnlineRouteTask(const QString& url, UserCredentials* credentials, QObject* parent = nullptr)
        : RouteTask(parent), service_(url, credentials, this) {}

    QString url() const { return service_.url(); }
    UserCredentials* credentials() const { return service_.credentials(); }

    // The first call of either waits for the service. While that cannot be reached, they give the
    // built-in defaults and an empty description. Null if the task was deleted meanwhile.
    OnlineRouteTaskParameters* defaultParameters() const override;
    NetworkDescription networkDescription() const override;

    RoutingResult* solveAndWait(RouteTaskParameters* parameters) override;
    void solve(RouteTaskParameters* parameters) override;

private:
    // Nothing, after `solveRouteError`, for parameters that are not those of an online route.
    std::optional<Job<std::unique_ptr<RoutingResult>>> solve_(RouteTaskParameters* parameters);

    Analysis_service service_;
    Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt
