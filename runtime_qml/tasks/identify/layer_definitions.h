#pragma once

#include <QVariantMap>

// QML sees definition expressions the other way round: each is a key, whose value is the id of its
// layer, or a list of ids where several layers share it.
namespace LayerDefinitions {

inline QVariantMap byExpression(const QMap<int, QString>& byId) {
    QVariantMap definitions;
    for (const QString& expression : byId) {
        const QList<int> ids = byId.keys(expression);
        definitions[expression] =
            ids.size() == 1 ? QVariant(ids.first()) : QVariantList(ids.begin(), ids.end());
    }
    return definitions;
}

inline QMap<int, QString> byId(const QVariantMap& byExpression) {
    QMap<int, QString> definitions;
    for (auto entry = byExpression.begin(); entry != byExpression.end(); ++entry) {
        const bool isList = entry->canConvert<QVariantList>();
        for (const QVariant& id : isList ? entry->value<QVariantList>() : QVariantList{*entry})
            definitions.insert(id.toInt(), entry.key());
    }
    return definitions;
}

} // namespace LayerDefinitions
