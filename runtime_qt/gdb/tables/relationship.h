#pragma once

#include "runtime_qt/gdb/tables/geodatabase.h"

#include <QPointer>
#include <QVariantMap>

namespace VorlRuntimeQt {

enum class RelationshipCardinality {
    NoCardinality = 0,
    OneToOne = 1,
    OneToMany = 2,
    ManyToMany = 3
};
enum class RelationshipRole { NoRole = 0, Origin = 1, Destination = 2 };

// A relationship is the link from a table of a geodatabase to another one. It is a value.
class Relationship {
public:
    bool isEmpty() const { return *this == Relationship(); }
    void clear() { *this = {}; }
    bool operator==(const Relationship&) const = default;

    // The cardinality, the role and `isComposite` stay where the JSON has none.
    void fromJson(const QString& json, Geodatabase* geodatabase);
    void fromVariantMap(const QVariantMap& json, Geodatabase* geodatabase);
    QString toString() const;

    int relationshipId() const { return id_; }
    QString name() const { return name_; }
    QString keyField() const { return keyField_; }
    RelationshipCardinality cardinality() const { return cardinality_; }
    RelationshipRole role() const { return role_; }
    bool isComposite() const { return composite_; }

    // The geodatabase's; null if that lacks it, or is gone.
    GeodatabaseFeatureTable* relatedTable() const;

private:
    int id_ = -1;
    QString name_;
    QString keyField_;
    RelationshipCardinality cardinality_ = RelationshipCardinality::NoCardinality;
    RelationshipRole role_ = RelationshipRole::NoRole;
    bool composite_ = false;
    int relatedTableId_ = -1;
    QPointer<Geodatabase> geodatabase_;
};

} // namespace VorlRuntimeQt
