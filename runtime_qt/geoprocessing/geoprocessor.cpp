/*
 * Runs the operations of one geoprocessing task as coroutine jobs. A public call builds its
 * requests from the parameters and the current settings, then starts the job or, in the blocking
 * form, waits for it. The jobs send their requests through `ask_`, which turns a failure into
 * `gpError` and an empty reply, so that the completion signal still follows. `runJob_` chains the
 * jobs for submission, status and results. They share `lastJobId_`, which stands in for an empty
 * id, and `activeJobIds_`, which the destructor cancels.
 */
#include "runtime_qt/geoprocessing/geoprocessor.h"

#include "runtime_qt/network/jobs/server_job.h"
#include "runtime_qt/services/base/service_json.h"

#include <QCoreApplication>
#include <QDebug>

namespace VorlRuntimeQt {
namespace {

using namespace std::chrono_literals;

// An execution answers only when the task has run.
constexpr auto longest_execution = 30min;

// Encodes only what follows the last slash: "GPServer/Buffer Points" becomes
// "GPServer/Buffer%20Points". Without a slash, `lastIndexOf` gives -1, `start` is 0 and the whole
// text is encoded.
QString with_encoded_task_name(const QString& url) {
    const int start = url.lastIndexOf('/') + 1;
    // Behind a slash, so that a name with a colon is not taken for a scheme.
    return url.left(start) + QUrl("/" + url.mid(start)).toString(QUrl::FullyEncoded).mid(1);
}

// A well-known id goes out as a plain number; a reference without one is written out as a whole.
QVariant reference_item(const SpatialReference& reference) {
    return reference.wkid() > 0 ? reference.wkid() : Service_json::write_reference(reference);
}

// A job must wait after each signal, whose receiver may have deleted the geoprocessor.
Job<> outlive_signal() {
    return pause_for(0ms);
}

// Takes its map by value and touches no geoprocessor, as it runs on the pool while that may be
// deleted.
std::unique_ptr<GP_result_resource> read_execution(QVariantMap json) {
    return std::make_unique<GP_result_resource>(json);
}

std::unique_ptr<GPParameter> read_result(QVariantMap json) {
    return std::unique_ptr<GPParameter>(GPParameter::createFromVariantMap(json));
}

// An object that was deleted in the meantime becomes a null entry, so the positions in the list
// stay the same.
QList<GPParameter*> plain_pointers(const QList<QPointer<GPParameter>>& parameters) {
    return {parameters.begin(), parameters.end()};
}

// A cancellation is a request that outlives its geoprocessor, though not the application.
class Job_cancellation : public QObject {
public:
    // The object owns itself and is deleted when its request ends. Without an application nothing
    // is sent.
    static void send(const Service_request& request) {
        if (QCoreApplication::instance())
            new Job_cancellation(request);
    }

private:
    // A QObject's parent must live in the same thread, so one made in another thread stays without
    // a parent.
    explicit Job_cancellation(const Service_request& request) {
        if (thread() == QCoreApplication::instance()->thread())
            setParent(QCoreApplication::instance());
        // Ends a request that is still under way when the application quits, also for an object
        // without a parent.
        connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, this,
                &QObject::deleteLater);
        jobs_.start(
            request_json(request), [this](const QVariantMap&) { delete this; },
            [this](const ServiceError& error) {
                qWarning() << "A geoprocessing job was not cancelled:" << error.message();
                // Nothing may touch the object or its captures after this, so the message is
                // logged before.
                delete this;
            });
    }

    Job_runner jobs_{this};
};

} // namespace

Geoprocessor::Geoprocessor(const QString& url, UserCredentials* credentials, QObject* parent)
    : Service_task(with_encoded_task_name(url), credentials, parent) {}

template <class T>
void Geoprocessor::start_(Job<T> job) {
    // Success needs no handler, as the job emits its own signals. Failures of requests are caught
    // in `ask_`; the handler here is for those that leave the job itself.
    jobs_.start(
        std::move(job), [](const auto&...) {}, &Geoprocessor::gpError);
}

template <class T>
T Geoprocessor::wait_(Job<T> job) {
    const auto ignore = [](const T&) {};
    // A job that ends without a value gives a default one: an empty description or list, or a null
    // pointer.
    return jobs_.wait(std::move(job), ignore, &Geoprocessor::gpError).value_or(T());
}

// Reads parameters and settings now, so later changes to them do not reach an operation under way.
// Null parameters and those without a value are left out.
Service_request Geoprocessor::withInputs_(const QString& path,
                                          const QList<GPParameter*>& parameters) const {
    Service_request asked = request(path).changes();
    for (const GPParameter* parameter : parameters) {
        if (parameter && parameter->hasValue()) {
            const QVariant value = parameter->generateValueParams();
            // An invalid QVariant stands for a value that is explicitly null, and is sent as that
            // word.
            asked.add(parameter->paramName(), value.isValid() ? value : "null");
        }
    }
    if (!outSR_.isEmpty())
        asked.add("env:outSR", reference_item(outSR_));
    if (!processSR_.isEmpty())
        asked.add("env:processSR", reference_item(processSR_));
    if (returnZ_)
        asked.add("returnZ", true);
    if (returnM_)
        asked.add("returnM", true);
    return asked;
}

