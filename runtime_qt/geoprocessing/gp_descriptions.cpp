/*
 * Turns the JSON with which a geoprocessing service describes itself, its tasks and their
 * parameters into values. Text, maps and URLs all end in a type's `fromVariantMap`; a URL is first
 * fetched by `fetch_description`, which blocks until the reply is there. The tables of literals
 * translate the enumerations in both directions. GPServiceInfo reads and compares its fields
 * through one table of rows, while the other two types name theirs one by one.
 */
#include "runtime_qt/geoprocessing/gp_descriptions.h"

#include "runtime_qt/core/job_runner.h"
#include "runtime_qt/network/jobs/service_request.h"
#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {
namespace {

// The first value is the fallback: a literal that is not in the table, such as "batch", reads as
// Asynchronous.
const Literals<ExecutionType> execution_types{
    ExecutionType::Asynchronous,
    {{ExecutionType::Asynchronous, "vorlExecutionTypeAsynchronous"},
     {ExecutionType::Synchronous, "vorlExecutionTypeSynchronous"}},
    Qt::CaseInsensitive};

// A description without a known direction therefore counts as an input.
const Literals<ParamDirection> parameter_directions{
    ParamDirection::Input,
    {{ParamDirection::Input, "vorlGPParameterDirectionInput"},
     {ParamDirection::Output, "vorlGPParameterDirectionOutput"}},
    Qt::CaseInsensitive};

const Literals<ParamType> parameter_types{ParamType::Required,
                                          {{ParamType::Required, "vorlGPParameterTypeRequired"},
                                           {ParamType::Optional, "vorlGPParameterTypeOptional"},
                                           {ParamType::Derived, "vorlGPParameterTypeDerived"}},
                                          Qt::CaseInsensitive};

// Works for each type that has `fromVariantMap`. Runner and owner live only for this call, which
// is enough because `wait` returns when the request has ended.
template <class Description>
ServiceError fetch_description(Description& description, const QString& url,
                               UserCredentials* credentials) {
    QObject owner;
    Job_runner jobs(&owner);
    ServiceError failure;
    // The handler may write to the local `failure` by reference, as it runs before `wait` returns.
    const auto json = jobs.wait(
        request_json(Service_request(url, credentials)), [](const QVariantMap&) {},
        [&](const ServiceError& error) { failure = error; });
    // After a failure an empty map is read, which resets the fields instead of leaving those of an
    // earlier description.
    description.fromVariantMap(json.value_or(QVariantMap()));
    return failure;
}

} // namespace

bool GPParameterInfo::isEmpty() const {
    return name_.isEmpty() && displayName_.isEmpty() && category_.isEmpty() && !dataType() &&
           !defaultValue() && choices_.isEmpty();
}

void GPParameterInfo::clear() {
    name_ = displayName_ = category_ = QString();
    choices_.clear();
    prototype_.retire();
    default_.retire();
}

void GPParameterInfo::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void GPParameterInfo::fromVariantMap(const QVariantMap& json) {
    name_ = json["name"].toString();
    displayName_ = json["displayName"].toString();
    category_ = json["category"].toString();
    direction_ = parameter_directions.value(json["direction"].toString());
    type_ = parameter_types.value(json["parameterType"].toString());
    choices_ = json["choiceList"].toStringList();

    const QString type = json["dataType"].toString();
    // An unknown type gives null here, and no prototype is made from it.
    if (GPParameter* const made = GPParameter::createPrototype(type))
        prototype_.replace(made);
    GPParameter* const prototype = dataType();
    if (!prototype)
        return;
    // A default that is a plain number or text, such as 5, gives an empty map, and so counts as no
    // default.
    const QVariantMap value = json["defaultValue"].toMap();
    if (!value.isEmpty())
        prototype->fromVariantMap(value);
    // Comes after the default is read, so that the type's text is the name that stays, and before
    // the clone, which takes it over.
    prototype->setParamName(type);
    // The prototype has taken in the default value itself; the clone keeps a separate object for
    // `defaultValue`.
    if (!value.isEmpty())
        default_.replace(prototype->clone());
}

// Credentials are left out too: they say how the description was fetched, not what it says.
bool GPTaskInfo::operator==(const GPTaskInfo& other) const {
    return name_ == other.name_ && displayName_ == other.displayName_ &&
           category_ == other.category_ && helpUrl_ == other.helpUrl_ &&
           executionType_ == other.executionType_;
}

