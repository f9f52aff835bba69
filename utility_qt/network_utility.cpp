/*
 * Judges replies by status, headers and content: whether they are whole, are web pages in place of
 * data, or carry an error within a successful answer. watchLength has to be called on a reply
 * before its data comes, since isCutShort compares the count that it keeps in a property of the
 * reply with the promised length. Without that count, any promised length looks missed.
 */
#include "utility_qt/network_utility.h"

#include "utility_qt/header_limit.h"
#include "utility_qt/picture_utility.h"
#include "utility_qt/server_text.h"

#include <QDateTime>
#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocale>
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
    // UTF-16 and packed text may be full of such bytes, hence the two exceptions. Zero is tested
    // apart because strchr would find it as the end of its own string. Bytes above 127 pass,
    // whether char is signed or not.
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

// Whether the object that begins the text also ends there.
bool isWholeObject(const QByteArray& json) {
    int depth = 0;
    bool isText = false;
    // In {"a":"}"} the first closing brace stands within a text and is passed over; the second
    // brings the depth from 1 to 0. The loop compares with `<` since a backslash at the very end
    // moves `at` beyond end().
    for (const char* at = json.begin(); at < json.end(); ++at) {
        if (isText && *at == '\\')
            ++at;
        else if (*at == '"')
            isText = !isText;
        else if (!isText && (*at == '{' || *at == '['))
            ++depth;
        else if (!isText && (*at == '}' || *at == ']') && --depth == 0)
            return true;
    }
    return false;
}

// Some servers forget to mask the quotes within a text, and then braces can't be counted.
bool endsTooEarly(const QByteArray& json) {
    constexpr int longestToken = 8; // of which the last one may be a part
    const QByteArray text = json.trimmed();
    QJsonParseError error;
    QJsonDocument::fromJson(text, &error);
    // Of 100 bytes, an error at 95 is past 92 and means that the text broke off; one at 40 is a
    // mistake in the middle.
    return error.error != QJsonParseError::NoError && error.offset > text.size() - longestToken;
}

bool isWholeXml(const QByteArray& xml) {
    static const QRegularExpression firstTag( // comments may hold tags
        R"(^(?>[^<]*(?:<!--.*?-->|<[?!](?!--)[^>]*>))*+[^<]*<([\w.:-]+))",
        QRegularExpression::DotMatchesEverythingOption);
    const auto root = firstTag.match(QString::fromLatin1(xml.left(4096)));
    // The closing tag is sought anywhere, as comments may follow it. With no tag in the first 4096
    // bytes the name is empty, and then any closing tag will do.
    return xml.trimmed().endsWith("/>") || xml.contains("</" + root.captured(1).toLatin1());
}

// Text of any kind may begin with a brace, so a name must follow.
bool isObject(const QByteArray& text) {
    const QByteArray start = text.left(100).trimmed();
    return start.startsWith('{') && start.mid(1).trimmed().startsWith('"');
}

// Empty for all that has no "error".
QJsonObject errorObjectIn(const QByteArray& body) {
    // The cheap tests spare large or unrelated bodies the parser. An "error" deeper in the text
    // passes them too, so the callers look the member up again.
    return body.size() <= longestRefusal && isObject(body) && body.contains("\"error\"")
               ? QJsonDocument::fromJson(body).object()
               : QJsonObject();
}

} // namespace

QUrl withoutDevice(const QUrl& url) {
    const QFileInfo file(url.toLocalFile());
    // Reading from a pipe or a device could wait or go on for ever; with a slash behind its name
    // it can't be opened. Files, folders and missing paths stay as they are.
    if (!url.isLocalFile() || !file.exists() || file.isFile() || file.isDir())
        return url;
    QUrl folder(url);
    folder.setPath(url.path() + '/'); // "Not a directory"
    return folder;
}

QString addressTemplate(const QString& address) {
    static const QRegularExpression encoded("%7B(\\w+)%7D",
                                            QRegularExpression::CaseInsensitiveOption);
    return QString(address).replace(encoded, "{\\1}");
}

int statusOf(const QNetworkReply& reply) {
    return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
}

QDateTime timeIn(const QByteArray& header) {
    const QString text = QString::fromLatin1(header).trimmed();
    QDateTime time = QLocale::c().toDateTime(text, "ddd, dd MMM yyyy hh:mm:ss 'GMT'");
    // The format takes GMT as mere letters, so the time was read as a local one; this sets the
    // zone without moving the hours.
    time.setTimeSpec(Qt::UTC);
    return time;
}

