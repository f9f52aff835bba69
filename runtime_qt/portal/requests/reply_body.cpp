/*
 * Gathers one answer over one or more transfers: take and take_rest feed append_, which counts the
 * bytes in part_ and keeps them in held_ until write_held_ passes them on to the file or device.
 * After a broken transfer, ask_for_rest sets up the next request, and accept_rest_ decides whether
 * its reply continues the old bytes or replaces them. A failure is noted in failure_ while bytes
 * arrive and becomes a Job_failure in take_rest or deliver. deliver comes last, as it writes what
 * is still held and commits the file.
 */
#include "runtime_qt/portal/requests/reply_body.h"

#include "runtime_qt/network/transport/http_client.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/replaced_file.h"

#include <QNetworkReply>

namespace VorlRuntimeQt {
namespace {

// Several such answers are kept at once, as text and as values.
constexpr qint64 largest_json = 1 << 25;

} // namespace

Reply_body::Reply_body(const QString& file_name, QIODevice* device, bool is_json)
    : target_(device), has_target_(device || !file_name.isEmpty()),
      holds_all_(is_json || !has_target_),
      most_(is_json ? largest_json : NetworkUtility::largestAnswerInMemory) {
    if (file_name.isEmpty())
        return;
    // QSaveFile writes to a temporary file, so an existing file of that name keeps its contents
    // until deliver commits.
    file_ = std::make_shared<QSaveFile>(file_name);
    if (FileUtility::leadsAstray(file_name, FileUtility::Writing) ||
        !file_->open(QIODevice::WriteOnly))
        throw Job_failure("Unable to open file: " + file_name);
    target_ = file_.get();
}

void Reply_body::ask_for_rest(Http_request& request) {
    const bool goes_on = !std::exchange(starts_over_, false) && part_.canAskForRest();
    request.range_start = goes_on ? part_.size() : -1;
    request.if_range = goes_on ? part_.version() : QByteArray();
    if (part_.size() == 0)
        return;
    // Recorded so that can_ask_for_rest does not offer another fresh start merely because some
    // bytes are held in memory.
    has_started_over_ |= !goes_on;
    part_.askForRest();
}

bool Reply_body::is_broken_off(const Http_result& result) const {
    return starts_over_ || part_.isBrokenOff(result.status, result.complete || result.is_too_large);
}

bool Reply_body::take_up() {
    if (former_) {
        // The answer held since then was never written, so part_ goes back to describing the bytes
        // in the file, and a range request can continue from there.
        part_ = *std::exchange(former_, std::nullopt);
        held_.clear();
        holds_all_ = is_whole_ = false;
    }
    return !is_whole_ && file_ && file_->isOpen() && failure_.isEmpty() && part_.canAskForRest();
}

// Returns whether the body of the reply belongs to the answer.
bool Reply_body::accept_rest_(QNetworkReply& reply) {
    using Reply = DownloadedPart::Reply;
    const DownloadedPart before = part_;
    const Reply judgement =
        part_.judge(reply, reply.request().url(), file_ ? file_->fileName() : QString());
    if (judgement == Reply::Rest || judgement == Reply::NoAnswer)
        return judgement == Reply::Rest;
    if (judgement == Reply::Wrong || (has_target_ && !file_)) { // a device cannot go back
        failure_ = NetworkUtility::cutShortText;
        return false;
    }
    // Bytes already in the file are not overwritten yet: their state is saved until write_held_
    // empties the file for the new answer or take_up returns to them.
    if (file_ && file_->pos() > 0 && !former_)
        former_ = before;
    held_.clear();
    starts_over_ = judgement == Reply::OtherPart;
    return !starts_over_;
}

bool Reply_body::take(QNetworkReply& reply) {
    if (starts_over_ || (part_.awaitsRest() && !accept_rest_(reply))) {
        reply.readAll();
        return failure_.isEmpty();
    }
    const int status = NetworkUtility::statusOf(reply);
    const bool is_first = part_.size() == 0;
    if (is_first && status == 206) { // nobody has asked for a part
        failure_ = NetworkUtility::cutShortText;
        reply.readAll();
        return false;
    }
    content_type_ = reply.header(QNetworkRequest::ContentTypeHeader).toString();
    holds_all_ |= status >= 300;
    if (is_first)
        part_.begin(reply);
    append_(reply.readAll());
    if (is_first)
        is_web_page_ = NetworkUtility::isUnaskedWebPage(
            reply, reply.request().url(), file_ ? file_->fileName() : QString(), held_);
    return failure_.isEmpty();
}

void Reply_body::take_rest(const Http_result& result) {
    if (part_.size() == 0)
        is_web_page_ = result.is_web_page;
    append_(result.body);
    if (!failure_.isEmpty())
        throw Job_failure(failure_);
    is_whole_ = !part_.awaitsRest() && result.complete && part_.size() >= part_.wholeSize();
    if (!is_whole_ && result.error == QNetworkReply::NoError)
        throw Job_failure(NetworkUtility::cutShortText);
}

void Reply_body::append_(const QByteArray& bytes) {
    // Subtracting from the limit avoids the overflow of a sum. The limit covers only held bytes,
    // so a long file may pass through in pieces.
    if (bytes.size() > most_ - held_.size())
        failure_ = "The reply is too large.";
    if (!failure_.isEmpty())
        return held_.clear();
    held_ += bytes;
    part_.add(bytes.size());
    // Up to 64 KiB stay held. With chunks of 40,000 and 30,000 bytes the first waits, and the
    // second makes 70,000 > 65,536, so both are written together; later chunks go straight on.
    if (!holds_all_ && part_.size() > largest_refusal)
        write_held_();
}

void Reply_body::write_held_() {
    if (std::exchange(former_, std::nullopt) && !(file_->resize(0) && file_->seek(0)))
        failure_ = "Unable to write the reply: " + file_->errorString();
    if (!target_ || target_->write(held_) != held_.size())
        failure_ = "Unable to write the reply: " +
                   (target_ ? target_->errorString() : "its device is gone");
    held_.clear();
}

Job<> Reply_body::deliver() {
    if (file_ && is_web_page_)
        throw Job_failure(NetworkUtility::webPageText);
    if (file_ && part_.size() == 0)
        throw Job_failure("The portal sent nothing for the file.");
    if (has_target_)
        write_held_();
    if (!failure_.isEmpty())
        throw Job_failure(failure_);
    if (!file_)
        co_return;
    // This waits for the disk.
    const auto commit = [](std::shared_ptr<QSaveFile> file) {
        // The lambda has its own reference to the file, which therefore outlives this object if
        // that goes away during the commit.
        return file->flush() && replaceFile(file->fileName(), [&] { return file->commit(); });
    };
    const bool is_written = co_await on_pool(commit, file_);
    if (!is_written)
        throw Job_failure("Unable to write file: " + file_->fileName());
}

} // namespace VorlRuntimeQt
