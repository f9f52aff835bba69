#pragma once

class QByteArray;

// What a token service answers to whoever wants to sign in is either its last word on that, or a
// failure that says nothing of it and may pass.
namespace VorlRuntimeQt {

// Whether a service that was shown a refresh token answers that this token itself is no longer good
// (RFC 6749, 5.2).
bool refuses_refresh_token(const QByteArray& reply);

// Whether a service that was shown a user name and a password answers that it takes no such
// account. `status` is that of HTTP. One that is down, broken or gone says something else.
bool refuses_account(int status, const QByteArray& reply);

} // namespace VorlRuntimeQt
