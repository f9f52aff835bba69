#include "runtime_qt/services/base/service_json.h"

#include "runtime_qt/core/json_helper.h"

namespace VorlRuntimeQt::Service_json {

namespace {

double coordinate(const QVariantMap& json, const char* key) {
    bool is_number = false;
    const double value = json.value(key).toDouble(&is_number);
    return is_number ? value : qQNaN();
}

SpatialReference reference_of(const QVariantMap& json) {
    return SpatialReference::fromVariantMap(json.value("spatialReference").toMap());
}

} // namespace

QVariantMap parse(const QString& json) {
    QVariantMap map;
    JSON_helper::load_JSON(map, json);
    return map;
}

Point read_point(const QVariantMap& json) {
    return {coordinate(json, "x"), coordinate(json, "y"), reference_of(json)};
}

Envelope read_envelope(const QVariantMap& json) {
    return {coordinate(json, "xmin"), coordinate(json, "ymin"), coordinate(json, "xmax"),
            coordinate(json, "ymax"), reference_of(json)};
}

QString dump(const SpatialReference& reference) {
    return '{' + QString::number(reference.wkid()) + ',' + reference.text() + '}';
}

} // namespace VorlRuntimeQt::Service_json
