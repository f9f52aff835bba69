#pragma once

#include "core/dromik/model/route_settings.h"
#include "runtime_qt/dk/model/dk_features.h"

// The way of stops and barriers from their graphics to the solver's records, and back.
namespace VorlRuntimeQt {

// Stops and barriers have their costs in attributes that begin so, with a cost's name behind it.
inline const QString cost_key_prefix = "Attr_";

// An origin is what a solve remembers of the graphic that one of the solver's records came from.
struct Feature_origin {
    int index; // in its list, where null entries and geometries of other kinds count too
    Geometry geometry;
    Symbol symbol;
};

// Solver features are the stops and barriers of one solve. The lists go index for index with those
// of the settings.
struct Solver_features {
    using Settings = Vorl_runtimecore::Dromik::Route_settings;

    // These fill the settings, in their input spatial reference. They throw for a geometry that
    // cannot be projected.
    void set_stops(const DKFeatures* features, Settings& settings);
    void set_point_barriers(const DKFeatures* features, Settings& settings);
    void set_polyline_barriers(const DKFeatures* features, Settings& settings);
    void set_polygon_barriers(const DKFeatures* features, Settings& settings);

    // New graphics without a parent, with the geometries as they were given and what the solve has
    // written into the settings.
    QList<Graphic*> clone_stops(const Settings& settings) const;
    QList<Graphic*> clone_point_barriers(const Settings& settings) const;
    QList<Graphic*> clone_polyline_barriers(const Settings& settings) const;
    QList<Graphic*> clone_polygon_barriers(const Settings& settings) const;

    std::vector<Feature_origin> stops;
    std::vector<Feature_origin> point_barriers;
    std::vector<Feature_origin> line_barriers;
    std::vector<Feature_origin> polygon_barriers;
};

} // namespace VorlRuntimeQt
