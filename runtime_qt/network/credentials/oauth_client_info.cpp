#include "runtime_qt/network/credentials/oauth_client_info.h"

#include "runtime_qt/core/json_helper.h"

namespace VorlRuntimeQt {
namespace {

QString from_oauth_mode(OAuthMode mode) {
    return mode == OAuthMode::User ? "user" : mode == OAuthMode::App ? "app" : "none";
}

OAuthMode to_oauth_mode(const QString& text) {
    for (const OAuthMode mode : {OAuthMode::User, OAuthMode::App}) {
        if (text.compare(from_oauth_mode(mode), Qt::CaseInsensitive) == 0)
            return mode;
    }
    return OAuthMode::NoType;
}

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

QString OAuthClientInfo::toJson() const {
    return JSON_helper::variant_map_to_JSON({{"clientId", client_id_},
                                             {"clientSecret", client_secret_},
                                             {"oAuthMode", from_oauth_mode(mode_)},
                                             {"redirectUri", redirect_uri_}});
}

void OAuthClientInfo::fromJson(const QString& json) {
    QVariantMap members;
    JSON_helper::load_JSON(members, json);
    mode_ = to_oauth_mode(members.value("oAuthMode").toString());
    client_id_ = members.value("clientId").toString();
    client_secret_ = members.value("clientSecret").toString();
    redirect_uri_ = members.value("redirectUri").toString();
}

} // namespace VorlRuntimeQt
