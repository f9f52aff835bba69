/*
 * Runs generates and syncs for QML on a runtime task that is replaced when the address or the
 * credentials are changed. useTask makes each such task and ties m_generate, m_sync and
 * m_statusInfo to its signals, so these outlast the single task. Generates and syncs pass through
 * start, which also reports a recovery folder chosen meanwhile, while registering and
 * unregistering use a short-lived task in callAndWait. Signal handlers may delete this object, so
 * start and cancelJob check a QPointer before they go on.
 */
#include "runtime_qml/gdb/sync/qml_geodatabase_sync_task.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/gdb/sync/qml_generate_geodatabase_parameters.h"
#include "runtime_qml/gdb/sync/qml_sync_geodatabase_parameters.h"
#include "runtime_qt/gdb/sync/geodatabase_sync_task.h"
#include "utility_qt/file_utility.h"

QmlGeodatabaseSyncTask::QmlGeodatabaseSyncTask(QObject* parent)
    : QmlObject(parent), m_credentials(new QmlUserCredentials(this)),
      m_generate(this, &QmlGeodatabaseSyncTask::generateStatusChanged,
                 OperationRules::refusing("There is a geodatabase generate currently in progress. "
                                          "Please try again after the current operation completes.")
                     .outlastingSignIn()),
      m_sync(this, &QmlGeodatabaseSyncTask::syncStatusChanged,
             OperationRules::refusing("There is a geodatabase sync currently in progress. "
                                      "Please try again after the current operation completes.")
                 .outlastingSignIn()) {
    // A task has to exist from here on, before QML sets an address, because url(), recoveryDir()
    // and others read m_task without a null check.
    useTask({}, m_credentials->rtObject());
}

void QmlGeodatabaseSyncTask::useTask(const QString& url,
                                     VorlRuntimeQt::UserCredentials* credentials) {
    auto* const task = new Task(url, credentials, this);
    if (m_task) {
        // The address and the credentials come in as arguments, but the folder is known only to
        // the former task and would be lost with it.
        task->setRecoveryDir(m_task->recoveryDir());
        m_task->cancelAllJobs(); // it is deleted later, and nobody would hear of their outcome
    }
    replaceRtObject(m_task, task);
    connect(task, &Task::geodatabaseStatus, this, [this](const auto& status) {
        qCDebug(QML_GEODATABASE) << Q_FUNC_INFO << status.jobId()
                                 << status.statusToString(status.status());
        // Stored before the signal, so that a handler reading geodatabaseSyncStatusInfo gets this
        // state and not the one before.
        m_statusInfo = status;
        emit geodatabaseSyncStatusInfoChanged();
    });
    m_generate.follow(task, &Task::generateGeodatabaseComplete, &Task::generateGeodatabaseError);
    m_sync.follow(task, &Task::syncGeodatabaseComplete, &Task::syncGeodatabaseError);
}

QObject* QmlGeodatabaseSyncTask::rtObject() const {
    return m_task;
}

QString QmlGeodatabaseSyncTask::url() const {
    return m_task->url();
}

void QmlGeodatabaseSyncTask::setUrl(const QString& url) {
    // Writing the same address again must not reach useTask, which would cancel the running jobs.
    if (url == m_task->url())
        return;
    useTask(url, m_task->credentials());
    emit urlChanged();
}

void QmlGeodatabaseSyncTask::setCredentials(QmlUserCredentials* credentials) {
    if (!m_givenCredentials.accept(credentials))
        return;
    // A State gives back the object that it has read, which has to stand for the same account then.
    QmlUserCredentials* own = nullptr;
    // Objects made for earlier accounts stay children and aren't overwritten. Going from account A
    // to B and back to A thus finds the first object again.
    for (auto* const known :
         findChildren<QmlUserCredentials*>(QString(), Qt::FindDirectChildrenOnly)) {
        if (known->equals(credentials))
            own = known;
    }
    if (!own) {
        own = new QmlUserCredentials(this);
        if (credentials)
            own->setUserCredentials(credentials);
    }
    const QObject* const former = m_credentials;
    m_credentials = own;
    // This runs even if the same object was found again, so running jobs are cancelled then too,
    // though credentialsChanged isn't emitted. url() is still read from the former task.
    useTask(url(), own->rtObject());
    if (own != former)
        emit credentialsChanged();
}

