#pragma once

// A rectangle of longitudes and latitudes, such as the area of use of a coordinate system. It
// crosses the 180th meridian when `llon` lies east of `rlon`, and is empty when it has no width or
// no height. All functions take a null extent for an empty one.
struct pe_gcs_extent_t {
    double llon = 0; // west, south, east and north, in the extent's unit from its prime meridian
    double slat = 0;
    double rlon = 0;
    double nlat = 0;
    double primem = 0; // degrees east of Greenwich
    double factor = 0; // radians per unit
};

// Where a point lies, from pe_gcs_extent_relation.
enum pe_extent_relation_t : int {
    PE_EXTENT_OUTSIDE = 0,
    PE_EXTENT_ON_EDGE = 1,
    PE_EXTENT_ON_CORNER = 3,
    PE_EXTENT_INSIDE = 4,
};

// How two extents meet, from pe_gcs_extent_intersect.
enum pe_extent_overlap_t : int {
    PE_EXTENTS_DISJOINT = 0,   // or only touching
    PE_EXTENTS_DEGENERATE = 1, // one is empty, or goes round the globe but not from -180° to 180°
    PE_EXTENTS_TWO_PIECES = 2,
    PE_EXTENTS_ONE_PIECE = 3,
    PE_EXTENTS_FIRST_WITHIN = 4,
};

void pe_gcs_extent_clear(pe_gcs_extent_t* extent);
bool pe_gcs_extent_is_empty(const pe_gcs_extent_t* extent);

// Whether it runs from pole to pole and from 180° west to 180° east of Greenwich.
bool pe_gcs_extent_is_world(const pe_gcs_extent_t* extent);

// Compares the fields as they are stored; all empty extents are equal, but null equals nothing.
bool pe_gcs_extent_eq(const pe_gcs_extent_t* first, const pe_gcs_extent_t* second);

// The area on a spheroid, in the squared unit of `a`; on WGS 84 in square metres.
double pe_gcs_extent_area(const pe_gcs_extent_t* extent, double a, double e2);
double pe_gcs_extent_area_wgs1984(const pe_gcs_extent_t* extent);

// The point comes with a `factor` and a `primem` of its own. The boundary counts as inside.
pe_extent_relation_t pe_gcs_extent_relation(const pe_gcs_extent_t* extent, double lon, double lat,
                                            double factor, double primem);
bool pe_gcs_extent_inside(const pe_gcs_extent_t* extent, double lon, double lat, double factor,
                          double primem);

// `pieces`, unless null, has room for two extents and receives the common area in the unit and
// prime meridian of `first`; what is not needed is cleared.
pe_extent_overlap_t pe_gcs_extent_intersect(const pe_gcs_extent_t* first,
                                            const pe_gcs_extent_t* second, pe_gcs_extent_t* pieces);
