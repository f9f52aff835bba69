#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qt/services/schema/feature_type.h"

#include <QQmlListProperty>

// The QML type FeatureTemplate says how a new feature is drawn, and which attributes it starts
// with.
class QmlFeatureTemplate : public QmlValue<VorlRuntimeQt::FeatureTemplate> {
    Q_OBJECT
    // The name by which users choose it.
    Q_PROPERTY(QString name READ name NOTIFY objectChanged)
    // What to show besides the `name`.
    Q_PROPERTY(QString description READ description NOTIFY objectChanged)
    // With which tool the user draws the feature.
    Q_PROPERTY(QmlEnums::DrawingTool drawingTool READ drawingTool NOTIFY objectChanged)
    // The attributes that a new feature starts with, by field name.
    Q_PROPERTY(QVariantMap prototype READ prototype NOTIFY objectChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    QString name() const { return m_value.name(); }
    QString description() const { return m_value.description(); }
    QmlEnums::DrawingTool drawingTool() const { return m_value.drawingTool(); }
    QVariantMap prototype() const { return m_value.prototype(); }

    static VorlRuntimeQt::FeatureTemplate fromVariantMap(const QVariantMap& json) {
        return rtValueOf(json);
    }
};

// The QML type FeatureType is one kind of a layer's features.
class QmlFeatureType : public QmlValue<VorlRuntimeQt::FeatureType> {
    Q_OBJECT
    // What features of this type have in the layer's `typeIdField`.
    Q_PROPERTY(QString featureTypeId READ featureTypeId NOTIFY objectChanged)
    // The name by which users choose it.
    Q_PROPERTY(QString name READ name NOTIFY objectChanged)
    // By field name: which values the field may have in features of this type.
    Q_PROPERTY(QVariantMap domains READ domains NOTIFY objectChanged)
    // From which new features of this type are made.
    Q_PROPERTY(QQmlListProperty<QmlFeatureTemplate> templates READ templates NOTIFY objectChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    QString featureTypeId() const { return m_value.featureTypeId(); }
    QString name() const { return m_value.name(); }
    QVariantMap domains() const;
    QQmlListProperty<QmlFeatureTemplate> templates();

private:
    QList<VorlRuntimeQt::FeatureTemplate> rtTemplates() const { return m_value.templates(); }
};
