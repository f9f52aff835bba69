#pragma once

#include "runtime_qt/core/recovery_folder.h"
#include "runtime_qt/network/jobs/service_task.h"
#include "runtime_qt/tasks/export/export_tile_cache_parameters.h"
#include "runtime_qt/tasks/export/export_tile_cache_status.h"

namespace VorlRuntimeQt {

// This task takes tiles of a tiled map service offline. Its operations may run side by side, and
// each ends in one completion or one error.
//
// An export is recorded on disk while its job may still be of use: when the task or the process
// ends meanwhile, and after an error that may pass. Asked for again, it takes up that job, and
// goes on with its download.
class ExportTileCacheTask : public Service_task {
    Q_OBJECT

public:
    explicit ExportTileCacheTask(QObject* parent = nullptr)
        : ExportTileCacheTask({}, nullptr, parent) {}
    explicit ExportTileCacheTask(const QString& url, QObject* parent = nullptr)
        : ExportTileCacheTask(url, nullptr, parent) {}
    ExportTileCacheTask(const QString& url, UserCredentials* credentials,
                        QObject* parent = nullptr);

    // Where exports are recorded. While it is empty, an export sets it to the folder of its path.
    QString recoveryDir() const { return recoveryDir_; }
    void setRecoveryDir(const QString& folder) { recoveryDir_ = folder; }

    // `path` is the file of a package, or the folder that a cache's own folder is put into. What is
    // there stays until the export is whole. Empty parameters are refused before this returns.
    void exportTileCache(const ExportTileCacheParameters& parameters, const QString& path);
    void estimateTileCacheSize(const ExportTileCacheParameters& parameters);

    // For tests, which cannot wait five seconds for each poll.
    void setPollingInterval(std::chrono::milliseconds interval) { pollingInterval_ = interval; }

signals:
    void tileCacheJobStatus(const VorlRuntimeQt::ExportTileCacheStatus& status);
    void exportTileCacheComplete(const QString& tileCachePath);
    // In bytes.
    void estimateTileCacheSizeComplete(qint64 size);
    // For exports and estimates alike. It is emitted with one of the two below, which tell which.
    void exportTileCacheError(const QStringList& errorStrings);
    void exportFailed(const QStringList& errorStrings);
    void estimateFailed(const QStringList& errorStrings);

private:
    // One without a path has the job's reasons for that.
    struct Export_outcome {
        QString path;
        QStringList errors;
    };

    Job<Export_outcome> export_(Service_request service, ExportTileCacheParameters parameters,
                                QString path, Recovery_folder recovery);
    Job<qint64> estimate_(Service_request service, ExportTileCacheParameters parameters);
    // Gives the job's id.
    Job<QString> submit_(Service_request service, QString operation,
                         ExportTileCacheParameters parameters);
    Job<GPJobResource> waitFor_(Service_request poll, QString jobId, bool isTakenUp);

    QString recoveryDir_;
    std::chrono::milliseconds pollingInterval_{5000};
    QList<LOD> lods_; // of the service, once they have been fetched
    Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt
