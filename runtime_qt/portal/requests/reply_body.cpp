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
    has_started_over_ |= version_.isEmpty();
    request.range_start = version_.isEmpty() ? -1 : size_;
    request.if_range = version_;
    awaits_rest_ = true;
}

// Instead of the rest, a server sends the whole of a file that has changed.
void Reply_body::accept_rest_(const QNetworkReply& reply) {
    awaits_rest_ = false;
    const auto part = NetworkUtility::filePartIn(reply);
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (part && part->start == size_) {
        whole_size_ = part->fileSize;
    } else if (status == 200 && (file_ ? file_->resize(0) && file_->seek(0) : !has_target_)) {
        whole_size_ = -1;
        size_ = 0;
        held_.clear();
    } else {
        failure_ = NetworkUtility::cutShortText;
    }
}

bool Reply_body::take(QNetworkReply& reply) {
    if (awaits_rest_)
        accept_rest_(reply);
    content_type_ = reply.header(QNetworkRequest::ContentTypeHeader).toString();
    holds_all_ |= reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt() >= 300;
    const bool is_first = size_ == 0;
    if (is_first)
        version_ = NetworkUtility::sendsParts(reply) ? NetworkUtility::versionOfFile(reply) : "";
    append_(reply.readAll());
    if (is_first && file_)
        is_web_page_ = NetworkUtility::isUnaskedWebPage(reply, reply.request().url(),
                                                        file_->fileName(), held_);
    return failure_.isEmpty();
}

void Reply_body::take_rest(const Http_result& result) {
    if (size_ == 0 && file_)
        is_web_page_ = result.is_web_page;
    append_(result.body);
    const bool is_cut = awaits_rest_ || (whole_size_ >= 0 && size_ != whole_size_);
    if (is_cut && result.error == QNetworkReply::NoError && failure_.isEmpty())
        failure_ = NetworkUtility::cutShortText;
    if (!failure_.isEmpty())
        throw Job_failure(failure_);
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
    if (!target_ || target_->write(held_) != held_.size())
        failure_ = "Unable to write the reply: " +
                   (target_ ? target_->errorString() : "its device is gone");
    held_.clear();
}

Job<> Reply_body::deliver() {
    if (is_web_page_)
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
