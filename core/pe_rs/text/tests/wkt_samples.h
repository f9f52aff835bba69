/*
 * Lets the tests compare texts character by character, so numbers stand here in the writer's
 * spelling, 1.0 and not 1. The larger constants are put together from the smaller ones above them,
 * and the functions add to `wgs84` and `metre` what a test varies. `parse` and `text_of` then take
 * such a text to an object and back.
 */
#pragma once

// Texts as the writer emits them, and short ways to read and write them.

#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/text/wkt.h"

#include <string>

namespace Wkt_samples {

inline const std::string degree = R"(UNIT["Degree",0.0174532925199433])";
inline const std::string metre = R"(UNIT["Meter",1.0])";
inline const std::string greenwich = R"(PRIMEM["Greenwich",0.0])";
inline const std::string spheroid = R"(SPHEROID["WGS_1984",6378137.0,298.257223563])";
// Must stay below `spheroid`, as `wgs84` must stay below this one: the constants are initialised
// in the order of their definitions.
inline const std::string datum = R"(DATUM["D_WGS_1984",)" + spheroid + "]";
inline const std::string wgs84 =
    R"(GEOGCS["GCS_WGS_1984",)" + datum + "," + greenwich + "," + degree + "]";
inline const std::string navd88 =
    R"(VERTCS["NAVD_1988",VDATUM["North_American_Vertical_Datum_1988"],)"
    R"(PARAMETER["Vertical_Shift",0.0],PARAMETER["Direction",1.0],UNIT["Meter",1.0]])";

// With its leading comma.
inline std::string parameter(const std::string& name, const std::string& value) {
    return ",PARAMETER[\"" + name + "\"," + value + "]";
}

// `parameters` goes in bare, so it is either empty or starts with a comma, as the result of
// `parameter` does.
inline std::string projected(const std::string& projection, const std::string& parameters,
                             const std::string& name = "Test") {
    return "PROJCS[\"" + name + "\"," + wgs84 + ",PROJECTION[\"" + projection + "\"]" + parameters +
           "," + metre + "]";
}

inline std::string transformation(const std::string& method, const std::string& parameters) {
    return R"(GEOGTRAN["Test",)" + wgs84 + "," + wgs84 + ",METHOD[\"" + method + "\"]" +
           parameters + "]";
}

inline const std::string utm33 =
    projected("Transverse_Mercator",
              parameter("False_Easting", "500000.0") + parameter("False_Northing", "0.0") +
                  parameter("Central_Meridian", "15.0") + parameter("Scale_Factor", "0.9996") +
                  parameter("Latitude_Of_Origin", "0.0"),
              "WGS_1984_UTM_Zone_33N");

inline pe_object_ptr parse(const std::string& text, pe_err_t* err = nullptr) {
    return pe_object_ptr(pe_object_from_string_errext(text.c_str(), err));
}

inline std::string text_of(const pe_object_t* object, unsigned flags = 0,
                           const char* auth = nullptr) {
    // The writer leaves the buffer empty when it fails, so a failure compares as an empty string.
    char buffer[PE_WKT_DEFAULT_SIZE];
    return pe_object_to_string_auth_ext(object, auth, flags, buffer);
}

} // namespace Wkt_samples
