#pragma once

#include "runtime_qt/core/job_runner.h"
#include "runtime_qt/core/object.h"
#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/portal/requests/portal_error.h"
#include "runtime_qt/portal/values/portal_progress_info.h"

#include <QPointer>

class QPixmap;

// The getter and the setter of a member of a task's answer; see PORTAL_MEMBER.
#define PORTAL_ANSWER(kind, getter, setter, key, ...)                                              \
    PORTAL_MEMBER_OF(response, kind, getter, setter, key, __VA_ARGS__)

namespace VorlRuntimeQt {

struct Http_request;
struct Http_result;
class Portal;
class Reply_body;

using PortalReadyState = QmlEnums::PortalReadyState;
using enum QmlEnums::PortalReadyState;

using PortalRequestMethod = QmlEnums::PortalRequestMethod;
using enum QmlEnums::PortalRequestMethod;

// A PortalTask is one request to a portal, with its answer. The derived classes add an operation
// that fills the request in and sends it. It belongs to its portal's thread, and can be used again.
//
// A start while it is loading gets "Request busy" and disturbs nothing. An expired token is
// renewed on the way.
class PortalTask : public Object {
    Q_OBJECT

public:
    explicit PortalTask(QObject* parent = nullptr);
    ~PortalTask() override;

    // Null once the portal has been deleted.
    Portal* portal() const;
    void setPortal(Portal* portal);

    QUrl requestUrl() const { return url_; }
    void setRequestUrl(const QUrl& url) { url_ = url; }
    // The path is percent-encoded, and follows the URL's own path.
    QString requestPath() const { return path_; }
    void setRequestPath(const QString& path) { path_ = path; }
    PortalRequestMethod requestMethod() const {
        return useMultipartFormData() ? PortalRequestMethodPost : method_;
    }
    void setRequestMethod(PortalRequestMethod method) { method_ = method; }
    const PortalRestValue& requestParameters() const { return parameters_; }
    PortalRestValue& requestParameters() { return parameters_; }
    void setRequestParameters(const PortalRestValue& parameters) { parameters_ = parameters; }

    // These are the request's forms on the wire. An empty token is left out.
    bool useMultipartFormData() const { return !parameters_.contentMap().isEmpty(); }
    QUrl encodeHttpGetUrl(const QString& token) const;
    QUrl encodeHttpPostUrl() const;
    QByteArray encodeHttpPostData(const QString& token) const;
    // Throws Job_failure when a content cannot be read.
    std::unique_ptr<QIODevice> encodeHttpPostMultipartFormDataToDevice(const QString& token) const;
    QByteArray encodeHttpPostMultipartFormData(const QString& token) const;
    QString encodeRequestContentType() const;

    PortalReadyState readyState() const { return ready_state_; }
    void setReadyState(PortalReadyState state);
    // This much of the progress is the upload's.
    int requestResponsePercentage() const { return upload_share_; }
    void setRequestResponsePercentage(int percentage) { upload_share_ = percentage; }

    QByteArray responseContent() const { return content_; }
    void setResponseContent(const QByteArray& content) { content_ = content; }
    QString responseText() const { return QString::fromUtf8(content_); }
    void setResponseText(const QString& text) { content_ = text.toUtf8(); }
    QString responseContentType() const { return content_type_; }
    void setResponseContentType(const QString& type) { content_type_ = type; }
    QPixmap responseContentPixmap() const;
    const PortalRestValue& responseValues() const { return values_; }
    PortalRestValue& responseValues() { return values_; }
    void setResponseValues(const PortalRestValue& values) { values_ = values; }

    // The answer goes to the one of these that was set last, and else into the content. The file
    // is replaced only by a whole answer.
    QString responseFilename() const { return file_name_; }
    void setResponseFilename(const QString& name);
    QIODevice* responseDevice() const { return device_; }
    void setResponseDevice(QIODevice* device);

    // These read and write the response values.
    void fromJson(const QString& json) { values_.fromJson(json); }
    void fromVariant(const QVariant& values) { values_.fromVariant(values); }
    QString toJson() const { return values_.toJson(); }
    QVariant toVariant() const { return values_.toVariant(); }
    virtual bool isEmpty() const { return values_.isEmpty(); }

    // Forgets the request and the answer, but not the portal, the state or where answers go. So
    // does a sign-out. It also ends a request under way, unless that changes something.
    virtual void clear();
    // The function is called after every JSON answer without an error.
    virtual void updateResponseValues() {}

