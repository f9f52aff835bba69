#include "utility_qt/network_utility.h"

#include <QNetworkReply>
#include <QRegularExpression>

namespace NetworkUtility {

namespace {

constexpr char receivedProperty[] = "bytesReceived";

} // namespace

void watchLength(QNetworkReply* reply) {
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

bool isWebPage(const QByteArray& text) {
    // Behind a byte order mark, an XML declaration and comments.
    static const QRegularExpression opening(
        R"(^\x{FEFF}?\s*(<\?xml[^>]*>\s*)?(<!--.*?-->\s*)*<(!doctype\s+html|html)\b)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    const QByteArray start = text.left(2000);
    return start.left(100).contains('<') && opening.match(QString::fromUtf8(start)).hasMatch();
}

bool isUnaskedWebPage(const QNetworkReply& reply, const QUrl& asked, const QString& target,
                      const QByteArray& start) {
    const QString disposition = QString::fromUtf8(reply.rawHeader("Content-Disposition")).trimmed();
    const auto namesPage = [](const QString& name) {
        return name.contains(QLatin1String(".htm"), Qt::CaseInsensitive) ||
               name.contains(QLatin1String(".xhtm"), Qt::CaseInsensitive);
    };
    return isWebPage(start) && !namesPage(asked.fileName()) && !namesPage(target) &&
           !disposition.startsWith(QLatin1String("attachment"), Qt::CaseInsensitive);
}

} // namespace NetworkUtility
