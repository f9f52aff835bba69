#pragma once

// All object types of the projection engine. Start reading at object.h.

#include "core/pe_rs/objects/attachments.h"
#include "core/pe_rs/objects/constants.h"
#include "core/pe_rs/objects/coordinate_systems.h"
#include "core/pe_rs/objects/datums.h"
#include "core/pe_rs/objects/methods.h"
#include "core/pe_rs/objects/object.h"
#include "core/pe_rs/objects/parameters.h"
#include "core/pe_rs/objects/pcsinfo.h"
#include "core/pe_rs/objects/projcs.h"
#include "core/pe_rs/objects/transformations.h"
#include "core/pe_rs/objects/units.h"
