#pragma once

#include "runtime_qt/core/record.h"

namespace VorlRuntimeQt {

enum class JobStatus {
    Cancelled = 0,
    Cancelling = 1,
    Deleted = 2,
    Deleting = 3,
    Executing = 4,
    Failed = 5,
    NewJob = 6,
    Submitted = 7,
    Succeeded = 8,
    TimedOut = 9,
    Waiting = 10,
};

// A message is one line of what a service says about its work.
class GPMessage : public Json_record<GPMessage> {
public:
    // The service's own literal, such as "vorlJobMessageTypeError".
    QString type() const { return type_; }
    void setType(const QString& type) { type_ = type; }

    QString description() const { return description_; }
    void setDescription(const QString& description) { description_ = description; }

    static const Record<GPMessage>& record();

private:
    QString type_;
    QString description_;
};

// A job parameter names an input or a result of a job, and says where its value can be fetched.
class GPJobParameter {
public:
    bool isEmpty() const { return name_.isEmpty() && url_.isEmpty(); }
    void clear() { *this = {}; }

    QString paramName() const { return name_; }
    void setParamName(const QString& name) { name_ = name; }

    // Relative to the job's URL.
    QString paramURL() const { return url_; }
    void setParamURL(const QString& url) { url_ = url; }

    // One for each member of an object, in the order of the text; none if that is malformed.
    static QList<GPJobParameter> fromJson(const QString& json);
    // `value` is the URL, or an object that holds it as "paramUrl".
    static GPJobParameter fromMember(const QString& name, const QVariant& value);

    bool operator==(const GPJobParameter&) const = default;

private:
    QString name_;
    QString url_;
};

// A job resource is the state of a job on a server. One that has read no status counts as failed.
class GPJobResource {
public:
    // Neither concerns the status.
    bool isEmpty() const;
    void clear();

    // The inputs and the results stay where the JSON has none.
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);

    QString jobId() const { return id_; }
    void setJobId(const QString& id) { id_ = id; }

    JobStatus jobStatus() const { return status_; }
    void setJobStatus(JobStatus status) { status_ = status; }
    // Whether the status will not change any more.
    bool hasEnded() const;

    QList<GPMessage> messages() const { return messages_; }
    // In the order of their names.
    QList<GPJobParameter> inputParameters() const { return inputs_; }
    QList<GPJobParameter> outputParameters() const { return outputs_; }

    static QString statusToString(JobStatus status);

private:
    QString id_;
    JobStatus status_ = JobStatus::Failed;
    QList<GPJobParameter> inputs_;
    QList<GPJobParameter> outputs_;
    QList<GPMessage> messages_;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::GPMessage)
Q_DECLARE_METATYPE(VorlRuntimeQt::GPJobResource)
