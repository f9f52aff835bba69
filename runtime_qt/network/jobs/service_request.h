#pragma once

#include "runtime_qt/core/job.h"
#include "runtime_qt/network/messages.h"
#include "runtime_qt/network/upload_response.h"

#include <optional>

class NetworkRetry;

// The steps in which a job talks to a service. Each signs in as needed, holds no thread while it
// waits, ends at once when the job is cancelled, and throws Job_failure for whatever goes wrong.
namespace VorlRuntimeQt {

// A web page came in the place of an answer. That counts as none.
struct Web_page_refused : Job_failure {
    explicit Web_page_refused(const Job_failure& failure) : Job_failure(failure) {}
};

// A service request says what to ask of whom. It is a GET unless said otherwise, and a form POST
// when its query is long or the runtime's POST switch is on.
class Service_request {
public:
    Service_request(const QString& url, const Shared_credentials& credentials);
    // For uploads, and whatever else needs a message of its own making.
    explicit Service_request(const Connect_message& message) : message_(message) {}

    // A plain request with the same credentials, to `path` behind this one's: "/query".
    Service_request below(const QString& path) const;
    // The same to a URL that a reply has named. The credentials stay with this one's origin.
    // What is at another host comes without a sign-in, or a service could have the user do there
    // what an address says.
    Service_request at(const QString& url) const;

    // Appends an item, in plain text. A map or a list goes as its JSON.
    Service_request& add(const QString& key, const QVariant& value);
    // The same for each, in the order of the keys.
    Service_request& add(const QVariantMap& items);

    // The items go as a form POST. It changes something, as does every message that is a POST.
    Service_request& post();
    // A POST that keeps the items added so far in its URL, unless they are too long for that.
    Service_request& post_with_query();
    // The request changes something, and so is sent at most once; see
    // Job_failure::Cause::outcome_unknown.
    Service_request& changes();
    // The same, but whoever repeats it does no harm, and soon learns that the answer was lost.
    Service_request& may_be_repeated();
    // It is a POST that leaves nothing behind which anybody would miss or find twice. So it is
    // repeated like any question.
    Service_request& asks_only();
    // The request is for what only the user is to see. When he signs out, it fails at once. What
    // is made from it does the same.
    Service_request& ends_with_sign_in();
    // A server that is busy, and says for how long, is asked once more after that. So is one that
    // has put off a change. What is made from the request does the same.
    Service_request& waits_if_put_off();
    // While no answer comes, it is tried again so often, after a pause. Never one that changes.
    Service_request& retries(int count, std::chrono::milliseconds pause);
    // The request means no work for the server, whose silence is then given up sooner.
    Service_request& light();
    // The server may stay silent so long, if that is longer than usual.
    Service_request& timeout(std::chrono::milliseconds silence);
    // A reply that is no JSON object is read once more, as `repair` gives it back. Any thread may
    // call that.
    Service_request& repairs(QByteArray (*repair)(QByteArray));
    // A web page fails with Web_page_refused, unless it has `size` bytes: that may be the file
    // itself that was asked for.
    Service_request& refuses_web_page(qint64 size = -1);
    // For an upload in parts; called on the job's thread.
    Service_request& on_upload(std::function<void(const Upload_response&)> report);

    QUrl url() const { return message_.url; }

private:
    friend struct Service_steps;

    // With what goes over to requests that are made from this one.
    Service_request plain_(const QUrl& url, const Shared_credentials& credentials) const;

    Connect_message message_;
    bool posts_items_ = false;
    int retries_ = 0;
    std::chrono::milliseconds retry_pause_{0};
    QByteArray (*repair_)(QByteArray) = nullptr;
    std::optional<qint64> refuses_page_but_of_size_;
    std::function<void(const Upload_response&)> on_upload_;
};

void fail_if_signed_out(const std::stop_token& user);

// Whether the network is to blame, so that `retry` has something to ask for again. It holds back
// what the application would be asked about each time.
bool is_lost(const Job_failure& failure, NetworkRetry& retry);

// The reply's JSON object. An error object fails, and so does whatever is no whole JSON object: an
// empty reply, a login page.
Job<QVariantMap> request_json(Service_request request);
// The same unparsed, for a large reply that `on_pool` then reads in one pass.
Job<QByteArray> request_json_text(Service_request request);
// A reply of any kind, asked for without "f=json". An error object fails.
Job<QByteArray> request_bytes(Service_request request);

// Gives what the job gives, or fails as a request that `ends_with_sign_in`, if `user` has been
// stopped meanwhile: whoever has asked has signed out.
template <class T>
Job<T> for_user(std::stop_token user, Job<T> job) {
    T result = co_await job;
    fail_if_signed_out(user);
    co_return result;
}

// Streams the reply to "<path>.part", behind what an earlier attempt left there, and puts that in
// the place of `path` once it is whole and on disk. So give each thing to download a path of its
// own. It goes out with the credentials' present token. One that breaks off fails with `no_answer`.
Job<> download_file(Service_request request, QString path);

} // namespace VorlRuntimeQt
