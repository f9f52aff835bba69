#pragma once

class QByteArray;

namespace VorlRuntimeQt {

// Whether a token service that was shown a refresh token answers that this token itself is no
// longer good (RFC 6749, 5.2). Any other failure may pass, and the token is kept for that.
bool refuses_refresh_token(const QByteArray& reply);

} // namespace VorlRuntimeQt
