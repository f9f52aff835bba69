// Multipart bodies (RFC 7578), and the states in which a request uploads a file in parts.

#include "runtime_qt/network/connect_message_sm.h"
#include "runtime_qt/network/transport/urls.h"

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

// An upload may outlast its token. What came with an expired one has not been taken.
bool needs_new_token(Reply_code code) {
    return code == Reply_code::invalid_token || code == Reply_code::authentication_required;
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

// Entered with the reply to the registration, and then with that to each part.
void Connect_message_sm::multipart_upload_part(Reply_code code) {
    if (needs_new_token(code))
        return invalid_cached_token();
    if (code != Reply_code::ok)
        return fail_();
    QFile& file = *message_.upload_device;
    upload_size_ = file.size();
    upload_progress_ = file.pos();
    const Upload_response response = report_upload_();
    if (!response.is_success())
        return fail_();
    if (upload_item_id_.isEmpty())
        upload_item_id_ = response.item_id();
    if (token_.value.isEmpty()) { // the registration needed none, but the parts may
        const Credential_values held = message_.credentials.values();
        token_ = {held.token, held.referer, held.token_expiry, held.ssl_required};
    }
    if (!file.isOpen() && !file.open(QIODevice::ReadOnly))
        return fail_to_open_upload_();

    QByteArray bytes(upload_part_bytes, Qt::Uninitialized);
    const qint64 count = file.read(bytes.data(), bytes.size());
    if (count > 0) {
        bytes.truncate(static_cast<int>(count));
        return send_part_(bytes);
    }
    const bool whole = count == 0 && file.pos() >= upload_size_;
    file.close();
    if (whole)
        return multipart_upload_commit();
    fail_({-1, "File upload failed",
           "File upload failed. Unable to upload part for file: " + file.fileName()});
}

void Connect_message_sm::send_part_(const QByteArray& bytes) {
    checksum_.addData(bytes);
    uploaded_parts_.append(QString::number(uploaded_parts_.size() + 1));
    part_ = bytes;
    send_request_(part_request_(), &Connect_message_sm::multipart_upload_part);
}

Http_request Connect_message_sm::part_request_() const {
    const QString number = uploaded_parts_.last();
    QVariantMap fields = message_.form_fields;
    fields.insert("partId", number);
    Http_request request = authorized_request_(upload_url_("uploadPart"));
    set_multipart_body_(request, part_, message_.file_name + u'_' + number, fields);
    return request;
}

void Connect_message_sm::multipart_upload_commit() {
    upload_progress_ = upload_size_;
    report_upload_();
    is_committing_ = true;
    send_request_(commit_request_(), &Connect_message_sm::on_commit_reply_);
}

Http_request Connect_message_sm::commit_request_() const {
    QUrl url = upload_url_("commit");
    AddUrlQueryItem(url, "parts", uploaded_parts_.join(u','));
    AddUrlQueryItem(url, "checksum", QString::fromLatin1(checksum_.result().toHex()));
    Http_request request = authorized_request_(url);
    request.method = Http_request::Method::post;
    request.body = form_of_query(url);
    return request;
}

void Connect_message_sm::on_commit_reply_(Reply_code code) {
    if (needs_new_token(code))
        return invalid_cached_token();
    const bool committed = code == Reply_code::ok && report_upload_().is_success();
    finish_(committed ? Message_status::completed : Message_status::failed);
}

Upload_response Connect_message_sm::report_upload_() {
    Upload_response response;
    response.from_JSON(QString::fromUtf8(reply_bytes_));
    response.set_upload_bytes_size(upload_size_);
    response.set_upload_bytes_progress(upload_progress_);
    if (!response.is_empty())
        emit upload_status(response);
    return response;
}

QUrl Connect_message_sm::upload_url_(const QString& operation) const {
    const QString item = QString::fromLatin1(QUrl::toPercentEncoding(upload_item_id_));
    return with_path_appended(message_.url, "/uploads/" + item + u'/' + operation);
}

void Connect_message_sm::fail_to_open_upload_() {
    // A file sent in one piece need not have outlived the message's constructor.
    const QString name = message_.upload_in_parts && message_.upload_device
                             ? message_.upload_device->fileName()
                             : message_.file_name;
    fail_({-1, "File up load failed", "File upload failed. Unable to open file: " + name});
}

} // namespace VorlRuntimeQt
