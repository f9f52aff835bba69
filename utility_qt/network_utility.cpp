#include "utility_qt/network_utility.h"

#include <QNetworkReply>
#include <QRegularExpression>

#include <algorithm>
#include <cstring>

namespace NetworkUtility {

namespace {

constexpr char receivedProperty[] = "bytesReceived";

// Behind a byte order mark, an XML declaration and comments.
bool opensPage(const QByteArray& text) {
    static const QRegularExpression opening(
        R"(^\x{FEFF}?\s*(<\?xml[^>]*>\s*)?(<!--.*?-->\s*)*<(!doctype\s+html|html)\b)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    const QByteArray start = text.left(2000);
    return start.left(100).contains('<') && opening.match(QString::fromUtf8(start)).hasMatch();
}

bool isCalledPage(const QNetworkReply& reply) {
    const QByteArray type = reply.rawHeader("Content-Type").trimmed().toLower();
    return type.startsWith("text/html") || type.startsWith("application/xhtml");
}

bool isBinary(const QNetworkReply& reply, const QByteArray& start) {
    const bool isUtf16 = start.startsWith("\xFF\xFE") || start.startsWith("\xFE\xFF");
    const bool isPacked =
        start.startsWith("\x1F\x8B") && reply.hasRawHeader("Content-Encoding"); // a packed page
    return !isUtf16 && !isPacked && std::ranges::any_of(start.left(4096), [](char byte) {
        return byte == 0 || (byte > 0 && byte < ' ' && !std::strchr("\t\n\v\f\r\x1B", byte));
    });
}

// JSON, XML, or no text at all.
bool isPlainlyNoPage(const QNetworkReply& reply, const QByteArray& start) {
    const QByteArray text = start.left(100).trimmed();
    return text.startsWith('{') || text.startsWith('[') ||
           (text.startsWith("<?xml") && !opensPage(start)) || isBinary(reply, start);
}

} // namespace

void watchLength(QNetworkReply* reply) {
    // A request with a body starts only later, and Qt forgets the size that was set before.
    const auto limitBuffer = [reply] { reply->setReadBufferSize(reply->readBufferSize()); };
    QMetaObject::invokeMethod(reply, limitBuffer, Qt::QueuedConnection);
    QObject::connect(reply, &QNetworkReply::metaDataChanged, reply, limitBuffer);
    QObject::connect(reply, &QNetworkReply::downloadProgress, reply,
                     [reply](qint64 received) { reply->setProperty(receivedProperty, received); });
}

bool isCutShort(const QNetworkReply& reply) {
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    const bool hasBody = status >= 200 && status < 300 && status != 204 &&
                         reply.operation() != QNetworkAccessManager::HeadOperation &&
                         reply.request().attribute(QNetworkRequest::CustomVerbAttribute) != "HEAD";
    // The length of an encoded body says nothing about what Qt decodes from it.
    return reply.error() == QNetworkReply::NoError && hasBody &&
           !reply.hasRawHeader("Content-Encoding") &&
           reply.property(receivedProperty).toLongLong() <
               reply.rawHeader("Content-Length").toLongLong();
}

std::chrono::milliseconds longestLull() {
    const std::chrono::milliseconds ofTest(qEnvironmentVariableIntValue("KARTIX_TEST_TIMEOUT_MS"));
    return ofTest.count() > 0 ? ofTest / 4 : std::chrono::seconds(30);
}

bool sendsParts(const QNetworkReply& reply) {
    return reply.rawHeader("Accept-Ranges") == "bytes" || filePartIn(reply);
}

// A weak tag may not be used for ranges.
QByteArray versionOfFile(const QNetworkReply& reply) {
    const QByteArray tag = reply.rawHeader("ETag");
    return tag.isEmpty() || tag.startsWith("W/") ? reply.rawHeader("Last-Modified") : tag;
}

std::optional<FilePart> filePartIn(const QNetworkReply& reply) {
    static const QRegularExpression form(R"(^bytes (\d+)-\d+/(\d+|\*)$)");
    const auto range = form.match(QString::fromLatin1(reply.rawHeader("Content-Range")));
    if (reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt() != 206 ||
        !range.hasMatch())
        return std::nullopt;
    return FilePart{range.captured(1).toLongLong(),
                    range.captured(2) == "*" ? -1 : range.captured(2).toLongLong()};
}

bool isUnaskedWebPage(const QNetworkReply& reply, const QUrl& asked, const QString& target,
                      const QByteArray& start) {
    const QString disposition = QString::fromUtf8(reply.rawHeader("Content-Disposition")).trimmed();
    const auto namesPage = [](const QString& name) {
        return name.contains(QLatin1String(".htm"), Qt::CaseInsensitive) ||
               name.contains(QLatin1String(".xhtm"), Qt::CaseInsensitive);
    };
    const bool isPage = isCalledPage(reply) ? !isPlainlyNoPage(reply, start) : opensPage(start);
    return isPage && !namesPage(asked.fileName()) && !namesPage(target) &&
           !disposition.startsWith(QLatin1String("attachment"), Qt::CaseInsensitive);
}

} // namespace NetworkUtility
