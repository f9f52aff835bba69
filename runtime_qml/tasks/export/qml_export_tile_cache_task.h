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
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlValue::QmlValue;

    QString jobId() const { return m_value.jobId(); }
    QString url() const { return m_value.url(); }
    QmlEnums::JobStatus status() const { return enumCast<QmlEnums::JobStatus>(m_value.status()); }
    QString statusString() const {
        return VorlRuntimeQt::GPJobResource::statusToString(m_value.status());
    }
};

// The QML type ExportTileCacheTask takes tiles of a service offline. An export and an estimate may
// run side by side. A failed estimate also shows in the export's errors, and in its status unless
// an export is in progress.
class QmlExportTileCacheTask : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    Q_PROPERTY(QString recoveryDir READ recoveryDir WRITE setRecoveryDir NOTIFY recoveryDirChanged)
    Q_PROPERTY(QString tileCachePath READ tileCachePath NOTIFY exportStatusChanged)
    Q_PROPERTY(QStringList tileCacheErrors READ tileCacheErrors NOTIFY exportStatusChanged)
    Q_PROPERTY(QString estimatedSize READ estimatedSize NOTIFY estimateStatusChanged)
    Q_PROPERTY(QmlEnums::ExportStatus exportStatus READ exportStatus NOTIFY exportStatusChanged)
    Q_PROPERTY(
        QmlEnums::EstimateStatus estimateStatus READ estimateStatus NOTIFY estimateStatusChanged)
    Q_PROPERTY(QmlExportTileCacheStatus* tileCacheJobStatus READ tileCacheJobStatus NOTIFY
                   tileCacheJobStatusChanged)

public:
    explicit QmlExportTileCacheTask(QObject* parent = nullptr);

    QObject* rtObject() const override;

    // Writing either gives up what is in progress. Null credentials are ignored.
    QString url() const;
    void setUrl(const QString& url);
    QmlUserCredentials* credentials() const;
    void setCredentials(QmlUserCredentials* credentials);

    QString recoveryDir() const;
    void setRecoveryDir(const QString& folder);

    // The parameters are an ExportTileCacheParameters or its JSON. The path may begin with a
    // variable.
    Q_INVOKABLE void exportTileCache(const QVariant& parameters, const QString& path);
    QmlEnums::ExportStatus exportStatus() const;
    QString tileCachePath() const { return m_export.result(); }
    QStringList tileCacheErrors() const { return m_errors; }

    Q_INVOKABLE void estimateTileCacheSize(const QVariant& parameters);
    QmlEnums::EstimateStatus estimateStatus() const {
        return m_estimate.status<QmlEnums::EstimateStatus>();
    }
    // Bytes, in decimal.
    QString estimatedSize() const { return QString::number(m_estimate.result()); }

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
    QString m_chosenRecoveryDir;
    VorlRuntimeQt::ExportTileCacheStatus m_jobStatus;
    QStringList m_errors;
    bool m_showsFailedEstimate = false;
    QmlOperation<QString> m_export;
    QmlOperation<qint64> m_estimate;
};