void watchLength(QNetworkReply* reply) {
    HeaderLimit::apply(*reply);
    // A request with a body starts only later, and Qt forgets the size that was set before.
    const auto limitBuffer = [reply] { reply->setReadBufferSize(reply->readBufferSize()); };
    QMetaObject::invokeMethod(reply, limitBuffer, Qt::QueuedConnection);
    QObject::connect(reply, &QNetworkReply::metaDataChanged, reply, limitBuffer);
    QObject::connect(reply, &QNetworkReply::downloadProgress, reply,
                     [reply](qint64 received) { reply->setProperty(receivedProperty, received); });
}

// With 1000 bytes promised and 600 counted, the reply is cut short. A missing Content-Length is
// read as 0, which no count is below.
bool isCutShort(const QNetworkReply& reply) {
    const int status = statusOf(reply);
    const bool hasBody = status >= 200 && status < 300 && status != 204 &&
                         reply.operation() != QNetworkAccessManager::HeadOperation &&
                         reply.request().attribute(QNetworkRequest::CustomVerbAttribute) != "HEAD";
    // The length of an encoded body says nothing about what Qt decodes from it.
    return reply.error() == QNetworkReply::NoError && hasBody &&
           !reply.hasRawHeader("Content-Encoding") &&
           reply.property(receivedProperty).toLongLong() <
               reply.rawHeader("Content-Length").toLongLong();
}

bool isCutShort(const QNetworkReply& reply, const QByteArray& body) {
    return isCutShort(reply) || (reply.error() == QNetworkReply::NoError && lacksEnd(body));
}

bool lacksEnd(const QByteArray& body) {
    // Both JSON tests must agree: unmasked quotes mislead the count, and the parser also objects
    // to what stands behind a whole object.
    return (isObject(body) && !isWholeObject(body) && endsTooEarly(body)) ||
           (body.startsWith("<?xml") && !isWholeXml(body)) || PictureUtility::isCutShort(body);
}

// 0 is what statusOf gives for a reply without an HTTP status. 503 passes, while 404, 501 and 505
// do not.
bool passesByItself(int status) {
    constexpr int timeout = 408, tooManyRequests = 429, notImplemented = 501, otherVersion = 505;
    return status == 0 || status == timeout || status == tooManyRequests ||
           (status >= 500 && status < 600 && status != notImplemented && status != otherVersion);
}

bool isOfGateway(int status) {
    constexpr int badGateway = 502, gatewayTimeout = 504, networkAuthenticationRequired = 511;
    return status == badGateway || status == gatewayTimeout ||
           status == networkAuthenticationRequired;
}

bool isNoAnswer(int status, const QByteArray& body) {
    constexpr int success = 200; // 204 says that there is nothing
    // {"error": {"code": 503}} is no answer, but a code of 400 is one. A missing code is read as
    // 0, which passesByItself would accept, hence `code > 0`.
    const int code = errorObjectIn(body)["error"].toObject()["code"].toInt();
    return (body.isEmpty() && status == success) || (code > 0 && passesByItself(code));
}

QString refusalIn(const QByteArray& body) {
    const QJsonObject object = errorObjectIn(body);
    const QJsonObject error = object["error"].toObject();
    // Data may have an "error" among other members, so it counts as a refusal only if it stands
    // alone and has a code.
    return object.size() == 1 && error.contains("code")
               ? readableText(error["message"].toString("The service reported an error."))
               : QString();
}

bool isUnaskedWebPage(const QNetworkReply& reply, const QUrl& asked, const QString& target,
                      const QByteArray& start) {
    const QString disposition = QString::fromUtf8(reply.rawHeader("Content-Disposition")).trimmed();
    const auto namesPage = [](const QString& name) {
        return name.contains(QLatin1String(".htm"), Qt::CaseInsensitive) ||
               name.contains(QLatin1String(".xhtm"), Qt::CaseInsensitive);
    };
    // The header is believed unless the bytes speak against it, so JSON sent as text/html is no
    // page. Without such a header the bytes themselves must open a page.
    const bool isPage = isCalledPage(reply) ? !isPlainlyNoPage(reply, start) : opensPage(start);
    return isPage && !namesPage(asked.fileName()) && !namesPage(target) &&
           !disposition.startsWith(QLatin1String("attachment"), Qt::CaseInsensitive);
}

// Goes by the status alone. 404 counts only if the caller rules out that the thing is missing;
// other errors, such as 500, give false.
bool isPageOfStranger(const QNetworkReply& reply, bool mayBeMissing) {
    constexpr int unauthorized = 401, forbidden = 403, notFound = 404, notAllowed = 405;
    const int status = statusOf(reply);
    return status < 400 || status == unauthorized || status == forbidden || status == notAllowed ||
           (status == notFound && !mayBeMissing);
}

} // namespace NetworkUtility
