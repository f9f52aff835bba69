// Multipart bodies (RFC 7578), and how a request uploads a file in parts.

#include "runtime_qt/network/connect_message_sm.h"
#include "runtime_qt/network/transport/urls.h"
#include "utility_qt/server_pause.h"
#include "utility_qt/stalled_answer.h"

#include <QElapsedTimer>
#include <QFile>

namespace VorlRuntimeQt {
namespace {

constexpr int upload_part_bytes = 2'000'000;
constexpr int smallest_part_bytes = upload_part_bytes / 16;
constexpr std::chrono::seconds quick_part(2);
constexpr std::chrono::milliseconds pause_after_cut(500);
// A server puts together and checks so much in a moment.
constexpr qint64 lightly_committed_bytes = 32'000'000;

// Escaped as web browsers do it, so that no name ends its header.
QByteArray quoted_form_name(const QString& name) {
    return '"' + name.toUtf8().replace('"', "%22").replace('\r', "%0D").replace('\n', "%0A") + '"';
}

QByteArray boundary_for(const QByteArrayList& parts) {
    for (qint64 stamp = QDateTime::currentMSecsSinceEpoch();; ++stamp) {
        const QByteArray boundary = QByteArray(27, '-') + QByteArray::number(stamp);
        if (std::ranges::none_of(parts, [&](auto& part) { return part.contains(boundary); }))
            return boundary;
    }
}

} // namespace

void Connect_message_sm::set_multipart_body_(Http_request& request, const QByteArray& data,
                                             const QString& file_name,
                                             const QVariantMap& fields) const {
    const auto disposition = [](const QString& name) {
        return "Content-Disposition: form-data; name=" + quoted_form_name(name);
    };
    const QByteArray type = message_.content_type.isEmpty()
                                ? "application/octet-stream"
                                : message_.content_type.simplified().toUtf8();
    QByteArrayList parts{disposition(message_.part_name) +
                             "; filename=" + quoted_form_name(file_name) +
                             "\r\nContent-Type: " + type + "\r\n\r\n" + data,
                         disposition("f") + "\r\n\r\njson"};
    for (auto field = fields.begin(); field != fields.end(); ++field)
        parts.append(disposition(field.key()) + "\r\n\r\n" + field->toString().toUtf8());

    const QByteArray boundary = boundary_for(parts);
    request.method = Http_request::Method::post;
    request.content_type = "multipart/form-data; boundary=" + QString::fromLatin1(boundary);
    for (const QByteArray& part : parts)
        request.body.append("--" + boundary + "\r\n").append(part).append("\r\n");
    request.body.append("--" + boundary + "--");
}

// Nothing of this changes data: the service has yet to be asked for something to do with the file.
Job<> Connect_message_sm::upload_in_parts_() {
    QFile& file = *message_.upload_device;
    const qint64 start = file.pos();
    const auto state =
        message_.upload_state ? message_.upload_state : std::make_shared<Upload_state>();
    // The last try may have ended before anything told that the line lets no large part through.
    const qint64 first_bytes = state->item_id.isEmpty() ? upload_part_bytes : smallest_part_bytes;
    bool is_commit_repeated = false;
    for (bool is_taken_up = !state->item_id.isEmpty();; is_taken_up = false) {
        const bool was_commit_repeated = is_commit_repeated;
        if (!is_taken_up)
            co_await register_upload_(*state);
        if (!file.isOpen() && !file.open(QIODevice::ReadOnly))
            fail_to_open_upload_();
        try {
            co_await send_parts_(*state, start, first_bytes, !is_taken_up, is_commit_repeated);
            break;
        } catch (const Failed&) {
            // A service keeps for only so long what has not been committed, and may refuse to
            // commit twice.
            const bool may_lack_upload =
                is_taken_up || (is_commit_repeated && !was_commit_repeated);
            if (!may_lack_upload || message_.is_web_page || !is_answered_())
                throw;
        }
    }
    file.close();
}

// Whether the last request has failed by what a server said, be it only a status.
bool Connect_message_sm::is_answered_() const {
    ServiceError error;
    error.fromJson(QString::fromUtf8(reply_bytes_));
    return !message_.unanswered || error.code() >= QNetworkReply::ContentAccessDenied;
}

// Whether the last request was sent as a whole, and then nothing came.
bool Connect_message_sm::is_answer_lost_() const {
    return message_.outcome_unknown && status_ == 0;
}

Job<> Connect_message_sm::register_upload_(Upload_state& state) {
    const QFile& file = *message_.upload_device;
    QUrl registration = with_path_appended(message_.url, "/uploads/register");
    AddUrlQueryItem(registration, "itemName", message_.file_name);
    Http_request request = request_to_(registration);
    request.method = Http_request::Method::post_query; // may be repeated: nobody misses an upload
    request.content_type.clear();                      // that is registered and not used
    request.is_light = true;
    co_await check_for_authentication(request);
    Upload_response response;
    response.from_JSON(QString::fromUtf8(reply_bytes_));
    state.item_id = response.item_id(); // who hears of the upload may want to go on with it
    state.parts = 0;
    state.bytes = 0;
    report_upload_(file.size(), file.pos());
    if (token_.value.isEmpty()) { // the registration needed none, but the parts may
        const Credential_values held = own_();
        token_ = {held.token, held.referer, held.token_expiry, held.ssl_required};
    }
}

// The parts that the service lacks, and the commit. A part that was cut is sent again, in smaller
// ones, until none has got through for long. After a small one that was quick, they grow.
//
// Both can be sent twice without harm. So silence is first taken for a lost answer, and the same is
// sent again soon. Only then is it taken for a server, or a proxy's line, that needs its time.
Job<> Connect_message_sm::send_parts_(Upload_state& state, qint64 start, qint64 next_bytes,
                                      bool is_connected, bool& is_commit_repeated) {
    QFile& file = *message_.upload_device;
    const QUrl upload = with_path_appended(
        message_.url, "/uploads/" + QString::fromLatin1(QUrl::toPercentEncoding(state.item_id)));
    QCryptographicHash checksum(QCryptographicHash::Md5);
    QElapsedTimer since_part;
    since_part.start();
    qint64 most_bytes = upload_part_bytes;
    bool is_patient = false;
    for (;;) {
        file.seek(start + state.bytes);
        const QByteArray bytes = file.read(std::min(next_bytes, most_bytes));
        if (bytes.isEmpty())
            break;
        Http_request request =
            multipart_upload_part(upload, bytes, QString::number(state.parts + 1));
        request.on_upload_progress = [&is_connected](qint64, qint64) { is_connected = true; };
        request.may_be_repeated = true;
        request.is_light = !is_patient;
        bool is_sent = false;
        QElapsedTimer since_asked;
        since_asked.start();
        try {
            co_await send_next_(request);
            is_sent = is_connected = true;
            is_patient = is_patient && since_asked.hasExpired(StalledAnswer::longestLull().count());
            if (!since_asked.hasExpired(quick_part.count()))
                next_bytes = std::min(next_bytes * 2, most_bytes);
        } catch (const Failed&) {
            const bool is_late = since_part.elapsed() > StalledAnswer::patience().count();
            if (!message_.unanswered || !is_connected ||
                (is_late && bytes.size() <= smallest_part_bytes))
                throw;
            // The first copy may still arrive, and must then be the same.
            if (is_patient || !is_answer_lost_())
                most_bytes = std::max(is_late ? 0 : bytes.size() / 2, smallest_part_bytes);
            is_patient |= is_answer_lost_();
        }
        if (!is_sent) {
            co_await pause_for(
                std::max<std::chrono::milliseconds>(pause_after_cut, ServerPause::left(upload)));
            continue;
        }
        checksum.addData(bytes);
        ++state.parts;
        state.bytes += bytes.size();
        report_upload_(file.size(), file.pos());
        since_part.start();
    }
    const qint64 size = file.size();
    if (file.pos() < size)
        fail_({-1, "File upload failed",
               "File upload failed. Unable to upload part for file: " + file.fileName()});

    if (!reply_bytes_.isEmpty())
        report_upload_(size, size);
    Http_request commit = multipart_upload_commit(
        upload, state.parts, state.checksum.isEmpty() ? checksum.result() : state.checksum);
    commit.is_light = !is_commit_repeated && state.bytes <= lightly_committed_bytes;
    commit.may_be_repeated = commit.is_light;
    bool is_committed = false;
    try {
        co_await send_next_(commit);
        is_committed = true;
    } catch (const Failed&) {
        if (is_commit_repeated || !is_answer_lost_())
            throw;
        is_commit_repeated = true;
    }
    if (!is_committed) {
        commit.is_light = commit.may_be_repeated = false;
        co_await send_next_(commit);
    }
    report_upload_(size, size);
}

Http_request Connect_message_sm::multipart_upload_part(const QUrl& upload, const QByteArray& bytes,
                                                       const QString& number) const {
    QVariantMap fields = message_.form_fields;
    fields.insert("partId", number);
    Http_request request = request_to_(with_path_appended(upload, "/uploadPart"));
    set_multipart_body_(request, bytes, message_.file_name + u'_' + number, fields);
    return request;
}

Http_request Connect_message_sm::multipart_upload_commit(const QUrl& upload, int parts,
                                                         const QByteArray& checksum) const {
    QStringList numbers;
    for (int part = 1; part <= parts; ++part)
        numbers.append(QString::number(part));
    QUrl url = with_path_appended(upload, "/commit");
    AddUrlQueryItem(url, "parts", numbers.join(u','));
    AddUrlQueryItem(url, "checksum", QString::fromLatin1(checksum.toHex()));
    Http_request request = request_to_(url);
    request.method = Http_request::Method::post;
    request.body = form_of_query(url); // which the URL also keeps
    return request;
}

// Passes on what the last reply says of the upload, and fails if that is no success.
Upload_response Connect_message_sm::report_upload_(qint64 size, qint64 progress) {
    Upload_response response;
    response.from_JSON(QString::fromUtf8(reply_bytes_));
    response.set_upload_bytes_size(size);
    response.set_upload_bytes_progress(progress);
    if (!response.is_empty())
        emit upload_status(response);
    if (!response.is_success())
        fail_();
    return response;
}

void Connect_message_sm::fail_to_open_upload_() {
    // A file sent in one piece need not have outlived the message's constructor.
    const QString name = message_.upload_in_parts && message_.upload_device
                             ? message_.upload_device->fileName()
                             : message_.file_name;
    fail_({-1, "File up load failed", "File upload failed. Unable to open file: " + name});
}

} // namespace VorlRuntimeQt
