#include "runtime_qt/tasks/identify/find_task.h"

#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {
namespace {

// Some services put quotes around the objects in a result, and escape nothing inside. This would
// break a text such as a global id, so it is only for what is no JSON as it stands.
QByteArray without_quotes_around_objects(QByteArray json) {
    return json.replace("\"{", "{").replace("}\"", "}");
}

Job<std::shared_ptr<Hit_list<FindResult>>> refuse_empty_find() {
    throw Job_failure("No find parameters to execute the task.");
    co_return nullptr;
}

} // namespace

void FindResult::fromJson(const QString& json) {
    QVariantMap members;
    if (!JSON_helper::load_JSON(members, json))
        members = Service_json::parse(without_quotes_around_objects(json.toUtf8()));
    fromVariantMap(members);
}

void FindResult::fromVariantMap(const QVariantMap& json) {
    Map_service_hit::fromVariantMap(json);
    foundFieldName_ = json["foundFieldName"].toString();
}

Job<FindTask::Results> FindTask::find_(const FindParameters& parameters) const {
    if (parameters.isEmpty())
        return refuse_empty_find();
    Service_request asked(Connect_message(0, request(url().endsWith("/find") ? "" : "/find").url(),
                                          credentials(), Connect_message::Request_type::get, {},
                                          "application/x-www-form-urlencoded"));
    asked.add(parameters.generateRequestParams()).repairs(without_quotes_around_objects);
    return Hit_list<FindResult>::fetch(asked);
}

void FindTask::execute(const FindParameters& parameters) {
    jobs_.drop(search_);
    search_ = jobs_.start(find_(parameters), &FindTask::deliver_, &FindTask::findTaskError);
}

QList<FindResult*> FindTask::executeAndWait(const FindParameters& parameters) {
    const auto results =
        jobs_.wait(find_(parameters), &FindTask::deliver_, &FindTask::findTaskError);
    return results ? (*results)->hits() : QList<FindResult*>();
}

} // namespace VorlRuntimeQt
