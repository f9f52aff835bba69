/*
 * Sends one request to a portal as a coroutine job, and turns its answer or failure into state and
 * signals. A start goes through mayStart and run, which starts the job. There exchange repeats
 * exchange_once_ while a pause or a renewed token gives reason to, and exchange_once_ builds the
 * request, transfers it and takes the answer apart. Failures travel up to run as Job_failure and
 * end in raiseError. A receiver of any signal may delete the task, so after emitting one the code
 * must not touch members without a check or a suspension.
 */
#include "runtime_qt/portal/requests/portal_task.h"

#include "runtime_qt/core/decoded_picture.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/transport/http_client.h"
#include "runtime_qt/network/transport/urls.h"
#include "runtime_qt/portal/requests/portal.h"
#include "runtime_qt/portal/requests/reply_body.h"
#include "runtime_qt/portal/requests/sign_in_requests.h"
#include "runtime_qt/portal/values/rest_paths.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/multipart_body.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/secret_utility.h"
#include "utility_qt/server_pause.h"
#include "utility_qt/single_send.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QPixmap>
#include <QScopeGuard>

namespace VorlRuntimeQt {

using namespace PortalConstants;

// The answer whose transfer broke off last, and what was asked for.
struct PortalTask::Broken_off {
    // Holds the URL, path, file name and parameters. The token is not among them, so a renewed one
    // doesn't keep an answer from being gone on with.
    QStringList request;
    std::unique_ptr<Reply_body> answer;
};

PortalTask::PortalTask(QObject* parent)
    : Object(parent), boundary_(MultipartBody::newBoundary()),
      broken_off_(std::make_shared<Broken_off>()) {}

PortalTask::~PortalTask() = default;

// The header knows Portal by name only, so portal_ holds a QObject. The cast holds because
// setPortal alone fills it.
Portal* PortalTask::portal() const {
    return static_cast<Portal*>(portal_.data());
}

void PortalTask::setPortal(Portal* portal) {
    portal_ = portal;
}

// Jobs ask for the portal anew after a wait instead of keeping a reference, because it can be
// deleted or lose its address meanwhile. The exception then ends the job.
Portal& PortalTask::livePortal() const {
    if (!portal() || portal()->isEmpty())
        throw Job_failure(Portal_error::invalid_portal());
    return *portal();
}

// The error is copied before the first signal, because a receiver of readyStateChanged may use the
// task again and so overwrite values_. For the same reason the second signal goes by `state` and
// not by ready_state_.
void PortalTask::setReadyState(PortalReadyState state) {
    const QPointer<PortalTask> alive(this);
    const ServiceError error = state == PortalReadyStateError ? serviceError() : ServiceError();
    ready_state_ = state;
    emit readyStateChanged();
    if (alive && state == PortalReadyStateError)
        emit requestError(error);
    else if (alive && state == PortalReadyStateComplete)
        emit requestComplete();
}

QPixmap PortalTask::responseContentPixmap() const {
    return QPixmap::fromImage(decoded_picture(content_, most_pixels_of_photo));
}

void PortalTask::setResponseFilename(const QString& name) {
    file_name_ = name;
    device_ = nullptr;
}

void PortalTask::setResponseDevice(QIODevice* device) {
    file_name_.clear();
    device_ = device;
}

void PortalTask::clear() {
    method_ = PortalRequestMethodGet;
    url_.clear();
    path_.clear();
    parameters_ = PortalRestValue();
    boundary_ = MultipartBody::newBoundary();
    content_type_.clear();
    content_.clear();
    values_.clear();
}

// The error takes the place of the answer in values_ and content_ alike, so that nothing of a
// former answer can be read beside it.
void PortalTask::store_error_(const ServiceError& error) {
    error_ = error;
    values_.clear();
    PortalRestValue stored = values_[KEY_ERROR];
    stored[KEY_CODE].fromInt(error.code());
    stored[KEY_MESSAGE].fromString(error.message());
    stored[KEY_DETAILS].fromStringList({error.details()});
    setResponseText(values_.toJson());
}

void PortalTask::raiseError(const ServiceError& error) {
    if (is_running_) {
        emit requestError(error);
        return;
    }
    store_error_(error);
    setReadyState(PortalReadyStateError);
}

// The values decide, since a caller may have replaced them through fromJson or setResponseValues.
// Only if code, message and details still match is error_ returned, which knows more than they
// hold.
ServiceError PortalTask::serviceError() const {
    ServiceError error;
    error.fromVariantMap(values_.toVariantMap());
    const bool is_stored = error.code() == error_.code() && error.message() == error_.message() &&
                           error.details() == error_.details();
    return is_stored ? error_ : error;
}

void PortalTask::dropSurplus(const QString& key) {
    // Of 10,001 records the last is dropped; a list of 10,000 or fewer is not rewritten.
    constexpr int most = 10'000;
    const QVariantList records = response(key).toVariant().toList();
    if (records.size() <= most)
        return;
    qWarning("The portal sent %d records, of which %d are kept.", records.size(), most);
    values_[key].fromVariant(records.mid(0, most));
}

bool PortalTask::succeeded() const {
    return response(KEY_SUCCESS).toBool(ready_state_ == PortalReadyStateComplete);
}

// Only the first reason is raised: a missing portal comes before the caller's refusal, and that
// before a request under way. In the last case raiseError merely emits, so the running request
// keeps its state.
bool PortalTask::mayStart(const ServiceError& refusal) {
    const ServiceError error = !portal() || portal()->isEmpty() ? Portal_error::invalid_portal()
                               : !refusal.isEmpty()
                                   ? refusal
                                   : unless(!is_running_, Portal_error::request_busy());
    if (!error.isEmpty())
        raiseError(error);
    return error.isEmpty();
}

// Throws without a portal, and overwrites the request at once. Operations that call this, directly
// or by get, getData or post, therefore have to pass mayStart first.
void PortalTask::prepare(PortalRequestMethod method, const QString& path,
                         const std::optional<PortalRestValue>& parameters) {
    method_ = method;
    // The mark of the last request must not spread to this one. So markHarmless has to come after
    // this call and before the sending.
    is_harmless_ = false;
    url_ = livePortal().url();
    path_ = path;
    parameters_ = parameters.value_or(PortalRestValue());
    // Without parameters no format is set, so wants_json_ is false and the answer is taken as raw
    // data.
    if (parameters)
        parameters_[KEY_F].fromString(VAL_JSON);
}

void PortalTask::get(const QString& path, const PortalRestValue& parameters) {
    prepare(PortalRequestMethodGet, path, parameters);
    sendPortalRequest();
}

void PortalTask::getData(const QString& path) {
    clear();
    prepare(PortalRequestMethodGet, path, std::nullopt);
    sendPortalRequest();
}

void PortalTask::post(const QString& path, const PortalRestValue& parameters) {
    clear();
    prepare(PortalRequestMethodPost, path, parameters);
    sendPortalRequest();
}

QString PortalTask::signedInUsername() const {
    return portal() ? portal()->user().username() : QString();
}

void PortalTask::sendPortalRequest() {
    if (mayStart(unless(!url_.isEmpty(), Portal_error::invalid_url())))
        run(exchange());
}

// Hands the task over to the application object. It has to be loading still: an idle one would get
// no further change of state, and stay until the app quits.
void PortalTask::finishAlone(std::unique_ptr<PortalTask> task,
                             const std::shared_ptr<Portal>& portal) {
    PortalTask* const kept = task.release();
    kept->setParent(QCoreApplication::instance());
    connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, kept,
            &QObject::deleteLater);
    connect(kept, &PortalTask::requestError, kept, [kept](const ServiceError& error) {
        qWarning().noquote() << kept->path_ << "failed after its page had gone:" << error.message()
                             << error.details();
    });
    // The captured pointer keeps the portal alive for as long as this connection exists, that is
    // until the task is deleted.
    connect(kept, &PortalTask::readyStateChanged, kept, [kept, portal] { // which it needs
        // Deletion has to be put off, because setReadyState is still at work in the task and emits
        // requestError next, which the log needs.
        if (!kept->is_running_)
            kept->deleteLater();
    });
}

