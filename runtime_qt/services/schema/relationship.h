#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/core/record.h"

#include <QPointer>

namespace VorlRuntimeQt {

class GeodatabaseFeatureTable;

enum RelationshipCardinality : int {
    RelationshipCardinalityNoCardinality = 0,
    RelationshipCardinalityOneToOne = 1,
    RelationshipCardinalityOneToMany = 2,
    RelationshipCardinalityManyToMany = 3,
};

enum RelationshipRole : int {
    RelationshipRoleNoRole = 0,
    RelationshipRoleOrigin = 1,
    RelationshipRoleDestination = 2,
};

// This is what a relationship knows of the geodatabase that holds its tables.
class Table_directory : public Object {
public:
    using Object::Object;

    // The first table with that layer id of its feature service, or null.
    virtual GeodatabaseFeatureTable* table_of_layer(int layer_id) const = 0;
};

// A relationship links the rows of a table to those of another, as seen from the first.
class Relationship {
public:
    bool isEmpty() const;
    void clear() { *this = {}; }

    // `geodatabase` may be null. The cardinality, the role and `isComposite` stay where the JSON
    // has none.
    void fromJson(const QString& json, const Table_directory* geodatabase);
    void fromVariantMap(const QVariantMap& json, const Table_directory* geodatabase);
    QString toString() const;

    int relationshipId() const { return id_; }
    QString name() const { return name_; }
    QString keyField() const { return keyField_; }
    RelationshipCardinality cardinality() const { return cardinality_; }
    RelationshipRole role() const { return role_; }
    bool isComposite() const { return composite_; }
    int relatedTableId() const { return relatedTableId_; }

    // It is the geodatabase's. Null when there is no such table, or no geodatabase any more.
    GeodatabaseFeatureTable* relatedTable() const;

private:
    static const Record<Relationship>& record();

    int id_ = -1;
    QString name_;
    QString keyField_;
    RelationshipCardinality cardinality_ = RelationshipCardinalityNoCardinality;
    RelationshipRole role_ = RelationshipRoleNoRole;
    bool composite_ = false;
    int relatedTableId_ = -1;
    QPointer<const Table_directory> geodatabase_;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::Relationship)
