#include "runtime_qt/network/transport/http_client.h"

#include "runtime_qt/core/kartix_runtime_impl.h"
#include "runtime_qt/network/transport/urls.h"
#include "utility_qt/gzip_reader.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/secret_utility.h"
#include "utility_qt/single_send.h"

namespace VorlRuntimeQt {
namespace {

constexpr int max_redirects = 10;
constexpr char too_large_property[] = "tooLarge";

constexpr qint64 streamed_buffer_bytes = 4 << 20;

int http_status_of(const QNetworkReply& reply) {
    return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
}

bool is_redirect_status(int status) {
    return status == 301 || status == 302 || status == 303 || status == 307 || status == 308;
}

// It is measured first, so that a small reply which stands for gigabytes takes no memory.
void unpack_body(Http_result& result, qint64 most) {
    const QByteArray packed = std::exchange(result.body, {});
    qint64 size = 0;
    GzipReader measuring;
    measuring.read(packed, [&](const QByteArray& piece) { return (size += piece.size()) <= most; });
    if (measuring.isComplete() && size <= most) {
        result.body.reserve(static_cast<int>(size));
        GzipReader().read(packed, [&](const QByteArray& piece) {
            return !result.body.append(piece.constData(), piece.size()).isNull();
        });
        return;
    }
    result.complete = false;
    result.error = QNetworkReply::UnknownContentError;
    result.error_text = size > most ? "The reply is too large." : "The reply is damaged.";
}

Http_result result_of_reply(QNetworkReply& reply) {
    Http_result result;
    result.url = reply.url();
    result.status = http_status_of(reply);
    result.error = reply.error();
    result.etag = reply.rawHeader("etag");
    const bool is_too_large = reply.property(too_large_property).toBool();
    if (reply.isOpen() && !is_too_large)
        result.body = reply.readAll();
    // Qt numbers the errors that stand for a status from 201 on, those of the connection below.
    result.complete = result.error == QNetworkReply::NoError ||
                      (result.status >= 400 && result.error >= QNetworkReply::ContentAccessDenied &&
                       result.error != QNetworkReply::ProtocolFailure);

    if (is_too_large || NetworkUtility::isBodyUnreadable(reply)) {
        result.complete = false;
        result.body.clear();
        result.error = QNetworkReply::UnknownContentError;
        result.error_text = NetworkUtility::isBodyUnreadable(reply)
                                ? NetworkUtility::bodyUnreadableText
                                : "The reply is too large.";
    } else if (NetworkUtility::isCutShort(reply)) {
        result.complete = false;
        result.error = QNetworkReply::RemoteHostClosedError;
        result.error_text = NetworkUtility::cutShortText;
    } else if (result.error == QNetworkReply::OperationCanceledError) { // only the time-out aborts
        result.error = QNetworkReply::TimeoutError;
        result.error_text = QStringLiteral("The server did not answer in time.");
    } else if (result.error != QNetworkReply::NoError) {
        // Qt quotes the URL, token and all.
        const QString harmless = result.url.toString(QUrl::RemoveQuery | QUrl::RemoveUserInfo);
        result.error_text =
            SecretUtility::masked(reply.errorString().replace(result.url.toString(), harmless));
    }
    result.outcome_unknown = NetworkUtility::isOutcomeUnknown(reply);
    return result;
}

} // namespace

QString Http_client::user_agent() {
    return QStringLiteral("Kartix.Runtime.Qt.") + runtime_version;
}

QNetworkReply* Http_client::send(const Http_request& request) {
    static const QByteArray agent = user_agent().toUtf8();
    QNetworkRequest sent(request.url);
    const std::chrono::milliseconds of_test(qEnvironmentVariableIntValue("KARTIX_TEST_TIMEOUT_MS"));
    const auto timeout = std::max(of_test.count() > 0 ? of_test : timeout_.load(), request.timeout);
    sent.setTransferTimeout(static_cast<int>(std::min<qint64>(timeout.count(), INT_MAX)));
    sent.setRawHeader("User-Agent", agent);
    if (!request.referer.isEmpty())
        sent.setRawHeader("Referer", request.referer.simplified().toUtf8());
    if (request.range_start >= 0)
        sent.setRawHeader("Range", "bytes=" + QByteArray::number(request.range_start) + '-');
    // With this header set, Qt leaves the inflating to us.
    sent.setRawHeader("Accept-Encoding", request.uncompressed ? "identity" : "gzip");
    if (!request.if_range.isEmpty() && request.range_start > 0)
        sent.setRawHeader("If-Range", request.if_range);
    QNetworkAccessManager& manager = access_managers_.prepare(
        sent, request.is_at_home() ? request.credentials : Shared_credentials());

    if (!request.content_type.isEmpty())
        sent.setHeader(QNetworkRequest::ContentTypeHeader, request.content_type.simplified());
    else if (request.method != Http_request::Method::get)
        sent.setHeader(QNetworkRequest::ContentTypeHeader, "application/x-www-form-urlencoded");

    if (request.method == Http_request::Method::get) {
        return request.changes ? NetworkUtility::sendOnce(manager, sent, "GET", QByteArray())
                               : manager.get(sent);
    }
    if (request.method == Http_request::Method::post) {
        return request.open_body
                   ? NetworkUtility::sendOnce(manager, sent, "POST", request.open_body())
                   : NetworkUtility::sendOnce(manager, sent, "POST", request.body);
    }
    sent.setUrl(request.url.adjusted(QUrl::RemoveQuery));
    const QByteArray form = form_of_query(request.url);
    return request.changes ? NetworkUtility::sendOnce(manager, sent, "POST", form)
                           : manager.post(sent, form);
}

void Http_client::admit_(Http_transfer& transfer) {
    const QUrl& url = transfer.request_.url;
    transfer.server_ = url.scheme() + u':' + url.host() + u':' + QString::number(url.port());
    Server& server = servers_[*transfer.server_];
    if (server.running < transfers_per_server) {
        ++server.running;
        transfer.send_();
    } else {
        server.waiting.push_back(&transfer);
    }
}

void Http_client::dismiss_(Http_transfer& transfer, bool was_running) {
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

ServiceError Http_result::service_error() const {
    return {error, outcome_unknown ? NetworkUtility::outcomeUnknownText : error_text, error_text};
}

Http_transfer::Http_transfer(Http_client& client, Http_request request, On_finished on_finished,
                             On_bytes on_bytes)
    : client_(client), request_(std::move(request)), on_finished_(std::move(on_finished)),
      on_bytes_(std::move(on_bytes)), was_changing_(request_.is_changing()) {
    request_.uncompressed |= bool(on_bytes_);
    client_.admit_(*this);
}

Http_transfer::~Http_transfer() {
    leave_();
}

void Http_transfer::send_() {
    reply_ = client_.send(request_);
    NetworkUtility::watchLength(reply_);
    if (on_bytes_) // or what a slow disk has not taken yet piles up in memory
        reply_->setReadBufferSize(streamed_buffer_bytes);
    const auto listen = [this](auto signal, auto slot) {
        connections_.push_back(QObject::connect(reply_, signal, slot));
    };
    listen(&QNetworkReply::finished, [this] { finished_(); });
    if (request_.on_upload_progress) {
        listen(&QNetworkReply::uploadProgress,
               [report = request_.on_upload_progress](qint64 sent, qint64 total) {
                   if (total > 0) // Qt ends with 0 of 0
                       report(sent, total);
               });
    }
    listen(&QNetworkReply::readyRead,
           [reply = reply_, take = on_bytes_, most = request_.max_reply_bytes] {
               if (reply->bytesAvailable() > most) {
                   reply->setProperty(too_large_property, true);
                   QMetaObject::invokeMethod(reply, &QNetworkReply::abort, Qt::QueuedConnection);
               } else if (take && !is_redirect_status(http_status_of(*reply))) {
                   take(*reply);
               } else if (take) {
                   reply->readAll(); // a full buffer would stall the redirection
               }
           });
}

void Http_transfer::leave_() {
    if (!server_)
        return;
    QNetworkReply* const reply = std::exchange(reply_, nullptr);
    if (reply) {
        for (const QMetaObject::Connection& connection : std::exchange(connections_, {}))
            QObject::disconnect(connection);
        if (!reply->isFinished())
            reply->abort();
        reply->deleteLater();
    }
    client_.dismiss_(*this, reply != nullptr);
}

void Http_transfer::finished_() {
    Http_result result = result_of_reply(*reply_);
    if (result.complete && !result.body.isEmpty() &&
        reply_->rawHeader("Content-Encoding").toLower() == "gzip")
        unpack_body(result, request_.max_reply_bytes);
    const QUrl target = reply_->attribute(QNetworkRequest::RedirectionTargetAttribute).toUrl();
    leave_();

    if (is_redirect_status(result.status)) {
        std::optional<Http_request> next;
        if (!target.isEmpty())
            next = request_.redirected(result.status, target);
        if (next && ++redirect_count_ <= max_redirects) {
            request_ = std::move(*next);
            client_.admit_(*this);
            return;
        }
        result.body.clear();
        result.complete = false;
        result.error =
            next ? QNetworkReply::TooManyRedirectsError : QNetworkReply::InsecureRedirectError;
        result.error_text = next ? "The request was redirected too many times."
                                 : "The request was redirected to where it must not go.";
    }
    // A server that breaks down, a gateway that gives up, or the page to which a finished request
    // points may do so after the change was made.
    if (request_.is_changing()
            ? result.status == 500 || result.status == 502 || result.status == 504
            : was_changing_ && result.error != QNetworkReply::NoError)
        result.outcome_unknown = true;
    result.redirected = redirect_count_ > 0;
    std::exchange(on_finished_, {})(std::move(result));
}

} // namespace VorlRuntimeQt
