#pragma once

namespace VORL_Kartix_PE {

// Constants for the callers of the facade.
class PeDefs {
public:
    // Names and abbreviations of the object types.
    static constexpr const char* PE_NAME_ADJHCS = "adjhcs";
    static constexpr const char* PE_ABBR_ADJHCS = "adj";
    static constexpr const char* PE_NAME_ANGUNIT = "angunit";
    static constexpr const char* PE_ABBR_ANGUNIT = "ang";
    static constexpr const char* PE_NAME_AREAINFO = "areainfo";
    static constexpr const char* PE_ABBR_AREAINFO = "inf";
    static constexpr const char* PE_NAME_AREAUNIT = "areaunit";
    static constexpr const char* PE_ABBR_AREAUNIT = "are";
    static constexpr const char* PE_NAME_ARRAY = "array";
    static constexpr const char* PE_ABBR_ARRAY = "arr";
    static constexpr const char* PE_NAME_AUTHORITY = "authority";
    static constexpr const char* PE_ABBR_AUTHORITY = "ath";
    static constexpr const char* PE_NAME_COORDSYS = "coordsys";
    static constexpr const char* PE_ABBR_COORDSYS = "crs";
    static constexpr const char* PE_NAME_DATUM = "datum";
    static constexpr const char* PE_ABBR_DATUM = "dat";
    static constexpr const char* PE_ABBR_DISPNAME = "dsp";
    static constexpr const char* PE_NAME_GEOGCS = "geogcs";
    static constexpr const char* PE_ABBR_GEOGCS = "gcs";
    static constexpr const char* PE_NAME_GEOGTRAN = "geogtran";
    static constexpr const char* PE_ABBR_GEOGTRAN = "gtf";
    static constexpr const char* PE_NAME_GEOXYZCS = "geoxyzcs";
    static constexpr const char* PE_ABBR_GEOXYZCS = "xyz";
    static constexpr const char* PE_NAME_HTMETHOD = "htmethod";
    static constexpr const char* PE_ABBR_HTMETHOD = "htm";
    static constexpr const char* PE_NAME_HVCOORDSYS = "hvcoordsys";
    static constexpr const char* PE_ABBR_HVCOORDSYS = "hvc";
    static constexpr const char* PE_NAME_HVDATUM = "hvdatum";
    static constexpr const char* PE_ABBR_HVDATUM = "hvd";
    static constexpr const char* PE_NAME_LINUNIT = "linunit";
    static constexpr const char* PE_ABBR_LINUNIT = "lin";
    static constexpr const char* PE_NAME_METADATA = "metadata";
    static constexpr const char* PE_ABBR_METADATA = "mda";
    static constexpr const char* PE_NAME_METHOD = "method";
    static constexpr const char* PE_ABBR_METHOD = "mth";
    static constexpr const char* PE_NAME_PARAMETER = "parameter";
    static constexpr const char* PE_ABBR_PARAMETER = "par";
    static constexpr const char* PE_NAME_PRIMEM = "primem";
    static constexpr const char* PE_ABBR_PRIMEM = "pri";
    static constexpr const char* PE_NAME_PROJCS = "projcs";
    static constexpr const char* PE_ABBR_PROJCS = "pcs";
    static constexpr const char* PE_NAME_PROJECTION = "projection";
    static constexpr const char* PE_ABBR_PROJECTION = "prj";
    static constexpr const char* PE_NAME_SPHEROID = "spheroid";
    static constexpr const char* PE_ABBR_SPHEROID = "sph";
    static constexpr const char* PE_NAME_UNIT = "unit";
    static constexpr const char* PE_ABBR_UNIT = "uni";
    static constexpr const char* PE_NAME_VDATUM = "vdatum";
    static constexpr const char* PE_ABBR_VDATUM = "vdt";
    static constexpr const char* PE_NAME_VERTCS = "vertcs";
    static constexpr const char* PE_ABBR_VERTCS = "vcs";
    static constexpr const char* PE_NAME_VERTTRAN = "verttran";
    static constexpr const char* PE_ABBR_VERTTRAN = "vtf";
    static constexpr const char* PE_NAME_VTMETHOD = "vtmethod";
    static constexpr const char* PE_ABBR_VTMETHOD = "vtm";

    // Naming systems, and the versions of the built-in definitions.
    static constexpr const char* PE_AUTHORITY_ANY = "*";  // any naming system
    static constexpr const char* PE_AUTHORITY_NONE = "!"; // entries without naming system only
    static constexpr const char* PE_AUTHORITY_EPSG = "epsg";
    static constexpr const char* PE_AUTHORITY_VORL = "vorl";
    static constexpr const char* PE_AUTHORITY_USER = "custom";
    static constexpr const char* PE_VERSION_EPSG = "8.2.6";
    static constexpr const char* PE_VERSION_VORL = "10.2.1";

    static constexpr double PE_PI = 3.141592653589793;
    static constexpr double PE_PI2 = 1.5707963267948966;   // π/2
    static constexpr double PE_PI3 = 1.0471975511965979;   // π/3
    static constexpr double PE_PI4 = 0.7853981633974483;   // π/4
    static constexpr double PE_PI36 = 0.08726646259971647; // π/36
    static constexpr double PE_2PI = 6.283185307179586;
    static constexpr double PE_2PI3 = 2.0943951023931957;    // 2π/3
    static constexpr double PE_PI180 = 0.017453292519943295; // radians per degree
    static constexpr double PE_180PI = 57.29577951308232;    // degrees per radian
    static constexpr double PE_SQRT2 = 1.4142135623730951;
    static constexpr double PE_SQRT3 = 1.7320508075688772;
    static constexpr double PE_ARCSEC_TO_RAD = 4.84813681109536e-06;
    static constexpr double PE_PPM_TO_ONE = 1e-06;
    static constexpr double PE_EPS = 3.552713678800501e-15;    // 2^-48, as in pe_near_equal
    static constexpr double PE_EPS52 = 2.220446049250313e-16;  // 2^-52
    static constexpr double PE_EPS53 = 1.1102230246251565e-16; // 2^-53
    static constexpr double PE_WGS84_A = 6378137.0;
    static constexpr double PE_WGS84_F = 0.0033528106647474805;
    static constexpr double PE_WGS84_E2 = 0.0066943799901413165;
    static constexpr double PE_ACCURACY_NONE = 999.0; // no stated accuracy
    static constexpr double PE_HORIZON_DELTA = 2e-07;
    static constexpr double PE_METER_DELTA = 1e-06;
    static constexpr double PE_RADIAN_DELTA = 2e-13;
};

} // namespace VORL_Kartix_PE
