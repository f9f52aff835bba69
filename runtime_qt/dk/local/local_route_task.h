#pragma once

#include "runtime_qt/core/job_runner.h"
#include "runtime_qt/dk/local/local_route_task_parameters.h"
#include "runtime_qt/dk/model/route_task.h"

namespace VorlRuntimeQt {

// This task finds routes on the device, on a network that is stored with a geodatabase. It opens
// the network when it is made, or never. Its destruction cancels its solves, and waits for none.
//
// Directions in a language that is not built in are in the nearest that is, or else in English.
class LocalRouteTask : public RouteTask {
    Q_OBJECT

public:
    explicit LocalRouteTask(QObject* parent = nullptr);
    LocalRouteTask(const QString& database, const QString& network, QObject* parent = nullptr)
        : LocalRouteTask(database, network, true, parent) {}
    LocalRouteTask(const QString& database, const QString& network, bool concurrentSolves,
                   QObject* parent = nullptr);

    QString database() const { return database_; }
    QString network() const { return network_; }
    // Without them, `solve` cancels the one before, which then ends without any signal.
    bool concurrentSolves() const { return concurrent_; }
    bool isValid() const { return solver_ != nullptr; }
    // False once another file has taken the place of the open database, or cut the network's files.
    bool isCurrent() const;

    // Null unless it is valid.
    LocalRouteTaskParameters* defaultParameters() const override;
    // Gives what was never set in them the defaults of this network, if it is valid.
    void attach(LocalRouteTaskParameters& parameters) const;
    NetworkDescription networkDescription() const override { return description_; }

    RoutingResult* solveAndWait(RouteTaskParameters* parameters) override;
    void solve(RouteTaskParameters* parameters) override;

private:
    struct Solver;
    using Work = std::function<std::unique_ptr<RoutingResult>(const std::stop_token&)>;

    void describe_network_();
    // What any thread may call to solve. For parameters that cannot be solved, that throws.
    Work prepare_(RouteTaskParameters* parameters);
    Work prepare_valid_(LocalRouteTaskParameters& parameters);

    QString database_;
    QString network_;
    std::optional<std::pair<std::uint64_t, std::uint64_t>> file_; // by device and inode
    bool concurrent_ = false;
    QString why_not_open_;
    NetworkDescription description_;
    std::shared_ptr<Solver> solver_; // with the latest style and language
    quint64 solve_count_ = 0;
    QStringList unheeded_; // of the latest solve
    Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt
