#include "runtime_qt/services/table.h"

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/services/service_json.h"

namespace VorlRuntimeQt {

void Table::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void Table::fromVariantMap(const QVariantMap& json) {
    id_ = json["id"].toInt();
    name_ = json["name"].toString();
}

QString Table::toJson() const {
    return JSON_helper::variant_map_to_JSON({{"id", id_}, {"name", Service_json::text(name_)}});
}

QString Table::toString() const {
    return QString("Tables [id=%1, name=%2]").arg(id_).arg(name_);
}

void LayerRelationship::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void LayerRelationship::fromVariantMap(const QVariantMap& json) {
    id_ = json["id"].toInt();
    name_ = json["name"].toString();
    relatedTableId_ = json["relatedTableId"].toInt();
}

QString LayerRelationship::toString() const {
    return QString("[Id: %1, Name: %2, RelatedTableId: %3]")
        .arg(QString::number(id_), name_, QString::number(relatedTableId_));
}

} // namespace VorlRuntimeQt
