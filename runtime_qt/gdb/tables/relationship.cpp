/*
 * Fills a relationship from JSON and looks up its related table by layer id on each call, so it
 * holds no pointer to a table that might go.
 */
#include "runtime_qt/gdb/tables/relationship.h"

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/core/literals.h"

namespace VorlRuntimeQt {

void Relationship::fromJson(const QString& json, Geodatabase* geodatabase) {
    QVariantMap map;
    JSON_helper::load_JSON(map, json);
    fromVariantMap(map, geodatabase);
}

void Relationship::fromVariantMap(const QVariantMap& json, Geodatabase* geodatabase) {
    using enum RelationshipCardinality;
    using enum RelationshipRole;
    // Built once, at the first call, and shared by all later ones; letter case does not matter.
    static const Literals<RelationshipCardinality> cardinalities{
        NoCardinality,
        {{OneToOne, "vorlRelCardinalityOneToOne"},
         {OneToMany, "vorlRelCardinalityOneToMany"},
         {ManyToMany, "vorlRelCardinalityManyToMany"}},
        Qt::CaseInsensitive};
    static const Literals<RelationshipRole> roles{
        NoRole,
        {{Origin, "vorlRelRoleOrigin"}, {Destination, "vorlRelRoleDestination"}},
        Qt::CaseInsensitive};

    geodatabase_ = geodatabase;
    // Entries that are absent make the ids 0 and the texts empty, whatever they held before.
    id_ = json["id"].toInt();
    name_ = json["name"].toString();
    relatedTableId_ = json["relatedTableId"].toInt();
    keyField_ = json["keyField"].toString();
    // The present value serves as the default, which is what keeps it when the entry is absent.
    composite_ = json.value("composite", composite_).toBool();
    if (const QString text = json["cardinality"].toString(); !text.isEmpty())
        cardinality_ = cardinalities.value(text);
    if (const QString text = json["role"].toString(); !text.isEmpty())
        role_ = roles.value(text);
}

QString Relationship::toString() const {
    return "Relationship [id=" + QString::number(id_) + ", name=" + name_ + ']';
}

GeodatabaseFeatureTable* Relationship::relatedTable() const {
    // `geodatabase_` is a QPointer and turns null when the geodatabase is deleted.
    return geodatabase_ ? geodatabase_->geodatabaseFeatureTableByLayerId(relatedTableId_) : nullptr;
}

} // namespace VorlRuntimeQt
