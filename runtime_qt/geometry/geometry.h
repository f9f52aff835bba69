#pragma once

#include "runtime_qt/core/cow_ptr.h"
#include "runtime_qt/geometry/spatial_reference.h"

#include <cstdint>

namespace Vorl_runtimecore::Geometry {
class Geometry;
}

namespace VorlRuntimeQt {

class Envelope;
class Geometry;

enum class GeometryType {
    Geometry = 0, // none, or of no particular kind
    Point = 1,
    Line = 2,
    Envelope = 3,
    MultiPoint = 4,
    Polyline = 5,
    Polygon = 6,
};

// What a public geometry is made of, and the way between it and the core.
class Geometry_impl {
public:
    using Core = std::shared_ptr<Core_geometry::Geometry>;

    Geometry_impl(Core core, SpatialReference reference)
        : core_(std::move(core)), reference_(std::move(reference)) {}

    // Shares `core`, and never writes to it while somebody else holds it. A null geometry for null
    // and for a curve segment, which has no public type.
    static Geometry create(Core core, const SpatialReference& reference);

    // 0 for what has no counterpart.
    static std::int32_t convert_to_core_geometry_type(GeometryType type);
    static GeometryType convert_from_core_geometry_type(std::int32_t type);

    // Shared with other values: whoever wants to change it clones it. Null in a null geometry.
    const Core& core() const { return core_; }
    const SpatialReference& spatial_reference() const { return reference_; }

private:
    friend class Geometry;

    Core core_;
    SpatialReference reference_;
};

// A geometry of any kind with its spatial reference. A value: copies are cheap and independent, and
// may be handed to other threads.
//
// The classes derived from it add no state. Each is a view that can be made from any `Geometry`
// without a copy; on a geometry of another kind it reads like a null one and writes nothing.
class Geometry {
public:
    // Null.
    Geometry() = default;

    // Null: of no kind. Empty: without coordinates. Valid: with coordinates and a spatial
    // reference.
    bool isNull() const { return !getImpl()->core(); }
    bool isEmpty() const;
    bool isValid() const { return !isEmpty() && !spatialReference().isEmpty(); }

    // Drops the coordinates and the spatial reference; the kind stays.
    void clear();

    GeometryType geometryType() const;
    GeometryType type() const { return geometryType(); }
    int dimension() const;

    // Whether the vertices carry that attribute.
    bool hasZ() const;
    bool hasM() const;

    const SpatialReference& spatialReference() const { return getImpl()->spatial_reference(); }

    // Gives a spatial reference to a geometry that has none; otherwise does nothing.
    void setSpatialReference(const SpatialReference& reference);

    // Replaces the spatial reference. The coordinates stay as they are.
    void replaceSpatialReference(const SpatialReference& reference);

    // Planar, in the units of the coordinates. Clockwise rings count positive.
    double calculateArea2D() const;
    double calculateLength2D() const;
    Envelope queryEnvelope() const;

    // The same kind, vertices, attributes and spatial reference; of envelopes only the boxes
    // count. An empty point or envelope equals nothing, as NaN does not.
    bool operator==(const Geometry& other) const;

    // Never null.
    const Geometry_impl* getImpl() const;

    static int dimensionFromType(GeometryType type);
    static bool isPoint(GeometryType type);  // multipoints too
    static bool isLinear(GeometryType type); // areas too
    static bool isArea(GeometryType type);
    static bool isSegment(GeometryType type);
    static bool isMultiVertex(GeometryType type);
    static bool isMultipath(GeometryType type);

protected:
    Geometry(Geometry_impl::Core core, const SpatialReference& reference);

    // The core geometry, or null if it is no T.
    template <class T>
    const T* read() const {
        return dynamic_cast<const T*>(getImpl()->core().get());
    }

    // The same for writing: nobody else holds the result.
    template <class T>
    T* edit() {
        return read<T>() ? static_cast<T*>(privateCore()) : nullptr;
    }

    // The same for writing what comes from `source`, whose spatial reference is taken along if
    // this geometry has none.
    template <class T>
    T* editFrom(const Geometry& source) {
        setSpatialReference(source.spatialReference());
        return edit<T>();
    }

private:
    friend class Geometry_impl;

    Core_geometry::Geometry* privateCore();

    cow_ptr<Geometry_impl> impl_;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::Geometry)
