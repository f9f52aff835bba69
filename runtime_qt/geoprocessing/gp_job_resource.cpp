/*
 * Turns the JSON that describes a geoprocessing job into a GPJobResource. A text is first parsed
 * into a variant map, from whose members fromVariantMap then fills the fields. One table of status
 * literals serves both reading and statusToString. An object may be read into repeatedly:
 * parameters stay where a later reply has none, while the id, status and messages are replaced
 * each time.
 */
#include "runtime_qt/geoprocessing/gp_job_resource.h"

#include "core/common/json_parser.h"
#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {
namespace {

const Literals<JobStatus> job_status_literals{JobStatus::Failed,
                                              {{JobStatus::Cancelled, "vorlJobCancelled"},
                                               {JobStatus::Cancelling, "vorlJobCancelling"},
                                               {JobStatus::Deleted, "vorlJobDeleted"},
                                               {JobStatus::Deleting, "vorlJobDeleting"},
                                               {JobStatus::Executing, "vorlJobExecuting"},
                                               {JobStatus::Failed, "vorlJobFailed"},
                                               {JobStatus::NewJob, "vorlJobNew"},
                                               {JobStatus::Submitted, "vorlJobSubmitted"},
                                               {JobStatus::Succeeded, "vorlJobSucceeded"},
                                               {JobStatus::TimedOut, "vorlJobTimedOut"},
                                               {JobStatus::Waiting, "vorlJobWaiting"}}};

// A job's "inputs" or "results"; without any, `parameters` stay.
void read_job_parameters(const QVariantMap& members, QList<GPJobParameter>& parameters) {
    // An empty object and a missing member both arrive here as an empty map, so neither wipes the
    // parameters of an earlier read.
    if (!members.isEmpty())
        parameters.clear();
    for (auto member = members.begin(); member != members.end(); ++member)
        parameters.append(GPJobParameter::fromMember(member.key(), member.value()));
}

} // namespace

const Record<GPMessage>& GPMessage::record() {
    using Row = Record<GPMessage>::Row;
    static const Record<GPMessage> rows{
        Row("type", &GPMessage::type_),
        Row("description", &GPMessage::description_),
    };
    return rows;
}

GPJobParameter GPJobParameter::fromMember(const QString& name, const QVariant& value) {
    GPJobParameter parameter;
    parameter.name_ = name;
    // A plain string converts to an empty map, so the lookup falls back to the value itself:
    // "results/Out" is taken as the URL, just as it is from {"paramUrl": "results/Out"}.
    parameter.url_ = value.toMap().value("paramUrl", value).toString();
    return parameter;
}

QList<GPJobParameter> GPJobParameter::fromJson(const QString& json) {
    using namespace Vorl_runtimecore::Common;
    const std::string text = json.toStdString();
    QList<GPJobParameter> parameters;
    try {
        auto parser = JSON_parser::borrowing(text);
        if (parser.next_token() != JSON_token::start_object)
            return {};
        while (parser.next_token() == JSON_token::field_name) {
            const QString name = QString::fromStdString(std::string(parser.current_string()));
            parser.next_token();
            parameters.append(fromMember(name, JSON_helper::read_value(parser)));
        }
        // The loop also stops at a token that is neither a name nor the closing brace; the
        // parameters read so far are then dropped rather than returned in part.
        return parser.current_token() == JSON_token::end_object ? parameters
                                                                : QList<GPJobParameter>();
    } catch (const std::exception&) {
        return {};
    }
}

bool GPJobResource::isEmpty() const {
    return id_.isEmpty() && inputs_.isEmpty() && outputs_.isEmpty() && messages_.isEmpty();
}

void GPJobResource::clear() {
    // The exchange resets every field and hands back the old object, from which only the status is
    // put back.
    status_ = std::exchange(*this, {}).status_;
}

void GPJobResource::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void GPJobResource::fromVariantMap(const QVariantMap& json) {
    id_ = json.value("jobId").toString();
    status_ = job_status_literals.value(json.value("jobStatus").toString());
    read_job_parameters(json.value("inputs").toMap(), inputs_);
    read_job_parameters(json.value("results").toMap(), outputs_);
    messages_ = Json_codec<QList<GPMessage>>::read(json.value("messages"));
}

bool GPJobResource::hasEnded() const {
    using enum JobStatus;
    // Cancelling and Deleting are still under way and do not count, whereas a new resource does,
    // since it starts as Failed.
    return status_ == Cancelled || status_ == Deleted || status_ == Failed ||
           status_ == Succeeded || status_ == TimedOut;
}

QString GPJobResource::statusToString(JobStatus status) {
    // The table's literal "vorlJobNew" would be cut to "New", unlike the other literals, which
    // without their prefix equal the enumerator's name.
    if (status == JobStatus::NewJob)
        return "NewJob";
    return job_status_literals.text(status, "vorlJobWaiting").remove("vorlJob");
}

} // namespace VorlRuntimeQt
