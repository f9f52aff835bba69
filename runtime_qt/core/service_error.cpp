#include "runtime_qt/core/service_error.h"

#include "runtime_qt/core/json_helper.h"
#include "utility_qt/server_text.h"

#include <QStringList>

namespace VorlRuntimeQt {

void ServiceError::fromJson(const QString& json) {
    clear();
    // Callers ask this of every reply, and most are large and hold no error.
    if (!json.contains(QLatin1String("\"error\"")))
        return;
    QVariantMap reply;
    JSON_helper::load_JSON(reply, json); // a reply cut short may still name its error
    fromVariantMap(reply);
}

void ServiceError::fromVariantMap(const QVariantMap& reply) {
    const QVariantMap error = reply.value("error").toMap();
    code_ = error.value("code", -1).toInt();
    message_ =
        NetworkUtility::readableText(error.value("message", error.value("description")).toString());
    details_ = NetworkUtility::readableText(error.value("details").toStringList().join(u' '));
    is_of_network_ = false;
}

QString ServiceError::toJson() const {
    const QVariantMap error{{"code", code_}, {"details", details_}, {"message", message_}};
    return JSON_helper::variant_map_to_JSON({{"error", error}});
}

} // namespace VorlRuntimeQt
