#pragma once

#include <QString>
#include <QUrl>

namespace VorlRuntimeQt {

// Appends key=value to the URL's query; items of the same key stay. Pass plain text, not encoded:
// the server reads exactly these characters, "+", "%" and "&" included.
void AddUrlQueryItem(QUrl& url, const QString& key, const QString& value);

// The URL's query as the body of an "application/x-www-form-urlencoded" request.
QByteArray form_of_query(const QUrl& url);

// Whether the query has to go as such a form, since servers would refuse the URL.
inline bool is_too_long_for_get(const QUrl& url) {
    return form_of_query(url).size() > 2000;
}

// The URL with `path` behind its own, and its query kept.
QUrl with_path_appended(QUrl url, const QString& path);

// The address of one layer of a service, whose own may have a query or end with a slash.
QString url_of_sub_layer(const QString& service_url, int id);

// Scheme, host and port, which name whom to connect to.
QString server_of(const QUrl& url);

// Names the host, whichever scheme leads there: without "www.", and with a port that is unusual.
QString site_of(const QUrl& url);

// The https twin of an http URL; any other as it is.
QUrl with_https(QUrl url);

inline bool is_https(const QUrl& url) {
    return url.scheme() == QLatin1String("https");
}

} // namespace VorlRuntimeQt
