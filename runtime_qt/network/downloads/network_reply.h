#pragma once

#include "runtime_qt/network/transport/http_client.h"
#include "utility_qt/download_rest.h"

#include <QFile>

namespace VorlRuntimeQt {

// Streams a download into a file, behind the bytes that an earlier attempt left there.
//
// Only the file's own bytes are written: never an error page, and never a whole body behind a
// partial one. When the server will not resume, the file starts over. Emits one of its two signals.
//
// Until the file is whole, "<file>.validator" says which version of the server's file its bytes
// belong to. Without that nothing is resumed. Where the server can resume, a body that was cut or
// has fallen silent is gone on with by a new request for its rest, until nothing more has come for
// long.
class Network_reply : public QObject {
    Q_OBJECT

public:
    Network_reply(Http_client& client, Http_request request);

    // Starts the download. The file is open, stands at the offset asked for, and outlives the
    // download.
    void set_out_stream(QFile& file);

    // For any thread.
    void cancel_download();
    // Gives the download up without a signal.
    void clear();
    // The same with `download_complete`. Does nothing once that has been emitted.
    void fail(const ServiceError& error);

    // After `download_complete`: empty when the file is whole.
    ServiceError error() const { return error_; }
    // Whether it has failed without the service itself refusing, so that the trouble may pass.
    bool is_unanswered() const { return unanswered_; }

signals:
    // Also after a failure, which leaves the bytes that did arrive.
    void download_complete();
    void abort();

private:
    enum class Body {
        awaited,
        maybe_error, // starts like the JSON with which services refuse, and is held back
        file,
        web_page, // such as the sign-in page of a public network
        unwanted,
    };

    void send_();
    void on_ready_read_(QNetworkReply& reply);
    void examine_headers_(QNetworkReply& reply);
    bool write_(const QByteArray& bytes);
    void finished_reply_(const Http_result& result);
    QString validator_path_() const { return file_->fileName() + ".validator"; }
    bool begin_file_();
    void start_over_();
    void complete_(const ServiceError& error);

    Http_client& client_;
    Http_request request_;
    std::unique_ptr<Http_transfer> transfer_;
    QFile* file_ = nullptr;
    Body body_ = Body::awaited;
    DownloadedPart part_;        // of the body; the file may still have an earlier one
    bool replaces_file_ = false; // the body starts at byte 0, and none of it is written yet
    QByteArray held_;
    RestTimer rest_timer_;
    // In which the last bytes came; see NetworkWatch. Where the server sends no parts, a download
    // is begun anew only if it was this machine that has left.
    std::optional<unsigned> network_;
    bool started_over_ = false;
    bool unanswered_ = false;
    std::atomic<bool> cancelled_ = false;
    ServiceError error_;
};

} // namespace VorlRuntimeQt
