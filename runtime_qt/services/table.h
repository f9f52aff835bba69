#pragma once

#include <QVariantMap>

namespace VorlRuntimeQt {

// A table without geometry, as a service lists it.
class Table {
public:
    bool operator==(const Table&) const = default;
    bool isEmpty() const { return *this == Table(); }
    void clear() { *this = {}; }

    int tableId() const { return id_; }
    QString name() const { return name_; }

    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);
    QString toJson() const;
    QString toString() const;

private:
    int id_ = -1;
    QString name_;
};

// A relationship between a layer and another layer or table of its service.
class LayerRelationship {
public:
    bool isEmpty() const { return id_ == -1 && name_.isEmpty() && relatedTableId_ == -1; }
    void clear() { *this = {}; }

    // The id of the relationship itself.
    int layerId() const { return id_; }
    QString name() const { return name_; }
    int relatedTableId() const { return relatedTableId_; }

    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);
    QString toString() const;

private:
    int id_ = -1;
    QString name_;
    int relatedTableId_ = -1;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::Table)
Q_DECLARE_METATYPE(VorlRuntimeQt::LayerRelationship)
