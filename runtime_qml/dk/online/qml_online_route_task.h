#pragma once

#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qml/dk/model/qml_route_task.h"
#include "runtime_qml/dk/online/qml_online_route_task_parameters.h"
#include "runtime_qt/dk/online/online_route_task.h"

// The QML type OnlineRouteTask has a service find routes. The first read of `defaultParameters` or
// `networkDescription` waits for the service.
class QmlOnlineRouteTask : public QmlRouteTask {
    Q_OBJECT
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    Q_PROPERTY(
        QmlOnlineRouteTaskParameters* defaultParameters READ defaultParameters NOTIFY urlChanged)

public:
    explicit QmlOnlineRouteTask(QObject* parent = nullptr);

    VorlRuntimeQt::OnlineRouteTask* rtRouteTask() const override { return m_task; }

    // The address of the service. Writing it or `credentials` gives up a solve in progress.
    QString url() const { return m_task->url(); }
    void setUrl(const QString& url);
    // For a service that asks who the user is.
    QmlUserCredentials* credentials() const;
    void setCredentials(QmlUserCredentials* credentials);

    // New ones for each read. They are the built-in defaults while the service cannot be reached.
    QmlOnlineRouteTaskParameters* defaultParameters() const;

    // A call is ignored while a solve is in progress.
    Q_INVOKABLE void solve(QmlOnlineRouteTaskParameters* routeTaskParameters);

signals:
    void urlChanged();
    void credentialsChanged();

private:
    void useTask(VorlRuntimeQt::OnlineRouteTask* task);

    VorlRuntimeQt::OnlineRouteTask* m_task = nullptr;
    GivenCredentials m_givenCredentials;
};
