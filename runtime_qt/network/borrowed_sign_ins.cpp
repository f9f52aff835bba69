// How a request goes on with what others have signed in: at its server, or at the portal that the
// server belongs to.

#include "runtime_qt/network/connect_message_sm.h"
#include "runtime_qt/network/transport/urls.h"
#include "service_addresses.h"

#include <QRegularExpression>

namespace VorlRuntimeQt {
namespace {

// Other requests may keep caching tokens that this one's service refuses.
constexpr int max_refused_tokens = 3;

// Whether all servers see the same in the path. They differ in where they see its end, and in what
// they decode.
bool is_plain(const QString& path) {
    constexpr int longest = 8000; // a few bytes can be millions of folders, and take for ever
    static const QRegularExpression trick(R"([;?#%\\[:cntrl:]]|/\.\.?(/|$))");
    return path.size() <= longest && !trick.match(path).hasMatch();
}

// Whoever made a map chose the addresses of its pictures, and a server may take an edit or a
// deletion from such an address too, whatever follows in its path. So only what can be nothing but
// a picture is fetched as the user: a service's symbols, and the files of a portal's items and
// users.
bool is_plain_picture(const QUrl& url) {
    static const QRegularExpression picture(
        R"(/services/.+/(Map|Feature|Image)Server(/\d+)?/images/[^/]+$|)"
        R"(/sharing/(rest/)?(content/items|community/(users|groups)|portals)/[^/]+/)"
        R"((info|resources)/.+\.(png|jpe?g|gif|bmp|svg)$)",
        QRegularExpression::CaseInsensitiveOption);
    const QString path = url.path(QUrl::FullyDecoded);
    return !url.hasQuery() && is_plain(path) && picture.match(path).hasMatch();
}

// Whether the sign-in at a portal may serve an address at its own host, which a map may have named.
// Beside the portal's resources, the services and their files, all kinds of things may be there,
// whoever they belong to.
bool is_portals_or_service(const QUrl& url) {
    static const QRegularExpression resource("/sharing/(?!.*/(Map|Feature|Image)Server(/|$))",
                                             QRegularExpression::CaseInsensitiveOption);
    // Portals pass on services that want an account from below two folders of theirs.
    static const QRegularExpression service(
        "^(?!.*/sharing/(?!servers/|appservices/)).*/(services|directories)(/|$)",
        QRegularExpression::CaseInsensitiveOption);
    const QString path = url.path(QUrl::FullyDecoded);
    return is_plain(path) && (resource.match(path).hasMatch() || service.match(path).hasMatch());
}

void take_over_sign_in(Credential_values& values, const Credential_values& cached) {
    if (!cached.referer.isEmpty()) {
        values.token = cached.token;
        values.referer = cached.referer;
        values.token_expiry = cached.token_expiry;
        values.portal_token = cached.portal_token;
        values.portal_token_expiry = cached.portal_token_expiry;
    }
    values.authentication_type = cached.authentication_type;
    values.ssl_required = cached.ssl_required;
    if (values.is_oauth() != cached.is_oauth())
        return; // the two kinds of token service do not understand each other's requests
    values.token_service_url = cached.token_service_url;
    values.owning_system_URL = cached.owning_system_URL; // or they would find no portal's sign-in
    if (values.is_oauth()) {
        values.username = cached.username;
        values.refresh_token = cached.refresh_token;
        values.device_id = cached.device_id;
        values.sharing_url = cached.sharing_url;
    }
}

bool is_in_hosted_portal_domain(const QUrl& url) {
    const QString domain = ServiceAddresses::portal_domain;
    return !domain.isEmpty() &&
           (u'.' + url.host()).endsWith(domain.startsWith(u'.') ? domain : u'.' + domain);
}

} // namespace

bool Connect_message_sm::check_for_cached_credential_() {
    if (!message_.may_sign_in && !is_plain_picture(message_.url))
        return false;
    const Identity_manager_impl::Entry entry = if_serves_(identities_().entry(resource_()));
    if (!entry.credentials || refused_tokens_.size() >= max_refused_tokens)
        return false;
    const bool borrows = message_.credentials && message_.credentials != entry.credentials;
    const Identity_manager_impl::Origin origin = identities_().origin_of(entry.credentials);
    Credential_values cached = entry.values();
    if (!cached.has_valid_token()) {
        entry.credentials->discard_token(cached.token);
        identities_().remove_stale_credential(resource_(), cached.token);
        return false;
    }
    if (Identity_manager_impl::names_another_user(own_(), cached))
        return false;
    cached.ssl_required |= entry.secure && !is_https(message_.url);
    if (borrows) {
        const auto borrow = [&](Credential_values& values) {
            take_over_sign_in(values, cached);
            values.borrowed_token = cached.token;
        };
        if (!identities_().store_sign_in(message_.credentials, origin, message_.url, borrow))
            return false;
    } else if (message_.credentials && cached.ssl_required) {
        message_.credentials->update_at(message_.url, [](Server_sign_in& sign_in) {
            sign_in.ssl_required = true; // their tiles follow suit
        });
    }
    token_ = {cached.token, cached.referer, cached.token_expiry, cached.ssl_required, origin};
    return true;
}

void Connect_message_sm::invalid_cached_token() {
    refused_tokens_.append(token_.value);
    identities_().remove_stale_credential(resource_(), token_.value);
    if (message_.credentials) {
        message_.credentials->discard_token(token_.value);
        forget_token_service_();
    }
}

// Whoever has no account goes on with the sign-in that he has borrowed. Once its token is not taken
// any more, the credentials that it belongs to get themselves another, and the request begins anew
// with that. If they can't, it is time to ask for an account.
Job<> Connect_message_sm::renew_server_sign_in_() {
    const Identity_manager_impl::Entry server =
        if_serves_(identities_().renewable_entry(resource_()));
    if (server.secure && !is_https(message_.url)) // anybody on the way could name a token service
        co_return;
    if (co_await renew_sign_in_(Renewing::server, server, resource_()))
        throw Begin_anew();
}

Job<> Connect_message_sm::renew_portal_sign_in_() {
    const Identity_manager_impl::Entry portal =
        if_of_portal_(identities_().renewable_entry(owning_system_));
    if (portal.secure)
        token_service_ = with_https(token_service_);
    if (!co_await renew_sign_in_(Renewing::portal, portal, owning_system_))
        co_return;
    ignore_cached_portal_ = false;
    throw Begin_anew();
}

// Has the credentials of `entry` sign in again, in place of the message's. False if they can't, or
// if the message has an account or a token of its own.
Job<bool> Connect_message_sm::renew_sign_in_(Renewing whose, Identity_manager_impl::Entry entry,
                                             QString url) {
    const Credential_values own = message_.credentials.values();
    if (!entry.credentials || own.has_account() || own.is_oauth() ||
        Identity_manager_impl::names_another_user(own, entry.values()) ||
        std::ranges::count(renewed_, entry.credentials) > 0)
        co_return false;
    renewed_.push_back(entry.credentials);

    const Identity_manager_impl::Origin origin = identities_().origin_of(entry.credentials);
    const Shared_credentials borrower = std::exchange(message_.credentials, entry.credentials);
    const Identity_manager_impl::Origin own_sign_in = std::exchange(own_sign_in_, origin);
    renewing_ = whose;
    bool is_renewed = false;
    try {
        if (whose == Renewing::server) {
            co_await info_page();
            take_portal_token_();
        }
        co_await get_token_();
        is_renewed = true;
    } catch (const Failed&) {     // the reply says why
    } catch (const Begin_anew&) { // what has turned up is for other credentials than the message's
    }
    renewing_ = Renewing::nothing;
    message_.credentials = borrower;
    own_sign_in_ = own_sign_in;
    portal_token_.reset();
    portal_sign_in_.reset();

    if (is_renewed) {
        const QUrl resource(url);
        identities_().set_credential(entry.credentials,
                                     (entry.secure ? with_https(resource) : resource).toString());
        co_return true;
    }
    if (*origin)
        end_for_former_user_();
    if (message_.lost)
        fail_();
    if (identities_().renewable_entry(url).credentials == entry.credentials)
        identities_().remove_credential(url); // too many wrong passwords lock an account
    co_return false;
}

// Takes the portal's token if somebody has signed in there: it can be exchanged for one of the
// server.
void Connect_message_sm::take_portal_token_() {
    const Identity_manager_impl::Entry portal = portal_credential_();
    if (!portal.credentials)
        return;
    portal_sign_in_ = identities_().origin_of(portal.credentials);
    const Credential_values values = portal.values();
    if (const QString token = values.valid_portal_token(); !token.isEmpty()) {
        portal_token_ = {token, values.referer,
                         values.portal_token.isEmpty() ? values.token_expiry
                                                       : values.portal_token_expiry,
                         portal.secure || values.ssl_required};
        return;
    }
    if (!values.has_valid_token())
        portal.credentials->discard_token(values.token);
    identities_().remove_stale_credential(owning_system_, values.token);
    portal_sign_in_.reset();
}

// The portal has withdrawn its token before its time.
void Connect_message_sm::forget_portal_token_() {
    if (const Identity_manager_impl::Entry portal = portal_credential_(); portal.credentials) {
        identities_().remove_stale_credential(owning_system_, portal.values().token);
        portal.credentials->discard_token(portal_token_->value);
    }
    portal_token_.reset();
    portal_sign_in_.reset();
    ignore_cached_portal_ = true;
}

Identity_manager_impl::Entry Connect_message_sm::portal_credential_() const {
    return ignore_cached_portal_ ? Identity_manager_impl::Entry()
                                 : if_of_portal_(identities_().entry(owning_system_));
}

Identity_manager_impl::Entry
Connect_message_sm::if_of_portal_(const Identity_manager_impl::Entry& entry) const {
    if (!is_at_portal_(token_service_))
        return {};
    const Credential_values cached = entry.values();
    const bool is_anothers = Identity_manager_impl::names_another_user(own_(), cached);
    return !is_anothers && site_of(QUrl(cached.owning_system_URL)) == site_of(QUrl(owning_system_))
               ? if_serves_(entry)
               : Identity_manager_impl::Entry();
}

// What the application has given for the request serves it in any case.
Identity_manager_impl::Entry
Connect_message_sm::if_serves_(const Identity_manager_impl::Entry& entry) const {
    const QUrl portal(entry.values().owning_system_URL);
    const bool is_withheld = entry.credentials != message_.credentials && !portal.isEmpty() &&
                             site_of(portal) == site_of(message_.url) &&
                             !is_portals_or_service(message_.url);
    return is_withheld ? Identity_manager_impl::Entry() : entry;
}

// Any server can claim any portal as its owner. The claim counts only for what lies at that portal,
// or a server could have the portal's token sent to itself, or plant its own in the cache.
bool Connect_message_sm::is_at_portal_(const QUrl& url) const {
    const QUrl portal(owning_system_);
    return !owning_system_.isEmpty() && (site_of(url) == site_of(portal) ||
                                         (is_hosted_portal_() && is_in_hosted_portal_domain(url)));
}

bool Connect_message_sm::is_hosted_portal_() const {
    return is_in_hosted_portal_domain(QUrl(owning_system_));
}

bool Connect_message_sm::may_borrow_sign_in_() const {
    const Credential_values own = own_();
    const Credential_values cached = if_serves_(identities_().entry(resource_())).values();
    const bool is_usable = cached.has_valid_token() && !refused_tokens_.contains(cached.token) &&
                           refused_tokens_.size() < max_refused_tokens;
    // An account gets itself a token once the request begins anew.
    const bool is_account = cached.token.isEmpty() && cached.has_account() && !own.has_account();
    return ((is_usable || is_account) && !Identity_manager_impl::names_another_user(own, cached)) ||
           !portal_credential_().values().valid_portal_token().isEmpty();
}

} // namespace VorlRuntimeQt