bool GPTaskInfo::isEmpty() const {
    return name_.isEmpty() && displayName_.isEmpty() && category_.isEmpty() && helpUrl_.isEmpty() &&
           parameters_.isEmpty();
}

void GPTaskInfo::clear() {
    name_ = displayName_ = category_ = helpUrl_ = QString();
    parameters_.clear();
}

ServiceError GPTaskInfo::fromUrl(const QString& url, UserCredentials* credentials) {
    // Remembered through a QPointer, which turns null when the owner deletes the credentials.
    // Later calls then use the anonymous ones.
    if (credentials)
        credentials_ = credentials;
    // May live on the stack, because the fetch blocks until it is done.
    UserCredentials anonymous;
    return fetch_description(*this, url, credentials_ ? credentials_.data() : &anonymous);
}

void GPTaskInfo::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

// Sets each described field, also from a missing key, which gives an empty text or list. The
// credentials are not touched.
void GPTaskInfo::fromVariantMap(const QVariantMap& json) {
    name_ = json["name"].toString();
    displayName_ = json["displayName"].toString();
    category_ = json["category"].toString();
    helpUrl_ = json["helpUrl"].toString();
    executionType_ = execution_types.value(json["executionType"].toString());
    parameters_ = Json_codec<QList<GPParameterInfo>>::read(json["parameters"]);
}

// These conversions use the tables that reading uses, so a text made here reads back as the same
// value.
QString GPTaskInfo::ParamDirectionToString(ParamDirection direction) {
    return parameter_directions.text(direction);
}

QString GPTaskInfo::ParamTypeToString(ParamType type) {
    return parameter_types.text(type);
}

QString GPTaskInfo::ExecutionTypeToString(ExecutionType type) {
    return execution_types.text(type);
}

ParamDirection GPTaskInfo::ParamDirectionFromString(const QString& literal) {
    return parameter_directions.value(literal);
}

ParamType GPTaskInfo::ParamTypeFromString(const QString& literal) {
    return parameter_types.value(literal);
}

ExecutionType GPTaskInfo::ExecutionTypeFromString(const QString& literal) {
    return execution_types.value(literal);
}

// The rows serve both reading and comparison, so a new field needs one to take part in either. URL
// and credentials have none, as they do not come from the service's reply.
const Record<GPServiceInfo>& GPServiceInfo::record() {
    using Row = Record<GPServiceInfo>::Row;
    static const Record<GPServiceInfo> rows{
        Row("currentVersion", &GPServiceInfo::version_),
        Row("serviceDescription", &GPServiceInfo::description_),
        Row("maximumRecords", &GPServiceInfo::maximumRecords_),
        Row("resultMapServerName", &GPServiceInfo::resultMapServerName_),
        Row("executionType", &GPServiceInfo::executionType_, execution_types),
        Row("tasks", &GPServiceInfo::tasks_),
    };
    return rows;
}

bool GPServiceInfo::operator==(const GPServiceInfo& other) const {
    // The URL has no row in the record, and is compared by itself.
    return url_ == other.url_ && record().equal(*this, other);
}

bool GPServiceInfo::isEmpty() const {
    // Compares with a fresh description that has the same execution type, so that this alone
    // cannot make a difference. One that has only a URL is not empty.
    GPServiceInfo empty;
    empty.executionType_ = executionType_;
    return *this == empty;
}

void GPServiceInfo::clear() {
    version_ = description_ = resultMapServerName_ = url_ = QString();
    maximumRecords_ = 0;
    tasks_.clear();
}

// The caller's credentials come first, as long as they exist. Otherwise own ones are made at the
// first need and reused, which is why that member is mutable.
UserCredentials* GPServiceInfo::credentials() const {
    if (credentials_)
        return credentials_;
    if (!ownCredentials_.get())
        ownCredentials_.replace(new UserCredentials);
    return ownCredentials_.get();
}

ServiceError GPServiceInfo::fromUrl(const QString& url, UserCredentials* credentials) {
    if (credentials)
        credentials_ = credentials;
    // Set before the fetch and not touched by reading, so it stays even when the request fails.
    url_ = url;
    // `this->` is needed because the parameter hides the method, which also supplies credentials
    // when the caller gave none.
    return fetch_description(*this, url, this->credentials());
}

void GPServiceInfo::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void GPServiceInfo::fromVariantMap(const QVariantMap& json) {
    record().read(*this, json);
}

} // namespace VorlRuntimeQt