// The ready state stays as it was, so a caller that wants listeners to know has to set the next
// one.
void PortalTask::dropRequest() {
    jobs_.drop_all();
    is_running_ = false;
}

void PortalTask::forget_user_() {
    if (isChanging())
        return; // or its outcome would be unknown
    const bool was_running = is_running_;
    dropRequest();
    // This has to follow dropRequest: when the job is ended, the guard in exchange_once_ can store
    // its part of the answer here, and the next user must not get that.
    broken_off_->answer.reset();
    clear();
    // The flag was cleared by dropRequest, so raiseError stores the error and changes the state
    // instead of only emitting it.
    if (was_running)
        raiseError(Identity_manager_impl::error_of_ended_request());
    else
        setReadyState(PortalReadyStateUninitialized);
}

// A repeated exchange calls this again for each token it shows. Without the disconnection,
// forget_user_ would run once for each of them.
void PortalTask::end_with_user_() {
    disconnect(user_left_);
    user_left_ = connect(portal(), &Portal::userLeft, this, &PortalTask::forget_user_);
}

void PortalTask::run(Job<> work) {
    is_running_ = true;
    // A connection left by the last request would let a user's leaving end this one too, even if
    // it is sent without a token.
    disconnect(user_left_);
    if (portal() && portal()->signedIn())
        end_with_user_();
    jobs_.start(
        std::move(work),
        [this] {
            // The flag falls before the signals, so that a receiver can start the next request at
            // once, and finishAlone sees that this one is done.
            is_running_ = false;
            setReadyState(PortalReadyStateComplete);
        },
        [this](const ServiceError& error) {
            // If this were still set, raiseError would only emit the error, and the state would
            // stay at loading.
            is_running_ = false;
            raiseError(error);
        });
    setReadyState(PortalReadyStateLoading);
}

