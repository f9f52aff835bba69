#pragma once

#include "runtime_qt/network/credentials/user_credentials_impl.h"
#include "utility_qt/network_utility.h"

#include <QUrl>

#include <chrono>
#include <functional>
#include <optional>

class QIODevice;

namespace VorlRuntimeQt {

// One request, with the secrets it carries and where they may go.
struct Http_request {
    enum class Method {
        get,
        post,       // sends `body`, or what `open_body` gives
        post_query, // sends the URL's query as a form
    };

    // Where a redirect may lead. None leads from https to http, and the token and the HTTP account
    // stay at `home` in any case.
    enum class Redirects {
        anywhere,
        home_only, // the body is a secret, or the answer says where secrets go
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
    // Such a request is sent at most once.
    bool is_changing() const { return changes || (method == Method::post && !asks_only); }

    // What to send next after a redirect with this status; nothing when it must not be followed.
    std::optional<Http_request> redirected(int status, const QUrl& target) const;

    QUrl url;
    QUrl home; // names the origin that the secrets belong to
    Method method = Method::get;
    Redirects redirects = Redirects::anywhere;
    QByteArray body;
    // For a body that is read as it is sent. Gives an open device that can seek, anew for each
    // redirect; null fails the request.
    std::function<std::unique_ptr<QIODevice>()> open_body;
    // Told of a transfer's body as it leaves, from 0 again after a redirect or a challenge.
    std::function<void(qint64 sent, qint64 total)> on_upload_progress;
    QString content_type; // a POST without one is a form
    QString referer;
    QString token;                  // as added to `url`
    Shared_credentials credentials; // answer an HTTP challenge
    qint64 range_start = -1;        // negative for the whole body
    QByteArray if_range;            // the range counts only while the file has this validator
    bool uncompressed = false;      // so that lengths and ranges count the file's own bytes
    bool changes = false;           // something on the server, though it is no `post`
    bool may_be_repeated = false;   // a `post`, by its sender, who soon learns of a lost answer
    bool is_light = false;          // no work for the server, whose silence is given up sooner
    bool is_cheap = false;          // little work, so that a silent one is soon sent once more
    bool is_to_be_drawn = true;     // so that a picture without its end counts as cut off
    bool may_be_missing = false; // a file that the server may not have, and says so in a web page
    bool asks_only = false;      // a `post` of `body` that is repeated like any question
    // How long the server may stay silent, if that is longer than the client's time-out.
    std::chrono::milliseconds timeout{0};
    // Several tiles arrive at once.
    static constexpr qint64 largest_tile_bytes = 1 << 24;
    static constexpr qint64 largest_image_bytes = 1 << 26;

    // A transfer that gathers its reply in memory fails beyond this.
    qint64 max_reply_bytes = NetworkUtility::largestAnswerInMemory;
};

} // namespace VorlRuntimeQt
