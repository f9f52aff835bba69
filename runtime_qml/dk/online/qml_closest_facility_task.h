#pragma once

#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qml/dk/model/qml_dk_result.h"
#include "runtime_qml/dk/model/qml_solve_operation.h"
#include "runtime_qml/dk/online/qml_closest_facility_task_parameters.h"
#include "runtime_qt/dk/online/closest_facility_task.h"

// The QML type ClosestFacilityResult has the routes between incidents and their nearest facilities.
class QmlClosestFacilityResult : public QmlResultWithRoutes {
    Q_OBJECT
    // From each incident to its facilities or, with another `travelDirection`, back.
    Q_PROPERTY(QQmlListProperty<QmlRoute> routes READ routes NOTIFY objectChanged)
    Q_PROPERTY(QmlFeatureSet* facilities READ facilities NOTIFY objectChanged)
    Q_PROPERTY(QmlFeatureSet* incidents READ incidents NOTIFY objectChanged)
    // Can only be written, with a service's reply.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Runtime = VorlRuntimeQt::ClosestFacilityResult;

    explicit QmlClosestFacilityResult(QObject* parent = nullptr)
        : QmlClosestFacilityResult(std::make_shared<Runtime>(), parent) {}
    explicit QmlClosestFacilityResult(const std::shared_ptr<Runtime>& result,
                                      QObject* parent = nullptr)
        : QmlResultWithRoutes(result, parent) {}

    QString toText() const override { return rtResult()->toString(); }

    // With `returnFacilities`, the facilities.
    QmlFeatureSet* facilities() const { return wrap(rtResult()->facilities()); }
    // With `returnIncidents`, the incidents.
    QmlFeatureSet* incidents() const { return wrap(rtResult()->incidents()); }

private:
    Runtime* rtResult() const { return static_cast<Runtime*>(rtDKResult()); }
};

// The QML type ClosestFacilityTask has a service find the facilities nearest to some incidents, and
// the routes to them.
class QmlClosestFacilityTask : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    Q_PROPERTY(QmlClosestFacilityTaskParameters* defaultParameters READ defaultParameters NOTIFY
                   urlChanged)
    Q_PROPERTY(QmlEnums::SolveStatus solveStatus READ solveStatus NOTIFY solveStatusChanged)
    Q_PROPERTY(QmlClosestFacilityResult* solveResult READ solveResult NOTIFY solveStatusChanged)
    Q_PROPERTY(QmlServiceError* solveError READ solveError NOTIFY solveStatusChanged)

public:
    explicit QmlClosestFacilityTask(QObject* parent = nullptr);

    QObject* rtObject() const override { return m_task; }

    // The address of the service. Writing it or `credentials` gives up a solve in progress.
    QString url() const { return m_task->url(); }
    void setUrl(const QString& url);
    // For a service that asks who the user is.
    QmlUserCredentials* credentials() const;
    void setCredentials(QmlUserCredentials* credentials);

    // New ones for each read; the first waits for the service. Null if that fails, and `solveError`
    // says why.
    QmlClosestFacilityTaskParameters* defaultParameters();

    // A call is ignored while a solve is in progress.
    Q_INVOKABLE void solve(QmlClosestFacilityTaskParameters* parameters);
    // `InProgress` from the call of `solve`, then `Completed` with a `solveResult`, or `Errored`
    // with a `solveError`.
    QmlEnums::SolveStatus solveStatus() const { return m_solve.status<QmlEnums::SolveStatus>(); }
    // The result of the last solve that succeeded; null before the first.
    QmlClosestFacilityResult* solveResult() const {
        return m_solve.keptResult<QmlClosestFacilityResult>();
    }
    // Why the last solve that failed did so.
    QmlServiceError* solveError() const { return m_solve.error(); }

signals:
    void urlChanged();
    void credentialsChanged();
    void solveStatusChanged();

private:
    void useTask(VorlRuntimeQt::ClosestFacilityTask* task);

    VorlRuntimeQt::ClosestFacilityTask* m_task = nullptr;
    GivenCredentials m_givenCredentials;
    QmlSolveOperation<QmlClosestFacilityResult> m_solve{
        this, &QmlClosestFacilityTask::solveStatusChanged, oneSolveAtATime()};
};
