/*
 * Fetches one HTTP body into a caller's file and carries on after interruptions. `set_out_stream`
 * starts the first attempt through `send_`, which asks for the whole file or for the rest behind
 * the bytes that `part_` counts. While bytes come, `on_ready_read_` judges the headers and the
 * start of the body before `write_` stores them. `finished_reply_` then waits for another attempt,
 * starts over, asks for more or ends in `complete_`. `part_` and `file_` last across attempts,
 * whereas `body_`, `held_` and `replaces_file_` are set anew for each.
 */
#include "runtime_qt/network/downloads/network_reply.h"

#include "utility_qt/file_utility.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/network_watch.h"

#include <cerrno>

namespace VorlRuntimeQt {
namespace {

// A body that starts with `{` is held back below this size, as it may be a refusal. From 65536
// bytes on it is written as the file.
constexpr int max_error_reply_bytes = 64 * 1024;

ServiceError download_error(const QString& details) {
    return {-1, "Download failed", details};
}

} // namespace

Network_reply::Network_reply(Http_client& client, Http_request request)
    : client_(client), request_(std::move(request)) {
    request_.uncompressed = true;
    connect(&rest_timer_, &RestTimer::restWanted, this, &Network_reply::send_);
}

void Network_reply::set_out_stream(QFile& file) {
    file_ = &file;
    // Without a stored validator the earlier bytes are not counted in `part_`, and `send_` asks
    // for the whole file.
    if (request_.range_start > 0 && QFile::exists(validator_path_()))
        part_ = DownloadedPart(request_.range_start,
                               FileUtility::readFile(validator_path_()).simplified());
    send_();
}

void Network_reply::send_() {
    body_ = Body::awaited;
    replaces_file_ = true;
    held_.clear();
    // Resuming takes both a size and a version: 500 bytes of version "v1" give a range from 500
    // with `if_range` "v1", while 500 bytes without a version give -1 and a request for
    // everything.
    const bool goes_on = part_.size() > 0 && !part_.version().isEmpty();
    request_.range_start = goes_on ? part_.size() : -1;
    request_.if_range = goes_on ? part_.version() : QByteArray();
    request_.is_cheap = goes_on; // the file is there
    if (goes_on)
        part_.askForRest();
    else
        part_.forget();
    transfer_ = std::make_unique<Http_transfer>(
        client_, request_, [this](const Http_result& result) { finished_reply_(result); },
        [this](QNetworkReply& reply) { on_ready_read_(reply); });
}

void Network_reply::cancel_download() {
    cancelled_ = true;
    // Runs in this object's thread, since the caller may be in another one. If the download has
    // completed by then, `transfer_` is gone and no `abort` follows.
    const auto give_up = [this] {
        if (!transfer_)
            return;
        clear();
        emit abort();
    };
    QMetaObject::invokeMethod(this, give_up, Qt::QueuedConnection);
}

void Network_reply::clear() {
    rest_timer_.stop();
    transfer_.reset();
    file_ = nullptr;
}

void Network_reply::fail(const ServiceError& error) {
    unanswered_ = false;
    if (file_ && !cancelled_)
        complete_(error);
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
    // Emptying `held_` keeps `finished_reply_` from storing these bytes twice.
    if (write_(std::exchange(held_, {})))
        rest_timer_.hear(part_.canAskForRest());
}

void Network_reply::examine_headers_(QNetworkReply& reply) {
    using Reply = DownloadedPart::Reply;
    const int status = NetworkUtility::statusOf(reply);
    if (part_.awaitsRest()) {
        const Reply judgement = part_.judge(reply, request_.url, {});
        // Only a rest goes behind the old bytes. A whole body is judged below like a first one and
        // replaces them.
        replaces_file_ = judgement != Reply::Rest;
        if (judgement != Reply::Whole) {
            body_ = judgement == Reply::Rest                        ? Body::file
                    : judgement == Reply::NoAnswer && status == 200 ? Body::web_page
                                                                    : Body::unwanted;
            return;
        }
    }
    body_ = status == 200 || status == 0 ? Body::maybe_error : Body::unwanted;
    part_.begin(reply);
}

// The old bytes go before the new validator comes, so that the two never meet.
bool Network_reply::begin_file_() {
    if (!file_->resize(0) || !file_->seek(0))
        return false;
    // With no version for the new bytes, a validator left from the old ones would let a later
    // attempt resume under the wrong version.
    if (part_.version().isEmpty())
        return !QFile::exists(validator_path_()) || QFile::remove(validator_path_());
    QFile validator(validator_path_());
    return FileUtility::openOwn(validator) && validator.resize(0) &&
           validator.write(part_.version()) == part_.version().size() && validator.flush();
}

// A failure ends the download, and what it has stored makes room: on a full disk, people's own work
// could not be saved any more.
bool Network_reply::write_(const QByteArray& bytes) {
    errno = 0; // Qt gives no reason when only a part of the bytes has found a place
    // Only the first write of a replacing body truncates the file: chunks of 4096 and 1000 bytes
    // leave 5096, not 1000.
    const bool in_place = file_ && (!std::exchange(replaces_file_, false) || begin_file_());
    if (in_place && file_->write(bytes) == bytes.size() && file_->flush()) {
        part_.add(bytes.size());
        network_ = NetworkWatch::instance().generation();
        return true;
    }
    if (!file_) {
        complete_(download_error("There is no file to write to."));
        return false;
    }
    // Read before the file is closed and removed, as both can overwrite the reason.
    const QString reason = errno != 0 ? qt_error_string(errno) : file_->errorString();
    file_->close();
    QFile::remove(file_->fileName());
    QFile::remove(validator_path_());
    complete_(download_error(reason));
    return false;
}

void Network_reply::finished_reply_(const Http_result& result) {
    rest_timer_.endLull();
    if (cancelled_)
        return; // `abort` is on its way
    if (result.status == 416 || (result.status == 206 && result.complete &&
                                 (body_ == Body::unwanted || body_ == Body::awaited)))
        return start_over_();
    if (body_ == Body::awaited && result.is_web_page)
        body_ = Body::web_page; // an empty one
    unanswered_ = result.is_unanswered() || body_ == Body::web_page;
    const bool has_moved = network_ && network_ != NetworkWatch::instance().generation();
    // Returning here leaves the download open: the timer's `restWanted` calls `send_` for the next
    // attempt.
    if ((part_.canAskForRest() || has_moved) && unanswered_ && !result.certificate_refused &&
        rest_timer_.wait(request_.url))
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
    if (body_ == Body::awaited)
        part_.forget(); // an empty file has taken the place of the former one
    // Also called with nothing held, because for an empty file this write is what truncates the
    // old bytes.
    if (!write_(held_))
        return;
    // A negative whole size is unknown, and the end of the transfer then counts as the end of the
    // file. Of 1000 bytes, 1000 complete it, 700 lead to another request and 1200 to a fresh
    // start.
    if (part_.wholeSize() < 0 || part_.size() == part_.wholeSize()) {
        QFile::remove(validator_path_());
        return complete_({});
    }
    if (part_.size() > part_.wholeSize())
        return start_over_();
    send_(); // a server may send less than it was asked for
}

void Network_reply::start_over_() {
    // `started_over_` is never reset, so a server that keeps sending wrong ranges cannot cause an
    // endless loop.
    if (std::exchange(started_over_, true))
        return complete_(download_error("The server sent another range than was asked for."));
    part_.forget();
    send_();
}

void Network_reply::complete_(const ServiceError& error) {
    // Clearing first makes a later `fail` do nothing, and `error_` is set before the signal
    // because a receiver may read it in its slot.
    clear();
    error_ = error;
    emit download_complete();
}

} // namespace VorlRuntimeQt
