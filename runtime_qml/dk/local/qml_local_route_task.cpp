#include "runtime_qml/dk/local/qml_local_route_task.h"

#include "runtime_qml/base/lent_parts.h"
#include "utility_qt/file_utility.h"

using namespace VorlRuntimeQt;

QmlLocalRouteTask::QmlLocalRouteTask(QObject* parent)
    : QmlRouteTask(OperationRules::overlapping(), parent), m_task(new LocalRouteTask(this)) {
    followTask();
    connect(this, &QmlLocalRouteTask::databaseChanged, this,
            &QmlRouteTask::networkDescriptionChanged);
    connect(this, &QmlLocalRouteTask::networkChanged, this,
            &QmlRouteTask::networkDescriptionChanged);
}

void QmlLocalRouteTask::open(const QString& database, const QString& network) {
    replaceRtObject(m_task, new LocalRouteTask(database, network, false, this));
    qCDebug(QML_DK) << Q_FUNC_INFO << "database=" << database << "network=" << network
                    << "isValid=" << m_task->isValid();
    followTask();
}

void QmlLocalRouteTask::setDatabase(const QString& path) {
    const QString resolved = FileUtility::resolvedPath(path);
    // The file may have come since, or another one may have taken its place.
    const bool wasValid = m_task->isValid();
    const bool isOther = resolved != database();
    if (!isOther && wasValid && m_task->isCurrent())
        return;
    qCDebug(QML_DK) << Q_FUNC_INFO << path << resolved;
    open(resolved, network());
    if (isOther || wasValid || m_task->isValid())
        emit databaseChanged();
}

void QmlLocalRouteTask::setNetwork(const QString& name) {
    if (name == network())
        return;
    open(database(), name);
    emit networkChanged();
}

QmlLocalRouteTaskParameters* QmlLocalRouteTask::defaultParameters() const {
    return getWrapper<LocalRouteTaskParameters, QmlLocalRouteTaskParameters>(
        m_task->defaultParameters());
}

void QmlLocalRouteTask::solve(QmlLocalRouteTaskParameters* parameters) {
    qCDebug(QML_DK) << Q_FUNC_INFO << parameters;
    const QPointer<QmlLocalRouteTaskParameters> given(parameters); // a handler may destroy them
    m_solve.start([&] { m_task->solve(given ? given->rtRouteTaskParameters() : nullptr); });
}

void QmlLocalRouteTaskParameters::setTask(QmlLocalRouteTask* task) {
    using Self = QmlLocalRouteTaskParameters;
    qCDebug(QML_DK) << Q_FUNC_INFO << task;
    if (task == m_task)
        return;
    if (m_task)
        m_task->disconnect(this);
    m_task = LentParts::lend(this, "task", task, 20); // each has a file open
    if (task) {
        connect(task, &QmlLocalRouteTask::databaseChanged, this, &Self::updateDefaults);
        connect(task, &QmlLocalRouteTask::networkChanged, this, &Self::updateDefaults);
    }
    emit taskChanged();
    updateDefaults();
}

void QmlLocalRouteTaskParameters::updateDefaults() {
    if (!m_task || !m_task->rtRouteTask()->isValid())
        return;
    qCDebug(QML_DK) << Q_FUNC_INFO << "Updating default parameters";
    m_task->rtRouteTask()->attach(*static_cast<Runtime*>(rtRouteTaskParameters()));

    // These are all that a network has a say in.
    emit useHierarchyChanged();
    emit restrictUTurnsChanged();
    emit restrictionAttributeNamesChanged();
    emit impedanceAttributeNameChanged();
    emit accumulateAttributeNamesChanged();
    emit outputLinesChanged();
    emit outSpatialReferenceChanged();
    emit useTimeWindowsChanged();
    emit directionsLanguageChanged();
    emit directionsStyleNameChanged();
    emit directionsLengthUnitChanged();
    emit directionsTimeAttributeNameChanged();
}
