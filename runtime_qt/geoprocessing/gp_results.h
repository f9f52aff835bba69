#pragma once

#include "runtime_qt/geoprocessing/gp_job_resource.h"
#include "runtime_qt/geoprocessing/gp_parameter.h"

namespace VorlRuntimeQt {

// This object carries a job together with its results, which it does not own.
class GPJobResults : public Object {
    Q_OBJECT

public:
    explicit GPJobResults(QObject* parent = nullptr) : Object(parent) {}
    GPJobResults(const GPJobResource& job, const QList<GPParameter*>& parameters,
                 QObject* parent = nullptr)
        : Object(parent), job_(job), parameters_(parameters) {}

    GPJobResource jobResource() const { return job_; }
    QList<GPParameter*> outParameters() const { return parameters_; }

private:
    GPJobResource job_;
    QList<GPParameter*> parameters_;
};

// A result resource is the reply to a task that was executed at once. The parameters are its
// children until they are released.
class GP_result_resource : public Object_impl {
public:
    explicit GP_result_resource(const QVariantMap& json = {}) {
        for (const QVariant& result : json["results"].toList())
            parameters_.append(GPParameter::createFromVariantMap(result.toMap(), this));
        messages_ = Json_codec<QList<GPMessage>>::read(json["messages"]);
    }

    QList<GPMessage> messages() const { return messages_; }
    // A result of an unknown data type is null.
    QList<GPParameter*> output_parameters() const { return parameters_; }

    // The same, and they are the caller's from now on.
    QList<GPParameter*> release_parameters() {
        for (GPParameter* parameter : qAsConst(parameters_)) {
            if (parameter)
                parameter->setParent(nullptr);
        }
        return parameters_;
    }

private:
    QList<GPMessage> messages_;
    QList<GPParameter*> parameters_;
};

} // namespace VorlRuntimeQt
