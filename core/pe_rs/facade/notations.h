#pragma once

// Positions as text and back, with the modes, buffer sizes and results of
// core/pe_rs/notations/notations.h. `gcs` may be null.

#include "core/pe_rs/facade/objects.h"
#include "core/pe_rs/notations/notations.h"

namespace VORL_Kartix_PE {

class PeNotationDms {
public:
    static int geog_to_dms(const PeGeogcs* gcs, int n, const double coords[][2], int precision,
                           char* const* strings) {
        return pe_geog_to_dms(gcs->getObj(), n, coords, precision, strings);
    }
    static int dms_to_geog(const PeGeogcs* gcs, int n, const char* const* strings,
                           double coords[][2]) {
        return pe_dms_to_geog(gcs->getObj(), n, strings, coords);
    }
    static int geog_to_ddm(const PeGeogcs* gcs, int n, const double coords[][2], int precision,
                           char* const* strings) {
        return pe_geog_to_ddm(gcs->getObj(), n, coords, precision, strings);
    }
    static int ddm_to_geog(const PeGeogcs* gcs, int n, const char* const* strings,
                           double coords[][2]) {
        return pe_ddm_to_geog(gcs->getObj(), n, strings, coords);
    }
    static int geog_to_dd(const PeGeogcs* gcs, int n, const double coords[][2], int precision,
                          char* const* strings) {
        return pe_geog_to_dd(gcs->getObj(), n, coords, precision, strings);
    }
    static int dd_to_geog(const PeGeogcs* gcs, int n, const char* const* strings,
                          double coords[][2]) {
        return pe_dd_to_geog(gcs->getObj(), n, strings, coords);
    }
};

class PeNotationGars {
public:
    static int geog_to_gars(const PeGeogcs* gcs, int n, const double coords[][2],
                            char* const* strings) {
        return pe_geog_to_gars(gcs->getObj(), n, coords, strings);
    }
    static int gars_to_geog(const PeGeogcs* gcs, int n, const char* const* strings, int mode,
                            double coords[][2]) {
        return pe_gars_to_geog(gcs->getObj(), n, strings, mode, coords);
    }
};

class PeNotationGeoref {
public:
    static int geog_to_georef(const PeGeogcs* gcs, int n, const double coords[][2], int precision,
                              bool rounding, char* const* strings) {
        return pe_geog_to_georef(gcs->getObj(), n, coords, precision, rounding, strings);
    }
    static int georef_to_geog(const PeGeogcs* gcs, int n, const char* const* strings,
                              double coords[][2]) {
        return pe_georef_to_geog(gcs->getObj(), n, strings, coords);
    }
};

class PeNotationMgrs {
public:
    static int geog_to_mgrs_extended(const PeGeogcs* gcs, int n, const double coords[][2],
                                     int precision, bool rounding, int mode, char* const* strings) {
        return pe_geog_to_mgrs_extended(gcs->getObj(), n, coords, precision, rounding, mode,
                                        strings);
    }
    static int mgrs_to_geog_extended(const PeGeogcs* gcs, int n, const char* const* strings,
                                     int mode, double coords[][2]) {
        return pe_mgrs_to_geog_extended(gcs->getObj(), n, strings, mode, coords);
    }
    static int geog_to_mgrs(const PeGeogcs* gcs, int n, const double coords[][2], int precision,
                            bool rounding, char* const* strings) {
        return pe_geog_to_mgrs(gcs->getObj(), n, coords, precision, rounding, strings);
    }
    static int mgrs_to_geog(const PeGeogcs* gcs, int n, const char* const* strings,
                            double coords[][2]) {
        return pe_mgrs_to_geog(gcs->getObj(), n, strings, coords);
    }
};

class PeNotationUsng {
public:
    static int geog_to_usng(const PeGeogcs* gcs, int n, const double coords[][2], int precision,
                            bool rounding, bool spaces, char* const* strings) {
        return pe_geog_to_usng(gcs->getObj(), n, coords, precision, rounding, spaces, strings);
    }
    static int usng_to_geog(const PeGeogcs* gcs, int n, const char* const* strings,
                            double coords[][2]) {
        return pe_usng_to_geog(gcs->getObj(), n, strings, coords);
    }
};

class PeNotationUtm {
public:
    static int geog_to_utm(const PeGeogcs* gcs, int n, const double coords[][2], int mode,
                           char* const* strings) {
        return pe_geog_to_utm(gcs->getObj(), n, coords, mode, strings);
    }
    static int utm_to_geog(const PeGeogcs* gcs, int n, const char* const* strings, int mode,
                           double coords[][2]) {
        return pe_utm_to_geog(gcs->getObj(), n, strings, mode, coords);
    }
};

} // namespace VORL_Kartix_PE