Job<> PortalTask::exchange(Token token) {
    const bool has_token = token == Token::portal;
    // The portal may have been pointed elsewhere since the request was made.
    if (has_token && !SecretUtility::mayReceiveSecretOf(url_, livePortal().url()))
        throw Job_failure(Portal_error::invalid_portal());
    const Shared_credentials sender = livePortal().sharedCredentials();
    const QString sender_name = signedInUsername();
    // What one user has asked for is never done in the name of the next.
    const auto has_same_user = [&] {
        // The address is compared too, because the portal can be pointed elsewhere during a wait.
        // If the portal has gone altogether, livePortal throws.
        return livePortal().sharedCredentials() == sender && signedInUsername() == sender_name &&
               SecretUtility::mayReceiveSecretOf(url_, livePortal().url());
    };
    QElapsedTimer since_refused; // a large upload takes its time before that
    // Each round ends the job or prepares one more try. Suppose the token is refused: the first
    // round renews it and sets is_renewed, and a second refusal is thrown, so a portal that turns
    // down fresh tokens can't keep the loop going.
    for (bool is_renewed = false;;) {
        const QString shown = has_token ? livePortal().token() : QString();
        if (is_running_ && !shown.isEmpty()) // also that of a sign-in which isn't complete yet
            end_with_user_();
        // C++ allows no co_await inside a catch handler. The handler therefore only notes what is
        // to be done, and the waiting follows below it.
        std::chrono::milliseconds pause(0);
        ServiceError refusal;
        try {
            co_await exchange_once_(shown);
            co_return;
        } catch (const Job_failure& failure) {
            // A change whose outcome is unknown gets no pause, because the portal may have made it
            // already and would make it twice.
            refusal = failure.error();
            if (!since_refused.isValid())
                since_refused.start();
            // A change that a busy portal has put off is sent again once that is fit.
            if (failure.cause() == Job_failure::Cause::no_answer && has_token &&
                requestMethod() == PortalRequestMethodPost && !is_harmless_)
                pause = ServerPause::worthWaiting(
                    url_, std::chrono::milliseconds(since_refused.elapsed()));
            const bool may_renew = has_token && !is_renewed && refusal.code() == invalid_token_code;
            if (pause.count() == 0 && !may_renew)
                throw;
        }
        if (pause.count() > 0) {
            co_await pause_for(pause);
        } else if (has_same_user()) {
            Portal_generate_oauth_token renewal;
            renewal.setPortal(portal());
            is_renewed = co_await renewal.renew(shown, refusal);
            if (!is_renewed)
                throw Job_failure(refusal);
        }
        // This is checked after the pause or the renewal, during which the user may have changed.
        // It also ends the case in which no renewal was tried because somebody else had come
        // already.
        if (!has_same_user())
            throw Job_failure(refusal);
    }
}

