#pragma once

#include <QNetworkCookieJar>

// Cookies that have come by https go nowhere by http, also where the server forgot to say so.
class SecureCookies : public QNetworkCookieJar {
public:
    using QNetworkCookieJar::QNetworkCookieJar;

    bool setCookiesFromUrl(const QList<QNetworkCookie>& cookies, const QUrl& url) override;
};
