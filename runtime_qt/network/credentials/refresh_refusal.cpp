#include "runtime_qt/network/credentials/refresh_refusal.h"

#include "runtime_qt/core/json_helper.h"

#include <QRegularExpression>

namespace VorlRuntimeQt {

// Some services put the error's name into an object, or say it in words.
bool refuses_refresh_token(const QByteArray& reply) {
    static const QRegularExpression refusal(
        "invalid_grant|refresh[_ ]token.*(expired|invalid|revoked)|"
        "(expired|invalid|revoked).*refresh[_ ]token",
        QRegularExpression::CaseInsensitiveOption);
    constexpr int invalid_token = 498;
    QVariantMap members;
    JSON_helper::load_JSON_utf8(members, reply);
    const QVariant error = members["error"];
    const QVariantMap object = error.toMap();
    return object["code"].toInt() == invalid_token || refusal.match(error.toString()).hasMatch() ||
           refusal.match(object["error"].toString()).hasMatch() ||
           refusal.match(object["message"].toString()).hasMatch();
}

} // namespace VorlRuntimeQt
