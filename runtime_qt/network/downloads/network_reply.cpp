#include "runtime_qt/network/downloads/network_reply.h"

#include "utility_qt/file_utility.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/server_pause.h"

#include <cerrno>

namespace VorlRuntimeQt {
namespace {

constexpr int max_error_reply_bytes = 64 * 1024;

ServiceError download_error(const QString& details) {
    return {-1, "Download failed", details};
}

} // namespace

Network_reply::Network_reply(Http_client& client, Http_request request)
    : client_(client), request_(std::move(request)) {
    request_.uncompressed = true;
    silence_.setSingleShot(true);
    silence_.callOnTimeout(this, &Network_reply::resume_);
    connect(&retry_, &NetworkRetry::due, this, &Network_reply::resume_);
}

void Network_reply::set_out_stream(QFile& file) {
    file_ = &file;
    if (request_.range_start > 0 && QFile::exists(validator_path_()))
        request_.if_range = FileUtility::readFile(validator_path_()).simplified();
    if (request_.if_range.isEmpty())
        request_.range_start = -1;
    send_();
}

void Network_reply::send_() {
    body_ = Body::awaited;
    replaces_file_ = true;
    total_size_ = -1;
    held_.clear();
    transfer_ = std::make_unique<Http_transfer>(
        client_, request_, [this](const Http_result& result) { finished_reply_(result); },
        [this](QNetworkReply& reply) { on_ready_read_(reply); });
}

void Network_reply::resume_() {
    request_.range_start = file_->pos();
    send_();
}

bool Network_reply::resumes_later_(const Http_result& result) {
    const std::chrono::milliseconds pause = ServerPause::left(request_.url);
    if (!can_resume_ || !unanswered_ || result.certificate_refused ||
        since_bytes_.elapsed() + pause.count() >= (6 * StalledAnswer::longestLull()).count())
        return false;
    retry_.miss(request_.url);
    return true;
}

void Network_reply::cancel_download() {
    cancelled_ = true;
    const auto give_up = [this] {
        if (!transfer_)
            return;
        clear();
        emit abort();
    };
    QMetaObject::invokeMethod(this, give_up, Qt::QueuedConnection);
}

void Network_reply::clear() {
    silence_.stop();
    retry_.settle();
    transfer_.reset();
    file_ = nullptr;
}

void Network_reply::on_ready_read_(QNetworkReply& reply) {
    if (body_ == Body::awaited)
        examine_headers_(reply);
    held_ += reply.readAll();
    if (body_ == Body::maybe_error &&
        NetworkUtility::isUnaskedWebPage(reply, request_.url, {}, held_))
        body_ = Body::web_page;
    if (body_ == Body::unwanted || body_ == Body::web_page || cancelled_)
        return held_.clear();
    if (body_ == Body::maybe_error && held_.startsWith('{') && held_.size() < max_error_reply_bytes)
        return;
    if (held_.isEmpty())
        return;
    body_ = Body::file;
    const bool sends_parts = NetworkUtility::sendsParts(reply);
    if (!write_(std::exchange(held_, {})))
        return;
    retry_.settle();
    since_bytes_.start();
    can_resume_ = sends_parts && !request_.if_range.isEmpty();
    if (can_resume_)
        silence_.start(StalledAnswer::longestLull());
}

void Network_reply::examine_headers_(QNetworkReply& reply) {
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    body_ = status == 200 || status == 0 ? Body::maybe_error : Body::unwanted;
    validator_ = NetworkUtility::versionOfFile(reply);
    const auto part = NetworkUtility::filePartIn(reply);
    if (!part || part->start != qMax<qint64>(request_.range_start, 0) ||
        (part->start > 0 && !NetworkUtility::bringsRest(reply, part->start, request_.if_range, -1)))
        return;
    replaces_file_ = request_.range_start <= 0;
    body_ = replaces_file_ ? Body::maybe_error : Body::file;
    total_size_ = part->fileSize;
}

// The old bytes go before the new validator comes, so that the two never meet.
bool Network_reply::begin_file_() {
    if (!file_->resize(0) || !file_->seek(0))
        return false;
    request_.if_range = validator_;
    if (validator_.isEmpty())
        return !QFile::exists(validator_path_()) || QFile::remove(validator_path_());
    return FileUtility::writeFile(validator_path_(), validator_);
}

// A failure ends the download.
bool Network_reply::write_(const QByteArray& bytes) {
    errno = 0; // Qt gives no reason when only a part of the bytes has found a place
    const bool in_place = file_ && (!std::exchange(replaces_file_, false) || begin_file_());
    if (in_place && file_->write(bytes) == bytes.size() && file_->flush())
        return true;
    complete_(download_error(!file_       ? "There is no file to write to."
                             : errno != 0 ? qt_error_string(errno)
                                          : file_->errorString()));
    return false;
}

void Network_reply::finished_reply_(const Http_result& result) {
    silence_.stop();
    if (cancelled_)
        return; // `abort` is on its way
    if (result.status == 416 || (result.status == 206 && result.complete &&
                                 (body_ == Body::unwanted || body_ == Body::awaited)))
        return start_over_();
    if (body_ == Body::awaited && result.is_web_page)
        body_ = Body::web_page; // an empty one
    unanswered_ = result.is_unanswered() || body_ == Body::web_page;
    if (resumes_later_(result))
        return;
    if (result.error != QNetworkReply::NoError)
        return complete_(result.service_error());
    if (body_ == Body::unwanted || (result.status != 200 && result.status != 206 && result.status))
        return complete_(download_error(QStringLiteral("HTTP status %1").arg(result.status)));

    if (body_ == Body::web_page)
        return complete_(download_error(NetworkUtility::webPageText));

    held_ += result.body;
    if (body_ != Body::file) {
        ServiceError refusal;
        refusal.fromJson(QString::fromUtf8(held_));
        if (!refusal.isEmpty())
            return complete_(refusal);
    }
    if (!write_(held_))
        return;
    if (total_size_ < 0 || file_->pos() == total_size_) {
        QFile::remove(validator_path_());
        return complete_({});
    }
    if (file_->pos() > total_size_)
        return start_over_();
    request_.range_start = file_->pos(); // a server may send less than it was asked for
    send_();
}

void Network_reply::start_over_() {
    if (std::exchange(started_over_, true))
        return complete_(download_error("The server sent another range than was asked for."));
    request_.range_start = -1;
    send_();
}

void Network_reply::complete_(const ServiceError& error) {
    clear();
    error_ = error;
    emit download_complete();
}

} // namespace VorlRuntimeQt