Service_request Geoprocessor::jobRequest_(const QString& jobId) const {
    return request("/jobs/" + (jobId.isEmpty() ? lastJobId_ : jobId));
}

// Fixes the settings for a result at the time of the call, though the request may go out only when
// the job has ended. The keys lack the "env:" prefix that the inputs in `withInputs_` need.
Geoprocessor::Wanted_result Geoprocessor::wanted_(const QString& name, bool allowImage) const {
    QVariantMap items;
    if (!allowImage)
        items["returnType"] = "data";
    if (!outSR_.isEmpty())
        items["outSR"] = reference_item(outSR_);
    if (returnZ_)
        items["returnZ"] = true;
    if (returnM_)
        items["returnM"] = true;
    return {name, items};
}

Job<QVariantMap> Geoprocessor::ask_(Service_request request) {
    try {
        co_return co_await request_json(request);
    } catch (const Job_failure& failure) {
        emit gpError(failure.error());
    }
    // Reached only after a failure. The wait stands behind the handler because C++ allows no
    // `co_await` inside a catch block.
    co_await outlive_signal();
    co_return QVariantMap();
}

// The service's URL ends with the last "gpserver", in any letter case: "tools/GPServer/Buffer"
// gives "tools/GPServer". Without that marker only the last segment is cut off.
Job<GPServiceInfo> Geoprocessor::serviceInfo_() {
    const QLatin1String marker("gpserver");
    const int start = url().lastIndexOf(marker, -1, Qt::CaseInsensitive);
    GPServiceInfo info;
    info.url_ = url().left(start < 0 ? url().lastIndexOf('/') : start + marker.size());
    info.credentials_ = credentials();
    return serviceInfo_(info, Service_request(info.url_, credentials()));
}

Job<GPServiceInfo> Geoprocessor::serviceInfo_(GPServiceInfo info, Service_request service) {
    // URL and credentials were set by the caller and survive this, as the description's record has
    // no rows for them.
    info.fromVariantMap(co_await ask_(service));
    emit gpServiceInfoComplete(info);
    co_return info;
}

Job<GPTaskInfo> Geoprocessor::taskInfo_(Service_request task) {
    GPTaskInfo info;
    info.fromVariantMap(co_await ask_(task));
    emit gpTaskInfoComplete(info);
    co_return info;
}

Job<Geoprocessor::Outputs> Geoprocessor::execute_(Service_request request) {
    request.timeout(longest_execution);
    const QVariantMap json = co_await ask_(request);
    const auto resource = co_await on_pool(read_execution, json);
    const QList<GPParameter*> parameters = resource->release_parameters();
    // Guarded before the signal, since its receivers own the parameters and may delete them before
    // a blocking caller gets the list.
    const Outputs outputs(parameters.begin(), parameters.end());
    emit gpExecuteComplete(parameters);
    co_return outputs;
}

Job<GPJobResource> Geoprocessor::submit_(Service_request request) {
    GPJobResource job;
    job.fromVariantMap(co_await ask_(request));
    // A reply without an id empties this as well, and adds no active job. `runJob_` takes the
    // empty id as the sign to skip polling.
    lastJobId_ = job.jobId();
    // Each id is listed once, because `removeOne` takes out a single entry.
    if (!lastJobId_.isEmpty() && !activeJobIds_.contains(lastJobId_))
        activeJobIds_.append(lastJobId_);
    emit statusUpdated(job, job.messages());
    co_await outlive_signal();
    emit gpSubmitJobComplete(job);
    co_await outlive_signal();
    co_return job;
}

Job<GPJobResource> Geoprocessor::status_(Service_request request) {
    GPJobResource job;
    job.fromVariantMap(co_await ask_(request));
    emit gpJobStatusComplete(job);
    // `runJob_` goes on using the geoprocessor after this returns, so the wait has to come before
    // the return.
    co_await outlive_signal();
    co_return job;
}

Job<QPointer<GPParameter>> Geoprocessor::result_(Service_request task, QString jobId,
                                                 Wanted_result wanted) {
    Service_request request = task.below("/jobs/" + jobId + "/results/" + wanted.name);
    request.add(wanted.items);
    const QVariantMap json = co_await ask_(request);
    std::unique_ptr<GPParameter> read = co_await on_pool(read_result, json);
    // Also happens after a failed fetch, as `ask_` then returns an empty reply instead of
    // throwing.
    activeJobIds_.removeOne(jobId);
    const QPointer<GPParameter> parameter = read.release();
    emit gpResultComplete(parameter);
    co_await outlive_signal();
    co_return parameter;
}

