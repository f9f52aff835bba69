#pragma once

#include "runtime_qml/base/qml_operation.h"
#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qml/gdb/qml_geodatabase.h"
#include "runtime_qml/gdb/qml_geodatabase_edit_error.h"
#include "runtime_qt/gdb/sync/geodatabase_sync_status_info.h"

namespace VorlRuntimeQt {
class GeodatabaseSyncTask;
}

// The QML type GeodatabaseSyncStatusInfo is the state of a generate or a sync at one moment. Its
// large numbers are decimal texts.
class QmlGeodatabaseSyncStatusInfo : public QmlValue<VorlRuntimeQt::GeodatabaseSyncStatusInfo> {
    Q_OBJECT
    Q_PROPERTY(QString geodatabaseName READ geodatabaseName CONSTANT)
    Q_PROPERTY(QString jobId READ jobId CONSTANT)
    Q_PROPERTY(QString replicaServerGen READ replicaServerGen CONSTANT)
    Q_PROPERTY(QDateTime submissionTime READ submissionTime CONSTANT)
    Q_PROPERTY(QDateTime lastUpdatedTime READ lastUpdatedTime CONSTANT)
    Q_PROPERTY(QString resultsUrl READ resultsUrl CONSTANT)
    Q_PROPERTY(QString updateUrl READ updateUrl CONSTANT)
    Q_PROPERTY(QmlEnums::GeodatabaseStatus status READ status CONSTANT)
    Q_PROPERTY(QmlEnums::GeodatabaseResponseType responseType READ responseType CONSTANT)
    Q_PROPERTY(QString deltaSize READ deltaSize CONSTANT)
    Q_PROPERTY(QString deltaUploadProgress READ deltaUploadProgress CONSTANT)
    Q_PROPERTY(QString statusString READ statusString CONSTANT)
    Q_PROPERTY(QString responseTypeString READ responseTypeString CONSTANT)
    // As the service writes it.
    Q_PROPERTY(QVariantMap json READ json WRITE writeJson)

public:
    using QmlValue::QmlValue;

    // The name that the service gave the geodatabase.
    QString geodatabaseName() const { return m_value.geodatabaseName(); }
    // The id of the job on the service; empty before there is one.
    QString jobId() const { return m_value.jobId(); }
    // Up to which of the service's changes the geodatabase is synced; "0" or "-1" where that isn't
    // known.
    QString replicaServerGen() const { return QString::number(m_value.replicaServerGen()); }
    // When the service got the job.
    QDateTime submissionTime() const { return m_value.submissionTime(); }
    // When the service last wrote down the job's state.
    QDateTime lastUpdatedTime() const { return m_value.lastUpdatedTime(); }
    // Where the service has the result; empty before it is ready.
    QString resultsUrl() const { return m_value.resultsUrl(); }
    // Where the service is asked for the job's state.
    QString updateUrl() const { return m_value.updateUrl(); }
    // How far the job is.
    QmlEnums::GeodatabaseStatus status() const { return m_value.status(); }
    // What the result consists of: a whole geodatabase, information, edits, or no edits.
    QmlEnums::GeodatabaseResponseType responseType() const { return m_value.responseType(); }
    // How many bytes of edits are uploaded before a sync.
    QString deltaSize() const { return QString::number(m_value.deltaSize()); }
    // How many of `deltaSize` bytes have been sent.
    QString deltaUploadProgress() const { return QString::number(m_value.deltaUploadProgress()); }
    // `status` as a text, such as "InProgress".
    QString statusString() const { return m_value.statusToString(m_value.status()); }
    // `responseType` as a text, such as "vorlReplicaResponseTypeData".
    QString responseTypeString() const {
        return m_value.responseTypeToString(m_value.responseType());
    }
};

// The QML type GeodatabaseSyncTask takes the data of a feature service offline, and later exchanges
// the edits of both sides. A generate and a sync may run side by side. One that was cancelled, or
// cut short by the network or the app's end, goes on where it was when it is asked for again. That
// also holds for the end of the task: one that is declared on a page stops when the page closes, so
// declare it beside the pages.
//
// `generateStatus` and `syncStatus` become `InProgress` with the call, and then `Completed` or
// `Errored`; after `cancelJob`, `Ready`.
class QmlGeodatabaseSyncTask : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    Q_PROPERTY(QString recoveryDir READ recoveryDir WRITE setRecoveryDir NOTIFY recoveryDirChanged)
    Q_PROPERTY(
        QmlGeodatabaseFeatureTableEditErrors* syncErrors READ syncErrors NOTIFY syncStatusChanged)
    Q_PROPERTY(QString geodatabasePath READ geodatabasePath NOTIFY generateStatusChanged)
    Q_PROPERTY(QmlEnums::SyncStatus syncStatus READ syncStatus NOTIFY syncStatusChanged)
    Q_PROPERTY(
        QmlEnums::GenerateStatus generateStatus READ generateStatus NOTIFY generateStatusChanged)
    Q_PROPERTY(QmlGeodatabaseSyncStatusInfo* geodatabaseSyncStatusInfo READ
                   geodatabaseSyncStatusInfo NOTIFY geodatabaseSyncStatusInfoChanged)
    Q_PROPERTY(QmlServiceError* generateGeodatabaseError READ generateGeodatabaseError NOTIFY
                   generateStatusChanged)
    Q_PROPERTY(
        QmlServiceError* syncGeodatabaseError READ syncGeodatabaseError NOTIFY syncStatusChanged)

