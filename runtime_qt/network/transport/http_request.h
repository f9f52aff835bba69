#pragma once

#include "runtime_qt/network/credentials/user_credentials_impl.h"

#include <QUrl>

#include <optional>

namespace VorlRuntimeQt {

// One request, with the secrets it carries and where they may go.
struct Http_request {
    enum class Method {
        get,
        post,       // sends `body`
        post_query, // sends the URL's query as a form
    };

    // Where a redirect may lead. The token and the HTTP account stay at `home` in any case.
    enum class Redirects {
        anywhere,
        never_to_http, // the answer must be trustworthy
        home_only,     // the body is a secret
    };

    Http_request() = default;
    // A GET that is at home at `url`, with the credentials' referer and without a token.
    Http_request(const QUrl& url, const Shared_credentials& credentials);

    // Appends the query item "token", unless the token is empty or `url` is not at home. A token
    // that is `https_only` takes the request to https.
    void add_token(const QString& token, bool https_only);
    // The same with the credentials' own.
    void add_token();

    // GET, or the query as a form, as the runtime's POST switch says.
    void obey_post_switch();

    bool is_at_home() const;

    // What to send next after a redirect with this status; nothing when it must not be followed.
    std::optional<Http_request> redirected(int status, const QUrl& target) const;

    QUrl url;
    QUrl home; // names the origin that the secrets belong to
    Method method = Method::get;
    Redirects redirects = Redirects::anywhere;
    QByteArray body;
    QString content_type; // a POST without one is a form
    QString referer;
    QString token;                  // as added to `url`
    Shared_credentials credentials; // answer an HTTP challenge
    qint64 range_start = -1;        // negative for the whole body
    bool uncompressed = false;      // so that lengths and ranges count the file's own bytes
};

} // namespace VorlRuntimeQt
