#pragma once

#include "runtime_qt/core/record.h"
#include "runtime_qt/services/schema/field.h"
#include "runtime_qt/symbols/graphics/graphic.h"

#include <QPointer>

namespace Vorl_runtimecore::Common {
class JSON_parser;
}

namespace VorlRuntimeQt {

class Feature_room;

// A feature set is the answer to a query: features as graphics, with what describes them.
//
// The graphics that it reads are its Qt children, and live as long as it does unless somebody takes
// them. Graphics that it is given stay the caller's.
class FeatureSet : public Object {
    Q_OBJECT

public:
    explicit FeatureSet(QObject* parent = nullptr) : Object(parent) {}

    // These readers keep at most `maxFeatures`, or all if that is negative. The spatial reference,
    // the geometry type, the aliases and the name of the id field stay where the JSON has none.
    // They throw for a symbol that the core refuses.
    void fromJson(const QString& json, int maxFeatures = -1);
    // The fastest of the readers.
    void fromJsonUtf8(const QByteArray& json, int maxFeatures = -1);
    void fromJsonUtf8(const QByteArray& json, Feature_room& room);
    void fromVariantMap(const QVariantMap& json, int maxFeatures = -1);
    // For a set within a larger reply: reads the object that starts at the parser's token, and says
    // whether it has members. Any fault throws, before anything has changed.
    bool read(Vorl_runtimecore::Common::JSON_parser& json);

    QString toJson() const;
    QVariantMap toVariantMap() const;
    QString toString() const;

    // Without those that have been deleted meanwhile.
    QList<Graphic*> graphics() const;
    void setGraphics(const QList<Graphic*>& graphics);

    // The setter also gives the graphics' numbers and dates the fields' spelling of their names.
    QList<Field> fields() const { return fields_; }
    void setFields(const QList<Field>& fields);
    QVariantMap fieldAliases() const { return aliases_; }
    QString displayFieldName() const { return displayField_; }
    QString objectIdFieldName() const { return idField_; }

    GeometryType geometryType() const { return geometryType_; }
    // The setter leaves the graphics alone.
    SpatialReference spatialReference() const { return reference_; }
    void setSpatialReference(const SpatialReference& reference) { reference_ = reference; }

    // The ids that the reply listed, or else those that the graphics had when first asked.
    QList<qint64> objectIds() const;

    // The answer to a query for a count or for ids, not the number of graphics. It is -1 before
    // anything was read.
    int count() const { return count_; }

private:
    static const Record<FeatureSet>& record();
    void readDescription(const QVariantMap& json);
    void readTree(const QVariantMap& json, Feature_room& room);
    bool readStream(Vorl_runtimecore::Common::JSON_parser& json, Feature_room& room);

    QList<QPointer<Graphic>> graphics_;
    QList<Field> fields_;
    QVariantMap aliases_;
    QString displayField_;
    QString idField_;
    GeometryType geometryType_ = GeometryType::Geometry;
    SpatialReference reference_;
    mutable QList<qint64> objectIds_;
    int count_ = -1;
};

} // namespace VorlRuntimeQt
