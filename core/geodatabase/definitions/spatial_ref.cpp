/*
 * Converts between a stored spatial reference, which is plain text, ids, grid and extent, and the
 * geometry library's object for it. The stored values are the source of truth; the object is built
 * from them on first demand and kept under a mutex. A change of the text, or a new read, drops
 * that object so that the next request builds a fresh one. Writing and reading go through the same
 * element tables, which keeps both sides in step.
 */
#include "core/geodatabase/definitions/spatial_ref.h"

#include "core/geodatabase/xml/xml_vocabulary.h"

#include <algorithm>

namespace Vorl_runtimecore::Geodatabase {

using Geometry::Spatial_reference;

namespace {

using Stored_grid = Geometry::Spatial_reference_precision_descriptor;

// By Spatial_reference::Type.
constexpr std::string_view coordinate_system_types[] = {"typens:UnknownCoordinateSystem",
                                                        "typens:GeographicCoordinateSystem",
                                                        "typens:ProjectedCoordinateSystem"};

// Writing and reading both walk this table, so its order is the order of the elements in the
// stored XML. Moving or adding an entry changes the format.
constexpr std::pair<std::string_view, double Stored_grid::*> grid_elements[] = {
    {"XOrigin", &Stored_grid::false_x},        {"YOrigin", &Stored_grid::false_y},
    {"XYScale", &Stored_grid::xy_scale},       {"ZOrigin", &Stored_grid::false_z},
    {"ZScale", &Stored_grid::z_scale},         {"MOrigin", &Stored_grid::false_m},
    {"MScale", &Stored_grid::m_scale},         {"XYTolerance", &Stored_grid::xy_tolerance},
    {"ZTolerance", &Stored_grid::z_tolerance}, {"MTolerance", &Stored_grid::m_tolerance}};

constexpr std::pair<std::string_view, double Geometry::Envelope_2D::*> extent_elements[] = {
    {"XMin", &Geometry::Envelope_2D::xmin},
    {"YMin", &Geometry::Envelope_2D::ymin},
    {"XMax", &Geometry::Envelope_2D::xmax},
    {"YMax", &Geometry::Envelope_2D::ymax}};

// The tolerances are those in effect, which the grid may raise above the nominal ones.
Stored_grid stored_grid_of(const Spatial_reference& reference) {
    // The descriptor is a copy, so overwriting its tolerances leaves the reference as it was.
    Stored_grid grid = reference.get_precision_descriptor();
    grid.xy_tolerance = reference.get_tolerance(Geometry::Semantics::POSITION);
    grid.z_tolerance = reference.get_tolerance(Geometry::Semantics::Z);
    grid.m_tolerance = reference.get_tolerance(Geometry::Semantics::M);
    return grid;
}

} // namespace

std::shared_ptr<Spatial_ref> Spatial_ref::create(const std::string& text) {
    auto result = init();
    result->initialize(text == "undefined" ? Spatial_reference::create_local()
                                           : Spatial_reference::create(std::string_view(text)));
    return result;
}

std::shared_ptr<Spatial_ref> Spatial_ref::create(Spatial_reference::Code code) {
    auto result = init();
    result->initialize(code < 1 ? Spatial_reference::create_local()
                                : Spatial_reference::create(int(code)));
    return result;
}

std::shared_ptr<Spatial_ref> Spatial_ref::clone() const {
    auto result = init();
    // Only the cached object needs the lock. The clone shares that object at first, but dropping
    // it on one side merely releases that side's pointer.
    result->stored_ = stored_;
    const std::lock_guard lock(mutex_);
    result->reference_ = reference_;
    return result;
}

void Spatial_ref::initialize(const std::shared_ptr<Spatial_reference>& reference) {
    stored_.coordsys = reference->get_text();
    stored_.type = reference->get_coordinate_system_type();
    stored_.grid = stored_grid_of(*reference);
    stored_.wkid = stored_.srid = reference->get_ID();
    stored_.latest_wkid = reference->get_latest_ID();
    // A local system, or one that cannot be panned, leaves the extent as it was, which is empty on
    // a fresh object.
    if (stored_.type != Spatial_reference::local && reference->is_pannable())
        stored_.extent = reference->get_pannable_extent();
    const std::lock_guard lock(mutex_);
    reference_ = reference;
}

void Spatial_ref::set_coordsys(std::string text) {
    stored_.coordsys = std::move(text);
    // Without this, get_spatial_ref would go on returning the object built from the old text. The
    // grid and the ids are not touched.
    forget_reference_();
}

void Spatial_ref::forget_reference_() {
    const std::lock_guard lock(mutex_);
    reference_.reset();
}

std::shared_ptr<Spatial_reference> Spatial_ref::get_spatial_ref() const {
    // The lock is held while the object is built, so threads that arrive together wait and then
    // get the same one.
    const std::lock_guard lock(mutex_);
    if (!reference_) {
        const std::string_view text = stored_.coordsys;
        auto plain =
            text.empty() ? Spatial_reference::create_local() : Spatial_reference::create(text);
        // With its default grid it is to equal the reference that anybody makes from its code.
        reference_ = stored_grid_of(*plain) == stored_.grid
                         ? std::move(plain)
                         : Spatial_reference::create_with_new_precision(plain, stored_.grid);
    }
    return reference_;
}

void Spatial_ref::write(Xml_writer& writer) const {
    // A known extent carries its own copy of the spatial reference, so that element is then
    // written twice: inside the extent and after it.
    if (stored_.extent.is_empty()) {
        writer.add_nil_element("Extent");
    } else {
        writer.start_element("Extent", "typens:EnvelopeN");
        for (const auto& [name, bound] : extent_elements)
            writer.add_element(name, stored_.extent.*bound);
        write_spatial_ref_(writer);
        writer.add_end_element("Extent");
    }
    write_spatial_ref_(writer);
}

void Spatial_ref::write_spatial_ref_(Xml_writer& writer) const {
    // The type serves as the index here, so its values must stay in line with the array.
    writer.start_element("SpatialReference", coordinate_system_types[stored_.type]);
    writer.add_element("WKT", stored_.coordsys);
    for (const auto& [name, value] : grid_elements)
        writer.add_element(name, stored_.grid.*value);
    writer.add_element("HighPrecision", stored_.grid.precision != Grid::integer_32);
    // With no id the elements are left out, and read_ids_ then works the ids out from the text.
    if (stored_.wkid != 0) {
        writer.add_element("WKID", stored_.wkid);
        writer.add_element("LatestWKID", stored_.latest_wkid);
    }
    if (stored_.vcs_wkid != 0) {
        writer.add_element("VCSWKID", stored_.vcs_wkid);
        writer.add_element("LatestVCSWKID", stored_.latest_vcs_wkid);
    }
    writer.add_end_element("SpatialReference");
}

void Spatial_ref::read(Xml_reader& reader) {
    require_xml(reader.is_element_name_equals("Extent"));
    // An extent of another type, such as a nil one, leaves the stored bounds alone. The spatial
    // reference nested in the extent is not read; the one after it counts.
    if (reader.get_attribute_value(Xml_types::XSITYPE) == "typens:EnvelopeN") {
        require_xml(reader.move_to_inner());
        for (const auto& [name, bound] : extent_elements)
            stored_.extent.*bound = reader.read_double(name);
        reader.move_out_of_inner();
    }
    reader.pass_over();
    read_spatial_ref_(reader);
}

void Spatial_ref::read_spatial_ref_(Xml_reader& reader) {
    // This must come first: read_ids_ may ask for the object further down, and it has to be built
    // from the values just read and not from earlier ones.
    forget_reference_();
    const auto type =
        std::ranges::find(coordinate_system_types, reader.get_attribute_value(Xml_types::XSITYPE));
    require_xml(type != std::end(coordinate_system_types));
    // The position in the array is the enum value; the check above keeps the end position from
    // being cast.
    stored_.type = Spatial_reference::Type(type - coordinate_system_types);

    reader.move_to_nonempty_inner("SpatialReference");
    stored_.coordsys = reader.read_string("WKT");
    for (const auto& [name, value] : grid_elements)
        stored_.grid.*value = reader.read_double(name);
    const std::string high_precision = reader.read_string("HighPrecision", false);
    require_xml(high_precision == "true" || high_precision == "false");
    stored_.grid.precision = high_precision == "true" ? Grid::integer_53 : Grid::integer_32;
    // The text, the grid and its precision must all be in place by now, since get_spatial_ref uses
    // them when no id is stored.
    read_ids_(reader);
    stored_.srid = stored_.wkid;
    reader.move_out_of_inner();
}

void Spatial_ref::read_ids_(Xml_reader& reader) {
    if (reader.move_next("WKID")) {
        stored_.wkid = reader.read_int32("WKID");
        stored_.latest_wkid = reader.read_int32("LatestWKID", false);
        // Whatever follows the first two ids is read as the vertical id. With WKID 102100 and
        // LatestWKID 3857, the srid becomes 102100 while get_wkid returns 3857.
        if (reader.move_next()) {
            stored_.vcs_wkid = reader.read_int32("VCSWKID");
            stored_.latest_vcs_wkid = reader.read_int32("LatestVCSWKID", false);
        }
    } else if (!stored_.coordsys.empty()) {
        // This builds and caches the object as a side effect. If there is no text either, the ids
        // keep the values they had, zero on a fresh object.
        const auto reference = get_spatial_ref();
        stored_.wkid = reference->get_ID();
        stored_.latest_wkid = reference->get_latest_ID();
        stored_.vcs_wkid = reference->get_vertical_ID();
        stored_.latest_vcs_wkid = reference->get_latest_vertical_ID();
    }
}

} // namespace Vorl_runtimecore::Geodatabase
