#pragma once

#include "core/geometry/model/envelope_2d.h"
#include "sample_data/osm/extract.h"

#include <memory>

namespace Vorl_runtimecore::Geometry {
class Geometry;
class Projection_transformation;
class Spatial_reference;
} // namespace Vorl_runtimecore::Geometry

namespace Sample_data::Town {

namespace Geometry = Vorl_runtimecore::Geometry;

using Shape = std::shared_ptr<Geometry::Geometry>;

// Shapes turns the elements of an extract into simple geometries in Web Mercator, cut to the
// extract's box. The result is null where nothing is left.
class Shapes {
public:
    static constexpr int wkid = 102100;

    // The extract must outlive it.
    explicit Shapes(const Osm::Extract& extract);

    const Geometry::Envelope_2D& box() const { return box_; }
    Shape whole_area() const;

    Shape point(Osm::Position position) const;
    Shape line(const Osm::Way& way) const;

    // Null also for a way that is not closed, and for a relation that is no multipolygon. Rings of
    // which the extract lacks a part are left out.
    Shape area(const Osm::Way& way) const;
    Shape area(const Osm::Relation& relation) const;

    // The ways around a multipolygon, without those around its holes. None for other relations.
    std::vector<const Osm::Way*> outline_of(const Osm::Relation& relation) const {
        return members_(relation, false);
    }

private:
    using Line = std::vector<Osm::Position>;

    std::vector<const Osm::Way*> members_(const Osm::Relation& relation, bool inner) const;
    std::vector<Geometry::Point_2D> projected_(const Line& line) const;
    Shape area_of_(const std::vector<Line>& rings) const;
    Shape clipped_(const Shape& shape) const;

    const Osm::Extract& extract_;
    std::shared_ptr<Geometry::Spatial_reference> reference_;
    std::shared_ptr<Geometry::Projection_transformation> projection_;
    Geometry::Envelope_2D box_;
};

} // namespace Sample_data::Town
