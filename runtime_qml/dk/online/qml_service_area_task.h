#pragma once

#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qml/dk/model/qml_dk_result.h"
#include "runtime_qml/dk/model/qml_solve_operation.h"
#include "runtime_qml/dk/online/qml_service_area_task_parameters.h"
#include "runtime_qt/dk/online/service_area_task.h"

// The QML type ServiceAreaResult has the areas and the streets that can be reached from some
// facilities.
class QmlServiceAreaResult : public QmlDKResult {
    Q_OBJECT
    Q_PROPERTY(QmlFeatureSet* serviceAreaPolygons READ serviceAreaPolygons NOTIFY objectChanged)
    Q_PROPERTY(QmlFeatureSet* serviceAreaPolylines READ serviceAreaPolylines NOTIFY objectChanged)
    Q_PROPERTY(QmlFeatureSet* facilities READ facilities NOTIFY objectChanged)
    // Can only be written, with a service's reply.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Runtime = VorlRuntimeQt::ServiceAreaResult;

    explicit QmlServiceAreaResult(QObject* parent = nullptr)
        : QmlServiceAreaResult(std::make_shared<Runtime>(), parent) {}
    explicit QmlServiceAreaResult(const std::shared_ptr<Runtime>& result, QObject* parent = nullptr)
        : QmlDKResult(result, parent) {}

    QString toText() const override { return rtResult()->toString(); }

    // The areas that can be reached, one for each break of each facility.
    QmlFeatureSet* serviceAreaPolygons() const { return wrap(rtResult()->serviceAreaPolygons()); }
    // The streets that can be reached.
    QmlFeatureSet* serviceAreaPolylines() const { return wrap(rtResult()->serviceAreaPolylines()); }
    // With `isReturnFacilities`, the facilities.
    QmlFeatureSet* facilities() const { return wrap(rtResult()->facilities()); }

private:
    Runtime* rtResult() const { return static_cast<Runtime*>(rtDKResult()); }
};

// The QML type ServiceAreaTask has a service find what can be reached from some facilities within
// given costs.
class QmlServiceAreaTask : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    Q_PROPERTY(
        QmlServiceAreaTaskParameters* defaultParameters READ defaultParameters NOTIFY urlChanged)
    Q_PROPERTY(QmlEnums::SolveStatus solveStatus READ solveStatus NOTIFY solveStatusChanged)
    Q_PROPERTY(QmlServiceAreaResult* solveResult READ solveResult NOTIFY solveStatusChanged)
    Q_PROPERTY(QmlServiceError* solveError READ solveError NOTIFY solveStatusChanged)

public:
    explicit QmlServiceAreaTask(QObject* parent = nullptr);

    QObject* rtObject() const override { return m_task; }

    // The address of the service. Writing it or `credentials` gives up a solve in progress.
    QString url() const { return m_task->url(); }
    void setUrl(const QString& url);
    // For a service that asks who the user is.
    QmlUserCredentials* credentials() const;
    void setCredentials(QmlUserCredentials* credentials);

    // New ones for each read; the first waits for the service. While that cannot be reached,
    // nothing is set in them.
    QmlServiceAreaTaskParameters* defaultParameters() const;

    // A call is ignored while a solve is in progress.
    Q_INVOKABLE void solve(QmlServiceAreaTaskParameters* parameters);
    // `InProgress` from the call of `solve`, then `Completed` with a `solveResult`, or `Errored`
    // with a `solveError`.
    QmlEnums::SolveStatus solveStatus() const { return m_solve.status<QmlEnums::SolveStatus>(); }
    // The result of the last solve that succeeded; null before the first.
    QmlServiceAreaResult* solveResult() const { return m_solve.keptResult<QmlServiceAreaResult>(); }
    // Why the last solve that failed did so.
    QmlServiceError* solveError() const { return m_solve.error(); }

signals:
    void urlChanged();
    void credentialsChanged();
    void solveStatusChanged();

private:
    void useTask(VorlRuntimeQt::ServiceAreaTask* task);

    VorlRuntimeQt::ServiceAreaTask* m_task = nullptr;
    GivenCredentials m_givenCredentials;
    QmlSolveOperation<QmlServiceAreaResult> m_solve{this, &QmlServiceAreaTask::solveStatusChanged,
                                                    oneSolveAtATime()};
};
