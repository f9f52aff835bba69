#pragma once

#include "framework/core/property_set.h"

// The headers of a NetworkRequest: each key is a header's name. A cleared one is not sent.
// `referer` and `referrer` are both "Referer", and `userAgent` is "User-Agent".
class NetworkRequestHeaders : public PropertySet {
    Q_OBJECT
    Q_PROPERTY(QString referer READ referer WRITE setReferer NOTIFY refererChanged)
    Q_PROPERTY(QString referrer READ referer WRITE setReferer NOTIFY refererChanged)
    Q_PROPERTY(QString userAgent READ userAgent WRITE setUserAgent NOTIFY userAgentChanged)

public:
    explicit NetworkRequestHeaders(QObject* parent = nullptr);

    QString referer() const { return value("Referer").toString(); }
    void setReferer(const QString& referer);
    QString userAgent() const { return value("User-Agent").toString(); }
    void setUserAgent(const QString& userAgent);

signals:
    void refererChanged();
    void userAgentChanged();
};
