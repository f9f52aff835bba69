#pragma once

#include "runtime_qt/geoprocessing/gp_job_resource.h"

namespace VorlRuntimeQt {

// This value is the state of an export's job on its service. Its JSON, the service's URL and the id
// that the submission gave, is what is needed to find the job again.
class ExportTileCacheStatus : public Json_record<ExportTileCacheStatus> {
public:
    ExportTileCacheStatus() = default;
    // Of a job that has just been submitted.
    ExportTileCacheStatus(const QString& url, const QString& jobId) : jobId_(jobId), url_(url) {}
    ExportTileCacheStatus(const GPJobResource& job, const QString& url) : url_(url), job_(job) {}

    bool isEmpty() const { return job_.isEmpty() && jobId_.isEmpty() && url_.isEmpty(); }

    JobStatus status() const { return job_.isEmpty() ? JobStatus::Submitted : job_.jobStatus(); }
    // Empty until the job has been polled.
    GPJobResource jobResource() const { return job_; }

    QString jobId() const { return job_.isEmpty() ? jobId_ : job_.jobId(); }
    void setJobId(const QString& id) { jobId_ = id; }

    QString url() const { return url_; }
    void setUrl(const QString& url) { url_ = url; }

    static const Record<ExportTileCacheStatus>& record() {
        using Row = Record<ExportTileCacheStatus>::Row;
        static const Record<ExportTileCacheStatus> rows{
            Row("jobID", &ExportTileCacheStatus::jobId_),
            Row("serviceUrl", &ExportTileCacheStatus::url_),
        };
        return rows;
    }

private:
    QString jobId_;
    QString url_;
    GPJobResource job_;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::ExportTileCacheStatus)
