#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/geometry/qml_geometry.h"
#include "runtime_qt/tasks/query/spatial_filter.h"

// The QML type SpatialFilter selects the features that stand in some relationship to a geometry.
class QmlSpatialFilter : public QmlValue<VorlRuntimeQt::SpatialFilter> {
    Q_OBJECT
    QML_PROPERTY(QmlEnums::SpatialRelationship, spatialRelationship, setSpatialRelationship,
                 m_value)
    Q_PROPERTY(QString spatialRelationshipString READ spatialRelationshipString NOTIFY
                   spatialRelationshipChanged)
    Q_PROPERTY(QmlGeometry* geometry READ geometry WRITE setGeometry NOTIFY geometryChanged)

public:
    using QmlValue::QmlValue;

    QString spatialRelationshipString() const;
    // Both take a copy.
    QmlGeometry* geometry() const;
    void setGeometry(QmlGeometry* geometry);

signals:
    void geometryChanged();
};
