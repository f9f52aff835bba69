#pragma once

#include "core/common/shared_room.h"
#include "runtime_qt/core/job_runner.h"
#include "runtime_qt/core/service_error.h"
#include "runtime_qt/network/transport/access_managers.h"
#include "runtime_qt/network/transport/http_request.h"
#include "utility_qt/stalled_answer.h"

#include <QElapsedTimer>
#include <QNetworkReply>

#include <atomic>
#include <chrono>
#include <deque>
#include <functional>
#include <map>
#include <vector>

namespace VorlRuntimeQt {

class Http_transfer;

// An Http_client sends requests with the runtime's proxy, user agent and time-out. It
// answers HTTP challenges and puts certificate errors to the identity manager.
//
// Belongs to the thread that made it, and must outlive its transfers.
class Http_client {
public:
    // As many as Qt opens connections to one server. Further transfers wait here and not in Qt,
    // where their time-out would run before they have been sent.
    static constexpr int transfers_per_server = 6;

    // How long a server may stay silent, for the requests sent from now on by any client. Tests
    // that reach a plugin through QML alone set KARTIX_TEST_TIMEOUT_MS in the environment instead.
    static void set_timeout(std::chrono::milliseconds timeout) { timeout_ = timeout; }

    // Sends at once and follows no redirect. The reply is the caller's, and dies with the client.
    // A request that changes something is sent at most once.
    QNetworkReply* send(const Http_request& request);

    // Starts no more of the waiting transfers: for an owner that is about to delete them all.
    void close() { closed_ = true; }

private:
    friend Http_transfer;

    struct Server {
        int running = 0;
        std::deque<Http_transfer*> waiting;
    };

    static std::chrono::milliseconds timeout_of_(const Http_request& request);
    void admit_(Http_transfer& transfer);
    void dismiss_(Http_transfer& transfer, bool was_running);

    static inline std::atomic<std::chrono::milliseconds> timeout_{StalledAnswer::failureAfter};

    Access_managers access_managers_;
    std::map<QString, Server> servers_;
    bool closed_ = false;
};

struct Http_result {
    QUrl url;       // that answered, after the redirects
    int status = 0; // 0 when no HTTP answer came
    bool redirected = false;
    QByteArray body;
    // The room that a large body takes of what all have together. Keep it as long as the body.
    std::shared_ptr<const void> room;
    QByteArray etag;
    // How far this machine's clock is ahead of the server's; 0 if that told no time. Add it to the
    // times that the server names.
    std::chrono::seconds clock_lead{0};
    QNetworkReply::NetworkError error = QNetworkReply::NoError; // also set for an error status
    QString error_text;                                         // holds no secret
    bool complete = false; // the whole body has arrived, whatever the status
    bool is_too_large = false;
    // Whether `body` is a web page in the place of what was asked for; see NetworkUtility.
    bool is_web_page = false;
    bool is_page_of_stranger = false; // likewise
    bool outcome_unknown = false; // of a request that changes something: never repeat it unasked
    // The application was asked about the server's certificate. It is not to be asked without end,
    // but in another network the server may have another one.
    bool certificate_refused = false;

    // Whether there is no answer from the service for a reason that passes by itself, so that the
    // request may be repeated. See NetworkUtility::passesByItself.
    bool is_unanswered() const;
    // Whether the same holds for what was to bring a picture or data, and is in `body`. A page to
    // sign in, an empty answer, and an error object that says so count as none too.
    bool is_lost() const;
    // Its message is for people, and its details are Qt's text.
    ServiceError service_error() const;
};

// One request on its way, through redirects, to exactly one result. Deleting it gives it up. If it
// changes nothing, it is sent again when StalledAnswer says so.
class Http_transfer {
public:
    // Called later, from the event loop. It may delete the transfer.
    using On_finished = std::function<void(Http_result)>;
    // Takes the body as it arrives, by reading the reply. It may delete the transfer too.
    using On_bytes = std::function<void(QNetworkReply&)>;

    Http_transfer(Http_client& client, Http_request request, On_finished on_finished,
                  On_bytes on_bytes = {});
    ~Http_transfer();
    Q_DISABLE_COPY_MOVE(Http_transfer)

private:
    friend Http_client;

    // Beside a silent one, if there is one: it waits for no place then.
    Http_transfer(Http_client& client, Http_request request, On_finished on_finished,
                  On_bytes on_bytes, Http_transfer* silent);
    void enter_();
    void send_();
    void watch_();
    void send_beside_();
    void on_ready_read_();
    bool has_memory_for_(qint64 bytes);
    void on_sign_of_life_();
    bool is_stuck_() const;
    bool is_repeat_answered_() const;
    void on_progress_(qint64 received);
    void on_connection_lost_();
    void finished_();
    void conclude_(Http_result result);
    void disconnect_reply_();
    void ignore_reply_();
    void drop_reply_();
    void leave_();

    Http_client& client_;
    Http_request request_;
    On_finished on_finished_;
    On_bytes on_bytes_;
    const bool was_changing_;       // before any redirect
    const QUrl asked_;              // likewise
    std::optional<QString> server_; // while it waits or runs there
    QNetworkReply* reply_ = nullptr;
    std::vector<QMetaObject::Connection> connections_;
    QByteArray gathered_; // the body so far, unless `on_bytes_` takes it
    std::vector<Vorl_runtimecore::Common::Shared_room::Part> memory_; // for all but its first MB
    int redirect_count_ = 0;
    std::optional<Http_request> first_; // before a redirect to another server

    Http_transfer* const silent_;
    std::vector<std::unique_ptr<Http_transfer>> besides_; // the same request on newer connections
    std::optional<Http_result> failure_; // of the reply, while one of those is being answered
    StalledAnswer stalled_;
    QElapsedTimer since_begun_; // to be answered
    bool has_begun_ = false;    // the reply
    bool has_bytes_ = false;    // of its body
    Job_runner reading_{&stalled_};
};

} // namespace VorlRuntimeQt
