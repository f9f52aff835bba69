#pragma once

// An example:
//
//     const QUrl url("https://maps.example/query?token=abc&f=json");
//     qWarning() << "No answer from" << SecretUtility::masked(url); // …?token=***&f=json
//     const bool mayGetToken = SecretUtility::mayReceiveSecretOf(QUrl("https://other.example"),
//     url);

#include <QUrl>
#include <QVariant>

// Keeps passwords, tokens, client secrets and authorisation codes out of logs and error texts, and
// away from hosts they don't belong to. For any thread.
class SecretUtility {
public:
    // Whether a parameter, property, header or JSON member of this name holds a secret.
    static bool isSecretName(const QString& name);

    // The text with "***" in place of the secrets in it: `name=value` of queries and form bodies,
    // `"name": "value"` of JSON, the password of a URL.
    static QString masked(const QString& text);
    static QString masked(const QUrl& url);

    // The value of `name` as a log may show it. Looks into texts, URLs, lists and maps.
    static QVariant masked(const QString& name, const QVariant& value);

    // Whether a secret of `owner` may be sent to `target`: the same scheme, host and port, or the
    // step up from http to https on their standard ports.
    static bool mayReceiveSecretOf(const QUrl& target, const QUrl& owner);
};
