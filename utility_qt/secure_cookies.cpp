/*
 * Sets the secure flag on cookies from https URLs before the base jar sees them; flags already set
 * stay.
 */
#include "utility_qt/secure_cookies.h"

#include <QNetworkCookie>
#include <QUrl>

bool SecureCookies::setCookiesFromUrl(const QList<QNetworkCookie>& cookies, const QUrl& url) {
    QList<QNetworkCookie> kept = cookies;
    for (QNetworkCookie& cookie : kept)
        cookie.setSecure(cookie.isSecure() || url.scheme() == "https");
    return QNetworkCookieJar::setCookiesFromUrl(kept, url);
}
