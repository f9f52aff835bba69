#pragma once

#include "runtime_qt/geometry/spatial_reference.h"
#include "runtime_qt/geoprocessing/gp_descriptions.h"
#include "runtime_qt/geoprocessing/gp_results.h"
#include "runtime_qt/network/jobs/service_task.h"

namespace VorlRuntimeQt {

// A geoprocessor runs one task of a geoprocessing service. Its operations may run side by side.
//
// Each ends in its completion signal, also after `gpError`: with nothing, or a failed job, in it.
// Parameters are read when an operation is called. Those that it gives have no parent, and belong
// to whoever receives them; the blocking forms return the same objects that they signal.
class Geoprocessor : public Service_task {
    Q_OBJECT

public:
    explicit Geoprocessor(QObject* parent = nullptr) : Geoprocessor({}, nullptr, parent) {}
    explicit Geoprocessor(const QString& url, QObject* parent = nullptr)
        : Geoprocessor(url, nullptr, parent) {}
    // The URL's last segment, the task's name, may be given in plain text.
    Geoprocessor(const QString& url, UserCredentials* credentials, QObject* parent = nullptr);
    // Cancels the active jobs, without waiting for the service.
    ~Geoprocessor() override { cancelAllJobs(); }

    // In milliseconds.
    int statusPollingInterval() const { return pollingInterval_; }
    void setStatusPollingInterval(int interval) { pollingInterval_ = interval; }

    SpatialReference outSR() const { return outSR_; }
    void setOutSR(const SpatialReference& reference) { outSR_ = reference; }
    SpatialReference processSR() const { return processSR_; }
    void setProcessSR(const SpatialReference& reference) { processSR_ = reference; }

    bool isReturnZ() const { return returnZ_; }
    void setReturnZ(bool wanted) { returnZ_ = wanted; }
    bool isReturnM() const { return returnM_; }
    void setReturnM(bool wanted) { returnM_ = wanted; }

    void gpServiceInfo();
    GPServiceInfo gpServiceInfoAndWait() const;
    void gpTaskInfo();
    GPTaskInfo gpTaskInfoAndWait() const;

    // Runs the task within one request.
    void execute(const QList<GPParameter*>& parameters);
    QList<GPParameter*> executeAndWait(const QList<GPParameter*>& parameters) const;

    // The job is active until a result of it is fetched, it is cancelled, or a wait for it ends.
    void submitJob(const QList<GPParameter*>& parameters);
    // Also waits for the job, and if that succeeds fetches the results of both lists, in order.
    void submitJobAndGetResults(const QList<GPParameter*>& parameters, const QStringList& dataNames,
                                const QStringList& imageNames);

    // Here and below, an empty id stands for the job that was submitted last.
    void jobStatus(const QString& jobId = {});
    GPJobResource jobStatusAndWait(const QString& jobId = {}) const;

    // Without `allowImage` the service is asked for the data, even where it could draw them. The
    // result is null if its data type is unknown.
    void result(const GPJobResource& job, const QString& name, bool allowImage);
    GPParameter* resultAndWait(const GPJobResource& job, const QString& name,
                               bool allowImage) const;

    // No signal follows. A wait for the job goes on until the service reports its end.
    void cancelJob(const QString& jobId = {});
    void cancelAllJobs();

signals:
    void gpExecuteComplete(const QList<VorlRuntimeQt::GPParameter*>& params);
    void gpServiceInfoComplete(const VorlRuntimeQt::GPServiceInfo& serviceInfo);
    void gpTaskInfoComplete(const VorlRuntimeQt::GPTaskInfo& taskInfo);
    // These three also tell the steps of `submitJobAndGetResults`.
    void gpJobStatusComplete(const VorlRuntimeQt::GPJobResource& jobResource);
    void gpResultComplete(VorlRuntimeQt::GPParameter* result);
    void gpSubmitJobComplete(const VorlRuntimeQt::GPJobResource& jobResource);
    void gpSubmitJobAndGetResultComplete(const VorlRuntimeQt::GPJobResource& jobResource,
                                         const QList<VorlRuntimeQt::GPParameter*>& outParameters);
    // With all the messages of the job so far.
    void statusUpdated(const VorlRuntimeQt::GPJobResource& jobResource,
                       const QList<VorlRuntimeQt::GPMessage>& messages);
    void gpError(const VorlRuntimeQt::ServiceError& error);

private:
    using Outputs = QList<QPointer<GPParameter>>;

    // What a result is asked for with.
    struct Wanted_result {
        QString name;
        QVariantMap items;
    };

    Service_request withInputs_(const QString& path, const QList<GPParameter*>& parameters) const;
    Service_request jobRequest_(const QString& jobId) const;
    Wanted_result wanted_(const QString& name, bool allowImage) const;

    // An operation is a job that emits its own signals; the blocking forms share it.
    Job<GPServiceInfo> serviceInfo_(GPServiceInfo info, Service_request service);
    Job<GPTaskInfo> taskInfo_(Service_request task);
    Job<Outputs> execute_(Service_request request);
    Job<GPJobResource> submit_(Service_request request);
    Job<GPJobResource> status_(Service_request request);
    Job<QPointer<GPParameter>> result_(Service_request task, QString jobId, Wanted_result wanted);
    Job<> runJob_(Service_request submission, Service_request task, QList<Wanted_result> wanted,
                  std::chrono::milliseconds interval);
    // After a failure it emits `gpError`, and gives an empty reply.
    Job<QVariantMap> ask_(Service_request request);

    Job<GPServiceInfo> serviceInfo_();

    template <class T>
    void start_(Job<T> job);
    template <class T>
    T wait_(Job<T> job);
    // The blocking forms are const, though they emit.
    Geoprocessor& self_() const { return const_cast<Geoprocessor&>(*this); }

    int pollingInterval_ = 1000;
    SpatialReference outSR_;
    SpatialReference processSR_;
    bool returnZ_ = false;
    bool returnM_ = false;
    QString lastJobId_;
    QStringList activeJobIds_;
    Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt
