#include "runtime_qt/network/credentials/sign_in_refusals.h"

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

// An error object says more than the status that it comes with, which may be that of success.
bool refuses_account(int status, const QByteArray& reply) {
    static const QRegularExpression refusal(
        R"(\b(invalid|incorrect|wrong|bad)\b.*\b(user ?name|password|credentials?|log[ -]?in)\b)",
        QRegularExpression::CaseInsensitiveOption);
    constexpr int bad_request = 400, not_authorized = 401, forbidden = 403, invalid_token = 498,
                  token_required = 499;
    QVariantMap members;
    JSON_helper::load_JSON_utf8(members, reply);
    const QVariantMap error = members["error"].toMap();
    const QString text = error["message"].toString() + u' ' +
                         error["details"].toStringList().join(u' ') + error["details"].toString();
    const int code = error.value("code", status).toInt();
    return code == bad_request || code == not_authorized || code == forbidden ||
           code == invalid_token || code == token_required || refusal.match(text).hasMatch();
}

} // namespace VorlRuntimeQt
