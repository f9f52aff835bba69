#pragma once

#include "core/pe_rs/support/types.h"

// Calls `attempt` with a type, or with the members of a family in turn, until it returns true.
// Returns the type for which it did, or 0.
template <class Attempt>
int pe_first_member(int type, Attempt attempt) {
    if (type != PE_TYPE_COORDSYS && type != PE_TYPE_HVDATUM && type != PE_TYPE_UNIT)
        return attempt(type) ? type : PE_TYPE_NONE;
    const int first = type & -type;
    return attempt(first) ? first : attempt(type - first) ? type - first : PE_TYPE_NONE;
}
