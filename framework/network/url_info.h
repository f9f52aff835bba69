#pragma once

#include <QObject>
#include <QUrl>
#include <QVariantMap>

// A URL taken apart for QML. Writing a component changes `url`.
//
// `host`, `userName`, `password` and `path` are plain texts; in the other components a "%" begins a
// percent-encoding. A component that the URL lacks is empty.
class UrlInfo : public QObject {
    Q_OBJECT
    // The whole URL.
    Q_PROPERTY(QUrl url READ url WRITE setUrl NOTIFY urlChanged)
    // What stands before the first ":", such as "https".
    Q_PROPERTY(QString scheme READ scheme WRITE setScheme NOTIFY urlChanged)
    Q_PROPERTY(QString host READ host WRITE setHost NOTIFY urlChanged)
    Q_PROPERTY(QString userName READ userName WRITE setUserName NOTIFY urlChanged)
    Q_PROPERTY(QString password READ password WRITE setPassword NOTIFY urlChanged)
    // `userName` and `password`, as "name:password".
    Q_PROPERTY(QString userInfo READ userInfo WRITE setUserInfo NOTIFY urlChanged)
    // All between "//" and the path: user, host and port.
    Q_PROPERTY(QString authority READ authority WRITE setAuthority NOTIFY urlChanged)
    Q_PROPERTY(QString path READ path WRITE setPath NOTIFY urlChanged)
    // What follows "#".
    Q_PROPERTY(QString fragment READ fragment WRITE setFragment NOTIFY urlChanged)
    // What follows "?".
    Q_PROPERTY(QString query READ query WRITE setQuery NOTIFY urlChanged)
    Q_PROPERTY(int port READ port WRITE setPort NOTIFY urlChanged)
    // The path that a "file:" URL names; empty for others. Writing it makes such a URL.
    Q_PROPERTY(QString localFile READ localFile WRITE setLocalFile NOTIFY urlChanged)
    Q_PROPERTY(
        QVariantMap queryParameters READ queryParameters WRITE setQueryParameters NOTIFY urlChanged)
    Q_PROPERTY(QString queryPairDelimiter READ queryPairDelimiter WRITE setQueryPairDelimiter NOTIFY
                   urlChanged)
    // The character between a parameter's name and its value, at first "=". An empty text stands
    // for that.
    Q_PROPERTY(QString queryValueDelimiter READ queryValueDelimiter WRITE setQueryValueDelimiter
                   NOTIFY urlChanged)
    // The end of `host` under which names are registered, with its dot, such as ".co.uk".
    Q_PROPERTY(QString topLevelDomain READ topLevelDomain NOTIFY urlChanged)
    // The last name in `path`.
    Q_PROPERTY(QString fileName READ fileName NOTIFY urlChanged)
    // Whether there is a "#", even with nothing after it.
    Q_PROPERTY(bool hasFragment READ hasFragment NOTIFY urlChanged)
    // Whether there is a "?", even with nothing after it.
    Q_PROPERTY(bool hasQuery READ hasQuery NOTIFY urlChanged)
    // Whether there is no URL at all.
    Q_PROPERTY(bool isEmpty READ isEmpty NOTIFY urlChanged)
    // False for an empty URL, too.
    Q_PROPERTY(bool isValid READ isValid NOTIFY urlChanged)
    // Whether it is a "file:" URL.
    Q_PROPERTY(bool isLocalFile READ isLocalFile NOTIFY urlChanged)

public:
    explicit UrlInfo(QObject* parent = nullptr) : QObject(parent) {}
    explicit UrlInfo(const QUrl& url, QObject* parent = nullptr) : QObject(parent), m_url(url) {}

    QUrl url() const { return m_url; }
    void setUrl(const QUrl& url);
    QString scheme() const { return m_url.scheme(); }
    void setScheme(const QString& scheme);
    QString host() const { return m_url.host(); }
    void setHost(const QString& host);
    QString userName() const { return m_url.userName(); }
    void setUserName(const QString& userName);
    QString password() const { return m_url.password(); }
    void setPassword(const QString& password);
    QString userInfo() const { return m_url.userInfo(); }
    void setUserInfo(const QString& userInfo);
    QString authority() const { return m_url.authority(); }
    void setAuthority(const QString& authority);
    QString path() const { return m_url.path(); }
    void setPath(const QString& path);
    QString fragment() const { return m_url.fragment(); }
    void setFragment(const QString& fragment);
    QString query() const { return m_url.query(); }
    void setQuery(const QString& query);
    // -1 for none.
    int port() const { return m_url.port(); }
    void setPort(int port);
    QString localFile() const { return m_url.toLocalFile(); }
    void setLocalFile(const QString& path);

    // The query, split at the two delimiters; of a repeated key, the last value. Names and values
    // are plain texts: "+49 30" arrives as that, and what others have written as "a+b" is "a b".
    QVariantMap queryParameters() const;
    void setQueryParameters(const QVariantMap& parameters);
    // The character between two parameters, at first "&". An empty text stands for that.
    QString queryPairDelimiter() const { return m_pairDelimiter; }
    void setQueryPairDelimiter(const QString& delimiter);
    QString queryValueDelimiter() const { return m_valueDelimiter; }
    void setQueryValueDelimiter(const QString& delimiter);

    QString topLevelDomain() const;
    QString fileName() const { return m_url.fileName(); }
    bool hasFragment() const { return m_url.hasFragment(); }
    bool hasQuery() const { return m_url.hasQuery(); }
    bool isEmpty() const { return m_url.isEmpty(); }
    bool isValid() const { return m_url.isValid(); }
    bool isLocalFile() const { return m_url.isLocalFile(); }

    // Whether the other URL is on the same host and its path lies below this one.
    Q_INVOKABLE bool isParentOf(const QUrl& url) const { return m_url.isParentOf(url); }
    // Takes what people type: "example.com" becomes "http://example.com". With a
    // `workingDirectory`, it is the name of a file there, unless it begins like "http:". Returns
    // whether the new URL is valid.
    Q_INVOKABLE bool fromUserInput(const QString& userInput,
                                   const QString& workingDirectory = QString());
    // Takes the text as it stands. Returns whether the new URL is valid.
    Q_INVOKABLE bool fromString(const QString& string);

signals:
    void urlChanged();

private:
    template <class Value, class... Mode>
    void setComponent(void (QUrl::*set)(Value, Mode...), std::type_identity_t<Value> value,
                      Mode... mode);
    void setDelimiter(QChar& delimiter, const QString& text, QChar usual);

    QUrl m_url;
    QChar m_pairDelimiter = '&';
    QChar m_valueDelimiter = '=';
};
