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
    Q_PROPERTY(QString definitionExpression READ definitionExpression WRITE setDefinitionExpression
                   NOTIFY definitionExpressionChanged)
    Q_PROPERTY(bool returnGeometry READ returnGeometry WRITE setReturnGeometry NOTIFY
                   returnGeometryChanged)
    Q_PROPERTY(bool returnZ READ returnZ WRITE setReturnZ NOTIFY returnZChanged)
    Q_PROPERTY(bool returnM READ returnM WRITE setReturnM NOTIFY returnMChanged)
    Q_PROPERTY(double maxAllowableOffset READ maxAllowableOffset WRITE setMaxAllowableOffset NOTIFY
                   maxAllowableOffsetChanged)
    Q_PROPERTY(QStringList outFields READ outFields WRITE setOutFields NOTIFY outFieldsChanged)
    Q_PROPERTY(int geometryPrecision READ geometryPrecision WRITE setGeometryPrecision NOTIFY
                   geometryPrecisionChanged)
    Q_PROPERTY(
        int relationshipId READ relationshipId WRITE setRelationshipId NOTIFY relationshipIdChanged)
    Q_PROPERTY(QString geodatabaseVersion READ geodatabaseVersion WRITE setGeodatabaseVersion NOTIFY
                   geodatabaseVersionChanged)
    Q_PROPERTY(QStringList objectIds READ objectIds WRITE setObjectIds NOTIFY objectIdsChanged)
    Q_PROPERTY(QmlSpatialReference* outSpatialReference READ outSpatialReference WRITE
                   setOutSpatialReference NOTIFY outSpatialReferenceChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlValue::QmlValue;

    // The argument of an operation: such a wrapper, or the JSON of such parameters.
    static VorlRuntimeQt::QueryRelatedRecordsParameters
    rtQueryRelatedRecordsParameters(const QVariant& argument) {
        return rtValueOf(argument);
    }

    QString definitionExpression() const { return m_value.definitionExpression(); }
    void setDefinitionExpression(const QString& value);
    bool returnGeometry() const { return m_value.isReturnGeometry(); }
    void setReturnGeometry(bool value);
    bool returnZ() const { return m_value.isReturnZ(); }
    void setReturnZ(bool value);
    bool returnM() const { return m_value.isReturnM(); }
    void setReturnM(bool value);
    double maxAllowableOffset() const { return m_value.maxAllowableOffset(); }
    void setMaxAllowableOffset(double value);
    QStringList outFields() const { return m_value.outFields(); }
    void setOutFields(const QStringList& value);
    int geometryPrecision() const { return m_value.geometryPrecision(); }
    void setGeometryPrecision(int value);
    int relationshipId() const { return m_value.relationshipId(); }
    void setRelationshipId(int value);
    QString geodatabaseVersion() const { return m_value.geodatabaseVersion(); }
    void setGeodatabaseVersion(const QString& value);
    QStringList objectIds() const;
    void setObjectIds(const QStringList& ids);
    QmlSpatialReference* outSpatialReference() const;
    void setOutSpatialReference(QmlSpatialReference* reference);

signals:
    void definitionExpressionChanged();
    void returnGeometryChanged();
    void returnZChanged();
    void returnMChanged();
    void maxAllowableOffsetChanged();
    void objectIdsChanged();
    void outFieldsChanged();
    void geometryPrecisionChanged();
    void outSpatialReferenceChanged();
    void relationshipIdChanged();
    void geodatabaseVersionChanged();
};

// The QML type RelatedRecordGroup holds the records that are related to one feature. Its JSON can
// only be written.
class QmlRelatedRecordGroup : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString objectId READ objectId CONSTANT)
    Q_PROPERTY(QQmlListProperty<QmlGraphic> graphics READ graphics CONSTANT)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using Group = VorlRuntimeQt::RelatedRecordGroup;

    explicit QmlRelatedRecordGroup(QObject* parent = nullptr)
        : QmlRelatedRecordGroup(Group(), parent) {}
    explicit QmlRelatedRecordGroup(const Group& group, QObject* parent = nullptr)
        : QmlObject(parent), m_groups{group} {}
    // It shares the list, and so its graphics: they outlive this wrapper while their set does.
    QmlRelatedRecordGroup(const QList<Group>& groups, int index)
        : m_groups(groups), m_index(index) {}

    void setJson(const QVariantMap& json) override;

    QString objectId() const { return QString::number(m_groups.at(m_index).objectId()); }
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
    Q_PROPERTY(QQmlListProperty<QmlField> fields READ fields CONSTANT)
    Q_PROPERTY(QString geometryType READ geometryType CONSTANT)
    Q_PROPERTY(QQmlListProperty<QmlRelatedRecordGroup> relatedRecordGroups READ relatedRecordGroups
                   CONSTANT)
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference CONSTANT)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using Set = VorlRuntimeQt::RelatedRecordSet;

    explicit QmlRelatedRecordSet(QObject* parent = nullptr) : QmlObject(parent) {}
    // `set` is not null in either.
    explicit QmlRelatedRecordSet(const std::shared_ptr<Set>& set, QObject* parent = nullptr)
        : QmlObject(parent), m_set(set) {}
    // It stays its owner's.
    QmlRelatedRecordSet(Set* set, QObject* parent)
        : QmlObject(parent), m_set(HeldObject<Set>::lent(set)) {}

    Set* rtObject() const override { return m_set.get(); }
    void setJson(const QVariantMap& json) override;

    QQmlListProperty<QmlField> fields();
    QString geometryType() const { return m_set->geometryType(); }
    QQmlListProperty<QmlRelatedRecordGroup> relatedRecordGroups();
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
