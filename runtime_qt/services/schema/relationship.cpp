#include "runtime_qt/services/schema/relationship.h"

#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

const Record<Relationship>& Relationship::record() {
    static const Literals<RelationshipCardinality> cardinalities{
        RelationshipCardinalityNoCardinality,
        {{RelationshipCardinalityOneToOne, "vorlRelCardinalityOneToOne"},
         {RelationshipCardinalityOneToMany, "vorlRelCardinalityOneToMany"},
         {RelationshipCardinalityManyToMany, "vorlRelCardinalityManyToMany"}},
        Qt::CaseInsensitive};
    static const Literals<RelationshipRole> roles{
        RelationshipRoleNoRole,
        {{RelationshipRoleOrigin, "vorlRelRoleOrigin"},
         {RelationshipRoleDestination, "vorlRelRoleDestination"}},
        Qt::CaseInsensitive};

    using Row = Record<Relationship>::Row;
    static const Record<Relationship> rows{
        Row("id", &Relationship::id_),
        Row("name", &Relationship::name_),
        Row("relatedTableId", &Relationship::relatedTableId_),
        Row("cardinality", &Relationship::cardinality_, cardinalities).keeps_if_empty(),
        Row("role", &Relationship::role_, roles).keeps_if_empty(),
        Row("keyField", &Relationship::keyField_),
        Row("composite", &Relationship::composite_).keeps(),
    };
    return rows;
}

bool Relationship::isEmpty() const {
    return !geodatabase_ && record().equal(*this, {});
}

void Relationship::fromJson(const QString& json, const Table_directory* geodatabase) {
    fromVariantMap(Service_json::parse(json), geodatabase);
}

void Relationship::fromVariantMap(const QVariantMap& json, const Table_directory* geodatabase) {
    record().read(*this, json);
    geodatabase_ = geodatabase;
}

GeodatabaseFeatureTable* Relationship::relatedTable() const {
    return geodatabase_ ? geodatabase_->table_of_layer(relatedTableId_) : nullptr;
}

QString Relationship::toString() const {
    return QString("Relationship [id=%1, name=%2]").arg(QString::number(id_), name_);
}

} // namespace VorlRuntimeQt
