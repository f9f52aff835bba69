#pragma once

#include "runtime_qt/tasks/query/query.h"

namespace VorlRuntimeQt {

// A spatial filter selects the features that stand in some relationship to a geometry.
class SpatialFilter {
public:
    SpatialFilter() = default;
    SpatialFilter(const Geometry& geometry, SpatialRelationship relationship)
        : geometry_(geometry), relationship_(relationship) {}

    // These two concern the geometry only.
    bool isEmpty() const { return geometry_.isEmpty(); }
    void clear() { geometry_.clear(); }

    Geometry geometry() const { return geometry_; }
    void setGeometry(const Geometry& geometry) { geometry_ = geometry; }
    SpatialRelationship spatialRelationship() const { return relationship_; }
    void setSpatialRelationship(SpatialRelationship relationship) { relationship_ = relationship; }

    QString toString() const;

private:
    Geometry geometry_;
    SpatialRelationship relationship_ = SpatialRelationshipIntersects;
};

} // namespace VorlRuntimeQt
