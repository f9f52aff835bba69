#include "utility_qt/network_utility.h"

#include <QNetworkReply>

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

} // namespace NetworkUtility
