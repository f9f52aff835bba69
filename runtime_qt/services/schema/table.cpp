#include "runtime_qt/services/schema/table.h"

namespace VorlRuntimeQt {

const Record<Table>& Table::record() {
    static const Record<Table> rows{{"id", &Table::id_}, {"name", &Table::name_}};
    return rows;
}

QString Table::toString() const {
    return QString("Tables [id=%1, name=%2]").arg(id_).arg(name_);
}

const Record<LayerRelationship>& LayerRelationship::record() {
    static const Record<LayerRelationship> rows{
        {"id", &LayerRelationship::id_},
        {"name", &LayerRelationship::name_},
        {"relatedTableId", &LayerRelationship::relatedTableId_}};
    return rows;
}

QString LayerRelationship::toString() const {
    return QString("[Id: %1, Name: %2, RelatedTableId: %3]")
        .arg(QString::number(id_), name_, QString::number(relatedTableId_));
}

} // namespace VorlRuntimeQt
