/*
 * Sends HTTP requests and turns what comes back into one Http_result for the caller. A transfer
 * enters through the client, which sends it at once or lets it wait until its server has a free
 * place. The reply's signals gather the body, finished_() has it unpacked and checked, and
 * conclude_() follows a redirect by entering anew or hands the result out. Meanwhile a watcher may
 * have the request sent again, or have it repeated by a silent transfer beside this one, and the
 * first whole answer wins. leave_() undoes all of that and gives the place back.
 */
#include "runtime_qt/network/transport/http_client.h"

#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/network_manager.h"
#include "runtime_qt/network/transport/urls.h"
#include "utility_qt/answer_text.h"
#include "utility_qt/gzip_reader.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/picture_utility.h"
#include "utility_qt/secret_utility.h"
#include "utility_qt/sent_secrets.h"
#include "utility_qt/server_doubt.h"
#include "utility_qt/server_pause.h"
#include "utility_qt/server_reach.h"
#include "utility_qt/server_text.h"
#include "utility_qt/single_send.h"

namespace VorlRuntimeQt {
namespace {

// The tenth redirect is still followed, and the eleventh ends the request. The count goes on when
// a transfer starts again from its first request, so a loop ends in that case too.
constexpr int max_redirects = 10;
constexpr int repeats_of_cheap_request = 4; // until its time is over
// Set on a reply before it is aborted for its size, so that result_of_reply() doesn't take this
// for a time-out.
constexpr char too_large_property[] = "tooLarge";

using Vorl_runtimecore::Common::Shared_room;

// In MB, for all replies that are being gathered: a web map can ask hundreds of servers at once.
constinit Shared_room room_for_replies(256);
// The same for what small replies have unpacked to, until their readers are done with it. They wait
// for each other, and then need not fail.
constinit Shared_room room_for_unpacked(NetworkUtility::largestAnswerInMemory >> 20);
constexpr qint64 longest_wait_for_room_ms = 60'000;

constexpr char too_large_text[] = "The reply is too large.";

// Other statuses from 300 on, such as 304, are handed to the caller like a normal answer.
bool is_redirect_status(int status) {
    return status == 301 || status == 302 || status == 303 || status == 307 || status == 308;
}

// Both send() and watch_() use this, so the time allowed for sending fits the body that is sent.
QByteArray repeatable_body_of(const Http_request& request) {
    return request.method == Http_request::Method::post_query ? form_of_query(request.url)
                                                              : request.body;
}

void note_who_answered(const QNetworkReply& reply, const QUrl& asked, const Http_result& result) {
    if (is_redirect_status(result.status)) // the next answer tells
        return;
    ServerReach::learnFrom(reply, asked, result.is_page_of_stranger);
    if (result.is_page_of_stranger && result.status != 404) // there may be no such service
        ServerDoubt::notePage();
    // The order matters: a stranger's page often comes with status 200 and no error, and would
    // otherwise earn trust in the last case. Failures that fit no case change nothing.
    if (result.is_page_of_stranger || NetworkUtility::isOfGateway(result.status) ||
        result.error == QNetworkReply::ConnectionRefusedError)
        ServerDoubt::note(reply, asked);
    else if (result.is_web_page && result.status == 404)
        ServerDoubt::noteMissing(reply, asked);
    else if (result.error == QNetworkReply::NoError)
        ServerDoubt::trust(reply);
}

// Positive if this machine's clock is ahead: with 12:00:00 in the reply and 12:05:00 here it is
// 300. A missing or unreadable date counts as no difference.
std::chrono::seconds clock_lead_of(const QNetworkReply& reply) {
    const QDateTime time = NetworkUtility::timeIn(reply.rawHeader("Date"));
    return std::chrono::seconds(time.isValid() ? time.secsTo(QDateTime::currentDateTimeUtc()) : 0);
}

// What has come of the body is kept, while refuse() throws it away.
void note_cut(Http_result& result) {
    result.complete = false;
    result.error = QNetworkReply::RemoteHostClosedError;
    result.error_text = NetworkUtility::cutShortText;
}

void refuse(Http_result& result, const char* reason) {
    result.body.clear();
    result.complete = false;
    result.error = QNetworkReply::UnknownContentError;
    result.error_text = reason;
}

// The steps that take long for a large body.
struct Body_reading {
    Http_result result;
    // The most bytes that the unpacked body may have.
    qint64 most = 0;
    bool is_packed = false;
    bool looks_for_end = false;
    bool is_picture_whole = false; // as its server says
};

// Needs nothing but its argument, and so can run on the pool as well as in finished_(). Unpacking
// comes first because the search for a missing end has to see the real content. A refused body is
// no longer complete, which skips that search.
Http_result read_body(Body_reading reading) {
    Http_result result = std::move(reading.result);
    if (reading.is_packed) {
        const GzipReader::Outcome outcome = GzipReader::unpack(result.body, reading.most);
        result.is_too_large = outcome == GzipReader::Outcome::TooLarge;
        if (outcome != GzipReader::Outcome::Whole)
            refuse(result, result.is_too_large ? too_large_text : "The reply is damaged.");
    }
    // If the picture was already broken on the server, asking again would bring the same bytes. So
    // its missing end doesn't count as a loss on the way.
    const bool is_as_announced =
        reading.is_picture_whole && PictureUtility::isCutShort(result.body);
    if (result.complete && reading.looks_for_end && !is_as_announced &&
        NetworkUtility::lacksEnd(result.body))
        note_cut(result);
    return result;
}

// Tells whether finished_() may read the body at once, without leaving its thread. For a packed
// body the unpacked size counts: 100 KB that unpack to 5 MB are not soon read.
bool is_soon_read(const Body_reading& reading) {
    constexpr qint64 most = 1 << 20;
    const QByteArray& body = reading.result.body;
    return (reading.is_packed ? GzipReader::unpackedSize(body, most) : body.size()) <= most;
}

// Waits until there is room for the unpacked body, and then reads it on the pool. A body that
// isn't packed already has its full size and needs no such room.
Job<Http_result> read_large_body(Body_reading reading) {
    if (reading.is_packed) {
        const qint64 size =
            co_await on_pool(GzipReader::unpackedSize, reading.result.body, reading.most);
        Shared_room::Part room;
        QElapsedTimer waiting;
        waiting.start();
        // A body over its own limit doesn't wait at all, as it will be refused anyway. Room is
        // counted in whole MB, so 5.5 MB take 5.
        while (size <= reading.most && !waiting.hasExpired(longest_wait_for_room_ms)) {
            room = room_for_unpacked.take(size >> 20);
            if (room)
                break;
            co_await pause_for(std::chrono::milliseconds(50));
        }
        // No room was found in time, or the body is over its limit. A limit of 0 then keeps
        // read_body() from unpacking what has not been counted.
        if (!room)
            reading.most = 0;
        // The result carries the room with it, and the copies of the result share it. It is free
        // again when the last of them is gone.
        reading.result.room = std::make_shared<Shared_room::Part>(std::move(room));
    }
    co_return co_await on_pool(read_body, reading);
}

// `body` is what has been read of it so far.
Http_result result_of_reply(QNetworkReply& reply, QByteArray body) {
    Http_result result;
    result.url = reply.url();
    result.status = NetworkUtility::statusOf(reply);
    result.error = reply.error();
    result.etag = reply.rawHeader("etag");
    result.clock_lead = clock_lead_of(reply);
    result.is_too_large = reply.property(too_large_property).toBool();
    // on_ready_read_() has taken the earlier part, so only the rest is still in the reply. A reply
    // that is closed has nothing to read.
    if (reply.isOpen() && !result.is_too_large)
        result.body = std::move(body += reply.readAll());
    // Qt numbers the errors that stand for a status from 201 on, those of the connection below.
    result.complete = result.error == QNetworkReply::NoError ||
                      (result.status >= 400 && result.error >= QNetworkReply::ContentAccessDenied &&
                       result.error != QNetworkReply::ProtocolFailure);

    // This case has to come first: an abort for size also ends with OperationCanceledError, which
    // is called a time-out below.
    if (result.is_too_large || NetworkUtility::isBodyUnreadable(reply)) {
        result.complete = false;
        result.body.clear();
        result.error = QNetworkReply::UnknownContentError;
        result.error_text = NetworkUtility::isBodyUnreadable(reply)
                                ? NetworkUtility::bodyUnreadableText
                                : too_large_text;
    } else if (NetworkUtility::isCutShort(reply)) {
        note_cut(result);
    } else if (result.error == QNetworkReply::OperationCanceledError) { // only the time-out aborts
        result.error = QNetworkReply::TimeoutError;
        result.error_text = NetworkUtility::isUnsent(reply) ? NetworkUtility::unsentText
                                                            : "The server did not answer in time.";
    } else if (result.error == QNetworkReply::ContentReSendError) {
        // Qt would have sent the request anew after the connection broke, and has no text for it.
        result.error_text = NetworkUtility::cutShortText;
    } else if (result.error != QNetworkReply::NoError) {
        // Qt quotes the URL, token and all.
        const QString harmless = result.url.toString(QUrl::RemoveQuery | QUrl::RemoveUserInfo);
        // The URL is replaced first, while it still stands in the text just as Qt wrote it.
        // Masking could change it, and then it would not be found.
        result.error_text = NetworkUtility::readableText(SecretUtility::masked(
            AnswerText::ofQt(reply).replace(result.url.toString(), harmless)));
        result.error_text += AnswerText::certificateHint(reply);
    }
    result.outcome_unknown = NetworkUtility::isOutcomeUnknown(reply);
    result.certificate_refused =
        reply.error() == QNetworkReply::SslHandshakeFailedError &&
        Identity_manager_impl::instance_impl()->is_asked_about_ssl_errors();
    return result;
}

} // namespace

// The request's own timeout can only lengthen the wait. If the usual time is 60 s, a normal
// request with a timeout of 300 s gets 300 s, and one with 10 s still gets 60 s. A light request
// starts from the shorter of the usual time and its own limit.
std::chrono::milliseconds Http_client::timeout_of_(const Http_request& request) {
    const std::chrono::milliseconds of_test(qEnvironmentVariableIntValue("KARTIX_TEST_TIMEOUT_MS"));
    const auto usual = of_test.count() > 0 ? of_test : timeout_.load();
    return std::max(request.is_light ? std::min<std::chrono::milliseconds>(
                                           usual, StalledAnswer::lightFailureAfter)
                                     : usual,
                    request.timeout);
}

QNetworkReply* Http_client::send(const Http_request& request) {
    QNetworkRequest sent(NetworkUtility::withoutDevice(request.url));
    // Qt takes the milliseconds as an int, so a longer time is cut to the largest one instead of
    // overflowing.
    sent.setTransferTimeout(
        static_cast<int>(std::min<qint64>(timeout_of_(request).count(), INT_MAX)));
    sent.setRawHeader("User-Agent", Network_manager::s_user_agent_string.toUtf8());
    if (!request.referer.isEmpty())
        sent.setRawHeader("Referer", request.referer.simplified().toUtf8());
    // A start of 0 asks for everything as a range, and a negative one sends no such header.
    // If-Range goes along only when a part is already there, from 1 on.
    if (request.range_start >= 0)
        sent.setRawHeader("Range", "bytes=" + QByteArray::number(request.range_start) + '-');
    // With this header set, Qt leaves the inflating to us.
    sent.setRawHeader("Accept-Encoding", request.uncompressed ? "identity" : "gzip");
    if (!request.if_range.isEmpty() && request.range_start > 0)
        sent.setRawHeader("If-Range", request.if_range);
    // A request that has left its home goes without the account, and so also through another
    // manager than the account's. prepare() stores the credentials in `sent`, so it has to come
    // before the sending.
    QNetworkAccessManager& manager = access_managers_.prepare(
        sent, request.is_at_home() ? request.credentials : Shared_credentials());

    if (!request.content_type.isEmpty())
        sent.setHeader(QNetworkRequest::ContentTypeHeader, request.content_type.simplified());
    else if (request.method != Http_request::Method::get)
        sent.setHeader(QNetworkRequest::ContentTypeHeader, "application/x-www-form-urlencoded");

    // This has to see the request before the query is taken off its URL further down.
    SentSecrets::note(sent, request.body);
    if (request.credentials)
        SentSecrets::note(request.credentials->password());
    // Qt may by itself send a GET again when a kept connection breaks. A GET that changes
    // something must not go out twice, and so takes the other way.
    if (request.method == Http_request::Method::get) {
        return request.changes ? NetworkUtility::sendOnce(manager, sent, "GET", QByteArray())
                               : manager.get(sent);
    }
    if (request.method == Http_request::Method::post && request.is_changing()) {
        // A body that has to be opened is opened anew for each sending.
        return request.open_body
                   ? NetworkUtility::sendOnce(manager, sent, "POST", request.open_body())
                   : NetworkUtility::sendOnce(manager, sent, "POST", request.body,
                                              request.may_be_repeated);
    }
    const QByteArray body = repeatable_body_of(request);
    // The query now travels as the body, and the URL must not show it a second time.
    if (request.method == Http_request::Method::post_query)
        sent.setUrl(request.url.adjusted(QUrl::RemoveQuery));
    if (request.changes)
        return NetworkUtility::sendOnce(manager, sent, "POST", body);
    // The time-out also runs while the body is going out, so a large one gets the time that a slow
    // line needs for it.
    const qint64 time_on_line = StalledAnswer::timeOnLine(body.size()).count();
    sent.setTransferTimeout(
        static_cast<int>(std::min<qint64>(sent.transferTimeout() + time_on_line, INT_MAX)));
    return manager.post(sent, body);
}

// Sends the transfer, or puts it last in its server's queue. The queue holds a plain pointer, so a
// transfer has to leave before it is destroyed, which its destructor sees to.
void Http_client::admit_(Http_transfer& transfer) {
    transfer.server_ = server_of(transfer.request_.url);
    Server& server = servers_[*transfer.server_];
    if (server.running < transfers_per_server) {
        ++server.running;
        transfer.send_();
    } else {
        server.waiting.push_back(&transfer);
    }
}

// Gives back what admit_() gave. If others wait, the place passes straight to the first of them
// and the count stays as it is; otherwise the count falls by one. A transfer that was still
// waiting held no place and is just taken from the queue. Once the client is closed, nobody moves
// up.
void Http_client::dismiss_(Http_transfer& transfer, bool was_running) {
    // Emptying server_ makes a second leave_() harmless, since that calls this only while a server
    // is set.
    const auto found = servers_.find(*std::exchange(transfer.server_, std::nullopt));
    Server& server = found->second;
    if (!was_running) {
        std::erase(server.waiting, &transfer);
    } else if (server.waiting.empty() || closed_) {
        --server.running;
    } else {
        server.waiting.front()->send_();
        server.waiting.pop_front();
    }
    if (server.running == 0 && server.waiting.empty())
        servers_.erase(found);
}

// A stranger's page with status 200 is lost, by is_lost(), but not unanswered by that alone; from
// 400 on it is both. A refused certificate is lost, too, yet never unanswered.
bool Http_result::is_unanswered() const {
    // A file that is not on the device will not come by itself.
    return ((!complete && !is_too_large) || NetworkUtility::passesByItself(status) ||
            (is_page_of_stranger && status >= 400)) &&
           !certificate_refused && !url.isLocalFile();
}

bool Http_result::is_lost() const {
    return certificate_refused || is_unanswered() || is_page_of_stranger ||
           NetworkUtility::isNoAnswer(status, body);
}

// A page may be how a service refuses a password.
ServiceError Http_result::service_error() const {
    // An incomplete answer gets no explanation from its status, so its error text becomes the
    // message.
    const QString reason = complete ? AnswerText::whyNone(url, status, false) : QString();
    if (outcome_unknown)
        return {error, NetworkUtility::withUnknownOutcome(reason), error_text};
    return {error, reason.isEmpty() ? error_text : reason, error_text};
}

Http_transfer::Http_transfer(Http_client& client, Http_request request, On_finished on_finished,
                             On_bytes on_bytes)
    : Http_transfer(client, std::move(request), std::move(on_finished), std::move(on_bytes),
                    nullptr) {}

// `silent` is the transfer that this one runs beside, and null for one that a caller starts. That
// transfer owns this one and so outlives it. asked_ and was_changing_ keep what the first request
// was, as request_ is replaced at each redirect.
Http_transfer::Http_transfer(Http_client& client, Http_request request, On_finished on_finished,
                             On_bytes on_bytes, Http_transfer* silent)
    : client_(client), request_(std::move(request)), on_finished_(std::move(on_finished)),
      on_bytes_(std::move(on_bytes)), was_changing_(request_.is_changing()), asked_(request_.url),
      silent_(silent) {
    // Pieces are handed on as they arrive, before anything here could unpack them.
    request_.uncompressed |= bool(on_bytes_);
    QObject::connect(&stalled_, &StalledAnswer::connectionLost, [this] { on_connection_lost_(); });
    QObject::connect(&stalled_, &StalledAnswer::repeatWanted, [this] { send_beside_(); });
    // This may send at once, and so comes after everything else is set up.
    enter_();
}

// on_finished_ is emptied when the result is handed out. If it is still there, nobody has learned
// how the change ended.
Http_transfer::~Http_transfer() {
    if (on_finished_ && request_.is_changing())
        qWarning().noquote() << "A request that changes something was given up, and may be lost:"
                             << request_.url.toDisplayString(QUrl::RemoveQuery |
                                                             QUrl::RemoveUserInfo);
    leave_();
}

void Http_transfer::enter_() {
    // A silent transfer doesn't queue, as the one it helps already holds a place. Its server_
    // stays empty, so it gives none back either.
    silent_ ? send_() : client_.admit_(*this);
}

// Runs for the first sending, for each redirect and for each new attempt, and so resets whatever
// belongs to a single reply.
void Http_transfer::send_() {
    reply_ = client_.send(request_);
    failure_.reset();
    has_begun_ = has_bytes_ = false;
    if (!request_.is_changing())
        watch_();
    gathered_.clear();
    memory_.clear();
    NetworkUtility::watchLength(reply_);
    AnswerText::watchCertificate(reply_);
    // Qt stops reading from the server when this buffer is full. So on_ready_read_() has to empty
    // it each time, even of bytes that nobody wants.
    reply_->setReadBufferSize(NetworkUtility::replyBufferBytes);
    // The connections are kept so that disconnect_reply_() can cut them. That the list is empty
    // also tells send_beside_() that this reply is no longer listened to.
    const auto listen = [this](auto signal, auto slot) {
        connections_.push_back(QObject::connect(reply_, signal, slot));
    };
    listen(&QNetworkReply::finished, [this] { finished_(); });
    listen(&QNetworkReply::metaDataChanged, [this] { on_sign_of_life_(); });
    listen(&QNetworkReply::downloadProgress, [this](qint64 received) { on_progress_(received); });
    // Whoever decides on a certificate may take his time.
    listen(&QNetworkReply::sslErrors, [this] {
        if (!request_.is_changing())
            stalled_.restart();
    });
    if (request_.on_upload_progress) {
        listen(&QNetworkReply::uploadProgress,
               [report = request_.on_upload_progress](qint64 sent, qint64 total) {
                   if (total > 0) // Qt ends with 0 of 0
                       report(sent, total);
               });
    }
    listen(&QNetworkReply::readyRead, [this] { on_ready_read_(); });
}

// A server may need long for long work, and so it is asked again only if it may not have heard.
void Http_transfer::watch_() {
    const bool is_long_work = request_.timeout.count() > 0;
    StalledAnswer::Request watched;
    watched.isCheap = request_.is_cheap || request_.is_light;
    watched.isLight = request_.is_light;
    watched.wasConnectionIdle =
        client_.access_managers_.idleness(*reply_->manager(), request_.url) >=
        StalledAnswer::longestIdleness;
    // Such a request keeps its earlier repeats running while a new one starts; send_beside_()
    // drops those of the others.
    watched.keepsRepeats = !watched.isCheap && !is_long_work && !on_bytes_;
    if (watched.isCheap)
        watched.repeats = repeats_of_cheap_request;
    // A request that began as a change is not repeated even after a redirect has made a GET of it.
    // A silent transfer gets no repeats, or they would multiply. Long work is repeated only if it
    // went out on a connection that had been idle and may be dead.
    if (was_changing_ || silent_ || (is_long_work && !watched.wasConnectionIdle))
        watched.repeats = 0;
    watched.wasLedElsewhere = first_.has_value();
    watched.timeOnLine = StalledAnswer::timeOnLine(repeatable_body_of(request_).size());
    stalled_.watch(*reply_, watched);
}

void Http_transfer::on_ready_read_() {
    if (is_redirect_status(NetworkUtility::statusOf(*reply_)) ||
        reply_->property(too_large_property).toBool()) {
        reply_->readAll(); // a full buffer would stall the redirection
    } else if (on_bytes_) {
        has_bytes_ = true;
        const On_bytes take = on_bytes_; // the transfer may go meanwhile
        // The size includes what Qt still holds, so the limit is checked before those bytes are
        // added.
        take(*reply_);
    } else if (const qint64 size = gathered_.size() + reply_->bytesAvailable();
               size > request_.max_reply_bytes || !has_memory_for_(size)) {
        // The memory is given back at once, for the other replies that are being gathered.
        gathered_ = {};
        memory_.clear();
        reply_->setProperty(too_large_property, true);
        // abort() emits finished() at once, and that would end the transfer in the middle of this
        // slot. So it has to wait for the event loop.
        QMetaObject::invokeMethod(reply_, &QNetworkReply::abort, Qt::QueuedConnection);
    } else {
        gathered_ += reply_->readAll();
        if (!std::exchange(has_bytes_, true)) // Qt tells no progress in the first moments
            on_sign_of_life_();
    }
}

// Takes one part for each full MB beyond those already held: a reply below 1 MB takes none, and
// one of 3.5 MB holds three. After a failure the caller gives them all back.
bool Http_transfer::has_memory_for_(qint64 bytes) {
    while (bytes >> 20 > std::ssize(memory_)) {
        auto part = room_for_replies.take(1);
        if (!part)
            return false;
        memory_.push_back(std::move(part));
    }
    return true;
}

void Http_transfer::on_sign_of_life_() {
    if (!std::exchange(has_begun_, true))
        since_begun_.start();
    // The server is answering this transfer itself, so its repeats are no longer needed.
    besides_.clear();
    if (!request_.is_changing())
        has_bytes_ ? stalled_.heardBody() : stalled_.heard();
    // The transfer that this one runs beside learns that the repeat is getting a body.
    if (silent_ && has_bytes_)
        silent_->stalled_.heardBodyOfRepeat();
}

// Its answer has stopped in the middle.
bool Http_transfer::is_stuck_() const {
    return has_bytes_ && stalled_.isSilent();
}

// A repeat counts only while its answer is coming. One that has heard nothing yet, or has stopped
// in the middle, does not.
bool Http_transfer::is_repeat_answered_() const {
    return std::ranges::any_of(besides_, [](const auto& beside) {
        return beside->reply_ && beside->has_begun_ && !beside->is_stuck_();
    });
}

// A server that sends a byte now and then is never silent. What is soon said may take as long as a
// poor line needs for it, and no longer.
void Http_transfer::on_progress_(qint64 received) {
    if (reply_->isFinished()) // Qt tells of that too, also after a failure
        return;
    has_bytes_ |= received > 0;
    on_sign_of_life_();
    constexpr std::chrono::milliseconds time_of_byte(10);
    const std::chrono::milliseconds silence = Http_client::timeout_of_(request_);
    // With a silence of 20 s, 1,000 bytes allow 30 s since the first sign of life. 100,000 bytes
    // would allow 1,020 s, but ten times the silence, 200 s, is the most.
    const auto allowed =
        std::min<std::chrono::milliseconds>(silence + received * time_of_byte, 10 * silence);
    if (request_.is_light && since_begun_.hasExpired(allowed.count()))
        QMetaObject::invokeMethod(reply_, &QNetworkReply::abort, Qt::QueuedConnection);
}

void Http_transfer::on_connection_lost_() {
    if (has_bytes_ && on_bytes_) // they cannot be taken back
        return reply_->abort();
    besides_.clear();
    drop_reply_();
    // The redirect to another server may have been what led astray, so the new attempt starts
    // where the first one did.
    if (first_)
        request_ = *std::exchange(first_, {});
    // The transfer still has its place, so it doesn't queue again as it would by enter_().
    send_();
}

// What the server may be working on goes on; an answer that has stopped in the middle does not.
void Http_transfer::send_beside_() {
    // conclude_() has put a failure aside in the hope of a repeat. While one is still answering,
    // the wait goes on; otherwise that failure is the result.
    if (failure_) {
        if (is_repeat_answered_())
            return;
        Http_result result = std::move(*failure_); // the repeat has stopped in the middle, too
        // The repeats and the place go first. The caller's function comes last, as it may destroy
        // this transfer.
        leave_();
        return std::exchange(on_finished_, {})(std::move(result));
    }
    // True if the request was sent on to another server that has said nothing so far. The repeat
    // then asks the first server again.
    const bool is_astray = first_ && !has_begun_; // perhaps at the page of a hotel
    const bool is_long_work = request_.timeout.count() > 0;
    if ((has_bytes_ && on_bytes_) || (is_long_work && has_begun_))
        return;
    // Without this the repeat could get the same manager, and with it the same dead connection.
    // prepare() passes over a retired one.
    if (reply_)
        client_.access_managers_.retire(*reply_->manager());
    for (const auto& silent : besides_) {
        if (silent->reply_)
            client_.access_managers_.retire(*silent->reply_->manager());
    }
    const bool is_cheap = request_.is_cheap || request_.is_light;
    // A cheap, astray or streamed request keeps no earlier repeat. For others, a repeat goes on as
    // long as its body has not begun; one that has begun and led here has stopped.
    std::erase_if(besides_, [&](const auto& silent) {
        return is_cheap || is_astray || on_bytes_ || !silent->reply_ || silent->has_bytes_;
    });
    // The repeat starts where the redirects have led and doesn't know of them, so its result has
    // to be told. One that starts from the first request counts its own.
    const bool was_redirected = redirect_count_ > 0 && !is_astray;
    const auto on_finished = [this, was_redirected](Http_result result) {
        // While this transfer still listens to its own reply, a repeat's failure decides nothing.
        // Once that reply is ignored, the repeat was the last hope and its failure is the result.
        if (!result.complete && !connections_.empty())
            return; // there will be another one
        if (result.complete)
            stalled_.noteLoss();
        result.redirected |= was_redirected;
        // This destroys the very repeat that is calling. The function itself lives on, because
        // conclude_() has moved it out of that repeat.
        leave_();
        std::exchange(on_finished_, {})(std::move(result));
    };
    // Once it has handed something on, only it has the rest.
    const auto on_bytes = [this](QNetworkReply& reply) {
        // From here on the repeat alone serves the caller, who would otherwise get the same bytes
        // from two replies.
        ignore_reply_();
        const On_bytes take = on_bytes_;
        take(reply);
    };
    besides_.emplace_back(new Http_transfer(client_, is_astray ? *first_ : request_, on_finished,
                                            on_bytes_ ? On_bytes(on_bytes) : On_bytes(), this));
}

// The reply itself runs on, unheard, until drop_reply_() ends it.
void Http_transfer::ignore_reply_() {
    stalled_.stop();
    disconnect_reply_();
}

void Http_transfer::disconnect_reply_() {
    for (const QMetaObject::Connection& connection : std::exchange(connections_, {}))
        QObject::disconnect(connection);
}

void Http_transfer::drop_reply_() {
    // The signals have to be cut before the abort, whose finished() would otherwise run
    // finished_() for a reply that nobody wants.
    ignore_reply_();
    QNetworkReply* const reply = std::exchange(reply_, nullptr);
    if (!reply->isFinished())
        reply->abort();
    // This can run inside one of the reply's own signals, where deleting it at once would crash.
    reply->deleteLater();
}

// May run more than once: after the first time there is nothing left to drop or give back. Whether
// a reply existed is noted first, since drop_reply_() clears it and dismiss_() has to know.
// dismiss_() comes last, as it may send the next transfer.
void Http_transfer::leave_() {
    reading_.drop_all();
    besides_.clear();
    const bool was_running = reply_;
    if (was_running)
        drop_reply_();
    if (server_)
        client_.dismiss_(*this, was_running);
}

void Http_transfer::finished_() {
    ServerPause::learnFrom(*reply_);
    gathered_.squeeze(); // Qt reads the shortest into 32 KB, and thousands of tiles may wait
    Body_reading reading;
    // The bytes move into the result, and only then are the shared parts given back.
    reading.result = result_of_reply(*reply_, std::exchange(gathered_, {}));
    memory_.clear();
    if (reading.result.error == QNetworkReply::TimeoutError) // kept connections may be as dead
        client_.access_managers_.retire(*reply_->manager());
    reading.most = request_.max_reply_bytes;
    reading.is_packed = reading.result.complete && !reading.result.body.isEmpty() &&
                        reply_->rawHeader("Content-Encoding").toLower() == "gzip";
    // The reader of an answer to a change sees for himself whether it is whole.
    reading.looks_for_end =
        reply_->error() == QNetworkReply::NoError && !on_bytes_ && !request_.is_changing();
    reading.is_picture_whole = !request_.is_to_be_drawn && reply_->hasRawHeader("Content-Length");
    // A small body is concluded within this call. A large one leaves reply_ in place until
    // conclude_(), which still reads its headers.
    if (is_soon_read(reading))
        return conclude_(read_body(std::move(reading)));
    // The answer is here, and the time that the reading takes must not look like a silent server.
    stalled_.stop();
    // Made beforehand, because `reading` is moved away below. It is what the caller gets if the
    // reading itself fails.
    Http_result unread = reading.result;
    refuse(unread, too_large_text);
    reading_.start(
        read_large_body(std::move(reading)), [this](const Http_result& read) { conclude_(read); },
        [this, unread](const ServiceError&) { conclude_(unread); }); // there is no memory
}

void Http_transfer::conclude_(Http_result result) {
    if (!result.complete && is_repeat_answered_()) { // that one may have the whole answer
        failure_ = std::move(result);
        // Only the signals are cut. The transfer keeps its place until a repeat ends, or until
        // send_beside_() gives the failure out.
        return disconnect_reply_();
    }
    result.is_web_page = NetworkUtility::isUnaskedWebPage(*reply_, asked_, {}, result.body);
    // It is not tried again whether an account is refused: too many wrong passwords lock it.
    const bool is_account_refused = result.status == 401 && request_.credentials &&
                                    request_.credentials.values().has_account() &&
                                    reply_->hasRawHeader("WWW-Authenticate");
    const bool may_be_missing = request_.may_be_missing && result.status == 404 &&
                                !ServerDoubt::isMissingForStranger(*reply_, asked_);
    result.is_page_of_stranger = result.is_web_page && !is_account_refused &&
                                 NetworkUtility::isPageOfStranger(*reply_, may_be_missing);
    note_who_answered(*reply_, asked_, result);
    // This is the last use of the reply, which leave_() lets go.
    const QUrl target = reply_->attribute(QNetworkRequest::RedirectionTargetAttribute).toUrl();
    // The place is given back before a redirect is followed, since the next request may belong to
    // another server's queue.
    leave_();

    if (is_redirect_status(result.status)) {
        std::optional<Http_request> next;
        if (!target.isEmpty())
            next = request_.redirected(result.status, target);
        if (next && ++redirect_count_ <= max_redirects) {
            // Only the first step to another host or port is remembered, with the request that
            // came before it. A redirect within the same server keeps nothing.
            if (!was_changing_ && !silent_ && !first_ &&
                next->url.authority() != request_.url.authority())
                first_ = request_;
            request_ = std::move(*next);
            enter_();
            return;
        }
        result.body.clear();
        result.complete = false;
        result.error =
            next ? QNetworkReply::TooManyRedirectsError : QNetworkReply::InsecureRedirectError;
        result.error_text = next ? QString("The request was redirected too many times.")
                                 : QString("The request was redirected to where it must not go.") +
                                       AnswerText::signInHint;
    }
    // The page to which a finished request points may fail after the change was made.
    if (request_.is_changing() ? NetworkUtility::isOutcomeUnknown(result.status)
                               : was_changing_ && result.error != QNetworkReply::NoError)
        result.outcome_unknown = true;
    result.redirected = redirect_count_ > 0;
    // Emptying on_finished_ marks the request as done for the destructor. Nothing may follow this
    // call, as the caller may destroy the transfer in it.
    std::exchange(on_finished_, {})(std::move(result));
}

} // namespace VorlRuntimeQt
