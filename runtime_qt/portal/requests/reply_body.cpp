#include "runtime_qt/portal/requests/reply_body.h"

#include "runtime_qt/network/transport/http_client.h"
#include "utility_qt/network_utility.h"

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
    file_ = std::make_shared<QSaveFile>(file_name);
    if (!file_->open(QIODevice::WriteOnly))
        throw Job_failure("Unable to open file: " + file_name);
    target_ = file_.get();
}

void Reply_body::ask_for_rest(Http_request& request) {
    misses_rest_ = false;
    if (std::exchange(starts_over_, false)) {
        request.range_start = -1;
        request.if_range.clear();
        return;
    }
    has_started_over_ |= version_.isEmpty();
    request.range_start = version_.isEmpty() ? -1 : size_;
    request.if_range = version_;
    awaits_rest_ = true;
}

bool Reply_body::is_broken_off(const Http_result& result) const {
    if (starts_over_ || (awaits_rest_ && (misses_rest_ || result.status == 0)))
        return true;
    const bool is_cut = result.status < 300 && !result.complete && !result.is_too_large;
    return !version_.isEmpty() && (is_cut || size_ < whole_size_);
}

bool Reply_body::take_up() {
    if (former_) {
        size_ = former_->size;
        version_ = former_->version;
        whole_size_ = former_->whole_size;
        former_.reset();
        held_.clear();
        holds_all_ = is_whole_ = false;
    }
    return !is_whole_ && file_ && file_->isOpen() && can_ask_for_rest() && !version_.isEmpty();
}

bool Reply_body::is_rest_missed_(QNetworkReply& reply) {
    misses_rest_ |= NetworkUtility::isRestMissed(reply, reply.request().url(),
                                                 file_ ? file_->fileName() : QString());
    return misses_rest_;
}

// Instead of the rest, a server sends the whole of a file that has changed, or refuses. One that
// sends another part is asked for the whole.
void Reply_body::accept_rest_(const QNetworkReply& reply) {
    awaits_rest_ = false;
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (NetworkUtility::bringsRest(reply, size_, version_, whole_size_)) {
        whole_size_ = NetworkUtility::filePartIn(reply)->fileSize;
    } else if (const bool is_other_part = status == 206 || status == 416;
               (file_ || !has_target_) && !(is_other_part && has_started_over_)) {
        starts_over_ = is_other_part;
        has_started_over_ |= is_other_part;
        if (file_)
            former_ = {size_ - held_.size(), version_, whole_size_};
        whole_size_ = -1;
        size_ = 0;
        held_.clear();
    } else {
        failure_ = NetworkUtility::cutShortText;
    }
}

bool Reply_body::take(QNetworkReply& reply) {
    if (starts_over_ || (awaits_rest_ && is_rest_missed_(reply))) {
        reply.readAll();
        return true;
    }
    if (awaits_rest_)
        accept_rest_(reply);
    else if (size_ == 0 && NetworkUtility::filePartIn(reply))
        failure_ = NetworkUtility::cutShortText; // nobody has asked for a part
    if (starts_over_ || !failure_.isEmpty()) {
        reply.readAll();
        return failure_.isEmpty();
    }
    content_type_ = reply.header(QNetworkRequest::ContentTypeHeader).toString();
    holds_all_ |= reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt() >= 300;
    const bool is_first = size_ == 0;
    if (is_first) {
        const bool is_file =
            reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt() == 200 &&
            NetworkUtility::sendsParts(reply);
        version_ = is_file ? NetworkUtility::versionOfFile(reply) : "";
        const qint64 length = reply.header(QNetworkRequest::ContentLengthHeader).toLongLong();
        whole_size_ = !version_.isEmpty() && length > 0 ? length : -1;
    }
    append_(reply.readAll());
    if (is_first)
        is_web_page_ = NetworkUtility::isUnaskedWebPage(
            reply, reply.request().url(), file_ ? file_->fileName() : QString(), held_);
    return failure_.isEmpty();
}

void Reply_body::take_rest(const Http_result& result) {
    if (size_ == 0)
        is_web_page_ = result.is_web_page;
    append_(result.body);
    if (!failure_.isEmpty())
        throw Job_failure(failure_);
    is_whole_ = !awaits_rest_ && result.complete && size_ >= whole_size_;
    if (!is_whole_ && result.error == QNetworkReply::NoError)
        throw Job_failure(NetworkUtility::cutShortText);
}

void Reply_body::append_(const QByteArray& bytes) {
    if (bytes.size() > most_ - held_.size())
        failure_ = "The reply is too large.";
    if (!failure_.isEmpty())
        return held_.clear();
    held_ += bytes;
    size_ += bytes.size();
    if (!holds_all_ && size_ > largest_refusal)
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
    if (file_ && size_ == 0)
        throw Job_failure("The portal sent nothing for the file.");
    if (has_target_)
        write_held_();
    if (!failure_.isEmpty())
        throw Job_failure(failure_);
    if (!file_)
        co_return;
    // This waits for the disk.
    const auto commit = [](std::shared_ptr<QSaveFile> file) {
        return file->flush() && file->commit();
    };
    const bool is_written = co_await on_pool(commit, file_);
    if (!is_written)
        throw Job_failure("Unable to write file: " + file_->fileName());
}

} // namespace VorlRuntimeQt