Job<> PortalTask::exchange_once_(QString token) {
    if (!FileUtility::isUrl(url_))
        throw Job_failure(Portal_error::invalid_url());
    if (Rest_paths::leads_elsewhere(path_))
        throw Job_failure(Portal_error::invalid_parameter());

    progress_.clear();
    progress_.setStartTime(QDateTime::currentDateTime());
    const bool is_json = wants_json_();
    Http_request request = request_for_(token, true);
    std::unique_ptr<Reply_body> answer = body_for_answer_(request);
    Reply_body& body = *answer;
    // Runs also when the job is dropped or an exception leaves it, and saves what can be gone on
    // with. It holds the shared record and not the task, which may have gone by then.
    const auto keep = qScopeGuard([&answer, broken_off = broken_off_] {
        if (answer && answer->take_up())
            broken_off->answer = std::move(answer);
    });
    report_progress_(0); // or a task that is used again goes on telling of its last request
    // The report may have cost the task its life, so no member may be used between it and this
    // suspension.
    co_await pause_for({});
    Http_result result = co_await transfer_(request, body);

    // A portal that only speaks http may still be asked for what needs no secret.
    if (result.status == 0 && !result.outcome_unknown && body.size() == 0) {
        // The address differs only if no secret is involved and the portal doesn't insist on
        // https; otherwise nothing is sent again. Since the same body takes the second answer, it
        // has to be empty still.
        const Http_request plain = request_for_(token, false);
        if (plain.url != request.url)
            result = co_await transfer_(plain, body);
    }
    // These are set before take_answer_ can throw, so that clockLead and wasAnsweredSecurely speak
    // of a refusal as well.
    content_type_ = body.content_type();
    content_ = body.held();
    answered_securely_ = livePortal().isSecure(result.url);
    clock_lead_ = result.clock_lead;
    take_answer_(result, body.is_web_page());
    // Comes after take_answer_, so that a refusal, which throws there, is not delivered as if it
    // were the data.
    co_await body.deliver();
    if (body.has_target() && !is_json)
        content_.clear();
    // This leaves the guard nothing to store, so a finished answer is not taken for a broken-off
    // one.
    answer.reset();
    if (is_json)
        updateResponseValues();
    report_progress_(100);
    co_await pause_for({}); // where the job ends if a receiver has deleted the task
}

// An answer that broke off is gone on with, if the same is asked for again.
std::unique_ptr<Reply_body> PortalTask::body_for_answer_(Http_request& request) {
    const QStringList wanted{url_.toString(), path_, file_name_, parameters_.toJson()};
    std::unique_ptr<Reply_body> former = std::move(broken_off_->answer);
    // The exchange stands first in the condition, so that the new request is noted in any case.
    // The former answer has been moved out already and serves one attempt; if that breaks off too,
    // the guard in exchange_once_ stores it again.
    if (std::exchange(broken_off_->request, wanted) == wanted && former && !request.is_changing()) {
        former->ask_for_rest(request);
        return former;
    }
    former.reset();
    return std::make_unique<Reply_body>(file_name_, device_, wants_json_());
}

