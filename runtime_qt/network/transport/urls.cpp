#include "runtime_qt/network/transport/urls.h"

namespace VorlRuntimeQt {

void AddUrlQueryItem(QUrl& url, const QString& key, const QString& value) {
    // QUrlQuery leaves "+" and "%41" alone, which a server takes for a blank and an "A".
    const auto encoded = [](const QString& text) {
        return QString::fromLatin1(QUrl::toPercentEncoding(text, ",:/*()'"));
    };
    QString query = url.query(QUrl::FullyEncoded);
    if (!query.isEmpty() && !query.endsWith(u'&'))
        query += u'&';
    url.setQuery(query + encoded(key) + u'=' + encoded(value));
}

QByteArray form_of_query(const QUrl& url) {
    return url.query(QUrl::FullyEncoded).toLatin1();
}

QUrl with_path_appended(QUrl url, const QString& path) {
    QString own = url.path(QUrl::FullyEncoded);
    if (own.endsWith(u'/') && path.startsWith(u'/'))
        own.chop(1);
    url.setPath(own + path, QUrl::TolerantMode);
    return url;
}

QString url_of_sub_layer(const QString& service_url, int id) {
    return with_path_appended(QUrl(service_url), u'/' + QString::number(id))
        .toString(QUrl::FullyEncoded);
}

QString server_of(const QUrl& url) {
    return url.scheme() + u':' + url.host() + u':' + QString::number(url.port());
}

QString site_of(const QUrl& url) {
    const QString host = url.host();
    const QString name = host.startsWith("www.") ? host.mid(4) : host;
    const int port = url.port() == (is_https(url) ? 443 : 80) ? -1 : url.port();
    return port < 0 ? name : name + u':' + QString::number(port);
}

QUrl with_https(QUrl url) {
    if (url.scheme() == QLatin1String("http")) {
        url.setScheme("https");
        if (url.port() == 80)
            url.setPort(-1);
    }
    return url;
}

} // namespace VorlRuntimeQt
