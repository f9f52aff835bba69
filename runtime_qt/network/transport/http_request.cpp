#include "runtime_qt/network/transport/http_request.h"

#include "runtime_qt/core/kartix_runtime.h"
#include "runtime_qt/network/transport/urls.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/secret_utility.h"

namespace VorlRuntimeQt {
namespace {

// Only our own token goes: a storage host may sign its links with a "token" of its own.
void remove_token_from_query(QUrl& url, const QString& token) {
    QByteArrayList kept;
    for (const QByteArray& item : form_of_query(url).split('&')) {
        if (QUrl::fromPercentEncoding(item.mid(item.indexOf('=') + 1)) != token)
            kept.append(item);
    }
    url.setQuery(kept.isEmpty() ? QString() : QString::fromLatin1(kept.join('&')));
}

} // namespace

Http_request::Http_request(const QUrl& url, const Shared_credentials& credentials)
    : url(url), home(url), referer(credentials.values_at(url).referer), credentials(credentials) {}

void Http_request::add_token(const QString& value, bool https_only) {
    if (value.isEmpty() || !is_at_home())
        return;
    if (https_only)
        home = url = with_https(url);
    token = value;
    AddUrlQueryItem(url, QStringLiteral("token"), token);
}

void Http_request::add_token() {
    if (!credentials)
        return;
    const Credential_values values = credentials.values_at(home);
    add_token(values.token, values.ssl_required);
}

void Http_request::obey_post_switch() {
    method = KartixRuntime::doPost() ? Method::post_query : Method::get;
}

bool Http_request::is_at_home() const {
    return SecretUtility::mayReceiveSecretOf(url, home);
}

std::optional<Http_request> Http_request::redirected(int status, const QUrl& target) const {
    Http_request next = *this;
    next.url = url.resolved(target);
    const bool steps_down = is_https(url) && !is_https(next.url);
    if (!FileUtility::isUrl(next.url) || steps_down ||
        (redirects == Redirects::home_only && !next.is_at_home()))
        return std::nullopt;

    // Only 303 says that a POST has been carried out. After the others a GET would lose the edit.
    if (status == 303) {
        next.method = Method::get;
        next.body.clear();
        next.open_body = {};
        next.changes = false;
        next.content_type.clear();
    } else if (method == Method::post_query) {
        next.url.setQuery(url.query(QUrl::FullyEncoded));
    }

    if (next.is_at_home())
        next.home = next.url; // once on https, the way back to http leads away from home
    else if (!token.isEmpty())
        remove_token_from_query(next.url, token);
    return next;
}

} // namespace VorlRuntimeQt