Http_request PortalTask::request_for_(const QString& token, bool tries_https) {
    const Portal& portal = livePortal();
    const bool is_get = requestMethod() == PortalRequestMethodGet;
    const bool has_secret =
        !token.isEmpty() ||
        std::ranges::any_of(parameters_.toVariantMap().keys(), SecretUtility::isSecretName);

    // A harmless POST carries its parameters in the query, as a GET does, and so has an empty body
    // below.
    QUrl url = is_get || is_harmless_ ? encodeHttpGetUrl(token) : encodeHttpPostUrl();
    // An http address without any secret becomes https while tries_https is true, and stays http
    // when exchange_once_ falls back. With a token or a secret parameter it becomes https both
    // times, unless isSecure accepts it as it is.
    if (portal.sslRequired() || (!portal.isSecure(url) && (has_secret || tries_https)))
        url = with_https(url);
    // The request's address may lie on another host than the portal, which must not get the
    // credentials.
    const bool may_answer_challenge = portal.isSecure(url) && url.host() == portal.url().host();
    Http_request request(url,
                         may_answer_challenge ? portal.sharedCredentials() : Shared_credentials());
    request.referer.clear();
    request.token = token;
    request.is_light = wants_json_() && (is_get || is_harmless_);
    if (is_get)
        return request;

    request.method = is_harmless_ ? Http_request::Method::post_query : Http_request::Method::post;
    request.redirects = Http_request::Redirects::home_only;
    request.content_type = encodeRequestContentType();
    if (!useMultipartFormData()) {
        request.body = is_harmless_ ? QByteArray() : encodeHttpPostData(token);
        return request;
    }
    // Building the form here gives its size, and lets an unreadable content fail as Job_failure
    // before anything is sent. The transfer gets a form of its own from open_body.
    progress_.setTotalBytesToSend(encodeHttpPostMultipartFormDataToDevice(token)->size());
    request.open_body = [this, token]() -> std::unique_ptr<QIODevice> {
        try {
            return encodeHttpPostMultipartFormDataToDevice(token);
        } catch (const Job_failure&) {
            return nullptr; // a file has gone since; the transfer fails as unreadable
        }
    };
    request.on_upload_progress = [this](qint64 sent, qint64 total) {
        progress_.setBytesSent(sent);
        // With a share of 50, 30 of 120 bytes make 50 * 30 / 120 = 12 percent. Dividing first
        // would give 0 until the end.
        report_progress_(static_cast<int>(upload_share_ * sent / total));
    };
    return request;
}

// Repeats the transfer until the answer is whole or can't be gone on with. The callbacks only note
// what has come and wake the job, which then decides in the loop.
Job<Http_result> PortalTask::transfer_(Http_request request, Reply_body& body) {
    Job_run& run = co_await Job_detail::This_run();
    // Held here because a new sign-in gives the portal another client, while the transfers still
    // refer to this one.
    const std::shared_ptr<Http_client> client = livePortal().client();
    std::optional<Http_result> outcome;
    RestTimer rest_timer;
    rest_timer.hear(false);
    const Http_transfer::On_finished on_finished = [&](const Http_result& result) {
        outcome = result;
        run.wake();
    };
    // What changes something is sent at most once.
    const auto can_ask_for_rest = [&] { return !request.is_changing() && body.can_ask_for_rest(); };
    const Http_transfer::On_bytes on_bytes = [&](QNetworkReply& reply) {
        if (!body.take(reply))
            return run.wake();
        rest_timer.hear(can_ask_for_rest());
        const qint64 length = reply.header(QNetworkRequest::ContentLengthHeader).toLongLong();
        // The length of a continued answer covers only the rest: 600 bytes from position 400 make
        // a total of 1000. Without a length the total is 0, and so is the share below.
        const qint64 total = length > 0 ? length + std::max<qint64>(request.range_start, 0) : 0;
        progress_.setBytesReceived(body.size());
        progress_.setTotalBytesToReceive(total);
        // With an upload share of 50, 250 of 1000 bytes add 50 * 250 / 1000 = 12, which makes 62
        // percent. The minimum keeps the sum within 100 if more arrives than was announced.
        const qint64 share =
            total > 0 ? (100 - upload_share_) * std::min(body.size(), total) / total : 0;
        report_progress_(upload_share_ + static_cast<int>(share));
    };
    for (;;) {
        {
            // Each round has its own transfer and receiver. As the receiver goes with the block,
            // its connection can't wake the job while signal_of waits for the same signal below.
            const Http_transfer transfer(*client, request, on_finished, on_bytes);
            const QObject receiver;
            QObject::connect(&rest_timer, &RestTimer::restWanted, &receiver,
                             [&run] { run.wake(); });
            co_await Job_detail::Sleep(run, true);
        }
        rest_timer.endLull();
        // The timer is asked last, so that it only waits for an answer that can really be gone on
        // with.
        const bool goes_on = outcome && can_ask_for_rest() && body.is_broken_off(*outcome) &&
                             rest_timer.wait(request.url);
        // Without an outcome the job was woken by a lull, or by a body that takes no more. It asks
        // for the rest at once if it can, and otherwise leaves with an empty result.
        if ((outcome && !goes_on) || !can_ask_for_rest())
            break;
        if (goes_on)
            co_await signal_of(&rest_timer, &RestTimer::restWanted);
        outcome.reset();
        body.ask_for_rest(request);
    }
    const Http_result result = outcome.value_or(Http_result());
    body.take_rest(result);
    co_return result;
}