public:
    explicit QmlGeodatabaseSyncTask(QObject* parent = nullptr);

    QObject* rtObject() const override;

    // The address of the feature service. Writing it or `credentials` gives up what is in progress.
    QString url() const;
    void setUrl(const QString& url);
    // For a service that asks who the user is.
    QmlUserCredentials* credentials() const { return m_credentials; }
    void setCredentials(QmlUserCredentials* credentials);

    // The folder for the notes with which an interrupted job goes on. While it is empty, the first
    // job sets it to the folder of its geodatabase.
    QString recoveryDir() const;
    void setRecoveryDir(const QString& folder);

    // The parameters are a GenerateGeodatabaseParameters or its JSON. The file name may begin with
    // a variable. A file there stays until the new one is whole, which keeps its unsent edits. Then
    // the service forgets the former one, so that copies of that can't be synced any more. With
    // `useCachedJob`, one interrupted in the last hour goes on, unless the file was synced since.
    Q_INVOKABLE void generateGeodatabase(const QVariant& parameters, const QString& filename,
                                         bool useCachedJob = true);
    QmlEnums::GenerateStatus generateStatus() const {
        return m_generate.status<QmlEnums::GenerateStatus>();
    }
    // The file that was last generated.
    QString geodatabasePath() const { return m_generate.result(); }
    // Why the last generate that failed did so. Empty before; never null.
    QmlServiceError* generateGeodatabaseError() const { return m_generate.error(); }

    // The parameters are a SyncGeodatabaseParameters or its JSON.
    Q_INVOKABLE void syncGeodatabase(const QVariant& parameters, QmlGeodatabase* geodatabase);
    QmlEnums::SyncStatus syncStatus() const { return m_sync.status<QmlEnums::SyncStatus>(); }
    // What the last completed sync has not brought through, with the reasons. If that is nothing,
    // this is null, or its lists are empty.
    QmlGeodatabaseFeatureTableEditErrors* syncErrors() const {
        return m_sync.keptResult<QmlGeodatabaseFeatureTableEditErrors>();
    }
    // Why the last sync that failed did so. Empty before; never null.
    QmlServiceError* syncGeodatabaseError() const { return m_sync.error(); }

    // Has the service take a copy of a geodatabase for one of its own, and returns once it has
    // answered. A failure is raised as `error`.
    Q_INVOKABLE void registerGeodatabase(QmlGeodatabase* geodatabase);
    // Has the service forget the geodatabase, which can then no longer be synced. It returns once
    // the service has answered. A failure is raised as `error`.
    Q_INVOKABLE void unregisterGeodatabase(QmlGeodatabase* geodatabase);

    // Stops both a generate and a sync, whichever the status is of.
    Q_INVOKABLE void cancelJob(QmlGeodatabaseSyncStatusInfo* status);

    // How far the job is that was last heard of.
    QmlGeodatabaseSyncStatusInfo* geodatabaseSyncStatusInfo() const {
        return newScriptObject<QmlGeodatabaseSyncStatusInfo>(m_statusInfo);
    }

signals:
    void urlChanged();
    void credentialsChanged();
    void recoveryDirChanged();
    void syncStatusChanged();
    void generateStatusChanged();
    void geodatabaseSyncStatusInfoChanged();

private:
    using Task = VorlRuntimeQt::GeodatabaseSyncTask;

    void useTask(const QString& url, VorlRuntimeQt::UserCredentials* credentials);
    template <class Operation, class Call>
    void start(Operation& operation, const Call& call);
    void callAndWait(void (Task::*operation)(VorlRuntimeQt::Geodatabase*),
                     QmlGeodatabase* geodatabase);

    QmlUserCredentials* m_credentials;
    GivenCredentials m_givenCredentials;
    Task* m_task = nullptr;
    VorlRuntimeQt::GeodatabaseSyncStatusInfo m_statusInfo;
    QmlOperation<QString> m_generate;
    QmlOperation<std::shared_ptr<VorlRuntimeQt::GeodatabaseFeatureTableEditErrors>> m_sync;
    bool m_isCancelling = false;
};
