#pragma once

#include "core/geodatabase/definitions/spatial_ref.h"
#include "core/geometry/model/geometry.h"

namespace Vorl_runtimecore::Geodatabase {

// A Query_geometry is the area to which a replica is limited. It keeps the XML that it was read
// from and writes that back; of the coordinates it understands only x and y.
class Query_geometry {
public:
    // Reads the element "QueryGeometry" and moves to the next, which must be there. On any other
    // element it does nothing.
    void read(Xml_reader& reader);
    void write(Xml_writer& writer) const;

    // Null when there is none. It is projected if `reference` is given and differs from its own.
    std::shared_ptr<Geometry::Geometry>
    get_geometry(const std::shared_ptr<Geometry::Spatial_reference>& reference = nullptr) const;

    // Null when the XML names none.
    std::shared_ptr<Geometry::Spatial_reference> get_spatial_ref() const;

    // Compares the XML, ignoring case.
    bool operator==(const Query_geometry& other) const;

private:
    std::shared_ptr<Geometry::Geometry> geometry_;
    std::shared_ptr<Spatial_ref> spatial_ref_;
    std::string type_;
    std::string xml_;
};

} // namespace Vorl_runtimecore::Geodatabase
