#include "runtime_qt/network/credentials/oauth_client_info.h"

namespace VorlRuntimeQt {
namespace {

const Literals<OAuthMode> oauth_modes{
    OAuthMode::NoType,
    {{OAuthMode::NoType, "none"}, {OAuthMode::User, "user"}, {OAuthMode::App, "app"}},
    Qt::CaseInsensitive};

} // namespace

OAuthClientInfo::OAuthClientInfo(const QString& clientId, OAuthMode mode)
    : client_id_(clientId), mode_(mode) {}

OAuthClientInfo::OAuthClientInfo(const QString& clientId, const QString& clientSecret,
                                 OAuthMode mode)
    : client_id_(clientId), client_secret_(clientSecret), mode_(mode) {}

OAuthClientInfo::OAuthClientInfo(const QString& clientId, const QString& clientSecret,
                                 const QString& redirectUri, OAuthMode mode)
    : OAuthClientInfo(clientId, clientSecret, mode) {
    setRedirectUri(redirectUri);
}

bool OAuthClientInfo::isEmpty() const {
    return client_id_.isEmpty() && client_secret_.isEmpty() && mode_ == OAuthMode::NoType &&
           (redirect_uri_.isEmpty() || redirect_uri_ == default_redirect_uri_());
}

void OAuthClientInfo::setRedirectUri(const QString& redirectUri) {
    redirect_uri_ = redirectUri.isEmpty() ? default_redirect_uri_() : redirectUri;
}

const Record<OAuthClientInfo>& OAuthClientInfo::record() {
    using Row = Record<OAuthClientInfo>::Row;
    static const Record<OAuthClientInfo> rows{
        Row("clientId", &OAuthClientInfo::client_id_),
        Row("clientSecret", &OAuthClientInfo::client_secret_),
        Row("oAuthMode", &OAuthClientInfo::mode_, oauth_modes),
        Row("redirectUri", &OAuthClientInfo::redirect_uri_),
    };
    return rows;
}

} // namespace VorlRuntimeQt