    // Whether it is loading, and the request changes something.
    bool isChanging() const {
        return is_running_ && requestMethod() == PortalRequestMethodPost && !is_harmless_;
    }
    // For an owner that goes meanwhile: the task lives on until the portal has answered, or the app
    // ends. Only the log tells then of a failure.
    static void finishAlone(std::unique_ptr<PortalTask> task,
                            const std::shared_ptr<Portal>& portal);

    void sendPortalRequest();
    // While the task is loading, this only emits the error.
    void raiseError(const ServiceError& error);
    ServiceError serviceError() const;

signals:
    void readyStateChanged();
    void requestComplete();
    void requestError(const VorlRuntimeQt::ServiceError& serviceError);
    void requestProgress(const VorlRuntimeQt::PortalProgressInfo& portalProgressInfo);

protected:
    // Raises an error and returns false unless there is a portal, `refusal` is empty and the task
    // is idle. After false the task may be gone.
    bool mayStart(const ServiceError& refusal = {});
    static ServiceError unless(bool condition, const ServiceError& refusal) {
        return condition ? ServiceError() : refusal;
    }

    static ServiceError unlessGiven(const QStringList& arguments) {
        return unless(!arguments.contains(QString()), Portal_error::invalid_parameter());
    }

    // Gives up a request that is under way, without a signal.
    void dropRequest();

    // These are empty without a signed-in user.
    QString signedInUsername() const;
    QString ownerOrUser(const QString& owner) const {
        return owner.isEmpty() ? signedInUsername() : owner;
    }

    // Fills in a request to the portal. With `parameters` it asks for JSON.
    void prepare(PortalRequestMethod method, const QString& path,
                 const std::optional<PortalRestValue>& parameters);
    // These prepare a request and send it. The last two first forget the last answer.
    void get(const QString& path, const PortalRestValue& parameters);
    void getData(const QString& path);
    void post(const QString& path, const PortalRestValue& parameters);
    // A POST counts as a change, and is sent at most once, unless this follows `prepare`.
    void markHarmless() { is_harmless_ = true; }
    void reportOnlyOwnProgress() { reports_transfers_ = false; }
    // Makes the task load until `work` has ended.
    void run(Job<> work);

    enum class Token { portal, none };
    // Sends the request and stores the answer. Throws Job_failure for every kind of failure.
    Job<> exchange(Token token = Token::portal);
    // Whether no stranger can have changed the last answer.
    bool wasAnsweredSecurely() const { return answered_securely_; }
    // How far this machine's clock was ahead of the portal's then.
    std::chrono::seconds clockLead() const { return clock_lead_; }
    // Throws Job_failure without one.
    Portal& livePortal() const;

    PortalRestValue response(const QString& key) const { return values_.item(key); }
    bool succeeded() const;

    // Portals send a hundred records at once. Any number of them would fill the memory.
    void dropSurplus(const QString& key);

    template <class Record>
    void attachPortal(PortalRestValue& value) {
        Record record = value.to<Record>();
        record.setPortal(portal());
        value = record;
    }
    template <class Record>
    void attachPortalToEach(const QString& key) {
        dropSurplus(key);
        QList<Record> records = response(key).toList<Record>();
        for (Record& record : records)
            record.setPortal(portal());
        response(key).fromList(records);
    }

private:
    QVariantMap fields_(const QString& token) const;
    struct Broken_off;
    std::unique_ptr<Reply_body> body_for_answer_(Http_request& request);
    bool wants_json_() const;
    Http_request request_for_(const QString& token, bool tries_https);
    Job<> exchange_once_(QString token);
    Job<Http_result> transfer_(Http_request request, Reply_body& body);
    void take_answer_(const Http_result& result, bool is_web_page);
    void store_error_(const ServiceError& error);
    void forget_user_();
    void end_with_user_();
    void report_progress_(int percentage);

    QPointer<QObject> portal_;
    QMetaObject::Connection user_left_;
    PortalReadyState ready_state_ = PortalReadyStateUninitialized;
    PortalRequestMethod method_ = PortalRequestMethodGet;
    bool is_harmless_ = false;
    QUrl url_;
    QString path_;
    PortalRestValue parameters_;
    QString boundary_;

    QString content_type_;
    QByteArray content_;
    PortalRestValue values_;
    QString file_name_;
    QPointer<QIODevice> device_;
    const std::shared_ptr<Broken_off> broken_off_; // also for a job that ends after the task
    bool answered_securely_ = false;
    std::chrono::seconds clock_lead_{0};
    ServiceError error_; // the last one stored in `values_`, which don't hold all of it

    PortalProgressInfo progress_;
    int upload_share_ = 50;
    bool reports_transfers_ = true;
    bool is_running_ = false;
    Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt
