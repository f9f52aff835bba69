#pragma once

#include "runtime_qml/base/held_object.h"
#include "runtime_qml/base/script_references.h"
#include "runtime_qml/geometry/qml_spatial_reference.h"
#include "runtime_qml/services/qml_field.h"
#include "runtime_qml/symbols/qml_graphic.h"
#include "runtime_qt/tasks/query/related_records.h"

#include <QQmlListProperty>

// This QML type asks for the records that a relationship links to some features.
class QmlQueryRelatedRecordsParameters
    : public QmlValue<VorlRuntimeQt::QueryRelatedRecordsParameters> {
    Q_OBJECT
    // An SQL condition for the related records. Empty for all.
    QML_PROPERTY(QString, definitionExpression, setDefinitionExpression, m_value)
    // Whether the records come with their geometries. On at first.
    QML_PROPERTY_OF(bool, returnGeometry, setReturnGeometry, m_value, isReturnGeometry)
    // Whether the geometries come with their heights. Off at first.
    QML_PROPERTY_OF(bool, returnZ, setReturnZ, m_value, isReturnZ)
    // Whether the geometries come with their measures. Off at first.
    QML_PROPERTY_OF(bool, returnM, setReturnM, m_value, isReturnM)
    // How far the geometries may stray from the exact ones, in the units of their spatial
    // reference. 0, as at first, for exact ones.
    QML_PROPERTY(double, maxAllowableOffset, setMaxAllowableOffset, m_value)
    // The names of the attributes that the records come with. "*" stands for all.
    QML_PROPERTY(QStringList, outFields, setOutFields, m_value)
    // The decimal places of the coordinates. -1, as at first, for all.
    QML_PROPERTY(int, geometryPrecision, setGeometryPrecision, m_value)
    // Which of the layer's relationships to follow. -1 at first.
    QML_PROPERTY(int, relationshipId, setRelationshipId, m_value)
    // The version of the service's database to query. Empty for the default one.
    QML_PROPERTY(QString, geodatabaseVersion, setGeodatabaseVersion, m_value)
    Q_PROPERTY(QStringList objectIds READ objectIds WRITE setObjectIds NOTIFY objectIdsChanged)
    Q_PROPERTY(QmlSpatialReference* outSpatialReference READ outSpatialReference WRITE
                   setOutSpatialReference NOTIFY outSpatialReferenceChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    // The argument of an operation: such a wrapper, or the JSON of such parameters.
    static VorlRuntimeQt::QueryRelatedRecordsParameters
    rtQueryRelatedRecordsParameters(const QVariant& argument) {
        return rtValueOf(argument);
    }

    // The features whose related records are wanted, as decimal texts.
    QStringList objectIds() const;
    void setObjectIds(const QStringList& ids);
    // In which the geometries come. Null leaves it to the service. Copied when it is read and when
    // it is written, so set it again after a change.
    QmlSpatialReference* outSpatialReference() const;
    void setOutSpatialReference(QmlSpatialReference* reference);

signals:
    void objectIdsChanged();
    void outSpatialReferenceChanged();
};

// The QML type RelatedRecordGroup holds the records that are related to one feature. Its JSON can
// only be written.
class QmlRelatedRecordGroup : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString objectId READ objectId NOTIFY objectChanged)
    Q_PROPERTY(QQmlListProperty<QmlGraphic> graphics READ graphics NOTIFY objectChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Group = VorlRuntimeQt::RelatedRecordGroup;

    explicit QmlRelatedRecordGroup(QObject* parent = nullptr)
        : QmlRelatedRecordGroup(Group(), parent) {}
    explicit QmlRelatedRecordGroup(const Group& group, QObject* parent = nullptr)
        : QmlObject(parent), m_groups{group} {}
    // A group shares the list, and so its graphics: they outlive this wrapper while their set does.
    QmlRelatedRecordGroup(const QList<Group>& groups, int index)
        : m_groups(groups), m_index(index) {}

    void setJson(const QVariantMap& json) override;

    // The id of the feature to which the records are related, as a decimal text.
    QString objectId() const { return QString::number(m_groups.at(m_index).objectId()); }
    // The related records. Those of a table have no geometries.
    QQmlListProperty<QmlGraphic> graphics();

private:
    QList<VorlRuntimeQt::Graphic*> rtGraphics() const { return m_groups.at(m_index).graphics(); }

    QList<Group> m_groups;
    int m_index = 0;
};

// The QML type RelatedRecordSet is the answer to a query for related records. Its JSON can only be
// written.
class QmlRelatedRecordSet : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QQmlListProperty<QmlField> fields READ fields NOTIFY objectChanged)
    Q_PROPERTY(QString geometryType READ geometryType NOTIFY objectChanged)
    Q_PROPERTY(QQmlListProperty<QmlRelatedRecordGroup> relatedRecordGroups READ relatedRecordGroups
                   NOTIFY objectChanged)
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference NOTIFY objectChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Set = VorlRuntimeQt::RelatedRecordSet;

    explicit QmlRelatedRecordSet(QObject* parent = nullptr) : QmlObject(parent) {}
    // `set` is not null in either.
    explicit QmlRelatedRecordSet(const std::shared_ptr<Set>& set, QObject* parent = nullptr)
        : QmlObject(parent), m_set(set) {}
    // The set stays its owner's.
    QmlRelatedRecordSet(Set* set, QObject* parent)
        : QmlObject(parent), m_set(HeldObject<Set>::lent(set)) {}

    Set* rtObject() const override { return m_set.get(); }
    void setJson(const QVariantMap& json) override;

    // What describes the records' attributes.
    QQmlListProperty<QmlField> fields();
    // The kind of the records' geometries as services write it, such as "vorlGeometryPoint". Empty
    // for records of a table.
    QString geometryType() const { return m_set->geometryType(); }
    // One for each feature that has related records.
    QQmlListProperty<QmlRelatedRecordGroup> relatedRecordGroups();
    // The spatial reference of the records' geometries.
    QmlSpatialReference* spatialReference() const {
        return newScriptObject<QmlSpatialReference>(m_set->spatialReference());
    }

private:
    QList<VorlRuntimeQt::Field> rtFields() const { return m_set->fields(); }
    int groupCount() const { return m_set->relatedRecordGroups().size(); }
    QmlRelatedRecordGroup* groupAt(int index) const;

    const HeldObject<Set> m_set;
    mutable KeptWrappers<QmlRelatedRecordGroup> m_groups;
};
