#pragma once

#include "runtime_qml/dk/model/qml_route_task.h"
#include "runtime_qml/dk/model/qml_route_task_parameters.h"
#include "runtime_qt/dk/local/local_route_task.h"

class QmlLocalRouteTaskParameters;

// The QML type LocalRouteTask finds routes and their directions on the device, on a network that is
// stored with a geodatabase. If that cannot be opened, a solve fails and its error says why.
class QmlLocalRouteTask : public QmlRouteTask {
    Q_OBJECT
    Q_PROPERTY(QString database READ database WRITE setDatabase NOTIFY databaseChanged)
    Q_PROPERTY(QString network READ network WRITE setNetwork NOTIFY networkChanged)
    Q_PROPERTY(QmlLocalRouteTaskParameters* defaultParameters READ defaultParameters NOTIFY
                   networkDescriptionChanged)

public:
    explicit QmlLocalRouteTask(QObject* parent = nullptr);

    VorlRuntimeQt::LocalRouteTask* rtRouteTask() const override { return m_task; }

    // The geodatabase's path. Changing it or the network gives up a solve in progress. The same
    // path again opens the file that has taken the place of the open one, if there is one.
    QString database() const { return m_task->database(); }
    void setDatabase(const QString& path);
    // The name of the network in it.
    QString network() const { return m_task->network(); }
    void setNetwork(const QString& name);

    // New ones for each read; null while no network is open.
    QmlLocalRouteTaskParameters* defaultParameters() const;

    // A new solve cancels a solve in progress, which then has no outcome.
    Q_INVOKABLE void solve(QmlLocalRouteTaskParameters* routeTaskParameters);

signals:
    void databaseChanged();
    void networkChanged();

private:
    void open(const QString& database, const QString& network);

    VorlRuntimeQt::LocalRouteTask* m_task = nullptr;
};

// The QML type LocalRouteTaskParameters has the settings with which a LocalRouteTask finds a route.
// Those that are never written take the defaults of the task's network. What an app asks for and
// what counts only with a service is named in the log.
class QmlLocalRouteTaskParameters : public QmlRouteTaskParameters {
    Q_OBJECT
    Q_PROPERTY(QmlLocalRouteTask* task READ task WRITE setTask NOTIFY taskChanged)

public:
    using Runtime = VorlRuntimeQt::LocalRouteTaskParameters;

    explicit QmlLocalRouteTaskParameters(QObject* parent = nullptr)
        : QmlLocalRouteTaskParameters(new Runtime, parent) {}
    // Takes over the runtime's parameters.
    QmlLocalRouteTaskParameters(Runtime* parameters, QObject* parent)
        : QmlRouteTaskParameters(parameters, parent) {}

    // The task whose network's defaults they show. What has been written stays when that changes.
    QmlLocalRouteTask* task() const { return m_task; }
    void setTask(QmlLocalRouteTask* task);

signals:
    void taskChanged();

private:
    void updateDefaults();

    QPointer<QmlLocalRouteTask> m_task;
};
