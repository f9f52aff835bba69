#pragma once

#include "runtime_qml/base/qml_operation.h"
#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qt/tasks/export/export_tile_cache_status.h"

namespace VorlRuntimeQt {
class ExportTileCacheTask;
}

// The QML type ExportTileCacheStatus is the state of an export's job at one moment.
class QmlExportTileCacheStatus : public QmlValue<VorlRuntimeQt::ExportTileCacheStatus> {
    Q_OBJECT
    Q_PROPERTY(QString jobId READ jobId CONSTANT)
    Q_PROPERTY(QString url READ url CONSTANT)
    Q_PROPERTY(QmlEnums::JobStatus status READ status CONSTANT)
    Q_PROPERTY(QString statusString READ statusString CONSTANT)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    // By which the service knows the job.
    QString jobId() const { return m_value.jobId(); }
    // The address of the tiles' service.
    QString url() const { return m_value.url(); }
    // How far the job is.
    QmlEnums::JobStatus status() const { return enumCast<QmlEnums::JobStatus>(m_value.status()); }
    // The `status` in a word, such as "Executing".
    QString statusString() const {
        return VorlRuntimeQt::GPJobResource::statusToString(m_value.status());
    }
};

// The QML type ExportTileCacheTask takes tiles of a service offline. An export and an estimate may
// run side by side. While one runs, another of its kind is refused with a warning.
//
// A failed estimate also shows in the export's errors, and in its status unless an export is in
// progress.
class QmlExportTileCacheTask : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    Q_PROPERTY(QString recoveryDir READ recoveryDir WRITE setRecoveryDir NOTIFY recoveryDirChanged)
    Q_PROPERTY(QString tileCachePath READ tileCachePath NOTIFY exportStatusChanged)
    Q_PROPERTY(QVariant tileCacheErrors READ tileCacheErrors NOTIFY exportStatusChanged)
    Q_PROPERTY(QString estimatedSize READ estimatedSize NOTIFY estimateStatusChanged)
    Q_PROPERTY(QmlEnums::ExportStatus exportStatus READ exportStatus NOTIFY exportStatusChanged)
    Q_PROPERTY(
        QmlEnums::EstimateStatus estimateStatus READ estimateStatus NOTIFY estimateStatusChanged)
    Q_PROPERTY(QmlExportTileCacheStatus* tileCacheJobStatus READ tileCacheJobStatus NOTIFY
                   tileCacheJobStatusChanged)

public:
    explicit QmlExportTileCacheTask(QObject* parent = nullptr);

    QObject* rtObject() const override;

    // The address of the tiles' service. Writing it gives up what is in progress.
    QString url() const;
    void setUrl(const QString& url);
    // With whose rights the service is asked. Writing them gives up what is in progress. Null is
    // ignored.
    QmlUserCredentials* credentials() const;
    void setCredentials(QmlUserCredentials* credentials);

    // The folder where exports are recorded, so that one that was cut off goes on when it is asked
    // for again. While it is empty, an export takes the folder of its path.
    QString recoveryDir() const;
    void setRecoveryDir(const QString& folder);

    // Takes an ExportTileCacheParameters or its JSON, and the path of the package's file or of the
    // folder for the cache. The path may begin with a path variable. What is there stays until the
    // export is whole. `exportStatus` tells of the outcome.
    Q_INVOKABLE void exportTileCache(const QVariant& parameters, const QString& path);
    // The status of the last export.
    QmlEnums::ExportStatus exportStatus() const;
    // Where the last successful export has put its tiles.
    QString tileCachePath() const { return m_export.result(); }
    // Why the last export or estimate that failed did so, in the service's words.
    QStringList tileCacheErrors() const { return m_errors; }

    // Asks how large an export with these parameters would be. `estimateStatus` tells of the
    // outcome.
    Q_INVOKABLE void estimateTileCacheSize(const QVariant& parameters);
    // The status of the last estimate.
    QmlEnums::EstimateStatus estimateStatus() const {
        return m_estimate.status<QmlEnums::EstimateStatus>();
    }
    // The answer to `estimateTileCacheSize`: bytes, as a decimal text.
    QString estimatedSize() const { return QString::number(m_estimate.result()); }

    // What the service has told last about the export's job.
    QmlExportTileCacheStatus* tileCacheJobStatus() const {
        return newScriptObject<QmlExportTileCacheStatus>(m_jobStatus);
    }

signals:
    void urlChanged();
    void credentialsChanged();
    void recoveryDirChanged();
    void exportStatusChanged();
    void estimateStatusChanged();
    void tileCacheJobStatusChanged();

private:
    void useTask(const QString& url, VorlRuntimeQt::UserCredentials* credentials);
    void onEstimateFailed(const QStringList& errors);

    VorlRuntimeQt::ExportTileCacheTask* m_task = nullptr;
    GivenCredentials m_givenCredentials;
    QString m_chosenRecoveryDir;
    VorlRuntimeQt::ExportTileCacheStatus m_jobStatus;
    QStringList m_errors;
    bool m_showsFailedEstimate = false;
    QmlOperation<QString> m_export;
    QmlOperation<qint64> m_estimate;
};
