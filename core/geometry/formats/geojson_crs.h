#pragma once

#include "core/common/json_iterator.h"
#include "core/common/json_writer.h"

#include <memory>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geometry {

class Spatial_reference;

// Resolves the texts by which GeoJSON names a coordinate system to well-known ids. Letter case
// matters. A text of an unknown form throws the not-implemented error, a malformed code the
// invalid-argument error.
struct GeoJSON_crs_tables {
    // "EPSG:4326" or "VORL:102100".
    static int get_wkid_from_crs_short_form(std::string_view text);

    // A short form or a URN.
    static int get_wkid_from_crs_name(std::string_view text);

    // Like "urn:ogc:def:crs:EPSG::4326"; the second takes only "urn:ogc:def:crs:OGC:1.3:CRS84" and
    // its kin.
    static int get_wkid_from_crs_urn(std::string_view text);
    static int get_wkid_from_crs_ogc_urn(std::string_view text);

    // A link into one of two public registries, which is only looked at; -1 for any other.
    static int get_wkid_from_crs_href(std::string_view link);

    // Throws the invalid-call error for a system that the OGC has not named.
    static std::string get_crs_ogc_urn_from_wkid(int wkid);
};

// What the member "crs" or "crsURN" of a GeoJSON object says.
struct GeoJSON_crs {
    // `import_spatial_reference_from_crs` and `…_crsURN` go from the first token of the member's
    // value to its last. An id that names no system gives no reference in "crs", and throws in
    // "crsURN".
    static GeoJSON_crs import_spatial_reference_from_crs(Common::JSON_iterator& json);
    static GeoJSON_crs import_spatial_reference_from_crsURN(Common::JSON_iterator& json);

    // Writes the member "crs". Throws the not-implemented error for a system without an EPSG code.
    static void export_spatial_reference_to_GeoJSON(const Spatial_reference* reference,
                                                    Common::JSON_writer& writer);

    std::shared_ptr<Spatial_reference> reference;
    bool swap_axes = false; // positions begin with y
};

} // namespace Vorl_runtimecore::Geometry
