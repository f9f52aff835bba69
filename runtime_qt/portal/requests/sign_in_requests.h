#pragma once

#include "runtime_qt/network/credentials/user_credentials_impl.h"
#include "runtime_qt/portal/requests/portal_task.h"

#include <functional>

// These are the steps of a Portal's sign-in. Each is awaited by the job that needs it.
namespace VorlRuntimeQt {

inline constexpr int invalid_token_code = 498;

// Whether the portal has seen the account and does not take it. Trying that again may lock it.
bool refuses_password(const ServiceError& error);

// This tells all portals of the process whose sign-in has ended.
class Sign_outs : public QObject {
    Q_OBJECT

public:
    static Sign_outs& instance();

signals:
    void signed_out(const VorlRuntimeQt::Shared_credentials& whose);
};

// This asks a portal for its version.
class Portal_check_root : public PortalTask {
public:
    Job<> check_root();
    QString current_version() const {
        return response(PortalConstants::KEY_CURRENT_VERSION).toString();
    }
};

// This asks where a portal's tokens are issued, and which system owns its users.
class Portal_check_auth_info : public PortalTask {
public:
    Job<> check_auth_info();

    bool has_auth_info() const { return !auth_info_().isEmpty(); }
    bool is_token_based_security() const {
        return auth_info_()[PortalConstants::KEY_IS_TOKEN_BASED_SECURITY].toBool(false);
    }
    QUrl owning_system_url() const {
        return response(PortalConstants::KEY_OWNING_SYSTEM_URL).toUrl();
    }
    // The URL is empty if it lies on another host and a stranger could have put it into the answer.
    QUrl token_services_url() const;

private:
    PortalRestValue auth_info_() const { return response(PortalConstants::KEY_AUTH_INFO); }
};

// This exchanges a user name and a password for a token.
class Portal_generate_token : public PortalTask {
public:
    Job<> generate_token(QUrl token_service, Shared_credentials credentials, QUrl referer);
    void update_credential_properties(const Shared_credentials& credentials) const;

    QString token() const { return response(PortalConstants::KEY_TOKEN).toString(); }
    void set_token(const QString& token) { response(PortalConstants::KEY_TOKEN).fromString(token); }
    // Invalid for a token that doesn't expire.
    QDateTime expires() const {
        const PortalRestValue time = response(PortalConstants::KEY_EXPIRES);
        return time.isEmpty() ? QDateTime() : time.toDateTime();
    }
    void set_expires(const QDateTime& time) {
        response(PortalConstants::KEY_EXPIRES).fromDateTime(time);
    }
    bool ssl() const { return response(PortalConstants::KEY_SSL).toBool(false); }
};

// This has the application let the user authorise it, and waits for the code without a time limit.
class Portal_check_oauth_code : public PortalTask {
public:
    Job<> check_oauth_code(Shared_credentials credentials);
    QString authorization_url(const OAuthClientInfo& client) const;
};

// This obtains an OAuth token: by the refresh token if there is one, else as the client's mode
// says.
class Portal_generate_oauth_token : public PortalTask {
public:
    Job<> generate_oauth_token(Shared_credentials credentials);
    void update_credential_properties(const Shared_credentials& credentials) const;

    // Gets another token for credentials that hold an account or can refresh theirs, without a
    // question to the user. Fails if their sign-in ends meanwhile.
    Job<> renew_silently(Shared_credentials credentials);

    // Puts a new token into the portal's credentials after `refusal`, by OAuth or by the account
    // that they hold, if it can. A borrowed sign-in is renewed for its owner too.
    Job<bool> renew(QString refused_token, ServiceError refusal);

    QString access_token() const { return granted_(PortalConstants::KEY_ACCESS_TOKEN).toString(); }
    QString token_type() const { return granted_(PortalConstants::KEY_TOKEN_TYPE).toString(); }
    QString refresh_token() const {
        return granted_(PortalConstants::KEY_REFRESH_TOKEN).toString();
    }
    QString username() const { return granted_(PortalConstants::KEY_USERNAME).toString(); }
    int expires_in() const { return granted_(PortalConstants::KEY_EXPIRES_IN).toInt(0); }
    bool ssl() const { return granted_(PortalConstants::KEY_SSL).toBool(false); }
    QString device_id() const {
        return response(PortalConstants::KEY_DEVICE)[PortalConstants::KEY_DEVICE_ID].toString();
    }

private:
    // Gets a token, for an OAuth client by `get_grant`, and stores it if `is_wanted` then.
    using Get_grant = Job<> (Portal_generate_oauth_token::*)(Shared_credentials);
    Job<> renew_(Shared_credentials credentials, Get_grant get_grant,
                 std::function<bool()> is_wanted);
    Job<bool> renew_lender_(QString refused_token);
    PortalRestValue granted_(const QString& key) const;
    Job<> request_grant_(Shared_credentials credentials);
};

// This fetches the description of the portal or of its user.
class Portal_description : public PortalTask {
public:
    Job<> fetch(QString path);
};

} // namespace VorlRuntimeQt
