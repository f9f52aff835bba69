#include "testing/qt/http_request.h"

#include <QRegularExpression>
#include <QUrl>

#include <stdexcept>

namespace Testing {
namespace {

using Fields = QMap<QString, QString>;

const QByteArray endOfHead = QByteArrayLiteral("\r\n\r\n");

Fields parseUrlEncoded(QByteArray text) {
    Fields fields;
    for (const QByteArray& item : text.replace('+', ' ').split('&')) {
        if (item.isEmpty())
            continue;
        const int equals = item.contains('=') ? item.indexOf('=') : item.size();
        const QString value = QUrl::fromPercentEncoding(item.mid(equals + 1));
        fields[QUrl::fromPercentEncoding(item.left(equals))] = value.isNull() ? QString("") : value;
    }
    return fields;
}

Fields parseHeaders(const QStringList& lines) {
    Fields headers;
    for (const QString& line : lines) {
        if (!line.contains(':'))
            throw std::runtime_error("a header line has no colon");
        QString& value = headers[line.section(':', 0, 0).toLower()];
        value += (value.isEmpty() ? "" : ", ") + line.section(':', 1).trimmed();
    }
    return headers;
}

// The value of `name` in a header like `form-data; name="a"`; a null string when it is absent.
QString headerAttribute(const QString& header, const QString& name) {
    const QRegularExpression pattern(R"(;\s*)" + name + R"re(=(?|"((?:\\.|[^"\\])*)"|([^;]*)))re");
    return pattern.match(header).captured(1);
}

void addFormPart(HttpRequest& request, const QByteArray& part) {
    const int headSize = part.indexOf(endOfHead);
    if (headSize < 0)
        throw std::runtime_error("a form part has no head");
    const Fields headers =
        parseHeaders(QString::fromUtf8(part.left(headSize)).split("\r\n", Qt::SkipEmptyParts));
    const QString name = headerAttribute(headers["content-disposition"], "name");
    const QString fileName = headerAttribute(headers["content-disposition"], "filename");
    const QByteArray content = part.mid(headSize + endOfHead.size());
    if (fileName.isNull())
        request.form[name] = QString::fromUtf8(content);
    else
        request.files[name] = {fileName, headers["content-type"], content};
}

void parseMultipart(HttpRequest& request, const QString& boundary) {
    const QByteArray delimiter = "\r\n--" + boundary.toUtf8();
    const QByteArray body = "\r\n" + request.body;
    for (int at = body.indexOf(delimiter); at >= 0;) {
        const int start = at + delimiter.size();
        if (body.mid(start, 2) == "--")
            return;
        at = body.indexOf(delimiter, start);
        if (at >= 0)
            addFormPart(request, body.mid(start, at - start));
    }
    throw std::runtime_error("a multipart body has no closing boundary");
}

void parseForm(HttpRequest& request) {
    const QString type = request.headers.value("content-type");
    if (type.startsWith("application/x-www-form-urlencoded", Qt::CaseInsensitive))
        request.form = parseUrlEncoded(request.body);
    else if (type.startsWith("multipart/form-data", Qt::CaseInsensitive))
        parseMultipart(request, headerAttribute(type, "boundary"));
}

HttpRequest parseHead(const QByteArray& head) {
    static const QRegularExpression requestLine(
        R"(^(\w+) ((?:https?://[^/? ]*)?([^? ]*)\??([^ ]*)) HTTP/1\.[01]$)");
    QStringList lines = QString::fromUtf8(head).split("\r\n");
    const QRegularExpressionMatch line = requestLine.match(lines.takeFirst());
    if (!line.hasMatch())
        throw std::runtime_error("the request line is malformed");
    HttpRequest request;
    request.method = line.captured(1);
    request.target = line.captured(2);
    request.path = QUrl::fromPercentEncoding(line.captured(3).toUtf8());
    request.query = parseUrlEncoded(line.captured(4).toUtf8());
    request.headers = parseHeaders(lines);
    return request;
}

} // namespace

HttpRequest withoutBulk(HttpRequest request, int bytes) {
    if (request.body.size() > bytes) {
        request.body.clear();
        for (UploadedFile& file : request.files)
            file.content.clear();
    }
    return request;
}

std::optional<HttpRequest> takeRequest(QByteArray& received) {
    // Said at once, or a client that begins a TLS handshake here would wait for ever.
    if (!received.isEmpty() && (received.at(0) < 'A' || received.at(0) > 'Z'))
        throw std::runtime_error("the request begins with no method");
    const int headSize = received.indexOf(endOfHead);
    if (headSize < 0)
        return std::nullopt;
    HttpRequest request = parseHead(received.left(headSize));

    bool isNumber = false;
    const int length = request.headers.value("content-length", "0").toInt(&isNumber);
    if (!isNumber || length < 0 || request.headers.contains("transfer-encoding"))
        throw std::runtime_error("the body has no usable Content-Length");
    const int bodyStart = headSize + endOfHead.size();
    if (received.size() - bodyStart < length)
        return std::nullopt;
    request.body = received.mid(bodyStart, length);
    received.remove(0, bodyStart + length);
    parseForm(request);
    return request;
}

} // namespace Testing
