#pragma once

#include "runtime_qt/core/job.h"
#include "utility_qt/download_rest.h"

#include <QPointer>
#include <QSaveFile>

class QNetworkReply;

namespace VorlRuntimeQt {

struct Http_request;
struct Http_result;

// A Reply_body takes a portal's answer as it arrives, for a file, a device or memory. It holds back
// whatever could still turn out to be an error, so that no error is ever taken for an item's data.
class Reply_body {
public:
    static constexpr int largest_refusal = 64 * 1024;

    // An answer that `is_json` is passed on by `deliver` only. Throws Job_failure if the file
    // cannot be made.
    Reply_body(const QString& file_name, QIODevice* device, bool is_json);

    // Returns false once the transfer should be given up.
    bool take(QNetworkReply& reply);
    // Whether a server can be asked for the rest after a transfer that was cut or has fallen
    // silent, or once for the whole of what is only held here. The next reply is then taken as the
    // answer to `request`.
    bool can_ask_for_rest() const {
        const bool may_start_over = !has_target_ && !has_started_over_;
        return failure_.isEmpty() &&
               (starts_over_ || part_.canAskForRest() || (part_.size() > 0 && may_start_over));
    }
    void ask_for_rest(Http_request& request);
    // Whether the body is still to go on after that transfer.
    bool is_broken_off(const Http_result& result) const;
    // Prepares for another request for the same. Returns whether that may go on with the file.
    bool take_up();
    // Throws Job_failure if anything could not be kept.
    void take_rest(const Http_result& result);
    // Passes on what was held back, and puts the file in place.
    Job<> deliver();

    bool has_target() const { return has_target_; }
    qint64 size() const { return part_.size(); }
    const QByteArray& held() const { return held_; }
    const QString& content_type() const { return content_type_; }
    // Whether a web page has come, though neither the request nor the file names one.
    bool is_web_page() const { return is_web_page_; }

private:
    bool accept_rest_(QNetworkReply& reply);
    void append_(const QByteArray& bytes);
    void write_held_();

    std::shared_ptr<QSaveFile> file_;
    QPointer<QIODevice> target_;
    bool has_target_;
    bool holds_all_;
    qint64 most_; // to hold
    QByteArray held_;
    DownloadedPart part_;
    // What is in the file, while another answer is held: that may turn out to be an error.
    std::optional<DownloadedPart> former_;
    bool has_started_over_ = false; // with what is only held here
    bool starts_over_ = false;      // what has come so far is of no use
    bool is_whole_ = false;
    QString content_type_;
    bool is_web_page_ = false;
    QString failure_;
};

} // namespace VorlRuntimeQt
