#pragma once

#include "core/geometry/references/spatial_reference.h"

#include <memory>
#include <mutex>
#include <string>

namespace Vorl_runtimecore::Geodatabase {

class Database;
class Xml_reader;
class Xml_writer;

// A Spatial_ref is a shape field's spatial reference as a geodatabase stores it: the system's text
// and ids, the coordinate grid, and the srid under which the database knows all that. Copies of a
// field share it. Its const members may be called from several threads at once.
class Spatial_ref {
public:
    // The text "undefined" and codes below 1 give a local system.
    static std::shared_ptr<Spatial_ref> create(const std::string& text);
    static std::shared_ptr<Spatial_ref> create(Geometry::Spatial_reference::Code code);
    static std::shared_ptr<Spatial_ref> init() { return std::make_shared<Spatial_ref>(); }

    // One that can be registered in another database without changing this one.
    std::shared_ptr<Spatial_ref> clone() const;

    void clear_extent() { stored_.extent.set_empty(); }

    // Takes the system, its grid and its tolerances; the srid becomes its id.
    void initialize(const std::shared_ptr<Geometry::Spatial_reference>& reference);

    // The system with the stored grid; a local one when there is no text.
    std::shared_ptr<Geometry::Spatial_reference> get_spatial_ref() const;
    const Geometry::Spatial_reference_precision_descriptor& get_precision() const {
        return stored_.grid;
    }

    std::int32_t get_wkid() const {
        return stored_.latest_wkid != 0 ? stored_.latest_wkid : stored_.wkid;
    }
    std::int32_t get_srid() const { return stored_.srid; }
    void set_srid(std::int32_t srid) { stored_.srid = srid; }
    const std::string& get_coordsys() const { return stored_.coordsys; }
    void set_coordsys(std::string text);

    double get_x_origin() const { return stored_.grid.false_x; }
    double get_y_origin() const { return stored_.grid.false_y; }
    double get_xy_scale() const { return stored_.grid.xy_scale; }
    double get_xy_tolerance() const { return stored_.grid.xy_tolerance; }
    double get_z_origin() const { return stored_.grid.false_z; }
    double get_z_scale() const { return stored_.grid.z_scale; }
    double get_z_tolerance() const { return stored_.grid.z_tolerance; }
    double get_m_origin() const { return stored_.grid.false_m; }
    double get_m_scale() const { return stored_.grid.m_scale; }
    double get_m_tolerance() const { return stored_.grid.m_tolerance; }

    // The elements "Extent" and "SpatialReference"; the reader ends on the second.
    void write(Xml_writer& writer) const;
    void read(Xml_reader& reader);

    // "SpatialReference" alone.
    void write_spatial_ref_(Xml_writer& writer) const;
    void read_spatial_ref_(Xml_reader& reader);

    // Takes the srid, and a custom grid, that the database has for the table's shape column.
    void check_srid(const std::shared_ptr<Database>& database, const std::string& table);

    // Takes the srid that the database has for this system and grid, and registers them if it has
    // none. It must run before a geometry is stored with it.
    void check_custom_srid(const std::shared_ptr<Database>& database);

private:
    using Grid = Geometry::Spatial_reference_precision_descriptor;

    struct Stored {
        std::string coordsys;
        Geometry::Spatial_reference::Type type = Geometry::Spatial_reference::local;
        Grid grid{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, Grid::integer_32};
        Geometry::Envelope_2D extent;
        std::int32_t srid = 0;
        std::int32_t wkid = 0;
        std::int32_t latest_wkid = 0;
        std::int32_t vcs_wkid = 0;
        std::int32_t latest_vcs_wkid = 0;
    };

    void read_ids_(Xml_reader& reader);
    void forget_reference_();

    Stored stored_;
    mutable std::mutex mutex_; // guards reference_
    mutable std::shared_ptr<Geometry::Spatial_reference> reference_;
};

} // namespace Vorl_runtimecore::Geodatabase
