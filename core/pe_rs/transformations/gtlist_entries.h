#pragma once

// Shared by the sources behind gtlist.h.

#include "core/pe_rs/transformations/gtlist.h"

// A geographic system itself, that of a projected one, or null.
const pe_object_t* pe_gtlist_geogcs(const pe_object_t* coordsys);

// A new list of deep copies of `count` entries; null when there is no memory.
pe_gtlist_entry_t* pe_gtlist_copy_entries(const pe_gtlist_entry_t* entries, int count);
