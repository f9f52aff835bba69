#pragma once

#include "runtime_qt/core/record.h"

namespace VorlRuntimeQt {

// A table without geometry, as a service lists it.
class Table : public Json_record<Table> {
public:
    static const Record<Table>& record();

    int tableId() const { return id_; }
    QString name() const { return name_; }

    QString toString() const;

private:
    int id_ = -1;
    QString name_;
};

// A relationship between a layer and another layer or table of its service.
class LayerRelationship : public Json_record<LayerRelationship> {
public:
    static const Record<LayerRelationship>& record();

    // The id of the relationship itself.
    int layerId() const { return id_; }
    QString name() const { return name_; }
    int relatedTableId() const { return relatedTableId_; }

    QString toString() const;

private:
    int id_ = -1;
    QString name_;
    int relatedTableId_ = -1;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::Table)
Q_DECLARE_METATYPE(VorlRuntimeQt::LayerRelationship)
