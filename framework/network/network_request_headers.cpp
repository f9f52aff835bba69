#include "framework/network/network_request_headers.h"

NetworkRequestHeaders::NetworkRequestHeaders(QObject* parent) : PropertySet(this, parent) {
    connect(this, &QQmlPropertyMap::valueChanged, this, [this](const QString& key) {
        if (key.compare("Referer", Qt::CaseInsensitive) == 0)
            emit refererChanged();
        else if (key.compare("User-Agent", Qt::CaseInsensitive) == 0)
            emit userAgentChanged();
    });
}

void NetworkRequestHeaders::setReferer(const QString& referer) {
    store("Referer", referer);
    emit refererChanged();
}

void NetworkRequestHeaders::setUserAgent(const QString& userAgent) {
    store("User-Agent", userAgent);
    emit userAgentChanged();
}
