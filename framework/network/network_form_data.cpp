#include "framework/network/network_form_data.h"

#include "framework/base/debug.h"

#include <QBuffer>
#include <QDateTime>
#include <QFileInfo>

namespace {

// As browsers do it, so that no name can end its quotes or its header.
QString escapedForHeader(QString text) {
    return text.replace('"', "%22").replace('\r', "%0D").replace('\n', "%0A");
}

} // namespace

bool NetworkFormData::isFileReference(const QVariant& value, const QString& uploadPrefix) {
    return !uploadPrefix.isEmpty() && value.toString().startsWith(uploadPrefix);
}

QString NetworkFormData::defaultContentType(const QString& suffix) {
    static const QHash<QString, const char*> types{
        {"png", "image/png"},       {"jpg", "image/jpeg"},  {"jpeg", "image/jpeg"},
        {"jfif", "image/jpeg"},     {"gif", "image/gif"},   {"tif", "image/tiff"},
        {"tiff", "image/tiff"},     {"txt", "text/plain"},  {"csv", "text/plain"},
        {"zip", "application/zip"}, {"mp3", "audio/basic"}, {"mpeg", "audio/basic"},
        {"xml", "text/xml"}};
    return types.value(suffix.toLower(), "application/octet-stream");
}

NetworkFormData::NetworkFormData(const QVariantMap& fields, const QString& uploadPrefix)
    : m_boundary(QString(27, '-') + QString::number(QDateTime::currentMSecsSinceEpoch())) {
    open(ReadOnly | Unbuffered); // so that pos() is where readData must read
    for (auto field = fields.begin(); field != fields.end(); ++field)
        if (!isFileReference(*field, uploadPrefix))
            append(disposition(field.key()) + "\r\n\r\n" + field->toString() + "\r\n");
    for (auto field = fields.begin(); field != fields.end(); ++field)
        if (isFileReference(*field, uploadPrefix) &&
            !appendFile(field.key(), field->toString().mid(uploadPrefix.size())))
            return;
    append("--" + m_boundary + "--\r\n");
}

QString NetworkFormData::disposition(const QString& key) const {
    return "--" + m_boundary + "\r\nContent-Disposition: form-data; name=\"" +
           escapedForHeader(key) + '"';
}

void NetworkFormData::append(const QString& text) {
    auto buffer = std::make_unique<QBuffer>();
    buffer->setData(text.toUtf8());
    buffer->open(ReadOnly);
    appendDevice(std::move(buffer), 0, -1);
}

void NetworkFormData::appendDevice(std::unique_ptr<QIODevice> device, qint64 offset, qint64 size) {
    offset = std::clamp<qint64>(offset, 0, device->size());
    const qint64 rest = device->size() - offset;
    size = size == -1 ? rest : std::clamp<qint64>(size, 0, rest);
    m_pieces.push_back({std::move(device), offset, size, m_size});
    m_size += size;
}

bool NetworkFormData::appendFile(const QString& key, const QString& reference) {
    QStringList elements = reference.split(';');
    const QString path = elements.takeFirst();
    QHash<QString, QString> options{{"type", defaultContentType(QFileInfo(path).suffix())},
                                    {"filename", QFileInfo(path).fileName()},
                                    {"offset", "0"},
                                    {"size", "-1"}};
    for (const QString& element : elements) {
        const QString name = element.section('=', 0, 0);
        if (element.contains('=') && options.contains(name))
            options[name] = element.mid(name.size() + 1);
        else
            qCDebug(FRAMEWORK_NETWORK) << Q_FUNC_INFO << "Skipping Parameter" << element;
    }

    auto file = std::make_unique<QFile>(path);
    if (!file->open(ReadOnly)) {
        qCDebug(FRAMEWORK_NETWORK) << Q_FUNC_INFO << "Cannot open: " << path;
        m_unreadablePath = path;
        return false;
    }
    append(disposition(key) + "; filename=\"" + escapedForHeader(options["filename"]) +
           "\"\r\nContent-Type: " + escapedForHeader(options["type"]) + "\r\n\r\n");
    appendDevice(std::move(file), options["offset"].toLongLong(), options["size"].toLongLong());
    append("\r\n");
    return true;
}

qint64 NetworkFormData::readData(char* data, qint64 maximum) {
    qint64 done = 0;
    for (const Piece& piece : m_pieces) {
        const qint64 within = pos() + done - piece.start;
        const qint64 count = std::min(piece.size - within, maximum - done);
        if (count <= 0)
            continue;
        if (!piece.device->seek(piece.offset + within) ||
            piece.device->read(data + done, count) != count) {
            emit readFailed();
            return -1;
        }
        done += count;
    }
    emit readProgress(double(pos() + done) / m_size);
    return done;
}
