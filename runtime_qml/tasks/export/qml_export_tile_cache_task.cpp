/*
 * Runs exports and size estimates through one runtime task and turns its signals into the states
 * of two operations. The url and the credentials are handed over when that task is built, so
 * writing either goes through useTask, which builds a new task, connects it and abandons what was
 * running. Failures of both kinds share one list of errors, and a failed estimate can also
 * override the export's status until the next export is asked for.
 */
#include "runtime_qml/tasks/export/qml_export_tile_cache_task.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/tasks/export/qml_export_tile_cache_parameters.h"
#include "runtime_qt/tasks/export/export_tile_cache_task.h"
#include "utility_qt/file_utility.h"

using VorlRuntimeQt::ExportTileCacheTask;

QmlExportTileCacheTask::QmlExportTileCacheTask(QObject* parent)
    : QmlObject(parent),
      m_export(
          this, &QmlExportTileCacheTask::exportStatusChanged,
          OperationRules::refusing("There is a export tile cache operation currently in progress. "
                                   "Please try again after the current operation completes.")),
      m_estimate(this, &QmlExportTileCacheTask::estimateStatusChanged,
                 OperationRules::refusing(
                     "There is a estimate tile cache size operation currently in progress. "
                     "Please try again after the current operation completes.")) {
    // The getters use m_task without a check, so there must be a task from the start, even one
    // without a url.
    useTask({}, nullptr);
}

// The errors are lists of texts, so the operations are told of them by hand.
void QmlExportTileCacheTask::useTask(const QString& url,
                                     VorlRuntimeQt::UserCredentials* credentials) {
    replaceRtObject(m_task, new ExportTileCacheTask(url, credentials, this));
    m_task->setRecoveryDir(m_chosenRecoveryDir); // QML assigns properties in no certain order
    connect(m_task, &ExportTileCacheTask::tileCacheJobStatus, this, [this](const auto& status) {
        m_jobStatus = status;
        emit tileCacheJobStatusChanged();
    });
    connect(m_task, &ExportTileCacheTask::exportTileCacheComplete, this,
            [this](const QString& path) { m_export.complete(path); });
    connect(m_task, &ExportTileCacheTask::exportFailed, this, [this](const QStringList& errors) {
        // Stored before the operation fails, so that a script that reads the errors on the change
        // of status finds the new ones.
        m_errors = errors;
        m_export.fail({});
    });
    connect(m_task, &ExportTileCacheTask::estimateTileCacheSizeComplete, this,
            [this](qint64 size) { m_estimate.complete(size); });
    connect(m_task, &ExportTileCacheTask::estimateFailed, this,
            &QmlExportTileCacheTask::onEstimateFailed);
    // The new task will never answer for the old one's work. An operation left in progress would
    // go on refusing new requests.
    m_export.abandon();
    m_estimate.abandon();
}

void QmlExportTileCacheTask::onEstimateFailed(const QStringList& errors) {
    m_errors = errors;
    // A running export keeps its own status. Without one, exportStatus turns to errored.
    m_showsFailedEstimate = !m_export.isInProgress();
    // Sent even if the flag stays false, because tileCacheErrors has changed and shares this
    // signal.
    emit exportStatusChanged();
    m_estimate.fail({});
}

QObject* QmlExportTileCacheTask::rtObject() const {
    return m_task;
}

QString QmlExportTileCacheTask::url() const {
    return m_task->url();
}

void QmlExportTileCacheTask::setUrl(const QString& url) {
    const QString former = this->url();
    // Happens for an equal url too, so writing the same one again also gives up running work. Only
    // the signal depends on a difference.
    useTask(url, m_task->credentials());
    tellIfOther(former, this->url(), &QmlExportTileCacheTask::urlChanged);
}

QmlUserCredentials* QmlExportTileCacheTask::credentials() const {
    return QmlUserCredentials::partOf(this, m_task->credentials());
}

void QmlExportTileCacheTask::setCredentials(QmlUserCredentials* credentials) {
    if (!m_givenCredentials.accept(credentials))
        return;
    const auto* const former = m_task->credentials();
    useTask(url(), QmlUserCredentials::rtObjectOf(credentials));
    tellIfOther(former, m_task->credentials(), &QmlExportTileCacheTask::credentialsChanged);
}

QString QmlExportTileCacheTask::recoveryDir() const {
    return m_task->recoveryDir();
}

void QmlExportTileCacheTask::setRecoveryDir(const QString& folder) {
    // Kept apart from the task, because useTask must hand the folder to each new one.
    m_chosenRecoveryDir = FileUtility::resolvedPath(folder);
    change(*m_task, &ExportTileCacheTask::recoveryDir, &ExportTileCacheTask::setRecoveryDir,
           m_chosenRecoveryDir, &QmlExportTileCacheTask::recoveryDirChanged);
}

QmlEnums::ExportStatus QmlExportTileCacheTask::exportStatus() const {
    return m_showsFailedEstimate ? QmlEnums::ExportStatusErrored
                                 : m_export.status<QmlEnums::ExportStatus>();
}

void QmlExportTileCacheTask::exportTileCache(const QVariant& parameters, const QString& path) {
    qCDebug(QML_TASK) << Q_FUNC_INFO << parameters;
    // Cleared before the start, or the earlier failed estimate would hide the new export's status.
    m_showsFailedEstimate = false;
    // The lambda borrows both arguments by reference, so it must run before this method returns.
    m_export.start([&] {
        m_task->exportTileCache(QmlExportTileCacheParameters::rtValueOf(parameters),
                                FileUtility::resolvedPath(path));
    });
}

void QmlExportTileCacheTask::estimateTileCacheSize(const QVariant& parameters) {
    qCDebug(QML_TASK) << Q_FUNC_INFO << parameters;
    m_estimate.start([&] {
        m_task->estimateTileCacheSize(QmlExportTileCacheParameters::rtValueOf(parameters));
    });
}
