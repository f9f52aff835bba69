// Multipart bodies (RFC 7578), and how a request uploads a file in parts.

#include "runtime_qt/network/connect_message_sm.h"
#include "runtime_qt/network/transport/urls.h"

#include <QCryptographicHash>
#include <QFile>

namespace VorlRuntimeQt {
namespace {

constexpr int upload_part_bytes = 2'000'000;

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

// Posts the URL's query, which the URL also keeps.
Http_request Connect_message_sm::form_request_(const QUrl& url) const {
    Http_request request = request_to_(url);
    request.method = Http_request::Method::post;
    request.body = form_of_query(url);
    return request;
}

Job<> Connect_message_sm::upload_in_parts_() {
    QFile& file = *message_.upload_device;
    QUrl registration = with_path_appended(message_.url, "/uploads/register");
    AddUrlQueryItem(registration, "itemName", message_.file_name);
    co_await check_for_authentication(form_request_(registration));
    const QString item = report_upload_(file.size(), file.pos()).item_id();
    if (token_.value.isEmpty()) { // the registration needed none, but the parts may
        const Credential_values held = message_.credentials.values();
        token_ = {held.token, held.referer, held.token_expiry, held.ssl_required};
    }
    if (!file.isOpen() && !file.open(QIODevice::ReadOnly))
        fail_to_open_upload_();

    const QUrl upload = with_path_appended(
        message_.url, "/uploads/" + QString::fromLatin1(QUrl::toPercentEncoding(item)));
    QCryptographicHash checksum(QCryptographicHash::Md5);
    QStringList parts;
    for (QByteArray bytes = file.read(upload_part_bytes); !bytes.isEmpty();
         bytes = file.read(upload_part_bytes)) {
        checksum.addData(bytes);
        parts.append(QString::number(parts.size() + 1));
        co_await send_next_(multipart_upload_part(upload, bytes, parts.last()));
        report_upload_(file.size(), file.pos());
    }
    const qint64 size = file.size();
    const bool is_whole = file.pos() >= size;
    file.close();
    if (!is_whole)
        fail_({-1, "File upload failed",
               "File upload failed. Unable to upload part for file: " + file.fileName()});

    report_upload_(size, size);
    co_await send_next_(multipart_upload_commit(upload, parts, checksum.result()));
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

Http_request Connect_message_sm::multipart_upload_commit(const QUrl& upload,
                                                         const QStringList& parts,
                                                         const QByteArray& checksum) const {
    QUrl url = with_path_appended(upload, "/commit");
    AddUrlQueryItem(url, "parts", parts.join(u','));
    AddUrlQueryItem(url, "checksum", QString::fromLatin1(checksum.toHex()));
    return form_request_(url);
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