// Takes its arguments by value, as the coroutine outlives the call that started it. `task` is the
// base to which the job's id is added once the service has given it.
Job<> Geoprocessor::runJob_(Service_request submission, Service_request task,
                            QList<Wanted_result> wanted, std::chrono::milliseconds interval) {
    GPJobResource job = co_await submit_(submission);
    // Kept apart from `job`, which each status reply replaces.
    const QString id = job.jobId();
    if (!id.isEmpty()) {
        emit statusUpdated(job, job.messages());
        co_await outlive_signal();
        Service_request poll = task.below("/jobs/" + id);
        poll.retries(job_status_retries, interval);
        job = co_await status_(poll);
        // The first status is asked for at once, later ones after the interval. The signal at the
        // end of the loop needs no wait of its own: either the interval or the wait behind the
        // loop follows it.
        while (!job.hasEnded()) {
            co_await pause_for(interval);
            job = co_await status_(poll);
            emit statusUpdated(job, job.messages());
        }
        co_await outlive_signal();
        // Uses the id from the last reply rather than `id`: after a failed poll it is empty, and
        // nothing is removed.
        activeJobIds_.removeOne(job.jobId()); // one that was lost sight of stays active
    }

    Outputs outputs;
    if (job.jobStatus() == JobStatus::Succeeded) {
        // Fetches one result after the other. One that could not be read is added as null, so the
        // outputs match `wanted` by position.
        for (const Wanted_result& result : qAsConst(wanted))
            outputs.append(co_await result_(task, id, result));
    }
    emit gpSubmitJobAndGetResultComplete(job, plain_pointers(outputs));
}

void Geoprocessor::gpServiceInfo() {
    start_(serviceInfo_());
}

GPServiceInfo Geoprocessor::gpServiceInfoAndWait() const {
    return self_().wait_(self_().serviceInfo_());
}

void Geoprocessor::gpTaskInfo() {
    start_(taskInfo_(request()));
}

GPTaskInfo Geoprocessor::gpTaskInfoAndWait() const {
    return self_().wait_(self_().taskInfo_(request()));
}

void Geoprocessor::execute(const QList<GPParameter*>& parameters) {
    start_(execute_(withInputs_("/execute", parameters)));
}

QList<GPParameter*> Geoprocessor::executeAndWait(const QList<GPParameter*>& parameters) const {
    return plain_pointers(self_().wait_(self_().execute_(withInputs_("/execute", parameters))));
}

void Geoprocessor::submitJob(const QList<GPParameter*>& parameters) {
    start_(submit_(withInputs_("/submitJob", parameters)));
}

void Geoprocessor::submitJobAndGetResults(const QList<GPParameter*>& parameters,
                                          const QStringList& dataNames,
                                          const QStringList& imageNames) {
    // Data results come before images, and the outputs keep this order.
    QList<Wanted_result> wanted;
    for (const QString& name : dataNames)
        wanted.append(wanted_(name, false));
    for (const QString& name : imageNames)
        wanted.append(wanted_(name, true));
    // A negative interval counts as 0. The job keeps the interval it starts with, even if the
    // setting changes.
    start_(runJob_(withInputs_("/submitJob", parameters), request(), wanted,
                   std::chrono::milliseconds(std::max(pollingInterval_, 0))));
}

void Geoprocessor::jobStatus(const QString& jobId) {
    start_(status_(jobRequest_(jobId)));
}

GPJobResource Geoprocessor::jobStatusAndWait(const QString& jobId) const {
    return self_().wait_(self_().status_(jobRequest_(jobId)));
}

void Geoprocessor::result(const GPJobResource& job, const QString& name, bool allowImage) {
    start_(result_(request(), job.jobId(), wanted_(name, allowImage)));
}

GPParameter* Geoprocessor::resultAndWait(const GPJobResource& job, const QString& name,
                                         bool allowImage) const {
    return self_().wait_(self_().result_(request(), job.jobId(), wanted_(name, allowImage)));
}

void Geoprocessor::cancelJob(const QString& jobId) {
    // Resolves an empty id just as `jobRequest_` does, so that the entry removed is the job being
    // cancelled.
    activeJobIds_.removeOne(jobId.isEmpty() ? lastJobId_ : jobId);
    // Not run in `jobs_`, since the destructor comes here too and the request must outlast this
    // object.
    Job_cancellation::send(jobRequest_(jobId).below("/cancel"));
}

void Geoprocessor::cancelAllJobs() {
    // The list is emptied before the loop, so `cancelJob` removes ids from the new, empty one and
    // not from the list being walked.
    for (const QString& jobId : std::exchange(activeJobIds_, {}))
        cancelJob(jobId);
}

} // namespace VorlRuntimeQt
