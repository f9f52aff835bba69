#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/geometry/qml_geometry.h"
#include "runtime_qt/tasks/query/spatial_filter.h"

// The QML type SpatialFilter selects the features that stand in some relationship to a geometry.
class QmlSpatialFilter : public QmlValue<VorlRuntimeQt::SpatialFilter> {
    Q_OBJECT
    // How a feature has to lie to the `geometry`. At first it has to intersect it, which finds all
    // that meets it; "touches" finds only what meets it at an edge or an end.
    QML_PROPERTY(QmlEnums::SpatialRelationship, spatialRelationship, setSpatialRelationship,
                 m_value)
    Q_PROPERTY(QString spatialRelationshipString READ spatialRelationshipString NOTIFY
                   spatialRelationshipChanged)
    Q_PROPERTY(QmlGeometry* geometry READ geometry WRITE setGeometry NOTIFY geometryChanged)

public:
    using QmlValue::QmlValue;

    // The `spatialRelationship` as services write it.
    QString spatialRelationshipString() const;
    // Copied when it is read and when it is written, so set it again after a change.
    QmlGeometry* geometry() const;
    void setGeometry(QmlGeometry* geometry);

signals:
    void geometryChanged();
};
