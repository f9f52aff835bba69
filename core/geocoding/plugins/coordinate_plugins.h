#pragma once

#include "core/geocoding/plugins/plugin_support.h"
#include "core/geocoding/plugins/reprojector.h"

namespace Vorl_runtimecore::Geocoding {

// This is the base of the methods that read or write places in WGS 1984, while the locator's points
// may lie in any spatial reference.
class Plugin_with_coordinates : public Plain_plugin {
protected:
    void read_settings_(Property_set& settings, const Field_positions& fields) override;

    // A perfect candidate at a longitude and latitude; null where the locator has no such place.
    std::shared_ptr<Candidate> candidate_at_(Geometry::Point_2D degrees, std::wstring text) const;

    Geometry::Point_2D to_degrees_(Geometry::Point_2D point) const;

private:
    Geometry_reprojector reprojector_;
};

// This method makes a candidate of a sign and a longitude, and a sign and a latitude. A sign is
// "+", "-", a hemisphere's letter or nothing. Numbers that are no place throw
// Invalid_coordinate_exception.
class Plugin_create_point final : public Plugin_with_coordinates {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;
};

// This method makes a candidate of a longitude, a separator and a latitude. Each has degrees, and
// may have minutes, seconds and a hemisphere's letter. Texts that are no place throw
// Invalid_coordinate_exception.
class Plugin_lat_long final : public Plugin_with_coordinates {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;
};

// This method makes a candidate of a military grid reference: zone, band, square and digits, of
// which the leading ones may be missing. An impossible reference gives nothing.
//
// "GZDand100kmIDOption" must say what stands in for the missing ones: 1 for the settings, and 2 for
// those of the last reference.
class Plugin_MGRS final : public Plugin_with_coordinates {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;

private:
    struct Square {
        std::wstring zone = L"32"; // empty around the poles
        std::wstring band = L"N";
        std::wstring id;
    };

    void read_settings_(Property_set& settings, const Field_positions& fields) override;
    Square consider_100km_id_option_() const;

    std::int32_t option_ = 0;
    Square default_square_;
    Square last_square_;
};

// This method makes a candidate of a point, or of the end of a line, whose property "MGRS" is the
// military grid reference to the metre. It does not read its second argument.
class Plugin_MGRS_reverse final : public Plugin_with_coordinates {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;
};

// This method takes a distance, its unit, a bearing in degrees from north, and a candidate at a
// point or an array of such. For each it makes a candidate that far away.
class Plugin_directed_offset final : public Plain_plugin {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;

private:
    void read_settings_(Property_set& settings, const Field_positions&) override;
    Variant do_calculate_(const Variant& source, double distance, Unit_type unit,
                          double bearing) const;

    bool angular_ = true;
    double units_per_meter_ = 1;
};

// This method gives the centre of a geometry's bounds, and nothing for an empty or null one.
class Plugin_calculate_polygon_centroid final : public Plain_plugin {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;
};

} // namespace Vorl_runtimecore::Geocoding
