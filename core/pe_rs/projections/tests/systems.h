/*
 * Turns short text definitions into projected coordinate systems and converts single points
 * through them, for the projection tests. A definition and a spheroid go into `make`, which writes
 * them out as well-known text and has the library parse it. The resulting handle is then passed to
 * `forward` or `inverse`, which hand back the coordinates with the count that the library
 * returned.
 */
#pragma once

#include "core/pe_rs/geodesy/tests/spheroids.h"
#include "core/pe_rs/projections/geog_to_proj.h"
#include "core/pe_rs/text/wkt.h"

#include <gtest/gtest.h>

#include <charconv>
#include <map>
#include <sstream>

namespace Test_systems {

using Test_spheroids::Spheroid;

// The shortest text that reads back as the same double, so the parsed spheroid loses no digits. It
// takes at most 24 characters, and as `to_chars` writes no terminator, the string is built from
// the two ends.
inline std::string number(double value) {
    char text[32];
    return {text, std::to_chars(text, text + sizeof text, value).ptr};
}

// A system in degrees and metres from a text such as "Bonne sp1=45". The central meridian is 0
// unless it is given.
inline pe_object_ptr make(const std::string& definition, Spheroid spheroid) {
    // A key that is not in this table makes `at` throw `std::out_of_range`.
    static const std::map<std::string, std::string> names = {{"fe", "False_Easting"},
                                                             {"fn", "False_Northing"},
                                                             {"cm", "Central_Meridian"},
                                                             {"lat0", "Latitude_Of_Origin"},
                                                             {"sp1", "Standard_Parallel_1"},
                                                             {"sp2", "Standard_Parallel_2"},
                                                             {"k", "Scale_Factor"},
                                                             {"az", "Azimuth"},
                                                             {"lonc", "Longitude_Of_Center"},
                                                             {"latc", "Latitude_Of_Center"},
                                                             {"lon1", "Longitude_Of_1st_Point"},
                                                             {"lat1", "Latitude_Of_1st_Point"},
                                                             {"lon2", "Longitude_Of_2nd_Point"},
                                                             {"lat2", "Latitude_Of_2nd_Point"},
                                                             {"type", "Auxiliary_Sphere_Type"},
                                                             {"option", "Option"},
                                                             {"h", "Height"},
                                                             {"sx", "X_Scale"},
                                                             {"turn", "XY_Plane_Rotation"}};
    std::istringstream words(definition);
    std::string word;
    words >> word;
    // A sphere has flattening 0, whose reciprocal would be infinite; an inverse flattening of 0 is
    // written for it instead.
    std::string text = R"(PROJCS["test",GEOGCS["test",DATUM["test",SPHEROID["test",)" +
                       number(spheroid.a) + "," + number(spheroid.f ? 1 / spheroid.f : 0) +
                       R"(]],PRIMEM["Greenwich",0],UNIT["Degree",0.017453292519943295]],)" +
                       "PROJECTION[\"" + word + "\"],";
    while (words >> word) {
        // For "Bonne sp1=45" this adds PARAMETER["Standard_Parallel_1",45] and a comma. The value
        // is copied as it stands, without a check that it is a number.
        const std::size_t sign = word.find('=');
        text +=
            "PARAMETER[\"" + names.at(word.substr(0, sign)) + "\"," + word.substr(sign + 1) + "],";
    }
    if (definition.find("cm=") == std::string::npos)
        text += R"(PARAMETER["Central_Meridian",0],)";
    // The unit comes last, so it can follow the comma that ends each entry before it.
    pe_object_ptr system(pe_projcs_from_string((text + R"(UNIT["Meter",1]])").c_str()));
    // This does not stop the test: a definition that fails to parse is reported, and the null
    // handle still goes back to the caller.
    EXPECT_TRUE(system) << definition;
    return system;
}

// After `inverse`, `x` is the longitude and `y` the latitude, in degrees.
struct Converted {
    double x, y;
    int count;
};

// The library overwrites the point in place, so the result is read from the same array that held
// the input.
inline Converted forward(const pe_object_ptr& system, double lon, double lat) {
    double point[1][2] = {{lon, lat}};
    const int count = pe_geog_to_proj(system.get(), 1, point);
    return {point[0][0], point[0][1], count};
}

inline Converted inverse(const pe_object_ptr& system, double x, double y) {
    double point[1][2] = {{x, y}};
    const int count = pe_proj_to_geog(system.get(), 1, point);
    return {point[0][0], point[0][1], count};
}

} // namespace Test_systems
