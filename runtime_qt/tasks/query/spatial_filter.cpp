/*
 * Describes a spatial filter in text by its geometry type and its relationship, leaving out the
 * coordinates.
 */
#include "runtime_qt/tasks/query/spatial_filter.h"

#include "runtime_qt/geometry/geometry_engine.h"

namespace VorlRuntimeQt {

QString SpatialFilter::toString() const {
    return QString("Spatial Filter: [Geometry Type: %1, Spatial Relationship: %2]")
        .arg(GeometryEngine::toStringfromGeometryType(geometry_.geometryType()),
             Query::fromSpatialRelationshipType(relationship_));
}

} // namespace VorlRuntimeQt
