/*
 * Turns JSON text into a description and back, by way of the variant maps that the subclasses read
 * and write.
 */
#include "runtime_qt/services/base/json_object.h"

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

void Json_object::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

QString Json_object::toJson() const {
    const QVariantMap json = toVariantMap();
    return json.isEmpty() ? QString("") : JSON_helper::variant_map_to_JSON(json);
}

} // namespace VorlRuntimeQt