QString QmlGeodatabaseSyncTask::recoveryDir() const {
    return m_task->recoveryDir();
}

void QmlGeodatabaseSyncTask::setRecoveryDir(const QString& folder) {
    change(*m_task, &Task::recoveryDir, &Task::setRecoveryDir, FileUtility::resolvedPath(folder),
           &QmlGeodatabaseSyncTask::recoveryDirChanged);
}

// The first job chooses the folder if the application has not.
template <class Operation, class Call>
void QmlGeodatabaseSyncTask::start(Operation& operation, const Call& call) {
    const QString former = recoveryDir();
    // A handler called during the start may delete this object; recoveryDir() would then read a
    // member of a dead object.
    const QPointer<QObject> alive(this);
    operation.start(call);
    if (alive)
        tellIfOther(former, recoveryDir(), &QmlGeodatabaseSyncTask::recoveryDirChanged);
}

void QmlGeodatabaseSyncTask::generateGeodatabase(const QVariant& parameters,
                                                 const QString& filename, bool useCachedJob) {
    // The lambda captures by reference, so it can be used only until this method returns.
    start(m_generate, [&] {
        const QString path = FileUtility::resolvedPath(filename, true);
        const auto request = QmlGenerateGeodatabaseParameters::rtValueOf(parameters);
        qCDebug(QML_GEODATABASE) << Q_FUNC_INFO << request.toJson() << path
                                 << "useCachedJob=" << useCachedJob;
        m_task->generateGeodatabase(request, path, useCachedJob);
    });
}

void QmlGeodatabaseSyncTask::syncGeodatabase(const QVariant& parameters,
                                             QmlGeodatabase* geodatabase) {
    start(m_sync, [&] {
        const auto request = QmlSyncGeodatabaseParameters::rtValueOf(parameters);
        qCDebug(QML_GEODATABASE) << Q_FUNC_INFO << request.toJson();
        m_task->syncGeodatabase(request, geodatabase ? geodatabase->rtGeodatabase() : nullptr);
    });
}

void QmlGeodatabaseSyncTask::registerGeodatabase(QmlGeodatabase* geodatabase) {
    callAndWait(&Task::registerGeodatabase, geodatabase);
}

void QmlGeodatabaseSyncTask::unregisterGeodatabase(QmlGeodatabase* geodatabase) {
    callAndWait(&Task::unregisterGeodatabase, geodatabase);
}

// Such a call has a task of its own, whose failure cannot be taken for that of a generate or a
// sync.
void QmlGeodatabaseSyncTask::callAndWait(void (Task::*operation)(VorlRuntimeQt::Geodatabase*),
                                         QmlGeodatabase* geodatabase) {
    // The task lives on the stack and its connections end with it, so an answer can be heard only
    // while the operation below is running.
    Task task(url(), m_task->credentials());
    // Passed on as a signal of m_task, the status takes the path set up in useTask: it is stored
    // in m_statusInfo and announced to QML.
    connect(&task, &Task::geodatabaseStatus, m_task, &Task::geodatabaseStatus);
    connect(&task, &Task::geodatabaseError, this, [this](const auto&, const QString& text) {
        raiseError(QmlEnums::CategoryParameter, text);
    });
    (task.*operation)(geodatabase ? geodatabase->rtGeodatabase() : nullptr);
}

// Both signals come in any case. A handler of theirs may cancel as well, which ends only what
// another has started meanwhile.
void QmlGeodatabaseSyncTask::cancelJob(QmlGeodatabaseSyncStatusInfo*) {
    const QPointer<QObject> alive(this);
    m_task->cancelAllJobs();
    // True when a handler of the signals below has called cancelJob again. This branch emits
    // neither signal itself, as doing so could call that handler without end.
    if (m_isCancelling) {
        m_generate.abandon();
        if (alive)
            m_sync.abandon();
        return;
    }
    m_isCancelling = true;
    // Both are reset before either signal, so a handler of the first doesn't find the other
    // operation still in progress.
    m_generate.reset();
    m_sync.reset();
    emit generateStatusChanged();
    if (alive)
        emit syncStatusChanged();
    // The flag is a member, so it may be written only if no handler has deleted this object.
    if (alive)
        m_isCancelling = false;
}
