#include "framework/network/url_info.h"

#include "utility_qt/file_utility.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/plain_value.h"

#include <QDebug>
#include <QUrlQuery>

void UrlInfo::setUrl(const QUrl& url) {
    if (url == m_url)
        return;
    m_url = url;
    emit urlChanged();
}

template <class Value, class... Mode>
void UrlInfo::setComponent(void (QUrl::*set)(Value, Mode...), std::type_identity_t<Value> value,
                           Mode... mode) {
    QUrl url = m_url;
    (url.*set)(value, mode...);
    setUrl(url);
}

void UrlInfo::setScheme(const QString& scheme) {
    setComponent(&QUrl::setScheme, scheme);
}

void UrlInfo::setHost(const QString& host) {
    setComponent(&QUrl::setHost, host, QUrl::DecodedMode);
}

void UrlInfo::setUserName(const QString& userName) {
    setComponent(&QUrl::setUserName, userName, QUrl::DecodedMode);
}

void UrlInfo::setPassword(const QString& password) {
    setComponent(&QUrl::setPassword, password, QUrl::DecodedMode);
}

void UrlInfo::setUserInfo(const QString& userInfo) {
    setComponent(&QUrl::setUserInfo, userInfo, QUrl::TolerantMode);
}

void UrlInfo::setAuthority(const QString& authority) {
    setComponent(&QUrl::setAuthority, authority, QUrl::TolerantMode);
}

void UrlInfo::setPath(const QString& path) {
    setComponent(&QUrl::setPath, path, QUrl::DecodedMode);
}

void UrlInfo::setFragment(const QString& fragment) {
    setComponent(&QUrl::setFragment, fragment, QUrl::TolerantMode);
}

void UrlInfo::setQuery(const QString& query) {
    setComponent<const QString&, QUrl::ParsingMode>(&QUrl::setQuery, query, QUrl::TolerantMode);
}

void UrlInfo::setPort(int port) {
    setComponent(&QUrl::setPort, port);
}

void UrlInfo::setLocalFile(const QString& path) {
    if (const QString resolved = FileUtility::resolvedPath(path); resolved != localFile())
        setUrl(QUrl::fromLocalFile(resolved));
}

QVariantMap UrlInfo::queryParameters() const {
    QUrlQuery query;
    query.setQueryDelimiters(m_valueDelimiter, m_pairDelimiter);
    query.setQuery(m_url.query());
    // In forms, and so in most queries, "+" stands for a blank, of which QUrlQuery knows nothing.
    const auto decoded = [](QString text) {
        return QUrl::fromPercentEncoding(text.replace('+', ' ').toUtf8());
    };
    QVariantMap parameters;
    for (const auto& [key, value] : query.queryItems())
        parameters[decoded(key)] = decoded(value);
    return parameters;
}

void UrlInfo::setQueryParameters(const QVariantMap& parameters) {
    const QByteArray delimiters = (QString(m_pairDelimiter) + m_valueDelimiter).toUtf8();
    const auto encoded = [&](const QString& text) {
        return QString::fromLatin1(QUrl::toPercentEncoding(text, {}, delimiters));
    };
    QStringList query;
    for (auto parameter = parameters.begin(); parameter != parameters.end(); ++parameter) {
        const PlainValue plain(*parameter);
        if (plain.isRefused())
            qWarning().noquote() << "A URL cannot have the parameter" << parameter.key() + ':'
                                 << plain.refusal();
        else
            query += encoded(parameter.key()) + m_valueDelimiter +
                     encoded(JsonUtility::textOf(plain.value()));
    }
    m_url.setQuery(query.isEmpty() ? QString() : query.join(m_pairDelimiter));
    emit urlChanged();
}

void UrlInfo::setQueryPairDelimiter(const QString& delimiter) {
    setDelimiter(m_pairDelimiter, delimiter, '&');
}

void UrlInfo::setQueryValueDelimiter(const QString& delimiter) {
    setDelimiter(m_valueDelimiter, delimiter, '=');
}

void UrlInfo::setDelimiter(QChar& delimiter, const QString& text, QChar usual) {
    if (text.startsWith(delimiter))
        return;
    delimiter = text.isEmpty() ? usual : text.front();
    emit urlChanged();
}

QString UrlInfo::topLevelDomain() const {
    QT_WARNING_PUSH
    QT_WARNING_DISABLE_DEPRECATED // Qt 5 has no other way to the public suffix list
    return m_url.topLevelDomain();
    QT_WARNING_POP
}

bool UrlInfo::fromUserInput(const QString& userInput, const QString& workingDirectory) {
    m_url = workingDirectory.isEmpty()
                ? QUrl::fromUserInput(userInput)
                : QUrl::fromUserInput(userInput, workingDirectory, QUrl::AssumeLocalFile);
    emit urlChanged();
    return isValid();
}

bool UrlInfo::fromString(const QString& string) {
    m_url = QUrl(string);
    emit urlChanged();
    return isValid();
}
