#include "runtime_qt/tasks/identify/map_service_hits.h"

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

void Map_service_hit::fromVariantMap(const QVariantMap& json) {
    layerId_ = json["layerId"].toInt();
    layerName_ = json["layerName"].toString();
    displayFieldName_ = json["displayFieldName"].toString();
    value_ = json["value"];
    feature_ = new Feature(this);
    feature_->fromVariantMap(json);
}

QMap<int, QString> Layer_definitions::read(const QVariant& json) {
    const QString text = json.toString().trimmed();
    const bool is_object_text = text.startsWith('{');
    const QVariantMap members = is_object_text ? Service_json::parse(text) : json.toMap();
    QMap<int, QString> definitions;
    for (auto member = members.begin(); member != members.end(); ++member)
        definitions.insert(member.key().toInt(), member.value().toString());
    if (is_object_text)
        return definitions;
    for (const QString& piece : text.split(';')) {
        if (piece.contains(':'))
            definitions.insert(piece.section(':', 0, 0).toInt(), piece.section(':', 1));
    }
    return definitions;
}

QString Layer_definitions::as_object(const QMap<int, QString>& definitions) {
    QVariantMap members;
    for (auto entry = definitions.begin(); entry != definitions.end(); ++entry)
        members.insert(QString::number(entry.key()), Service_json::text(entry.value()));
    return JSON_helper::variant_map_to_JSON(members);
}

QString Layer_definitions::as_list(const QMap<int, QString>& definitions) {
    QStringList pieces;
    for (auto entry = definitions.begin(); entry != definitions.end(); ++entry) {
        if (entry->contains(':') || entry->contains(';'))
            return as_object(definitions);
        pieces.append(QString::number(entry.key()) + ':' + entry.value());
    }
    return pieces.join(';');
}

} // namespace VorlRuntimeQt
