#pragma once

#include "core/pe_rs/objects/object.h"

// The shape of a projected system's world.
struct pe_pcsinfo_t {
    double central_meridian = 0; // in the geographic system's unit
    // The extent of the valid area in the linear unit, if PE_PCSINFO_DOMAIN_PRESENT is set.
    double domain_minx = 0, domain_miny = 0, domain_maxx = 0, domain_maxy = 0;
    std::uint32_t flags = 0;
};

// Fields of two bits in `flags`. Location: 0 outside the domain, 1 on its outline, 2 inside.
// Geometry: 0 none, 1 a point, 2 a straight line, 3 a curve.
inline constexpr int PE_PCSINFO_NORTH_POLE_LOCATION_SHIFT = 0;
inline constexpr int PE_PCSINFO_NORTH_POLE_GEOMETRY_SHIFT = 2;
inline constexpr int PE_PCSINFO_SOUTH_POLE_LOCATION_SHIFT = 4;
inline constexpr int PE_PCSINFO_SOUTH_POLE_GEOMETRY_SHIFT = 6;

inline constexpr std::uint32_t PE_PCSINFO_HORIZON_EDGE_DUPLICATED = 1u << 8;
inline constexpr std::uint32_t PE_PCSINFO_HORIZON_CONVEX_HULL = 1u << 9;
inline constexpr std::uint32_t PE_PCSINFO_ENTIRE_WORLD = 1u << 10;
inline constexpr std::uint32_t PE_PCSINFO_DENSIFICATION_NEEDED = 1u << 11;
inline constexpr std::uint32_t PE_PCSINFO_CENTRAL_MERIDIAN_VERTICAL = 1u << 12;
inline constexpr std::uint32_t PE_PCSINFO_DOMAIN_PRESENT = 1u << 13;
inline constexpr std::uint32_t PE_PCSINFO_PCS_LINE_HORIZON_PRESENT = 1u << 14;
inline constexpr std::uint32_t PE_PCSINFO_GCS_HORIZON_MULTI_OVERLAP = 1u << 15;
inline constexpr std::uint32_t PE_PCSINFO_PANNABLE_RECTANGLE = 1u << 16;

// A new record, or null when the system is invalid or its projection cannot describe itself.
// The low two bits of `mode` choose the domain: 0 none, 1 and 2 widened by 100 m and rounded
// outwards, 3 as computed. The short form is mode 1.
pe_pcsinfo_t* pe_pcsinfo_generate_extended(const pe_object_t* projcs, int mode);
pe_pcsinfo_t* pe_pcsinfo_generate(const pe_object_t* projcs);
void pe_pcsinfo_del(pe_pcsinfo_t* info);
