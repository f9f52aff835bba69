#pragma once

#include "runtime_qml/base/value_conversions.h"
#include "runtime_qml/geometry/qml_spatial_reference.h"
#include "runtime_qml/services/qml_field.h"
#include "runtime_qml/symbols/qml_graphic.h"
#include "runtime_qt/tasks/query/feature_set.h"

// The QML type FeatureSet is a service's answer to a query: graphics, with what describes them.
class QmlFeatureSet : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)
    Q_PROPERTY(QString objectIdFieldName READ objectIdFieldName NOTIFY objectChanged)
    Q_PROPERTY(QString displayFieldName READ displayFieldName NOTIFY objectChanged)
    Q_PROPERTY(QQmlListProperty<QmlField> fields READ fields NOTIFY objectChanged)
    Q_PROPERTY(QVariantMap fieldAliases READ fieldAliases NOTIFY objectChanged)
    Q_PROPERTY(QmlEnums::GeometryType geometryType READ geometryType NOTIFY objectChanged)
    Q_PROPERTY(QString geometryTypeString READ geometryTypeString NOTIFY objectChanged)
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference NOTIFY objectChanged)
    Q_PROPERTY(QQmlListProperty<QmlGraphic> graphics READ graphics NOTIFY objectChanged)
    Q_PROPERTY(QVariant objectIds READ objectIds NOTIFY objectChanged)
    Q_PROPERTY(int count READ count NOTIFY objectChanged)

public:
    using FeatureSet = VorlRuntimeQt::FeatureSet;

    explicit QmlFeatureSet(QObject* parent = nullptr) : QmlFeatureSet(nullptr, parent) {}

    // The set stays its owner's. Without one, and once it is gone, the wrapper has an empty one.
    QmlFeatureSet(FeatureSet* set, QObject* parent) : QmlObject(parent), m_set(set) {}
    explicit QmlFeatureSet(std::shared_ptr<FeatureSet> set, QObject* parent = nullptr)
        : QmlObject(parent), m_owner(std::move(set)), m_set(m_owner.get()) {}

    FeatureSet* rtFeatureSet() const;
    QObject* rtObject() const override { return rtFeatureSet(); }

    static QVariantMap toVariantMap(const FeatureSet* set);
    using QmlObject::toVariantMap;

    QString toJsonString() const override { return rtFeatureSet()->toJson(); }
    void setJson(const QVariantMap& json) override;

    // The name of the attribute with the object ids.
    QString objectIdFieldName() const { return rtFeatureSet()->objectIdFieldName(); }
    // The name of the attribute that names a feature best. Empty if the service doesn't tell.
    QString displayFieldName() const { return rtFeatureSet()->displayFieldName(); }
    // What describes the graphics' attributes.
    QQmlListProperty<QmlField> fields();
    // The names to show to people, by the attributes' names.
    QVariantMap fieldAliases() const { return rtFeatureSet()->fieldAliases(); }
    // The kind of the graphics' geometries.
    QmlEnums::GeometryType geometryType() const {
        return enumCast<QmlEnums::GeometryType>(rtFeatureSet()->geometryType());
    }
    // The `geometryType` as services write it, such as "vorlGeometryPoint".
    QString geometryTypeString() const;
    // The spatial reference of the graphics.
    QmlSpatialReference* spatialReference() const {
        return newScriptObject<QmlSpatialReference>(rtFeatureSet()->spatialReference());
    }
    // The features that were found. They live as long as this object does.
    QQmlListProperty<QmlGraphic> graphics();
    // Decimal texts. For a query that asks for ids alone, they are the whole answer.
    QStringList objectIds() const;
    // How many `graphics` there are, or else the answer to a query for a count or for ids.
    int count() const;

private:
    QList<VorlRuntimeQt::Field> rtFields() const { return rtFeatureSet()->fields(); }
    int graphicCount() const;
    QmlGraphic* graphicAt(int index) const;

    mutable std::shared_ptr<FeatureSet> m_owner;
    mutable QPointer<FeatureSet> m_set;

    // The set makes its list anew for each call, which would make a loop over it quadratic.
    mutable QList<QPointer<VorlRuntimeQt::Graphic>> m_graphics;
    mutable IdTexts m_objectIds;
};