void PortalTask::take_answer_(const Http_result& result, bool is_web_page) {
    if (wants_json_())
        JSON_helper::remove_unreadable_characters(content_);

    // An item's data may be JSON too, but a refusal is small and has nothing but its error.
    QVariantMap members;
    const bool is_object = (wants_json_() || content_.size() <= Reply_body::largest_refusal) &&
                           JSON_helper::load_JSON_utf8(members, content_);
    ServiceError refusal;
    if (is_object && members.contains(KEY_ERROR) && (wants_json_() || members.size() == 1)) {
        refusal.fromVariantMap(members);
        // An error in which fromVariantMap finds nothing must still count as one, so it gets the
        // code -1 and the member's text.
        if (refusal.isEmpty())
            refusal = ServiceError(-1, members[KEY_ERROR].toString(), {});
        // Servers quote the request, token and all, and errors end up in logs.
        throw Job_failure(ServiceError(refusal.code(), SecretUtility::masked(refusal.message()),
                                       SecretUtility::masked(refusal.details())));
    }
    const bool may_have_changed = requestMethod() == PortalRequestMethodPost && !is_harmless_;
    const bool is_unreadable =
        result.error == QNetworkReply::NoError && wants_json_() && !is_object;
    if (result.error != QNetworkReply::NoError || is_unreadable) {
        // An unreadable answer to a change doesn't tell whether the change was made, whereas one
        // to a mere question is a plain failure.
        const bool is_unknown = result.outcome_unknown || (is_unreadable && may_have_changed);
        // What follows a sign-in may say that the password is wrong, in whatever form.
        const bool is_foreign = result.is_page_of_stranger && !may_have_changed;
        // Portal_error::passes_by_itself doesn't rule this code out. A stranger's page thus counts
        // as a trouble that may pass, and not as the refusal its status would suggest.
        const int code =
            is_unreadable || is_foreign ? QNetworkReply::UnknownContentError : result.error;
        QString text = !is_unreadable ? result.service_error().message()
                       : is_web_page  ? NetworkUtility::webPageText
                                      : "The portal's answer is no JSON object.";
        if (is_unreadable && is_unknown)
            text = NetworkUtility::withUnknownOutcome(text);
        throw Job_failure(Portal_error::network_error(code, text),
                          is_unknown ? Job_failure::Cause::outcome_unknown
                                     : Job_failure::Cause::no_answer);
    }
    // Raw data leaves the values empty, so that those of an earlier answer don't outlast it.
    values_.fromVariantMap(wants_json_() ? members : QVariantMap());
}

bool PortalTask::wants_json_() const {
    const QString format = parameters_[KEY_F].toString();
    return format == VAL_JSON || format == VAL_PJSON;
}

// A receiver may delete the task.
void PortalTask::report_progress_(int percentage) {
    if (!reports_transfers_)
        return;
    const QDateTime start = progress_.startTime();
    const qint64 elapsed = start.msecsTo(QDateTime::currentDateTime());
    progress_.setProgressPercentage(percentage);
    // After 2000 ms at 25 percent the end is expected 2000 * 100 / 25 = 8000 ms from the start. At
    // 0 percent there is nothing to divide by, so no time is given.
    progress_.setEstimatedFinishTime(
        elapsed > 9 && percentage > 0 ? start.addMSecs(elapsed * 100 / percentage) : QDateTime());
    // Receivers get a copy, since progress_ itself would go with a task that one of them deletes.
    emit requestProgress(PortalProgressInfo(progress_));
}

} // namespace VorlRuntimeQt
