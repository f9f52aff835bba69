#include "runtime_qt/network/messages.h"

#include "runtime_qt/core/service_error.h"
#include "runtime_qt/network/upload_response.h"
#include "utility_qt/secret_utility.h"

#include <QDebug>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>

namespace VorlRuntimeQt {

Connect_message::Connect_message(int id, const QUrl& url, const Shared_credentials& credentials,
                                 Request_type request_type, const QByteArray& body,
                                 const QString& content_type)
    : request_type(request_type), id(id), url(url), credentials(credentials), body(body),
      content_type(content_type) {}

Connect_message::Connect_message(int id, const QUrl& url, const Shared_credentials& credentials,
                                 const QByteArray& body, const QString& file_name,
                                 const QString& part_name, const QString& content_type,
                                 const QVariantMap& form_fields)
    : request_type(Request_type::post), id(id), url(url), credentials(credentials),
      file_name(file_name), part_name(part_name), body(body), content_type(content_type),
      form_fields(form_fields) {}

Connect_message::Connect_message(int id, const QUrl& url, const Shared_credentials& credentials,
                                 QFile* file, const QString& part_name, const QString& content_type,
                                 bool upload_in_parts)
    : request_type(Request_type::post), id(id), url(url), credentials(credentials),
      upload_device(file), part_name(part_name), content_type(content_type),
      upload_in_parts(upload_in_parts), upload_unreadable(!file) {
    if (!file)
        return;
    file_name = QFileInfo(*file).fileName();
    if (upload_in_parts)
        return;
    const bool was_open = file->isOpen();
    if (!was_open && !file->open(QIODevice::ReadOnly)) {
        upload_unreadable = true;
        return;
    }
    const qint64 expected = file->size() - file->pos();
    body = file->readAll();
    upload_unreadable = body.size() < expected;
    if (!was_open)
        file->close();
}

// Services give their reasons in all three.
QString Tile_request_message::start_of_reason() const {
    constexpr int readable_length = 500;
    const QString text = QString::fromUtf8(data.left(readable_length)).simplified();
    return text.startsWith('<') || text.startsWith('{') ? text : QString();
}

QString Tile_request_message::reason_for_no_picture() const {
    const QString text = start_of_reason();
    if (text.isEmpty())
        return "The service sends no picture.";
    ServiceError error;
    error.fromJson(text);
    static const QRegularExpression tags("<[^>]*>?");
    const QString reason =
        error.isEmpty() ? QString(text).replace(tags, " ").simplified() : error.message();
    return "The service sends no picture: " + SecretUtility::masked(reason);
}

// A service may also say that it is out of order by an error object, which is meant for the log.
QString Tile_request_message::reason_of_loss() const {
    return data.startsWith('{') ? QString() : QString::fromUtf8(data);
}

QDebug operator<<(QDebug debug, const Connect_message& message) {
    const QDebugStateSaver saver(debug);
    debug.nospace().noquote() << "Connect_message(";
    if (message.status != Message_status::none) {
        const QString body = message.file_name.isEmpty()
                                 ? SecretUtility::masked(QString::fromUtf8(message.body))
                                 : QStringLiteral("<%1 bytes>").arg(message.body.size());
        debug << static_cast<int>(message.layer_kind) << ',' << message.id << ','
              << SecretUtility::masked(message.url) << ',' << message.credentials.values().username
              << ',' << static_cast<int>(message.request_type) << ',' << body << ','
              << message.content_type << ',' << message.part_name << ',' << message.wants_json;
    }
    return debug << ')';
}

QDebug operator<<(QDebug debug, const Tile_request_message& message) {
    const QDebugStateSaver saver(debug);
    debug.nospace().noquote() << "TileRequestMessage(";
    if (message.status != Message_status::none) {
        debug << SecretUtility::masked(message.url) << ',' << message.layer_id << ',' << message.row
              << ',' << message.column << ',' << message.level;
    }
    return debug << ')';
}

void register_message_types() {
    qRegisterMetaType<Connect_message>("Connect_message");
    qRegisterMetaType<Tile_request_message>("Tile_request_message");
    qRegisterMetaType<Upload_response>("Upload_response");
}

} // namespace VorlRuntimeQt
