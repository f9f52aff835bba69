#pragma once

// Finds and ranks the geographic transformations, and chains of two, between two coordinate
// systems. Wherever a system is asked for, a projected one stands for its geographic system.
// Nothing is cached and nothing reported; without memory the result is null.

#include "core/pe_rs/geodesy/gcs_extent.h"
#include "core/pe_rs/objects/object.h"

// Flags of a search.
inline constexpr int PE_GTLIST_USABLE = 1;           // only those whose grid files are there
inline constexpr int PE_GTLIST_PARTIAL = 2;          // also those that cover part of the area
inline constexpr int PE_GTLIST_NO_PARTIAL_GRIDS = 4; // but no grid among these
inline constexpr int PE_GTLIST_NO_AREA_ORDER = 8; // coverage before accuracy; set without an area
inline constexpr int PE_GTLIST_SAME_GIVES_NULL = 16; // "null-gt" between systems of one name
inline constexpr int PE_GTLIST_ONLY_GRIDS = 32;      // ways with a grid in them
inline constexpr int PE_GTLIST_NO_GRIDS = 64;        // ways without
inline constexpr int PE_GTLIST_WITHDRAWN = 128;      // also transformations that are withdrawn

struct pe_gtlist_step_t {
    pe_object_t* geogtran; // owned
    int direction;         // 0 from its first system to its second, 1 back
};

// A way from one system to the other. In a list, an entry of 0 steps marks the end.
struct pe_gtlist_entry_t {
    int steps;
    int intersect_mode;        // a pe_extent_overlap_t: how the area of interest meets its own
    double percent;            // of the area of interest that it covers
    double accuracy;           // metres, summed over the steps; 999 for each that states none
    pe_gtlist_step_t* entries; // owned
};

// The ways from `from` to `to`, best first, or null when there is none. A null system matches any.
// `folder` adds the "*.gtf" files below it to the definition databases; `area` is cut to the two
// systems' own areas of use. `count` brings the most entries wanted (0 for all) and takes their
// number. These three may be null.
pe_gtlist_entry_t* pe_factory_gtlist_extended(const pe_object_t* from, const pe_object_t* to,
                                              int max_steps, int flags, const char* folder,
                                              const pe_gcs_extent_t* area, int* count);
void pe_factory_gtlist_ext_del(pe_gtlist_entry_t* list);

// These three make a single entry, not a list, or null: the best way; the way through clones of `n`
// given transformations, each turned so that they lead from `from` to `to`; and a deep copy.
pe_gtlist_entry_t* pe_factory_gtlist_find(const pe_object_t* from, const pe_object_t* to,
                                          int max_steps, int flags, const char* folder,
                                          const pe_gcs_extent_t* area);
pe_gtlist_entry_t* pe_factory_gtlist_construct(const pe_object_t* from, const pe_object_t* to,
                                               const pe_object_t* const* geogtrans, int n);
pe_gtlist_entry_t* pe_factory_gtlist_ext_clone(const pe_gtlist_entry_t* entry);
void pe_factory_gtlist_ext_entry_del(pe_gtlist_entry_t* entry);

// pe_geog_to_geog through all steps, or with a `direction` of 1 back through them. Returns the
// smallest of their results.
int pe_factory_gtlist_geog_to_geog(const pe_gtlist_entry_t* entry, int n, double (*coord)[2],
                                   double* heights, int direction);

// The two orders of a list, like strcmp: by accuracy before coverage, and PE_GTLIST_NO_AREA_ORDER.
int pe_factory_gtlist_comp_reg(const pe_gtlist_entry_t* a, const pe_gtlist_entry_t* b);
int pe_factory_gtlist_comp_unk(const pe_gtlist_entry_t* a, const pe_gtlist_entry_t* b);

// Writes a system's area of use into `extent` and returns that; null when it has none.
pe_gcs_extent_t* pe_factory_gtlist_cs_extent(pe_gcs_extent_t* extent, const pe_object_t* coordsys);

// A way of up to two steps as a flat record. An unused step has direction -1 and nothing else.
struct pe_gtlist_t {
    int steps;
    int directions[2];
    int codes[2];
    char names[2][PE_NAME_MAX];
    pe_object_t* geogtrans[2]; // owned
};

// The search without flags, folder and area. Even an empty list has its end mark.
pe_gtlist_t* pe_factory_gtlist(const pe_object_t* from, const pe_object_t* to, int max_steps,
                               int* count);
void pe_factory_gtlist_del(pe_gtlist_t* list);
